#pragma once

#include <QString>

/// "R" is a race, any other type is ranked by best laps. Many a run turns out to be a race when it
/// is under way: then its laps until now are ranked as in one, too.
void takeRunType(const QString &type);
