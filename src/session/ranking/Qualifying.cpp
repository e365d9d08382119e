#include "Derived.h"
#include "InsertionOrder.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "ModelSettings.h"

namespace {

/// A lap at speed that nobody has helped.
bool countsInRun(const TLapTimes &lap)
{
    return HasTime(lap.LapTime) && isTimedLap(lap) && isFlag(lap.TrackStatus, u"G")
        && strikeOf(lap) == Strike::None && lap.GapOnTrack > timeUnits(TowThreshold);
}

/// What the qualifying order ranks a car by.
struct Qualifier
{
    int index;
    qint32 position;
    qint32 laps;
    qint32 time; ///< 0 = none
};

bool byQualifying(const Qualifier &car, const Qualifier &prev)
{
    const int run = SessionRecord.QualifyingLaps;
    if (car.time > 0 && car.laps == run)
        return prev.laps < run || prev.time < 1 || car.time < prev.time
            || (car.time == prev.time && car.position < prev.position);
    return car.laps < run && prev.laps < run && car.position < prev.position;
}

} // namespace

void CalcBestRollingAverage(TCompetitorInfo &Car)
{
    const TLapTimesArray &laps = Car.LapList;
    const int run = SessionRecord.QualifyingLaps;
    qint64 sum = 0; // of the latest clean laps in a row, at most a run
    int clean = 0;
    for (int lap = 1; lap < laps.size() && run > 0; ++lap) {
        if (!countsInRun(laps[lap])) {
            sum = clean = 0;
            continue;
        }
        sum += laps[lap].LapTime;
        if (++clean > run)
            sum -= laps[lap - run].LapTime;
        const int first = lap - run + 1;
        if (clean >= run && first <= Car.Laps
            && (Car.QualifyingTime == 0 || sum < Car.QualifyingTime)) {
            Car.QualifyingTime = qint32(sum);
            Car.BestRunStart = first;
        }
    }

    const int first = Car.BestRunStart;
    if (run < 1 || first < 1 || !laps.has(qint64(first) + run - 1)) {
        Car.QualifyingStatus = u"N/A"_qs;
        return;
    }
    Car.QualifyingLaps = run;
    Car.QualifyingLapList.resize(std::max(Car.QualifyingLapList.size(), run + 1));
    for (int lap = 0; lap <= run; ++lap)
        Car.QualifyingLapList[lap] = laps[first - 1 + lap];
    Car.QualifyingStatus = u"Calc."_qs;
}

void UpdateQualifyingPositions()
{
    if (CompetitorList.isEmpty())
        return;
    std::vector<Qualifier> ranked, others;
    for (int index = 0; index < CompetitorList.size(); ++index) {
        const TCompetitorInfo &car = CompetitorList[index];
        const Qualifier entry{index, car.Position, car.QualifyingLaps, car.QualifyingTime};
        const bool idle = car.ElapsedTime < 0 && isInPits(car);
        if (car.DisplayNumber.isEmpty() || idle || hasNoPlace(car.Number))
            others.push_back(entry);
        else
            place(ranked, entry, byQualifying);
    }
    ranked.insert(ranked.end(), others.begin(), others.end());
    fill(QualifyingOrder, ranked);
    for (int position = 1; position < QualifyingOrder.size(); ++position) {
        TCompetitorInfo &car = CompetitorList[QualifyingOrder[position].Index];
        car.QualifyingPosition = position;
        QualifyingOrder[position].Lap = car.QualifyingLaps;
    }
    Ensure(Derived::BestTimes); // for the ranks, and so that its order doesn't replace this one
    BestTimeOrder = QualifyingOrder.clone();
}

void RankByRollingLaps()
{
    if (!CalculateRollingLaps || !TrackRecord.IsOval || isRace() || isQualifying())
        return;
    SessionRecord.QualifyingLaps = std::max(2, SessionRecord.QualifyingLaps);
    for (TCompetitorInfo &car : CompetitorList)
        CalcBestRollingAverage(car);
    UpdateQualifyingPositions();
}
