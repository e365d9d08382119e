#include "RunIdentity.h"

#include "Flags.h"
#include "Guarded.h"
#include "Model.h"
#include "SessionStore.h"
#include "StoredRow.h"
#include "TextLiterals.h"

#include <QFileInfo>

#include <cmath>
#include <tuple>

namespace {

constexpr double Jitter = 5; ///< seconds by which the clocks of feeds and rows may differ
constexpr double LongestStop = 6 * 3600; ///< the session's clock may stand under a red flag

/// What one of them doesn't tell says nothing.
bool differ(const QString &one, const QString &other)
{
    return !one.isEmpty() && !other.isEmpty() && one != other;
}

bool areOfOneDay(const RunIdentity &one, const RunIdentity &other)
{
    return one.noted > 0 && other.noted > 0
        && std::abs(one.noted - other.noted) * SecondsPerDay <= LongestStop;
}

/// For how many seconds the clock has stood from one moment to the other, if it is one.
double stopBetween(const RunIdentity &early, const RunIdentity &late)
{
    double stopped = (late.moment - early.moment) * SecondsPerDay - (late.elapsed - early.elapsed);
    if ((early.isDateGuessed || late.isDateGuessed) && areOfOneDay(early, late))
        stopped -= std::floor((stopped + Jitter) / SecondsPerDay) * SecondsPerDay;
    return stopped;
}

/// The clock of a run may stop, but it never runs back, nor faster than the day.
bool isOneClock(const RunIdentity &early, const RunIdentity &late)
{
    const double stopped = stopBetween(early, late);
    const bool goesOn = isRMonitor(early.code) && isFlag(early.flag, u"KC") && isRunOn(late.flag);
    return stopped >= -Jitter && stopped <= (goesOn ? LongestPauseOfRun : LongestStop);
}

/// The clock has gone on since the latest flag, at least as far as the cars did.
void followLaps(const Database &database, RunIdentity &run)
{
    constexpr double Difference = 60; ///< seconds, between the session's clock and the cars' times
    const double unitsPerSecond = isRMonitor(run.code) ? 1000 : 10000;
    Query laps = database.query(
        u"SELECT max(ElapsedTime), max(TimeStamp) FROM SessionLog WHERE SessionCode = ?"_qs,
        {run.code});
    if (!laps.next())
        return;
    run.noted = laps.real(1);
    if (run.moment <= 0)
        return;
    const double since = laps.real(0) / unitsPerSecond - Difference - run.elapsed;
    if (since > 0) {
        run.moment += since / SecondsPerDay;
        run.elapsed += since;
    }
}

/// Where the session's clock stood when the database noted it last.
void readClock(const Database &database, const StoredRow &header, RunIdentity &run)
{
    qint64 start = 0;
    if (header.read("StartTime", start) && start > 0)
        header.read("StartDateTime", run.moment);
    Query flags =
        database.query(u"SELECT TOD, ElapsedTime, TrackStatus FROM FlagTimes WHERE SessionCode = ? "
                       "AND TOD NOT NULL ORDER BY IDX DESC LIMIT 1"_qs,
                       {run.code});
    if (flags.next()) {
        run.moment = flags.real(0);
        run.elapsed = flags.real(1);
        run.flag = flags.text(2);
    }
    followLaps(database, run);
    if (run.noted > 0)
        return;
    // Those of results are as new as the last start of the program.
    Query rows =
        database.query(u"SELECT max(TimeStamp) FROM Session WHERE SessionCode = ?"_qs, {run.code});
    if (rows.next())
        run.noted = rows.real(0);
}

/// The results of a run that is over are still told, when its clock isn't any more. A program that
/// was closed before the end has stored no last laps, but most of the best ones. Some servers tell
/// these a moment later.
RunMatch matchResults(const Database &database)
{
    constexpr int Enough = 20;
    int asked = 0;
    int found = 0;
    bool areBestTold = false;
    const auto compare = [&](const QString &number, const QString &column, qint64 lap,
                             qint64 time) {
        if (lap < 1 || time < 1 || asked == Enough)
            return;
        const QString sameLap =
            u"SELECT max(%1 = ?) FROM SessionLog WHERE Number = ? AND Laps = ?"_qs.arg(column);
        Query stored = database.query(sameLap, {time, number, lap});
        if (!stored.next() || stored.isNull(0))
            return;
        ++asked;
        found += int(stored.integer(0));
    };
    for (const TCompetitorInfo &car : CompetitorList) {
        compare(car.Number, u"ElapsedTime"_qs, car.Laps, car.ElapsedTime);
        compare(car.Number, u"LapTime"_qs, car.BestLapNumber, car.BestLapTime);
        areBestTold |= car.BestLapNumber > 0;
    }
    if (found * 2 > asked)
        return RunMatch::Same;
    const bool isClockTold = SessionRecord.CurrentDateTime > 0; // it may show more
    return asked > 0 || (areBestTold && isClockTold) ? RunMatch::Other : RunMatch::Unclear;
}

bool haveSameNames(const RunIdentity &one, const RunIdentity &other)
{
    const bool isOtherNumber = isRunNumber(one.number, one.code)
        && isRunNumber(other.number, other.code) && one.number != other.number;
    return !isOtherNumber && !differ(one.code, other.code) && !differ(one.event, other.event)
        && !differ(one.run, other.run);
}

/// Of two runs that may be one. A race may stop for hours, but the next one in the same words looks
/// like that, too, if it has driven longer than the former one had when the program was closed.
bool isSurelySame(const RunIdentity &stored, const RunIdentity &run)
{
    constexpr double ShortStop = 60;
    return stored.moment > 0 && run.moment > 0 && std::abs(stopBetween(stored, run)) <= ShortStop;
}

} // namespace

