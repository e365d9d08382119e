#pragma once

#include "SectionTimes.h"

/// Crossings and passings count a car's laps before the feed does. Where they differ, the feed's
/// count decides.

/// Two records of a car at a control line that lie this close together tell of one passage.
inline qint64 samePassage()
{
    return timeUnits(5000);
}

/// Gives the car's laps from this one on other numbers. Crossings, sections, stops, stints and
/// their rows follow; the rows of the laps themselves don't. Laps that are in the way are lost.
void renumberLaps(TCompetitorInfo &car, int from, int to);
/// The first lap that the feed counts for a car has this number, and ended then. Its crossings have
/// taken the way out of the pits for lap 0, and know nothing of the laps before the program began.
void followFirstCount(TCompetitorInfo &car, int lap, qint64 elapsed);
/// How many laps the car has ended, by its crossings; 0 when it ended the latest at another time.
int lapsByCrossings(const TCompetitorInfo &car, qint64 elapsed);
/// At that time the car has ended the lap of this number. Its crossings may have taken the way
/// there for two, as nobody had seen it at the control line. Then both are one.
void joinUncountedLap(TCompetitorInfo &car, int lap, qint64 elapsed);
