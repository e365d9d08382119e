#include "PitStops.h"

#include "Fuel.h"
#include "LapCharts.h"
#include "LapLog.h"
#include "Laps.h"
#include "Model.h"
#include "Moments.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

bool isWhollyDeleted(const TLapTimes &lap)
{
    return StopDeletion(lap.IsStopDeleted) == StopDeletion::Whole;
}

} // namespace

const TSectionTimes *stopUnderWay(const TCompetitorInfo &car)
{
    if (!isInPits(car) || car.PitStopList.isEmpty())
        return nullptr;
    const TSectionTimes &last = car.PitStopList.last();
    const bool isToldByLap = last.ElapsedTime > 0 && last.Lap >= car.Laps;
    return last.SectionTime == 0 && (last.StartTOD > 0 || isToldByLap) ? &last : nullptr;
}

std::optional<qint64> pitInTime(const TSectionTimes &stop)
{
    if (stop.SectionTime > 0 && stop.ElapsedTime >= stop.SectionTime)
        return stop.ElapsedTime - stop.SectionTime;
    if (stop.StartTOD < 1) // where only laps are told, its own one
        return stop.ElapsedTime > 0 ? std::optional<qint64>(stop.ElapsedTime) : std::nullopt;
    // A time of day tells no day: it is the latest such moment. The clock may lag a little.
    const qint64 day = timeUnits(MillisecondsPerDay);
    const qint64 latest = timeOfDayAt(elapsedNow(ShownSession())) + timeUnits(60'000);
    const qint64 time = elapsedAt(latest - ((latest - stop.StartTOD) % day + day) % day);
    return time >= 0 ? std::optional(time) : std::nullopt;
}

DateTime pitInMoment(const TSectionTimes &stop)
{
    if (stop.StartDateTime > 0)
        return stop.StartDateTime;
    const std::optional<qint64> time = pitInTime(stop);
    return time ? MomentOf(*time) : 0;
}

std::optional<qint64> timeInPitLane(const TSectionTimes &stop)
{
    if (stop.SectionTime > 0)
        return stop.SectionTime;
    const std::optional<qint64> in = pitInTime(stop);
    return in ? std::optional(std::max<qint64>(0, elapsedNow(ShownSession()) - *in)) : std::nullopt;
}

std::optional<int> lastStopBefore(const TCompetitorInfo &car, int lap)
{
    const auto wasSeen = [](const TLapTimes &lap) {
        return lap.LapTime > 0 || lap.ElapsedTime > 0;
    };
    int before = lap - 1;
    while (before > 0 && !isPitLap(car.LapList[before]) && wasSeen(car.LapList[before]))
        --before;
    if (before > 0 && isPitLap(car.LapList[before]))
        return before;
    if (before > 0) { // the feed may have told of a stop in laps that nobody has seen
        const DynArray<TSectionTimes> &stops = car.PitStopList;
        for (int index = stops.size() - 1; index >= 0; --index)
            if (stops[index].Lap > 0 && stops[index].Lap < lap)
                return stops[index].Lap;
        if (car.PitStops > stops.size())
            return std::nullopt;
    }
    return AreStopsKnown(car) ? std::optional(0) : std::nullopt;
}

void dropPitStop(TCompetitorInfo &car, int lap)
{
    DynArray<TSectionTimes> &stops = car.PitStopList;
    const auto stop = std::ranges::find(stops, lap, &TSectionTimes::Lap);
    if (stop == stops.end())
        return;
    stops.remove(int(stop - stops.begin()));
    car.PitStops = std::max<qint64>(0, car.PitStops - 1); // the list lacks those before a late join
    if (car.LastPitLap == lap)
        car.LastPitLap = stops.isEmpty() ? 0 : stops.last().Lap;
    car.LapList.growTo(lap + 1);
    car.LapList[lap].IsStopDeleted = quint8(StopDeletion::Whole);
    if (isPitLap(car.LapList[lap]))
        car.LapList[lap].LapStatus = u"T"_qs;
    storeDeletedStop(car, lap);
    LapChanged(lap);
    BookFuelFrom(car, lap);
}

bool isStopDeleted(const TCompetitorInfo &car, qint64 lap)
{
    return car.LapList.has(int(lap)) && isWhollyDeleted(car.LapList[lap]);
}

void deleteRefuelling(TCompetitorInfo &car, int lap)
{
    car.LapList[lap].IsStopDeleted = quint8(StopDeletion::Refuelling);
    BookFuelFrom(car, lap);
}

qint64 countedStops(const TCompetitorInfo &car, qint64 told)
{
    if (told <= car.PitStopList.size()) // a long race has too many laps to ask them each time
        return told;
    return told - std::ranges::count_if(car.LapList, isWhollyDeleted);
}

void DeleteEmptyPitStops()
{
    for (TCompetitorInfo &car : CompetitorList) {
        DynArray<TSectionTimes> &stops = car.PitStopList;
        // The stop that a car is making has no time yet.
        for (int index = stops.size() - (stopUnderWay(car) ? 2 : 1); index >= 0; --index) {
            const int lap = stops[index].Lap;
            if (stops[index].SectionTime != 0)
                continue;
            if (std::ranges::count(stops, lap, &TSectionTimes::Lap) > 1)
                stops.remove(index); // told twice
            else
                dropPitStop(car, lap);
        }
    }
}
