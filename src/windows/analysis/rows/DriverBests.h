#pragma once

#include "AnalysisTable.h"
#include "LapStatistics.h"
#include "LapWatch.h"

#include <QHash>

/// The best lap and the best sections of each driver of the cars. It keeps them, and goes on from
/// the last lap that it has seen.
class DriverBests
{
public:
    struct Rule
    {
        std::vector<int> sections; ///< the indexes of those that are wanted
        bool byDriver = true; ///< otherwise all laps of a car count as those of one
        bool withoutTows = false; ///< among the laps; sections follow the tow filter
        bool withStruckLaps = false; ///< and with whatever else the user's options leave out
        bool withUntimedLaps = false; ///< the way to the first lap, and the lap under way
        int options = BestsRevision(); ///< the user's, by which a section counts

        bool operator==(const Rule &) const = default;
    };
    struct Bests
    {
        PooledText driver;
        int lap = 0;
        qint64 lapTime = 0;
        std::vector<SectionValue> sections;
    };

    /// Once per refresh, for the cars that are asked for next. A long race takes several: it stops
    /// after some milliseconds.
    void update(const std::vector<const TCompetitorInfo *> &cars, const Rule &rule);
    std::vector<Bests> of(const TCompetitorInfo &car) const; ///< in the order of their first laps
    bool takeUnfinished() { return std::exchange(m_isUnfinished, false); } ///< the last update
    void clear() { m_cars.clear(); }

private:
    /// What takes a best away again when it is corrected.
    struct SeenLap
    {
        qint64 time;
        PooledText driver, status;
        quint8 struck;
        qint32 gapOnStraights;

        static SeenLap of(const TLapTimes &lap);
        bool operator==(const SeenLap &) const = default;
    };
    struct Car
    {
        std::vector<Bests> drivers;
        std::vector<SeenLap> laps; ///< the completed ones
    };
    bool counts(const TCompetitorInfo &car, int number) const;
    bool stands(const Car &kept, const TCompetitorInfo &car) const;
    void goOn(Car &kept, const TCompetitorInfo &car) const;
    void take(Car &kept, const TCompetitorInfo &car, int number) const;

    QHash<QString, Car> m_cars;
    Rule m_rule;
    int m_sectionCount = 0;
    bool m_isUnfinished = false;
    LapWatch m_watch;
};
