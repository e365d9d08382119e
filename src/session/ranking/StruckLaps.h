#pragma once

#include "CompetitorRecords.h"
#include "TextLiterals.h"

/// Laps that the timekeepers or the user have struck. They keep their times, and stay out of the
/// bests. The rows in the database stay as the feed told them.

enum class Strike {
    ByFeed,
    ByUser,
    AsTowed, ///< only out of the best lap without a tow
};

inline bool IsStruck(const TLapTimes &Lap)
{
    static const PooledText byFeed(u"Invalidated"_qs), byUser(u"INVALIDATED"_qs);
    return Lap.LapStatus == byFeed || Lap.LapStatus == byUser;
}

/// Both are for a live car; its bests, those of its class and the session, and the orders follow.
void StrikeLap(TCompetitorInfo &Car, int Lap, Strike How);
void RestoreLaps(TCompetitorInfo &Car, Strike How);
/// Rises with each of them.
int StrikeRevision();

/// The feed goes on naming a best lap that the user has struck: this puts the fastest of the
/// others in its place.
void PassOverStruckLap(const TCompetitorInfo &Car, qint32 &BestLap, qint64 &BestTime);
