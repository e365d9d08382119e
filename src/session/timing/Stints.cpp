#include "Stints.h"

#include "Derived.h"
#include "Drivers.h"
#include "FeedNews.h"
#include "FlagStamps.h"
#include "Flags.h"
#include "LapCharts.h"
#include "LapLog.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "PitLane.h"
#include "PitStops.h"
#include "RedFlags.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "Silence.h"
#include "StintRows.h"
#include "Vocabulary.h"

#include <QScopedValueRollback>

namespace {

/// EndTime is 0 until then.
bool isClosed(const TStint &stint)
{
    return stint.EndTime != 0;
}

/// 0 while it runs, or when nobody has seen it begin.
qint32 durationOf(const TStint &stint)
{
    return isClosed(stint) && stint.StartTime >= 0 ? stint.EndTime - stint.StartTime : 0;
}

void reopen(TStint &stint)
{
    stint.EndTime = stint.EndLap = stint.EndRank = stint.Duration = 0;
    stint.EndTOD = 0;
}

/// The last one, if the next stint begins at that time: it would be one of no time.
bool endsAtItsStart(const TCompetitorInfo &car, qint32 time)
{
    if (car.StintList.isEmpty() || car.StintList.last().StartTime != time)
        return false;
    return !isClosed(car.StintList.last()) || car.StintList.last().EndTime == time;
}

/// No stint begins then. The track is also cold before a run.
bool isRunOver()
{
    return isCold(SessionRecord.TrackStatus) && SessionRecord.ElapsedSeconds > 0;
}

/// Within a burst the cars are not in order yet.
qint32 placeNow(const TCompetitorInfo &car)
{
    SortRunningOrder();
    return car.Position;
}

/// Who joins in lap 1 meets the cars when places have changed already. Some servers tell no grid.
qint32 placeAtStart(const TCompetitorInfo &car, qint32 time)
{
    const bool isGridPlace = car.StartPosition > 0 || SessionRecord.JoinedSeconds > 0;
    return time == 0 && isRace() && isGridPlace ? qint32(car.StartPosition) : placeNow(car);
}

struct StintStart
{
    qint32 time = 0;
    qint32 lap = 1;
};

/// Where the stint began in which the car is met. After a late join only a feed that tells of the
/// last stop knows the lap. Its time is the end of the lap before, unless the lines of the pit lane
/// tell when cars leave it.
StintStart startOfStintAtHand(const TCompetitorInfo &car)
{
    const TLapTimesArray &laps = car.LapList;
    const auto isKnown = [&laps](int lap) { return laps.has(lap) && laps[lap].ElapsedTime > 0; };
    if (car.Laps < 2 || isKnown(1))
        return {};
    const int pitLap = int(car.LastPitLap);
    if (pitLap == 0)
        return {NotSeen, 0};
    const bool isLaneSeen = car.Location.LastCrossingDateTime > 0;
    return {isKnown(pitLap) && !isLaneSeen ? qint32(laps[pitLap].ElapsedTime) : NotSeen,
            std::min(pitLap, car.Laps) + 1};
}

TStint &beginStint(TStint &stint, TCompetitorInfo &car, qint32 time, qint32 lap)
{
    stint.SessionCode = SessionRecord.SessionCode;
    stint.Number = car.Number;
    stint.DriverName = car.Driver;
    stint.StartTime = time < 0 ? timeLastSeen(car) : time;
    stint.StartLap = lap < 0 ? car.CurrentLap : lap;
    stint.StartTOD = MomentOf(stint.StartTime);
    stint.StartRank = placeAtStart(car, stint.StartTime);
    stint.TireType = car.TireType;
    car.StintStartTime = stint.StartTime;
    MarkChanged(Derived::StintStatistics);
    return stint;
}

TStint &beginStintAt(TStint &stint, TCompetitorInfo &car, const StintStart &start)
{
    beginStint(stint, car, std::max(0, start.time), start.lap);
    if (start.time == NotSeen) {
        car.StintStartTime = stint.StartTime = NotSeen;
        stint.StartTOD = stint.StartRank = 0;
    }
    return stint;
}

QString tireTypeOfLap(const TCompetitorInfo &car, int lap)
{
    return car.LapList.has(lap) ? car.LapList[lap].TireType.text() : QString();
}

/// The laps up to the next stint become the driver's.
void bookLaps(TCompetitorInfo &car, int index)
{
    const DynArray<TStint> &stints = car.StintList;
    const TStint &stint = stints[index];
    const int first = std::max(1, stint.StartLap);
    int last = std::min(car.Laps, car.LapList.size() - 1);
    if (isClosed(stint))
        last = std::min(last, stint.EndLap);
    if (stints.has(index + 1))
        last = std::min(last, stints[index + 1].StartLap - 1);
    if (stint.DriverName.isEmpty() || first > last)
        return;
    for (int lap = first; lap <= last; ++lap) {
        car.LapList[lap].Driver = stint.DriverName;
        LapChanged(lap);
    }
    storeDriver(car, first, last);
}

void bookCorrectedStints(TCompetitorInfo &car, const DynArray<TStint> &former)
{
    for (int index = 0; index < car.StintList.size(); ++index) {
        const TStint &stint = car.StintList[index];
        const auto isSame = [&stint](const TStint &told) {
            return told.DriverName == stint.DriverName && told.StartLap == stint.StartLap
                && told.EndLap == stint.EndLap;
        };
        if (std::ranges::none_of(former, isSame))
            bookLaps(car, index);
    }
    for (TLapTimes *copy : {&car.BestLap, &car.BestValidLap, &car.InLapRecord, &car.OutLapRecord})
        if (car.LapList.has(copy->LapNumber))
            copy->Driver = car.LapList[copy->LapNumber].Driver;
    FindDriversBests(car);
    News.laps = News.positions = true;
}

/// The feed tells when the car stops. A server that sends no crossings may not even count stops,
/// and the pit lane may have lines that never see a car.
bool areStopsTold(const TCompetitorInfo &car)
{
    const auto seesCars = [](int line) {
        return isPitLine(line) && !TrackRecord.TimeLines[line].LastCrossingNumber.isEmpty();
    };
    return tellsTotals() ? car.Location.LastCrossingDateTime > 0
                         : seesCars(PitInLineIndex) || seesCars(TrackRecord.PitControlLineIndex);
}

/// Up to this one, 0 = none.
int latestKnownLap(const TCompetitorInfo &car, int lap)
{
    lap = std::min(lap, car.LapList.size() - 1);
    while (lap > 0 && car.LapList[lap].ElapsedTime < 1)
        --lap;
    return std::max(0, lap);
}

/// The feed counts a stop in that lap, but nobody saw the car come in: no other stint has begun.
bool hasStoppedUnseen(const TCompetitorInfo &car, int lap)
{
    if (lap < 1 || car.LastPitLap != lap || crossingOfLap(car, lap, PitInLineIndex))
        return false;
    const TStint &stint = car.StintList.last();
    return stint.StartLap < lap // or it may have begun behind the stop
        || (stint.StartLap == lap && stint.StartTime <= car.LapList[lap - 1].ElapsedTime);
}

/// Since then it took so much longer for so many laps that it may have stopped, as far as its pace
/// is known.
bool hadTimeToStop(const TCompetitorInfo &car, qint64 since, int laps)
{
    const qint64 usual = usualLapTime(car);
    return !HasTime(usual) || timeLastSeen(car) - since > laps * usual + timeUnits(ShortestStop);
}

/// Since the end of that lap another driver may have taken over where no line could tell it: from
/// when to when. So many laps have ended since then, with the one that the car is on.
std::optional<Silence> unseenStop(const TCompetitorInfo &car, int lap, int laps, bool isOtherDriver)
{
    const qint64 end = lap > 0 ? car.LapList[lap].ElapsedTime : 0;
    if (hasStoppedUnseen(car, lap))
        return Silence{end, end};
    if (!isOtherDriver)
        return std::nullopt;
    const TStint &stint = car.StintList.last();
    const bool areTold = areStopsTold(car);
    const qint64 since = std::max<qint64>(end, stint.StartTime);
    // Under red it stood on the grid. But who is named soon after a stop has taken over there.
    const bool hasJustStopped = areTold && stint.StartLap > 1 && lap < stint.StartLap + 2;
    if (const qint64 red = endOfLastPeriod(u"R", elapsedNow()); red > since && !hasJustStopped)
        return Silence{red - RedFlags().between(since, red), red};
    if (LatestLongSilence.start > 0 && LatestLongSilence.end > since
        && hadTimeToStop(car, since, laps))
        return Silence{std::max(LatestLongSilence.start, since), LatestLongSilence.end};
    if (!areTold && since == end)
        return Silence{end, end};
    return std::nullopt;
}

/// While the car stands in the pits its last stint is over, and the feed may have told who is next.
void takeCorrectedDriver(TCompetitorInfo &car, const TStint &told, const TStint &corrected)
{
    const QString &driver = corrected.DriverName;
    if (driver != told.DriverName && !driver.isEmpty()
        && (!isClosed(corrected) || car.Driver == told.DriverName))
        nameDriver(car, driver);
}

/// The feed has named the next driver, but nobody has seen him drive.
void dropUnusedStint(TCompetitorInfo &car)
{
    const DynArray<TStint> &stints = car.StintList;
    const int line = car.Location.LastTimeLineIndex;
    const bool hasLeftPits = line >= 0 && line == PitOutLineIndex; // only just
    if (stints.size() < 2 || !hasRunningStint(car) || hasLeftPits
        || stints.last().StartTime < timeLastSeen(car))
        return;
    DynArray<TStint> driven = stints.clone();
    driven.resize(driven.size() - 1);
    ReplaceStints(car, std::move(driven));
}

} // namespace

