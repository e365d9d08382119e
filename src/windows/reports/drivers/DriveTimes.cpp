#include "DriveTimes.h"

#include "Flags.h"
#include "LapStatistics.h"
#include "Model.h"
#include "ReportTable.h"
#include "SessionStore.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "TimeText.h"

#include <cmath>
#include <limits>

namespace {

const QString Running = u"RUNNING"_qs;
constexpr qint64 Always = std::numeric_limits<qint32>::max();

/// The times that a driver has been at the wheel, without the pauses.
struct Driven
{
    std::vector<TimeSpan> spans;

    /// Nobody drives two cars at once: some feeds name a team as the driver of each.
    void add(TimeSpan span, const std::vector<TimeSpan> &pauses)
    {
        if (!spans.empty())
            span.start = std::max(span.start, spans.back().end);
        if (span.end <= span.start)
            return;
        for (const TimeSpan &pause : pauses) {
            if (pause.end <= span.start || pause.start >= span.end)
                continue;
            if (pause.start > span.start)
                spans.push_back({span.start, pause.start});
            span.start = std::min(pause.end, span.end);
        }
        spans.push_back(span);
    }
    qint64 since(qint64 time) const
    {
        qint64 sum = 0;
        for (const TimeSpan &span : spans)
            sum += std::max<qint64>(0, span.end - std::max(span.start, time));
        return sum;
    }
    qint64 inSpansBegunAfter(qint64 time) const
    {
        qint64 sum = 0;
        for (const TimeSpan &span : spans)
            sum += span.start > time ? span.end - span.start : 0;
        return sum;
    }
};

/// How long the driver can go on from now without a break. While the window's start passes through
/// a stint he gains what he uses, so only stints that lie in it as a whole can stop him.
qint64 projectedAllowance(const Driven &driven, qint64 now, const DriveWindow &window)
{
    qint64 until = now + window.most - driven.since(now - window.length);
    for (qint64 used = 0; used < window.most && until < now + window.most;) {
        used = driven.inSpansBegunAfter(until - window.length) + until - now;
        until += std::max<qint64>(0, window.most - used);
    }
    return std::min(window.most, until - now);
}

qint64 allowance(const Driven &driven, qint64 now, const DriveWindow &window)
{
    const qint64 start = now - window.length;
    if (const qint64 used = driven.since(start); used > window.most)
        return window.most - used;
    return window.projects ? projectedAllowance(driven, now, window)
                           : window.most - driven.inSpansBegunAfter(start);
}

/// Its first lap that anybody told.
qint64 firstSeen(const TCompetitorInfo &car)
{
    const auto isTold = [](const TLapTimes &lap) { return lap.ElapsedTime > 0; };
    const auto first = std::ranges::find_if(car.LapList, isTold);
    return first == car.LapList.end() ? Always : first->ElapsedTime;
}

/// The stints are in the order of time.
void tellSinceWhenCarsAreSeen(std::vector<DrivenStint> &stints)
{
    QHash<QString, qint64> seenFrom;
    for (DrivenStint &stint : stints) {
        if (!seenFrom.contains(stint.number)) {
            const TCompetitorInfo *car = shownCar(stint.number);
            const bool hasJoinedLate = car && !HasSeenAllLaps(*car);
            seenFrom.insert(stint.number,
                            hasJoinedLate ? stint.start.value_or(firstSeen(*car)) : 0);
        }
        stint.carSeenFrom = seenFrom.value(stint.number);
    }
}

} // namespace

std::vector<DrivenStint> readStints()
{
    std::vector<DrivenStint> stints;
    if (!StintsTable.isOpen())
        return stints;
    const qint64 shown = ReplayState.Active ? inTimeUnits(ShownSession().ElapsedSeconds) : Always;
    Query rows = SessionDatabase.query(
        u"SELECT DriverName, Number, Class, StartTime, EndTime, Status FROM Stints "
        "WHERE SessionCode = ? AND DriverName <> ''"_qs,
        {SessionRecord.SessionCode});
    const auto time = [&rows](int column) {
        return rows.isNull(column) ? std::nullopt : std::optional(rows.integer(column));
    };
    while (rows.next()) {
        DrivenStint stint{rows.text(0), rows.text(1), rows.text(2), time(3), time(4), rows.text(5)};
        if (stint.end > shown) {
            stint.end.reset();
            stint.status = Running;
        }
        if (stint.start <= shown)
            stints.push_back(std::move(stint));
    }
    std::ranges::stable_sort(stints, {}, &DrivenStint::start);
    tellSinceWhenCarsAreSeen(stints);
    return stints;
}

DriveClock driveClock(bool withoutRedFlags)
{
    const TSessionInfo &session = ShownSession();
    DriveClock clock{inTimeUnits(session.ElapsedSeconds), inTimeUnits(session.TimeLimitSeconds)};
    for (int index = 0; withoutRedFlags && index < FlagPeriods.size(); ++index) {
        if (isFlag(FlagPeriods[index].TrackStatus, u"R"))
            clock.pauses.push_back(
                {FlagPeriods[index].StartTime,
                 FlagPeriods.has(index + 1) ? FlagPeriods[index + 1].StartTime : Always});
    }
    return clock;
}

DriveTime driveTime(const std::vector<const DrivenStint *> &stints, const DriveClock &clock,
                    const DriveWindow &window)
{
    DriveTime time;
    Driven driven;
    qint64 seenFrom = 0;
    for (const DrivenStint *stint : stints) {
        seenFrom = std::max(seenFrom, stint->carSeenFrom);
        const bool claimsToRun = stint->status == Running;
        const auto start = stint->start || stint->carSeenFrom == 0
            ? stint->start
            : std::optional(stint->carSeenFrom); // it ran already
        const bool runs = claimsToRun && start >= 0 && !stint->end && clock.now < Always;
        time.status = claimsToRun && !runs ? u"COMPLETED!"_qs : stint->status;
        time.lacksEnd |= !stint->end && !claimsToRun;
        if (start && (stint->end || runs))
            driven.add({*start, stint->end.value_or(clock.now)}, clock.pauses);
    }
    const auto isKnownSince = [seenFrom](qint64 moment) {
        return seenFrom <= std::max<qint64>(0, moment);
    };
    if (isKnownSince(0))
        time.total = driven.since(0);
    const bool hasEnd = clock.end > 0; // else it goes by laps, or nobody tells it
    if (window.length <= 0 || window.most <= 0 || (hasEnd && clock.end <= window.length))
        return time;
    if (isKnownSince(clock.now - window.length))
        time.leftInWindow = allowance(driven, clock.now, window);
    if (hasEnd && isKnownSince(clock.end - window.length))
        time.lastStintFrom = clock.end - window.most + driven.since(clock.end - window.length);
    return time;
}

QString limitCaption(const QString &command, Milliseconds limit)
{
    if (limit <= 0ms)
        return command;
    const double seconds = inSeconds(limit);
    const bool isHours = std::fmod(seconds, 3600) == 0;
    return u"%1 (%2h)"_qs.arg(command,
                              isHours ? QString::number(seconds / 3600) : hoursText(seconds));
}
