#pragma once

#include "CompetitorRecords.h"

/// Empties the model before a new run; settings, weather and the names of the pit lines stay. With
/// a session database open, the start-up database takes its place, with empty tables.
void ClearSession();
/// The model alone, before a stored session is loaded.
void ClearModel();
/// Forgets what is made from track, cars and laps: orders, classes, charts and bests. For other
/// ones take their place.
void ClearResults();
/// Freeing the laps of a whole day at once would be felt.
void freeByAndBy(ArrayOfCompetitors cars);
/// The file in which a session is stored until it has one of its own. That of a replay is another:
/// the live run may still be in it.
QString StartUpDatabase();
/// That one, or one that took its place because it was in use.
bool isStartUpDatabase(const QString &file);
