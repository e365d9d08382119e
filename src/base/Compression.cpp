/*
 * Writes and reads zlib streams. DeflatingDevice gathers what is written into blocks, has each one
 * compressed by a task of its own and queues the futures in the order of writing; copyTo() takes
 * them from the front and joins them between a header and a checksum. The mutex guards the queue
 * and m_end, while m_newest, m_window and m_size belong to the writing thread. The writer has to
 * call finish(), or copyTo() waits for ever. InflatingDevice goes the other way and unpacks as
 * much as a read asks for.
 */
#include "Compression.h"

#include "Durations.h"

#include <QtEndian>

#include <zlib.h>

#include <algorithm>
#include <thread>

namespace {

constexpr qsizetype BlockSize = 256 * 1024;
constexpr int WindowSize = 32 * 1024; ///< how far back a zlib stream refers
/// Somebody always waits for a snapshot. The best level takes ten times as long for a twentieth
/// fewer bytes.
constexpr int Level = Z_DEFAULT_COMPRESSION;

/// Two cores stay for the windows and the feed.
size_t threads()
{
    // hardware_concurrency() is 0 when the number is unknown; the 3 keeps at least one thread.
    // Eight cores give 6.
    return std::max(3u, std::thread::hardware_concurrency()) - 2;
}

} // namespace

/// It takes the source over: a future keeps its arguments for as long as it lives.
DeflatingDevice::Block DeflatingDevice::compress(QByteArray source, QByteArray before)
{
    z_stream stream{};
    // Negative window bits mean raw deflate data without header and checksum, so that blocks can
    // be strung together. copyTo() adds both once for the whole stream.
    if (deflateInit2(&stream, Level, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY)
        != Z_OK)
        throw std::bad_alloc();
    // These bytes stand right before the block in the whole text. A reader has just unpacked them
    // when it gets here, so references into them hold.
    deflateSetDictionary(&stream, reinterpret_cast<const Bytef *>(before.data()), before.size());

    // The bound is that of a whole stream; a few bytes more let the block end on a full byte.
    QByteArray bytes(deflateBound(&stream, source.size()) + 16, Qt::Uninitialized);
    const auto *input = reinterpret_cast<const Bytef *>(source.data());
    stream.next_in = const_cast<Bytef *>(input);
    stream.avail_in = source.size();
    stream.next_out = reinterpret_cast<Bytef *>(bytes.data());
    stream.avail_out = bytes.size();
    // A sync flush puts everything out but leaves the stream open. Z_FINISH would mark the block
    // as the last one, and a reader would stop after it.
    deflate(&stream, Z_SYNC_FLUSH);
    deflateEnd(&stream);
    return {{bytes.constData(), qsizetype(stream.total_out)}, // without the room that is left
            quint32(adler32(adler32(0, nullptr, 0), input, source.size())),
            source.size()};
}

DeflatingDevice::Compressed DeflatingDevice::inWork(size_t blocks) const
{
    const std::lock_guard lock(m_mutex);
    // Counted from the newest: with 6 futures in the queue and `blocks` = 4 it is the one at index
    // 2.
    const Compressed block =
        m_blocks.size() < blocks ? Compressed() : m_blocks[m_blocks.size() - blocks];
    const bool isDone = block.valid() && block.wait_for(0s) == std::future_status::ready;
    return isDone ? Compressed() : block;
}

bool DeflatingDevice::isBusy() const
{
    // With 6 threads the device is busy when the fourth newest block isn't done; compressNewest()
    // waits only for the sixth.
    return inWork(threads() / 2 + 1).valid();
}

void DeflatingDevice::compressNewest()
{
    // inWork() has let go of the mutex by now, so next() can take blocks during the wait.
    if (const Compressed block = inWork(threads()); block.valid())
        block.wait();
    // Has to be taken before m_newest is given away. The new block gets the window of the block
    // before it, and m_window keeps this one for the block after it.
    QByteArray window = m_newest.right(WindowSize);
    const Compressed block = std::async(std::launch::async, compress, std::exchange(m_newest, {}),
                                        std::exchange(m_window, window));
    const std::lock_guard lock(m_mutex);
    m_blocks.push_back(block);
    m_hasNews.notify_one();
}

