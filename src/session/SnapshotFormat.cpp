#include "Compression.h"
#include "Derived.h"
#include "Model.h"
#include "RecordStream.h"
#include "Snapshot.h"

#include <QBuffer>
#include <QSaveFile>

bool SaveSessionSnapshot(QIODevice &Stream)
{
    Ensure(Derived::StintStatistics);
    Ensure(Derived::LapAverages);
    return writePart(Stream, TrackRecord) && writePart(Stream, SessionRecord)
        && writePart(Stream, CompetitorList) && writePart(Stream, FlagPeriods);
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

Outcome writeSnapshotFile(const QString &path, const QByteArray &snapshot)
{
    QBuffer source;
    source.setData(snapshot);
    source.open(QIODevice::ReadOnly);
    QSaveFile file(path);
    if (file.open(QIODevice::WriteOnly) && CompressStream(source, file) && file.commit())
        return {true};
    return {false, file.errorString()};
}
