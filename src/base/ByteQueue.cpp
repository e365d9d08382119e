#include "ByteQueue.h"

namespace {

constexpr qsizetype BlockSize = 1 << 20;
constexpr size_t Packers = 4; ///< threads at once

/// It takes the bytes over: a future keeps its arguments for as long as it lives.
QByteArray packed(QByteArray bytes)
{
    const QByteArray block = qCompress(bytes, 1);
    return {block.constData(), block.size()}; // without the room that it might have needed
}

} // namespace

qint64 ByteQueue::readData(char *data, qint64 size)
{
    qint64 read = 0;
    while (read < size && read < m_size) {
        if (m_oldest.isEmpty() && m_packed.empty()) {
            m_oldest = std::exchange(m_newest, {});
        } else if (m_oldest.isEmpty()) {
            m_oldest = qUncompress(m_packed.front().get());
            m_packed.pop_front();
        }
        if (m_oldest.isEmpty()) // there was no memory to unpack it
            return -1;
        const qint64 piece = std::min<qint64>(size - read, m_oldest.size());
        std::copy_n(m_oldest.constData(), piece, data + read);
        m_oldest.remove(0, piece);
        read += piece;
    }
    m_size -= read;
    return read;
}

qint64 ByteQueue::writeData(const char *data, qint64 size)
{
    m_newest.append(data, size);
    m_size += size;
    if (m_newest.size() >= BlockSize) {
        if (m_packed.size() >= Packers)
            m_packed[m_packed.size() - Packers].wait();
        m_packed.push_back(std::async(std::launch::async, packed, std::exchange(m_newest, {})));
    }
    return size;
}
