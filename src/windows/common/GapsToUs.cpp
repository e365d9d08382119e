#include "GapsToUs.h"

#include "CarFigures.h"
#include "LapStatistics.h"
#include "RaceGap.h"
#include "RoadGaps.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

#include <optional>

namespace {

/// The first team car, null while there is none or it has not run.
const TCompetitorInfo *ourCar()
{
    const TCompetitorInfo *us = shownCar(TeamCarIndex);
    return us && (us->Laps > 0 || !us->LapList.isEmpty()) ? us : nullptr;
}

QString timeText(qint64 time)
{
    return resultsTime(time, ShownSession());
}

/// And not standing somewhere.
bool isOnRoad(const TCompetitorInfo &car)
{
    return isActive(car) && !wasSeenInPitLane(car) && !IsOverdue(car);
}

bool areBothOnRoad(const TCompetitorInfo &car, const TCompetitorInfo &us)
{
    return isOnRoad(car) && isOnRoad(us) && car.TrackPosition != us.TrackPosition;
}

/// From the one that is ahead, in the order that begins with the leader on the road, to the other.
qint64 gapOnRoad(const TCompetitorInfo &car, const TCompetitorInfo &us)
{
    const auto [first, last] = std::minmax({car.TrackPosition, us.TrackPosition});
    RoadGaps gaps;
    qint64 gap = 0;
    for (int place = first; place <= last; ++place)
        if (const TCompetitorInfo *next = carAtPlace(TrackPositionOrder, place);
            next && !wasSeenInPitLane(*next))
            gap = gaps.add(*next);
    return gap;
}

/// The way from the one to the other in the direction of the race: what isn't between them is the
/// rest of a lap.
QString wayText(const TCompetitorInfo &car, bool fromUs)
{
    const TCompetitorInfo *us = ourCar();
    if (!us)
        return {};
    if (!areBothOnRoad(car, *us))
        return u"-"_qs;
    if (!isTimedOnRoad(car) || !isTimedOnRoad(*us))
        return {};
    const qint64 gap = gapOnRoad(car, *us);
    if ((car.TrackPosition < us->TrackPosition) == fromUs)
        return timeText(gap);
    const qint64 lap = timeAroundTrack(*us);
    return lap > 0 ? timeText(lap - gap) : QString();
}

/// Its time is one of the day then, or none.
bool isBeforeStart(const TCrossingInfo &crossing)
{
    return isFlag(crossing.TrackStatus, u"U");
}

/// How long after the other one a car that follows it passed its latest time line.
std::optional<qint64> gapAtLine(const TCompetitorInfo &car, const TCompetitorInfo &other)
{
    const int line = car.Location.LastTimeLineIndex;
    const TCrossingInfo *own = crossingOfLap(car, car.CurrentLap, line);
    // The other one may have come round again since, or have overtaken just behind the line: the
    // passage that fits the order on the road counts.
    const qint64 expected = gapOnRoad(car, other);
    std::optional<qint64> nearest;
    for (const int lap : {other.CurrentLap, other.CurrentLap - 1}) {
        const TCrossingInfo *passed = crossingOfLap(other, lap, line);
        if (!own || !passed || isBeforeStart(*own) != isBeforeStart(*passed))
            continue;
        const qint64 gap = own->ElapsedTime - passed->ElapsedTime;
        if (!nearest || std::abs(gap - expected) < std::abs(*nearest - expected))
            nearest = gap;
    }
    return nearest;
}

} // namespace

QString FormatGapToUs(const TCompetitorInfo &car)
{
    const TCompetitorInfo *us = ourCar();
    if (!us)
        return {};
    if (!isRace())
        return HasTime(car.BestLapTime) && HasTime(us->BestLapTime)
            ? timeText(car.BestLapTime - us->BestLapTime)
            : u"-.---"_qs;
    if (car.ElapsedTime < 0 || us->ElapsedTime < 0)
        return {};

    const bool isAhead =
        std::pair(-car.Laps, car.ElapsedTime) < std::pair(-us->Laps, us->ElapsedTime);
    const RaceGap gap = isAhead ? GapBehind(*us, car) : GapBehind(car, *us);
    if (gap.laps > 0)
        return QString::number(isAhead ? -gap.laps : gap.laps) + u" L"_qs;
    return gap.time ? timeText(isAhead ? -*gap.time : *gap.time) : QString();
}

QString FormatTrackGapToUs(const TCompetitorInfo &car, bool live)
{
    const TCompetitorInfo *us = ourCar();
    if (!us)
        return {};
    if (!areBothOnRoad(car, *us))
        return u"-"_qs;
    if (!isTimedOnRoad(car) || !isTimedOnRoad(*us))
        return {};
    const bool isAhead = car.TrackPosition < us->TrackPosition;
    const std::optional<qint64> gap = live ? gapOnRoad(car, *us)
        : isAhead                          ? gapAtLine(*us, car)
                                           : gapAtLine(car, *us);
    return gap ? timeText(isAhead ? -*gap : *gap) : QString();
}

QString FormatAheadUs(const TCompetitorInfo &car)
{
    return wayText(car, true);
}

QString FormatBehindUs(const TCompetitorInfo &car)
{
    return wayText(car, false);
}
