#include "Compression.h"
#include "Derived.h"
#include "Model.h"
#include "RecordStream.h"
#include "Snapshot.h"

#include <QSaveFile>

SnapshotWriter::SnapshotWriter(QIODevice &stream) : m_stream(stream)
{
    Ensure(Derived::StintStatistics);
    Ensure(Derived::LapAverages);
    m_cars = CompetitorList;
    m_flagPeriods = FlagPeriods;
    m_hasHead = writePart(m_stream, TrackRecord) && writePart(m_stream, SessionRecord);
    m_writer.emplace(m_stream);
    m_writer->count(m_cars.size());
}

bool SnapshotWriter::step()
{
    if (m_written < m_cars.size()) {
        encode(*m_writer, m_cars[m_written++]);
        return true;
    }
    if (m_writer)
        m_succeeded = m_hasHead && m_writer->finish() && writePart(m_stream, m_flagPeriods);
    m_writer.reset();
    return false;
}

bool SaveSessionSnapshot(QIODevice &Stream)
{
    SnapshotWriter writer(Stream);
    while (writer.step()) {
    }
    return writer.succeeded();
}

bool ReadSessionSnapshot(QIODevice &Stream)
{
    TTrackData track;
    TSessionInfo session;
    ArrayOfCompetitors competitors;
    ArrayOfFlagInfo flagPeriods;
    if (!readPart(Stream, track) || !readPart(Stream, session) || !readPart(Stream, competitors)
        || !readPart(Stream, flagPeriods))
        return false;
    // A compressed stream tells only at its end whether it is whole.
    if (char next; Stream.peek(&next, 1) < 0)
        return false;

    competitors.reserve(Limits::Cars);
    TrackRecord = std::move(track);
    SessionRecord = std::move(session);
    CompetitorList = std::move(competitors);
    LapIndexes = {};
    FlagPeriods = std::move(flagPeriods);
    return true;
}

Outcome writeSnapshotFile(const QString &path, QIODevice &snapshot)
{
    QSaveFile file(path);
    if (file.open(QIODevice::WriteOnly) && CompressStream(snapshot, file) && file.commit())
        return {true};
    return {false, file.errorString()};
}
