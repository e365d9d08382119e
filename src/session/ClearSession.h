#pragma once

#include <QString>

/// Empties the model before a new run; settings, weather and the names of the pit lines stay. With
/// a session database open, the start-up database takes its place, with empty tables.
void ClearSession();
/// The file in which a session is stored until it has one of its own.
QString StartUpDatabase();
