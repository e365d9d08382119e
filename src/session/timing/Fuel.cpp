#include "Fuel.h"

#include "CarSettings.h"
#include "Derived.h"
#include "Laps.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "OfDatabase.h"
#include "PitStops.h"
#include "SectionTimes.h"
#include "Silence.h"
#include "Stints.h"
#include "Vocabulary.h"

namespace {

/// What the run's file tells of a car's laps. After a restart only a few of them are in memory.
struct StoredLaps
{
    std::vector<std::optional<bool>> wereRaced; ///< no value: unknown
    int unseenStop = 0; ///< see lapOfUnseenStop()

    int last() const { return int(wereRaced.size()) - 1; }
};
OfDatabase<std::map<QString, StoredLaps>> storedCars; ///< by number

const StoredLaps *storedLapsOf(const TCompetitorInfo &car)
{
    const auto &cars = storedCars.present();
    const auto stored = cars.find(car.Number);
    return stored != cars.end() ? &stored->second : nullptr;
}

double fuelUsed(const TCompetitorInfo &car)
{
    const int lap = car.Laps;
    if (car.LastPitLap > lap && !isInPits(car) && WasRefuelled(car, lap + 1))
        return 0; // the pit lane lies within the lap
    const double used = car.LapList[lap].FuelUsed;
    // The figure of a lap comes a moment after the lap itself.
    const bool isKnown = used > 0 || lap == 0 || WasRefuelled(car, lap);
    return isKnown ? used : car.LapList[lap - 1].FuelUsed;
}

/// At the end of the lap. Where nobody saw the car there, the first one that was seen tells it.
PooledText flagAfter(const TLapTimesArray &laps, int lap)
{
    if (laps.has(lap) && !laps[lap].TrackStatus.isEmpty())
        return laps[lap].TrackStatus;
    if (LapChart.has(lap))
        for (const TLapInfo &place : std::as_const(LapChart[lap]))
            if (!place.TrackStatus.isEmpty())
                return place.TrackStatus;
    return {};
}

std::optional<bool> wasRaced(const TLapTimesArray &laps, int lap)
{
    const PooledText end = flagAfter(laps, lap);
    if (end.isEmpty())
        return std::nullopt;
    const PooledText start = lap > 1 ? flagAfter(laps, lap - 1) : PooledText();
    const bool beganInCaution = !start.isEmpty() && !isFlag(start, u"GWU");
    const bool isOwn = laps.has(lap) && !laps[lap].TrackStatus.isEmpty();
    return !beganInCaution && (isOwn ? isGreenLap(laps, lap) : isFlag(end, u"GWK"));
}

/// Whether the car raced on that lap of its stored ones.
std::optional<bool> wasRacedInFile(const TCompetitorInfo &car, int lap)
{
    const StoredLaps *stored = storedLapsOf(car);
    return stored && lap <= stored->last() ? stored->wereRaced[size_t(lap)] : std::nullopt;
}

bool wasSeen(const TLapTimes &lap)
{
    return lap.ElapsedTime > 0 || lap.LapTime > 0;
}

/// From the end of one lap to that of another one the program was away, or the feed silent.
bool wasUnfollowed(const TCompetitorInfo &car, const TLapTimesArray &laps, int from, int to)
{
    const StoredLaps *stored = storedLapsOf(car);
    return (stored && stored->last() == from)
        || (LatestLongSilence.start > 0 && laps[from].ElapsedTime < LatestLongSilence.end
            && laps[to].ElapsedTime > LatestLongSilence.start);
}

/// From the end of one lap to that of the next known one the car took so long that it may have been
/// in the pits, though nobody told a stop.
bool mayHaveStoppedBetween(const TCompetitorInfo &car, const TLapTimesArray &laps, int from, int to)
{
    constexpr double UsualPace = 1.03; ///< of the best lap
    const qint64 lapTime = car.BestLapTime > 0 ? car.BestLapTime : car.LastLapTime;
    const double usual = (to - from) * UsualPace * double(lapTime);
    const double time = double(laps[to].ElapsedTime - laps[from].ElapsedTime);
    if (usual <= 0 || time <= usual + double(timeUnits(ShortestStop)))
        return false;
    // Behind the safety car a lap takes as long without a stop.
    const bool isUnfollowed = wasUnfollowed(car, laps, from, to);
    if (to == from + 1)
        return isUnfollowed && wasRaced(laps, to).value_or(false);
    for (int lap = from + 1; lap <= to && !isUnfollowed; ++lap)
        if (!wasRaced(laps, lap).value_or(true))
            return false;
    return true;
}

/// The lap by whose end the car may have made a stop that nobody saw, since the last one that is
/// known; 0 = none. Laps before the first one aren't asked.
int lapOfUnseenStop(const TCompetitorInfo &car, const TLapTimesArray &laps, int first)
{
    int next = 0;
    for (int lap = laps.size() - 1; lap >= first && lap > car.LastPitLap; --lap) {
        if (laps[lap].ElapsedTime <= 0)
            continue;
        // The lap behind a stop has a part of its time.
        const bool isStopKnown = isPitLap(laps[lap]);
        const bool hasStopTime = isStopKnown && next == lap + 1;
        if (next > 0 && !hasStopTime && mayHaveStoppedBetween(car, laps, lap, next))
            return next;
        if (isStopKnown)
            return 0;
        next = lap;
    }
    return 0;
}

bool mayHaveStoppedUnseen(const TCompetitorInfo &car)
{
    const StoredLaps *stored = storedLapsOf(car);
    return (stored && stored->unseenStop > car.LastPitLap)
        || lapOfUnseenStop(car, car.LapList, stored ? stored->last() : 0) > 0;
}

bool isFuelKnown(const TCompetitorInfo &car)
{
    return isUsedFuelKnown(car) && (tellsTotals() || !mayHaveStoppedUnseen(car));
}

double lapsWith(double fuel, const TCompetitorInfo &car)
{
    const double miles = SessionRecord.TrackLength;
    const double laps = miles > 0 ? fuel * car.GreenFuelEconomy / miles : 0;
    return laps > 0 ? std::min(laps, double(Limits::Laps)) : 0;
}

} // namespace

