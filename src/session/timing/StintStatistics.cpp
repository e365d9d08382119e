#include "Model.h"
#include "Stints.h"
#include "Vocabulary.h"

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

/// The first lap after a caution is no green one. What came before the start, or was never
/// received, is no caution.
bool isGreen(const TLapTimes &lap, const TLapTimes &previous)
{
    const QString &before = previous.TrackStatus;
    return lap.TrackStatus.text().startsWith(u'G') && lap.LapTime > 0
        && (before.isEmpty() || before == u"U" || before.startsWith(u'G'));
}

void countLaps(const TLapTimesArray &laps, qint32 last, TStint &stint)
{
    stint.GreenLaps = stint.BestLap = 0;
    qint64 best = std::numeric_limits<qint32>::max();
    Mean all, green, yellow;
    last = std::min(last, laps.size() - 1);
    for (qint32 number = std::max(stint.StartLap, 1); number <= last; ++number) {
        const TLapTimes &lap = laps[number];
        const TLapTimes &previous = laps[number - 1];
        if (lap.LapTime < 1)
            continue;
        all.add(lap.LapTime);
        if (!isGreen(lap, previous)) {
            yellow.add(lap.LapTime);
        } else {
            ++stint.GreenLaps;
            if (lap.LapStatus != u"P" && previous.LapStatus != u"P")
                green.add(lap.LapTime);
        }
        if (lap.LapTime < best) {
            best = lap.LapTime;
            stint.BestLap = number;
        }
    }
    stint.YellowLaps = yellow.laps;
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
        const qint32 last = runs ? Car.Laps : stint.EndLap;
        countLaps(Car.LapList, runs || stint.StartLap < last ? last : 0, stint);
    }
}
