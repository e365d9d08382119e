#include "LapCorrections.h"

#include "Derived.h"
#include "FeedNews.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "LapNumbers.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "ResultRows.h"
#include "StruckLaps.h"

namespace {

/// Two total times of a car that lie closer together than any lap is long are of one passing.
bool isSamePassing(qint64 one, qint64 other)
{
    return one > 0 && other > 0 && std::abs(one - other) < ShortestLap;
}

bool endsAt(const TCompetitorInfo &car, int lap, qint64 elapsed)
{
    return car.LapList.has(lap) && isSamePassing(car.LapList[lap].ElapsedTime, elapsed);
}

/// The lap that ended at that time; it may be the one that is not counted yet.
std::optional<int> lapEndingAt(const TCompetitorInfo &car, qint64 elapsed)
{
    for (int lap = std::min(car.Laps + 1, car.LapList.size() - 1); lap >= 0; --lap) {
        if (endsAt(car, lap, elapsed))
            return lap;
        if (const qint64 end = car.LapList[lap].ElapsedTime; end > 0 && end < elapsed)
            break;
    }
    return {};
}

void showAsLastTime(TCompetitorInfo &car, qint64 time)
{
    car.LastLapTime = time;
    car.LastLapSpeed = LapSpeed(time);
    MarkResultsChanged();
    News.laps = true;
}

/// A time of 0 leaves the lap's own.
void correctLap(TCompetitorInfo &car, int number, qint64 time, qint64 elapsed)
{
    TLapTimes &lap = car.LapList[number];
    time = number > 0 && isLapTime(time) ? time : lap.LapTime;
    if (time == lap.LapTime && elapsed == lap.ElapsedTime)
        return;
    lap.TOD += elapsed - lap.ElapsedTime;
    lap.LapTime = time;
    lap.ElapsedTime = elapsed;
    LapChanged(number);
    News.laps = true;
    findOtherBests(car);
    if (number == car.Laps)
        car.ElapsedTime = elapsed;
    if (number >= car.Laps && number > 0) {
        car.PassingMark = time < car.LapList[number - 1].LapTime ? u'+' : u'-';
        showAsLastTime(car, time);
    }
    if (number <= car.Laps && number > 0)
        storeFormerLap(car, number);
}

/// The lap is as a passing leaves it: without a place, and without a row.
void uncount(TCompetitorInfo &car, int number)
{
    TSessionInfo &session = SessionRecord;
    TLapTimes &lap = car.LapList[number];
    if (std::exchange(lap.Position, 0) == 1 && isRace(session) && car.LapsLed > 0) {
        --car.LapsLed;
        qint32 &laps = isFlag(lap.TrackStatus, u"Y") ? session.YellowLaps : session.GreenLaps;
        laps = std::max(0, laps - 1);
    }
    removeLap(car, number);
    LapChanged(number);
}

/// The car is left with so many laps.
void setCount(TCompetitorInfo &car, int laps)
{
    car.Laps = car.LapsTold = laps;
    car.CurrentLap = std::max(0, laps) + 1;
}

/// After the finish, and under a red flag, a server may tell the way home with the total time of
/// the last lap. The times that fit the totals are those of the lap; without the lap before, the
/// first one is.
bool tellsWayHome(const TCompetitorInfo &car, int number, const RMonLap &passing, qint64 lastTold)
{
    const TLapTimes &lap = car.LapList[number];
    if (lap.ElapsedTime != passing.elapsed || !isLapTime(lap.LapTime) || !isLapTime(passing.time))
        return false;
    const qint64 start = number > 0 ? car.LapList[number - 1].ElapsedTime : 0;
    if (start <= 0)
        return lastTold == passing.elapsed && passing.time != lap.LapTime;
    const qint64 time = passing.elapsed - start;
    return std::abs(passing.time - time) > std::abs(lap.LapTime - time);
}

/// The race record of the car's latest lap came first, and with a time penalty.
bool endsPunishedLap(const TCompetitorInfo &car, const RMonLap &passing)
{
    return car.Laps > 1 && car.LapList.has(car.Laps)
        && passing.elapsed < car.LapList[car.Laps].ElapsedTime
        && endsAt(car, car.Laps - 1, passing.elapsed - passing.time);
}

} // namespace

bool LapCorrections::takePassing(TCompetitorInfo &car, const RMonLap &passing)
{
    Told &told = m_cars[car.Number];
    const qint64 total = car.ElapsedTime;
    const qint64 penalty = timePenalty(car);
    std::optional<int> known = lapEndingAt(car, passing.elapsed);
    const bool isPenaltyNew = !known && penalty == 0 && endsPunishedLap(car, passing);
    if (isPenaltyNew)
        known = car.Laps;
    if (known && tellsWayHome(car, *known, passing, told.elapsed))
        return false;
    told.time = passing.time;
    told.elapsed = passing.elapsed;
    if (known) {
        correctLap(car, *known, passing.time, passing.elapsed);
        if (isPenaltyNew || penalty > 0)
            car.ElapsedTime = total;
        return false;
    }
    const bool isGivenBack = std::ranges::any_of(told.takenBack, [&](const TLapTimes &lap) {
        return lap.LapNumber == passing.number && lap.ElapsedTime == passing.elapsed;
    });
    const bool isOfPenaltyLap = car.Laps < 0 && isSamePassing(passing.elapsed, car.ElapsedTime);
    const bool isOlder = car.Laps != 0 && passing.elapsed < total - penalty && !isOfPenaltyLap;
    return !isGivenBack && !isOlder;
}