double FuelPerLap(const TCompetitorInfo &Car, bool IsGreen)
{
    const double economy =
        IsGreen && Car.GreenFuelEconomy > 0 ? Car.GreenFuelEconomy : Car.YellowFuelEconomy;
    return economy > 0 ? SessionRecord.TrackLength / economy : 0;
}

std::optional<bool> wasRaced(const TCompetitorInfo &car, int lap)
{
    const TLapTimesArray &laps = car.LapList;
    const auto isInMemory = [&laps](int number) {
        return number < 1 || (laps.has(number) && !laps[number].TrackStatus.isEmpty());
    };
    if (!isInMemory(lap) || !isInMemory(lap - 1))
        if (const std::optional<bool> stored = wasRacedInFile(car, lap))
            return stored;
    return wasRaced(laps, lap);
}

void noteStoredLaps(const TCompetitorInfo &car, const TLapTimesArray &stored)
{
    StoredLaps &laps = storedCars.present()[car.Number];
    laps.wereRaced.resize(size_t(stored.size()));
    for (int lap = 1; lap < stored.size(); ++lap)
        laps.wereRaced[size_t(lap)] = wasRaced(stored, lap);
    laps.unseenStop = lapOfUnseenStop(car, stored, 0);
}

double FuelOnLap(const TCompetitorInfo &Car, int Lap)
{
    if (Lap < 1)
        return isRace() ? SessionRecord.PaceLaps * FuelPerLap(Car, false) : 0;
    return FuelPerLap(Car, wasRaced(Car, Lap).value_or(true));
}

bool WasRefuelled(const TCompetitorInfo &Car, int Lap)
{
    if (Lap < 1 || !Car.LapList.has(Lap) || Car.LapList[Lap].IsStopDeleted != 0)
        return false;
    bool hasStopped = isPitLap(Car.LapList[Lap]) || Lap == Car.LastPitLap;
    for (const TSectionTimes &stop : Car.PitStopList) {
        if (stop.Lap != Lap)
            continue;
        hasStopped = true;
        const bool wasTooShort =
            stop.SectionTime > 0 && stop.SectionTime < timeUnits(MinimumPitStopTime);
        if (wasTooShort || isFlag(stop.TrackStatus, u"R"))
            return false;
    }
    return hasStopped;
}

void BookFuelFrom(TCompetitorInfo &Car, int Lap)
{
    TLapTimesArray &laps = Car.LapList;
    const int last = std::min(std::max(Lap, Car.Laps), laps.size() - 1);
    int lap = std::max(0, Lap);
    while (lap > 1 && laps.has(lap - 1) && !wasSeen(laps[lap - 1]))
        --lap;
    for (; lap <= last; ++lap) {
        const double before = lap > 0 ? laps[lap - 1].FuelUsed : 0;
        laps[lap].FuelUsed = WasRefuelled(Car, lap) ? 0 : before + FuelOnLap(Car, lap);
    }
}

void bookFuelOfAllCars()
{
    for (TCompetitorInfo &car : CompetitorList)
        BookFuelFrom(car);
    MarkChanged(Derived::FuelWindows);
}

