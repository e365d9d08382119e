#include "TargetClocks.h"

#include "Dialogs.h"
#include "DisplayView.h"
#include "FlagSeconds.h"
#include "Guarded.h"
#include "Model.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "PitStops.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TimeText.h"
#include "TypedTime.h"

#include <QLocale>
#include <QRegularExpression>

namespace {

const QString CountdownPrompt = u"[h:]mm:ss"_qs;

// Times of day, as parts of a day

/// "14:30:00" or "2:30 PM".
std::optional<double> timeOfDayIn(const QString &text)
{
    static const QRegularExpression clock(
        uR"(^(\d\d?)(?::([0-5]?\d))?(?::([0-5]?\d(?:[.,]\d+)?))? *(?:([AP])M?)?$)"_qs);
    const QRegularExpressionMatch parts = clock.match(text.trimmed());
    const QString half = parts.captured(4);
    int hours = parts.captured(1).toInt();
    if (!parts.hasMatch() || hours > (half.isEmpty() ? 23 : 12))
        return {};
    if (!half.isEmpty())
        hours = hours % 12 + (half == u"P" ? 12 : 0);
    const double seconds = parts.captured(3).replace(u',', u'.').toDouble();
    return (hours * 3600 + parts.captured(2).toInt() * 60 + seconds) / SecondsPerDay;
}

std::optional<double> feedTimeOfDay(const TSessionInfo &session)
{
    return timeOfDayIn(QString(session.TimeOfDayText).remove(u'*'));
}

std::optional<DateTime> dateIn(const QString &text)
{
    for (const QString &form : {QLocale()
                                    .dateFormat(QLocale::ShortFormat)
                                    .replace(QRegularExpression(u"y+"_qs), u"yyyy"_qs),
                                u"yyyy-M-d"_qs, u"M/d/yyyy"_qs})
        if (const QDate date = QDate::fromString(text, form); date.isValid())
            return dayNumber(date.year(), date.month(), date.day());
    return {};
}

// The target

void aimAt(Clock &clock, DateTime target, bool hasDate, double timeOfDay)
{
    clock.TargetDateTime = target;
    clock.targetHasDate = hasDate;
    clock.lastTimeOfDay = timeOfDay;
    clock.sessionTarget = 0ms;
}

/// "2:30:00 PM", with or without a date before it. False when it is neither.
bool aimAt(Clock &clock, const QString &text)
{
    const double present = feedTimeOfDay(SessionRecord).value_or(0);
    if (const auto time = timeOfDayIn(text)) {
        const bool isTomorrow = *time < present;
        aimAt(clock, *time + isTomorrow, false, present);
        return true;
    }
    const auto date = dateIn(text.trimmed().section(u' ', 0, 0));
    const auto time = timeOfDayIn(text.trimmed().section(u' ', 1));
    if (date && time)
        aimAt(clock, *date + *time, true, present);
    return date && time;
}

/// Until the target, below 0 behind it. The feed's clock has no date: a leap of more than half a
/// day is midnight.
std::optional<double> secondsLeft(Clock &clock, const TSessionInfo &session)
{
    const std::optional<double> time = feedTimeOfDay(session);
    if (!time || !clock.TargetDateTime)
        return {};
    DateTime &target = *clock.TargetDateTime;
    double day = 0;
    if (!clock.targetHasDate)
        target += std::round(*time - std::exchange(clock.lastTimeOfDay, *time));
    else if (session.StartDateTime >= 1)
        day = std::round(session.StartDateTime + session.ElapsedSeconds / SecondsPerDay - *time);
    else
        day = std::trunc(target);
    return std::round((target - day - *time) * MillisecondsPerDay) / 1000;
}

double askForSeconds(const QString &title, const QString &prompt, const QString &proposed,
                     const QString &wanted = u"Countdown Clock"_qs)
{
    const std::optional<double> seconds = typedSeconds(dialogs().inputBox(title, prompt, proposed));
    if (!seconds || *seconds >= SecondsPerDay)
        dialogs().refuse(u"Error setting %1, please re-enter"_qs.arg(wanted));
    return *seconds;
}

QString longText(double seconds)
{
    return FormatSeconds(seconds, false, 3);
}

Color stageColor(const Clock &clock, double seconds)
{
    Color color = clock.BaseColor;
    for (auto stage = clock.Stages.rbegin(); stage != clock.Stages.rend() && stage->Time > seconds;
         ++stage)
        color = stage->color;
    return color;
}

Milliseconds askForTime(const QString &title, const QString &prompt, Milliseconds time,
                        bool compact)
{
    return durationOf(
        askForSeconds(title, prompt, FormatSeconds(inSeconds(time), compact, 3), title));
}

/// Who cancels keeps the proposed one.
void askForTitle(Clock &clock)
{
    dialogs().inputQuery(u"Title"_qs, u"Title"_qs, clock.caption);
}

QString durationText(Milliseconds time)
{
    return wholeSecondsText(inSeconds(time));
}

// Our car in the pit lane

double secondsInPitLane(const TSectionTimes &stop)
{
    return double(timeInPitLane(stop).value_or(0)) / unitsPerSecond();
}

QString launchCaption(const Clock &clock)
{
    return u"Leave Pit Box Timer for Car #%1, Pit Time:%2, Box To Out:%3"_qs.arg(
        TeamCarRecord().Number, durationText(clock.MinPitStopTime),
        durationText(clock.BoxToOutTime));
}

} // namespace

