#pragma once

#include "LapWatch.h"
#include "Model.h"

#include <vector>

/// What decides the cells and averages of a car's column. Limits of 0 are none.
struct LapRules
{
    enum class Layout { ByLap, ByTimeSlot, ByLapTime };

    Layout layout = Layout::ByLap;
    qint64 slotLength = 0; ///< of the time slots
    int section = -1; ///< whose times stand for those of the laps
    bool towFilter = false;
    qint64 towThreshold = 0;
    qint64 maxLapTime = 0; ///< from here on a lap is slow
    bool excludesSlowLaps = false;
    int shortStintLimit = 0;
    bool stintAverages = false;

    bool operator==(const LapRules &) const = default;
};

struct MeanTime
{
    qint64 sum = 0;
    int count = 0;

    void add(qint64 time)
    {
        sum += time;
        ++count;
    }
    double value() const { return count > 0 ? double(sum) / count : 0; }
};

/// The laps of one car in the rows of the chart, with their averages. It is worked out anew only
/// when one of them has changed, and holds nothing of the session.
class LapColumn
{
public:
    struct Lap
    {
        qint64 time = 0; ///< as the session has it: ask HasTime
        qint64 elapsed = 0;
        QChar flag, status; ///< their first letters
        bool isAtSpeed = false; ///< its average counts it
        bool isStruck = false;
        bool isFiltered = false; ///< by the tow filter
        bool isTowed = false;

        bool operator==(const Lap &) const = default;
    };
    struct Cell
    {
        int lap = -1; ///< none
        double time = 0; ///< 0 where the lap is left out
        bool isStintAverage = false;
    };
    struct TopLaps
    {
        MeanTime mean;
        qint64 best = 0; ///< whatever the count
    };

    void update(const TCompetitorInfo &car, const LapRules &rules, const LapWatch &watch);

    int rowCount() const { return int(m_cells.size()); }
    Cell cell(int row) const
    {
        return size_t(row) < m_cells.size() ? m_cells[size_t(row)] : Cell();
    }
    const Lap &lap(int number) const { return m_laps.at(size_t(number)); }
    const MeanTime &green() const { return m_green; }
    const MeanTime &yellow() const { return m_yellow; }
    /// The fastest laps that count; faster ones than the car's best lap don't.
    TopLaps topLaps(int count, qint64 bestLapTime);
    /// The rows with the longest texts.
    std::array<int, 2> extremeRows() const { return m_extremeRows; }

private:
    Lap read(const TCompetitorInfo &car, int number) const;
    void countFlags();
    void placeInOrderOfLaps();
    void placeInOrderOfTimes();
    void endStint(int lap, int row, MeanTime stint, MeanTime atSpeed);
    Cell &cellAt(int row);

    LapRules m_rules;
    std::vector<Lap> m_laps; ///< by number
    std::vector<int> m_byTime;
    std::vector<Cell> m_cells;
    MeanTime m_green, m_yellow;
    std::array<int, 2> m_extremeRows{};
    TopLaps m_top;
    std::pair<int, qint64> m_topAskedFor{-1, 0};
};
