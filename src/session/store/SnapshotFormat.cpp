#include "Derived.h"
#include "DisplayView.h"
#include "FileWriting.h"
#include "LapStatistics.h"
#include "Model.h"
#include "RecordStream.h"
#include "Snapshot.h"

SnapshotWriter::SnapshotWriter(QIODevice &stream) : m_stream(stream)
{
    {
        const LiveScope live;
        Ensure(Derived::StintStatistics);
        Ensure(Derived::LapAverages);
        RecalculateBestLaps();
    }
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

void SnapshotParts::exchangeWithModel()
{
    cars.reserve(Limits::Cars);
    std::swap(TrackRecord, track);
    std::swap(SessionRecord, session);
    std::swap(CompetitorList, cars);
    std::swap(FlagPeriods, flagPeriods);
    LapIndexes = {};
}

bool SnapshotReader::step()
{
    if (!m_reader) {
        if (!readPart(m_stream, parts.track) || !readPart(m_stream, parts.session))
            return false;
        m_cars = m_reader.emplace(m_stream).arraySize<TCompetitorInfo>();
        return true;
    }
    if (parts.cars.size() < m_cars) {
        m_reader->read(parts.cars.append());
        return !m_reader->hasFailed();
    }
    // A compressed stream tells only at its end whether it is whole.
    char next;
    m_succeeded =
        m_reader->finish() && readPart(m_stream, parts.flagPeriods) && m_stream.peek(&next, 1) >= 0;
    return false;
}

bool ReadSessionSnapshot(QIODevice &Stream)
{
    SnapshotReader reader(Stream);
    while (reader.step()) {
    }
    if (reader.succeeded())
        reader.parts.exchangeWithModel();
    return reader.succeeded();
}

Outcome writeSnapshotFile(const QString &path, DeflatingDevice &snapshot)
{
    return writeFile(path, [&](QIODevice &file) { return Outcome{snapshot.copyTo(file)}; });
}
