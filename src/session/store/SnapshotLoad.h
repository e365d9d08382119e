#pragma once

#include "Snapshot.h"

#include <functional>

/// Replaces the live session by the one in a stream, and rebuilds what a stream does not carry:
/// orders, classes, charts and bests. It goes in steps, between which the feed and the display
/// cycle have to wait. The database is left alone.
class SnapshotLoad
{
public:
    explicit SnapshotLoad(QIODevice &stream);
    ~SnapshotLoad();
    Q_DISABLE_COPY_MOVE(SnapshotLoad)

    /// All is read and sound, and is about to become the live session, unless this refuses it.
    std::function<Outcome(const SnapshotParts &parts)> beforeReplacing = [](const SnapshotParts &) {
        return Outcome{true};
    };

    bool step(); ///< false when it has finished
    /// When it has failed, the session is the one that was there before.
    const Outcome &outcome() const { return m_outcome; }

    /// A session is there by half.
    static bool isRebuilding();

private:
    bool read();
    void beginRebuild();
    bool rebuild();

    SnapshotReader m_reader; ///< after the exchange its parts are the former session's
    Outcome m_outcome;
    bool m_isRebuilding = false;
    size_t m_phase = 0;
    int m_car = 0;
};

/// The whole load in one call. False, with the live session as it was, when the stream is damaged.
bool LoadSessionSnapshot(QIODevice &Stream);
