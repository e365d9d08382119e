#include "RaceGap.h"

#include "DisplayView.h"
#include "Flags.h"
#include "ModelSettings.h"
#include "RunningOrders.h"
#include "StalledCars.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

/// It may still complete the lap that it is in.
bool isOnItsWay(const TCompetitorInfo &car)
{
    const QString &flag = ShownSession().TrackStatus;
    const bool isOnlyHidden = car.Status == CarStatus::Stalled && !hasStalled(car);
    return !isCold(flag) && !hasFinished(car)
        && (isActive(car) || isOnlyHidden
            || ((isInPits(car) || hadStopped(car)) && !isFlag(flag, u"K")));
}

} // namespace

RaceGap GapBehind(const TCompetitorInfo &Car, const TCompetitorInfo &Leading)
{
    const qint32 laps = Leading.Laps - Car.Laps;
    // The other one's newest lap counts once this car should have completed one, too.
    const bool isNewestDue = Car.ElapsedTime >= Leading.ElapsedTime || !isOnItsWay(Car);
    if (const qint32 down = isNewestDue ? laps : laps - 1; down > 0)
        return {down, {}};
    const bool areTimesKnown = Car.ElapsedTime > 0 && Leading.ElapsedTime > 0;
    const bool isPassageKnown =
        Car.Laps > 0 && areTimesKnown && (laps == 0 || HasTime(Leading.LastLapTime));
    const qint64 passage = Leading.ElapsedTime - (laps == 0 ? 0 : Leading.LastLapTime);
    if (laps < 0 || !isPassageKnown || Car.ElapsedTime < passage)
        return {};
    return {0, Car.ElapsedTime - passage};
}

QString raceGapText(const RaceGap &gap, int decimals)
{
    if (gap.laps > 0)
        return QString::number(gap.laps) + u'L';
    return gap.time ? SessionTimeText(*gap.time, decimals, ShowMinutes) : QString();
}

QString gapInList(const TCompetitorInfo &car, const TCompetitorInfo &before)
{
    const int decimals = ShownSession().Decimals;
    if (isRace(ShownSession()))
        return raceGapText(GapBehind(car, before), decimals);
    const qint64 own = RankedTime(car), others = RankedTime(before);
    return others > 0 && own > others ? SessionTimeText(own - others, decimals, ShowMinutes)
                                      : QString();
}
