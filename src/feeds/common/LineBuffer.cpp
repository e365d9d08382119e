#include "LineBuffer.h"

#include "AnsiText.h"
#include "DebugLog.h"
#include "TextLiterals.h"

#include <mutex>

namespace {

/// Of the bytes that follow a block, those that belong to its last line.
qsizetype restOfLine(const QByteArray &block, QByteArrayView following)
{
    if (block.endsWith('\n'))
        return 0;
    const qsizetype lineEnd = following.indexOf('\n');
    return lineEnd < 0 ? following.size() : lineEnd + 1;
}

} // namespace

LineBuffer InputBuffer;

void LineBuffer::append(QByteArrayView bytes)
{
    constexpr int SmallBlock = 1 << 16;
    const QMutexLocker lock(&m_lock);
    m_unread += bytes.size();
    if (!m_blocks.empty()) {
        QByteArray &last = m_blocks.back();
        const bool isSmall = last.size() < SmallBlock;
        // A large block only takes the rest of its last line.
        const qsizetype taken = isSmall ? bytes.size() : restOfLine(last, bytes);
        last.append(bytes.first(taken));
        bytes = bytes.sliced(taken);
    }
    if (!bytes.isEmpty())
        m_blocks.push_back(bytes.toByteArray());
}

bool LineBuffer::takeLine(QByteArray &line)
{
    const QMutexLocker lock(&m_lock);
    while (m_unread > 0) {
        const QByteArrayView rest = QByteArrayView(m_blocks.front()).sliced(m_read);
        const qsizetype found = rest.indexOf('\n');
        const QByteArrayView bytes = found < 0 ? rest : rest.first(found + 1);
        const bool tooLong = bytes.size() > LongestLine;
        if (found < 0 && !tooLong && !m_skipping)
            return false;
        const bool isLine = !tooLong && !m_skipping;
        if (isLine) {
            line.resize(bytes.size());
            std::copy(bytes.begin(), bytes.end(), line.begin());
        } else if (!m_skipping) {
            DebugLog.write(u"*** Endless line skipped: "_qs + fromAnsi(bytes.first(200)));
        }
        m_skipping = found < 0;
        skip(bytes.size());
        if (isLine)
            return true;
    }
    return false;
}

QByteArray LineBuffer::find(QByteArrayView beginning) const
{
    const QMutexLocker lock(&m_lock);
    qsizetype begin = m_read;
    for (const QByteArray &block : m_blocks) {
        for (qsizetype end; (end = block.indexOf('\n', begin) + 1) > 0; begin = end)
            if (const auto line = QByteArrayView(block).sliced(begin, end - begin);
                line.startsWith(beginning))
                return line.toByteArray();
        begin = 0;
    }
    return {};
}

void LineBuffer::skip(qsizetype bytes)
{
    m_read += bytes;
    m_unread -= bytes;
    if (m_read < m_blocks.front().size())
        return;
    m_blocks.pop_front();
    m_read = 0;
}

qsizetype LineBuffer::unread() const
{
    const QMutexLocker lock(&m_lock);
    return m_unread;
}

void LineBuffer::take(LineBuffer &other)
{
    const std::scoped_lock lock(m_lock, other.m_lock);
    m_blocks = std::exchange(other.m_blocks, {});
    m_read = std::exchange(other.m_read, 0);
    m_unread = std::exchange(other.m_unread, 0);
    m_skipping = std::exchange(other.m_skipping, false);
}

void LineBuffer::clear()
{
    const QMutexLocker lock(&m_lock);
    m_blocks.clear();
    m_read = m_unread = 0;
    m_skipping = false;
}
