#include "Crossings.h"

// Takes the place of routines that are still to come.

#define STAND_IN __attribute__((weak))

STAND_IN void UpdateLapSectionTimes(TCompetitorInfo &, int) {}
STAND_IN void UpdateCurrentTimeLine(TCompetitorInfo &) {}