bool hasRunningStint(const TCompetitorInfo &car)
{
    return !car.StintList.isEmpty() && !isClosed(car.StintList.last());
}

bool tellsPitLane(const TCompetitorInfo &car)
{
    const TTelemetryData &location = car.Location;
    const bool isOfLapTimes = SessionRecord.SessionCode == u"CSV"; // an imported file
    return !isOfLapTimes && (location.LastTimeLine.isEmpty() || location.LastCrossingDateTime > 0);
}

bool AreStopsKnown(const TCompetitorInfo &Car)
{
    return tellsTotals() || (tellsPitLane(Car) && HasSeenAllLaps(Car));
}

bool IsLastStopKnown(const TCompetitorInfo &Car)
{
    return AreStopsKnown(Car) || (Car.LastPitLap > 0 && tellsPitLane(Car));
}

bool wasStintSeen(const TCompetitorInfo &car)
{
    const qint64 first = car.LastPitLap + 1;
    if (!IsLastStopKnown(car) || first >= car.Laps)
        return IsLastStopKnown(car);
    // One of the two may have been missed.
    const TLapTimesArray &laps = car.LapList;
    return (laps.has(first) && laps[first].ElapsedTime > 0)
        || (laps.has(first + 1) && laps[first + 1].LapTime > 0);
}