qint64 LapCorrections::toldTime(const TCompetitorInfo &car, qint64 elapsed) const
{
    const auto told = m_cars.constFind(car.Number);
    return told != m_cars.cend() && isSamePassing(told->elapsed, elapsed) ? told->time : 0;
}

bool LapCorrections::isOfPassing(const TCompetitorInfo &car, qint64 elapsed) const
{
    const auto told = m_cars.constFind(car.Number);
    return told != m_cars.cend() && elapsed > 0 && told->elapsed == elapsed;
}

/// The laps behind the last of them move up.
void LapCorrections::takeBack(TCompetitorInfo &car, Told &told, int first, int last)
{
    car.LapList.growTo(last + 1);
    std::erase_if(told.takenBack, [=](const TLapTimes &lap) { return lap.LapNumber <= last; });
    for (int lap = first; lap <= last; ++lap) {
        if (isTold(car, lap))
            told.takenBack.push_back(car.LapList[lap]);
        if (isTold(car, lap) || lap == last)
            uncount(car, lap);
    }
    renumberLaps(car, last + 1, first);
}

/// The count has risen again, over laps that were taken back or up to one.
void LapCorrections::giveBack(TCompetitorInfo &car, Told &told, int laps, qint64 elapsed)
{
    for (const TLapTimes &lap : told.takenBack) {
        const int number = lap.LapNumber;
        const bool fits = number == laps ? lap.ElapsedTime == elapsed
                                         : number < laps && lap.ElapsedTime < elapsed - ShortestLap;
        if (!fits || number <= car.Laps || isTold(car, number)
            || lap.ElapsedTime <= car.ElapsedTime)
            continue;
        if (!endsAt(car, laps, elapsed)) // else there is room already
            renumberLaps(car, number, number + 1);
        car.LapList.growTo(number + 1);
        car.LapList[number] = lap;
        BookFuelFrom(car, number);
        LapChanged(number);
        if (number == laps) {
            car.LapList[number].Position = 0; // it gets its place and row as a new lap does
            showAsLastTime(car, lap.LapTime);
        } else {
            car.LapsLed += lap.Position == 1 && isRace();
            storeFormerLap(car, number);
        }
    }
    std::erase_if(told.takenBack, [=](const TLapTimes &lap) { return lap.LapNumber <= laps; });
}

void LapCorrections::followCount(TCompetitorInfo &car, int laps, qint64 elapsed)
{
    if (laps == car.Laps && elapsed == car.ElapsedTime)
        return;
    Told &told = m_cars[car.Number];
    if (car.LapList.isEmpty()) // the user has cleared the session
        told.takenBack.clear();
    const bool isPunished = timePenalty(car) > 0;
    const int counted = std::max(0, car.Laps);
    const int latest = isTold(car, counted + 1) ? counted + 1 : counted;
    const bool isRenumbered = latest > 0 && latest != laps && endsAt(car, latest, elapsed);
    // A passing without a lap time that doesn't count, as at a restart, replaces no lap.
    const bool isUncounted = isRenumbered && laps == counted && !isLapTime(told.time);
    if (isRenumbered && laps > 0 && !isUncounted) {
        if (latest == counted)
            uncount(car, latest);
        if (laps < latest)
            takeBack(car, told, laps, latest - 1);
        else
            renumberLaps(car, latest, laps);
        setCount(car, std::min(laps - 1, latest - 1));
        findOtherBests(car);
    } else if (isRenumbered || (counted > 0 && laps < counted)) {
        const int kept = isUncounted || laps < 1 || endsAt(car, laps, elapsed) ? laps : laps - 1;
        takeBack(car, told, std::max(0, kept) + 1, latest);
        setCount(car, kept);
        if (kept > 0)
            showAsLastTime(car, car.LapList[kept].LapTime);
        findOtherBests(car);
    }
    if (laps > car.Laps) {
        if (counted > 0 && !isTold(car, laps))
            joinUncountedLap(car, laps, elapsed);
        giveBack(car, told, laps, elapsed);
    }
    if (laps > 0 && isTold(car, laps) && elapsed > 0
        && (laps == car.Laps || endsAt(car, laps, elapsed)) && !isPunished
        && !isOfPassing(car, car.LapList[laps].ElapsedTime)) // else it's a penalty
        correctLap(car, laps, 0, elapsed);
}

qint64 timePenalty(const TCompetitorInfo &car)
{
    return car.Laps > 0 ? std::max<qint64>(0, car.ElapsedTime - endOfLatestLap(car)) : 0;
}

void findOtherBests(TCompetitorInfo &car)
{
    findSecondBestLap(car);
    FindDriversBests(car);
    FindBestValidLap(car);
}
