#include "CarFigures.h"
#include "Fuel.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Model.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Pictures.h"
#include "RedFlags.h"
#include "ResultsWriters.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Vocabulary.h"

#include <QHash>

#include <numeric>

namespace {

// Entry

ResultsCell pictureOrText(const QString &text)
{
    const QString name = text.trimmed();
    ResultsCell cell(name);
    cell.picture = name.isEmpty() ? nullptr : pictureOf(name);
    return cell;
}

ResultsCell engine(const TCompetitorInfo &car, const ResultsContext &)
{
    return pictureOrText(car.Engine);
}

ResultsCell make(const TCompetitorInfo &car, const ResultsContext &)
{
    return pictureOrText(car.Make);
}

ResultsCell team(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.TeamName.trimmed();
}

ResultsCell sponsor(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.Sponsor.trimmed();
}

/// A series that names its drivers otherwise has both: "A7/12".
ResultsCell driverId(const TCompetitorInfo &car, const ResultsContext &)
{
    QStringList ids;
    if (car.DriverIDs.has(1) && !car.DriverIDs[1].isEmpty())
        ids += car.DriverIDs[1];
    if (car.DriverID > 0) // else the feed has told none
        ids += QString::number(car.DriverID);
    ids.removeDuplicates();
    return ids.join(u'/');
}

ResultsCell license(const TCompetitorInfo &car, const ResultsContext &)
{
    return GetTeamDriverInfo(car.Driver, car);
}

/// An arrow for a car that gained or lost.
ResultsCell marker(const TCompetitorInfo &car, const ResultsContext &)
{
    switch (car.Marker) {
    case -1: // the feed has none
    case 0:
        return {};
    case 4:
        return {u"\u2B9D"_qs, Mark::Gained};
    case 5:
        return {u"\u2B9F"_qs, Mark::Lost};
    default:
        return QString::number(car.Marker);
    }
}

// Places and laps to go

ResultsCell improvement(const TCompetitorInfo &car, const ResultsContext &)
{
    const std::optional<qint64> places = placesGained(car);
    if (!places)
        return {};
    ResultsCell cell(QString::number(*places));
    cell.figure = double(*places);
    return cell;
}

/// The car that has gained most stands out, and the three behind it.
void colorImprovement(ColoredCell &cell)
{
    const DynArray<qint32> &gained = PositionsGainedList;
    if (cell.figure <= 0 || gained.isEmpty())
        return;
    if (cell.figure >= gained[gained.size() - 1])
        cell.color(Lime);
    else if (gained.size() >= 4 && cell.figure >= gained[gained.size() - 4])
        cell.color(Yellow);
}

ResultsCell lapsLeft(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::optional<qint32> laps = lapsToGo(car, context.session);
    return laps ? QString::number(*laps) : QString();
}

ResultsCell maximumLaps(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::optional<qint32> toGo = lapsToGo(car, context.session);
    if (!toGo)
        return {};
    const int laps = car.Laps + *toGo;
    const int distance = isRace(context.session) ? context.session.RaceLaps : 0;
    return QString::number(distance > 0 ? std::min(laps, distance) : laps);
}

/// Laps until this car and the team car meet; below 0 when this one is the faster.
ResultsCell lapsToPass(const TCompetitorInfo &car, const ResultsContext &)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    if (!cars.has(TeamCarIndex))
        return u"-"_qs;
    const TCompetitorInfo &us = cars[TeamCarIndex];
    const qint64 perLap = car.RollingAverageTime - us.RollingAverageTime;
    if (perLap == 0 || car.RollingAverageTime <= 0 || us.RollingAverageTime <= 0)
        return u"-"_qs;
    const RedFlags reds;
    const qint64 ours = endOfLatestLap(us);
    const qint64 behindUs = reds.leftOut(endOfLatestLap(car)) - reds.leftOut(ours);
    qint64 gap = perLap < 0 ? behindUs : -behindUs;
    if (gap < 0 || (gap == 0 && perLap < 0))
        gap += reds.leftOut(ours) - reds.leftOut(ours - us.LastLapTime);
    // Who has not come round for some laps isn't driving any more.
    const bool areDriving =
        gap > 0 && gap < 4 * std::max(car.RollingAverageTime, us.RollingAverageTime);
    return areDriving ? fixedText(double(gap) / double(perLap), 6, 3) : u"-"_qs;
}

// Fastest laps

ResultsCell rollingAverage(const TCompetitorInfo &car, const ResultsContext &context)
{
    return car.RollingAverageTime > 0 ? lapText(car.RollingAverageTime, context) : QString();
}

