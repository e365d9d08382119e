#include "StalledCars.h"

#include "DebugLog.h"
#include "Derived.h"
#include "FlagStamps.h"
#include "Flags.h"
#include "LapLog.h"
#include "Laps.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Silence.h"
#include "Stints.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

/// As far as anybody knows.
bool runs(const TCompetitorInfo &car)
{
    const bool isOnlyHidden = car.Status == CarStatus::Stalled && hasRunningStint(car);
    // Where it crosses no lines, a feed that counts the stops tells with the next lap whether the
    // car was in the pits.
    const bool isFollowed = isRMonitor(SessionRecord.SessionCode) || isFollowedRoundLap(car);
    return (isActive(car) || isOnlyHidden) && isFollowed && !hasFinished(car);
}

} // namespace

bool hasStalled(const TCompetitorInfo &car)
{
    const qint64 time = elapsedNow(), redEnd = endOfLastPeriod(u"R", time);
    if (car.LastPitLap >= car.Laps) { // came into the pits on its last lap
        const TCompetitorInfo *leader = liveLeader();
        const qint64 lapTime = leader ? leader->LastLapTime : 0;
        return lapTime > 0
            && time - std::max<qint64>(car.Location.LastCrossingTime, redEnd) > lapTime;
    }
    const qint64 sinceLap = time - std::max(endOfLatestLap(car), redEnd);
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

bool isFollowedRoundLap(const TCompetitorInfo &car)
{
    return TrackRecord.TimeLines.size() >= 3 && !car.Location.LastTimeLine.isEmpty();
}

void findStoppedCars()
{
    if (!isFlag(SessionRecord.TrackStatus, u"GKW"))
        return;
    const qint64 now = elapsedNow();
    // Behind a safety car a lap may take as long as that. A feed that was silent has told of no
    // car, but one that is joined late tells of all.
    const bool isLateJoin = SessionRecord.JoinedSeconds > 0 && LatestLongSilence.start == 0;
    const qint64 restart =
        std::max(endOfLastPeriod(u"RY", now), isLateJoin ? 0 : LatestLongSilence.end);
    const TCompetitorInfo *leader = liveLeader();
    const qint64 leadersLap = leader ? leader->LastLapTime : 0;
    for (TCompetitorInfo &car : CompetitorList) {
        if (!runs(car))
            continue;
        const qint64 ownLap = HasTime(car.BestLapTime) ? car.BestLapTime : car.LastLapTime;
        const qint64 lap = ownLap > 0 ? ownLap : leadersLap;
        const qint64 seen = std::max<qint64>(restart, timeLastSeen(car));
        if (lap < 1 || now - seen <= 3 * lap)
            continue;
        const bool wasSeen = !car.StintList.isEmpty() || car.Location.LastCrossingDateTime > 0;
        car.Status = wasSeen ? CarStatus::Stalled : QString();
        storeCarStatus(car);
        EndStintAtLastLap(car);
        MarkChanged(Derived::TrackAndPitOrders);
        DebugLog.write(u"(Active) - Car %1 has stopped, last seen at %2"_qs.arg(
            car.Number, FormatSeconds(double(seen) / unitsPerSecond(), false, 3)));
    }
}
