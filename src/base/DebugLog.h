#pragma once

#include <QFile>
#include <QMutex>
#include <QString>

/// A text file of single lines, each on disk before the next one is written, from any thread. A
/// log that is not open swallows its lines.
class LineLog
{
public:
    /// Goes on behind the lines that are there; with QIODevice::Truncate it begins anew. The file
    /// is made with the first line.
    void open(const QString &path, QIODevice::OpenMode mode = QIODevice::Append);
    void close();
    bool isOpen() const { return !path().isEmpty(); }
    QString path() const { return m_file.fileName(); }
    void write(const QString &line);

private:
    QFile m_file;
    QIODevice::OpenMode m_mode;
    QMutex m_mutex;
};

/// The program's own log: failed steps, connections, notes of the decoders.
extern LineLog DebugLog;
