#pragma once

#include "FeedDecoder.h"
#include "LineBuffer.h"

#include <QByteArray>

#include <functional>
#include <memory>
#include <set>

/// Takes the lines of InputBuffer to the decoders, each to the one that speaks its format.
class InputPass
{
public:
    InputPass(FeedDecoder &rmonitor, FeedDecoder &timegear);
    ~InputPass();

    struct Result
    {
        LineFormat format = LineFormat::Unknown;
        FeedNews news;
    };

    /// Decodes the next complete line; false when there is none.
    bool decodeLine(Result &result);
    QByteArrayView line() const { return m_line; } ///< that was decoded last
    /// Decodes one line that does not come from the feed.
    Result decode(QByteArrayView line);

    /// When the new server speaks another format, its run is another one, whatever it is called,
    /// and counts in other time units: the present one is left with its first line.
    void serverChanged();

    /// The run in memory has this file from an earlier start of the program. The session takes what
    /// that knows, and what the feed has told since it began comes on top. So it goes on as if the
    /// program had been there, but for the former laps. That takes steps, and the lines that follow
    /// have to wait for the last one.
    void joinRun(const QString &file);
    bool joinStep(); ///< false when all is there
    bool canJoinRun() const; ///< all that the feed has told of the session is still there
    /// The user has cleared the run that is under way. It goes on in its file, but what that knows
    /// stays there.
    void beginAnew();

    /// Decodes until the buffer is empty or the time is over, then finishes the burst and commits
    /// its rows. The reaction is called after every line; when it returns false, the rest waits.
    /// False when lines are left.
    bool run(int milliseconds, const std::function<bool(const Result &)> &reaction = {});

private:
    struct Joining;
    void noteFormat(LineFormat format);
    void followDatabase(bool byLine);
    void keepLine();

    FeedDecoder &m_rmonitor;
    FeedDecoder &m_timegear;
    QByteArray m_line;
    LineBuffer m_told; ///< since the session began, until it has a file of its own
    std::unique_ptr<Joining> m_joining;
    int m_database = -1; ///< in which that is stored
    bool m_keepsLines = false;
    std::set<LineFormat> m_formats; ///< that the server has spoken
    bool m_isNewServer = false;
    qint64 m_endTime = 0; ///< milliseconds that the end of the last burst took
};

/// What belongs to the session after a burst, with or without windows: lap chart, laps and time to
/// go, fuel windows, last running car, qualifying order.
void finishBurst();
/// For another run. One that is not over yet is closed as it stands.
void leaveSession();
/// The rows of a burst could not be written, and what the session has of them is not stored yet.
bool areRowsUnwritten();
void writeRowsAgain(); ///< at once; every burst tries it, too
