#include "Flags.h"
#include "Model.h"
#include "Stints.h"
#include "TimeGearLap.h"
#include "Vocabulary.h"

bool tellsCrossings(const TCompetitorInfo &car)
{
    return !car.Location.LastTimeLine.isEmpty();
}

void followStintByLap(TCompetitorInfo &car)
{
    const bool isFirstSeen = car.Laps > 1 && car.LapList[car.Laps - 1].ElapsedTime < 1;
    if (tellsCrossings(car) || car.Laps < 1 || isFirstSeen)
        return;
    if (hasFinished(car))
        return CloseStint(car, qint32(car.ElapsedTime), car.Laps);
    if (car.StintList.isEmpty())
        StartDriverStint(car);
    if (isInPits(car))
        return CloseStint(car, qint32(car.ElapsedTime), car.Laps);
    if (car.LastPitLap >= car.Laps || !isActive(car)) // who drives on is told later
        return;
    followDriver(car, car.Laps);
}

void followStintByStop(TCompetitorInfo &car, int lap, qint64 in, qint64 out)
{
    // Its crossings tell that, unless nobody saw it come in.
    const bool isMissed = hasRunningStint(car) && car.StintList.last().StartTime < in
        && out <= car.LastLineTime; // else the clock was set back
    if ((tellsCrossings(car) && !isMissed) || in < 1 || hasFinished(car))
        return;
    if (isInPits(car)) // as of its last lap
        car.Status = CarStatus::Active;
    if (car.StintList.isEmpty() && lap == 1)
        StartDriverStint(car);
    const bool isLast = hasRunningStint(car)
        || (!car.StintList.isEmpty() && car.StintList.last().EndLap == lap); // the lap has ended it
    if (isLast && car.StintList.last().StartTime < in)
        CloseStint(car, qint32(in), lap);
    if (!hasRunningStint(car)) // the control line may cross the pit lane
        UpdateStintRow(car, qint32(out), car.Laps < lap ? lap : lap + 1);
}
