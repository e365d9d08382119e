#pragma once

#include <QString>

/// What the free text that names a run says about it: "Practice 2", "Friday Q2", "Race".
struct RunDescription
{
    explicit RunDescription(const QString &text);

    QString type; ///< "Practice", "Qualifying", "Race", "Warmup", "Test" or "Unknown"
    int number = 1;
    bool isClear = false; ///< a word or letter of the text names the type
};
