#include "CarFigures.h"
#include "CarPositions.h"
#include "Clock.h"
#include "DisplaySettings.h"
#include "DisplayView.h"
#include "FlagSeconds.h"
#include "Fuel.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Moments.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Shell.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TargetClocks.h"
#include "TimeText.h"

// The readouts that follow the session, and the table of all types

namespace {

using Car = const TCompetitorInfo;

const QString NotAvailable = u"N/A"_qs;

const TSessionInfo &session()
{
    return ShownSession();
}

bool isUnder(QStringView flags)
{
    return isFlag(session().TrackStatus, flags);
}

double seconds(qint64 time)
{
    return double(time) / unitsPerSecond(session());
}

QString exactText(double seconds)
{
    return FormatSeconds(seconds, true, 3);
}

Car *ourCar()
{
    return TeamCarRecord().Number.isEmpty() ? nullptr : &TeamCarRecord();
}

// Colours

template <Color background, Color text>
void paint(Clock &clock, bool = false)
{
    clock.background = background;
    clock.textColor = text;
}

void paintAsTeam(Clock &clock, bool)
{
    clock.background = TeamCarColor;
}

void paintAsFlag(Clock &clock, const QString &flag)
{
    switch (flagLetter(flag).unicode()) {
    case u'C':
    case u'K':
        return paint<White, Black>(clock);
    case u'G':
        return paint<Lime, Black>(clock);
    case u'R':
        return paint<Red, White>(clock);
    case u'U':
        return paint<Aqua, Black>(clock);
    case u'Y':
        return paint<Yellow, Black>(clock);
    }
}

// The session's clocks

QString withStart(const char16_t *what)
{
    const QString start =
        FormatSeconds(seconds(shownStartTime(session())), true, session().Decimals);
    return u"%1: (StartTime:%2)"_qs.arg(what, start);
}

void timeOfDay(Clock &clock)
{
    clock.caption = withStart(u"Time Of Day");
    clock.text = IntegerPartText(session().TimeOfDayText);
}

void elapsedTime(Clock &clock)
{
    clock.caption = withStart(u"Elapsed Time");
    clock.text = IntegerPartText(session().RaceTimeText);
    paintAsFlag(clock, session().TrackStatus);
}

void sessionTime(Clock &clock)
{
    const DateTime start = shownStart(session()), present = session().CurrentDateTime;
    clock.caption = withStart(u"Session Time");
    clock.text = wholeSecondsText(start > 0 && present > 0 ? (present - start) * SecondsPerDay : 0);
    paintAsFlag(clock, session().TrackStatus);
}

void showTimeToGo(Clock &clock)
{
    clock.caption = u"Time To Go"_qs;
    clock.text =
        isTimeToGoKnown(session()) ? IntegerPartText(session().TimeToGoText) : NotAvailable;
}

void timeToGoAtLine(Clock &clock)
{
    Car *leader = leaderOf(DisplayOrder());
    const double limit = session().TimeLimitSeconds;
    clock.text = leader && limit > 0
        ? exactText(std::max(0.0, limit - seconds(std::max<qint64>(0, endOfLatestLap(*leader)))))
        : QString();
}

void date(Clock &clock)
{
    const DateTime start = SessionRecord.StartDateTime;
    const QDateTime present = fromDateTime(start + SessionRecord.ElapsedSeconds / SecondsPerDay);
    clock.text = start > 0 ? QLocale().toString(present, u"MMM d yyyy"_qs) : NotAvailable;
}

template <QString TSessionInfo::*name>
void sessionText(Clock &clock)
{
    clock.text = SessionRecord.*name;
}

// Flags

template <char16_t flag>
void flagTime(Clock &clock)
{
    if (!AreFlagTimesKnown(session())) {
        clock.text.clear();
        return;
    }
    clock.text = wholeSecondsText(std::floor(secondsUnder(flag, session())));
    if (flag == u'Y' && isRace())
        clock.text += u" / %1 L"_qs.arg(session().YellowLaps);
}

struct FormerFlag
{
    QString flag;
    QString time; ///< that it was out
};

/// None while nobody has seen one begin and end.
std::optional<FormerFlag> formerFlag()
{
    const ArrayOfFlagInfo &periods = FlagPeriods;
    int present = periods.size() - 1;
    while (ReplayState.Active && present > 0
           && seconds(periods[present].StartTime) > session().ElapsedSeconds)
        --present;
    if (present < 1 || !isStartKnown(periods[present - 1]))
        return {};
    const TFlagInfo &former = periods[present - 1], &next = periods[present];
    // The session's clock may have stood under red: then the totals tell.
    const qint32 red = isFlag(former.TrackStatus, u"R") ? next.RedTime - former.RedTime : 0;
    return FormerFlag{former.TrackStatus,
                      wholeSecondsText(seconds(std::max(next.StartTime - former.StartTime, red)))};
}

void currentFlagTime(Clock &clock)
{
    const std::optional<FormerFlag> former = formerFlag();
    const bool isFlagged = former && isRunOn(former->flag);
    clock.caption = isFlagged ? u"Previous Flag Time: "_qs + former->time : u"Current Flag Time"_qs;
    paintAsFlag(clock, session().TrackStatus);
    clock.text = isFlagStartKnown(session().FlagStartSeconds, session())
        ? wholeSecondsText(secondsOfFlag(session()))
        : QString();
}

void previousFlagTime(Clock &clock)
{
    const std::optional<FormerFlag> former = formerFlag();
    clock.caption = u"Previous Flag Time"_qs;
    clock.text = former ? former->time : NotAvailable;
    if (former)
        paintAsFlag(clock, former->flag.isEmpty() ? u"C"_qs : former->flag);
}

// Laps to go

/// Without what isn't known.
QString lapsAndTime(qint64 laps, double time)
{
    QStringList known;
    if (laps > 0)
        known += u"%1L"_qs.arg(laps);
    if (time > 0)
        known += exactText(time);
    return known.join(u" = ");
}

/// That a car can still do in a practice, without its way out of the pits.
std::optional<qint64> fastLapsLeft(Car &car, qint64 wayOut)
{
    if (!isInPits(car)) {
        const std::optional<qint32> laps = ::lapsToGo(car, session());
        return laps ? std::optional<qint64>(*laps - isOnOutLap(car)) : std::nullopt;
    }
    const double left = session().TimeToGoSeconds - seconds(wayOut);
    return left < 0 ? 0 : qint64(left / seconds(car.BestLapTime)) + 1;
}

/// Those of our car, and how long they take if they are as fast as its best one.
std::optional<QString> lapsPossible()
{
    Car *car = ourCar();
    if (!car || isUnder(u"CKU") || !isTimeToGoKnown(session()))
        return {};
    const qint64 out = sectionTime(car->OutLapRecord, TrackRecord.OutLapSectionIndex);
    const qint64 best = car->BestLapTime;
    const std::optional<qint64> laps =
        out > 0 && HasTime(best) ? fastLapsLeft(*car, out) : std::nullopt;
    if (!laps)
        return {};
    const bool hasWayOut = isInPits(*car) || isOnOutLap(*car);
    return *laps > 0 ? lapsAndTime(*laps, seconds(*laps * best + (hasWayOut ? out : 0))) : u"0L"_qs;
}

/// When a car ends so many more laps at this pace: the label tells the session's time, the caption
/// the time of day.
struct Finish
{
    Car &car;
    int laps;
    qint64 lapTime;

