#pragma once

#include "Model.h"
#include "StoredRow.h"

#include <QHash>

/// What the rows of a stored session give back to the model, for SessionLoad.

/// A car of the tables: its key and transponder.
using StoredCar = std::pair<PooledText, qint32>;
StoredCar storedCar(const StoredRow &row);

/// An entry with its result and stints. The car's index, -1 when the row names no car.
int restoreEntry(const StoredRow &row);
/// A gap as it is shown, in laps or as a time; the former one when the row tells none.
QString storedGap(const StoredRow &row, const char *lapsColumn, const char *timeColumn,
                  const QString &lapsUnit, const QString &former);

/// The flag periods, and the session's totals under each flag, when the lap chart is there.
void restoreFlagPeriods();
/// The flag that is out, and the clocks as the last record that is stored would show them.
void restoreSessionStatus();

/// The laps of the cars with their section times and crossings, from rows in the order in which
/// they were written.
class LapRestore
{
public:
    LapRestore();
    void addCar(const StoredCar &stored, int index) { m_cars.insert(stored, index); }
    bool hasCar(const StoredCar &stored) const { return m_cars.contains(stored); }

    void restoreLap(const StoredRow &row);
    void restoreSection(const StoredRow &row);
    void restoreCrossing(const StoredRow &row);

private:
    /// The sections or the time lines of the track, as rows name them.
    struct Parts
    {
        const char *column;
        int (*find)(const QString &name);
        QHash<PooledText, int> indexes = {};
    };
    struct Place;
    Place placeOf(const StoredRow &row, const char *lapColumn) const;
    Place placeAmong(Parts &parts, const StoredRow &row) const;
    void restoreDeletedStop(const StoredRow &row) const;

    QHash<StoredCar, int> m_cars;
    Parts m_sections;
    Parts m_lines;
};

/// The car is where this crossing has left it.
void putAtLine(TCompetitorInfo &car, const TCrossingInfo &latest);
/// The same by its last lap, which has ended at the control line: not every feed tells crossings.
void putAtEndOfLap(TCompetitorInfo &car);
/// What the rows don't say but the laps do: where the car is, its drivers' bests, its fuel.
void restoreCar(TCompetitorInfo &car);

// Of a car from the database or from a snapshot

/// Gives the class list the car's class. Its index stays: some feeds name a class by its index.
void restoreClass(TCompetitorInfo &car);
/// The car's best section times, for the session and its class too.
void restoreSectionBests(TCompetitorInfo &car);
/// The car's best laps and its laps by time, after RecalculateBestTimes.
void restoreLapBests(TCompetitorInfo &car);
