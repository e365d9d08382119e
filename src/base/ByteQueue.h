#pragma once

#include <QIODevice>

#include <deque>
#include <future>

/// Bytes that are read in the order they were written, and freed as they are read. Unlike a QBuffer
/// it never copies what it holds in order to grow, and other threads pack it while it waits: the
/// snapshot of a day's race would be half as large as the session itself.
class ByteQueue : public QIODevice
{
public:
    ByteQueue() { open(ReadWrite | Unbuffered); }

    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override { return QIODevice::bytesAvailable() + m_size; }

protected:
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    QByteArray m_oldest; ///< being read
    std::deque<std::future<QByteArray>> m_packed;
    QByteArray m_newest; ///< being written
    qint64 m_size = 0;
};
