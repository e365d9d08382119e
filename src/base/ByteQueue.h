#pragma once

#include <QByteArrayList>
#include <QIODevice>

/// Bytes that are read in the order they were written, and freed as they are read. Unlike a QBuffer
/// it never copies what it holds in order to grow.
class ByteQueue : public QIODevice
{
public:
    ByteQueue() { open(ReadWrite | Unbuffered); }

    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override;

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    QByteArrayList m_blocks;
};
