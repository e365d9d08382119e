#pragma once

#include <QFile>
#include <QMutex>

/// The log of every line that the timing server sent, with the program's own comment and status
/// records. The input thread writes the lines, the UI thread opens, closes and comments: a lock of
/// its own keeps them apart.
class RawLog
{
public:
    /// Appends to an existing file. The header goes into a new one, the other header into one that
    /// could not be appended to and got a free name.
    bool open(const QString &path, const QString &newHeader, const QString &failedHeader);
    void close();
    bool isOpen() const;
    QString fileName() const; ///< of the log that is or was last open

    void writeLine(QByteArrayView line); ///< as received, with its line end
    void writeText(const QString &text); ///< a record of the program's own; adds the line end
    /// Gives the closed log another name. It never replaces a file: it is appended to one of that
    /// name, or keeps its own.
    bool moveTo(const QString &path);

private:
    mutable QMutex m_lock;
    QFile m_file;
};
