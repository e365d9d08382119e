#include "PitStops.h"

#include "DateTimes.h"
#include "Fuel.h"
#include "Model.h"
#include "Registry.h"
#include "ReportTable.h"
#include "SectionTimes.h"

TCompetitorInfo *liveCar(const QString &number)
{
    const int index = FindOrAddCompetitor(number);
    return CompetitorList.has(index) ? &CompetitorList[index] : nullptr;
}

std::optional<qint64> pitInTime(const TSectionTimes &stop)
{
    if (stop.SectionTime > 0 && stop.ElapsedTime >= stop.SectionTime)
        return stop.ElapsedTime - stop.SectionTime;
    if (stop.StartTOD < 1)
        return std::nullopt;
    // A time of day tells no day: it is the latest such moment. The clock may lag a little.
    const qint64 day = timeUnits(MillisecondsPerDay);
    const qint64 latest = inTimeUnits(SessionRecord.ElapsedSeconds + 60);
    const qint64 first =
        qint64(stop.StartTOD) - SessionRecord.StartTimeOfDay - SessionRecord.ElapsedOffset;
    const qint64 time = latest - ((latest - first) % day + day) % day;
    return time >= 0 ? std::optional(time) : std::nullopt;
}

const TSectionTimes *stopUnderWay(const TCompetitorInfo &car)
{
    const bool isStopping = isInPits(car) && !car.PitStopList.isEmpty()
        && car.PitStopList.last().SectionTime == 0 && car.PitStopList.last().StartTOD > 0;
    return isStopping ? &car.PitStopList.last() : nullptr;
}

const TLapTimes &lapOrNone(const TCompetitorInfo &car, int lap)
{
    static const TLapTimes none;
    const bool isAhead = ReplayState.Active && lap > car.Laps;
    return car.LapList.has(lap) && !isAhead ? car.LapList[lap] : none;
}

void DeleteEmptyPitStops()
{
    for (TCompetitorInfo &car : CompetitorList) {
        DynArray<TSectionTimes> &stops = car.PitStopList;
        // The stop that a car is making has no time yet.
        for (int index = stops.size() - (stopUnderWay(car) ? 2 : 1); index >= 0; --index) {
            if (stops[index].SectionTime == 0)
                stops.remove(index);
        }
    }
}

void deletePitStop(TCompetitorInfo &car, int lap)
{
    DynArray<TSectionTimes> &stops = car.PitStopList;
    const auto stop = std::ranges::find(stops, lap, &TSectionTimes::Lap);
    if (stop == stops.end())
        return;
    const bool wasLastFuel = stop == LastRefuelling(car);
    stops.remove(int(stop - stops.begin()));
    car.PitStops = std::max<qint64>(0, car.PitStops - 1); // the list lacks those before a late join
    if (car.LastPitLap == lap)
        car.LastPitLap = stops.isEmpty() ? 0 : stops.last().Lap;
    if (wasLastFuel)
        BookFuelFrom(car, lap);
}
