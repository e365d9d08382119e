#include "CarFigures.h"
#include "DateTimes.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "GapsToUs.h"
#include "Model.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "PitStops.h"
#include "ResultsWriters.h"
#include "SectionTimes.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

const QString NoStop = u"-.---"_qs;

// Gaps to the first team car

template <QString (*format)(const TCompetitorInfo &)>
ResultsCell gapToUs(const TCompetitorInfo &car, const ResultsContext &)
{
    return format(car);
}

ResultsCell trackGapToUs(const TCompetitorInfo &car, const ResultsContext &context)
{
    return FormatTrackGapToUs(car, context.options.liveGapOnTrack);
}

// Laps since the last stop

ResultsCell lastStopText(const TCompetitorInfo &car, const ResultsContext &)
{
    return QString::number(lastPitLap(car));
}

ResultsCell lapsSincePitText(const TCompetitorInfo &car, const ResultsContext &)
{
    return QString::number(lapsSincePit(car));
}

ResultsCell outingBar(const TCompetitorInfo &car, const ResultsContext &)
{
    return QString(lapsSincePit(car) / std::max(1, LapFactor), u'|');
}

ResultsCell stintDistance(const TCompetitorInfo &car, const ResultsContext &context)
{
    return context.session.TrackLength > 0 ? speedText(distanceSincePit(car, context.session))
                                           : QString();
}

/// Since the car left the pits.
ResultsCell timeSincePit(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::optional<double> seconds = stintSeconds(car, context.session);
    return seconds ? FormatSeconds(*seconds, true, 0) : QString();
}

// Green laps

const TLapInfo *leaderOfLap(int lap)
{
    const bool isKnown =
        LapChart.has(lap) && LapChart[lap].size() > 1 && !LapChart[lap][1].Number.isEmpty();
    return isKnown ? &LapChart[lap][1] : nullptr;
}

bool endedGreen(const TCompetitorInfo &car, int lap)
{
    return car.LapList.has(lap) && isFlag(car.LapList[lap].TrackStatus, u"G");
}

/// The leader's flags decide, at the begin and the end of the lap; without them the car's own.
bool isGreen(const TCompetitorInfo &car, int lap, bool alsoOwnEnd)
{
    const int leaderLap = car.LapList.has(lap) ? car.LapList[lap].LeaderLap : 0;
    if (const TLapInfo *end = leaderLap > 0 ? leaderOfLap(leaderLap) : nullptr) {
        // Before the first lap there is none, or after a restart one without a flag. Behind others
        // without one the program has joined: the first flag that it saw was out.
        const TLapInfo *begin = leaderOfLap(leaderLap - 1);
        QString flagBefore = begin ? begin->TrackStatus.text() : QString();
        if (leaderLap > 1 && flagBefore.isEmpty() && !FlagPeriods.isEmpty())
            flagBefore = FlagPeriods[0].TrackStatus;
        return (flagBefore.isEmpty() || isFlag(flagBefore, u"GU"))
            && isFlag(end->TrackStatus, u"GK");
    }
    return endedGreen(car, lap - 1) && (!alsoOwnEnd || endedGreen(car, lap));
}

int greenLapsSince(const TCompetitorInfo &car, qint64 lap, bool alsoOwnEnd)
{
    int count = 0;
    for (int next = int(std::max<qint64>(0, lap)) + 1; next <= car.Laps; ++next)
        count += isGreen(car, next, alsoOwnEnd);
    return count;
}

ResultsCell greenLapsSincePit(const TCompetitorInfo &car, const ResultsContext &)
{
    return QString::number(greenLapsSince(car, lastPitLap(car), true));
}

/// The program may have joined since the tyres were changed.
bool wereTiresFollowed(const TCompetitorInfo &car)
{
    const bool isOfLastStop = car.TireChangeLap > 0 && car.TireChangeLap == car.LastPitLap;
    return AreStopsKnown(car) && (HasSeenAllLaps(car) || (isOfLastStop && wasStintSeen(car)));
}

/// In parentheses when the car has stopped, but nothing is known of its tyres. They last only so
/// long.
ResultsCell greenLapsOnTires(const TCompetitorInfo &car, const ResultsContext &)
{
    const int laps = greenLapsSince(car, car.TireChangeLap, false);
    const bool isKnown = car.TireChangeLap > 0 || car.TireChangeLap == car.LastPitLap;
    return {isKnown ? QString::number(laps) : u"(%1)"_qs.arg(laps),
            laps >= PitAlertLaps         ? Mark::Alert
                : laps >= PitWarningLaps ? Mark::Warning
                                         : Mark::None};
}

// Stints

/// The first one may begin with lap 0, on the way out of the pits.
qint64 lapsOf(const TStint &stint)
{
    return stint.EndLap - std::max(1, stint.StartLap) + 1;
}

/// A program that joined late doesn't know the first ones.
bool areStintsKnown(const TCompetitorInfo &car)
{
    return !car.StintList.isEmpty() && isStartLapKnown(car.StintList[0])
        && car.StintList[0].StartLap <= 1;
}

ResultsCell longestStint(const TCompetitorInfo &car, const ResultsContext &)
{
    if (!areStintsKnown(car))
        return {};
    qint64 longest = lapsSincePit(car);
    for (const TStint &stint : car.StintList)
        longest = std::max(longest, lapsOf(stint));
    return longest > 0 ? QString::number(longest) : QString();
}

ResultsCell mostGreenLaps(const TCompetitorInfo &car, const ResultsContext &)
{
    if (!areStintsKnown(car) || !HasSeenAllLaps(car))
        return {};
    Ensure(Derived::StintStatistics);
    qint32 most = 0;
    for (const TStint &stint : car.StintList)
        most = std::max(most, stint.GreenLaps);
    return QString::number(most);
}

