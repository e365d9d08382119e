#pragma once

#include "CompetitorRecords.h"

#include <vector>

/// Gives cars of the live session their check mark, or takes it. It is kept for the next run and
/// the next start. False when nothing changes.
bool setCheckMarks(const std::vector<TCompetitorInfo *> &cars, bool marked);
