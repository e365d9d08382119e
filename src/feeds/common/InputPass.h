#pragma once

#include "FeedDecoder.h"

#include <QByteArray>

#include <functional>

/// Takes the lines of InputBuffer to the decoders, each to the one that speaks its format.
class InputPass
{
public:
    InputPass(FeedDecoder &rmonitor, FeedDecoder &timegear)
        : m_rmonitor(rmonitor), m_timegear(timegear)
    {
    }

    struct Result
    {
        LineFormat format = LineFormat::Unknown;
        int code = 0; ///< of the decoder; 0 for lines that no decoder takes
    };

    /// Decodes the next complete line; false when there is none.
    bool decodeLine(Result &result);
    QByteArrayView line() const { return m_line; } ///< that was decoded last
    /// Decodes one line that does not come from the feed.
    Result decode(QByteArrayView line);

    /// Decodes until the buffer is empty or the time is over, then finishes the burst and commits
    /// its rows. The reaction is called after every line; when it returns false, the rest waits.
    /// False when lines are left.
    bool run(int milliseconds, const std::function<bool(const Result &)> &reaction = {});

private:
    FeedDecoder &m_rmonitor;
    FeedDecoder &m_timegear;
    QByteArray m_line;
    qint64 m_endTime = 0; ///< milliseconds that the end of the last burst took
};

/// What belongs to the session after a burst, with or without windows: lap chart, laps and time to
/// go, fuel windows, last running car, qualifying order.
void finishBurst();
/// The rows of a burst could not be written, and what the session has of them is not stored yet.
bool areRowsUnwritten();
