#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <pthread.h>
#include <signal.h>

/// Names the program's functions that keep its first thread busy for too long: another thread looks
/// at its stack once in each such pause.
class PauseNames
{
public:
    explicit PauseNames(std::chrono::milliseconds limit) : m_limit(limit), m_watched(pthread_self())
    {
        backtrace(Frames.data(), 1); // its first call loads a library
        struct sigaction action = {};
        action.sa_handler = [](int) { Count = backtrace(Frames.data(), int(Frames.size())); };
        action.sa_flags = SA_RESTART;
        sigaction(SIGUSR2, &action, nullptr);
    }

    /// Call it whenever the thread is free.
    void tick()
    {
        Count = 0;
        m_free = Clock::now();
    }

    /// From the event loop's end of the stack to the function that was at work.
    static std::string names()
    {
        std::string names;
        for (int i = Count - 1; i > 0; --i) { // the first is the signal's
            Dl_info symbol = {};
            if (dladdr(Frames[size_t(i)], &symbol) == 0 || !symbol.dli_sname || !isOurs(symbol))
                continue;
            char *name = abi::__cxa_demangle(symbol.dli_sname, nullptr, nullptr, nullptr);
            const std::string text = name ? name : symbol.dli_sname;
            std::free(name);
            if (text == "_start" || text == "main")
                continue;
            names += (names.empty() ? "" : " > ") + text.substr(0, text.find('('));
        }
        return names;
    }

private:
    using Clock = std::chrono::steady_clock;

    static bool isOurs(const Dl_info &symbol)
    {
        Dl_info self = {};
        return dladdr(reinterpret_cast<void *>(&isOurs), &self)
            && symbol.dli_fbase == self.dli_fbase;
    }

    void watch(const std::stop_token &stop)
    {
        for (Clock::time_point seen; !stop.stop_requested();) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            const Clock::time_point free = m_free;
            if (free == seen || Clock::now() - free < m_limit)
                continue;
            seen = free;
            pthread_kill(m_watched, SIGUSR2);
        }
    }

    static inline std::array<void *, 60> Frames;
    static inline std::atomic<int> Count = 0;

    const std::chrono::milliseconds m_limit;
    const pthread_t m_watched;
    std::atomic<Clock::time_point> m_free = Clock::now();
    std::jthread m_watch{[this](const std::stop_token &stop) { watch(stop); }};
};
