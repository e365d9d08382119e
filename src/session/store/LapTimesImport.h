#pragma once

#include "LapTimesCsv.h"

struct TCompetitorInfo;

/// Makes a session of a table of lap times, in an empty model and in the open database. The work is
/// done in steps, between which the feed and the display cycle have to wait. An error of the
/// database reaches the caller.
class LapTimesImport
{
public:
    /// The table has its laps car by car and in order. The run type says how they are ranked.
    LapTimesImport(LapTimesTable table, QString name, QString runType);

    /// Works for some 20 ms, or to the end of a phase; false when the session is whole.
    bool step();
    /// What it is busy with, in the user's words.
    QString phaseName() const;

private:
    struct Phase;
    static const Phase Phases[];

    // Each does a piece of its phase; false when the phase is over.
    bool describeSession();
    bool addNextResult();
    bool addNextLap();
    bool rankCars();
    bool findNextLeaderLaps();
    bool findNextSectionBests();
    bool findBestLaps();
    bool findNextLapBests();
    bool finishResults();
    bool storeResults();
    bool storeNextLap();

    bool forNextCar(void (*work)(TCompetitorInfo &car));

    const LapTimesTable m_table;
    const QString m_name, m_runType;
    std::vector<int> m_sections; ///< per column its index in the track
    size_t m_phase = 0;
    size_t m_next = 0; ///< result or lap of the table, or car, within the phase
};
