#pragma once

#include "Outcome.h"

#include <vector>

/// The shape of the circuit, which all maps share.

/// Metres; Y grows upwards.
struct TTrackArray
{
    double Distance = 0, X = 0, Y = 0, Extra = 0;
    bool IsVertex = false; ///< belongs to the simplified outline
};
/// A point per metre, so that an index is a distance from the control line.
using Outline = std::vector<TTrackArray>;

extern Outline TrackOutline, PitOutline;
extern Outline CircleOutline, CirclePitOutline; ///< stand in for a map

/// The outline file that a name stands for: that of a pit file or a definition file, or the first
/// one in an archive, which is unpacked into MapsFolder.
Outcome findOutlineFile(QString &fileName);
/// Reads a map file and the pit file beside it. Where the track can't be read, both are empty.
Outcome loadOutlines(const QString &fileName);
/// To four decimals.
double milesOf(const Outline &outline);
/// How far the pit lane runs beside the track: from the control line on, or up to it. 0 = the map
/// doesn't show it there.
double pitLaneMetres(bool behindLine);
void makeCircles(double miles);
/// Lets the outline begin so many metres further on.
void turnOutline(Outline &outline, double metres, double lapMetres);
