#include "LapStatistics.h"
#include "Laps.h"
#include "Stints.h"

#include <limits>

namespace {

double toSeconds(double time)
{
    return time / unitsPerSecond();
}

struct Mean
{
    qint64 sum = 0;
    int laps = 0;

    void add(qint64 time)
    {
        sum += time;
        ++laps;
    }
    double seconds() const { return laps > 0 ? toSeconds(double(sum) / laps) : 0; }
};

void countLaps(const TCompetitorInfo &car, qint32 last, TStint &stint)
{
    const TLapTimesArray &laps = car.LapList;
    stint.GreenLaps = stint.YellowLaps = stint.BestLap = 0;
    const qint64 slowest = 2 * SlowLapTime(car); // behind a safety car
    qint64 best = std::numeric_limits<qint32>::max();
    Mean all, green, yellow;
    last = std::min(last, laps.size() - 1);
    for (qint32 number = std::max(stint.StartLap, 1); number <= last; ++number) {
        const TLapTimes &lap = laps[number];
        if (lap.LapTime < 1)
            continue;
        all.add(lap.LapTime);
        if (!isGreenLap(laps, number)) {
            ++stint.YellowLaps;
            // Stops and red flags don't tell how fast the safety car was.
            const bool hadSafetyCar =
                isFlag(lap.TrackStatus, u"Y") || isFlag(laps[number - 1].TrackStatus, u"Y");
            if (hadSafetyCar && !isPitLap(lap) && !isOutLap(laps, number) && lap.LapTime < slowest)
                yellow.add(lap.LapTime);
        } else {
            ++stint.GreenLaps;
            if (wasAtSpeed(car, number))
                green.add(lap.LapTime);
        }
        if (lap.LapTime < best && mayBeBest(lap, car)) {
            best = lap.LapTime;
            stint.BestLap = number;
        }
    }
    stint.AverageLapTime = all.seconds();
    stint.GreenAverage = green.seconds();
    stint.YellowAverage = yellow.seconds();
    stint.BestLapTime = toSeconds(double(best));
}

} // namespace

void CalcStintStatistics(TCompetitorInfo &Car)
{
    for (TStint &stint : Car.StintList) {
        const bool runs = stint.EndLap == 0 && &stint == Car.StintList.end() - 1;
        countLaps(Car, runs ? Car.Laps : stint.EndLap, stint);
    }
}
