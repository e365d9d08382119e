#pragma once

#include "LapTimesCsv.h"
#include "Outcome.h"

/// A lap-time CSV, read back. Nothing of the session is touched, so a job can do it.
struct LapTimesFile
{
    Outcome outcome; ///< the reason names the first bad line
    LapTimesTable table; ///< car by car and lap by lap, whatever the order of the lines
};

/// In UTF-8, UTF-16 or code page 1252.
LapTimesFile readLapTimesFile(const QString &path);
LapTimesFile parseLapTimes(QStringView text);
