#pragma once

#include <QByteArray>
#include <QString>

/// Keeps a file for this program, by another one beside it. However the program ends, nothing of
/// the lock is left but that file, which the next one takes over.
class FileLock
{
public:
    static inline const QString Ending = QStringLiteral(".lock"); ///< of the file beside it

    explicit FileLock(const QString &file);
    ~FileLock();
    Q_DISABLE_COPY_MOVE(FileLock)

    bool isRefused() const { return m_isRefused; } ///< another one has it

private:
    QByteArray m_name;
    int m_descriptor = -1;
    bool m_isRefused = false;
};
