#pragma once

#include "Limits.h"
#include "Outcome.h"

#include <QStringList>

#include <vector>

/// Zip archives. Everything here works on files alone, so a job can do it.

/// A file on its way into an archive.
struct ArchiveFile
{
    QString path;
    QString name; ///< in the archive, with "/" between folders
};

/// The files of a folder that match one of the masks ("*.ini"), named by their place in it.
std::vector<ArchiveFile> findFiles(const QString &folder, const QStringList &masks,
                                   bool withSubfolders = false);

/// Packs the files into a new archive. A file that was there before is replaced by the finished
/// one.
Outcome createArchive(const QString &path, const std::vector<ArchiveFile> &files);

/// The files in an archive that match the mask, in its order; none when it can't be read.
QStringList filesInArchive(const QString &path, const QString &mask = QStringLiteral("*"));

/// Unpacks the files that match one of the masks into the folder, over files of the same names. An
/// archive that holds more than the limit or names a place outside the folder is refused as a
/// whole.
Outcome extractArchive(const QString &path, const QString &folder,
                       qint64 limit = Limits::InflatedBytes,
                       const QStringList &masks = {QStringLiteral("*")});
