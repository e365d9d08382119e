#pragma once

#include "Laps.h"
#include "TextLiterals.h"

/// Laps that the timekeepers or the user have struck. The Status of their rows tells a restore of
/// it.

// The Status of the row of a struck lap
inline constexpr QStringView StruckByFeed = u"Invalidated";
inline constexpr QStringView StruckByUser = u"INVALIDATED";
inline constexpr QStringView StruckAsTowed = u"TOWLAP";
/// Of a row whose lap was told anew, or is gone.
inline constexpr QStringView DeletedByFeed = u"DELETED";

QStringView rowStatusOf(const TLapTimes &lap);
Strike strikeOfRow(QStringView status);
/// Older files tell only one of how a lap ended and whether it was struck, in LapStatus: then the
/// car's stops tell how it ended.
void splitLapStatuses(TCompetitorInfo &car);

/// The fastest of the laps beside the best one that aren't struck.
void findSecondBestLap(TCompetitorInfo &car);
/// Both are for a live car; its bests, those of its class and the session, and the orders follow.
void StrikeLap(TCompetitorInfo &Car, int Lap, Strike How);
void TakeStrikesBack(TCompetitorInfo &Car, Strike How);
/// Rises with each of them.
int StrikeRevision();

/// The feed goes on naming a best lap that the user has struck: this puts the fastest of the
/// others in its place.
void PassOverStruckLap(const TCompetitorInfo &Car, qint32 &BestLap, qint64 &BestTime);
/// RMonitor names the best lap only: the faster ones before the latest were struck, until it names
/// them again. The first is for what it names now, before that is taken.
void GiveToldLapBack(TCompetitorInfo &Car, qint32 BestLap, qint64 BestTime);
void StrikeWithdrawnLaps(TCompetitorInfo &Car);
/// While a faster one is struck, the feed tells of no lap that is the best of the others.
void TakeLapBehindStruckOnes(TCompetitorInfo &Car, int Lap);
