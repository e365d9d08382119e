// Times and speeds of laps and of one section, lap by lap.

#include "ChartBuilders.h"
#include "Flags.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "PitStops.h"
#include "Registry.h"
#include "SectionTimes.h"
#include "Stints.h"

#include <map>
#include <ranges>

namespace {

using Car = TCompetitorInfo;
using LapNumbers = std::vector<int>;

/// Gives each car a series, or with "By Driver" each of its drivers, and has it filled from the
/// laps with a time that are theirs.
template <class Fill>
void forEachSeries(ChartRefreshContext &context, Fill fill)
{
    const bool byDriver = context.options.byDriver;
    for (const Car *car : context.cars) {
        const std::span<const TLapTimes> laps = lapsOf(*car);
        std::map<QString, LapNumbers> drivers;
        LapNumbers all;
        for (int number = 1; number < int(laps.size()); ++number) {
            const TLapTimes &lap = laps[size_t(number)];
            if (lap.LapTime > 0)
                (byDriver ? drivers[lap.Driver] : all).push_back(number);
        }
        if (!byDriver)
            fill(context.SetupCarLineSeries(*car), *car, all);
        drivers.erase(QString());
        for (auto &[driver, numbers] : drivers)
            fill(context.addDriverSeries(*car, driver), *car, numbers);
    }
}

/// The fastest first, counted from 0.
void rank(ChartSeries &series, const ChartRefreshContext &context)
{
    const bool isSpeed = context.options.asSpeed && context.session.TrackLength > 0;
    std::ranges::sort(series.points, [isSpeed](const ChartPoint &a, const ChartPoint &b) {
        return isSpeed ? a.y > b.y : a.y < b.y;
    });
    for (int place = 0; ChartPoint & point : series.points)
        point.x = place++;
}

void useRankAxis(ChartRefreshContext &context, const QString &title)
{
    context.chart.title += u" (Sorted)"_qs;
    context.chart.bottom = {title, ChartAxis::WholeNumber};
    if (context.options.maxLaps && context.options.MaxLapsToGraph > 0)
        context.chart.bottom.limits = {0, context.options.MaxLapsToGraph};
}

void titleLapTimes(ChartRefreshContext &context, const QString &prefix = {})
{
    const QString speed = prefix + u"Lap Speed"_qs + context.speedUnit();
    context.chart.title = context.options.asSpeed ? speed : prefix + u"Lap Times (s)"_qs;
    context.chart.left.title = context.options.asSpeed ? speed : prefix + u"Lap Time (s)"_qs;
}

/// With a stop, or under a flag that slows everybody down.
bool isInterrupted(const ChartRefreshContext &context, const TLapTimes &lap)
{
    return isPitLap(lap) || isFlag(lap.TrackStatus.text(), u"YR")
        || context.lapTimeWithoutReds(lap) < lap.LapTime;
}

/// The field accelerates, and bunches up in the first corners.
bool isSlowedByStart(const Car &car, int number)
{
    const TLapTimes *second = number == 1 ? lapOf(car, 2) : nullptr;
    return second && HasTime(second->LapTime) && second->LapTime < car.LapList[1].LapTime;
}

/// One lap behind the safety car would press all others into the lowest part of the chart. So would
/// the start, and the way out of the pits before a practice.
bool isUnusual(const ChartRefreshContext &context, const Car &car, int number)
{
    const bool isWayOut = !context.isRace() && isOutLap(car.LapList, number);
    return !context.options.includeOutOfRange
        && (isInterrupted(context, car.LapList[number])
            || isInterrupted(context, car.LapList[number - 1]) || isWayOut || standsOut(car, number)
            || isSlowedByStart(car, number));
}

/// Laps in the order of their values have no such gaps.
void beginLap(const ChartRefreshContext &context, ChartSeries &series, const Car &car, int number)
{
    series.isInterrupted |= !context.options.sorted && followsUnseenLap(lapsOf(car), number);
}

void addOfLap(const ChartRefreshContext &context, ChartSeries &series, const Car &car, int number,
              double x, double value)
{
    series.add(
        {x, value, context.pointColor(car.LapList[number]), isUnusual(context, car, number)});
}

void addLapTime(const ChartRefreshContext &context, ChartSeries &series, const Car &car, int number,
                double x)
{
    beginLap(context, series, car, number);
    const TLapTimes &lap = car.LapList[number];
    const double value = context.timeOrSpeed(double(lap.LapTime), context.session.TrackLength);
    if (!context.isLeftOutAsTow(lap.GapOnTrack) && context.isInRange(value))
        addOfLap(context, series, car, number, x, value);
}

/// What the menu shows is the alias, where there is one.
int chosenSection(const GraphOptions &options)
{
    const int index = GetSectionIndexByAlias(options.section);
    return index >= 0 ? index : GetSectionIndex(options.section);
}

/// Not every feed tells the lap as one of its sections.
qint64 timeIn(const TLapTimes &lap, int index)
{
    const TSectionTimes *section = sectionOf(lap, index);
    const bool isLap = index >= 0 && TrackRecord.Sections[index].Name == u"LAP";
    return section ? section->SectionTime : isLap ? lap.LapTime : 0;
}

/// To the car ahead, where the section begins; 0 = not known.
qint64 gapAtEntry(const TLapTimes &lap, int index)
{
    const int line = FindOrAddTimeLine(TrackRecord.Sections[index].StartLine, false);
    const TCrossingInfo *entry = crossingOf(lap, line);
    return entry ? entry->GapOnTrack : 0;
}

/// On this lap. Where the feed tells of no pit lane, the lap's time does: also under caution, when
/// it is longer than behind a safety car. On a fast oval it may be without a stop, but most cars
/// stop then.
bool hasStopped(const ChartRefreshContext &context, const Car &car, int number)
{
    const TLapTimes &lap = car.LapList[number];
    if (isPitLap(lap) || tellsPitLane(car))
        return isPitLap(lap);
    return standsOut(car, number)
        || (HasTime(car.BestLapTime) && context.lapTimeWithoutReds(lap) > 3 * car.BestLapTime);
}

/// Those until then at speed; by car only since its last stop.
void addAverages(const ChartRefreshContext &context, ChartSeries &series, const Car &car,
                 LapNumbers numbers)
{
    const GraphOptions &options = context.options;
    const TLapTimesArray &laps = car.LapList;
    if (options.sorted)
        std::ranges::sort(numbers, {}, [&](int number) { return laps.begin()[number].LapTime; });
    const bool byStint = !options.sorted && !options.byDriver;
    qint64 sum = 0;
    int count = 0;
    for (const int number : numbers) {
        beginLap(context, series, car, number);
        // Nobody knows in which stint an earlier lap was when there are unseen ones between.
        if (byStint && (hasStopped(context, car, number) || followsUnseenLap(lapsOf(car), number)))
            sum = count = 0;
        const TLapTimes &lap = laps[number];
        if (!wasAtSpeed(car, number) || context.isLeftOutAsTow(lap.GapOnTrack))
            continue;
        sum += lap.LapTime;
        const double value =
            context.timeOrSpeed(double(sum) / ++count, context.session.TrackLength);
        if (!context.isInRange(value))
            continue;
        if (options.byDriver)
            series.add({context.x(count, lap), value, context.pointColor(lap)});
        else
            series.add({double(options.sorted ? count : number), value});
    }
    if (options.sorted && options.byDriver)
        rank(series, context);
}

} // namespace

