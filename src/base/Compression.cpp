#include "Compression.h"

#include <QtEndian>

#include <zlib.h>

#include <algorithm>
#include <deque>
#include <future>
#include <thread>

namespace {

constexpr int BlockSize = 1024 * 1024;
constexpr int WindowSize = 32 * 1024; ///< how far back a zlib stream refers
/// Somebody always waits for a snapshot. The best level takes ten times as long for a twentieth
/// fewer bytes.
constexpr int Level = Z_DEFAULT_COMPRESSION;

struct Block
{
    QByteArray bytes;
    uLong checksum;
    qint64 sourceSize;
};

/// Compresses a block of a longer stream, which may refer to the block before it.
Block compressed(const QByteArray &source, const QByteArray &before)
{
    z_stream stream{};
    if (deflateInit2(&stream, Level, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY)
        != Z_OK)
        throw std::bad_alloc();
    const QByteArray window = before.right(WindowSize);
    deflateSetDictionary(&stream, reinterpret_cast<const Bytef *>(window.data()), window.size());

    // The bound is that of a whole stream; a few bytes more let the block end on a full byte.
    QByteArray bytes(deflateBound(&stream, source.size()) + 16, Qt::Uninitialized);
    const auto *input = reinterpret_cast<const Bytef *>(source.data());
    stream.next_in = const_cast<Bytef *>(input);
    stream.avail_in = source.size();
    stream.next_out = reinterpret_cast<Bytef *>(bytes.data());
    stream.avail_out = bytes.size();
    deflate(&stream, Z_SYNC_FLUSH);
    bytes.resize(stream.total_out);
    deflateEnd(&stream);
    return {bytes, adler32(adler32(0, nullptr, 0), input, source.size()), source.size()};
}

} // namespace

bool CompressStream(QIODevice &source, QIODevice &target)
{
    if (!source.isSequential() && !source.seek(0))
        return false;
    const auto write = [&target](const QByteArray &bytes) {
        return target.write(bytes) == bytes.size();
    };
    if (!write("\x78\x9C")) // a zlib stream of that level
        return false;

    // Two cores stay for the windows and the feed.
    const size_t cores = std::max(3u, std::thread::hardware_concurrency()) - 2;
    std::deque<std::future<Block>> blocks; // in work, in the order of the source
    uLong checksum = adler32(0, nullptr, 0);
    QByteArray before;
    for (bool more = true; more || !blocks.empty();) {
        while (more && blocks.size() < cores) {
            QByteArray bytes(BlockSize, Qt::Uninitialized);
            const qint64 size = source.read(bytes.data(), bytes.size());
            if (size < 0)
                return false;
            bytes.truncate(size);
            more = size > 0;
            if (more)
                blocks.push_back(std::async(std::launch::async, compressed, bytes, before));
            before = bytes;
        }
        if (blocks.empty())
            break;
        const Block block = blocks.front().get();
        blocks.pop_front();
        checksum = adler32_combine(checksum, block.checksum, block.sourceSize);
        if (!write(block.bytes))
            return false;
    }

    QByteArray end("\x03\x00\0\0\0\0", 6); // an empty last block, then the checksum
    qToBigEndian(quint32(checksum), end.data() + 2);
    return write(end);
}

struct InflatingDevice::State
{
    QIODevice &source;
    qint64 limit;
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
    const qint64 wanted = std::min<qint64>(size, std::numeric_limits<int>::max());
    stream.next_out = reinterpret_cast<Bytef *>(data);
    stream.avail_out = wanted;
    while (stream.avail_out > 0 && !m_state->finished) {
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
