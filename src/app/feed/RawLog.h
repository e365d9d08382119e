#pragma once

#include <QDateTime>
#include <QFile>
#include <QMutex>

#include <atomic>
#include <map>
#include <memory>

/// A log of the lines that the timing server sent, with the program's own comments between them.
/// The input thread writes the lines, the UI thread comments, and either may go on in another file:
/// no line falls between two files. What is written is in the file at once. What finds no room
/// on the disk waits in memory, and goes there with a later line.
class RawLog
{
public:
    /// What a file begins with here; an empty text is not written.
    struct FirstLine
    {
        QString ofNew;
        QString ofExisting;
        QString afterFailure; ///< the file can't be opened: one of a free name takes its place
    };
    /// Goes on in this file, behind what it holds. False when no file can be opened: the present
    /// one stays in use. Without one the lines wait until this can be opened.
    bool open(const QString &path, const FirstLine &first);
    /// The same, but the present file is renamed before, as by renameLog, to the own name. The name
    /// that it has now.
    QString openNext(const QString &finalName, const QString &path, const FirstLine &first);
    void close();
    /// When the last line was written that an earlier start of the program has left in this log.
    QDateTime lastFormerLine(const QString &file) const;
    bool isOpen() const; ///< it takes lines, which may have to wait
    QString fileName() const; ///< of the log that is or was last open
    /// The name that stands for this one here. Two copies of the program in a folder log the same
    /// lines: whichever finds a log in use has files of its own from then on.
    QString ownName(const QString &path) const;

    void write(QByteArrayView lines); ///< as received
    void writeLine(const QString &text);
    bool hasUnwrittenLines(); ///< after another try
    /// Somebody has deleted the open file, or moved it away: another one takes its name. True when
    /// that was so.
    bool replaceLostFile();

private:
    struct Unwritten
    {
        QString file;
        QByteArray lines;
    };
    void put(QByteArrayView lines);
    void keep(QByteArrayView lines);
    void catchUp();
    bool openFile(const QString &path, const FirstLine &first);
    void waitFor(const QString &path, const FirstLine &first);

    mutable QMutex m_lock;
    QString m_path; ///< as it was asked for; empty = no log is open
    std::unique_ptr<QFile> m_file = std::make_unique<QFile>(); ///< closed while it can't be opened
    std::map<QString, QDateTime> m_formerLines; ///< the last ones in the files that were opened
    QList<Unwritten> m_unwritten;
    std::atomic_int m_copy = 0; ///< 0 = the first in the folder
    qint64 m_lostLines = 0; ///< for which there was no room in memory either
};

/// One more line for a log that has ended.
void appendToLog(const QString &path, const QString &text);
/// Gives a log that has ended its final name. An older log of that name is never replaced: the
/// lines go behind its own. The name that the log has now.
QString renameLog(const QString &from, const QString &to);
