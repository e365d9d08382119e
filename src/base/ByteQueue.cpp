#include "ByteQueue.h"

qint64 ByteQueue::readData(char *data, qint64 size)
{
    qint64 read = 0;
    while (read < size && !m_blocks.isEmpty()) {
        QByteArray &block = m_blocks.first();
        const qint64 piece = std::min<qint64>(size - read, block.size());
        std::copy_n(block.constData(), piece, data + read);
        read += piece;
        if (piece == block.size())
            m_blocks.removeFirst();
        else
            block.remove(0, piece);
    }
    return read;
}

qint64 ByteQueue::writeData(const char *data, qint64 size)
{
    m_blocks.emplaceBack(data, size);
    return size;
}

qint64 ByteQueue::bytesAvailable() const
{
    qint64 bytes = QIODevice::bytesAvailable();
    for (const QByteArray &block : m_blocks)
        bytes += block.size();
    return bytes;
}
