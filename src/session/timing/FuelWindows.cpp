#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SectionTimes.h"
#include "Stints.h"

namespace {

/// The lap on which the car's race ends.
qint32 lastLap(const TCompetitorInfo &car)
{
    if (UseIndividualMaxLaps)
        return car.Laps + car.ProjectedLapsToGo;
    if (SessionRecord.RaceLaps > 0)
        return SessionRecord.RaceLaps;
    return SessionRecord.LeaderLaps + SessionRecord.ProjectedLeaderLaps - 1;
}

} // namespace

bool IsRacedLap(const TCompetitorInfo &Car, int Lap, const QString &Flag)
{
    static constexpr QStringView racing = u"GWK";
    return isFlag(Flag, racing) && (Lap == 1 || isFlag(Car.LapList[Lap - 1].TrackStatus, racing));
}

double FuelOfLap(const TCompetitorInfo &Car, bool IsGreen)
{
    const double economy =
        IsGreen && Car.GreenFuelEconomy > 0 ? Car.GreenFuelEconomy : Car.YellowFuelEconomy;
    return economy > 0 ? SessionRecord.TrackLength / economy : 0;
}

double ProjectFuelWindow(TCompetitorInfo &Car)
{
    for (const double figure :
         {SessionRecord.TrackLength, Car.FuelCapacity, Car.GreenFuelEconomy}) {
        if (!(figure > 0))
            return figure;
    }
    const qint32 target = lastLap(Car);
    const double lapsPerTank = Car.FuelCapacity * Car.GreenFuelEconomy / SessionRecord.TrackLength;
    // A tank that does not last for a lap is a mistaken figure.
    const double stops =
        lapsPerTank < 1 ? 0 : (double(target) + SessionRecord.PaceLaps) / lapsPerTank;
    Car.PitWindowLaps.resize(int(std::clamp(stops, 0.0, double(Limits::Laps))));
    qint32 lap = target;
    for (int stop = Car.PitWindowLaps.size() - 1; stop >= 0; --stop) {
        lap -= qint32(lapsPerTank);
        Car.PitWindowLaps[stop] = lap;
    }
    return Car.PitWindowLaps.isEmpty() ? 0 : lapsPerTank;
}

void ProjectFuelWindows()
{
    for (TCompetitorInfo &car : CompetitorList)
        ProjectFuelWindow(car);
}
