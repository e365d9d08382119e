#include "LapCharts.h"

#include "ClassRanks.h"
#include "Derived.h"
#include "Limits.h"
#include "Model.h"
#include "Registry.h"
#include "Vocabulary.h"

#include <algorithm>

namespace {

std::vector<bool> changedLaps; ///< by lap
bool manyLapsChanged = false;

qint64 revision = 1;
qint64 revisionOfAll = 1;
std::vector<qint64> revisions; ///< by lap

void revise(int lap)
{
    if (lap >= int(revisions.size()))
        revisions.resize(size_t(lap) + 1);
    revisions[size_t(lap)] = ++revision;
}

/// When the car ended the lap, which the next one tells, too; 0 = nobody saw it.
qint64 endOfLap(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    if (laps.has(lap) && laps[lap].ElapsedTime > 0)
        return laps[lap].ElapsedTime;
    const bool isNextKnown = laps.has(lap + 1) && HasTime(laps[lap + 1].LapTime);
    return isNextKnown ? laps[lap + 1].ElapsedTime - laps[lap + 1].LapTime : 0;
}

/// Those that have ended the lap, though only the next one tells it, in the order of time.
std::vector<int> carsWithoutLap(int lap)
{
    std::vector<int> found;
    for (int index = 0; index < CompetitorList.size(); ++index) {
        const TCompetitorInfo &car = CompetitorList[index];
        if (!(car.LapList.has(lap) && car.LapList[lap].ElapsedTime > 0) && endOfLap(car, lap) > 0)
            found.push_back(index);
    }
    std::ranges::sort(found, {}, [lap](int car) { return endOfLap(CompetitorList[car], lap); });
    return found;
}

/// A program that joins in mid-race learns of earlier laps only from cars that are laps down or
/// have retired, which says nothing of their places then. But a feed may lose a lap here and there:
/// those of so many percent of the cars.
bool wasSeen(int lap, int tolerated = 10)
{
    int completed = 0, missed = 0;
    for (const TCompetitorInfo &car : CompetitorList) {
        const bool isTold = endOfLap(car, lap) > 0;
        // Lap 0 ends with the start.
        const bool hasEnded = lap > 0 ? car.Laps >= lap : car.Laps > 0 || isTold;
        completed += hasEnded;
        missed += hasEnded && !isTold;
    }
    return missed <= completed * tolerated / 100;
}

/// Nobody tells the places of the laps with which the program joins, but the times do as soon as
/// all are known. False when they aren't.
bool placeStandings(int lap)
{
    const auto isUnplaced = [lap](const TCompetitorInfo &car) {
        return lap > 0 && car.Laps >= lap && car.LapList.has(lap)
            && car.LapList[lap].ElapsedTime > 0 && car.LapList[lap].Position == 0;
    };
    if (std::ranges::none_of(CompetitorList, isUnplaced))
        return true;
    if (!wasSeen(lap, 0))
        return false;
    BuildLapChart(lap);
    return true;
}

/// Fills a lap of the chart with the cars by place; -1 leaves a place empty.
void fillLap(int lap, const std::vector<int> &carAt)
{
    const ArrayOfCompetitors &cars = CompetitorList;
    DynArray<TLapInfo> &places = LapChart[lap];
    revise(lap);
    places.growTo(int(carAt.size()));
    std::fill(places.begin(), places.end(), TLapInfo());
    for (size_t place = 1; place < carAt.size(); ++place)
        if (const int index = carAt[place]; index >= 0)
            places[int(place)] = LapChartEntry(cars[index], lap);
}

/// Places the cars at the positions that their laps hold.
void rebuildLap(int lap)
{
    const ArrayOfCompetitors &cars = CompetitorList;
    std::vector<int> carAt(size_t(cars.size()) + 1, -1);
    const bool arePlaced = placeStandings(lap);
    const bool isSeen = lap < 1 || wasSeen(lap); // the places on the grid are told
    for (int index = 0; index < cars.size() && isSeen; ++index) {
        const int place = cars[index].LapList.has(lap) ? cars[index].LapList[lap].Position : 0;
        if (place < 1 || place > Limits::Positions)
            continue;
        if (place >= int(carAt.size()))
            carAt.resize(size_t(place) + 1, -1);
        carAt[size_t(place)] = index;
    }
    fillLap(lap, carAt);
    if (arePlaced)
        UpdateLapClassPositions(lap);

    if (const int leader = carAt[1]; leader >= 0) {
        LeaderLapList.growTo(LapChart.size());
        if (LeaderLapList[lap].LapTime < 1)
            LeaderLapList[lap] = cars[leader].LapList[lap];
    }
}

} // namespace

void LapChanged(int Lap)
{
    MarkChanged(Derived::StintStatistics);
    MarkChanged(Derived::LapAverages);
    if (!Limits::within(Lap, Limits::Laps)) {
        manyLapsChanged = true;
        revisionOfAll = ++revision;
        return;
    }
    revise(Lap);
    if (Lap >= int(changedLaps.size()))
        changedLaps.resize(size_t(Lap) + 1);
    changedLaps[size_t(Lap)] = true;
}

qint64 LapRevision()
{
    return revision;
}

