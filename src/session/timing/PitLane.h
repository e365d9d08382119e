#pragma once

#include "Model.h"

/// Which time lines and sections are in the pit lane. The feed or the track map tells it, or their
/// place at an end of the lane; only where nobody does, their names count.

inline bool isPitName(QStringView name)
{
    return name.startsWith(u'P') || name == u"SFP";
}

inline bool isPitLine(int line)
{
    return TrackRecord.TimeLines.has(line) && TrackRecord.TimeLines[line].IsPitLine;
}
bool isPitLine(const QString &name);

/// The time line that it passed last is one of the pit lane, where no gaps on the road are
/// measured.
inline bool wasSeenInPitLane(const TCompetitorInfo &car)
{
    return isPitLine(car.Location.LastTimeLineIndex);
}

/// As the feed tells, also on the ways into the lane and out of it.
inline bool wasInPitLane(const TCrossingInfo &crossing)
{
    return crossing.CrossingStatus == u"P";
}

/// Also a speed trap of it.
bool isPitSection(const TSectionData &section);
