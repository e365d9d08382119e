#pragma once

#include "CompetitorRecords.h"
#include "Compression.h"
#include "Outcome.h"

#include <QHash>

/// The time of every lap of a session, by car and number: what its snapshot must not lose.
using SnapshotLaps = QHash<std::pair<QString, int>, qint64>;
SnapshotLaps lapsOf(const ArrayOfCompetitors &cars);
/// One of them may have been corrected since, but not most of them.
bool holdsAll(const SnapshotLaps &laps, const SnapshotLaps &others);

/// Writes a snapshot under this name, unless a file of that name has laps that it lacks: then it
/// gets a free one, or isn't needed, because that file has all of it. For a job.
struct WrittenSnapshot
{
    QString file;
    Outcome outcome;
};
WrittenSnapshot keepSnapshot(const QString &name, const SnapshotLaps &laps,
                             DeflatingDevice &snapshot);