qint32 droveOffAt(const TCompetitorInfo &car, qint64 stood, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    const bool isLaneSeen = car.Location.LastCrossingDateTime > 0;
    // Where only laps are told, one with a stop ends on the track, too.
    const auto hasEndedOnTrack = [&](const TLapTimes &told) {
        return told.ElapsedTime > stood && !(isLaneSeen && isPitLap(told));
    };
    int ended = lap;
    while (laps.has(ended) && !hasEndedOnTrack(laps[ended]))
        ++ended;
    qint64 seen = timeLastSeen(car);
    int driven = 1; // laps until then
    if (laps.has(ended)) { // it may have gone on for some laps since
        seen = laps[ended].ElapsedTime;
        driven = ended - std::max(lap - 1, latestKnownLap(car, ended - 1));
    }
    const qint64 usual = usualLapTime(car);
    qint64 earliest = HasTime(usual) ? seen - driven * usual : stood;
    if (LatestLongSilence.end > earliest)
        earliest = std::min(earliest, LatestLongSilence.start);
    return qint32(std::max({stood, earliest, endOfLastPeriod(u"R", seen)}));
}

void UpdateStintRow(TCompetitorInfo &Car, qint32 StartTime, qint32 StartLap)
{
    if ((StartLap == 0 && !Car.StintList.isEmpty()) || isRunOver())
        return;
    const qint32 time = StartTime < 0 ? timeLastSeen(Car) : StartTime;
    const bool beginsAgain = endsAtItsStart(Car, time);
    if (hasRunningStint(Car) && !beginsAgain) {
        // Where only laps are told, the former driver has driven until the end of one.
        const bool isBetweenLaps = StartLap < 0 && Car.Laps > 0 && time == endOfLatestLap(Car);
        CloseStint(Car, StartTime, isBetweenLaps ? Car.Laps : StartLap);
    }
    if (hasRunningStint(Car) || beginsAgain) { // it had not begun yet
        TStint &stint = Car.StintList.last();
        reopen(stint);
        const qint32 formerStartLap = stint.StartLap;
        beginStint(stint, Car, StartTime, StartLap);
        followStintRow(Car, stint, formerStartLap);
    } else {
        TStint &stint = Car.StintList.append();
        insertStintRow(Car, beginStint(stint, Car, StartTime, StartLap));
    }
}

