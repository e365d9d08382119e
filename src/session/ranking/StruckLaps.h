#pragma once

#include "CompetitorRecords.h"
#include "TextLiterals.h"

/// Laps that the timekeepers or the user have struck. They keep their times, and stay out of the
/// bests. The Status of their rows tells a restore of it.

enum class Strike {
    ByFeed,
    ByUser,
    AsTowed, ///< only out of the best lap without a tow
};

// The LapStatus of struck laps
inline constexpr QStringView StruckByFeed = u"Invalidated";
inline constexpr QStringView StruckByUser = u"INVALIDATED";
inline constexpr QStringView StruckAsTowed = u"TOWLAP";

inline bool IsStruck(const TLapTimes &Lap)
{
    static const PooledText byFeed(StruckByFeed.toString()), byUser(StruckByUser.toString());
    return Lap.LapStatus == byFeed || Lap.LapStatus == byUser;
}

/// The Status of a row whose lap was told anew, or is gone.
inline constexpr QStringView DeletedByFeed = u"DELETED";

/// The LapStatus that a row of this Status tells; empty when the lap counts.
QStringView struckStatus(QStringView ofRow);

/// Both are for a live car; its bests, those of its class and the session, and the orders follow.
void StrikeLap(TCompetitorInfo &Car, int Lap, Strike How);
void RestoreLaps(TCompetitorInfo &Car, Strike How);
/// Rises with each of them.
int StrikeRevision();

/// The feed goes on naming a best lap that the user has struck: this puts the fastest of the
/// others in its place.
void PassOverStruckLap(const TCompetitorInfo &Car, qint32 &BestLap, qint64 &BestTime);
/// While a faster one is struck, the feed tells of no lap that is the best of the others.
void TakeLapBehindStruckOnes(TCompetitorInfo &Car, int Lap);