RunIdentity RunIdentity::of(const TSessionInfo &session)
{
    const bool hasBegun = session.ElapsedSeconds > 0 && session.CurrentDateTime > 0;
    const bool isNamed = !isRMonitor(session.SessionCode) && session.RunName != u"Unknown";
    const bool isCodeTold = !isRMonitor(session.SessionCode) || !session.EventName.isEmpty();
    return {.code = isCodeTold ? session.SessionCode : QString(), // every session begins with one
            .event = session.EventName,
            .run = isNamed ? session.RunName : QString(),
            .number = session.RunNumber,
            .moment = session.CurrentDateTime,
            .elapsed = hasBegun ? session.ElapsedSeconds : 0,
            .hasBegun = hasBegun,
            .flag = session.TrackStatus};
}

RunIdentity RunIdentity::present()
{
    RunIdentity run = of(SessionRecord);
    run.noted = now();
    run.isDateGuessed = SessionDateIsGuessed;
    return run;
}

std::optional<RunIdentity> RunIdentity::in(const Database &database, DateTime start)
{
    Query headers =
        database.query(u"SELECT * FROM SessionInfo "
                       "ORDER BY StartDateTime = ? DESC, StartDateTime DESC, IDX DESC"_qs,
                       {start});
    if (!headers.next())
        return {};
    const StoredRow header(headers);
    RunIdentity run;
    header.read("SessionCode", run.code);
    header.read(isRMonitor(run.code) ? "RunName" : "EventName", run.event);
    if (!isRMonitor(run.code))
        header.read("RunName", run.run);
    header.read("RunNr", run.number);
    readClock(database, header, run);
    run.hasBegun = run.moment > 0;
    return run;
}

bool isSameRun(const RunIdentity &one, const RunIdentity &other)
{
    if (!haveSameNames(one, other))
        return false;
    if (one.moment <= 0 || other.moment <= 0)
        return areOfOneDay(one, other);
    const bool isEarlier =
        std::tie(one.elapsed, one.moment) <= std::tie(other.elapsed, other.moment);
    return isEarlier ? isOneClock(one, other) : isOneClock(other, one);
}

bool hasResults()
{
    return std::ranges::any_of(CompetitorList,
                               [](const TCompetitorInfo &car) { return car.Laps > 0; });
}

bool holdsLaps(const Database &database)
{
    return database.isOpen()
        && database.query(u"SELECT 1 FROM SessionLog WHERE Laps > 0 LIMIT 1"_qs).next();
}

StoredRun examineDatabase(const QString &file)
{
    if (!QFileInfo::exists(file))
        return {.reason = u"there is no such file"_qs};
    StoredRun stored;
    Database database;
    const QString header = QString::fromUtf8(SessionInfoTable.schema().name);
    if (!database.open(file, &stored.reason, header))
        return stored;
    stored.reason = u"the file holds no session"_qs;
    stored.run = RunIdentity::in(database);
    if (Query laps = database.query(u"SELECT count(*) FROM SessionLog"_qs); laps.next())
        stored.laps = int(laps.integer(0));
    return stored;
}

RunMatch matchDatabase(const QString &file)
{
    using enum RunMatch;
    RunMatch match = Other;
    const bool isReadable = guarded("Compare runs", [&] {
        Database database;
        database.openForReading(file);
        const RunIdentity run = RunIdentity::present();
        std::optional<RunIdentity> stored = RunIdentity::in(database);
        if (stored && stored->noted <= 0) // no result has been told yet
            stored->noted = toDateTime(QFileInfo(file).lastModified());
        const bool hasLaps = holdsLaps(database);
        const bool isUnderWay = run.hasBegun && isRunOn(SessionRecord.TrackStatus);
        const bool mayBeSame = stored && isSameRun(run, *stored);
        if (!stored || !haveSameNames(run, *stored))
            match = stored || hasLaps ? Other : NotBegun;
        else if (!hasLaps && !stored->hasBegun)
            match = mayBeSame ? Same : NotBegun;
        else if (mayBeSame && (!hasLaps || isSurelySame(*stored, run)))
            match = Same;
        else if (mayBeSame || !isUnderWay)
            match = matchResults(database);
    });
    return isReadable ? match : Unreadable;
}
