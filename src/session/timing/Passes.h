#pragma once

#include "CompetitorRecords.h"
#include "DateTimes.h"
#include "SessionRecords.h"

/// Work over stored crossings and laps.

/// Counts the cars that overtook this one, which has just come from one line to another, and those
/// that it overtook itself. To be called once for every crossing: each pair of cars counts as soon
/// as both have crossed the line.
void CountNewPasses(TCompetitorInfo &Competitor, int FromLine, int Line,
                    const TCrossingInfo &Crossing);
/// Counts all passes of the session anew, in short steps, and announces it.
class PassCount
{
public:
    PassCount();
    ~PassCount();
    bool step(); ///< false when it is done

private:
    struct Line;
    void collect(int car);
    void count(int car);

    DateTime m_start;
    ArrayOfCompetitors m_cars;
    std::vector<Line> m_lines;
    int m_step = 0;
    int m_stretches = 0;
};
void RecalculatePasses(); ///< at once
/// What laps and crossings bear of a period's flag: a letter, or the text of a rarer flag.
QString FlagOfPeriod(const TFlagInfo &Period);
/// When the last period under one of these flags had ended, 0 = there was none until that time.
qint64 endOfLastPeriod(QStringView flags, qint64 until);
/// Stamps the flag periods onto laps, crossings and sections, and fills leader laps and gaps, in
/// short steps.
class FlagStamping
{
public:
    bool step(); ///< false when it is done

private:
    size_t m_phase = 0;
    int m_next = 0;
};
void ApplyFlagPeriodsToCrossings(); ///< at once
