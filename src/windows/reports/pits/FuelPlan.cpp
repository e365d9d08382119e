#include "FuelPlan.h"

#include "CarFigures.h"
#include "DisplaySettings.h"
#include "Flags.h"
#include "Fuel.h"
#include "Model.h"
#include "Numbers.h"
#include "PitStops.h"
#include "ReportTable.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Stints.h"
#include "TimeText.h"

namespace {

QChar tireLetter(const QString &tire)
{
    return tire.startsWith(u'A') || tire.startsWith(u'W') ? tire.front() : QChar(u'P');
}

/// Of the last whole lap before that one.
int driverBefore(const TCompetitorInfo &car, int lap)
{
    const auto driver = std::ranges::find(car.TeamDrivers, lapOrNone(car, lap - 1).Driver.text(),
                                          &TTeamDriver::Name);
    return driver == car.TeamDrivers.end() ? -1 : int(driver - car.TeamDrivers.begin());
}

QString fuelText(const TCompetitorInfo &car)
{
    const std::optional<double> gallons = FuelLeft(car);
    if (!gallons)
        return {};
    return ShownSession().MetricUnits ? fixedText(*gallons * LitresPerGallon, 4, 1) + u" L"_qs
                                      : fixedText(*gallons, 4, 1) + u" g"_qs;
}

QString nextText(const TCompetitorInfo &car, const FuelPlan &plan, bool stintLength)
{
    const TSessionInfo &session = ShownSession();
    if (stintLength && isFlag(session.TrackStatus, u"CK") && IsLastStopKnown(car))
        return u"%1 (%2)"_qs.arg(car.Laps).arg(lapsSincePit(car));
    if (plan.stopsRequired > 0)
        return u"%1 (%2)"_qs.arg(plan.nextStop).arg(plan.stopsRequired);
    // Until a lap was raced, nobody knows how many fit into the time that is left.
    const bool isLengthKnown = session.RaceLaps > 0 || session.ProjectedLeaderLaps > 0;
    return plan.nextStop > 0 && !isLengthKnown && isFlag(session.TrackStatus, u"GRY")
        ? QString::number(plan.nextStop)
        : QString();
}

/// The whole seconds since the car came in; 0 while it isn't making a stop.
double secondsStopping(const TCompetitorInfo &car)
{
    const TSectionTimes *stop = stopUnderWay(car);
    const bool isRacing = isFlag(ShownSession().TrackStatus, u"GRY")
        && (car.TrackStatus.isEmpty() || isFlag(car.TrackStatus, u"GRY"));
    const std::optional<qint64> time = stop && isRacing ? timeInPitLane(*stop) : std::nullopt;
    return std::ceil(inSeconds(double(time.value_or(0))));
}

} // namespace

FuelPlan fuelPlan(const TCompetitorInfo &car, bool ownLastLap)
{
    FuelPlan plan{NextPitLap(car)};
    const int tank = int(LapsPerTank(car));
    const int lastLap = std::min(Limits::Laps, LastLapOfRace(car, ShownSession(), ownLastLap));
    if (tank < 1 || plan.nextStop < 1 || plan.nextStop >= lastLap)
        return plan;
    const DynArray<qint32> planned = PlannedStopLaps(car, lastLap);
    const bool isRunning = isActive(car) || isInPits(car);
    for (int lap = plan.nextStop; lap < lastLap; lap += tank) {
        const auto later = std::ranges::upper_bound(planned, lap);
        if (lap == plan.nextStop)
            plan.stopsRequired = int(planned.end() - later) + 1;
        if (later == planned.begin())
            plan.windows.push_back({1, lap});
        else if (isRunning)
            plan.windows.push_back({std::max(0, later[-1]), lap});
        if (planned.isEmpty())
            break;
    }
    return plan;
}

std::vector<StintBar> stintBars(const TCompetitorInfo &car, bool withFormer)
{
    std::vector<StintBar> bars;
    int first = 0;
    for (int index = 0, count = withFormer ? car.PitStopList.size() : 0; index < count; ++index) {
        const int lap = car.PitStopList[index].Lap;
        if (lap > car.Laps)
            continue;
        const PooledText before = lapOrNone(car, lap - 1).TireType;
        const QChar tire = tireLetter(before.isEmpty() ? lapOrNone(car, lap).TireType : before);
        bars.push_back({first, lap - first, lap < 1 ? QChar() : tire, driverBefore(car, lap), true,
                        lapOrNone(car, lap).FuelUsed == 0});
        first = lap;
    }
    if (hasNotBeenOut(car) || !IsLastStopKnown(car))
        return bars;
    // A stop on the lap under way ends the stint only with that lap.
    if (car.LastPitLap <= car.Laps || !withFormer)
        first = int(std::min<qint64>(car.LastPitLap, car.Laps));
    bars.push_back(
        {first, car.Laps - first, tireLetter(car.TireType), driverBefore(car, car.Laps + 1)});
    return bars;
}

QString pitColumnTitle(int column)
{
    static const QStringList first{{},         u"Nr"_qs,        u"Name"_qs,  u"Total"_qs,
                                   u"Fuel"_qs, u"Next(#Rq)"_qs, u"Stop N"_qs};
    if (column < first.size())
        return first[column];
    return column % 2 ? u"Pit Time"_qs : u"Stop -%1"_qs.arg((column - PitStop) / 2);
}

PitRow pitRow(const TCompetitorInfo &car, const FuelPlan &plan, const PitTableOptions &options)
{
    const TSessionInfo &session = ShownSession();
    const int digits = timeDigits(session, PitStopsDigits);
    const int count = car.PitStopList.size();
    PitRow row{QStringList(PitStop + 2 * std::max(1, count))};
    QStringList &texts = row.texts;
    texts[PitPlace] = QString::number(car.Position);
    texts[PitNumber] = car.Number;
    texts[PitName] = options.fullName || car.LastName.trimmed().isEmpty()
        ? (car.FirstName + u' ' + car.LastName).trimmed()
        : car.LastName;

    // After a late join the list lacks stops, or their times.
    const bool areAllKnown = AreStopsKnown(car) && car.PitStops <= count;
    bool areAllTimed = areAllKnown;
    qint64 total = 0;
    for (int index = 0, before = 0; index < count; ++index) {
        const TSectionTimes &stop = car.PitStopList[index];
        const bool hasTime = stop.SectionTime > 0;
        if (stop.Lap > car.Laps && !hasTime)
            continue;
        areAllTimed &= hasTime || &stop == stopUnderWay(car);
        total += hasTime && stop.ElapsedTime >= stop.SectionTime ? stop.SectionTime : 0;
        const int column = PitStop + 2 * (count - 1 - index);
        texts[column] = QString::number(stop.Lap);
        if (options.stintLength && (before > 0 || areAllKnown))
            texts[column] += u'(' + QString::number(stop.Lap - before) + u')';
        if (hasTime)
            texts[column + 1] = resultsTime(stop.SectionTime, session, digits);
        before = stop.Lap;
    }
    if (const double seconds = secondsStopping(car); seconds > 0) {
        row.isStopping = true;
        texts[PitStop] = QString::number(car.Laps);
        texts[PitTime] = FormatSeconds(seconds, true, 0);
    }
    if (isRace(session)) {
        texts[PitTotal] = total > 0 && areAllTimed ? timeText(total, digits) : QString();
        texts[PitFuel] = fuelText(car);
        row.isOutOfFuel = FuelLeft(car).value_or(0) < 0;
        texts[PitNext] = nextText(car, plan, options.stintLength);
    }
    return row;
}
