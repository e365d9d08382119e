#include "RawLog.h"

#include "AnsiText.h"
#include "Paths.h"
#include "TextLiterals.h"

#include <QDir>
#include <QFileInfo>

#include <cerrno>
#include <sys/file.h>
#include <sys/stat.h>

namespace {

constexpr qsizetype MostUnwrittenBytes = 64 << 20; ///< hours of a busy feed

bool append(QFile &file)
{
    return file.open(QIODevice::Append | QIODevice::Unbuffered);
}

/// Keeps the log for this copy of the program while it is open: two copies would write every line
/// twice. False when another one has it.
bool lock(const QFile &file)
{
    return flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

/// As a crash leaves a log.
bool endsInsideLine(const QString &path)
{
    QFile file(path);
    return file.size() > 0 && file.open(QIODevice::ReadOnly) && file.seek(file.size() - 1)
        && file.read(1) != "\n";
}

/// As many whole lines as there is room for; their size.
qsizetype writeLines(QFile &file, QByteArrayView lines)
{
    const qsizetype written = std::max<qint64>(0, file.write(lines.data(), lines.size()));
    if (written == lines.size())
        return written;
    const qsizetype whole = lines.first(written).lastIndexOf('\n') + 1;
    // A part of a line that can't be taken back is completed by the next try.
    return whole == written || file.resize(file.size() - (written - whole)) ? whole : written;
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
    if (!source.open(QIODevice::ReadOnly) || !append(target) || !lock(target))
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
    if (openFile(path, first))
        return true;
    if (!m_file->isOpen())
        waitFor(path, first);
    return false;
}

/// It can't be opened yet, which catchUp() tries again.
void RawLog::waitFor(const QString &path, const FirstLine &first)
{
    m_path = path;
    m_file->setFileName(ownName(path));
    if (const QString line = m_file->exists() ? first.ofExisting : first.ofNew; !line.isEmpty())
        keep(lineOf(line));
}

QString RawLog::openNext(const QString &finalName, const QString &path, const FirstLine &first)
{
    const QMutexLocker lock(&m_lock);
    m_file->close(); // not every system renames open files
    const QString ended = renameLog(m_file->fileName(), ownName(finalName));
    for (Unwritten &unwritten : m_unwritten)
        if (unwritten.file == m_file->fileName())
            unwritten.file = ended;
    if (!openFile(path, first)) {
        m_file->setFileName(ended);
        if (!append(*m_file))
            waitFor(path, first);
    }
    return ended;
}

bool RawLog::openFile(const QString &path, const FirstLine &first)
{
    flock(m_file->handle(), LOCK_UN); // it may be opened anew
    std::unique_ptr<QFile> file;
    bool isNew = false, isOpen = false;
    for (;; ++m_copy) {
        file = std::make_unique<QFile>(ownName(path));
        isNew = !file->exists();
        isOpen = append(*file);
        if (!isOpen || lock(*file))
            break;
    }
    if (!isOpen) {
        file->setFileName(freeName(path));
        if (!append(*file)) {
            lock(*m_file);
            return false;
        }
        lock(*file);
    }
    const QString line = !isOpen ? first.afterFailure : isNew ? first.ofNew : first.ofExisting;
    const bool isWaitedFor = !m_file->isOpen() && path == m_path;
    const QString waitedFor = isWaitedFor ? m_file->fileName() : QString();
    m_path = path;
    m_file = std::move(file);
    m_formerLines.try_emplace(m_file->fileName(), QFileInfo(*m_file).lastModified());
    const bool isTorn = endsInsideLine(m_file->fileName());
    if (m_unwritten.isEmpty() && isTorn)
        put("\r\n");
    for (auto &[name, lines] : m_unwritten) {
        if (name != waitedFor)
            continue;
        name = m_file->fileName();
        if (isTorn)
            lines.prepend("\r\n");
    }
    if (!line.isEmpty())
        put(lineOf(line));
    return true;
}

void RawLog::close()
{
    const QMutexLocker lock(&m_lock);
    catchUp();
    m_file->close();
    m_path.clear();
}

QDateTime RawLog::lastFormerLine(const QString &file) const
{
    const QMutexLocker lock(&m_lock);
    const auto found = m_formerLines.find(file);
    return found == m_formerLines.end() ? QFileInfo(file).lastModified() : found->second;
}

bool RawLog::isOpen() const
{
    const QMutexLocker lock(&m_lock);
    return !m_path.isEmpty();
}

QString RawLog::fileName() const
{
    const QMutexLocker lock(&m_lock);
    return m_file->fileName();
}

QString RawLog::ownName(const QString &path) const
{
    return m_copy > 0 ? changeExtension(path, u"_copy%1.log"_qs.arg(m_copy)) : path;
}

void RawLog::write(QByteArrayView lines)
{
    const QMutexLocker lock(&m_lock);
    if (!m_path.isEmpty())
        put(lines);
}

bool RawLog::hasUnwrittenLines()
{
    const QMutexLocker lock(&m_lock);
    catchUp();
    return !m_unwritten.isEmpty() || (!m_path.isEmpty() && !m_file->isOpen());
}

bool RawLog::replaceLostFile()
{
    const QMutexLocker lock(&m_lock);
    const QString name = m_file->fileName();
    struct stat own, named;
    if (!m_file->isOpen() || fstat(m_file->handle(), &own) != 0)
        return false;
    const bool isNamed = stat(QFile::encodeName(name), &named) == 0;
    if (isNamed ? own.st_ino == named.st_ino : errno != ENOENT)
        return false;
    QDir().mkpath(QFileInfo(name).path());
    // What was deleted can be read as long as it is open.
    QFile deleted(u"/proc/self/fd/%1"_qs.arg(m_file->handle()));
    if (own.st_nlink == 0 && own.st_size > 0 && deleted.open(QIODevice::ReadOnly))
        m_unwritten.prepend({freeName(name), deleted.readAll()});
    m_file->close();
    catchUp();
    return true;
}

void RawLog::put(QByteArrayView lines)
{
    catchUp();
    const bool isReady = m_unwritten.isEmpty() && m_file->isOpen();
    keep(isReady ? lines.sliced(writeLines(*m_file, lines)) : lines);
}

void RawLog::keep(QByteArrayView lines)
{
    if (lines.isEmpty())
        return;
    qsizetype size = lines.size();
    for (const Unwritten &unwritten : std::as_const(m_unwritten))
        size += unwritten.lines.size();
    if (!m_unwritten.isEmpty() && (m_lostLines > 0 || size > MostUnwrittenBytes))
        m_lostLines += lines.count('\n');
    else if (!m_unwritten.isEmpty() && m_unwritten.last().file == m_file->fileName())
        m_unwritten.last().lines.append(lines);
    else
        m_unwritten.append({m_file->fileName(), lines.toByteArray()});
}

void RawLog::catchUp()
{
    if (!m_path.isEmpty() && !m_file->isOpen() && !openFile(QString(m_path), {}))
        return;
    while (!m_unwritten.isEmpty()) {
        auto &[path, lines] = m_unwritten.first();
        if (QFile file(path); append(file))
            lines.remove(0, writeLines(file, lines));
        else if (path != m_file->fileName()) // its folder is gone: rather here than nowhere
            path = m_file->fileName();
        if (!lines.isEmpty())
            return;
        if (m_unwritten.size() == 1 && m_lostLines > 0)
            lines = lineOf(u"*** %1 lines are missing here: the disk was full ***"_qs.arg(
                std::exchange(m_lostLines, 0)));
        else
            m_unwritten.removeFirst();
    }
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
