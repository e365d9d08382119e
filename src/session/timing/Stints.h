#pragma once

#include "CompetitorRecords.h"

/// Driver stints, in the car's StintList and in the Stints table. A negative argument takes the
/// car's current value.

bool hasRunningStint(const TCompetitorInfo &car);
/// In a StartTime: a program that joined late has met the car in this stint.
inline constexpr qint32 NotSeen = -1;
/// False when nobody knows with which lap the stint began.
inline bool isStartLapKnown(const TStint &stint)
{
    return stint.StartTime != NotSeen || stint.StartLap > 0;
}
/// Counts the laps of every stint anew. Whoever reads lap counts and averages of stints asks for
/// Derived::StintStatistics, which does it for all cars.
void CalcStintStatistics(TCompetitorInfo &Car);
/// When a car drove off that nobody saw leave: it was last known to stand at that time, and its
/// stint begins in that lap. Until it was seen again it has driven as fast as it usually does,
/// unless the feed was silent, and not since before a red flag ended.
qint32 droveOffAt(const TCompetitorInfo &car, qint64 stood, int lap);
/// Closes the running stint and opens the next.
void UpdateStintRow(TCompetitorInfo &Car, qint32 StartTime = -1, qint32 StartLap = -1);
/// Makes sure that a stint runs and records its driver.
void StartDriverStint(TCompetitorInfo &Car);
/// Ends the last one, or moves its end.
void CloseStint(TCompetitorInfo &Car, qint32 EndTime = -1, qint32 EndLap = -1, qint32 EndRank = -1);
/// The feed has told the car's laps for the first time: it may have run before the program joined.
void CorrectFirstStint(TCompetitorInfo &Car);
/// Ends a running stint with the car's last lap: it has stopped, or the run is over.
void EndStintAtLastLap(TCompetitorInfo &Car);
/// The car had only stood on the track, and drives on.
void ResumeStint(TCompetitorInfo &Car);
/// The run is over.
void EndAllStints();
/// The car ends a lap: whose stint is running, and since when? Drivers change in the pits, on the
/// grid under a red flag, or while the feed is silent. Whose name is told at another time has
/// driven since the stint began.
void followDriver(TCompetitorInfo &car, int lap);
/// The feed named another driver.
void UpdatePitDriverChange(TCompetitorInfo &Car);
/// Takes other stints, which tell the same laps in another way.
void ReplaceStints(TCompetitorInfo &Car, DynArray<TStint> Stints);
/// Takes the stints as the user has corrected them: their laps are their drivers', and that of the
/// last one drives until the feed tells of a change.
void CorrectStints(TCompetitorInfo &Car, DynArray<TStint> Stints);
/// Passings, which have no date, say nothing of the pit lane.
bool tellsPitLane(const TCompetitorInfo &car);
/// Whether all stops of the car are known. A feed that tells only passings says nothing of them,
/// and a program that joins late has missed some.
bool AreStopsKnown(const TCompetitorInfo &Car);
bool IsLastStopKnown(const TCompetitorInfo &Car); ///< or that there was none yet
/// False after joining in mid-race: nobody knows since when the car has been running.
bool wasStintSeen(const TCompetitorInfo &car);