void StartDriverStint(TCompetitorInfo &Car)
{
    if (!hasRunningStint(Car)) {
        if (hasFinished(Car) || isRunOver())
            return;
        if (Car.StintList.isEmpty()) {
            beginStintAt(Car.StintList.append(), Car, startOfStintAtHand(Car));
        } else if (isInPits(Car)) {
            return;
        } else { // it had stalled, or its way out of the pit lane was missed
            const TStint last = Car.StintList.last();
            const qint32 lap = std::max(1, std::min(last.EndLap + 1, Car.CurrentLap));
            UpdateStintRow(Car, droveOffAt(Car, last.EndTime, lap), lap);
        }
    }

    TStint &stint = Car.StintList.last();
    const qint32 formerStartLap = stint.StartLap;
    if (stint.DriverName.isEmpty() || !Car.Driver.contains(u'/'))
        stint.DriverName = Car.Driver;
    if (stint.StartLap == 0 && stint.StartTime == 0 && Car.CurrentLap > 0)
        stint.StartLap = 1; // the clock and lap 1 begin together
    stint.TireType = Car.TireType;
    MarkChanged(Derived::StintStatistics);
    followStintRow(Car, stint, formerStartLap);
    Car.StintStartTime = stint.StartTime;
}

void CloseStint(TCompetitorInfo &Car, qint32 EndTime, qint32 EndLap, qint32 EndRank)
{
    if (EndTime < 0)
        EndTime = timeLastSeen(Car);
    const double limit = SessionRecord.TimeLimitSeconds * unitsPerSecond();
    if (limit > 0 && EndTime > limit)
        EndTime = roundToInt32(limit);
    if (EndTime == 0) // is the mark of a running stint
        return;
    if (Car.StintList.isEmpty())
        beginStintAt(Car.StintList.append(), Car, startOfStintAtHand(Car));
    TStint &stint = Car.StintList.last();
    // After the checkered flag the car only runs out.
    if (EndTime < stint.StartTime || (hasFinished(Car) && isClosed(stint)))
        return;

    const qint32 formerStartLap = stint.StartLap;
    stint.EndTime = EndTime;
    stint.EndLap = EndLap < 0 ? Car.CurrentLap : EndLap;
    stint.EndTOD = MomentOf(EndTime);
    stint.EndRank = EndRank < 1 ? placeNow(Car) : EndRank;
    stint.StartLap = std::min(stint.StartLap, stint.EndLap);
    stint.Duration = durationOf(stint);
    if (stint.EndLap <= Car.CurrentLap || !stint.TireType.isEmpty()) {
        stint.TireType = Car.TireType;
    } else {
        stint.TireType = tireTypeOfLap(Car, stint.EndLap);
        if (stint.TireType.isEmpty())
            stint.TireType = tireTypeOfLap(Car, stint.EndLap - 1);
    }
    MarkChanged(Derived::StintStatistics);
    closeStintRow(Car, stint, formerStartLap);
}

