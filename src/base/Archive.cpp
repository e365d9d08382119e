/*
 * Packs files into zip archives, lists what they hold and unpacks them, all through libzip.
 * Packing takes a list such as findFiles() makes, and libzip reads those files only when the
 * archive is closed. Listing and unpacking share entriesOf(), which brings the names into one form
 * before masks or folders are compared with them. Unpacking looks at all chosen entries before it
 * writes the first one, so a refused archive leaves nothing behind.
 */
#include "Archive.h"

#include "FileWriting.h"
#include "TextLiterals.h"

#include <QDir>
#include <QDirIterator>

#include <zip.h>

#include <memory>

namespace {

using ZipArchive = std::unique_ptr<zip_t, decltype(&zip_discard)>;
using ZipFile = std::unique_ptr<zip_file_t, decltype(&zip_fclose)>;

// Holds copies, so a list of entries can outlive its archive, as it does in filesInArchive().
struct Entry
{
    zip_uint64_t index;
    QString name;
    qint64 size;
};

ZipArchive openArchive(const QString &path, int flags, QString &reason)
{
    int code = 0;
    ZipArchive archive(zip_open(QFile::encodeName(path).constData(), flags, &code), zip_discard);
    if (!archive) {
        zip_error_t error;
        zip_error_init_with_code(&error, code);
        reason = QString::fromLocal8Bit(zip_error_strerror(&error));
        zip_error_fini(&error);
    }
    return archive;
}

QString errorText(const ZipArchive &archive)
{
    return QString::fromLocal8Bit(zip_strerror(archive.get()));
}

/// The files in the archive, without its folders.
std::vector<Entry> entriesOf(const ZipArchive &archive)
{
    std::vector<Entry> entries;
    const zip_int64_t count = archive ? zip_get_num_entries(archive.get(), 0) : 0;
    for (zip_int64_t index = 0; index < count; ++index) {
        zip_stat_t entry;
        if (zip_stat_index(archive.get(), index, 0, &entry) != 0)
            continue;
        // Some programs write "\" between folders.
        const QString name = QString::fromUtf8(entry.name).replace(u'\\', u'/');
        if (!name.endsWith(u'/'))
            entries.push_back({entry.index, QDir::cleanPath(name), qint64(entry.size)});
    }
    return entries;
}

// Expects a name from cleanPath(), which brings whatever leads out of the folder to the front:
// "a/../../b" arrives as "../b".
bool liesOutside(const QString &name)
{
    return QDir::isAbsolutePath(name) || name == u".." || name.startsWith(u"../");
}

Outcome extractFile(const ZipArchive &archive, const Entry &entry, const QString &path)
{
    const ZipFile source(zip_fopen_index(archive.get(), entry.index, 0), zip_fclose);
    if (!source)
        return {false, errorText(archive)};
    QDir().mkpath(QFileInfo(path).path());
    return writeFile(path, [&](QIODevice &target) {
        QByteArray block(256 * 1024, Qt::Uninitialized);
        qint64 left = entry.size; // what the limit was checked against
        zip_int64_t size;
        // A block larger than what is left ends the loop unwritten, so an entry that unpacks to
        // more than its stated size puts no more than that size into the target.
        while ((size = zip_fread(source.get(), block.data(), block.size())) > 0 && size <= left) {
            left -= size;
            if (target.write(block.data(), size) != size)
                return Outcome{false};
        }
        // Whole only when reading ended without an error (0, not -1) and brought exactly the
        // stated size.
        return size == 0 && left == 0 ? Outcome{true}
                                      : Outcome{false, u"The file is damaged in the archive"_qs};
    });
}

} // namespace

// A file that matches two masks is in the list twice; ZIP_FL_OVERWRITE in createArchive() makes
// one entry of it.
std::vector<ArchiveFile> findFiles(const QString &folder, const QStringList &masks,
                                   bool withSubfolders)
{
    const QDir top(folder);
    std::vector<ArchiveFile> files;
    for (const QString &mask : masks) {
        QDirIterator found(folder, {mask}, QDir::Files,
                           withSubfolders ? QDirIterator::Subdirectories
                                          : QDirIterator::NoIteratorFlags);
        while (found.hasNext()) {
            const QString path = found.next();
            files.push_back({path, top.relativeFilePath(path)});
        }
    }
    return files;
}

Outcome createArchive(const QString &path, const std::vector<ArchiveFile> &files)
{
    if (files.empty())
        return {false, u"There are no files to pack"_qs};
    QString reason;
    ZipArchive archive = openArchive(path, ZIP_CREATE | ZIP_TRUNCATE, reason);
    if (!archive)
        return {false, reason};
    for (const ArchiveFile &file : files) {
        zip_source_t *source =
            zip_source_file(archive.get(), QFile::encodeName(file.path).constData(), 0, -1);
        const zip_int64_t index = zip_file_add(archive.get(), file.name.toUtf8().constData(),
                                               source, ZIP_FL_OVERWRITE | ZIP_FL_ENC_UTF_8);
        // libzip owns the source only once the file is added. After a failure it still has to be
        // freed here.
        if (index < 0) {
            zip_source_free(source);
            return {false, file.path + u": "_qs + errorText(archive)};
        }
        zip_set_file_compression(archive.get(), index, ZIP_CM_DEFLATE, 9);
    }
    // The files are read here, and the archive takes its place when it is whole.
    if (zip_close(archive.get()) != 0)
        return {false, errorText(archive)};
    // A successful zip_close() has freed the archive, so the pointer must not reach zip_discard().
    // After a failed one it has to, and the returns above see to that.
    archive.release();
    return {true};
}

QStringList filesInArchive(const QString &path, const QString &mask)
{
    QString reason;
    QStringList names;
    for (const Entry &entry : entriesOf(openArchive(path, ZIP_RDONLY, reason))) {
        if (QDir::match(mask, QFileInfo(entry.name).fileName()))
            names += entry.name;
    }
    return names;
}

Outcome extractArchive(const QString &path, const QString &folder, qint64 limit,
                       const QStringList &masks)
{
    QString reason;
    const ZipArchive archive = openArchive(path, ZIP_RDONLY, reason);
    if (!archive)
        return {false, reason};
    std::vector<Entry> entries = entriesOf(archive);
    // The masks see only the last part of a name: "*.ini" also takes "cars/a.ini".
    std::erase_if(entries, [&masks](const Entry &entry) {
        return !QDir::match(masks, QFileInfo(entry.name).fileName());
    });
    for (const Entry &entry : entries) {
        if (liesOutside(entry.name))
            return {false, entry.name + u": The file would lie outside the folder"_qs};
        // A stated size beyond the range of qint64 arrives here as a negative one.
        if (entry.size < 0 || entry.size > limit)
            return {false, u"The archive holds more than it may"_qs};
        // The limit is for the sum: out of 100, an entry of 60 leaves 40, and one of 50 after it
        // is refused.
        limit -= entry.size;
    }
    for (const Entry &entry : entries) {
        const Outcome outcome = extractFile(archive, entry, QDir(folder).filePath(entry.name));
        if (!outcome)
            return {false, entry.name + u": "_qs + outcome.reason};
    }
    return {true};
}
