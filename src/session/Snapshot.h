#pragma once

#include <QIODevice>

/// The whole session as one stream: track, session, cars and flag periods.

/// Writes the live session at the device's position. False when the device refused bytes.
bool SaveSessionSnapshot(QIODevice &Stream);
/// Replaces the live session by the one in the stream and rebuilds what a stream does not carry.
/// False, with the live session as it was, when the stream is damaged.
bool LoadSessionSnapshot(QIODevice &Stream);
/// Writes every car's stints into the Stints table.
void SaveStints(bool EmptyFirst);
