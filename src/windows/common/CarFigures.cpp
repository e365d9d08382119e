#include "CarFigures.h"

#include "DisplaySettings.h"
#include "Flags.h"
#include "Fuel.h"
#include "Host.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Moments.h"
#include "Numbers.h"
#include "RaceGap.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Stints.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

/// At the shown moment, which may be in the past.
bool hasLedMostLaps(const TCompetitorInfo &car)
{
    return std::ranges::none_of(DisplayCompetitors(), [&car](const TCompetitorInfo &other) {
        return other.LapsLed > car.LapsLed;
    });
}

/// The session counts them when a car crosses the line. In a practice many stand in the pits for
/// long, and have time for fewer and fewer. Once out again, they have those from then on.
qint32 lapsLeftAfterStop(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const qint64 lapTime = usualLapTime(car);
    if (isRace(session) || session.TimeLimitSeconds <= 0 || !HasTime(lapTime))
        return car.ProjectedLapsToGo;
    const double start = isInPits(car) || !tellsPitLane(car)
        ? session.ElapsedSeconds
        : car.StintStartTime / unitsPerSecond(session);
    const double left = session.TimeLimitSeconds - start;
    const int laps = left > 0 ? int(left * unitsPerSecond(session) / double(lapTime)) + 1 : 0;
    return std::min(car.ProjectedLapsToGo, laps);
}

} // namespace

std::optional<qint64> placesGained(const TCompetitorInfo &car)
{
    return car.StartPosition > 0 ? std::optional(car.StartPosition - car.Position) : std::nullopt;
}

qint32 lapsToLeader(const TCompetitorInfo &car, const TSessionInfo &session,
                    const ListedCars &listed)
{
    if (!isRace(session))
        return 0;
    const TCompetitorInfo *leader = listed.of(car).first;
    return leader && leader->Position > 1 ? GapBehind(car, *leader).laps : car.LapsBehindLeader;
}

std::optional<qint32> lapsToGo(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const bool isOver = isFlag(session.TrackStatus, u"CKU") || hasFinished(car);
    if (car.ProjectedLapsToGo <= 0 && !isOver)
        return {};
    // Where only laps are told, who is half a lap late has stopped.
    const bool isLate = !tellsPitLane(car) && HasTime(car.BestLapTime)
        && elapsedNow(session) > endOfLatestLap(car) + car.BestLapTime * 3 / 2;
    const bool hasStopped = isInPits(car) || isLate || car.StintStartTime > endOfLatestLap(car);
    return hasStopped ? lapsLeftAfterStop(car, session) : car.ProjectedLapsToGo;
}

std::optional<qint64> lastLapTo(qint64 reference, const TCompetitorInfo &car)
{
    const bool areKnown = HasTime(reference) && HasTime(car.LastLapTime);
    return areKnown ? std::optional(car.LastLapTime - reference) : std::nullopt;
}

LeadersLap leadersLapFor(const TCompetitorInfo &car, const TCompetitorInfo &leader)
{
    // An average leaves out a latest lap that may be the way into a stop. Here it is what counts.
    const auto wasRaced = [](const TCompetitorInfo &one, int lap) {
        return lap < one.Laps ? wasAtSpeed(one, lap) : isCleanLap(one, lap) && !standsOut(one, lap);
    };
    int lap = wasRaced(car, car.Laps) ? leader.Laps : 0;
    while (lap > 0 && !wasRaced(leader, lap))
        --lap;
    if (lap == 0 || lap == leader.Laps)
        return {leader.LastLapTime, leader.LastLapSpeed};
    const qint64 time = leader.LapList[lap].LapTime;
    return {time, LapSpeed(time)};
}

qint64 pointsWithRace(const TCompetitorInfo &car, const TSessionInfo &session)
{
    qint64 points = car.Points;
    if (!isRace(session))
        return points;
    if (PointsTable.has(car.Position))
        points += PointsTable[car.Position];
    if (car.LapsLed > 0)
        points += LapLedPoints + (hasLedMostLaps(car) ? MostLapsLedPoints : 0);
    return points;
}

/// The session books a stop when the car leaves, but counts it from the way in.
qint64 lastPitLap(const TCompetitorInfo &car)
{
    const DynArray<TSectionTimes> &stops = car.PitStopList;
    const bool isInside =
        !stops.isEmpty() && stops.last().EndTOD == 0 && stops.last().SectionTime == 0;
    return isInside ? std::max<qint64>(car.LastPitLap, stops.last().Lap) : car.LastPitLap;
}

/// None on the lap that leads into the pits.
qint64 lapsSincePit(const TCompetitorInfo &car)
{
    return std::max<qint64>(0, car.Laps - lastPitLap(car));
}

double distanceSincePit(const TCompetitorInfo &car, const TSessionInfo &session)
{
    return inShownUnits(double(lapsSincePit(car)) * session.TrackLength, session);
}

std::optional<double> stintSeconds(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const bool isFirst = car.PitStops == 0; // began with the session
    const int lapBeforeStop = int(car.LastPitLap) - 1;
    const auto wasSeen = [&car](int lap) {
        return car.LapList.has(lap) && car.LapList[lap].ElapsedTime > 0;
    };
    const bool wasStopSeen = lapBeforeStop < 1 || wasSeen(lapBeforeStop)
        || wasSeen(lapBeforeStop - 1); // a crossing may have been missed
    if (!wasStintSeen(car) || !wasStopSeen || (car.StintStartTime < 0 && !isFirst))
        return std::nullopt;
    return std::round(session.ElapsedSeconds - car.StintStartTime / unitsPerSecond(session));
}

bool isOffThePace(const TCompetitorInfo &car, const TSessionInfo &session)
{
    if (isRace(session))
        return car.LapsBehindLeader > 0;
    const bool isByLaps = session.RunType == u"P" || isQualifying(session);
    return isByLaps && !isOvalQualifying(session) && !isInPits(car) && isOnOutLap(car);
}

double refuellingSeconds(const TCompetitorInfo &car)
{
    // Where no stops are told, the fuel of the whole race would count.
    return FuelFlowRate > 0 && FuelLeft(car) ? FuelToAdd(car) / FuelFlowRate : 0;
}

qint64 timeLostInStop(const TCompetitorInfo &car)
{
    return timeUnits(PitStopTime) + roundToInt(refuellingSeconds(car) * unitsPerSecond());
}

void announceLengthOfStop(const TCompetitorInfo &car)
{
    host().announce(
        u"Rejoin point: for a stop that costs %1 s (Configuration > Pit Stops and Fuel)"_qs.arg(
            fixedText(double(timeLostInStop(car)) / unitsPerSecond(), 7, 1)));
}

const TCompetitorInfo *nextOnTrack(const TCompetitorInfo &car)
{
    const TCompetitorInfo *next = carAtPlace(TrackPositionOrder, car.TrackPosition + 1);
    return next && isActive(*next) ? next : leaderOf(TrackPositionOrder);
}

bool isKnockoutQualifying(const TSessionInfo &session)
{
    return isQualifying(session) && session.Series == u"INDY" && !TrackRecord.IsOval;
}

double qualifyingSpeed(const TCompetitorInfo &car, const TSessionInfo &session)
{
    return resultsSpeed(session.TrackLength * car.QualifyingLaps, car.QualifyingTime, session);
}
