#pragma once

#include <QByteArray>
#include <QMutex>

#include <deque>

/// The feed lines that wait to be decoded: the input thread, a replay or a test appends, the UI
/// thread takes them one by one.
class LineBuffer
{
public:
    /// Longer ones are logged and skipped.
    static constexpr int LongestLine = 1 << 20;

    void append(QByteArrayView bytes);
    /// The next complete line with its line end; false while there is none.
    bool takeLine(QByteArray &line);
    /// The first complete line that begins so; empty when there is none.
    QByteArray find(QByteArrayView beginning) const;
    /// Bytes that wait, complete or not.
    qsizetype unread() const;
    void clear();
    /// Takes over what waits in the other one, which is empty then.
    void take(LineBuffer &other);

private:
    void skip(qsizetype bytes);

    mutable QMutex m_lock;
    /// A line lies in one block. A day of racing may wait here, and nothing moves it.
    std::deque<QByteArray> m_blocks;
    qsizetype m_read = 0; ///< of the first block
    qsizetype m_unread = 0;
    bool m_skipping = false; ///< the rest of a line that is too long comes next
};

extern LineBuffer InputBuffer;
