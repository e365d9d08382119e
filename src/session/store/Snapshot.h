#pragma once

#include "CompetitorRecords.h"
#include "Compression.h"
#include "Outcome.h"
#include "RecordStream.h"
#include "SessionRecords.h"
#include "TrackRecords.h"

#include <QIODevice>

#include <optional>

/// The whole session as one stream: track, session, cars and flag periods.

/// Writes the live session at the device's position, car by car, so that its owner has time for
/// other things in between. Another session may take its place meanwhile.
class SnapshotWriter
{
public:
    explicit SnapshotWriter(QIODevice &stream);
    bool step(); ///< false when all is written
    bool succeeded() const { return m_succeeded; } ///< the device has it all

private:
    QIODevice &m_stream;
    ArrayOfCompetitors m_cars;
    ArrayOfFlagInfo m_flagPeriods;
    std::optional<RecordWriter> m_writer; ///< of the cars
    int m_written = 0; ///< cars
    bool m_hasHead = false; ///< track and session
    bool m_succeeded = false;
};
/// All at once.
bool SaveSessionSnapshot(QIODevice &Stream);

/// What a stream carries.
struct SnapshotParts
{
    TTrackData track;
    TSessionInfo session;
    ArrayOfCompetitors cars;
    ArrayOfFlagInfo flagPeriods;

    void exchangeWithModel();
};

/// Reads a stream car by car. It touches nothing of the session.
class SnapshotReader
{
public:
    explicit SnapshotReader(QIODevice &stream) : m_stream(stream) {}
    bool step(); ///< false when all is read, or the stream is damaged
    bool succeeded() const { return m_succeeded; }

    SnapshotParts parts;

private:
    QIODevice &m_stream;
    std::optional<RecordReader> m_reader; ///< of the cars
    int m_cars = 0;
    bool m_succeeded = false;
};

/// Replaces track, session, cars and flag periods, all or none of them.
bool ReadSessionSnapshot(QIODevice &Stream);
/// Writes every car's stints into the Stints table.
void SaveStints(bool EmptyFirst);

/// Writes a snapshot into a session file, which is either the old one or the new one. Made for a
/// job: it waits for the end of the snapshot, and touches nothing of the session.
Outcome writeSnapshotFile(const QString &path, DeflatingDevice &snapshot);
