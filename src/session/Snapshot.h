#pragma once

#include "Outcome.h"

#include <QIODevice>

/// The whole session as one stream: track, session, cars and flag periods.

/// Writes the live session at the device's position. False when the device refused bytes.
bool SaveSessionSnapshot(QIODevice &Stream);
/// Replaces the live session by the one in the stream and rebuilds what a stream does not carry.
/// False, with the live session as it was, when the stream is damaged.
bool LoadSessionSnapshot(QIODevice &Stream);
/// The first step of a load: replaces track, session, cars and flag periods, all or none of them.
bool ReadSessionSnapshot(QIODevice &Stream);
/// Writes every car's stints into the Stints table.
void SaveStints(bool EmptyFirst);

/// Compresses a finished snapshot into a session file, which is either the old one or the new one.
/// Made for a job: it touches nothing of the session.
Outcome writeSnapshotFile(const QString &path, const QByteArray &snapshot);
