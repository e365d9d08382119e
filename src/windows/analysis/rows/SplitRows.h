#pragma once

#include "Participants.h"

struct SplitOptions
{
    enum class Mode { BestSplits, RollingLap, Average };
    enum class Reference { Optimal, Leader, Car };

    Mode mode = Mode::BestSplits;
    double averageCount = 0; ///< as timesToAverage takes it
    bool useDatabase = false;
    Reference reference = Reference::Optimal;
    QString compareCar;

    bool readsDatabase(bool byDriver) const;
    /// The lap of a car that its row shows; null where rows are worked out from many laps.
    TLapTimes TCompetitorInfo::*lapOfCars(bool byDriver) const;
};

/// The best or average time of each section, and the theoretical lap that they make. Where the
/// options read the database, storedTimes() has read it.
AnalysisTable splitTable(const Participants &who, const SplitOptions &options, DriverBests &bests);
