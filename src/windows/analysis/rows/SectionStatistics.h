#pragma once

#include <QtGlobal>

#include <limits>
#include <span>

/// Over the best times of a section; 0 where there are too few of them.
struct SectionStatistics
{
    qint64 mean = 0;
    qint64 meanOfFive = 0, meanOfTen = 0;
    qint64 deviation = 0, median = 0;
};

constexpr double AllTimes = std::numeric_limits<double>::infinity();
/// A `count` from 1 on is a number of times, any other a share of them. A share takes the first
/// time beyond it too, so that 0 is the best one alone.
qsizetype timesToAverage(qsizetype available, double count);
/// The median of two times is their mean, or the slower one.
SectionStatistics sectionStatistics(std::span<const qint32> ascending, double count,
                                    bool slowerOfTwo);
