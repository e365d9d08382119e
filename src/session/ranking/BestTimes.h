#pragma once

/// RecalculateBestTimes() after a change of options or of the layout, as far as the bests rest on
/// what has changed.
void BestTimesFollowOptions();
