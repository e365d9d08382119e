#pragma once

#include "CompetitorRecords.h"

#include <optional>
#include <span>

/// How far the shown cars are apart on the road now. Whoever wants to know it asks here. Only the
/// crossings of the two cars answer, in whatever order the feed has told them. Behind the safety
/// car those of the queue ahead tell, too, how fast a car gets on, and so do the field's in a race
/// when rain begins.

/// How long the car needs to where the other one is now, less than a lap; none when nobody knows.
/// Who stands in the pits counts as if it passed the control line now.
std::optional<qint64> roadGap(const TCompetitorInfo &car, const TCompetitorInfo &other);
/// The same as it was measured at the line where the car was seen last.
std::optional<qint64> roadGapAtLine(const TCompetitorInfo &car, const TCompetitorInfo &other);
/// How far the car is behind the other one, below 0 for one ahead: the shorter way is known better.
std::optional<qint64> nearestRoadGap(const TCompetitorInfo &car, const TCompetitorInfo &other);
/// What the car needs for a lap as long as this flag is out, 0 = not known.
qint64 roadLap(const TCompetitorInfo &car);
/// To the car ahead on the road, at the line where this one was seen last; 0 = not known. Right
/// after a silence of the feed GapOnTrack counts from who came by before.
qint64 gapToCarAhead(const TCompetitorInfo &car);

/// Between which of the others a car would come out after a stop that costs so much time. When none
/// comes by meanwhile, it is ahead itself; null is not known.
struct Rejoin
{
    const TCompetitorInfo *ahead = nullptr, *behind = nullptr;
    qint64 gap = 0; ///< to the one ahead
};
Rejoin placeAfterStop(const TCompetitorInfo &car, qint64 lost,
                      std::span<const TCompetitorInfo *const> others);

struct TrackPassage
{
    int line;
    qint64 time;
};
/// Where the car was seen last: at the control line when its latest lap was told without that
/// crossing. In the pit lane it is at the line before it on the track, which it has passed when it
/// would have there.
TrackPassage lastSeen(const TCompetitorInfo &car);

/// A line where nobody has seen the car since, as the feed was silent, and how long ago it drove
/// past there. None while it is where it was seen.
struct UnseenPassage
{
    int line;
    qint64 ago;
};
std::optional<UnseenPassage> passedUnseen(const TCompetitorInfo &car);
/// The further one of both in its lap, for all orders on the road.
TrackPassage latestPassage(const TCompetitorInfo &car);

/// For Derived::Ways: collects where the cars were in their latest laps.
void CollectWays();