void BuildLapTimeChart(ChartRefreshContext &context)
{
    const GraphOptions &options = context.options;
    titleLapTimes(context);
    context.useLapOrTimeAxis();
    context.limitToTimeRange();
    if (options.sorted)
        useRankAxis(context, u"Lap"_qs);
    forEachSeries(context, [&](ChartSeries &series, const Car &car, std::span<const int> numbers) {
        if (options.maxLaps && options.MaxLapsToGraph > 0)
            numbers = numbers.last(std::min(numbers.size(), size_t(options.MaxLapsToGraph)));
        for (const int number : numbers)
            addLapTime(context, series, car, number, context.x(number, car.LapList[number]));
        if (options.sorted)
            rank(series, context);
    });
}

void BuildLapTimeVsLspChart(ChartRefreshContext &context)
{
    titleLapTimes(context);
    context.chart.title += u" (vs LSP)"_qs;
    context.chart.bottom = {u"Laps Since Pit"_qs, ChartAxis::WholeNumber};
    for (const Car *car : context.cars) {
        ChartSeries &series = context.SetupCarPointSeries(*car);
        const std::span<const TLapTimes> laps = lapsOf(*car);
        const auto timeWithStop = [&](int number) {
            const bool isUntold = number < int(laps.size()) && !isPitLap(laps[size_t(number)])
                && hasStopped(context, *car, number);
            return isUntold ? laps[size_t(number)].LapTime : 0;
        };
        std::optional<int> pitLap = 0;
        for (int number = 1; number < int(laps.size()); ++number) {
            const TLapTimes &lap = laps[size_t(number)];
            if (followsUnseenLap(laps, number))
                pitLap = lastStopBefore(*car, number);
            // The way in may stand out, too. The lap with the stop itself is the slower one.
            if (const qint64 time = timeWithStop(number);
                time > timeWithStop(number - 1) && time >= timeWithStop(number + 1))
                pitLap = number - 1;
            if (lap.LapTime > 0 && pitLap)
                addLapTime(context, series, *car, number, number - *pitLap);
            if (isPitLap(lap))
                pitLap = number;
        }
    }
}

