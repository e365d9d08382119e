/*
 * Holds up to one stopping point of each kind and compares them with the live session in
 * SessionRecord. set() picks the kind from the way the text is written and replaces only that one.
 * reached() has to run after each line, since laps and times of day are judged by the step from
 * the line before.
 */
#include "ReplayStops.h"

#include "Model.h"
#include "Numbers.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "TypedTime.h"
#include "Vocabulary.h"

#include <QRegularExpression>

namespace {

constexpr int Hour = 3600, Day = 24 * Hour;
const QString TimeOfDayMark = u"TOD="_qs;

int secondsOf(const QString &text)
{
    // Negative times become -1 as well, which means no point.
    return roundToInt32(std::max(-1.0, readTimeText(text).value_or(-1)));
}

int secondsOfDay(const QString &timeOfDay)
{
    return roundToInt32(typedHours(timeOfDay).value_or(-1));
}

/// With a colon, or it would be read as a lap.
QString clock(int seconds)
{
    return FormatSeconds(seconds, seconds >= 60, 0);
}

bool isFlagOut(const QString &flag)
{
    // A single letter is compared with the first letter of the track status only, a longer text
    // with all of it, in either case.
    const QString &out = SessionRecord.TrackStatus;
    return flag.compare(flag.size() == 1 ? QStringView(out).left(1) : out, Qt::CaseInsensitive)
        == 0;
}

} // namespace

std::optional<double> readTimeText(const QString &text)
{
    static const QRegularExpression zero(uR"(^\s*0[0:.,]*\s*$)"_qs);
    const double seconds = TimeTextToSeconds(text.trimmed());
    // A result of 0 counts only if the text is written as a zero, such as "0:00"; otherwise it is
    // no time.
    return seconds != 0 || zero.match(text).hasMatch() ? std::optional(seconds) : std::nullopt;
}

ReplayStops::Kind ReplayStops::kindOf(const QString &text)
{
    // Tested first, because "TOD=14:30" has a colon, too.
    if (text.contains(TimeOfDayMark))
        return TimeOfDay;
    if (text.contains(u':'))
        return Elapsed;
    return !text.isEmpty() && QStringView(u"CGKRY").contains(text.front()) ? Flag : Lap;
}

void ReplayStops::set(const QString &text)
{
    if (text.trimmed().isEmpty()) {
        *this = {};
        return;
    }
    // Forgets the line before, so that a step from before this change can't fire the new point.
    m_lastLap = m_lastTimeOfDay = -1;
    const Kind kind = kindOf(text);
    if (kind == TimeOfDay)
        m_timeOfDay = secondsOfDay(QString(text).remove(TimeOfDayMark)) % Day;
    else if (kind == Elapsed)
        m_elapsed = secondsOf(text);
    else if (kind == Flag)
        m_flag = text.trimmed();
    else if (!toInteger(text.trimmed(), m_lap) || m_lap < 0)
        m_lap = -1;
}

QString ReplayStops::text() const
{
    if (!m_flag.isEmpty())
        return m_flag;
    if (m_timeOfDay >= 0)
        return TimeOfDayMark + FormatSeconds(m_timeOfDay, false, 0);
    if (m_elapsed >= 0)
        return clock(m_elapsed);
    return m_lap >= 0 ? QString::number(m_lap) : QString();
}

/// A log with a gap may have no line of that lap.
bool ReplayStops::passesLap()
{
    const int lap = SessionRecord.LeaderLaps;
    const int before = std::exchange(m_lastLap, lap);
    // With 12 set, a step from lap 11 to 13 stops as well. Without a line before, only lap 12
    // itself does.
    return lap == m_lap || (before >= 0 && before < m_lap && m_lap < lap);
}

/// The clock goes round: at eleven in the evening, one o'clock is still to come.
bool ReplayStops::passesTimeOfDay()
{
    const TSessionInfo &session = SessionRecord;
    if (session.FeedTimeOfDay <= 0)
        return false;
    const int time = int(session.FeedTimeOfDay / timeUnits(1000) % Day);
    const int before = std::exchange(m_lastTimeOfDay, time);
    const auto since = [time](int earlier) { return (time - earlier + Day) % Day; };
    const bool goesForward = before >= 0 && since(before) < Day / 2;
    // The point must lie within the last step: from 3590 to 3605 seconds, 3600 is 5 back and the
    // step is 15. On the first line, or after a jump back, a point up to an hour old fires at
    // once.
    return since(m_timeOfDay) <= (goesForward ? since(before) : Hour);
}

std::optional<QString> ReplayStops::reached()
{
    const auto pausedAt = [](int &seconds) {
        return u"Replay paused at "_qs + FormatSeconds(std::exchange(seconds, -1), true, 0);
    };
    // One point is reported per call, and reporting clears it; the others stay set for later
    // lines.
    if (m_lap >= 0 && passesLap())
        return u"Replay paused on Lap %1"_qs.arg(std::exchange(m_lap, -1));
    if (m_elapsed >= 0 && SessionRecord.ElapsedSeconds >= m_elapsed)
        return pausedAt(m_elapsed);
    if (!m_flag.isEmpty() && isFlagOut(m_flag))
        return u"Replay paused at Flag="_qs + std::exchange(m_flag, QString());
    if (m_timeOfDay >= 0 && passesTimeOfDay())
        return pausedAt(m_timeOfDay);
    return {};
}
