#include "StalledCars.h"

#include "FlagStamps.h"
#include "Flags.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Vocabulary.h"

bool hasStalled(const TCompetitorInfo &car)
{
    const qint64 time = elapsedNow(), redEnd = endOfLastPeriod(u"R", time);
    if (car.LastPitLap >= car.Laps) { // came into the pits on its last lap
        const TCompetitorInfo *leader = liveLeader();
        const qint64 lapTime = leader ? leader->LastLapTime : 0;
        return lapTime > 0
            && time - std::max<qint64>(car.Location.LastCrossingTime, redEnd) > lapTime;
    }
    const qint64 sinceLap = time - std::max(car.ElapsedTime, redEnd);
    // Without other time lines nothing else tells that the car runs.
    const double laps = TrackRecord.TimeLines.size() < 3 ? 1.5 : 3;
    return (car.LastLapTime > 0 && sinceLap > laps * car.LastLapTime)
        || (car.BestLapTime > 0 && sinceLap > 3 * car.BestLapTime);
}

bool isHidden(const TCompetitorInfo &car)
{
    return car.Status == CarStatus::Stalled || hadStopped(car);
}

void MarkStalledCars()
{
    if (!HideInactive || isFlag(SessionRecord.TrackStatus, u"R"))
        return;
    for (TCompetitorInfo &car : CompetitorList)
        if (isActive(car) && hasStalled(car))
            car.Status = CarStatus::Stalled;
}
