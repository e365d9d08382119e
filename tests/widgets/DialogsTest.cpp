/*
 * Tests the blocking dialog calls from inside their own event loops. Each test queues a zero timer
 * before the call; it fires once the dialog is open, looks at it and ends it so that the call
 * returns, and variables captured by reference carry the findings out to the checks that follow.
 */
#include "Dialogs.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QFile>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <fcntl.h>
#include <gtest/gtest.h>

namespace {

TEST(Dialogs, listingAFolderLeavesTheLocksOnItsFiles)
{
    const QTemporaryDir folder;
    QFile database(folder.filePath(u"Race.abs"_qs));
    ASSERT_TRUE(database.open(QIODevice::ReadWrite));
    database.write("SQLite format 3");
    database.flush();
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    ASSERT_EQ(fcntl(database.handle(), F_SETLK, &lock), 0);

    bool isListed = false;
    QTimer::singleShot(0, [&] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        const auto *files = dialog->findChild<QFileSystemModel *>();
        isListed = files && QTest::qWaitFor([&] {
                       return !files->type(files->index(database.fileName())).isEmpty();
                   });
        dialog->reject();
    });
    dialogs().openFile({.filter = u"Database|*.abs"_qs, .folder = folder.path()});
    EXPECT_TRUE(isListed);
    // Asked as another program would: by a lock of the open file
    lock.l_type = F_WRLCK;
    // F_OFD_GETLK requires l_pid to be 0. A POSIX record lock is dropped as soon as its process
    // closes any descriptor of the file, so after such a close the kernel would answer F_UNLCK
    // here.
    lock.l_pid = 0;
    ASSERT_EQ(fcntl(database.handle(), F_OFD_GETLK, &lock), 0);
    EXPECT_EQ(lock.l_type, F_WRLCK);
}

TEST(Dialogs, aMessageStandsOverTheQuestionThatIsOpen)
{
    const QWidget *question = nullptr, *owner = nullptr;
    QTimer::singleShot(0, [&] {
        QPointer asked = QApplication::activeModalWidget();
        question = asked;
        QApplication::setActiveWindow(nullptr); // but one of another program
        // Queued before message() blocks, this fires in the message's loop, when the message and
        // no longer the question is the active modal widget.
        QTimer::singleShot(0, [&] {
            QWidget *message = QApplication::activeModalWidget();
            owner = message->parentWidget();
            message->close();
        });
        dialogs().message(u"The disk is full"_qs);
        asked->close();
    });
    dialogs().ask({u"Close Velorin?"_qs});
    EXPECT_TRUE(question);
    EXPECT_EQ(owner, question);
}

} // namespace
