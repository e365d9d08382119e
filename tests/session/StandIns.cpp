#include "Crossings.h"
#include "LapStatistics.h"

// Takes the place of routines that are still to come.

#define STAND_IN __attribute__((weak))

STAND_IN void UpdateLapSectionTimes(TCompetitorInfo &, int) {}
STAND_IN void UpdateCurrentTimeLine(TCompetitorInfo &) {}
STAND_IN void RecalculateBestLaps() {}
STAND_IN qint32 LeaderLapTime = 0;
