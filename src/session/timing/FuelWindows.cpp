#include "CarSettings.h"
#include "Fuel.h"
#include "Laps.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SectionTimes.h"
#include "Stints.h"
#include "Vocabulary.h"

namespace {

/// The figure of a lap comes a moment after the lap itself.
double fuelUsed(const TCompetitorInfo &car)
{
    const double used = car.LapList[car.Laps].FuelUsed;
    const bool isKnown = used > 0 || car.Laps == car.LastPitLap || car.Laps == 0;
    return isKnown ? used : car.LapList[car.Laps - 1].FuelUsed;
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

double FuelOnLap(const TCompetitorInfo &Car, int Lap)
{
    const TLapTimesArray &laps = Car.LapList;
    const bool isKnown = Lap == 1 || !laps[Lap - 1].TrackStatus.isEmpty();
    return FuelPerLap(Car, isKnown && isGreenLap(laps, Lap));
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
        if (car.GreenFuelEconomy == 0)
            getFuelEconomy(car);
        ProjectFuelWindow(car);
        const bool isOfFile =
            isRace() && tellsPitLane(car) && !wasStintSeen(car) && SessionRecord.JoinedSeconds == 0;
        if (!isOfFile) // where an earlier start of the program has worked it out
            car.PlannedPitLap = isRace() ? NextPitLap(car) : 0;
    }
}

qint32 LastLapOfRace(const TCompetitorInfo &Car, const TSessionInfo &Session, bool OwnProjection)
{
    if (OwnProjection)
        return Car.Laps + Car.ProjectedLapsToGo;
    return Session.RaceLaps > 0 ? Session.RaceLaps
                                : Session.LeaderLaps + Session.ProjectedLeaderLaps - 1;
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

std::optional<double> FuelLeft(const TCompetitorInfo &Car)
{
    if (!Car.LapList.has(Car.Laps) || !wasStintSeen(Car)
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
    const bool hasJustEndedStint =
        hasComeIn(Car) && lap > 0 && isPitLap(laps[lap]) && laps[lap].FuelUsed == 0;
    return std::min(Car.FuelCapacity,
                    hasJustEndedStint ? laps[lap - 1].FuelUsed + FuelOnLap(Car, lap)
                                      : laps[lap].FuelUsed);
}

qint32 NextPitLap(const TCompetitorInfo &Car)
{
    if (!wasStintSeen(Car) || LapsPerTank(Car) == 0)
        return 0;
    const double fuel = FuelLeft(Car).value_or(Car.FuelCapacity);
    return Car.Laps + (fuel < 0 ? 1 : qint32(lapsWith(fuel, Car)));
}

void BookFuelFrom(TCompetitorInfo &Car, int Lap)
{
    TLapTimesArray &laps = Car.LapList;
    for (int lap = std::max(1, Lap); lap <= std::min(Car.Laps, laps.size() - 1); ++lap)
        laps[lap].FuelUsed = laps[lap - 1].FuelUsed + FuelOnLap(Car, lap);
}

void getFuelEconomy(TCompetitorInfo &Car)
{
    if (!(SessionRecord.TrackLength > 0))
        return;
    loadFuelFigures(Car);
    ProjectFuelWindow(Car);
    BookFuelFrom(Car, int(Car.LastPitLap) + 1);
}

const TSectionTimes *LastRefuelling(const TCompetitorInfo &Car, qint64 MinimumTime)
{
    for (int index = Car.PitStopList.size() - 1; index >= 0; --index) {
        const TSectionTimes &stop = Car.PitStopList[index];
        const bool hasUsedFuel = Car.LapList.has(stop.Lap) && Car.LapList[stop.Lap].FuelUsed > 0;
        if (stop.Lap <= Car.Laps && !hasUsedFuel && stop.SectionTime >= MinimumTime)
            return &stop;
    }
    return nullptr;
}

bool WasRefuelled(const TCompetitorInfo &Car, int Lap)
{
    const auto gaveNone = [Lap](const TSectionTimes &stop) {
        const bool wasTooShort =
            stop.SectionTime > 0 && stop.SectionTime < timeUnits(MinimumPitStopTime);
        return stop.Lap == Lap && (wasTooShort || isFlag(stop.TrackStatus, u"R"));
    };
    return std::ranges::none_of(Car.PitStopList, gaveNone);
}

void ApplyMinimumPitStopTime(TCompetitorInfo &Car)
{
    const TSectionTimes *stop = LastRefuelling(Car, timeUnits(MinimumPitStopTime));
    if (!Car.PitStopList.isEmpty())
        BookFuelFrom(Car, stop ? stop->Lap + 1 : 1);
}

void ApplyMinimumPitStopTime()
{
    for (TCompetitorInfo &car : CompetitorList)
        ApplyMinimumPitStopTime(car);
}
