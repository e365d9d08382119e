#pragma once

#include <QByteArray>
#include <QMutex>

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
    /// Bytes that wait, complete or not.
    qsizetype unread() const;
    void clear();

private:
    mutable QMutex m_lock;
    QByteArray m_bytes;
    qsizetype m_read = 0; ///< what stands in front of it has been taken
    bool m_skipping = false; ///< the rest of a line that is too long comes next
};

extern LineBuffer InputBuffer;