qint64 DeflatingDevice::writeData(const char *data, qint64 size)
{
    m_newest.append(data, size);
    m_size += size;
    if (m_newest.size() >= BlockSize)
        compressNewest();
    return size;
}

void DeflatingDevice::finish(bool isWhole)
{
    if (isWhole && !m_newest.isEmpty())
        compressNewest();
    const std::lock_guard lock(m_mutex);
    if (m_end == End::Open)
        m_end = isWhole ? End::Whole : End::Broken;
    m_hasNews.notify_one();
}

bool DeflatingDevice::isWhole() const
{
    const std::lock_guard lock(m_mutex);
    return m_end == End::Whole;
}

bool DeflatingDevice::isBroken() const
{
    const std::lock_guard lock(m_mutex);
    return m_end == End::Broken;
}

DeflatingDevice::Compressed DeflatingDevice::next()
{
    std::unique_lock lock(m_mutex);
    // Blocks go before the end: what is still queued after finish() is handed out first.
    m_hasNews.wait(lock, [this] { return !m_blocks.empty() || m_end != End::Open; });
    if (m_blocks.empty())
        return {};
    const Compressed block = m_blocks.front();
    m_blocks.pop_front();
    return block;
}

bool DeflatingDevice::copyTo(QIODevice &target)
{
    const auto write = [&target](const QByteArray &bytes) {
        return target.write(bytes) == bytes.size();
    };
    if (!write("\x78\x9C")) // a zlib stream of that level
        return false;
    uLong checksum = adler32(0, nullptr, 0);
    for (Compressed next = this->next(); next.valid(); next = this->next()) {
        const Block &block = next.get();
        // Joins two checksums by the length of the second source, so the uncompressed bytes aren't
        // needed again.
        checksum = adler32_combine(checksum, block.checksum, block.sourceSize);
        if (!write(block.bytes))
            return false;
    }
    QByteArray end("\x03\x00\0\0\0\0", 6); // an empty last block, then the checksum
    qToBigEndian(quint32(checksum), end.data() + 2);
    // Asked only now: next() ran dry, so m_end is settled.
    return isWhole() && write(end);
}

struct InflatingDevice::State
{
    QIODevice &source;
    qint64 limit;
    // zlib's inner state points back to this struct, so it must not move after inflateInit().
    z_stream stream{};
    QByteArray input = QByteArray(64 * 1024, Qt::Uninitialized);
    bool finished = false;
    bool failed = false;
};

InflatingDevice::InflatingDevice(QIODevice &source, qint64 limit)
    : m_state(new State{source, limit})
{
    if (inflateInit(&m_state->stream) != Z_OK)
        throw std::bad_alloc();
    open(ReadOnly);
}

InflatingDevice::~InflatingDevice()
{
    inflateEnd(&m_state->stream);
}

bool InflatingDevice::atEnd() const
{
    // For a sequential device QIODevice::atEnd() is true whenever nothing is buffered, so even
    // before the first read.
    return (m_state->finished || m_state->failed) && QIODevice::atEnd();
}

qint64 InflatingDevice::readData(char *data, qint64 size)
{
    z_stream &stream = m_state->stream;
    const auto fail = [this](const char *reason) {
        m_state->failed = true;
        setErrorString(QString::fromLatin1(reason));
        return -1;
    };
    if (m_state->failed)
        return -1;
    // zlib counts the room in 32 bits. A larger request is served in part.
    const qint64 wanted = std::min<qint64>(size, std::numeric_limits<int>::max());
    stream.next_out = reinterpret_cast<Bytef *>(data);
    stream.avail_out = wanted;
    while (stream.avail_out > 0 && !m_state->finished) {
        // Input that an earlier call left over is used up before the source is read again.
        if (stream.avail_in == 0) {
            const qint64 read = m_state->source.read(m_state->input.data(), m_state->input.size());
            if (read <= 0)
                return fail("The compressed data is cut off.");
            stream.next_in = reinterpret_cast<Bytef *>(m_state->input.data());
            stream.avail_in = read;
        }
        const int result = inflate(&stream, Z_NO_FLUSH);
        if (result != Z_OK && result != Z_STREAM_END)
            return fail("The compressed data is damaged.");
        if (qint64(stream.total_out) > m_state->limit)
            return fail("The compressed data holds more than it may.");
        m_state->finished = result == Z_STREAM_END;
    }
    return wanted - stream.avail_out;
}
