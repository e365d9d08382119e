#pragma once

#include <QFile>
#include <QMutex>

/// A log of the lines that the timing server sent, with the program's own comments between them.
/// The input thread writes the lines, the UI thread opens, closes and comments. What is written is
/// in the file at once.
class RawLog
{
public:
    /// Goes on behind an existing file; a new one begins with the header. A file that can't be
    /// opened stays as it is, and a free name is taken: then the second header tells.
    void open(const QString &path, const QString &header, const QString &headerAfterFailure);
    void close();
    bool isOpen() const;
    QString fileName() const; ///< of the log that is or was last open

    void write(QByteArrayView lines); ///< as received
    void writeLine(const QString &text);

private:
    mutable QMutex m_lock;
    QFile m_file;
};

/// Gives a closed log its final name. A file of that name goes on with it, and nothing is ever
/// replaced: the name that the log has now.
QString moveLog(const QString &from, const QString &to);
