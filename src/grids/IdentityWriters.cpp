#include "CarFigures.h"
#include "DateTimes.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "DisplayView.h"
#include "GridColors.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "NamedColors.h"
#include "PitStops.h"
#include "RedFlags.h"
#include "Registry.h"
#include "ResultsWriters.h"
#include "SectionTimes.h"
#include "StalledCars.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

// Places

/// Of places gained or lost at the last crossing, for as long as a lap takes.
Mark changeMark(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const double crossed = double(endOfLatestLap(car)) / unitsPerSecond(session);
    const double lap = double(car.LastLapTime) / unitsPerSecond(session);
    if (car.ElapsedTime < 0 || session.ElapsedSeconds <= crossed
        || session.ElapsedSeconds >= crossed + lap)
        return Mark::None;
    if (car.PreviousPosition > car.Position)
        return Mark::Gained;
    return car.PreviousPosition > 0 && car.PreviousPosition < car.Position ? Mark::Lost
                                                                           : Mark::None;
}

ResultsCell selected(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.Selected ? u"X"_qs : QString();
}

ResultsCell position(const TCompetitorInfo &car, const ResultsContext &context)
{
    return {QString::number(car.Position), changeMark(car, context.session)};
}

ResultsCell previousPosition(const TCompetitorInfo &car, const ResultsContext &context)
{
    ResultsCell cell = numberIfAny<&TCompetitorInfo::PreviousPosition>(car, context);
    cell.mark = changeMark(car, context.session);
    return cell;
}

/// Only a race has one.
ResultsCell bestPosition(const TCompetitorInfo &car, const ResultsContext &context)
{
    return isRace(context.session) ? numberIfAny<&TCompetitorInfo::HighestPosition>(car, context)
                                   : ResultsCell();
}

ResultsCell className(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.ClassName.isEmpty() ? GetClassName(car.ClassIndex) : car.ClassName;
}

/// The best six of a road course's qualifying stand out.
void colorPlace(ColoredCell &cell)
{
    const TSessionInfo &session = cell.context.session;
    if (isKnockoutQualifying(session) && !session.SessionCode.isEmpty() && cell.car.Position >= 1
        && cell.car.Position <= 6)
        cell.color(Aqua);
    colorMark(cell);
}

// Who it is

/// When the session is over, the cars stand out that took the flag.
ResultsCell number(const TCompetitorInfo &car, const ResultsContext &context)
{
    const bool isOver = isFlag(context.session.TrackStatus, u"CKU");
    return {car.Number, hasFinished(car) && isOver ? Mark::Finished : Mark::None};
}

void colorNumber(ColoredCell &cell)
{
    cell.look = identityLook(u"Nr"_qs, cell.row);
    if (cell.mark != Mark::Finished)
        return;
    if (isCold(cell.car.TrackStatus))
        cell.color(Black, Aqua);
    else if (cell.look.background == Black)
        cell.color(White, Black);
    else
        cell.color(Black, White);
}

ResultsCell name(const TCompetitorInfo &car, const ResultsContext &context)
{
    const bool isShared = car.LastName.contains(u'/');
    if (!car.Driver.isEmpty() && (context.options.fullName || isShared))
        return car.Driver;
    if (car.FirstName.isEmpty() || car.LastName.isEmpty())
        return (car.FirstName + car.LastName).trimmed();
    return (car.FirstName.left(1) + u' ' + car.LastName).trimmed();
}

/// For a moment behind the line the name stands out in the reverse of the grid's colours.
/// HoldTime is in milliseconds, or a part of a lap.
bool hasJustCrossed(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const double now = session.ElapsedSeconds * unitsPerSecond(session);
    const double elapsed = double(endOfLatestLap(car));
    const double held = HoldTime * double(timeUnits(1));
    if (held >= now || HoldTime == 1)
        return false;
    if (HoldTime > 1)
        return elapsed + held > now;
    return elapsed + double(DefaultLap.LapTime) * HoldTime > now
        || elapsed + double(car.LastLapTime) * HoldTime > now;
}

void colorName(ColoredCell &cell)
{
    cell.look = identityLook(u"Name"_qs, cell.row);
    if (hasJustCrossed(cell.car, cell.context.session))
        cell.color(WindowTextColor, WindowColor);
}

// Laps and times

/// How long the car has been on its way from the line. Under a red flag it stands, and the clock
/// may run on. A class may start behind another one.
qint64 sinceLine(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const RedFlags reds;
    const qint64 start =
        car.Laps > 0 ? endOfLatestLap(car) : std::max(car.ElapsedTime, car.LapStartTime);
    return reds.leftOut(elapsedNow(session)) - reds.leftOut(start);
}