/// The fastest laps in order, at most so many. One below the best lap doesn't count: it was towed,
/// its time was taken back, or it was a short way out of the pits.
std::vector<qint64> fastestLaps(const TCompetitorInfo &car, int count)
{
    std::vector<qint64> times;
    for (int number = 0; number < car.LapList.size(); ++number)
        if (const TLapTimes &lap = lapOrNone(car, number); mayBeBest(lap, car))
            times.push_back(lap.LapTime);
    const auto end = times.begin() + std::clamp(count, 0, int(times.size()));
    std::partial_sort(times.begin(), end, times.end());
    times.erase(end, times.end());
    return times;
}

/// A car that has too few laps shows 0.
ResultsCell nthFastestLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::vector<qint64> times = fastestLaps(car, context.number);
    const bool isThere = context.number > 0 && int(times.size()) == context.number;
    return lapText(isThere ? times.back() : 0, context);
}

template <int place>
ResultsCell fastestLapAt(const TCompetitorInfo &car, const ResultsContext &context)
{
    return nthFastestLap(car, {context.session, context.options, -1, place});
}

ResultsCell averageOfFastest(const TCompetitorInfo &car, const ResultsContext &context)
{
    const std::vector<qint64> times = fastestLaps(car, context.number);
    if (times.empty() || int(times.size()) < context.number)
        return {};
    const qint64 sum = std::accumulate(times.begin(), times.end(), qint64(0));
    return lapText(roundToInt(double(sum) / double(times.size())), context);
}

/// The fastest lap that qualifies, null for none.
template <class Condition>
const TLapTimes *fastestLap(const TCompetitorInfo &car, Condition qualifies)
{
    const TLapTimes *fastest = nullptr;
    for (int number = 1; number < car.LapList.size(); ++number) {
        const TLapTimes &lap = lapOrNone(car, number);
        if (mayBeBest(lap, car) && (!fastest || lap.LapTime < fastest->LapTime) && qualifies(lap))
            fastest = &lap;
    }
    return fastest;
}

ResultsCell fastestWithoutAlternates(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TLapTimes *lap =
        fastestLap(car, [](const TLapTimes &lap) { return !lap.TireType.text().contains(u'A'); });
    return lap ? resultsTime(lap->LapTime, context.session) : QString();
}

ResultsCell fastestWithOvertake(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TLapTimes *lap = fastestLap(car, [](const TLapTimes &lap) { return lap.OTUsed > 0; });
    return lap ? u"%1(%2)"_qs.arg(resultsTime(lap->LapTime, context.session)).arg(lap->OTUsed)
               : QString();
}

ResultsCell fastestWithoutOvertake(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TLapTimes *lap = fastestLap(car, [](const TLapTimes &lap) { return lap.OTUsed == 0; });
    return lap ? resultsTime(lap->LapTime, context.session) : QString();
}

/// The driver at the wheel; null when the car has no list of drivers, and its own bests count.
const TTeamDriver *currentDriver(const TCompetitorInfo &car)
{
    if (car.TeamDrivers.isEmpty() || car.Driver.isEmpty())
        return nullptr;
    static const TTeamDriver unknown;
    const auto found = std::ranges::find(car.TeamDrivers, car.Driver, &TTeamDriver::Name);
    return found == car.TeamDrivers.end() ? &unknown : found;
}

ResultsCell fastestLapOfDriver(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TTeamDriver *driver = currentDriver(car);
    const qint64 time = driver ? driver->BestLapTime : car.BestLapTime;
    return timeOrNothing(time, context.session);
}

ResultsCell fastestLapNumberOfDriver(const TCompetitorInfo &car, const ResultsContext &)
{
    const TTeamDriver *driver = currentDriver(car);
    const qint32 lap = driver ? driver->BestLapNumber : car.BestLapNumber;
    return lap > 0 ? QString::number(lap) : QString();
}

// Tyres

/// Laps on primary, alternate and wet tyres: "7/0/0".
ResultsCell tireLaps(const TCompetitorInfo &car, const ResultsContext &)
{
    const auto isTold = [](const TStint &stint) { return !stint.TireType.isEmpty(); };
    if (car.TireType.isEmpty() && std::ranges::none_of(car.StintList, isTold))
        return {};
    int primary = 0, alternate = 0, wet = 0;
    for (const TStint &stint : car.StintList) {
        const int first = std::max(1, stint.StartLap);
        const bool isOver = stint.EndLap >= first && stint.EndLap < car.CurrentLap;
        const int laps = (isOver ? stint.EndLap + 1 : car.CurrentLap) - first;
        const QString &tires = isOver ? stint.TireType : car.TireType;
        (tires.contains(u'A')       ? alternate
             : tires.contains(u'W') ? wet
                                    : primary) += std::max(0, laps);
    }
    return u"%1/%2/%3"_qs.arg(primary).arg(alternate).arg(wet);
}

// Fuel

/// The last completed lap, or the one before; an empty lap when it isn't there.
const TLapTimes &completedLap(const TCompetitorInfo &car, int before = 0)
{
    static const TLapTimes none;
    return car.LapList.has(car.Laps - before) ? car.LapList[car.Laps - before] : none;
}

