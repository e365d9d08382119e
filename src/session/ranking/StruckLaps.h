#pragma once

#include "CompetitorRecords.h"
#include "TextLiterals.h"

/// Laps that the timekeepers or the user have struck. They keep their times, and stay out of the
/// bests. The rows in the database are as the feed told them, so they know only what it has struck.

enum class Strike {
    ByFeed,
    ByUser,
    AsTowed, ///< only out of the best lap without a tow
};

// The LapStatus of struck laps
inline constexpr QStringView StruckByFeed = u"Invalidated"; ///< also the Status of the lap's row
inline constexpr QStringView StruckByUser = u"INVALIDATED";

inline bool IsStruck(const TLapTimes &Lap)
{
    static const PooledText byFeed(StruckByFeed.toString()), byUser(StruckByUser.toString());
    return Lap.LapStatus == byFeed || Lap.LapStatus == byUser;
}

inline constexpr QStringView DeletedByFeed =
    u"DELETED"; ///< only rows: the lap is told anew, or gone

/// By the Status of the lap's row.
inline bool isStruckRow(QStringView Status)
{
    return Status == StruckByFeed || Status == DeletedByFeed;
}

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
