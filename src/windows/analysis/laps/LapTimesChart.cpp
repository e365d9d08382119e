#include "LapTimesChart.h"

#include "AnalysisTable.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Moments.h"
#include "Numbers.h"
#include "Rivals.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TimeText.h"

namespace {

double seconds(double time)
{
    return time / unitsPerSecond();
}

} // namespace

qint64 timeSlotLength()
{
    if (HasTime(SessionOptimalLap.LapTime))
        return SessionOptimalLap.LapTime;
    const TCompetitorInfo *leader = leaderOf(DisplayOrder());
    return leader && HasTime(leader->BestLapTime) ? leader->BestLapTime
                                                  : qint64(60 * unitsPerSecond());
}

int lapsOfShare(double share)
{
    constexpr int AllLaps = 9999;
    Ensure(Derived::ClassPositions);
    const TCompetitorInfo &us = TeamCarRecord();
    const TCompetitorInfo *leader = us.Number.isEmpty() ? nullptr : leaderFor(us, true);
    const int count =
        roundToInt32(leader ? share * leader->Laps : share * ShownSession().LeaderLaps - 1);
    return count < 0 ? AllLaps : count;
}

// Cars

void LapTimesChart::update(const CarFilter &filter, const LapTimesOptions &options)
{
    m_cars.clear();
    m_byAverage.clear();
    m_byBest.clear();
    m_lapRows = 0;
    m_options = options;
    m_options.asSpeed &= miles() > 0;
    const bool hasTowRows =
        TrackRecord.SectionCount > 5 && (TrackRecord.IsOval || options.highlightsTow);
    m_carRow = 1 + (!options.showsAverages ? RankRow : hasTowRows ? TowDeltaRow : BestRow);

    // Cars that are not shown would miss their corrections.
    std::map<QString, LapColumn> former = std::exchange(m_columns, {});
    if (!m_watch.look())
        former.clear();
    for (int place = 1; place < DisplayOrder().size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(DisplayOrder(), place);
        if (!car || !hasRunLaps(*car) || !filter.passes(*car))
            continue;
        m_columns.insert(former.extract(car->Number));
        addCar(*car, m_columns[car->Number]);
    }
    m_byAverage = ranked(&Car::average);
    m_byBest = ranked(&Car::best);
}

void LapTimesChart::addCar(const TCompetitorInfo &car, LapColumn &laps)
{
    LapRules rules = m_options.rules;
    if (!rules.excludesSlowLaps) // then the averages follow the user's limit
        rules.maxLapTime = SlowLapTime(car);
    laps.update(car, rules, m_watch);
    m_lapRows = std::max(m_lapRows, laps.rowCount());
    const bool isSection = m_options.rules.section >= 0;
    const qint64 bestLap = isSection ? 0 : timeOrNone(car.BestLapTime);
    const bool hasNonTow = !isSection && IsTowKnown(car);
    const LapColumn::TopLaps top = laps.topLaps(m_options.lapsToAverage, bestLap);
    const MeanTime &mean = m_options.lapsToAverage > 0 ? top.mean : laps.green();
    m_cars.push_back({.number = car.Number,
                      .laps = &laps,
                      .average = roundToInt(mean.value()),
                      .best = isSection ? top.best : bestLap,
                      .nonTow = hasNonTow ? timeOrNone(car.BestValidLapTime) : 0,
                      .bestLap = isSection ? 0 : FindBestLap(car),
                      .bestRunStart = car.BestRunStart});
}

std::vector<int> LapTimesChart::ranked(qint64 Car::*time) const
{
    std::vector<int> order;
    for (int index = 0; index < int(m_cars.size()); ++index) {
        if (m_cars[size_t(index)].*time > 0)
            order.push_back(index);
    }
    std::ranges::stable_sort(order, {}, [&](int index) { return m_cars[size_t(index)].*time; });
    return order;
}

/// In the summary the columns are ranks.
const LapTimesChart::Car *LapTimesChart::carAt(int column, int row) const
{
    auto index = size_t(column - 1);
    if (m_options.showsAverages && row < m_carRow) {
        const std::vector<int> &order = row <= AverageRow ? m_byAverage : m_byBest;
        index = index < order.size() ? size_t(order[index]) : m_cars.size();
    }
    return index < m_cars.size() ? &m_cars[index] : nullptr;
}

LapTimesChart::Subject LapTimesChart::subject(int column, int row) const
{
    const Car *car = carAt(column, row);
    if (!car)
        return {};
    const bool isOfBestLap = row < m_carRow && (row == BestCarRow || row == BestRow);
    return {car->number,
            isOfBestLap ? car->bestLap : std::max(0, car->laps->cell(row - firstDataRow()).lap)};
}

std::array<int, 2> LapTimesChart::rowsWithLongestLaps(int column) const
{
    const Car *car = carAt(column, m_carRow);
    if (!car)
        return {firstDataRow(), rowCount() - 1};
    const auto [one, other] = car->laps->extremeRows();
    return {firstDataRow() + one, firstDataRow() + other};
}

// Texts

