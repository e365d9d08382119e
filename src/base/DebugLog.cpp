#include "DebugLog.h"

LineLog DebugLog;

bool LineLog::open(const QString &path, QIODevice::OpenMode mode)
{
    const QMutexLocker lock(&m_mutex);
    m_file.close();
    m_file.setFileName(path);
    return m_file.open(QIODevice::WriteOnly | mode);
}

void LineLog::close()
{
    const QMutexLocker lock(&m_mutex);
    m_file.close();
}

void LineLog::write(const QString &line)
{
    const QMutexLocker lock(&m_mutex);
    if (!m_file.isOpen())
        return;
    m_file.write(line.toUtf8() + "\r\n");
    m_file.flush();
}
