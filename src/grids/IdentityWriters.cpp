#include "DateTimes.h"
#include "LapStatistics.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "ResultsWriters.h"
#include "SectionTimes.h"
#include "TextLiterals.h"
#include "TimeText.h"

#include <cmath>

namespace {

// Places

/// "*" for places gained at the last crossing, "-" for places lost; for as long as a lap takes.
QString changeMark(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const double crossed = double(car.ElapsedTime) / unitsPerSecond(session);
    const double lap = double(car.LastLapTime) / unitsPerSecond(session);
    if (car.ElapsedTime < 0 || session.ElapsedSeconds <= crossed
        || session.ElapsedSeconds >= crossed + lap)
        return {};
    if (car.PreviousPosition > car.Position)
        return u"*"_qs;
    return car.PreviousPosition > 0 && car.PreviousPosition < car.Position ? u"-"_qs : QString();
}

ResultsCell selected(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.Selected ? u"X"_qs : QString();
}

ResultsCell position(const TCompetitorInfo &car, const ResultsContext &context)
{
    return changeMark(car, context.session) + QString::number(car.Position);
}

ResultsCell previousPosition(const TCompetitorInfo &car, const ResultsContext &context)
{
    return changeMark(car, context.session) + QString::number(car.PreviousPosition);
}

ResultsCell bestPosition(const TCompetitorInfo &car, const ResultsContext &)
{
    return (car.HighestPosition == car.Position ? u"*"_qs : QString())
        + QString::number(car.HighestPosition);
}

ResultsCell className(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.ClassName.isEmpty() ? GetClassName(car.ClassIndex) : car.ClassName;
}

// Who it is

/// A car that took the flag shows it when the session is over: "K7".
ResultsCell number(const TCompetitorInfo &car, const ResultsContext &context)
{
    const bool hasFinished = car.TrackStatus == u"C" || car.TrackStatus == u"K";
    return hasFinished && isFlag(context.session.TrackStatus, u"CKU") ? car.TrackStatus + car.Number
                                                                      : car.Number;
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

// Laps and times

template <auto field>
ResultsCell timeField(const TCompetitorInfo &car, const ResultsContext &context)
{
    return timeOrNothing(car.*field, context.session);
}

ResultsCell lastLapTo(qint64 reference, const TCompetitorInfo &car, const TSessionInfo &session)
{
    return HasTime(reference) && HasTime(car.LastLapTime)
        ? resultsTime(car.LastLapTime - reference, session)
        : QString();
}

ResultsCell lastLapToBest(const TCompetitorInfo &car, const ResultsContext &context)
{
    return lastLapTo(car.BestLapTime, car, context.session);
}

ResultsCell lastLapToPractice(const TCompetitorInfo &car, const ResultsContext &context)
{
    return lastLapTo(car.PrevBestTime, car, context.session);
}

ResultsCell optimalLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    return timeOrNothing(car.OptimalLap.LapTime, context.session);
}

ResultsCell bestRollingLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const qint64 time = car.BestRollingLapRecord.LapTime;
    return time <= 0 || isNoTime(time) ? QString() : lapText(time, context);
}

