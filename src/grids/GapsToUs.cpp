#include "LapStatistics.h"
#include "Model.h"
#include "ResultsWriters.h"
#include "SectionTimes.h"
#include "TextLiterals.h"

#include <optional>

namespace {

/// The first team car, null while there is none or it has not run.
const TCompetitorInfo *ourCar()
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const TCompetitorInfo *us = cars.has(TeamCarIndex) ? &cars[TeamCarIndex] : nullptr;
    return us && (us->Laps > 0 || !us->LapList.isEmpty()) ? us : nullptr;
}

QString timeText(qint64 time)
{
    return resultsTime(time, ShownSession());
}

/// The way on the road between a car and ours, as a time.
struct RoadGap
{
    qint64 time;
    bool isAhead; ///< of us, in the order that begins with the leader on the road
};

bool areBothOnRoad(const TCompetitorInfo &car, const TCompetitorInfo &us)
{
    return car.Status == u"Active" && us.Status == u"Active"
        && car.TrackPosition != us.TrackPosition;
}

RoadGap roadGap(const TCompetitorInfo &car, const TCompetitorInfo &us)
{
    RoadGap gap{0, car.TrackPosition < us.TrackPosition};
    const int last = std::max(car.TrackPosition, us.TrackPosition);
    for (int place = std::min(car.TrackPosition, us.TrackPosition) + 1; place <= last; ++place)
        if (const TCompetitorInfo *between = carAtPlace(TrackPositionOrder, place))
            gap.time += between->GapOnTrack;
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
    const RoadGap gap = roadGap(car, *us);
    if (gap.isAhead == fromUs)
        return timeText(gap.time);
    return HasTime(us->LastLapTime) ? timeText(us->LastLapTime - gap.time) : QString();
}

/// How much later than ours a car was at the time line that ours crossed last.
std::optional<qint64> gapAtLine(const TCompetitorInfo &car, const TCompetitorInfo &us)
{
    const int line = us.Location.LastTimeLineIndex;
    const TCrossingInfo *ours = crossingOfLap(us, us.CurrentLap, line);
    const int latest = std::min(car.CurrentLap, car.LapList.size() - 1);
    // A crossing of long ago, as of the pit lane's end, tells nothing about now.
    for (int lap = latest; ours && lap >= latest - 1; --lap) {
        const TCrossingInfo *crossing = crossingOfLap(car, lap, line);
        if (!crossing)
            continue;
        const qint64 gap = crossing->ElapsedTime - ours->ElapsedTime;
        return gap < 0 && lap < us.CurrentLap ? gap + us.LastLapTime : gap;
    }
    return std::nullopt;
}

} // namespace

QString FormatGapToUs(const TCompetitorInfo &car)
{
    const TCompetitorInfo *us = ourCar();
    if (!us)
        return {};
    if (ShownSession().RunType != u"R")
        return HasTime(car.BestLapTime) && HasTime(us->BestLapTime)
            ? timeText(car.BestLapTime - us->BestLapTime)
            : u"-.---"_qs;
    if (car.ElapsedTime < 0 || us->ElapsedTime < 0)
        return {};

    const int laps = us->Laps - car.Laps;
    const qint64 time = car.ElapsedTime - us->ElapsedTime;
    if (laps == 0)
        return timeText(time);
    // Who is ahead has crossed the line once more: compare where the other one did.
    if (laps == -1 && time > 0)
        return timeText(time - car.LastLapTime);
    if (laps == 1 && time < 0)
        return timeText(time + us->LastLapTime);
    return QString::number(time < 0 ? laps : laps + 1) + u" L"_qs;
}

QString FormatTrackGapToUs(const TCompetitorInfo &car, bool live)
{
    const TCompetitorInfo *us = ourCar();
    if (!us)
        return {};
    if (!areBothOnRoad(car, *us))
        return u"-"_qs;
    if (live) {
        const RoadGap gap = roadGap(car, *us);
        return timeText(gap.isAhead ? -gap.time : gap.time);
    }
    const std::optional<qint64> gap = gapAtLine(car, *us);
    return gap ? timeText(*gap) : QString();
}

QString FormatAheadUs(const TCompetitorInfo &car)
{
    return wayText(car, true);
}

QString FormatBehindUs(const TCompetitorInfo &car)
{
    return wayText(car, false);
}
