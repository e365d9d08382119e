#include "FlagSeconds.h"
#include "Limits.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "SessionFlags.h"
#include "Silence.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearSession.h"
#include "TimeGearStart.h"
#include "TimeText.h"
#include "Track.h"
#include "Vocabulary.h"

#include <array>
#include <cmath>

namespace {

constexpr double HalfHour = 0.5 / 24;

struct SeriesHeartbeat
{
    QStringView event, trackName, trackLength, trackType;
    QStringView flag;
    std::optional<qint32> green, yellow, red; ///< seconds under each flag
    std::optional<qint32> flagStart; ///< time units into the session
    std::optional<qint32> timeToGo; ///< seconds
    bool isOlder = false; ///< an older server; the clocks stand at other places
    std::optional<qint32> clock; ///< seconds since 1970
    std::optional<qint32> elapsed; ///< seconds
    std::optional<qint32> start; ///< time of day in time units
    std::optional<qint32> raceLaps, leaderLaps;
    QStringView series, runType, status, timeOfDay;
};

/// What can't be read counts as not told.
SeriesHeartbeat readHeartbeat(const TTimeGear &decoder, const QString &packet)
{
    std::array<QStringView, 26> texts;
    TimeGearFields fields(packet);
    for (size_t field = 1; field < texts.size(); ++field)
        texts[field] = fields.next().trimmed();
    const auto isSet = [&](int field) { return !texts[field].isEmpty() && texts[field] != u"0"; };
    const auto number = [&](int field) {
        qint32 value = 0;
        return decoder.toFeedInt(texts[field], value) ? std::optional(value) : std::nullopt;
    };
    const auto laps = [&](int field) { return lapCount(number(field)); };

    SeriesHeartbeat beat{texts[5],  texts[6],   texts[7],   texts[8],   texts[12],
                         number(9), number(10), number(11), number(13), number(14)};
    beat.isOlder = isSet(16);
    if (beat.isOlder) {
        beat.raceLaps = laps(15);
        beat.clock = number(16);
        beat.elapsed = number(17);
        beat.start = number(18);
    } else {
        if (!texts[20].isEmpty()) {
            beat.clock = number(17);
            beat.elapsed = number(18);
            beat.leaderLaps = laps(20);
        }
        beat.raceLaps = !texts[19].isEmpty() ? laps(19) : isSet(15) ? laps(15) : std::nullopt;
    }
    if (beat.elapsed < -SecondsPerDay) // it may count down to the start, but not for days
        beat.elapsed.reset();
    beat.flag = toldFlag(beat.flag, beat.elapsed.value_or(0));
    beat.series = texts[21];
    beat.runType = texts[22];
    beat.status = texts[23];
    beat.timeOfDay = texts[25];
    return beat;
}

void take(QString &value, QStringView told)
{
    if (!told.isEmpty() && told.compare(u"UNKNOWN", Qt::CaseInsensitive) != 0)
        value = told.toString();
}

template <class Value>
void take(Value &value, std::optional<qint32> told)
{
    if (told)
        value = *told;
}

void takeTrack(const SeriesHeartbeat &beat)
{
    take(SessionRecord.EventName, beat.event);
    take(SessionRecord.TrackName, beat.trackName);
    if (double miles = 0; feedNumber(beat.trackLength, miles) && miles > 0)
        SessionRecord.TrackLength = miles;
    if (!beat.trackType.isEmpty())
        TrackRecord.IsOval = IsOvalVenue(beat.trackType.toString());
}

void takeClock(const SeriesHeartbeat &beat)
{
    if (beat.clock && *beat.clock > 0) {
        setFeedClock(*beat.clock, SessionRecord.SeriesClockHours);
        showTimeOfDay(*beat.clock, SessionRecord.SeriesClockHours);
    }
}

/// Two clocks of one feed may tell the time of different places. That needs both to run.
void compareClocks(const SeriesHeartbeat &beat)
{
    TSessionInfo &session = SessionRecord;
    if (session.SeriesClockHours != 0 || !beat.clock || *beat.clock <= 0)
        return;
    const double ahead = session.CurrentDateTime - UnixSecondsToDateTime(*beat.clock);
    if (std::abs(ahead) > HalfHour)
        session.SeriesClockHours = roundToInt32(ahead * 24);
}

void takeTimeToGo(qint32 seconds, bool isBeforeStart)
{
    TSessionInfo &session = SessionRecord;
    session.TimeToGoSeconds = seconds;
    showTimeToGo();
    session.RaceTimeText = FormatSeconds(session.ElapsedSeconds, true, 0);
    if (isBeforeStart) // that may be what the clock counts down to
        return;
    if (seconds > 0 || session.TrackStatus.isEmpty() || isFlag(session.TrackStatus, u"F"))
        session.TimeLimitSeconds = session.ElapsedSeconds + seconds;
}

/// What the other heartbeat and the run record tell, too.
void takeRun(const SeriesHeartbeat &beat)
{
    TSessionInfo &session = SessionRecord;
    take(session.RaceLaps, beat.raceLaps);
    if (beat.leaderLaps)
        session.LeaderLaps = *beat.leaderLaps + 1;
    if (session.Series == u"Series")
        session.Series = seriesOfClasses();
    take(session.RunType, beat.runType);
    take(session.SessionStatus, beat.status);
    if (!beat.timeOfDay.isEmpty())
        session.TimeOfDayText = beat.timeOfDay.toString().remove(u".00"_qs);
}

/// The session keeps the totals without the period that lasts.
void takeFlagTimes(const SeriesHeartbeat &beat, bool begins)
{
    TSessionInfo &session = SessionRecord;
    const double running = secondsOfFlag(session);
    const auto takeTime = [&](double &time, std::optional<qint32> told, QChar colour) {
        if (flagLetter(beat.flag) != colour)
            take(time, told);
        else if (begins && told)
            time = std::max(0.0, *told - running);
    };
    takeTime(session.GreenTime, beat.green, u'G');
    takeTime(session.YellowTime, beat.yellow, u'Y');
    takeTime(session.RedTime, beat.red, u'R');
}

} // namespace

