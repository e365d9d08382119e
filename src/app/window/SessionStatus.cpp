#include "SessionStatus.h"

#include "DateTimes.h"
#include "FlagSeconds.h"
#include "Model.h"
#include "NamedColors.h"
#include "SessionFlags.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <algorithm>
#include <cmath>

namespace {

QString clock(double seconds)
{
    return FormatSeconds(seconds, true, 0);
}

QString wholeSeconds(const QString &time)
{
    const auto isPoint = [](QChar c) { return c == u'.' || c == u','; };
    return time.left(std::find_if(time.begin(), time.end(), isPoint) - time.begin());
}

/// Empty while the distance isn't known.
QString laps(int toGo, int total)
{
    return total > 0 ? u"%1 / %2"_qs.arg(toGo).arg(total) : QString();
}

/// Worked out by the program, not told by the feed.
QString estimatedLaps(int toGo, int total)
{
    return u"*%1 / %2*"_qs.arg(toGo).arg(total);
}

/// The laps that a race over time is projected to last; empty when there is nothing to project
/// from.
QString projectedLaps(const TSessionInfo &session)
{
    const double factor = unitsPerSecond(session);
    const TCompetitorInfo *leader = leaderOf(DisplayOrder());
    if (!leader || LeaderLapTime <= 0 || session.TimeLimitSeconds <= 0)
        return {};
    const double limit = session.TimeLimitSeconds * factor;
    const double left = limit - double(leader->ElapsedTime);
    int toGo = session.LapsToGo;
    int total = session.RaceLaps;
    const bool isTold = toGo > 0 && toGo < NoLapsToGo && double(toGo) * LeaderLapTime < left;
    if (leader->ElapsedTime > 0 && limit > double(leader->ElapsedTime) && !isTold) {
        const QChar flag = flagLetter(session.TrackStatus);
        const double lapsLeft = (limit - session.ElapsedSeconds * factor) / LeaderLapTime;
        if (flag == u'R')
            toGo = int(std::lround(std::clamp<double>(lapsLeft, 0, Limits::Laps)));
        else if (flag == u'G' || flag == u'U' || flag == u'Y')
            toGo = session.ProjectedLeaderLaps;
        if (flag == u'R' || flag == u'G' || flag == u'U' || flag == u'Y')
            total = session.LeaderLaps + toGo - 1;
    }
    if (left <= 0 && session.TimeToGoSeconds <= 0)
        return u"*0*"_qs;
    const bool isScheduled =
        session.LapsToGo != 0 && session.RaceLaps != 0 && total >= session.RaceLaps;
    return isScheduled || session.ElapsedSeconds <= 0 ? laps(session.LapsToGo, session.RaceLaps)
                                                      : estimatedLaps(toGo, total);
}

QString lapsToGo(const TSessionInfo &session, const StatusOptions &options)
{
    const QChar flag = flagLetter(session.TrackStatus);
    const TCompetitorInfo *leader = leaderOf(DisplayOrder());
    if (flag == u'W' && leader)
        return estimatedLaps(1, leader->Laps + 1);
    if ((flag == u'C' || flag == u'K') && leader)
        return estimatedLaps(0, leader->Laps);
    if (flag == u'U' && session.ElapsedSeconds > 0)
        return estimatedLaps(0, leader ? leader->Laps : session.RaceLaps);
    const int projectedToGo = session.ProjectedLeaderLaps;
    const bool isTimeUp = session.TimeLimitSeconds > 0 && session.TimeToGoSeconds <= 0;
    if (options.timedRace && leader && (projectedToGo > 0 || isTimeUp))
        return estimatedLaps(projectedToGo, leader->Laps + projectedToGo);
    const QString projected = options.timeDistanceRace ? projectedLaps(session) : QString();
    if (!projected.isEmpty())
        return projected;
    const int toGo = std::max(0, session.RaceLaps - (leader ? leader->Laps : 0));
    return laps(toGo, session.RaceLaps);
}

/// Seconds under each flag, with the period that runs now.
struct FlagTimes
{
    double green, yellow, red;
};

FlagTimes flagTimes(const TSessionInfo &session, const StatusOptions &options)
{
    FlagTimes times{secondsUnder(u'G', session), secondsUnder(u'Y', session),
                    secondsUnder(u'R', session)};
    const QChar flag = countedFlag(session);
    const bool isRunning = flag == u'G' || flag == u'Y' || flag == u'R';
    if (options.sessionTime && isRunning && session.RedTime == 0 && session.StartDateTime > 0
        && session.CurrentDateTime > 0)
        times.red = std::max(0.0, secondsOnWall(session) - times.green - times.yellow);
    return times;
}

/// Under a flag that is out the times run on; in a race the laps count.
void setFlagTimes(SessionStatus &status, const TSessionInfo &session, const StatusOptions &options)
{
    if (!AreFlagTimesKnown(session))
        return;
    const FlagTimes times = flagTimes(session, options);
    const QChar flag = runningFlag(session);
    const bool countsLaps = isRace(session) && (flag == u'G' || flag == u'Y' || flag == u'R');
    status.texts[3] = clock(std::floor(times.green));
    status.texts[4] =
        countsLaps ? u"%1 L"_qs.arg(session.YellowLaps) : clock(std::floor(times.yellow));
    status.texts[5] = clock(std::floor(times.red));
    if (isOvalQualifying(session))
        status.texts[3] = status.texts[4] = status.texts[5] = u"--.---"_qs;
}

QString pitLaneText(const TSessionInfo &session)
{
    switch (session.PitLaneStatus) {
    case u'C':
        return u"Pits CLOSED"_qs;
    case u'M':
        return u"Pits OPEN -"_qs;
    case u'O':
        return u"Pits OPEN"_qs;
    case u'P':
        return u"Pits OPEN +"_qs;
    default:
        return {};
    }
}

void setFlag(SessionStatus &status, const TSessionInfo &session, const StatusOptions &options)
{
    struct FlagLook
    {
        char16_t letter;
        const char16_t *text;
        Color color;
    };
    static constexpr FlagLook looks[] = {{u'G', u"GREEN", Lime},      {u'R', u"RED", Red},
                                         {u'Y', u"YELLOW", Yellow},   {u'C', u"COLD", Blue},
                                         {u'K', u"CHECKERED", Black}, {u'U', u"UNFLAGGED", Aqua}};
    const QChar letter = isCold(session.TrackStatus) ? QChar(u'C') : runningFlag(session);
    status.flag = session.TrackStatus;
    for (const FlagLook &look : looks)
        if (letter == look.letter) {
            status.flag = QString::fromUtf16(look.text);
            status.flagColor = look.color;
        }
    const QString pits = pitLaneText(session);
    if (letter == u'Y' && isRace(session) && session.Series == u"INDY" && !pits.isEmpty())
        status.flag = pits;
    // Started with a filter that keeps out what runs, it would wait for ever.
    const bool isFilteredOut = session.TrackStatus.endsWith(u" FILTERED");
    if (session.SessionStatus != u"In Progress" && !isFilteredOut)
        status.flag = session.SessionStatus;
    if (options.isReplay)
        status.flag.prepend(u"[REPLAY] "_qs);
}

void setTimeToGo(TSessionInfo &session)
{
    session.TimeToGoSeconds = std::max(0.0, session.TimeLimitSeconds - session.ElapsedSeconds);
    session.RaceTimeText = FormatSeconds(session.ElapsedSeconds, true, session.Decimals);
    session.TimeToGoText = FormatSeconds(session.TimeToGoSeconds, true, session.Decimals);
}

} // namespace