QString LapTimesChart::text(int column, int row) const
{
    if (column == 0)
        return rowTitle(row);
    if (row == RankRow)
        return QString::number(column);
    const Car *car = carAt(column, row);
    if (!car)
        return {};
    if (row < m_carRow)
        return summaryText(*car, row, column == 1);
    if (row == m_carRow)
        return car->number;
    if (row < firstDataRow())
        return averageText(
            (row == m_carRow + 1 ? car->laps->green() : car->laps->yellow()).value());
    return lapText(car->laps->cell(row - firstDataRow()));
}

QString LapTimesChart::rowTitle(int row) const
{
    static constexpr QStringView summary[] = {u"RANK",     u"Car #",   u"AVERAGE",  u"CAR #",
                                              u"FASTTIME", u"NON-TOW", u"TOW DELTA"};
    const LapRules &rules = m_options.rules;
    const bool isByTime = rules.layout == LapRules::Layout::ByTimeSlot;
    if (row < m_carRow)
        return summary[row].toString();
    if (row == m_carRow)
        return isByTime ? u"Time/Car"_qs : u"Lap/Car"_qs;
    if (row < firstDataRow())
        return row == m_carRow + 1 ? u"G Avg"_qs : u"Y Avg"_qs;
    const int number = row - firstDataRow() + 1;
    if (!isByTime)
        return QString::number(number);
    const qint64 end = number * rules.slotLength;
    const qint64 time = roundToInt(seconds(double(m_options.byTimeOfDay ? timeOfDayAt(end) : end)));
    return FormatSeconds(double(m_options.byTimeOfDay ? time % (24 * 3600) : time), false, 0);
}

QString LapTimesChart::summaryText(const Car &car, int row, bool isFirst) const
{
    const bool isOfTopLaps = m_options.lapsToAverage > 0;
    const auto average = double(car.average);
    switch (row) {
    case AverageCarRow:
        if (isOfTopLaps && !isFirst) {
            const auto first = double(m_cars[size_t(m_byAverage.front())].average);
            return u"%1 (%2)"_qs.arg(car.number,
                                     fixedText((average - first) / average * 100, 7, 2));
        }
        return car.number;
    case AverageRow:
        return isOfTopLaps && m_options.inHundredths && !m_options.asSpeed ? timeText(average, 2)
                                                                           : averageText(average);
    case BestCarRow:
        return car.number;
    case BestRow:
        return averageText(double(car.best));
    default:
        return towText(car, row);
    }
}

QString LapTimesChart::towText(const Car &car, int row) const
{
    if (car.nonTow == 0)
        return {};
    const auto best = double(car.best), nonTow = double(car.nonTow);
    if (m_options.asSpeed)
        return speedText(row == NonTowRow ? speed(nonTow) : speed(best) - speed(nonTow), 3);
    const double time = row == NonTowRow ? nonTow : best - nonTow;
    return timeText(time, m_options.inHundredths ? ReportsDigits : ShownSession().Decimals);
}

QString LapTimesChart::lapText(const LapColumn::Cell &cell) const
{
    if (cell.time <= 0)
        return {};
    if (m_options.asSpeed)
        return speedText(speed(cell.time), 3);
    const int digits = ShownSession().Decimals;
    const bool isCut = m_options.inHundredths && !cell.isStintAverage;
    return timeText(cell.time, digits).chopped(isCut ? std::max(0, digits - 2) : 0);
}

QString LapTimesChart::averageText(double time) const
{
    if (time <= 0)
        return {};
    if (m_options.asSpeed)
        return speedText(speed(time), 3);
    const int digits = ShownSession().Decimals;
    return timeText(time, digits).chopped(m_options.inHundredths && digits > 2 ? 1 : 0);
}

QString LapTimesChart::timeText(double time, int digits) const
{
    return ShowMinutes ? FormatSeconds(seconds(time), true, digits)
                       : fixedText(seconds(time), 8, digits);
}

double LapTimesChart::miles() const
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    const int section = m_options.rules.section;
    return sections.has(section) ? sections[section].Length : ShownSession().TrackLength;
}

double LapTimesChart::speed(double time) const
{
    return inShownUnits(miles(), ShownSession()) * 3600 / seconds(time);
}

// Markers

const LapColumn::Lap *LapTimesChart::timedLap(int column, int row) const
{
    const Car *car = carAt(column, row);
    const int number = car ? car->laps->cell(row - firstDataRow()).lap : -1;
    return number >= 0 && HasTime(car->laps->lap(number).time) ? &car->laps->lap(number) : nullptr;
}

bool LapTimesChart::isLapStruck(int column, int row) const
{
    const LapColumn::Lap *lap = timedLap(column, row);
    return lap && lap->isStruck;
}

QString LapTimesChart::markers(int column, int row) const
{
    const LapColumn::Lap *lap = timedLap(column, row);
    if (!lap)
        return {};
    const int start = carAt(column, row)->bestRunStart, number = subject(column, row).lap;
    const bool isInBestRun =
        start > 0 && number >= start && number - start < ShownSession().QualifyingLaps;
    const std::pair<bool, char16_t> all[] = {
        {lap->status == u'P', u'P'},
        {lap->flag == u'R', u'R'},
        {lap->flag == u'Y', u'Y'},
        {isInBestRun && (TrackRecord.IsOval || m_options.highlightsTow), u'A'},
        {lap->isTowed && m_options.highlightsTow, u'T'},
    };
    QString letters;
    for (const auto &[holds, letter] : all) {
        if (holds)
            letters += letter;
    }
    return letters;
}