/// When the car crossed the line last. A race may go on behind midnight.
ResultsCell timeOfDay(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TSessionInfo &session = context.session;
    const double time = double(car.ElapsedTime) + session.StartTimeOfDay + session.ElapsedOffset;
    return car.ElapsedTime < 0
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

/// How long the driver has been at the wheel: "*" is longer than allowed, "/" soon will be. Who has
/// not come round for some laps isn't driving any more.
ResultsCell stint(const TCompetitorInfo &car, const ResultsContext &context)
{
    if (car.ElapsedTime <= 0)
        return {};
    const double units = unitsPerSecond(context.session);
    const double now = context.session.ElapsedSeconds;
    const double seconds = std::round(now - car.StintStartTime / units);
    const double longest = MaxStintTime / 1000.0;
    const bool isDriving = (now * units - double(car.ElapsedTime)) < 4 * double(car.LastLapTime);
    const QString mark = !isDriving || seconds <= 0.95 * longest ? QString()
        : seconds > longest                                      ? u"*"_qs
                                                                 : u"/"_qs;
    return mark + FormatSeconds(seconds, true, 0);
}

// Gaps

/// A car that is out shows its status in place of a gap.
QString gapOrStatus(const TCompetitorInfo &car, const QString &gap)
{
    const bool isRunning = car.Status == u"Active" || car.Status == u"Finished"
        || car.Status == u"In Pit" || car.Status == u"Classified";
    return isRunning ? gap : car.Status;
}

ResultsCell gap(const TCompetitorInfo &car, const ResultsContext &)
{
    return gapOrStatus(car, car.GapToAhead);
}

ResultsCell difference(const TCompetitorInfo &car, const ResultsContext &)
{
    return gapOrStatus(car, car.GapToLeader);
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
    const TCompetitorInfo *compared = mode < 3 ? &car : leaderOf(DisplayOrder());
    if (compared) {
        const qint64 average = isCaution ? 0 : compared->AverageLapTime;
        const qint64 chosen = mode % 3 == 0 ? average
            : mode % 3 == 1                 ? compared->BestLapTime
                                            : compared->LastLapTime;
        if (chosen > 0 && !isNoTime(chosen))
            return chosen;
    }
    const qint64 caution = isCaution ? LapTimeOfSections(CautionLap.SectionTimes) : 0;
    return caution > 0 ? caution : DefaultLap.LapTime;
}

ResultsCell lapTimeRemaining(const TCompetitorInfo &car, const ResultsContext &context)
{
    const bool isInPit = car.Status == u"In Pit";
    const bool isActive = car.Status == u"Active";
    // Only in a race do all begin their first lap with the session.
    const bool hasBegun = car.ElapsedTime >= 0 || (isActive && context.session.RunType == u"R");
    const qint64 lap = hasBegun && (isActive || isInPit) ? referenceLap(car, context) : 0;
    if (lap <= 0)
        return {};
    const double units = unitsPerSecond(context.session);
    const qint64 remaining =
        lap + car.ElapsedTime - roundToInt(context.session.ElapsedSeconds * units);
    const double threshold = context.options.ltrThreshold;
    const double near = threshold < 1 ? car.AverageLapTime * threshold : threshold;
    const QString mark = remaining < 0 ? u"**"_qs : remaining < near ? u"*"_qs : QString();
    return mark + FormatSeconds(double(remaining) / units, true, 0)
        + (isInPit ? u"P"_qs : QString());
}

// Championship

ResultsCell points(const TCompetitorInfo &car, const ResultsContext &)
{
    int sum = car.Points;
    if (PointsTable.has(car.Position))
        sum += PointsTable[car.Position];
    if (car.LapsLed > 0)
        sum += LapLedPoints;
    if (car.LapsLed > 0 && car.LapsLed == MostLapsLed)
        sum += MostLapsLedPoints;
    return QString::number(sum);
}

} // namespace

std::span<const ResultsField> identityFields()
{
    using Car = TCompetitorInfo;
    static constexpr ResultsField fields[] = {
        {u"CK", selected},
        {u"P", position},
        {u"PR", previousPosition},
        {u"BP", bestPosition},
        {u"PIC", numberField<&Car::ClassPosition>},
        {u"CLASS", className},
        {u"Nr", number},
        {u"Name", name},
        {u"Laps", numberField<&Car::Laps>},
        {u"FL", numberField<&Car::BestLapNumber>},
        {u"FastTime", timeField<&Car::BestLapTime>},
        {u"LapTime", timeField<&Car::LastLapTime>},
        {u"LastTime", timeField<&Car::LastLapTime>},
        {u"± FLT", lastLapToBest},
        {u"Optimal", optimalLap},
        {u"BRollLap", bestRollingLap},
        {u"PTime", timeField<&Car::PrevBestTime>},
        {u"± PT", lastLapToPractice},
        {u"TOD", timeOfDay},
        {u"ElapsedTime", elapsedTime},
        {u"STINT", stint},
        {u"Gap", gap},
        {u"Diff", difference},
        {u"CLSGap", classGap},
        {u"CLSDiff", classDifference},
        {u"LTR", lapTimeRemaining},
        {u"PTS", points},
    };
    return fields;
}
