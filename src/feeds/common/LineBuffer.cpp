#include "LineBuffer.h"

#include "AnsiText.h"
#include "DebugLog.h"
#include "TextLiterals.h"

LineBuffer InputBuffer;

void LineBuffer::append(QByteArrayView bytes)
{
    const QMutexLocker lock(&m_lock);
    if (m_read > m_bytes.size() / 2) { // rarely, since moving the rest costs
        m_bytes.remove(0, m_read);
        m_read = 0;
    }
    m_bytes.append(bytes);
}

bool LineBuffer::takeLine(QByteArray &line)
{
    const QMutexLocker lock(&m_lock);
    while (m_read < m_bytes.size()) {
        const qsizetype found = m_bytes.indexOf('\n', m_read);
        const qsizetype end = found < 0 ? m_bytes.size() : found + 1;
        const QByteArrayView bytes = QByteArrayView(m_bytes).sliced(m_read, end - m_read);
        const bool tooLong = bytes.size() > LongestLine;
        if (found < 0 && !tooLong && !m_skipping)
            return false;
        m_read = end;
        if (tooLong && !m_skipping)
            DebugLog.write(u"*** Endless line skipped: "_qs + fromAnsi(bytes.first(200)));
        if (!tooLong && !m_skipping) {
            line.resize(bytes.size());
            std::copy(bytes.begin(), bytes.end(), line.begin());
            return true;
        }
        m_skipping = found < 0;
    }
    return false;
}

qsizetype LineBuffer::unread() const
{
    const QMutexLocker lock(&m_lock);
    return m_bytes.size() - m_read;
}

void LineBuffer::clear()
{
    const QMutexLocker lock(&m_lock);
    m_bytes.clear();
    m_read = 0;
    m_skipping = false;
}
