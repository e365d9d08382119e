#pragma once

#include <QString>

/// "R" is a race, any other type is ranked by best laps. Many a run turns out to be a race when it
/// is under way: then its laps until now are ranked as in one, too.
void takeRunType(const QString &type);
/// By the feed or by the run's name. Many a race is only called "Saturday 8 Hour": then the user
/// alone can tell what it is.
bool isRunTypeTold();
