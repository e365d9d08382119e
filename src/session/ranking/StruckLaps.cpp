#include "StruckLaps.h"

#include "Derived.h"
#include "FeedNews.h"
#include "LapCharts.h"
#include "LapLog.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Projection.h"
#include "RunningOrders.h"
#include "SectionBests.h"
#include "SessionStore.h"

namespace {

int revision = 0;

/// By Strike.
constexpr QStringView RowStatuses[] = {{}, StruckByFeed, StruckByUser, StruckAsTowed};

/// The earliest of equal ones; 0 = none. What is faster than the best time that was known until now
/// was a way out of the pits, or was withdrawn.
template <class Counts>
int fastestLap(const TCompetitorInfo &car, qint64 knownBest, Counts counts)
{
    const TLapTimesArray &laps = car.LapList;
    int best = 0;
    for (int number = 1; number < laps.size(); ++number) {
        const TLapTimes &lap = laps[number];
        if (isWholeLap(lap.LapTime, knownBest) && !IsStruck(lap) && counts(number)
            && (best == 0 || lap.LapTime < laps[best].LapTime))
            best = number;
    }
    return best;
}

int fastestLap(const TCompetitorInfo &car, qint64 knownBest)
{
    return fastestLap(car, knownBest, [](int) { return true; });
}

qint64 timeOfBestLap(const TCompetitorInfo &car, int lap)
{
    return lap > 0 ? car.LapList[lap].LapTime : timeUnits(3600000);
}

void takeFastLap(TCompetitorInfo &car, int lap)
{
    car.BestLapNumber = lap;
    car.BestLapTime = timeOfBestLap(car, lap);
    car.BestLapSpeed = LapSpeed(car.BestLapTime);
    car.BestLap = lap > 0 ? car.LapList[lap] : TLapTimes();
    UpdateOverallBest(car);
    MarkResultsChanged();
    if (!isRace())
        SortRunningOrder();
}

/// Without crossings to find another one in, a rolling lap stays unless it is the struck one.
void findRollingLaps(TCompetitorInfo &car)
{
    const TLapTimesArray &laps = car.LapList;
    const int last = car.BestRollingLapRecord.LapNumber;
    for (const int lap : {last - 1, last}) {
        if (laps.has(lap) && IsStruck(laps[lap]))
            car.BestRollingLapRecord = {};
    }
    FindBestRollingLap(car);

    if (car.QualifyingStatus != u"Calc.") // the timekeepers' own run is theirs to correct
        return;
    car.QualifyingTime = car.QualifyingLaps = car.BestRunStart = 0;
    CalcBestRollingAverage(car);
    UpdateQualifyingPositions();
}

void setStrike(TCompetitorInfo &car, int lap, Strike how)
{
    car.LapList[lap].Struck = quint8(how);
    storeLapStatus(car, car.LapList[lap]);
    LapChanged(lap);
}

void statusesChanged(TCompetitorInfo &car, Strike how)
{
    if (how != Strike::ByFeed) // whose bursts end with it: it may be silent
        CommitSession();
    ++revision;
    findSecondBestLap(car);
    FindDriversBests(car);
    UpdateLapSectionTimes(car, -1);
    findRollingLaps(car);
    MarkChanged(Derived::SectionRanks);
    News.laps = News.positions = News.splits = true;
}

} // namespace

void findSecondBestLap(TCompetitorInfo &car)
{
    // The tow filter may have taken the best time away.
    const qint64 best = HasTime(car.BestLapTime) ? car.BestLapTime : car.BestLap.LapTime;
    const int told = car.BestLapNumber > 0 ? car.BestLapNumber : car.BestLap.LapNumber;
    const int number = FindBestLap(car, told, best);
    const auto isOther = [number](int lap) { return lap != number; };
    const int second = HasTime(best) ? fastestLap(car, best, isOther) : 0;
    car.SecondBestLapNumber = second;
    car.SecondBestLapTime = second > 0 ? car.LapList[second].LapTime : 0;
}

QStringView rowStatusOf(const TLapTimes &lap)
{
    return strikeOf(lap) == Strike::None ? CarStatus::Active : RowStatuses[lap.Struck];
}

Strike strikeOfRow(QStringView status)
{
    if (status == DeletedByFeed)
        return Strike::ByFeed;
    const auto found = std::ranges::find(RowStatuses, status);
    return status.isEmpty() || found == std::end(RowStatuses) ? Strike::None
                                                              : Strike(found - RowStatuses);
}

