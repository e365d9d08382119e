#pragma once

#include "CompetitorRecords.h"

#include <QSet>

/// A car at a time line, as a record of the feed tells it.
struct LineCrossing
{
    TCompetitorInfo &car;
    int line; ///< index of the time line
    /// What the line is for: "SFT" control line, "SFP" the one in the pit lane, "PIP" pit in, "POP"
    /// pit out, "PIT" and "POT" beside them on the track.
    QStringView role;
    /// CrossingStatus is "T" on the track and "P" in the pit lane and on the ways there.
    TCrossingInfo record;

    int trackLine = -1; ///< the line on the track that this one stands for
    bool isInPitLane = false; ///< between pit in and pit out
    bool isFollowing = true; ///< its gap to the car before it counts as one on the track
    bool isTimed = true; ///< the elapsed time is known
    qint64 timeOfDay = 0; ///< what section times are measured with
    qint64 sinceLastLine = 0; ///< since the car was at its last line; a late record has none
    qint64 sinceLastCar = 0; ///< since any car was at this line, 0 = not known
    bool tellsPushToPass = false; ///< and the source of the crossing
    QSet<PooledText> toldSections; ///< whose times the feed tells itself
    QString session; ///< told by the record; empty = the one of the model
};

/// Books the crossing on its lap and line, counts the car's laps and follows it through the pit
/// lane. False for a late one: the car has been at another line since.
bool takeCrossing(LineCrossing &crossing);

/// What the pit lane means for the car's status, stints and stops, when this is its newest
/// crossing.
void applyPitLaneRules(const LineCrossing &crossing);
