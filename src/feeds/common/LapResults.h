#pragma once

#include "CompetitorRecords.h"

/// What the records of any feed about a lap mean for the car, the running order and the lap chart.

/// Moves the car to the place that the feed gives it; the cars between make room.
void moveToPlace(int index, int position, int laps);
/// The place at the end of the lap before; the present one while there is none, and 0 when the
/// program has joined since.
qint32 positionBefore(const TCompetitorInfo &car);
/// Two cars can't have completed a lap in one place: then their times decide.
void putIntoLapChart(const TCompetitorInfo &car, int lap);
/// A feed tells of a lap when the car has just ended it. Only to who joins late it also tells the
/// standings, of laps that ended long ago: what is known of the present isn't true of these.
bool hasJustEnded(qint64 elapsed);
/// What the car's own values say of the lap that it has ended.
void takeCarValues(TLapTimes &lap, const TCompetitorInfo &car);
/// Without time lines in the pit lane, only a lap time above the limit tells of a stop.
void countLongStop(TCompetitorInfo &car, int lap, qint64 lapTime, qint64 limit);