/// The same without the stop that it has made since then.
qint64 drivenSinceLine(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const qint64 all = sinceLine(car, session);
    if (car.PitStopList.isEmpty())
        return all;
    const TSectionTimes &stop = car.PitStopList.last();
    const std::optional<qint64> in = pitInTime(stop);
    if (!in || (stop.SectionTime <= 0 && !stopUnderWay(car)))
        return all;
    const RedFlags reds;
    const qint64 start = std::max(*in, endOfLatestLap(car));
    const qint64 end = *in + timeInPitLane(stop).value_or(0);
    return all - std::max<qint64>(0, reds.leftOut(end) - reds.leftOut(start));
}

template <auto field>
ResultsCell timeField(const TCompetitorInfo &car, const ResultsContext &context)
{
    return timeOrNothing(car.*field, context.session);
}

template <auto reference>
ResultsCell lastLapDelta(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::optional<qint64> slower = lastLapTo(car.*reference, car);
    return slower ? resultsTime(*slower, context.session) : QString();
}

ResultsCell optimalLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    return timeOrNothing(car.OptimalLap.LapTime, context.session);
}

ResultsCell bestRollingLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const qint64 time = car.BestRollingLapRecord.LapTime;
    return HasTime(time) ? lapText(time, context) : QString();
}

/// When the car crossed the line last. A race may go on behind midnight.
ResultsCell timeOfDay(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TSessionInfo &session = context.session;
    const auto time = double(timeOfDayAt(endOfLatestLap(car)));
    return car.ElapsedTime < 0 || session.StartTimeOfDay <= 0
        ? QString()
        : FormatSeconds(std::fmod(time / unitsPerSecond(session), SecondsPerDay), true,
                        timeDigits(session));
}

ResultsCell elapsedTime(const TCompetitorInfo &car, const ResultsContext &context)
{
    return car.ElapsedTime < 0
        ? QString()
        : FormatSeconds(double(car.ElapsedTime) / unitsPerSecond(context.session), true,
                        timeDigits(context.session));
}

/// The car has not crossed the line for more than a lap.
void colorElapsedTime(ColoredCell &cell)
{
    const TCompetitorInfo &car = cell.car;
    if (isActive(car) && car.LastLapTime > 0
        && drivenSinceLine(car, cell.context.session) > car.LastLapTime)
        cell.color(Yellow);
}

/// How long the driver has been at the wheel, which has a limit. Who has not come round for some
/// laps isn't driving any more.
ResultsCell stint(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::optional<double> seconds = stintSeconds(car, context.session);
    if (car.ElapsedTime <= 0 || !seconds)
        return {};
    const double longest = inSeconds(MaxStintTime);
    const bool isDriving = sinceLine(car, context.session) < 4 * car.LastLapTime;
    const Mark mark = !isDriving || *seconds <= 0.95 * longest ? Mark::None
        : *seconds > longest                                   ? Mark::Alert
                                                               : Mark::Warning;
    return {FormatSeconds(*seconds, true, 0), mark};
}

// Gaps

/// A car that is out shows its status in place of a gap, one that is only hidden has its gap.
QString gapOrStatus(const TCompetitorInfo &car, const QString &gap)
{
    const bool isRunning = isActive(car) || hasComeIn(car) || isHidden(car)
        || car.Status == u"Finished" || car.Status == u"Classified";
    return isRunning ? gap : car.Status;
}

ResultsCell gap(const TCompetitorInfo &car, const ResultsContext &context)
{
    return gapOrStatus(car, context.listed.of(car).gap);
}

ResultsCell difference(const TCompetitorInfo &car, const ResultsContext &context)
{
    return gapOrStatus(car, context.listed.of(car).difference);
}

ResultsCell classGap(const TCompetitorInfo &car, const ResultsContext &)
{
    return gapOrStatus(car, car.ClassGapAheadText);
}

ResultsCell classDifference(const TCompetitorInfo &car, const ResultsContext &)
{
    return gapOrStatus(car, car.ClassGapToLeaderText);
}

// The time until the car is back at the line

