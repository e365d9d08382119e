#pragma once

#include "CompetitorRecords.h"

#include <QIODevice>

/// Reads a telemetry log, one part per car; how many cars were read.
int LoadTelemetryLog(QIODevice &Stream);
/// Writes the session in memory into the tables of entries, session and results.
void ImportSessionTables();
/// Appends the session's weather to the log of the day.
void WriteWeatherLog(bool WriteHeader);
/// Completes a car from the entry-list file of its class. False, with a message, when it stands in
/// none.
bool LoadEntryList(QString &Message, TCompetitorInfo &Car);
