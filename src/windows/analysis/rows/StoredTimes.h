#pragma once

#include "AnalysisTable.h"

#include <QHash>

#include <map>
#include <set>

class Query;
struct CarFilter;

/// The laps and section times of all sessions in the database. A long race has over a million of
/// them, so each row is read once, in steps, and kept in the order in which it is asked for; only
/// those that the feed corrects are read again. Laps that are struck in the live session, and those
/// after a replayed moment, don't count.
class StoredTimes
{
public:
    /// Reads the rows that are new, for a few milliseconds. False while there are more.
    bool readOn();

    /// A row without times for each car, or each car and driver, that the filter shows. Cars that
    /// only the database knows are added to the session.
    std::vector<AnalysisRow> entries(const CarFilter &filter, bool byDriver) const;

    struct Wanted
    {
        double count = 0; ///< of the best times, as timesToAverage takes it
        bool byDriver = false;
        bool needsLap = true; ///< times without a lap number are left out
        PooledText session = {}; ///< its code; empty = of all sessions

        bool operator==(const Wanted &) const = default;
    };
    /// Gives the row the mean of its best times in each section, out of laps at speed; for a count
    /// of 0 its best green one.
    void takeSections(AnalysisRow &row, const Wanted &wanted);
    /// Gives the row its best lap, with driver and sections, if it has one.
    void takeBestLap(AnalysisRow &row, bool byDriver);

private:
    class LiveLaps;
    struct Outing
    {
        PooledText session, driver;
        bool operator==(const Outing &) const = default;
    };
    struct Time
    {
        qint32 time, lap, elapsed, outing;
        qint64 timeOfDay;
    };
    struct Section
    {
        std::vector<Time> green; ///< ascending
        QHash<PooledText, SectionValue> means; ///< by driver, until another time comes
    };
    using LapKey = std::pair<qint64, qint64>; ///< time and row
    struct Lap
    {
        qint32 number, elapsed, gapOnStraights, outing;
        qint64 timeOfDay;
        qint64 revision = 0; ///< of the laps when it was last looked up
        bool counts = false, isUntowed = false;

        /// Its row may be marked, removed or given another time long after it was read.
        bool stillCounts(const LapKey &key);
    };
    struct Car
    {
        std::vector<Outing> outings;
        QHash<PooledText, Section> sections;
        std::map<LapKey, Lap> laps;
        /// By session and lap number: the time of each section, whatever its flag.
        QHash<std::pair<PooledText, qint32>, std::vector<std::pair<PooledText, qint32>>> parts;
        std::set<std::pair<QString, QString>> driversAndClasses;

        qint32 outing(const Outing &wanted);
        void forgetMeans();
        void forgetSections();
    };
    /// How far a table was read.
    struct Place
    {
        qint64 row = 0;
        QString mark; ///< of that row, to notice a table that was filled anew
        qsizetype corrections = 0; ///< that were followed
    };
    /// What the kept means hold for.
    struct Conditions
    {
        Wanted wanted;
        int strikes = 0, bests = 0; ///< revisions
        double replayedUntil = -1;
        bool operator==(const Conditions &) const = default;
    };

    void forgetWhatIsGone();
    // Each reads some rows, and is true while there are more.
    bool readLaps();
    bool readSections();
    void takeLap(const Query &row);
    void takeSection(const Query &row);
    static SectionValue meanOf(const Car &car, int index, LiveLaps &live, PooledText driver,
                               const Wanted &wanted);

    std::map<QString, Car> m_cars;
    Place m_laps, m_sections;
    QHash<QString, qint64> m_renumbered; ///< cars whose sections are read again, and how far
    int m_generation = -1;
    Conditions m_conditions;
};

/// The one that all windows share.
StoredTimes &storedTimes();