bool LapChangedSince(int Lap, qint64 Revision)
{
    return revisionOfAll > Revision
        || (size_t(Lap) < revisions.size() && revisions[size_t(Lap)] > Revision);
}

TLapInfo *LapChartPlace(int Lap, int Position)
{
    if (!Limits::within(Lap, Limits::Laps) || Position < 1 || Position > Limits::Positions)
        return nullptr;
    LapChart.growTo(Lap + 1);
    LapChart[Lap].growTo(Position + 1);
    LapChanged(Lap);
    return &LapChart[Lap][Position];
}

TLapInfo LapChartEntry(const TCompetitorInfo &Car, int Lap)
{
    const TLapTimes &lap = Car.LapList[Lap];
    TLapInfo entry;
    entry.Number = Car.Number;
    entry.TrackStatus = lap.TrackStatus;
    entry.LapStatus = lap.LapStatus;
    entry.ElapsedTime = qint32(lap.ElapsedTime);
    entry.TOD = lap.TOD;
    return entry;
}

int BuildLapChart(int Lap)
{
    int moved = 0;
    if (Lap == -1) {
        for (int lap = 1; lap < LapChart.size(); ++lap)
            moved += BuildLapChart(lap);
        return moved;
    }
    if (!Limits::within(Lap, Limits::Laps))
        return 0;
    LapChart.growTo(Lap + 1);
    const bool isSeen = wasSeen(Lap);
    std::vector<std::pair<qint64, int>> finishers;
    for (int index = 0; index < CompetitorList.size() && isSeen; ++index) {
        if (const qint64 end = endOfLap(CompetitorList[index], Lap); end > 0)
            finishers.emplace_back(end, index);
    }
    std::sort(finishers.begin(), finishers.end()); // equal times in the order of the list
    std::vector<int> carAt(size_t(CompetitorList.size()) + 1, -1);
    int place = 0;
    for (const auto &[time, index] : finishers) {
        ++place;
        TLapTimesArray &laps = CompetitorList[index].LapList;
        if (!laps.has(Lap) || laps[Lap].ElapsedTime <= 0)
            continue; // its place stays free
        carAt[size_t(place)] = index;
        moved += std::exchange(laps[Lap].Position, place) != place;
    }
    fillLap(Lap, carAt);
    LapChanged(Lap); // for the positions in the classes
    return moved;
}

void RebuildLapChart(bool Full)
{
    if (!isRace() || LiveOrder.size() < 2 || CompetitorList.isEmpty())
        return;
    for (int laps : {SessionRecord.RaceLaps, LiveOrder[1].Lap})
        if (Limits::within(laps, Limits::Laps))
            LapChart.growTo(laps + 1);
    if (Full) {
        BuildLapChart(-1);
        return;
    }
    for (int lap = 0; lap < LapChart.size(); ++lap) {
        const bool changed =
            manyLapsChanged || (lap < int(changedLaps.size()) && changedLaps[size_t(lap)]);
        // A lap that has no room for every car is new, or cars have come since.
        if (changed || LapChart[lap].size() <= CompetitorList.size())
            rebuildLap(lap);
    }
    changedLaps.clear();
    manyLapsChanged = false;
}

std::vector<int> carsByPlace(int lap)
{
    std::vector<int> cars(1, -1);
    if (!LapChart.has(lap))
        return cars;
    const std::vector<int> untold = lap > 0 ? carsWithoutLap(lap) : std::vector<int>(); // 0 = grid
    auto next = untold.begin();
    for (int place = 1; place < LapChart[lap].size(); ++place) {
        const QString &number = LapChart[lap][place].Number;
        if (!number.isEmpty())
            cars.push_back(FindOrAddCompetitor(number));
        else
            cars.push_back(next == untold.end() ? -1 : *next++);
    }
    return cars;
}

void UpdateLapClassPositions(int Lap)
{
    if (Lap < 0 || Lap >= LapChart.size())
        return;
    for (TCompetitorInfo &car : CompetitorList)
        if (car.LapList.has(Lap))
            car.LapList[Lap].ClassPosition = 0;
    ClassPlaces places;
    const std::vector<int> cars = carsByPlace(Lap);
    for (int place = 1; place < int(cars.size()); ++place) {
        const int index = cars[size_t(place)];
        if (!CompetitorList.has(index) && Lap == 0)
            break; // after a late join nobody knows who started there, nor in which class
        if (!CompetitorList.has(index))
            continue;
        const int inClass = places.next(CompetitorList[index]);
        if (LapChart[Lap][place].Number.isEmpty() || !CompetitorList[index].LapList.has(Lap))
            continue;
        qint32 &position = CompetitorList[index].LapList[Lap].ClassPosition;
        if (position < 1)
            position = inClass;
    }
    // Copies of the lap were made as soon as the car had completed it.
    for (TCompetitorInfo &car : CompetitorList)
        for (TLapTimes *copy :
             {&car.BestLap, &car.BestValidLap, &car.InLapRecord, &car.OutLapRecord})
            if (copy->LapNumber == Lap && car.LapList.has(Lap))
                copy->ClassPosition = car.LapList[Lap].ClassPosition;
}
