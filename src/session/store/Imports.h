#pragma once

#include "CompetitorRecords.h"

#include <QIODevice>

/// Reads a telemetry log, one part per car; how many cars were read.
int LoadTelemetryLog(QIODevice &Stream);
/// Writes the session in memory into the tables of entries, session and results.
void ImportSessionTables();
void storeEntries(); ///< its part for entries and session
/// Appends the session's weather to the log of the day on which the program started it.
void WriteWeatherLog(bool WriteHeader);
/// Completes a car from the entry-list file of its class. False when it stands in none; the message
/// tells where it was looked for, unless the car has no class.
bool LoadEntryList(QString &Message, TCompetitorInfo &Car);
