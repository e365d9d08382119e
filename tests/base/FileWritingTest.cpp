#include "FileWriting.h"
#include "TextLiterals.h"

#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/resource.h>

#include <csignal>

TEST(FileWriting, keepsTheOldFileWhenTheNewOneFindsNoRoom)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"colors.ini"_qs);
    ASSERT_TRUE(writeFile(path, "old"));
    {
        // A limit on the size of files ends a write just as a full disk does.
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit small{1000, usual.rlim_max};
        const auto formerHandler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        const auto restore = qScopeGuard([&] {
            setrlimit(RLIMIT_FSIZE, &usual);
            std::signal(SIGXFSZ, formerHandler);
        });
        for (const int size : {3000, 300'000}) { // less and more than what Qt keeps back
            const Outcome written = writeFile(path, QByteArray(size, 'x'));
            EXPECT_FALSE(written) << size;
            EXPECT_TRUE(written.reason.contains(path)) << written.reason.toStdString();
        }
    }
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "old");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList(u"colors.ini"_qs));
}