/// The lap that the user compares with, or else the best one that is known.
qint64 referenceLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const int mode = context.options.ltrMode;
    const bool isCaution = isFlag(context.session.TrackStatus, u"YU");
    const TCompetitorInfo *compared = mode < 3 ? &car : context.listed.of(car).first;
    if (compared) {
        // Laps behind the safety car tell nothing, nor does the first way out of the pits.
        const bool isRaced = isRace(context.session) || HasTime(compared->BestLapTime);
        const qint64 average = isRaced && !isCaution ? expectedLapTime(*compared) : 0;
        const qint64 chosen = mode % 3 == 0 ? average
            : mode % 3 == 1                 ? compared->BestLapTime
                                            : compared->LastLapTime;
        if (HasTime(chosen))
            return chosen;
    }
    const qint64 caution = isCaution ? LapTimeOfSections(CautionLap.SectionTimes) : 0;
    return caution > 0 ? caution : DefaultLap.LapTime;
}

ResultsCell lapTimeRemaining(const TCompetitorInfo &car, const ResultsContext &context)
{
    Ensure(Derived::LapAverages);
    // Only in a race do all begin their first lap with the session.
    const bool hasBegun = car.ElapsedTime >= 0 || (isActive(car) && isRace(context.session));
    const bool comesBack = (isActive(car) || hasComeIn(car)) && !hasFinished(car);
    const qint64 lap = hasBegun && comesBack ? referenceLap(car, context) : 0;
    if (lap <= 0)
        return {};
    const double units = unitsPerSecond(context.session);
    const qint64 remaining = lap - drivenSinceLine(car, context.session);
    const double threshold = context.options.ltrThreshold;
    const double near = threshold * (threshold < 1 ? car.AverageLapTime : double(timeUnits(1)));
    return {FormatSeconds(double(remaining) / units, true, 0),
            remaining < 0          ? Mark::Alert
                : remaining < near ? Mark::Warning
                                   : Mark::None};
}

void colorLapTimeRemaining(ColoredCell &cell)
{
    if (cell.mark != Mark::None)
        cell.color(cell.mark == Mark::Alert ? Red : ColorLappedCar);
    if (hasComeIn(cell.car)) {
        cell.look.text = ColorInPits;
        cell.look.italic = true;
    }
}

// Championship

ResultsCell points(const TCompetitorInfo &car, const ResultsContext &context)
{
    return QString::number(pointsWithRace(car, context.session));
}

} // namespace

std::span<const ResultsField> identityFields()
{
    using Car = TCompetitorInfo;
    constexpr auto Left = Qt::AlignLeft, Centre = Qt::AlignHCenter;
    static constexpr ResultsField fields[] = {
        {u"CK", selected, {colorPlace, Centre, u"CK", 55}},
        {u"P", position, {colorPlace, Centre, u"00", 1}},
        {u"PR", previousPosition, {.alignment = Centre}},
        {u"BP", OfAllLaps<bestPosition>},
        {u"PIC", numberIfAny<&Car::ClassPosition>, {colorClass, Centre, u"00", 46}},
        {u"CLASS", className, {colorClass, Centre, u"XXXXX", 45}},
        {u"Nr", number, {.color = colorNumber, .sample = u"XXX", .offered = 2}},
        {u"Name", name, {colorName, Left, u"XXXXXXXXXXXXXXXXXXXX", 3}},
        {u"Laps", numberField<&Car::Laps>, {.sample = u"000", .offered = 4}},
        {u"FL", numberField<&Car::BestLapNumber>, {.sample = u"000", .offered = 8}},
        {u"FastTime", timeField<&Car::BestLapTime>, {.offered = 9}},
        {u"LapTime", timeField<&Car::LastLapTime>, {.offered = 5}},
        {u"LastTime", timeField<&Car::LastLapTime>},
        {u"± FLT", lastLapDelta<&Car::BestLapTime>, {.sample = u"0:00.0000"}},
        {u"Optimal", optimalLap, {.offered = 42}},
        {u"BRollLap", bestRollingLap, {.offered = 43}},
        {u"PTime", timeField<&Car::PrevBestTime>},
        {u"± PT", lastLapDelta<&Car::PrevBestTime>},
        {u"TOD", timeOfDay, {.sample = u"00:00:00.000"}},
        {u"ElapsedTime", elapsedTime, {.color = colorElapsedTime, .offered = 11}},
        {u"STINT", SinceStop<stint>},
        {u"Gap", gap, {.sample = u"0:00.0000", .offered = 12}},
        {u"Diff", difference, {.offered = 13}},
        {u"CLSGap", classGap, {.offered = 48}},
        {u"CLSDiff", classDifference, {.offered = 47}},
        {u"LTR", lapTimeRemaining, {.color = colorLapTimeRemaining, .offered = 44}},
        {u"PTS", points, {.sample = u"0000"}},
    };
    return fields;
}