void BuildAverageLapTimeChart(ChartRefreshContext &context)
{
    const GraphOptions &options = context.options;
    titleLapTimes(context, u"Average "_qs);
    if (options.sorted) {
        useRankAxis(context, u"Laps Averaged"_qs);
    } else if (options.byDriver) {
        context.useLapOrTimeAxis();
    } else {
        context.chart.bottom = {u"Lap"_qs, ChartAxis::WholeNumber};
        int lastLap = 0;
        for (const Car *car : context.cars)
            lastLap = std::max(lastLap, int(lapsOf(*car).size()) - 1);
        context.limitToLastLaps(lastLap);
    }
    forEachSeries(context, [&](ChartSeries &series, const Car &car, const LapNumbers &numbers) {
        addAverages(context, series, car, numbers);
    });
}

void BuildSectionChart(ChartRefreshContext &context)
{
    const GraphOptions &options = context.options;
    Chart &chart = context.chart;
    if (options.section.isEmpty()) {
        chart.title = u"Section Analysis - please select section"_qs;
        chart.subtitle = u"Right-click > Select Section"_qs;
        return;
    }
    chart.title = options.section
        + (options.asSpeed ? u" Section Speed"_qs + context.speedUnit() : u" Section Times (s)"_qs);
    chart.left.title = options.asSpeed ? u"Section Average Speed"_qs + context.speedUnit()
                                       : u"Section Time (s)"_qs;
    context.useLapOrTimeAxis();
    if (context.hasTimeAxis())
        chart.bottom.title = options.xAxis == XAxis::TimeOfDay ? u"TOD"_qs : u"ElapsedTime"_qs;
    if (options.sorted)
        useRankAxis(context, u"Lap"_qs);

    const int index = chosenSection(options);
    const double miles = index >= 0 ? TrackRecord.Sections[index].Length : 0;
    forEachSeries(context, [&](ChartSeries &series, const Car &car, const LapNumbers &numbers) {
        for (const int number : numbers) {
            beginLap(context, series, car, number);
            const TLapTimes &lap = car.LapList[number];
            const qint64 time = timeIn(lap, index);
            const TSectionTimes *section = options.byDriver ? sectionOf(lap, index) : nullptr;
            if (time <= 0 || context.isLeftOutAsTow(section ? section->GapOnTrack : lap.GapOnTrack))
                continue;
            const double value = context.timeOrSpeed(double(time), miles);
            if (!options.byDriver || context.isInRange(value))
                addOfLap(context, series, car, number, context.x(number, lap), value);
        }
        if (options.sorted)
            rank(series, context);
    });
}

void BuildTowChart(ChartRefreshContext &context)
{
    constexpr double LongestTow = 10; ///< seconds; cars that run alone would stretch the axis
    const GraphOptions &options = context.options;
    Chart &chart = context.chart;
    const int index = chosenSection(options);
    const bool ofSection = index >= 0;
    chart.left.title = options.asSpeed ? u"Speed"_qs : u"Time"_qs;
    chart.title = (ofSection ? u"Tow Analysis -  Section %1 vs. Gap"_qs
                             : u"Tow Analysis -  Lap %1 vs. Minimum Gap"_qs)
                      .arg(chart.left.title);
    chart.subtitle = ofSection ? u'(' + options.section + u')' : QString();
    chart.bottom.title =
        ofSection ? u"Tow (Gap at section entry)"_qs : u"Tow (minimum Gap during lap)"_qs;
    chart.bottom.label = [](double gap) { return fixedText(gap, 3, 2); };

    const double miles =
        ofSection ? TrackRecord.Sections[index].Length : context.session.TrackLength;
    bool hasTow = false;
    for (const Car *car : context.cars) {
        ChartSeries &series = context.SetupCarPointSeries(*car);
        for (int number = 1; number < int(lapsOf(*car).size()); ++number) {
            const TLapTimes &lap = car->LapList[number];
            if (lap.LapTime <= 0 || isPitLap(lap) || strikeOf(lap) != Strike::None
                || !isFlag(lap.TrackStatus, u"G"))
                continue;
            const qint64 time = ofSection ? timeIn(lap, index) : lap.LapTime;
            const qint64 gap = ofSection ? gapAtEntry(lap, index) : lap.MinimumGap;
            if (time <= 0 || gap <= 0 || (ofSection && miles <= 0))
                continue;
            series.points.push_back({.x = context.seconds(gap),
                                     .y = context.timeOrSpeed(double(time), miles),
                                     .isUnusual = isUnusual(context, *car, number)});
            hasTow |= series.points.back().x <= LongestTow;
        }
    }
    if (hasTow && !options.includeOutOfRange && chart.look.bottom.isAutomatic())
        chart.bottom.limits = {0, LongestTow};
}