void TTimeGear::DecodeSeriesHeartbeat(const QString &packet)
{
    const SeriesHeartbeat beat = readHeartbeat(*this, packet);
    LastSeriesHeartbeatTime = now();
    HasRP = true;
    takeTrack(beat);
    if (beat.flag.isEmpty())
        return;

    TSessionInfo &session = SessionRecord;
    const bool isAlone = !isCurrent(LastHeartbeatTime);
    if (!isAlone)
        compareClocks(beat);
    if (isAlone || (UseRPXTimes && beat.isOlder)) {
        takeClock(beat);
        if (beat.clock)
            m_lastSeriesClock = now();
        if (beat.elapsed && HasMLP) // then the other heartbeat notices when that clock stands
            setElapsedSeconds(*beat.elapsed);
        else if (beat.elapsed)
            setSessionClock(*beat.elapsed);
        if (beat.start)
            setStart(*beat.start);
    }
    if ((isAlone || UseRPXTimes) && beat.timeToGo)
        takeTimeToGo(*beat.timeToGo, QStringView(u"CU").contains(flagLetter(beat.flag)));
    if (flagLetter(beat.flag) != u'C' || flagLetter(session.TrackStatus) == u'K')
        setSessionStatus(flagLetter(beat.flag));
    take(session.Series, beat.series); // the other heartbeat has none
    if (isAlone)
        takeRun(beat);

    const QChar formerFlag = flagLetter(session.TrackStatus);
    const double formerStart = session.FlagStartSeconds;
    if (isAlone || !InputFilters[FilterHeartbeat].checked)
        changeFlag(beat.flag.toString());
    // The other heartbeat may tell of a new flag a moment later: until then its times say nothing.
    const QChar flag = flagLetter(session.TrackStatus);
    if (flagLetter(beat.flag) != flag)
        return;
    if (beat.flagStart)
        session.FlagStartSeconds = *beat.flagStart / unitsPerSecond();
    const bool begins = flag != formerFlag || session.FlagStartSeconds != formerStart;
    takeFlagTimes(beat, begins);
    if (!begins)
        return;
    updateFlagPeriod();
    News.announcement = u"FLAG -> %1 flag at ElapsedTime: %2"_qs.arg(
        beat.flag, FormatSeconds(session.FlagStartSeconds, false, session.Decimals));
}
