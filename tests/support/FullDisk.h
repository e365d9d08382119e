#pragma once

#include <QtGlobal>

#include <csignal>

#include <sys/resource.h>

/// While one lives, no file takes a byte beyond this size.
class FullDisk
{
public:
    explicit FullDisk(qint64 size) : m_handler(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &m_limit);
        const rlimit full{rlim_t(size), m_limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &m_limit);
        std::signal(SIGXFSZ, m_handler);
    }

private:
    Q_DISABLE_COPY(FullDisk)
    void (*m_handler)(int);
    rlimit m_limit;
};
