#pragma once

#include <QString>

/// What has happened in the session, for the program to react to. The decoders and the routines of
/// the session note it in News; it is taken from there after each line and each burst of the feed.
struct FeedNews
{
    int crossed = -1; ///< the car that has crossed a time line
    int result = -1; ///< the car that has a new lap, best time or place

    // What has changed
    bool laps = false;
    bool positions = false;
    bool splits = false;
    bool track = false; ///< its sections or control lines

    QString controlLine; ///< the feed has named others than those of the track
    QString pitControlLine;

    QString announcement; ///< for the user
    QString status; ///< notes on the record; on a crossing the user may want to see them
};
inline FeedNews News;
