#pragma once

#include "CompetitorRecords.h"
#include "DateTimes.h"

/// How often cars have overtaken one another.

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
