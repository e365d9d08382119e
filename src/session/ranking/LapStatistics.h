#pragma once

#include "Vocabulary.h"

/// Bests, averages and comparisons over laps.

/// Laps from this time on are slow ones, which no green average counts: MaxLapTime, but never less
/// than half as long again as the best lap of the car's class.
qint64 SlowLapTime(const TCompetitorInfo &Car);
/// The mean of its laps at speed, 0 = none. The AverageLapTime of the cars comes from
/// Derived::LapAverages, which LapChanged marks.
qint32 AverageLapTime(const TCompetitorInfo &Car);
/// The lap time that the sections make; 0 when one has no time, or when they are not all of the
/// lap.
qint64 LapTimeOfSections(const DynArray<TSectionTimes> &Sections);

/// The car's best lap among those that it has driven, 0 when none has its time. The feed's number
/// of it is another one where laps were taken off as a penalty.
int FindBestLap(const TCompetitorInfo &Car);
/// The same for a best lap that a feed tells.
int FindBestLap(const TCompetitorInfo &Car, int ToldLap, qint64 Time);
/// A lap at speed that was driven without a tow.
bool IsValidLap(const TCompetitorInfo &Car, int Number);
/// False when nobody has followed the car round its BestValidLap: a feed that tells only laps says
/// nothing of tows.
inline bool IsTowKnown(const TCompetitorInfo &Car)
{
    return Car.BestValidLapNumber == 0 || Car.BestValidLap.MinimumGap > 0;
}
/// False when the program has joined after the car's first lap, and knows only those since.
inline bool HasSeenAllLaps(const TCompetitorInfo &Car)
{
    const auto isTold = [&Car](int lap) {
        return Car.LapList.has(lap)
            && (Car.LapList[lap].LapTime > 0 || Car.LapList[lap].ElapsedTime > 0);
    };
    return Car.Laps < 2 || isTold(1) || !isTold(Car.Laps);
}
/// Whether what is counted of the car since the start is all: a feed may tell it with each lap.
inline bool AreCountsKnown(const TCompetitorInfo &Car)
{
    return tellsTotals() || SessionRecord.JoinedSeconds == 0 || HasSeenAllLaps(Car);
}
/// The better one of the car's best lap and the best time that it brought along.
void UpdateOverallBest(TCompetitorInfo &Car);
/// The lap may be the best one of its driver.
void UpdateDriversBest(TCompetitorInfo &Car, int Lap);
/// Those of all its drivers anew, after a change of former laps or of the best lap that is told.
void FindDriversBests(TCompetitorInfo &Car);
/// The car has just completed the lap: measures whether it was towed, and takes it into the bests.
void TakeCompletedLap(TCompetitorInfo &Car, int Lap);
/// The car's BestValidLap among all laps.
void FindBestValidLap(TCompetitorInfo &Car);
/// Bests of every car and of the session anew, after a change of the tow filter or the like.
void RecalculateBestTimes();
/// Rises with it: what was worked out before went by other options.
int BestsRevision();
/// Section ranks over the field and every car's differences to its reference car.
void RecalculateBestLaps();
void UpdateBestSections();
/// The differences. Only snapshots hold them, so no burst works them out: whoever reads them calls
/// this first.
void UpdateCompetitorBestLaps(TCompetitorInfo &Car);
/// Section by section the first lap minus the second, and where the first one loses most. A section
/// that one of them lacks has no difference.
void CompareLapSections(TLapTimes &Delta, const TLapTimes &LapA, const TLapTimes &LapB,
                        bool ByRatio);
void RankLapSections(DynArray<TSectionTimes> &Delta, const DynArray<TSectionTimes> &LapA,
                     bool ByRatio);

/// The car's best run of as many laps as a qualifying run has.
void CalcBestRollingAverage(TCompetitorInfo &Car);
void UpdateQualifyingPositions();
/// With the option for it, a practice on an oval is ranked like a qualifying, by the best run.
void RankByRollingLaps();

QString GetTeamDriverInfo(const QString &DriverName, const TCompetitorInfo &Car);

/// The speed of a lap in mph, 0 while its time or the length of the track is not known.
inline double LapSpeed(qint64 Time)
{
    const double hours = double(Time) / 3600 / unitsPerSecond();
    return HasTime(Time) ? SessionRecord.TrackLength / hours : 0;
}
