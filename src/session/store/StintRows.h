#pragma once

#include "CompetitorRecords.h"

/// The rows of the Stints table follow the stints in memory. A running stint's row has no end.

/// A stint was opened.
void insertStintRow(const TCompetitorInfo &car, const TStint &stint);
/// The running stint may have changed; without news this costs no query.
void followStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap);
/// A stint was closed.
void closeStintRow(const TCompetitorInfo &car, const TStint &stint, qint32 formerStartLap);
/// Whatever happened to the stint since, its row says the same now.
void saveStintRow(const TCompetitorInfo &car, const TStint &stint);
/// The car's stints come from another copy, or from memory after the file was away. They take the
/// place of the rows that tell the same time otherwise. What only the file knows stays: stints that
/// were over before, when the first one began, and what has happened since.
void storeStintsInPlace(TCompetitorInfo &car);
/// The rows of the former stints give way to those that the car has now. Rows of other sessions,
/// and those from before a restart of the program, stay.
void replaceStintRows(const TCompetitorInfo &car, const DynArray<TStint> &former);
