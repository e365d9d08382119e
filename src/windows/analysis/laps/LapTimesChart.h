#pragma once

#include "CarFilter.h"
#include "LapColumn.h"

#include <map>

struct LapTimesOptions
{
    LapRules rules;
    bool showsAverages = true;
    int lapsToAverage = 0; ///< the best ones; with 0 the cars rank by their green laps
    bool asSpeed = false;
    bool inHundredths = false;
    bool highlightsTow = false;
    bool byTimeOfDay = false; ///< the titles of the time slots
};

/// Every lap of the chosen cars side by side, below a summary that ranks the cars. Column 0 has the
/// titles of the rows. A text is written when it is asked for: a long race has 50,000.
class LapTimesChart
{
public:
    enum Row { RankRow, AverageCarRow, AverageRow, BestCarRow, BestRow, NonTowRow, TowDeltaRow };
    /// What a cell is about; a lap of 0 is none.
    struct Subject
    {
        QString number;
        int lap = 0;
    };

    void update(const CarFilter &filter, const LapTimesOptions &options);
    void clear() { *this = {}; }

    int columnCount() const { return int(m_cars.size()) + 1; }
    int rowCount() const { return firstDataRow() + std::max(m_lapRows, 1); }
    int carRow() const { return m_carRow; }
    int firstDataRow() const { return m_carRow + (m_options.showsAverages ? 3 : 1); }
    bool hasAverages() const { return !m_byAverage.empty(); }

    QString text(int column, int row) const;
    /// Of a lap: "P"it, "R"ed, "Y"ellow, "A" in the best run, "T"owed.
    QString markers(int column, int row) const;
    bool isLapStruck(int column, int row) const;
    Subject subject(int column, int row) const;
    std::array<int, 2> rowsWithLongestLaps(int column) const;

private:
    struct Car
    {
        QString number;
        const LapColumn *laps;
        qint64 average, best, nonTow; ///< 0 = none
        int bestLap, bestRunStart;
    };
    void addCar(const TCompetitorInfo &car, LapColumn &laps);
    std::vector<int> ranked(qint64 Car::*time) const;
    const Car *carAt(int column, int row) const;
    const LapColumn::Lap *timedLap(int column, int row) const;
    QString rowTitle(int row) const;
    QString summaryText(const Car &car, int row, bool isFirst) const;
    QString towText(const Car &car, int row) const;
    QString lapText(const LapColumn::Cell &cell) const;
    QString averageText(double time) const;
    QString timeText(double time, int digits) const;
    double speed(double time) const;
    double miles() const; ///< of the lap or the section; 0 = nobody has told

    LapTimesOptions m_options;
    LapWatch m_watch;
    std::map<QString, LapColumn> m_columns;
    std::vector<Car> m_cars; ///< in the running order
    std::vector<int> m_byAverage, m_byBest; ///< indexes of those that have one
    int m_carRow = 1;
    int m_lapRows = 0;
};

/// The length of the time slots: about a lap.
qint64 timeSlotLength();
/// A share of the laps that the leader, or that of our class, has completed.
int lapsOfShare(double share);
