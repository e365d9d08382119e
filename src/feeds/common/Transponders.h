#pragma once

#include "CompetitorRecords.h"

/// Gives a car its transponder. The rows that it has in the session's tables follow, since they
/// are found by it.
void setTransponder(TCompetitorInfo &car, qint32 transponder);
