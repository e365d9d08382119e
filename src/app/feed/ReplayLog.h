#pragma once

#include "AnnouncedRun.h"

#include <QFile>

#include <array>

/// A raw-feed log on its way back, line by line, with a count of the seconds that it has told.
class ReplayLog
{
public:
    bool open(const QString &path);
    void close() { m_file.close(); }
    bool isOpen() const { return m_file.isOpen(); }
    bool atEnd() const { return m_hasFailed || m_file.atEnd(); }

    /// The next line with its line end. It holds until the one after is read.
    QByteArrayView next();
    QByteArrayView line() const { return QByteArrayView(m_line).first(m_size); }
    bool isNewSecond() const { return m_isNewSecond; } ///< that line is a heartbeat

    /// The run that the log begins with, if it tells one.
    std::optional<AnnouncedRun> firstRun();
    QString progress() const; ///< "120/4800 - 3%"

private:
    void countHeartbeat();

    QFile m_file;
    QByteArray m_line;
    qsizetype m_size = 0;
    bool m_hasFailed = false;
    bool m_isNewSecond = false;
    int m_seconds = 0;
    std::array<int, 2> m_heartbeats{}; ///< of each format
};