QString wholeSecondsText(double seconds)
{
    return FormatSeconds(double(roundToInt(seconds)), true, 0);
}

// Countdowns

void SetCountdownToClock(Clock &clock, bool)
{
    const DateTime former = clock.TargetDateTime.value_or(feedTimeOfDay(SessionRecord).value_or(0));
    const QTime time = QTime(0, 0).addSecs(int(roundToInt(std::fmod(former, 1) * SecondsPerDay)));
    const QString answer = dialogs().inputBox(
        u"Countdown to.."_qs, u"Set Target time. Include AM/PM for TOD versus ElapsedTime."_qs,
        QLocale::c().toString(time, u"h:mm:ss AP"_qs));
    if (const std::optional<double> elapsed = typedSeconds(answer)) {
        clock.TargetDateTime.reset();
        clock.sessionTarget = durationOf(*elapsed);
        clock.text.clear(); // of the former target
    } else if (!aimAt(clock, answer)) {
        dialogs().refuse(u"Error setting Target Time, please re-enter"_qs);
    }
    clock.caption = u"Countdown to "_qs + answer;
    askForTitle(clock);
}

void SetCountDownFromClock(Clock &clock, bool)
{
    if (!feedTimeOfDay(SessionRecord))
        return;
    const double left = std::max(0.0, secondsLeft(clock, SessionRecord).value_or(0));
    const double seconds = askForSeconds(u"Countdown from.."_qs, CountdownPrompt, longText(left));
    const auto present = feedTimeOfDay(SessionRecord); // the feed ran on meanwhile
    if (!present)
        return;
    aimAt(clock, *present + seconds / SecondsPerDay, false, *present);
    askForTitle(clock);
}

/// A target of the session goes by its clock, which may stand under the red flag.
void readCountdown(Clock &clock)
{
    const TSessionInfo &session = ShownSession();
    const std::optional<double> seconds = clock.sessionTarget > 0ms
        ? inSeconds(clock.sessionTarget) - session.ElapsedSeconds
        : secondsLeft(clock, session);
    if (!seconds)
        return;
    clock.text = wholeSecondsText(*seconds);
    if (!clock.Stages.empty())
        clock.background = stageColor(clock, *seconds);
}

// Penalties

void SetPenaltyClock(Clock &clock, bool)
{
    const QString &code = SessionRecord.SessionCode;
    const std::optional<double> left =
        clock.waitingPenalty ? clock.waitingPenalty : secondsLeft(clock, SessionRecord);
    const QString usual = code.size() > 1 && code.startsWith(u'A') ? u"4:00"_qs : u"8:00"_qs;
    clock.waitingPenalty =
        askForSeconds(u"Penalty Clock"_qs, CountdownPrompt, left > 0 ? longText(*left) : usual);
    clock.caption = u"Penalty Clock - WAITING FOR GREEN"_qs;
}

void readPenalty(Clock &clock)
{
    if (clock.waitingPenalty) {
        clock.text = wholeSecondsText(*clock.waitingPenalty);
        const std::optional<double> present = feedTimeOfDay(SessionRecord);
        if (!present || !isFlag(SessionRecord.TrackStatus, u"G"))
            return;
        aimAt(clock, *present + *clock.waitingPenalty / SecondsPerDay, false, *present);
        clock.waitingPenalty.reset();
        clock.caption = u"Penalty Clock - started at: "_qs + SessionRecord.TimeOfDayText;
    }
    if (const std::optional<double> seconds = secondsLeft(clock, ShownSession())) {
        clock.text = wholeSecondsText(std::trunc(*seconds));
        clock.background = *seconds < 0 ? Lime : Red;
    }
}

// Guaranteed green time