int lastRefuelling(const TCompetitorInfo &car)
{
    int lap = std::min(car.Laps, car.LapList.size() - 1);
    while (lap > 0 && !WasRefuelled(car, lap))
        --lap;
    return std::max(0, lap);
}

double ProjectFuelWindow(TCompetitorInfo &Car)
{
    for (const double figure :
         {SessionRecord.TrackLength, Car.FuelCapacity, Car.GreenFuelEconomy}) {
        if (!(figure > 0))
            return figure;
    }
    Car.PitWindowLaps =
        PlannedStopLaps(Car, LastLapOfRace(Car, SessionRecord, UseIndividualMaxLaps));
    return Car.PitWindowLaps.isEmpty() ? 0 : LapsPerTank(Car);
}

void ProjectFuelWindows()
{
    for (TCompetitorInfo &car : CompetitorList) {
        if (car.GreenFuelEconomy == 0 && SessionRecord.TrackLength > 0) {
            loadFuelFigures(car);
            if (car.GreenFuelEconomy > 0) // else each refresh would go through all laps
                BookFuelFrom(car);
        }
        ProjectFuelWindow(car);
        car.PlannedPitLap = isRace() ? NextPitLap(car) : 0;
    }
}

qint32 LastLapOfRace(const TCompetitorInfo &Car, const TSessionInfo &Session, bool OwnProjection)
{
    if (OwnProjection && (Car.ProjectedLapsToGo > 0 || hasFinished(Car)))
        return Car.Laps + Car.ProjectedLapsToGo;
    const qint32 toGo = Session.ProjectedLeaderLaps;
    const bool endsByTime = toGo > 0 && toGo < Session.LapsToGo; // before the distance is driven
    return Session.RaceLaps > 0 && !endsByTime ? Session.RaceLaps : Session.LeaderLaps + toGo - 1;
}

double LapsPerTank(const TCompetitorInfo &Car)
{
    return lapsWith(Car.FuelCapacity, Car);
}

DynArray<qint32> PlannedStopLaps(const TCompetitorInfo &Car, qint32 LastLap)
{
    const double lapsPerTank = LapsPerTank(Car);
    // A tank that does not last for a lap is a mistaken figure.
    const double stops =
        lapsPerTank < 1 ? 0 : (double(LastLap) + SessionRecord.PaceLaps) / lapsPerTank;
    DynArray<qint32> laps(int(std::clamp(stops, 0.0, double(Limits::Laps))));
    for (int stop = laps.size() - 1; stop >= 0; --stop)
        laps[stop] = LastLap -= qint32(lapsPerTank);
    return laps;
}

bool isUsedFuelKnown(const TCompetitorInfo &car)
{
    const bool isInFile =
        tellsPitLane(car) && wasRacedInFile(car, int(car.LastPitLap) + 1).has_value();
    return wasStintSeen(car) || isInFile;
}

std::optional<double> FuelLeft(const TCompetitorInfo &Car)
{
    if (!Car.LapList.has(Car.Laps) || !isFuelKnown(Car)
        || !(Car.FuelCapacity > 0 && Car.GreenFuelEconomy > 0))
        return std::nullopt;
    return Car.FuelCapacity - fuelUsed(Car);
}

double FuelToAdd(const TCompetitorInfo &Car)
{
    const TLapTimesArray &laps = Car.LapList;
    const int lap = Car.Laps;
    if (!laps.has(lap))
        return 0;
    const TSectionTimes *stop = stopUnderWay(Car);
    const bool isNextStop = stop && stop->Lap > lap; // the tank was filled up a moment ago
    const bool hasJustEndedStint = hasComeIn(Car) && !isNextStop && lap > 0
        && WasRefuelled(Car, lap) && laps[lap].FuelUsed == 0;
    return std::min(Car.FuelCapacity,
                    hasJustEndedStint ? laps[lap - 1].FuelUsed + FuelOnLap(Car, lap)
                                      : laps[lap].FuelUsed);
}

qint32 NextPitLap(const TCompetitorInfo &Car)
{
    if (!isFuelKnown(Car) || LapsPerTank(Car) == 0)
        return 0;
    const double fuel = FuelLeft(Car).value_or(Car.FuelCapacity);
    return Car.Laps + (fuel < 0 ? 1 : qint32(lapsWith(fuel, Car)));
}

void getFuelEconomy(TCompetitorInfo &Car)
{
    if (!(SessionRecord.TrackLength > 0))
        return;
    loadFuelFigures(Car);
    ProjectFuelWindow(Car);
    BookFuelFrom(Car);
}