void splitLapStatuses(TCompetitorInfo &car)
{
    for (int number = 0; number < car.LapList.size(); ++number) {
        TLapTimes &lap = car.LapList[number];
        const Strike how = strikeOfRow(lap.LapStatus.text());
        if (how == Strike::None)
            continue;
        lap.Struck = quint8(how);
        const DynArray<TSectionTimes> &stops = car.PitStopList;
        const bool isPitLap = std::ranges::find(stops, number, &TSectionTimes::Lap) != stops.end();
        lap.LapStatus = isPitLap ? u"P"_qs : u"T"_qs;
    }
}

void StrikeLap(TCompetitorInfo &Car, int Lap, Strike How)
{
    if (!Car.LapList.has(Lap))
        return;
    // What the timekeepers have struck, the user can't take over and give back.
    if (strikeOf(Car.LapList[Lap]) != Strike::ByFeed)
        setStrike(Car, Lap, How);
    if (How != Strike::AsTowed && Lap > 0 && Lap == FindBestLap(Car))
        takeFastLap(Car, fastestLap(Car, Car.BestLapTime));
    if (Lap > 0 && Lap == Car.BestValidLapNumber)
        FindBestValidLap(Car);
    statusesChanged(Car, How);
}

void TakeStrikesBack(TCompetitorInfo &Car, Strike How)
{
    qint64 knownBest = Car.BestLapTime;
    for (int number = 1; number < Car.LapList.size(); ++number) {
        const TLapTimes &lap = Car.LapList[number];
        if (strikeOf(lap) != How)
            continue;
        if (How != Strike::AsTowed && HasTime(lap.LapTime))
            knownBest = std::min(knownBest, lap.LapTime);
        setStrike(Car, number, Strike::None);
        if (IsValidLap(Car, number))
            FindBestValidLap(Car);
    }
    // The best lap may be one that was driven before the feed was there.
    const int fastest = fastestLap(Car, knownBest);
    if (fastest > 0 && fastest != Car.BestLapNumber
        && (!HasTime(Car.BestLapTime) || Car.LapList[fastest].LapTime <= Car.BestLapTime))
        takeFastLap(Car, fastest);
    statusesChanged(Car, How);
}

int StrikeRevision()
{
    return revision;
}

void PassOverStruckLap(const TCompetitorInfo &Car, qint32 &BestLap, qint64 &BestTime)
{
    const int told = FindBestLap(Car, BestLap, BestTime);
    if (told < 1 || !IsStruck(Car.LapList[told]))
        return;
    BestLap = fastestLap(Car, BestTime);
    BestTime = timeOfBestLap(Car, BestLap);
}

void GiveToldLapBack(TCompetitorInfo &Car, qint32 BestLap, qint64 BestTime)
{
    const int told = FindBestLap(Car, BestLap, BestTime);
    if (told < 1 || strikeOf(Car.LapList[told]) != Strike::ByFeed)
        return;
    setStrike(Car, told, Strike::None);
    statusesChanged(Car, Strike::ByFeed);
}

void StrikeWithdrawnLaps(TCompetitorInfo &Car)
{
    const TLapTimesArray &laps = Car.LapList;
    const int best = FindBestLap(Car);
    std::vector<int> faster;
    size_t others = 0;
    for (int lap = 2; lap < std::min(Car.Laps, laps.size()); ++lap) {
        if (!HasTime(laps[lap].LapTime) || strikeOf(laps[lap]) != Strike::None
            || isPitLap(laps[lap]) || isOutLap(laps, lap))
            continue;
        if (isWholeLap(laps[lap].LapTime, Car.BestLapTime))
            ++others;
        else
            faster.push_back(lap);
    }
    // Where most laps were faster, the server has reset the run, and names any of them.
    if (best < 1 || faster.empty() || (best < Car.Laps && faster.size() > others))
        return;
    for (const int lap : faster)
        setStrike(Car, lap, Strike::ByFeed);
    statusesChanged(Car, Strike::ByFeed);
}

void TakeLapBehindStruckOnes(TCompetitorInfo &Car, int Lap)
{
    const TLapTimesArray &laps = Car.LapList;
    const qint64 time = laps[Lap].LapTime;
    const auto hidesIt = [time](const TLapTimes &lap) {
        return strikeOf(lap) == Strike::ByUser && HasTime(lap.LapTime) && lap.LapTime <= time;
    };
    if (HasTime(time) && time < Car.BestLapTime && std::ranges::any_of(laps, hidesIt))
        takeFastLap(Car, Lap);
}
