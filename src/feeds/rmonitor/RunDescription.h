#pragma once

#include <QString>

/// What the free text that names a run says about it: "Practice 2", "Friday Q2", "Race".
struct RunDescription
{
    explicit RunDescription(const QString &text);

    QString type; ///< "Practice", "Qualifying", "Race", "Warmup", "Test" or "Unknown"
    int number = 1;
};

/// The names of the classes, each followed by "_"; "Series" while there are none.
QString seriesOfClasses();
