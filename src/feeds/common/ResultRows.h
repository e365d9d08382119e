#pragma once

#include "CompetitorRecords.h"

/// A car's results in the tables. The feeds repeat their records for the whole field again and
/// again: a row that says the same already stays as it is.

/// The feed told a result of the car, so it has a row in the Session table from now on.
void addResultRow(const TCompetitorInfo &car);
/// Brings these rows up to date, at the end of a burst: places and gaps depend on all cars.
void updateResultRows();
/// Puts the start of the session into its row, as far as the feed has told it.
void updateStartOfSession();
/// Adds a row to SessionLog for the lap that the car has just completed. The same lap told anew
/// changes its row.
void storeLap(const TCompetitorInfo &car);
/// The same for any lap, as far as the lap itself tells: it is corrected, or counts again.
void storeFormerLap(const TCompetitorInfo &car, int lap);
/// The lap no longer counts.
void removeLap(const TCompetitorInfo &car, int lap);
/// Of the car's latest lap only the total time may be known. Then it takes what the lap's row has
/// from an earlier start of the program, and the counts up to there. False when there is none.
bool recallLastLap(TCompetitorInfo &car);
/// The same for a car whose first lap here is a later one: the counts of its last row before that.
void recallCounts(TCompetitorInfo &car, int lap);
/// The session has moved into the file of an earlier start: each gets the laps that it lacks.
void joinStoredLaps();
/// The database has lost rows. Writes the results anew, the stints, and the laps that have ended
/// since that time of the session.
void storeResultsAgain(qint64 since);
/// Sections and crossings are still missing then: there may be so many that whoever writes them
/// does it in steps.
bool areLogsIncomplete();
void logsCompleted();
/// Puts the best lap, and outside races the place, into the SessionLog row of the car's latest lap.
void storeBestLap(const TCompetitorInfo &car);