SessionStatus sessionStatus(const TSessionInfo &session, const StatusOptions &options)
{
    SessionStatus status;
    status.texts[0] = session.TimeOfDayText;
    status.texts[1] =
        options.sessionTime && session.StartDateTime > 0 && session.CurrentDateTime > 0
        ? clock(secondsOnWall(session))
        : wholeSeconds(session.RaceTimeText);
    if (isRace(session) && !options.showsTimeToGo)
        status.texts[2] = lapsToGo(session, options);
    status.tellsLaps = !status.texts[2].isEmpty();
    if (!status.tellsLaps && isTimeToGoKnown(session))
        status.texts[2] = wholeSeconds(session.TimeToGoText);
    setFlagTimes(status, session, options);
    setFlag(status, session, options);
    return status;
}

Color statusColor(int column, const QString &text)
{
    static constexpr Color colors[] = {Silver, White, Silver, Lime, Yellow, Red};
    if (column == 2 && text == u"N/A")
        return Red;
    if (column == 2 && text.contains(u'*'))
        return Blue;
    return colors[std::clamp(column, 0, 5)];
}

void followSystemClock(TSessionInfo &session)
{
    session.TimeOfDayText = formatDateTime(u"h:mm:ss"_qs, now());
    if (session.StartDateTime <= 0)
        return;
    session.ElapsedSeconds = std::max(0.0, (now() - session.StartDateTime) * SecondsPerDay);
    setTimeToGo(session);
}

void followStoredClock(TSessionInfo &session)
{
    if (session.StartDateTime > 0)
        setTimeToGo(session);
}
