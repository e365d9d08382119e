#include "SessionClocks.h"

#include "DateTimes.h"
#include "Dialogs.h"
#include "DisplayView.h"
#include "FlagSeconds.h"
#include "Model.h"
#include "Moments.h"
#include "Numbers.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "TypedTime.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

/// False when the answer is no time.
bool askForTime(const QString &title, const QString &prompt, double &seconds, int digits,
                std::optional<double> (*typed)(const QString &text))
{
    const QString proposed = FormatSeconds(seconds, typed == typedSeconds, digits);
    const std::optional<double> answer = typed(dialogs().inputBox(title, prompt, proposed));
    seconds = answer.value_or(seconds);
    return answer.has_value();
}

bool askForNumber(const QString &title, const QString &prompt, qint32 &number)
{
    return toInteger(dialogs().inputBox(title, prompt, QString::number(number)).trimmed(), number);
}

void askForStart()
{
    const double former = shownStartTime(SessionRecord) / unitsPerSecond();
    double start = former;
    // The one that was proposed changes nothing: 0:00:00 stands for none.
    if (askForTime(u"[1] Session Start Time"_qs, u"Enter Session Start Time (h:mm:ss)"_qs, start, 3,
                   typedHours)
        && std::abs(start - former) > 0.0005) {
        setSessionStartTime(roundToInt(start * unitsPerSecond()));
        StartSetByUser = SessionRecord.StartTimeOfDay;
    }
}

void askForDuration()
{
    TSessionInfo &session = SessionRecord;
    const QString title = u"[2] Session Duration"_qs;
    double duration = session.TimeLimitSeconds;
    qint32 laps = session.RaceLaps;
    askForTime(title, u"Enter Session Duration (h:mm:ss)"_qs, duration, 0, typedHours);
    if (isRace(session))
        askForNumber(title, u"Enter Total Laps (Laps)"_qs, laps);
    changeLiveSession([&] {
        session.RaceLaps = laps;
        setSessionDuration(duration);
    });
}

void countFlagLaps()
{
    TSessionInfo &session = SessionRecord;
    session.GreenLaps = session.YellowLaps = 0;
    for (int lap = 1; lap < LapChart.size(); ++lap)
        if (LapChart[lap].size() > 1)
            countFlagLap(session, LapChart[lap][1].TrackStatus);
}

void resetFlagTimes()
{
    TSessionInfo &session = SessionRecord;
    if (dialogs().ask({u"Reset Flag Times?"_qs}) == Answer::Yes)
        session.GreenTime = session.YellowTime = session.RedTime = 0;
    if (dialogs().ask({u"Reset Lap Counts?"_qs}) == Answer::Yes)
        countFlagLaps();
}

void askForYellowLaps()
{
    TSessionInfo &session = SessionRecord;
    const qint32 former = session.YellowLaps;
    if (askForNumber(u"Set Yellow Laps"_qs, u"Enter Number of Yellow Laps in race."_qs,
                     session.YellowLaps)
        && session.YellowLaps != former)
        session.GreenLaps = session.LeaderLaps - session.YellowLaps - 1;
}

/// As the status line shows them, with the flag that is out. Green has what the others leave.
void askForFlagTimes()
{
    TSessionInfo &session = SessionRecord;
    const auto ask = [&session](const QString &flag, double &time) {
        return askForTime(u"Set %1 Time"_qs.arg(flag), u"Enter %1 Time ([h:]mm:ss)"_qs.arg(flag),
                          time, session.Decimals, typedSeconds);
    };
    const double formerYellow = secondsUnder(u'Y', session);
    const double formerRed = secondsUnder(u'R', session);
    double green = secondsUnder(u'G', session);
    const double all = green + formerYellow + formerRed;
    if (!ask(u"Green"_qs, green))
        return;
    double yellow = std::max(0.0, all - green - formerRed);
    if (!ask(u"Yellow"_qs, yellow))
        return;
    double red = std::max(0.0, all - green - yellow);
    if (!ask(u"Red"_qs, red))
        return;
    session.YellowTime += yellow - formerYellow;
    session.RedTime += red - formerRed;
    session.GreenTime -= yellow - formerYellow + red - formerRed;
}

} // namespace

void SetSessionDuration(int column)
{
    switch (column) {
    case 0:
        askForNumber(u"Time Of Day Offset"_qs, u"Hours to offset TOD"_qs,
                     SessionRecord.TODOffsetHours);
        return;
    case 1:
        return askForStart();
    case 2:
        return askForDuration();
    case 3:
        return resetFlagTimes();
    case 4:
        return askForYellowLaps();
    case 5:
        return askForFlagTimes();
    default:
        return;
    }
}
