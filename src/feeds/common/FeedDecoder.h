#pragma once

#include "FeedNews.h"

#include <QByteArrayView>

/// A decoder takes a line of its format, changes the session and notes in News what has happened.
/// It never fails on a line: a damaged one is counted and logged.
class FeedDecoder
{
public:
    virtual ~FeedDecoder() = default;
    virtual void ProcessInput(QByteArrayView line) = 0;
};

/// Stands in for a decoder that is not there.
class NullDecoder : public FeedDecoder
{
public:
    void ProcessInput(QByteArrayView) override {}
};

enum class LineFormat {
    RMonitor,
    TimeGear,
    Own, ///< comments and status records that the program wrote into a log itself
    Unknown
};
LineFormat formatOf(QByteArrayView line);
