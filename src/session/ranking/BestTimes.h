#pragma once

#include <QString>

/// RecalculateBestTimes() after a change of options or of the layout, as far as the bests rest on
/// what has changed.
void BestTimesFollowOptions();
/// A small gap to the car ahead means a tow at this time line.
bool isTowLine(const QString &line);
