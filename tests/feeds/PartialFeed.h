#pragma once

#include "FeedSource.h"

#include <ostream>

/// What real servers leave out of a race, of which the simulated one tells everything.
struct PartialFeed
{
    const char *name;
    const char *missing = ""; ///< the letters of these records: "L,T"
    int joined = 0; ///< the minute from which on the program is there

    /// The feed of a race over 30 minutes, up to this one.
    QByteArray until(int minute) const
    {
        feed::FeedSource source({.runs = {feed::RunKind::Race},
                                 .cars = 20,
                                 .cautions = 1,
                                 .without = QByteArray(missing).split(',')});
        const auto goOnTo = [&source](int end) {
            QByteArray lines;
            while (source.simulation().run().elapsed(source.clock()) < end * 60'000)
                lines += source.next();
            return lines;
        };
        const QByteArray missed = goOnTo(joined);
        const QByteArray opening = joined > 0 ? source.state() : missed; // before it goes on
        return opening + goOnTo(minute);
    }
};

inline void PrintTo(const PartialFeed &feed, std::ostream *out)
{
    *out << feed.name;
}

inline constexpr PartialFeed PartialFeeds[] = {
    {"withoutCrossings", "L"},
    {"withoutTrack", "T"},
    {"withoutBoth", "L,T"},
    {"withoutSettings", "E"},
    {"ofEntriesAndResults", "D,E,L,T"},
    {"joinedLate", "", 10},
    {"joinedLateWithoutCrossings", "L,T", 10},
};