void setGuaranteedGreenTime(Clock &clock, bool byUser)
{
    const QString name = u"Guaranteed Green Time"_qs;
    clock.greenStart.reset();
    // The amount isn't kept, so a stored caption must not go on telling it.
    if (byUser || clock.caption.startsWith(name))
        clock.caption = name;
    if (!byUser)
        return;
    if (SessionRecord.GreenTime != 0 || !AreFlagTimesKnown(SessionRecord))
        clock.greenStart = askForTime(u"Reset Green Time Start Point"_qs,
                                      u"Enter the Current Green Time to calculate from."_qs,
                                      durationOf(secondsUnder(u'G', SessionRecord)), false);
    clock.GuaranteedGreen =
        askForTime(name, u"Enter amount of Guaranteed Green Time"_qs, clock.GuaranteedGreen, false);
    if (clock.GuaranteedGreen != 0ms)
        clock.caption += u' ' + durationText(clock.GuaranteedGreen);
    if (clock.greenStart > 0ms)
        clock.caption += u" (initial Green Time: %1)"_qs.arg(durationText(*clock.greenStart));
}

void readGuaranteedGreen(Clock &clock)
{
    const TSessionInfo &session = ShownSession();
    const double start = inSeconds(clock.greenStart.value_or(0ms));
    const double run = std::floor(secondsUnder(u'G', session) - start);
    if (!clock.greenStart && !AreFlagTimesKnown(session))
        clock.text.clear(); // it would count from when the program joined
    else
        clock.text = clock.GuaranteedGreen == 0ms
            ? wholeSecondsText(run)
            : wholeSecondsText(inSeconds(clock.GuaranteedGreen) - run).replace(u'-', u'+');
}

// Pit stops

void readPitTimer(Clock &clock)
{
    const TCompetitorInfo &car = TeamCarRecord();
    const TSessionInfo &session = ShownSession();
    clock.caption = u"Pit Lane Timer for Car #"_qs + car.Number;
    if (const TSectionTimes *stop = stopUnderWay(car))
        clock.text = wholeSecondsText(secondsInPitLane(*stop));
    else if (car.PitStopList.isEmpty() || car.PitStopList.last().SectionTime < 1)
        clock.text = u"N/A"_qs;
    else
        clock.text = FormatSeconds(car.PitStopList.last().SectionTime / unitsPerSecond(session),
                                   true, timeDigits(session));
}

void setPitLaunchTimer(Clock &clock, bool byUser)
{
    clock.caption = u"Leave Pit Box Timer for Car #"_qs + TeamCarRecord().Number;
    if (byUser || clock.MinPitStopTime == 0ms) {
        const QString boxToOut = u"Pit Box To Pit Out Time"_qs;
        clock.MinPitStopTime =
            askForTime(u"Minimum REQUIRED Pit Stop Time"_qs,
                       u"Enter Minimum Required Pit Stop Time"_qs, clock.MinPitStopTime, true);
        clock.BoxToOutTime = askForTime(boxToOut, boxToOut, clock.BoxToOutTime, true);
    }
    clock.caption = launchCaption(clock);
}

void readPitLaunchTimer(Clock &clock)
{
    const TSectionTimes *stop = stopUnderWay(TeamCarRecord());
    clock.text = u"N/A"_qs;
    clock.background = clock.BaseColor;
    if (!stop)
        return;
    const double left =
        inSeconds(clock.MinPitStopTime - clock.BoxToOutTime) - secondsInPitLane(*stop);
    clock.caption = launchCaption(clock);
    clock.text = wholeSecondsText(left);
    if (left < (stop->StartDateTime > 0 ? 0.5 : 1))
        clock.background = Lime;
}

// Other questions

void SetNumberofStages(Clock &clock)
{
    const QString answer = dialogs().inputBox(u"Set Number of Color Stages"_qs,
                                              u"Enter number of color stages to define."_qs,
                                              QString::number(clock.Stages.size()));
    qint32 count = 0;
    if (!toInteger(answer.trimmed(), count) || count < 0 || count > MostStages)
        dialogs().refuse(
            u"\"%1\" is not a valid number of stages. Please try again."_qs.arg(answer));
    std::vector<TStages> stages = clock.Stages;
    stages.resize(size_t(count));
    for (int number = 0; TStages & stage : stages) {
        const QString time = dialogs().inputBox(
            u"Stage %1"_qs.arg(++number),
            u"Enter time to change background color. Enter from lowest to hightest value."_qs,
            QString::number(stage.Time).replace(u'.', decimalSeparator()));
        if (!userNumber(time.trimmed(), stage.Time))
            throw Cancelled();
        stage.color = dialogs().color(stage.color).value_or(stage.color);
    }
    clock.Stages = std::move(stages);
}

void SetDuration()
{
    const QString answer =
        dialogs().inputBox(u"Session Duration"_qs, u"Enter Session Duration (h:mm:ss)"_qs,
                           FormatSeconds(SessionRecord.TimeLimitSeconds, false, 3));
    if (const std::optional<double> seconds = typedHours(answer))
        changeLiveSession([&] { setSessionDuration(*seconds); });
}
