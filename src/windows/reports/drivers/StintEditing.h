#pragma once

#include <QString>

/// The user corrects the stints that the feed has told. A change reaches the car's list and the
/// Stints table together, and the feed goes on from it. False: nothing was changed.

/// A stint as a report showed it. Cars and stints may come and go while the user is asked.
struct ShownStint
{
    QString number;
    QString driver;
    int startLap = 0;
    int endLap = 0;
};

/// Asks for the part that a column of the stint report shows; for any other column, or none, for
/// start, driver and end. The stints before and after it give way.
bool EditStintField(const ShownStint &shown, const QString &field = {});
/// Asks for a new stint behind this one, which gives way.
bool InsertStint(const ShownStint &shown);
/// Asks, and then joins it to the one before it or, if it is the first, to the next.
bool DeleteStint(const ShownStint &shown);

/// Of the stints that a car began at the same time the last one stays. How many went.
int cleanDuplicateStints();
/// The stints of every car anew, from its pit stops and the drivers of its laps.
void resetStints();
