#include "RawLog.h"

#include "AnsiText.h"
#include "Paths.h"
#include "TextLiterals.h"

#include <QFileInfo>

namespace {

bool append(QFile &file)
{
    return file.open(QIODevice::Append | QIODevice::Unbuffered);
}

QString freeName(const QString &path)
{
    const QString extension = u'.' + QFileInfo(path).suffix();
    QString name = path;
    for (int number = 1; QFileInfo::exists(name); ++number)
        name = changeExtension(path, u"_%1%2"_qs.arg(QString::number(number), extension));
    return name;
}

} // namespace

void RawLog::open(const QString &path, const QString &header, const QString &headerAfterFailure)
{
    close();
    bool isNew = !QFileInfo::exists(path);
    bool failed = false;
    {
        const QMutexLocker lock(&m_lock);
        m_file.setFileName(path);
        if (!append(m_file)) {
            m_file.setFileName(freeName(path));
            isNew = failed = append(m_file);
        }
    }
    if (isNew)
        writeLine(failed ? headerAfterFailure : header);
}

void RawLog::close()
{
    const QMutexLocker lock(&m_lock);
    m_file.close();
}

bool RawLog::isOpen() const
{
    const QMutexLocker lock(&m_lock);
    return m_file.isOpen();
}

QString RawLog::fileName() const
{
    const QMutexLocker lock(&m_lock);
    return m_file.fileName();
}

void RawLog::write(QByteArrayView lines)
{
    const QMutexLocker lock(&m_lock);
    if (m_file.isOpen())
        m_file.write(lines.data(), lines.size());
}

void RawLog::writeLine(const QString &text)
{
    write(toAnsi(text) + "\r\n");
}

QString moveLog(const QString &from, const QString &to)
{
    if (from == to || from.isEmpty())
        return from;
    if (!QFileInfo::exists(to))
        return QFile::rename(from, to) ? to : from;
    QFile source(from);
    QFile target(to);
    if (!source.open(QIODevice::ReadOnly) || !append(target))
        return from;
    const qint64 end = target.size();
    while (!source.atEnd()) {
        const QByteArray block = source.read(1 << 20);
        if (block.isEmpty() || target.write(block) != block.size()) {
            target.resize(end);
            return from;
        }
    }
    source.remove();
    return to;
}