void CorrectFirstStint(TCompetitorInfo &Car)
{
    if (Car.StintList.isEmpty() || Car.StintList[0].StartTime > 0)
        return;
    const DynArray<TStint> former = Car.StintList.clone();
    TStint &stint = Car.StintList[0];
    if (!isClosed(stint)) {
        beginStintAt(stint, Car, startOfStintAtHand(Car));
        return followStintRow(Car, stint, former[0].StartLap);
    }
    // The last stop that the feed tells may be the one at its end.
    stint.StartTime = NotSeen;
    stint.StartLap = stint.StartRank = stint.Duration = 0;
    stint.StartTOD = 0;
    MarkChanged(Derived::StintStatistics);
    replaceStintRows(Car, former);
}

void EndStintAtLastLap(TCompetitorInfo &Car)
{
    dropUnusedStint(Car);
    if (!hasRunningStint(Car))
        return;
    const auto end = qint32(endOfLatestLap(Car));
    if (end < Car.StintList.last().StartTime)
        CloseStint(Car, Car.StintList.last().StartTime);
    else
        CloseStint(Car, end, std::max(0, Car.Laps));
    if (!hasRunningStint(Car))
        return;
    // It has no lap, or began when the time was up.
    const QScopedValueRollback noLimit(SessionRecord.TimeLimitSeconds, 0.0);
    CloseStint(Car, std::max({1, timeLastSeen(Car), Car.StintList.last().StartTime}));
}

void ResumeStint(TCompetitorInfo &Car)
{
    if (Car.StintList.isEmpty() || hasRunningStint(Car) || hasFinished(Car) || isRunOver())
        return;
    reopen(Car.StintList.last());
    MarkChanged(Derived::StintStatistics);
    saveStintRow(Car, Car.StintList.last());
}

void EndAllStints()
{
    for (TCompetitorInfo &car : CompetitorList)
        EndStintAtLastLap(car);
}

void followDriver(TCompetitorInfo &car, int lap)
{
    if (!hasRunningStint(car))
        return StartDriverStint(car);
    const TStint &stint = car.StintList.last();
    const bool isOther =
        !stint.DriverName.isEmpty() && stint.DriverName != car.Driver && !car.Driver.contains(u'/');
    const int before = latestKnownLap(car, lap - 1);
    if (const std::optional<Silence> stop = unseenStop(car, before, lap - before, isOther)) {
        CloseStint(car, qint32(stop->start), before);
        UpdateStintRow(car, qint32(stop->end), before + 1);
    } else if (isOther) { // he is told late, or corrected
        const DynArray<TStint> former = car.StintList.clone();
        StartDriverStint(car);
        bookCorrectedStints(car, former);
    } else {
        StartDriverStint(car);
    }
}

void UpdatePitDriverChange(TCompetitorInfo &Car)
{
    if (Car.StintList.isEmpty()) // the first one takes the driver when it opens
        return;
    // Drivers change in the pits: on the first lap out of them the name is only told late.
    const TStint &last = Car.StintList.last();
    if (!isClosed(last) && (last.DriverName.isEmpty() || Car.CurrentLap <= last.StartLap))
        StartDriverStint(Car);
    else if (!areStopsTold(Car)) // else the way out of the pits or the next lap records him
        UpdateStintRow(Car);
}

void ReplaceStints(TCompetitorInfo &Car, DynArray<TStint> Stints)
{
    for (TStint &stint : Stints)
        stint.Duration = durationOf(stint);
    const DynArray<TStint> former = std::exchange(Car.StintList, std::move(Stints));
    Car.StintStartTime = Car.StintList.isEmpty() ? 0 : Car.StintList.last().StartTime;
    MarkChanged(Derived::StintStatistics);
    replaceStintRows(Car, former);
}

void CorrectStints(TCompetitorInfo &Car, DynArray<TStint> Stints)
{
    const DynArray<TStint> former = Car.StintList;
    if (!former.isEmpty() && !Stints.isEmpty())
        takeCorrectedDriver(Car, former.last(), Stints.last());
    ReplaceStints(Car, std::move(Stints));
    bookCorrectedStints(Car, former);
    CommitSession(); // no burst may follow
}
