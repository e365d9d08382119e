#include "LapColumn.h"

#include "Flags.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "StruckLaps.h"

LapColumn::Lap LapColumn::read(const TCompetitorInfo &car, int number) const
{
    const TLapTimesArray &laps = car.LapList;
    const TLapTimes &lap = laps[number];
    const qint32 gap = lap.MinGapOnStraights != 0 ? lap.MinGapOnStraights : lap.MinimumGap;
    const bool isClose = m_rules.towThreshold > lap.MinGapOnStraights;
    Lap result{.time = lap.LapTime,
               .elapsed = lap.ElapsedTime,
               .flag = flagLetter(lap.TrackStatus.text()),
               .status = lap.LapStatus.isEmpty() ? QChar() : lap.LapStatus.text().front(),
               .isAtSpeed = wasAtSpeed(car, number),
               .isStruck = IsStruck(lap),
               .isFiltered = m_rules.towFilter && isClose,
               .isTowed = gap > 0 && gap < m_rules.towThreshold};
    if (m_rules.section < 0)
        return result;
    const TSectionTimes *section =
        lap.SectionTimes.has(m_rules.section) ? &lap.SectionTimes[m_rules.section] : nullptr;
    result.time = section && section->SectionTime > 0 ? section->SectionTime : NoLapTime();
    result.flag = section ? flagLetter(section->TrackStatus.text()) : u'U';
    result.isAtSpeed &= result.flag != u'Y' && result.flag != u'R';
    return result;
}

void LapColumn::update(const TCompetitorInfo &car, const LapRules &rules, const LapWatch &watch)
{
    const int count = std::clamp(car.Laps + 1, 0, car.LapList.size());
    const auto differs = [&](int lap) { return m_laps[size_t(lap)] != read(car, lap); };
    if (rules != m_rules || int(m_laps.size()) > count || watch.anyLap(int(m_laps.size()), differs))
        *this = {};
    m_rules = rules;
    if (int(m_laps.size()) == count)
        return;

    const auto timeOf = [this](int number) { return lap(number).time; };
    const auto known = std::ssize(m_laps);
    for (int number = int(known); number < count; ++number) {
        m_laps.push_back(read(car, number));
        m_byTime.push_back(number);
    }
    std::ranges::stable_sort(m_byTime.begin() + known, m_byTime.end(), {}, timeOf);
    std::ranges::inplace_merge(m_byTime, m_byTime.begin() + known, {}, timeOf);

    countFlags();
    m_cells.clear();
    if (rules.layout == LapRules::Layout::ByLapTime)
        placeInOrderOfTimes();
    else
        placeInOrderOfLaps();
    const auto slowest = std::ranges::max_element(m_cells, {}, &Cell::time);
    const auto fastest = std::ranges::min_element(
        m_cells, {}, [](const Cell &cell) { return std::pair(cell.time == 0, cell.time); });
    m_extremeRows = {int(slowest - m_cells.begin()), int(fastest - m_cells.begin())};
    m_topAskedFor = {-1, 0};
}

/// A lap counts as one of a caution only when the lap before it ended there, too. Stops say nothing
/// of the pace behind the safety car either.
void LapColumn::countFlags()
{
    m_green = m_yellow = {};
    const qint64 slow = m_rules.maxLapTime;
    // Behind the safety car no lap is fast. What the user doesn't want to see counts nowhere.
    const qint64 slowUnderCaution = m_rules.excludesSlowLaps ? slow : 2 * slow;
    QChar formerFlag, formerStatus;
    for (size_t number = 1; number < m_laps.size(); ++number) {
        const Lap &lap = m_laps[number];
        if (lap.isFiltered)
            continue;
        const bool hasStopped = lap.status == u'P' || formerStatus == u'P';
        if (HasTime(lap.time) && lap.time < slowUnderCaution && !lap.isStruck) {
            if (lap.isAtSpeed && lap.time < slow)
                m_green.add(lap.time);
            else if (lap.flag == u'Y' && formerFlag == u'Y' && !hasStopped)
                m_yellow.add(lap.time);
        }
        formerFlag = lap.flag.isNull() ? formerFlag : lap.flag;
        formerStatus = lap.status;
    }
}

LapColumn::Cell &LapColumn::cellAt(int row)
{
    if (row >= rowCount())
        m_cells.resize(size_t(row) + 1);
    return m_cells[size_t(row)];
}

void LapColumn::placeInOrderOfLaps()
{
    const bool isByLap = m_rules.layout == LapRules::Layout::ByLap;
    MeanTime stint, atSpeed;
    for (int number = 1; number < int(m_laps.size()); ++number) {
        const Lap &lap = m_laps[size_t(number)];
        const qint64 row = isByLap ? number - 1 : lap.elapsed / m_rules.slotLength;
        if (lap.isFiltered || (!isByLap && (lap.elapsed < 0 || row >= Limits::Laps)))
            continue;
        Cell &cell = cellAt(int(row)) = {number};
        if (!HasTime(lap.time))
            continue;
        const bool isSlow = m_rules.maxLapTime > 0 && lap.time >= m_rules.maxLapTime;
        cell.time = m_rules.excludesSlowLaps && isSlow ? 0 : double(lap.time);
        stint.add(lap.time);
        if (lap.isAtSpeed)
            atSpeed.add(lap.time);
        if (lap.status == u'P')
            endStint(number, int(row), std::exchange(stint, {}), std::exchange(atSpeed, {}));
    }
}

/// Stops and cautions say nothing of its pace.
void LapColumn::endStint(int number, int row, MeanTime stint, MeanTime atSpeed)
{
    if (stint.count < m_rules.shortStintLimit) {
        cellAt(row).time = 0;
        for (int above = 1; above < stint.count && above <= row; ++above)
            cellAt(row - above) = {};
    }
    if (m_rules.stintAverages)
        cellAt(row) = {number, atSpeed.value(), true};
}

/// The rows are ranks: laps without a time get none, nor does the way to the start.
void LapColumn::placeInOrderOfTimes()
{
    for (const int number : m_byTime) {
        const Lap &placed = lap(number);
        if (number > 0 && HasTime(placed.time))
            m_cells.push_back(placed.isFiltered ? Cell() : Cell{number, double(placed.time)});
    }
}

LapColumn::TopLaps LapColumn::topLaps(int count, qint64 bestLapTime)
{
    const std::pair askedFor(count, bestLapTime);
    if (std::exchange(m_topAskedFor, askedFor) == askedFor)
        return m_top;
    m_top = {};
    // The slowest lap is never among them.
    for (size_t place = 0; place + 1 < m_byTime.size(); ++place) {
        const Lap &taken = lap(m_byTime[place]);
        if (m_byTime[place] == 0 || taken.isStruck || !isWholeLap(taken.time, bestLapTime))
            continue;
        if (m_top.best == 0)
            m_top.best = taken.time;
        if (!taken.isAtSpeed)
            continue;
        if (m_top.mean.count >= count || taken.time >= m_rules.maxLapTime)
            break;
        m_top.mean.add(taken.time);
    }
    return m_top;
}