/// Litres per 100 km, or miles per gallon; empty without fuel or distance.
QString economy(double gallons, double laps, const TSessionInfo &session)
{
    const double miles = TrackRecord.TrackLength * laps;
    if (gallons <= 0 || miles <= 0)
        return {};
    const double value = session.MetricUnits
        ? gallons * LitresPerGallon * 100 / inShownUnits(miles, session)
        : miles / gallons;
    return fixedText(value, 6, 3);
}

QString fuel(double gallons, const TSessionInfo &session)
{
    return fixedText(session.MetricUnits ? gallons * LitresPerGallon : gallons, 6, 2);
}

double gallonsOfLap(const TCompetitorInfo &car)
{
    return (completedLap(car).TotalFuelUsed - completedLap(car, 1).TotalFuelUsed) / LitresPerGallon;
}

/// What the fuel on board has to last for. A race over a time has no laps to go but projected ones.
ResultsCell economyToFinish(const TCompetitorInfo &car, const ResultsContext &context)
{
    const int told = context.session.LapsToGo;
    const int laps = told > 0 && told < NoLapsToGo ? told : car.ProjectedLapsToGo;
    return economy(car.FuelCapacity - completedLap(car).FuelUsed, laps, context.session);
}

ResultsCell economyOfLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    return economy(gallonsOfLap(car), 1, context.session);
}

ResultsCell economySinceStop(const TCompetitorInfo &car, const ResultsContext &context)
{
    return economy(completedLap(car).FuelUsed, double(car.Laps - car.LastPitLap), context.session);
}

ResultsCell totalFuel(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double litres = completedLap(car).TotalFuelUsed; // not every feed measures it
    return litres > 0 ? fuel(litres / LitresPerGallon, context.session) : QString();
}

ResultsCell fuelSinceStop(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double used = completedLap(car).FuelUsed;
    ResultsCell cell(fuel(used, context.session));
    cell.figure = used / (car.FuelCapacity > 0 ? car.FuelCapacity : TankCapacity);
    return cell;
}

/// By the part of the tank that is empty.
void colorFuelUsed(ColoredCell &cell)
{
    if (!isUsedFuelKnown(cell.car))
        return;
    if (cell.figure > 0.975)
        cell.color(Red, White);
    else if (cell.figure > 0.95)
        cell.color(Orange, Black);
    else
        cell.color(cell.figure > 0.9 ? Yellow : White, Black);
}

ResultsCell lastLapsFuel(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double gallons = gallonsOfLap(car);
    return gallons > 0 ? fuel(gallons, context.session) : QString();
}

} // namespace

std::span<const ResultsField> entryFields()
{
    static constexpr ResultsField fields[] = {
        {u"Team", team, {.alignment = Qt::AlignLeft, .offered = 51}},
        {u"Sponsor", sponsor, {.offered = 53}},
        {u"Engine", engine, {.offered = 52}},
        {u"Make", make, {.alignment = Qt::AlignLeft, .offered = 54}},
        {u"DriverID", driverId},
        {u"License", license},
        {u"MKR", marker, {.alignment = Qt::AlignHCenter}},
        {u"Imp", improvement, {.color = colorImprovement, .offered = 60}},
        {u"Passes", numberIfAny<&TCompetitorInfo::Passes>},
        {u"L2G", lapsLeft, {.offered = 20}},
        {u"MaxL", maximumLaps, {.offered = 19}},
        {u"L2Pass", lapsToPass},
        {u"RollAvg", rollingAverage, {.offered = 36}},
        {u"2ndFTime", OfAllLaps<fastestLapAt<2>>, {.offered = 58}},
        {u"3rdFTime", OfAllLaps<fastestLapAt<3>>, {.offered = 59}},
        {u"<n>FTime", OfAllLaps<nthFastestLap>},
        {u"TOP_<n>", OfAllLaps<averageOfFastest>},
        {u"FTwoA", OfAllLaps<fastestWithoutAlternates>},
        {u"FTwOT", OfAllLaps<fastestWithOvertake>},
        {u"FTwoOT", OfAllLaps<fastestWithoutOvertake>},
        {u"DriverFLTime", OfAllLaps<fastestLapOfDriver>, {.offered = 50}},
        {u"DriverFL", OfAllLaps<fastestLapNumberOfDriver>, {.offered = 49}},
        {u"TireLaps", OfStops<tireLaps>},
        {u"TMPG", whereKnown<isUsedFuelKnown, economyToFinish>},
        {u"LMPG", economyOfLap},
        {u"MPG", whereKnown<isUsedFuelKnown, economySinceStop>},
        {u"TotalFuel", totalFuel},
        {u"FuelUsed", whereKnown<isUsedFuelKnown, fuelSinceStop>, {colorFuelUsed, Qt::AlignLeft}},
        {u"LFuelUsed", lastLapsFuel},
    };
    return fields;
}
