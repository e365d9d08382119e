#pragma once

#include "Record.h"

#include <QIODevice>

/// The byte form of records. Every part of a stream is a header of 4 bytes and one value; plain
/// fields lie as in a packed record, little-endian; a text is its length and its UTF-16 units, an
/// array its count and its elements.

class RecordWriter;
class RecordReader;

/// Bytes that the value takes, without a header.
template <class T>
qint64 encodedSize(const T &value);

/// Writes one part at the device's position.
template <class T>
bool writePart(QIODevice &device, const T &value);

/// Reads one part. False, and the value as it was, when the header is refused or the bytes are
/// damaged: a count is checked against what the device can still hold before anything grows.
template <class T>
bool readPart(QIODevice &device, T &value);
