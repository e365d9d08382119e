#include "DebugLog.h"

LineLog DebugLog;

void LineLog::open(const QString &path, QIODevice::OpenMode mode)
{
    const QMutexLocker lock(&m_mutex);
    m_file.close();
    m_file.setFileName(path);
    m_mode = QIODevice::WriteOnly | mode;
}

void LineLog::close()
{
    const QMutexLocker lock(&m_mutex);
    m_file.close();
    m_file.setFileName({});
}

void LineLog::write(const QString &line)
{
    const QMutexLocker lock(&m_mutex);
    if (!isOpen() || (!m_file.isOpen() && !m_file.open(m_mode)))
        return;
    m_file.write(line.toUtf8() + "\r\n");
    m_file.flush();
}
