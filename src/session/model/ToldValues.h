#pragma once

#include "CompetitorRecords.h"

/// The TOLD fields of a car as one text, a line for each that is not empty: "TireType=A". Tables,
/// snapshots and laps keep it, so none of them has to know a new field.
QString toldValues(const TCompetitorInfo &car);
/// One of them, empty when it was not told.
QString toldValue(const QString &values, QStringView name);
/// Gives them back to the car; what the text lacks becomes empty.
void takeToldValues(TCompetitorInfo &car, const QString &values);
