#pragma once

#include "CompetitorRecords.h"

/// A car's results in the tables. The feeds repeat their records for the whole field again and
/// again: a row that says the same already stays as it is.

/// The feed told a result of the car, so it has a row in the Session table from now on.
void addResultRow(const TCompetitorInfo &car);
/// The rows have come along from the database of that generation.
void resultRowsMoved(int fromGeneration);
/// Brings these rows up to date, at the end of a burst: places and gaps depend on all cars.
void updateResultRows();
/// Puts start and time limit of the session into its row, as far as the feed has told them.
void updateStartOfSession();
/// Adds a row to SessionLog for the lap that the car has just completed. The same lap told anew
/// changes its row.
void storeLap(const TCompetitorInfo &car);
/// The same for any lap, as far as the lap itself tells: it is corrected, or counts again.
void storeFormerLap(const TCompetitorInfo &car, int lap);
/// The lap no longer counts.
void removeLap(const TCompetitorInfo &car, int lap);
/// The run has turned out to be a race. The places in its rows were those by best laps. Laps that
/// the lap chart doesn't have lose theirs: a restore ranks them by their times.
void storePlacesOfRace();
/// The session has moved into a file that has other laps of the run: it gets those that it lacks.
void storeMissingLaps();
/// The database has lost rows. Writes the results anew, the stints, and the laps that have ended
/// since that time of the session.
void storeResultsAgain(qint64 since);
/// The session has moved here from the database of that generation: what a full disk refused there
/// is missing here, too.
void takeUnwrittenRows(int fromGeneration);
/// Sections and crossings are still missing then: there may be so many that whoever writes them
/// does it in steps.
bool areLogsIncomplete();
void logsCompleted();
/// Puts the best lap, and outside races the place, into the SessionLog row of the car's latest lap.
void storeBestLap(const TCompetitorInfo &car);
