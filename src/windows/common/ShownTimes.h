#pragma once

#include "ModelSettings.h"
#include "Vocabulary.h"

/// Times and speeds as the grids show them, after the options for minutes, decimals and units.

inline constexpr double LitresPerGallon = 3.7854118;

QString resultsTime(qint64 time, const TSessionInfo &session, int digits = TimeDecimals);
/// The same for a time that a car may not have yet: empty then.
QString timeOrNothing(qint64 time, const TSessionInfo &session);
int timeDigits(const TSessionInfo &session, int digits = TimeDecimals); ///< that it has
/// The mean speed over a distance, in mph or km/h; 0 without a time.
double resultsSpeed(double miles, qint64 time, const TSessionInfo &session);
double inShownUnits(double miles, const TSessionInfo &session); ///< or mph, in km or km/h
QString speedText(double speed, int digits = TimeDecimals); ///< at most three
