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

/// The flag periods, and the session's totals under each flag, when the running order is known.
void restoreFlagPeriods();

/// The laps of the cars with their section times and crossings, from rows in the order in which
/// they were written.
class LapRestore
{
public:
    void addCar(const StoredCar &stored, int index) { m_cars.insert(stored, index); }

    void restoreLap(const StoredRow &row);
    void restoreSection(const StoredRow &row);
    void restoreCrossing(const StoredRow &row);

private:
    struct Place;
    Place placeOf(const StoredRow &row, const char *lapColumn) const;
    int sectionIndex(PooledText name);
    int lineIndex(PooledText name);

    QHash<StoredCar, int> m_cars;
    QHash<PooledText, int> m_sections;
    QHash<PooledText, int> m_lines;
};

/// Where the car is, from its laps and its latest crossing.
void restoreLocation(TCompetitorInfo &car);

// Of a car from the database or from a snapshot

/// Gives the class list the car's class. Its index stays: some feeds name a class by its index.
void restoreClass(TCompetitorInfo &car);
/// Sorts the car's laps and takes its bests, after RecalculateBestTimes.
void completeCar(TCompetitorInfo &car);
