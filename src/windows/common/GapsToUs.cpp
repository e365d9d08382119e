#include "GapsToUs.h"

#include "RaceGap.h"
#include "Road.h"
#include "RunningOrders.h"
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
    return isActive(car) && !IsOverdue(car);
}

bool areBothOnRoad(const TCompetitorInfo &car, const TCompetitorInfo &us)
{
    return isOnRoad(car) && isOnRoad(us) && car.TrackPosition != us.TrackPosition;
}

/// From the one car to where the other one is.
QString wayText(const TCompetitorInfo &car, const TCompetitorInfo &other)
{
    if (!areBothOnRoad(car, other))
        return u"-"_qs;
    const std::optional<qint64> gap = roadGap(car, other);
    return gap ? timeText(*gap) : QString();
}

} // namespace

QString FormatGapToUs(const TCompetitorInfo &car)
{
    const TCompetitorInfo *us = ourCar();
    if (!us)
        return {};
    if (!isRace()) {
        const qint64 its = RankedTime(car), ours = RankedTime(*us);
        return its > 0 && ours > 0 ? timeText(its - ours) : u"-.---"_qs;
    }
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
    const bool isAhead = car.TrackPosition < us->TrackPosition;
    const auto measure = live ? roadGap : roadGapAtLine;
    const std::optional<qint64> gap = isAhead ? measure(*us, car) : measure(car, *us);
    return gap ? timeText(isAhead ? -*gap : *gap) : QString();
}

QString FormatAheadUs(const TCompetitorInfo &car)
{
    const TCompetitorInfo *us = ourCar();
    return us ? wayText(*us, car) : QString();
}

QString FormatBehindUs(const TCompetitorInfo &car)
{
    const TCompetitorInfo *us = ourCar();
    return us ? wayText(car, *us) : QString();
}
