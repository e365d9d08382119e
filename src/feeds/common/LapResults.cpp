#include "LapResults.h"

#include "DebugLog.h"
#include "Derived.h"
#include "LapCharts.h"
#include "Laps.h"
#include "Moments.h"
#include "SectionTimes.h"
#include "SessionFlags.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "ToldValues.h"

namespace {

/// The place in the running order from which the car moves to its new one: its own or, when it has
/// none, the next free one.
int formerPlace(int index, int position)
{
    const int own = CompetitorList[index].Position;
    if (own > 0 && LiveOrder.has(own) && LiveOrder[own].Index == index)
        return own;
    while (LiveOrder.has(position) && CompetitorList.has(LiveOrder[position].Index))
        ++position;
    return position;
}

} // namespace

void moveToPlace(int index, int position, int laps)
{
    int place = formerPlace(index, position);
    if (place != position || !LiveOrder.has(position) || LiveOrder[position].Index != index)
        MarkChanged(Derived::ClassLeaders);
    LiveOrder.growTo(std::max(place, position) + 1);
    while (place != position) {
        const int next = place > position ? place - 1 : place + 1;
        LiveOrder[place] = LiveOrder[next];
        if (CompetitorList.has(LiveOrder[place].Index))
            CompetitorList[LiveOrder[place].Index].Position = place;
        place = next;
    }
    LiveOrder[position] = {index, laps};
    CompetitorList[index].Position = CompetitorList[index].ToldPosition = position;
}

qint32 positionBefore(const TCompetitorInfo &car)
{
    for (const int lap : {car.Laps, car.Laps - 1})
        if (car.LapList.has(lap) && car.LapList[lap].Position > 0)
            return car.LapList[lap].Position;
    return car.Laps > 1 ? 0 : car.Position;
}

void putIntoLapChart(const TCompetitorInfo &car, int lap)
{
    const qint32 position = car.LapList[lap].Position;
    TLapInfo *place = LapChartPlace(lap, position);
    if (!place)
        return;
    const QString other = place->Number;
    if (other.isEmpty() || other == car.Number) {
        *place = LapChartEntry(car, lap);
        return;
    }
    const int moved = BuildLapChart(lap);
    DebugLog.write(u"Duplicate LapRank in LapChart - Car %1 Lap %2 Rank %3, Car %4 already in "
                   "position. %5 Cars moved."_qs.arg(car.Number, QString::number(lap),
                                                     QString::number(position), other,
                                                     QString::number(moved)));
}

bool hasJustEnded(qint64 elapsed)
{
    return std::abs(elapsedNow() - elapsed) < timeUnits(5000);
}

void takeCarValues(TLapTimes &lap, const TCompetitorInfo &car)
{
    lap.Driver = car.Driver;
    lap.GapOnTrack = car.GapOnTrack;
    lap.PriorCar = car.PriorCar;
    lap.TireType = car.TireType;
    lap.CarValues = toldValues(car);
}

void countLongStop(TCompetitorInfo &car, int lap, qint64 lapTime, qint64 limit)
{
    if (TrackRecord.SectionCount >= 3 || lap < 1 || lapTime <= limit || car.LastPitLap == lap)
        return;
    ++car.PitStops;
    car.LastPitLap = lap;
}
