#pragma once

#include "CompetitorRecords.h"
#include "Database.h"
#include "DateTimes.h"
#include "SessionRecords.h"
#include "Vocabulary.h"

#include <optional>

/// What tells one run from all others, as far as the feed has told it. Names and numbers come again
/// with the next event. So the session's clock decides: where it stood at some date and time.
struct RunIdentity
{
    QString code;
    QString event, run; ///< RMonitor tells both in one text
    qint32 number = 0; ///< 0 = not told
    DateTime moment = 0; ///< the latest that is known of it; 0 = no clock has been told
    double elapsed = 0; ///< seconds of the run until then
    bool hasBegun = false;
    DateTime noted = 0; ///< that moment by the computer's clock; 0 = unknown
    bool isDateGuessed = false; ///< no feed has told it: it is the computer's
    QString flag = {}; ///< at that moment

    static RunIdentity of(const TSessionInfo &session); ///< of a snapshot
    static RunIdentity present(); ///< of the session in memory
    /// Of the run in a session database that began at that moment, or else of the latest. Nothing
    /// when it has none.
    static std::optional<RunIdentity> in(const Database &database, DateTime start = 0);
};

/// RMonitor servers have a number for no run, too. What they tell under it goes on with the session
/// that is there.
inline constexpr int SameSession = 95;
inline bool isRunNumber(qint32 number, const QString &code)
{
    return number > 0 && !(number == SameSession && isRMonitor(code));
}

/// An RMonitor run goes on behind a chequered flag that came too early, but not after more seconds.
inline constexpr double LongestPauseOfRun = 1800;

/// The rule that decides what belongs together: files, restored sessions, flag periods.
bool isSameRun(const RunIdentity &one, const RunIdentity &other);

bool hasResults(); ///< a car of the session in memory has completed a lap
bool holdsLaps(const Database &database); ///< of that session or of an earlier one

/// What a database holds.
struct StoredRun
{
    std::optional<RunIdentity> run; ///< the latest one
    int laps = 0;
    QString reason; ///< why there is none
};
/// Opens the file as its owner would, and reads all of it for damage: for a job.
StoredRun examineDatabase(const QString &file);

enum class RunMatch {
    Same, ///< by the clock, or by the results of a run that is over
    NotBegun, ///< the database has no lap that could be lost
    Other,
    Unreadable, ///< the database is damaged
    Unclear, ///< the feed has told neither a clock that runs nor results
};
/// Whether a database, which may be in use, holds the run in memory.
RunMatch matchDatabase(const QString &file);

/// The date of the live session is the computer's, which may be on another day than the track.
inline bool SessionDateIsGuessed = false;
