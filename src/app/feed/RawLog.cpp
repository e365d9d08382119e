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

/// "race.log", or the first of "race_1.log", "race_2.log", ... that does not exist.
QString freeName(const QString &path)
{
    QString name = path;
    for (int number = 1; QFileInfo::exists(name); ++number)
        name = changeExtension(path, u"_%1.log"_qs.arg(number));
    return name;
}

QByteArray lineOf(const QString &text)
{
    return toAnsi(text) + "\r\n";
}

/// All of it or nothing.
bool appendFile(const QString &from, const QString &to)
{
    constexpr qint64 BlockSize = 1024 * 1024;
    QFile source(from), target(to);
    if (!source.open(QIODevice::ReadOnly) || !append(target))
        return false;
    const qint64 size = target.size();
    for (qint64 left = source.size(); left > 0; left -= BlockSize)
        target.write(source.read(BlockSize));
    const bool isWhole = target.size() == size + source.size();
    if (!isWhole)
        target.resize(size);
    return isWhole;
}

} // namespace

bool RawLog::open(const QString &path, const FirstLine &first)
{
    const QMutexLocker lock(&m_lock);
    return openFile(path, first);
}

QString RawLog::openNext(const QString &finalName, const QString &path, const FirstLine &first)
{
    const QMutexLocker lock(&m_lock);
    m_file->close(); // not every system renames open files
    const QString ended = renameLog(m_file->fileName(), finalName);
    if (!openFile(path, first)) {
        m_file->setFileName(ended);
        append(*m_file);
    }
    return ended;
}

bool RawLog::openFile(const QString &path, const FirstLine &first)
{
    auto file = std::make_unique<QFile>(path);
    QString line = file->exists() ? first.ofExisting : first.ofNew;
    if (!append(*file)) {
        file->setFileName(freeName(path));
        line = first.afterFailure;
        if (!append(*file))
            return false;
    }
    m_file = std::move(file);
    if (!line.isEmpty())
        m_file->write(lineOf(line));
    return true;
}

void RawLog::close()
{
    const QMutexLocker lock(&m_lock);
    m_file->close();
}

bool RawLog::isOpen() const
{
    const QMutexLocker lock(&m_lock);
    return m_file->isOpen();
}

QString RawLog::fileName() const
{
    const QMutexLocker lock(&m_lock);
    return m_file->fileName();
}

void RawLog::write(QByteArrayView lines)
{
    const QMutexLocker lock(&m_lock);
    if (m_file->isOpen())
        m_file->write(lines.data(), lines.size());
}

void RawLog::writeLine(const QString &text)
{
    write(lineOf(text));
}

void appendToLog(const QString &path, const QString &text)
{
    if (QFile file(path); file.exists() && append(file))
        file.write(lineOf(text));
}

QString renameLog(const QString &from, const QString &to)
{
    if (!QFileInfo::exists(to))
        return QFile::rename(from, to) ? to : from;
    // The same file may be spelt in two ways.
    const bool isMoved =
        QFileInfo(from) == QFileInfo(to) || (appendFile(from, to) && QFile::remove(from));
    return isMoved ? to : from;
}