    void show(Clock &clock, const QString &caption) const
    {
        const qint64 elapsed = endOfLaps(car, laps, lapTime);
        clock.text = lapsAndTime(laps, seconds(elapsed));
        const double timeOfDay = std::fmod(seconds(timeOfDayAt(elapsed)), SecondsPerDay);
        const bool hasHours = timeOfDay >= 3600; // "10:20" would not read as after midnight
        if (clock.showsCaption)
            clock.caption = caption.arg(FormatSeconds(timeOfDay, hasHours, 3),
                                        fixedText(seconds(lapTime), 7, session().Decimals));
    }
};

int toldLapsToGo()
{
    if (isUnder(u"U"))
        return session().RaceLaps;
    return isUnder(u"CK") || session().LapsToGo >= NoLapsToGo ? 0 : session().LapsToGo;
}

/// By distance or by time, whichever ends the race first.
void raceLapsToGo(Clock &clock)
{
    const int told = toldLapsToGo(), projected = session().ProjectedLeaderLaps;
    const double limit = session().TimeLimitSeconds;
    const QString caption = u"End Of Race: %1 using %2"_qs;
    Car *leader = leaderOf(DisplayOrder());
    const bool hasBegun = leader && leader->ElapsedTime > 0;
    if (hasBegun && isUnder(u"CK")) {
        clock.text.clear();
    } else if (!hasBegun || LeaderLapTime <= 0) {
        clock.caption = u"Laps To Go"_qs;
        clock.text = lapsAndTime(told, limit);
    } else if (projected > 0 && (told < 1 || told >= projected)) {
        const int distance = session().RaceLaps;
        const int laps = distance > 0 ? std::min(projected, distance - leader->Laps) : projected;
        Finish{*leader, laps, LeaderLapTime}.show(clock, caption);
    } else if (told > 0) {
        Finish{*leader, told, LeaderLapTime}.show(clock, caption);
    }
}

void lapsToGo(Clock &clock)
{
    if (isRace())
        return raceLapsToGo(clock);
    const std::optional<QString> possible = lapsPossible();
    if (!possible && session().TimeLimitSeconds > 0)
        return showTimeToGo(clock);
    clock.caption = possible ? u"Laps Possible with time remaining"_qs : u"Laps To Go"_qs;
    clock.text = possible.value_or(NotAvailable);
}

void timeToGo(Clock &clock)
{
    if (session().TimeLimitSeconds > 0 || SessionRecord.RaceLaps == 0)
        showTimeToGo(clock);
    else
        lapsToGo(clock);
}

void teamLapsToGo(Clock &clock)
{
    Car &car = TeamCarRecord();
    const bool isSet = car.CustomAverageLapTime > 0;
    const qint64 lapTime = isSet ? car.CustomAverageLapTime : expectedLapTime(car);
    if (!ourCar()) {
        clock.caption = u"Team Laps To Go"_qs;
        clock.text = NotAvailable;
    } else if (!isRace()) {
        const std::optional<qint32> laps = ::lapsToGo(car, session());
        clock.caption = u"Team Laps To Go"_qs;
        clock.text = lapsPossible().value_or(laps ? QString::number(*laps) : NotAvailable);
    } else if (isUnder(u"CKU") && car.ElapsedTime > 0 && car.ProjectedLapsToGo < 1) {
        clock.text.clear();
    } else if (DisplayOrder().size() < 2 || car.ElapsedTime < 1 || lapTime <= 0
               || car.ProjectedLapsToGo < 1) {
        clock.caption = u"Team Laps To Go"_qs;
        clock.text = lapsAndTime(toldLapsToGo(), session().TimeLimitSeconds);
    } else {
        Finish{car, car.ProjectedLapsToGo, lapTime}.show(
            clock,
            isSet ? u"Team End Of Race: %1 using OVERRIDE %2"_qs
                  : u"Team End Of Race: %1 using %2"_qs);
    }
}

// Laps so far

/// Without a total that isn't known.
QString lapOf(int lap, int total)
{
    return total > 0 ? u"%1 / %2"_qs.arg(lap).arg(total) : QString::number(lap);
}

QString leadersLap()
{
    const int lap = session().LeaderLaps, total = session().RaceLaps;
    const int projected = lap + session().ProjectedLeaderLaps;
    if (!isRace())
        return total > 0 ? QString::number(total) : NotAvailable;
    if (isUnder(u"CK") && DisplayOrder().size() > 1) // it is on none any more
        return lapOf(DisplayOrder()[1].Lap, DisplayOrder()[1].Lap);
    if (total > 0 && (session().TimeLimitSeconds < 1 || total < projected))
        return lapOf(lap, std::max(lap, total));
    return lapOf(lap, projected > lap ? projected - 1 : 0);
}

void currentLap(Clock &clock)
{
    clock.text = leadersLap();
}

void teamCurrentLap(Clock &clock)
{
    Car *car = ourCar();
    if (!car) {
        clock.text = NotAvailable;
    } else if (!isRace()) {
        clock.text = QString::number(car->CurrentLap);
    } else if (hasFinished(*car)) { // it has finished
        clock.text = lapOf(car->Laps, car->Laps);
    } else if (car->ProjectedLapsToGo < 1) {
        clock.text = lapOf(car->CurrentLap, session().RaceLaps);
    } else {
        const int total = car->Laps + car->ProjectedLapsToGo;
        clock.text = lapOf(std::min(car->CurrentLap, total), total);
    }
}

// Our car

void lapTimer(Clock &clock)
{
    Car *car = ourCar();
    clock.text = car ? wholeSecondsText(session().ElapsedSeconds - seconds(endOfLatestLap(*car)))
                     : NotAvailable;
}

/// Until our car is back at the line, if it is as fast as the other one's best lap.
QString lapCountdown(Car *other)
{
    Car *car = ourCar();
    return car && other && HasTime(other->BestLapTime) ? wholeSecondsText(
               seconds(endOfLatestLap(*car) + other->BestLapTime) - session().ElapsedSeconds)
                                                       : NotAvailable;
}

void leaderLapCountdown(Clock &clock)
{
    clock.text = lapCountdown(leaderOf(DisplayOrder()));
}

void bestLapCountdown(Clock &clock)
{
    clock.text = lapCountdown(ourCar());
}

void trackCar(Clock &clock)
{
    Car *car = ourCar();
    if (!car) {
        clock.caption = u"Team Car Not Selected."_qs;
        clock.text = NotAvailable;
        return;
    }
    AdvanceCars(shell().playbackSpeed());
    const TTelemetryData &where = car->Location;
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    const int section = where.CurrentSectionIndex;
    clock.caption = u"Car #%1 Current Section:%2 LastLine:%3"_qs.arg(
        car->Number, sections.has(section) ? sections[section].Name : QString(),
        where.LastTimeLine.text());
    clock.text = fixedText(where.LineDistance, 6, 1);
}

void fueling(Clock &clock)
{
    Car *car = ourCar();
    clock.text.clear();
    if (!car || !isRace())
        return;
    if (!FuelLeft(*car).has_value()) { // most RMonitor servers tell no stops
        clock.text = NotAvailable;
        clock.caption = u"Fueling"_qs;
        return;
    }
    const double gallons = FuelToAdd(*car);
    const double filling = refuellingSeconds(*car);
    const double stop = inSeconds(PitStopTime);
    const auto number = [](double value) { return fixedText(value, 6, 1); };
    const QString amount = SessionRecord.MetricUnits ? number(gallons * LitresPerGallon) + u" L"_qs
                                                     : number(gallons) + u" gal"_qs;
    clock.text = u"ADD: %1 (%2s + %3s = %4s)"_qs.arg(amount, number(filling), number(stop),
                                                     number(filling + stop));
    clock.caption = u"Fueling: "_qs + clock.text;
}

// The field

QString bestLapText()
{
    Car *leader = leaderOf(DisplayOrder());
    if (!leader || leader->Position != 1 || !HasTime(leader->BestLapTime))
        return {};
    return u"P1 #%1 (%2)"_qs.arg(
        leader->Number, FormatSeconds(seconds(leader->BestLapTime), true, session().Decimals));
}

QString mostImprovedText()
{
    QString text;
    qint64 most = 0;
    for (Car &car : DisplayCompetitors())
        if (car.Position > 0 && car.StartPosition - car.Position > most) {
            most = car.StartPosition - car.Position;
            text = u'#' + car.Number + u" (+%1, P%2)"_qs.arg(most).arg(car.Position);
        }
    return text;
}

void mostImproved(Clock &clock)
{
    clock.text = isRace() ? mostImprovedText() : bestLapText();
    clock.caption = (isRace() ? u"Most Improved: "_qs : u"Best Lap: "_qs) + clock.text;
}

void totalPasses(Clock &clock)
{
    clock.text = QString::number(session().TotalPasses);
}

void manufacturerPoints(Clock &clock)
{
    QStringList lines;
    for (const TValuePair &points : session().ValuePairs)
        lines += points.Name + u": "_qs + points.Value.toString();
    clock.text = lines.join(u'\n').trimmed();
}

void bioMetric(Clock &clock)
{
    Car *car = ourCar();
    clock.text = car ? u"HR:%1 RR:%2 SkinTemp:%3"_qs.arg(fixedText(car->Location.Biometric1, 4, 1),
                                                         fixedText(car->Location.Biometric2, 4, 1),
                                                         fixedText(car->Location.Biometric4, 4, 1))
                     : NotAvailable;
}

/// Two figures a line, which a clock's usual shape shows largest.
void weather(Clock &clock)
{
    const TSessionInfo &air = session();
    const bool isMetric = air.MetricUnits;
    const auto temperature = [isMetric](double fahrenheit) {
        return isMetric ? fixedText((fahrenheit - 32) * 5 / 9, 4, 0) + u"ºC"_qs
                        : fixedText(fahrenheit, 4, 0) + u"ºF"_qs;
    };
    QStringList figures;
    if (air.AmbientTemp != 0)
        figures += u"Ambient: "_qs + temperature(air.AmbientTemp);
    if (air.TrackTemp != 0)
        figures += u"Track: "_qs + temperature(air.TrackTemp);
    if (air.Humidity > 0)
        figures += u"Humidity: %1%"_qs.arg(fixedText(air.Humidity * 100, 3, 0));
    if (air.Pressure > 0)
        figures += isMetric ? u"Pressure: %1kpa"_qs.arg(fixedText(air.Pressure * 3.386389, 4, 2))
                            : u"Pressure: "_qs + fixedText(air.Pressure, 4, 2);
    if (air.WindSpeed > 0)
        figures += u"Wind: "_qs + fixedText(inShownUnits(air.WindSpeed, air), 4, isMetric ? 1 : 0)
            + (isMetric ? u"kph "_qs : u"mph "_qs) + air.WindDirection;
    if (air.DewPoint > 0)
        figures += u"DewPoint: "_qs + temperature(air.DewPoint);
    if (air.HeatIndex > 0)
        figures += u"HeatIndex: "_qs + temperature(air.HeatIndex);
    if (air.WeatherTime > 0)
        figures += u"@ "_qs
            + formatDateTime(u"h:mm:ss"_qs, air.WeatherTime + SessionRecord.TODOffsetHours / 24.0);
    clock.text.clear();
    for (int figure = 0; figure < figures.size(); ++figure)
        clock.text += (figure == 0 ? u""_qs : figure % 2 ? u"  "_qs : u"\n"_qs) + figures[figure];
}

using enum ClockType::Trait;

constexpr ClockType Types[] = {
    {u"mnuTimeOfDay", u"Time Of Day", timeOfDay},
    {u"mnuElapsedTime", u"Elapsed Time", elapsedTime},
    {u"mnuSessionTime", u"Session Time", sessionTime, Plain, nullptr,
     u"Time since session started"},
    {u"mnuTimeToGo", u"Time To Go", timeToGo, NeedsDuration},
    {u"mnuTTGatSF", u"TTG @ SF", timeToGoAtLine, NeedsDuration},
    {u"mnuCurrentTotalLaps", u"Current/Total Laps", currentLap},
    {u"mnuTeamCurrentTotalLaps", u"Team Current/Total Laps", teamCurrentLap, Plain, paintAsTeam},
    {u"mnuLapsToGo", u"Laps To Go", lapsToGo, NeedsDuration},
    {u"mnuTeamLapsToGo", u"Team Laps To Go", teamLapsToGo, Plain, paintAsTeam},
    {u"mnuGreenTime", u"Green", flagTime<u'G'>, Plain, paint<Lime, Black>},
    {u"mnuYellowTime", u"Yellow", flagTime<u'Y'>, Plain, paint<Yellow, Black>},
    {u"mnuRedTime", u"Red", flagTime<u'R'>, Plain, paint<Red, White>},
    {u"mnuCountdownTo", u"Countdown to ...", readCountdown, Fleeting | Asks, SetCountdownToClock},
    {u"mnuCountDownFrom", u"Count Down from ...", readCountdown, Fleeting | Asks,
     SetCountDownFromClock},
    {u"mnuPenaltyClock", u"Penalty", readPenalty, Fleeting | Asks, SetPenaltyClock},
    {u"mnuGuaranteedGreenTime", u"Guaranteed Green Time", readGuaranteedGreen, Plain,
     setGuaranteedGreenTime},
    {u"mnuWeather", u"Weather", weather},
    {u"mnuBioMetric", u"BioMetric", bioMetric, Hidden},
    {u"mnuCurrentFlagTime", u"Current Flag Time", currentFlagTime},
    {u"mnuPreviousFlagTime", u"Previous Flag Time", previousFlagTime},
    {u"mnuLapTimer", u"Lap Timer", lapTimer, Short},
    {u"mnuLapCountDownTimer", u"P1 Lap Countdown Timer", leaderLapCountdown, Short},
    {u"mnuBestLapCountdownTimer", u"Best Lap Countdown Timer", bestLapCountdown, Short},
    {u"mnuTotalPasses", u"Total Passes", totalPasses, Hidden, nullptr, u"Total Passes in Race"},
    {u"mnuManufacturerPoints", u"Manufacturer Points", manufacturerPoints, Hidden | Lines},
    {u"mnuTrackCar", u"Track Car", trackCar},
    {u"mnuMostImproved", u"Most Improved", mostImproved},
    {u"mnuFueling", u"Fueling", fueling},
    {u"mnuEventName", u"Event Name", sessionText<&TSessionInfo::EventName>},
    {u"mnuTrackName", u"Track Name", sessionText<&TSessionInfo::TrackName>},
    {u"mnuSessionName", u"Session Name", sessionText<&TSessionInfo::RunDescription>},
    {u"mnuDate", u"Date", date},
    {u"mnuPitTimer", u"Pit Timer", readPitTimer, Plain, nullptr, u"Pit Lane Time for Team Car"},
    {u"mnuPitLaunchTimer", u"Pit Launch Timer", readPitLaunchTimer, Asks, setPitLaunchTimer,
     u"Time to leave pit box"},
};

} // namespace

std::span<const ClockType> clockTypes()
{
    return Types;
}

const ClockType *clockType(QStringView name)
{
    const auto found =
        std::ranges::find_if(Types, [name](const ClockType &type) { return name == type.name; });
    return found == std::end(Types) ? nullptr : found;
}
