#include "FileLock.h"

#include <QFile>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

FileLock::FileLock(const QString &file) : m_name(QFile::encodeName(file + Ending))
{
    // Not on the file itself: it may be replaced, and closing a database here would end the locks
    // that SQLite has on it.
    for (bool isThere = false; !isThere;) {
        m_descriptor = ::open(m_name, O_RDWR | O_CREAT | O_CLOEXEC, 0666);
        if (m_descriptor < 0)
            return; // a folder that nobody writes to
        m_isRefused = flock(m_descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
        // Whoever had the lock until now has removed its file.
        struct stat own, named;
        isThere = fstat(m_descriptor, &own) == 0 && stat(m_name, &named) == 0
            && own.st_ino == named.st_ino;
        if (isThere && !m_isRefused)
            return;
        ::close(m_descriptor);
        m_descriptor = -1;
    }
}

FileLock::~FileLock()
{
    if (m_descriptor < 0)
        return;
    unlink(m_name);
    ::close(m_descriptor);
}