/// Of the latest stint that is over: the last one may still run.
ResultsCell lastStint(const TCompetitorInfo &car, const ResultsContext &)
{
    const DynArray<TStint> &stints = car.StintList;
    for (int index = stints.size() - 1; index >= std::max(0, stints.size() - 2); --index)
        if (stints[index].EndLap > 0)
            return isStartLapKnown(stints[index]) ? QString::number(lapsOf(stints[index]))
                                                  : QString();
    return {};
}

// Pit stops

/// Counts whole seconds while the car is in the pit lane.
ResultsCell thisStop(const TCompetitorInfo &car, const ResultsContext &context)
{
    if (car.PitStopList.isEmpty())
        return NoStop;
    const TSessionInfo &session = context.session;
    const TSectionTimes &stop = car.PitStopList.last();
    if (stop.SectionTime > 0)
        return FormatSeconds(stop.SectionTime / unitsPerSecond(session), true, timeDigits(session));
    const std::optional<qint64> time = stopUnderWay(car) ? timeInPitLane(stop) : std::nullopt;
    if (!time)
        return NoStop;
    const double seconds = double(*time) / unitsPerSecond(session);
    return {ShowMinutes ? FormatSeconds(seconds, true, 0) : fixedText(seconds, 7, 0), Mark::InPits};
}

ResultsCell stopBefore(const TCompetitorInfo &car, const ResultsContext &context)
{
    const DynArray<TSectionTimes> &stops = car.PitStopList;
    const qint32 time = stops.size() < 2 ? 0 : stops[stops.size() - 2].SectionTime;
    return time > 0 ? resultsTime(time, context.session) : NoStop;
}

// The car

/// It stands out while it is in use. Only telemetry tells that none is left.
ResultsCell pushToPass(const TCompetitorInfo &car, const ResultsContext &)
{
    if (car.PushToPassCount == 0 && !car.PushToPassActive && car.Location.TelemetryTime == 0)
        return {};
    const QString left = QString::number(car.PushToPassCount);
    if (!car.PushToPassActive)
        return left;
    return {car.PushToPassRemaining > 0 ? QString::number(car.PushToPassRemaining) + u'/' + left
                                        : left,
            Mark::Gained};
}

void colorTire(ColoredCell &cell)
{
    const QString &tire = cell.car.TireType;
    if (tire.startsWith(u'A'))
        cell.color(ColorAlternateTires, White);
    else if (tire.startsWith(u'P'))
        cell.color(Black, White);
    else if (tire.startsWith(u'W'))
        cell.color(Silver, Black);
    else if (!tire.isEmpty())
        cell.color(White, Black);
}

/// Somebody leads every lap, if the feed tells who.
ResultsCell lapsLed(const TCompetitorInfo &car, const ResultsContext &)
{
    return MostLapsLed > 0 ? QString::number(car.LapsLed) : QString();
}

ResultsCell bestTime(const TCompetitorInfo &car, const ResultsContext &context)
{
    return timeOrNothing(car.OverallBestTime, context.session);
}

} // namespace

std::span<const ResultsField> pitStopFields()
{
    using Car = TCompetitorInfo;
    constexpr auto Left = Qt::AlignLeft, Centre = Qt::AlignHCenter;
    static constexpr ResultsField fields[] = {
        {u"Gap2Us", gapToUs<FormatGapToUs>, {.offered = 14}},
        {u"TrackGap2Us", trackGapToUs, {.offered = 21}},
        {u"AheadUs", gapToUs<FormatAheadUs>, {.offered = 23}},
        {u"BehindUs", gapToUs<FormatBehindUs>, {.offered = 22}},
        {u"Pits", OfStops<numberField<&Car::PitStops>>, {.sample = u"000", .offered = 25}},
        {u"LPit", SinceStop<lastStopText>, {.offered = 26}},
        {u"LSP", SinceStop<lapsSincePitText>, {.sample = u"000", .offered = 27}},
        {u"GLSP", whereKnown<wasStintSeen, greenLapsSincePit>},
        {u"TSP", SinceStop<timeSincePit>, {.offered = 30}},
        {u"MSP", SinceStop<stintDistance>, {.offered = 32}},
        {u"Outing Laps", SinceStop<outingBar>, {.alignment = Left, .offered = 31}},
        {u"TCL", numberIfAny<&Car::TireChangeLap>},
        {u"LST", whereKnown<wereTiresFollowed, greenLapsOnTires>},
        {u"LSP_MAX", OfStops<longestStint>, {.sample = u"000", .offered = 28}},
        {u"LSP_MAXG", OfStops<mostGreenLaps>},
        {u"LSP_LAST", OfStops<lastStint>, {.sample = u"000", .offered = 29}},
        {u"ThisPit", thisStop, {.offered = 33}},
        {u"LastPit", stopBefore, {.offered = 34}},
        {u"P2P", pushToPass, {.alignment = Centre, .sample = u"000"}},
        {u"Tire", textField<&Car::TireType>, {colorTire, Centre, u"XX"}},
        {u"Chassis", textField<&Car::Chassis>},
        {u"Aero", textField<&Car::Aero>},
        {u"TireSupplier", textField<&Car::Tires>},
        {u"EntrantPTS", numberIfAny<&Car::EntrantPoints>},
        {u"ChassisPTS", numberIfAny<&Car::ChassisPoints>},
        {u"EnginePTS", numberIfAny<&Car::EnginePoints>},
        {u"Led", whereKnown<AreCountsKnown, lapsLed>, {.offered = 18}},
        {u"St", numberIfAny<&Car::StartPosition>, {.sample = u"00", .offered = 17}},
        {u"BestTime", bestTime},
    };
    return fields;
}
