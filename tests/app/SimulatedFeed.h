/*
 * Runs a simulated event to its end and returns its whole encoded output at once, for tests that
 * need data but no control over time.
 */
#pragma once

#include "FeedSource.h"

/// All lines of a small event.
inline QByteArray simulatedFeed(bool isTimeGear, int minutes,
                                std::vector<feed::RunKind> runs = {feed::RunKind::Race})
{
    feed::FeedSource source({.runs = std::move(runs), .lines = 9, .cars = 8, .minutes = minutes},
                            feed::makeEncoder(isTimeGear));
    QByteArray lines;
    while (!source.isOver())
        lines += source.next();
    return lines;
}
