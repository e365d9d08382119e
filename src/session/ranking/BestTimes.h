#pragma once

#include "Durations.h"

#include <QString>

/// What the bests of a session rest on beside its laps, as it was when all were found anew or the
/// first lap was completed.
struct BestTimesBasis
{
    // Of the smallest gaps of all laps
    QString towLines, controlLine;
    int timeLines = -1;
    // Of the choice by them
    Milliseconds towThreshold{};
    bool towFilter = false, ignoresInLaps = false;

    static BestTimesBasis present();
    bool measuresAs(const BestTimesBasis &other) const;
    bool operator==(const BestTimesBasis &) const = default;
};
extern BestTimesBasis basisOfBestTimes;

/// RecalculateBestTimes() after a change of options or of the layout, as far as the bests rest on
/// what has changed.
void BestTimesFollowOptions();
/// A small gap to the car ahead means a tow at this time line.
bool isTowLine(const QString &line);
