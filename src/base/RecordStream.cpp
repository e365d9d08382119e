/*
 * Carries the bytes of one part between a device and a block in memory. The writer gathers bytes
 * in its block and hands them over when the next piece does not fit. The reader only peeks, and
 * skips on the device just what it has consumed, so a following part stays untouched. Both
 * remember a failure, and finish() must come last: it hands over the writer's remaining bytes or,
 * if nothing failed, moves the reader's device behind the part.
 */
#include "RecordStream.h"

#include <QStringDecoder>

#include <limits>

namespace {

/// What the second byte of a part's header says about it.
enum Option {
    Always = 0x01,
    Utf8Texts = 0x02,
    ShortLengths = 0x04, ///< lengths and counts take 2 bytes
    CodePages = 0x08, ///< concerns texts of single bytes, which no record has
    ShortCounts = 0x10, ///< counts take 4 bytes
};

struct PartHeader
{
    quint8 format;
    quint8 options;
    quint16 version;

    bool isKnown() const { return version == 1 && format == (options & ShortCounts ? 1 : 2); }
};

} // namespace

RecordWriter::RecordWriter(QIODevice &device)
    : m_device(device), m_block(new char[BlockSize]), m_next(m_block.get())
{
    // These options set none of the flags for short or UTF-8 forms, which matches the 4-byte
    // lengths, 8-byte counts and UTF-16 units that the writer produces.
    number(PartHeader{2, Always | CodePages, 1});
}

bool RecordWriter::finish()
{
    flush();
    return !m_failed;
}

void RecordWriter::text(const QString &text)
{
    number(qint32(text.size()));
    const char *bytes = reinterpret_cast<const char *>(text.constData());
    // room() gives at most one block: 40'000 units are 80'000 bytes and go as pieces of 65'536 and
    // 14'464.
    for (qint64 left = 2 * text.size(); left > 0;) {
        const int piece = int(std::min<qint64>(left, BlockSize));
        std::memcpy(room(piece), bytes, piece);
        bytes += piece;
        left -= piece;
    }
}

void RecordWriter::flush()
{
    const qint64 size = m_next - m_block.get();
    // After a refused write nothing more is sent, yet the block is emptied so that room() still
    // has space.
    m_failed = m_failed || m_device.write(m_block.get(), size) != size;
    m_next = m_block.get();
}

RecordReader::RecordReader(QIODevice &device, Texts texts)
    : m_device(device),
      m_texts(texts),
      m_unread(device.isSequential() ? std::numeric_limits<qint64>::max()
                                     : device.size() - device.pos()),
      m_block(new char[BlockSize]),
      m_next(m_block.get()),
      m_end(m_next)
{
    const PartHeader header = number<PartHeader>();
    m_options = header.options;
    if (!header.isKnown())
        fail();
}

bool RecordReader::finish()
{
    if (!m_failed)
        m_device.skip(m_next - m_block.get());
    return !m_failed;
}

void RecordReader::text(QString &text)
{
    text = nextText().toString();
}

void RecordReader::text(PooledText &text)
{
    const QStringView read = nextText();
    if (m_texts == Texts::All)
        text = QString::fromRawData(read.data(), read.size()); // the pool copies what is new to it
}

/// Whatever form the texts of this file have, its reserved bytes are 4 zeros.
void RecordReader::text(LaterText &text)
{
    const int options = std::exchange(m_options, Always);
    this->text(static_cast<PooledText &>(text));
    m_options = options;
}

/// Valid until the next text is read.
QStringView RecordReader::nextText()
{
    const qint64 length = m_options & ShortLengths ? number<quint16>() : number<qint32>();
    const qint64 size = m_options & Utf8Texts ? length : 2 * length;
    if (length < 0 || length > Limits::TextLength || size > remaining())
        fail();
    m_bytes.resize(0);
    for (qint64 left = size; left > 0 && !m_failed;) {
        const int piece = int(std::min<qint64>(left, BlockSize));
        if (const char *bytes = take(piece))
            m_bytes.append(bytes, piece);
        left -= piece;
    }
    if (m_failed)
        return {};
    if (!(m_options & Utf8Texts))
        return {reinterpret_cast<const QChar *>(m_bytes.constData()), length};

    // An incomplete sequence at the end must count as an error, and a leading byte-order mark
    // stays part of the text.
    QStringDecoder decoder(QStringDecoder::Utf8,
                           QStringDecoder::Flag::Stateless
                               | QStringDecoder::Flag::ConvertInitialBom);
    m_decoded = decoder(m_bytes);
    if (decoder.hasError())
        fail();
    return m_decoded;
}

int RecordReader::count(int limit, qint64 elementSize)
{
    const qint64 count = m_options & ShortLengths ? number<quint16>()
        : m_options & ShortCounts                 ? number<qint32>()
                                                  : number<qint64>();
    // With 100 bytes left and elements of at least 8 bytes, a count above 12 is refused.
    if (count < 0 || count > limit || count > remaining() / elementSize)
        fail();
    return m_failed ? 0 : int(count);
}

bool RecordReader::fetch(int size)
{
    if (m_failed)
        return false;
    // Bytes not yet taken are peeked again at the front of the block, so a number that straddles
    // two blocks arrives whole.
    const qint64 used = m_next - m_block.get();
    m_device.skip(used);
    m_unread -= used;
    // Peeking, so that the next part begins where this one ends.
    m_next = m_block.get();
    m_end = m_next + std::max<qint64>(0, m_device.peek(m_block.get(), BlockSize));
    if (m_end - m_next < size)
        fail();
    return !m_failed;
}

void RecordReader::fail()
{
    m_failed = true;
    // With the block emptied, a later take() has to ask fetch(), which gives up at once.
    m_end = m_next;
}
