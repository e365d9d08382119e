#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThreadPool>

#include <algorithm>
#include <chrono>
#include <ctime>

inline constexpr double LongestPause = 100; ///< milliseconds, as all times here

inline clockid_t clockInUse = CLOCK_MONOTONIC;

inline double milliseconds()
{
    timespec time{};
    clock_gettime(clockInUse, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

template <class Work>
double timeOf(const Work &work)
{
    const double start = milliseconds();
    work();
    return milliseconds() - start;
}

/// Lets the program run until it has nothing left to do in steps or jobs: its longest pause.
inline double settle(std::chrono::seconds atMost = std::chrono::seconds(30))
{
    using namespace std::chrono_literals;
    constexpr double Busy = 2; // a turn that takes longer has done some work
    double longest = 0;
    QDeadlineTimer quiet(100ms);
    const QDeadlineTimer end(atMost);
    while (!quiet.hasExpired() && !end.hasExpired()) {
        const double pause = timeOf([] { QCoreApplication::processEvents(); });
        longest = std::max(longest, pause);
        if (pause > Busy || QThreadPool::globalInstance()->activeThreadCount() > 0)
            quiet.setRemainingTime(20ms);
    }
    return longest;
}
