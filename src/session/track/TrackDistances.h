#pragma once

#include "TrackRecords.h"

/// Where sections and time lines lie on the lap: metres from the control line, -1 = not known.

inline constexpr double MetresPerMile = 1609.344;

double lapMetres();
double distanceOf(const QString &TimeLine);

/// Adds the time lines that sections and settings name, and works out all distances that follow
/// from the lengths of the sections. To renew is to take those of time lines from the sections
/// even when they have one.
void placeTrack(bool renew);

/// Miles from one distance to another in the direction of the race, 0 when that can't be.
double milesBetween(double start, double end);

/// Sections that count for nothing: without a name, or the one for stopped cars.
bool isPlaceholder(const TSectionData &section);
