#pragma once

#include <QFile>
#include <QString>

/// A text file of single lines, each on disk before the next one is written. A log that is not
/// open swallows its lines.
class LineLog
{
public:
    bool open(const QString &path);
    void close();
    bool isOpen() const { return m_file.isOpen(); }
    QString path() const { return m_file.fileName(); }
    void write(const QString &line);

private:
    QFile m_file;
};

/// The program's own log: failed steps, connections, notes of the decoders.
extern LineLog DebugLog;
