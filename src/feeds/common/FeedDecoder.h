#pragma once

#include <QByteArrayView>

/// A decoder takes a line of its format and changes the session. It never fails on a line: a
/// damaged one is counted and logged.
class FeedDecoder
{
public:
    virtual ~FeedDecoder() = default;
    /// The result code tells what changed.
    virtual int ProcessInput(QByteArrayView line) = 0;
};

/// Stands in for a decoder that is not there.
class NullDecoder : public FeedDecoder
{
public:
    int ProcessInput(QByteArrayView) override { return 0; }
};

enum class LineFormat {
    RMonitor,
    TimeGear,
    Own, ///< comments and status records that the program wrote into a log itself
    Unknown
};
LineFormat formatOf(QByteArrayView line);
