/*
 * Checks that guarded() turns an exception into a false result, a log line that can be read while
 * the log is still open, and a call of host().failed with the step's name.
 */
#include "Guarded.h"
#include "DebugLog.h"
#include "Host.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(Guarded, failedStepIsOnDiskAtOnceAndTheProgramGoesOn)
{
    QTemporaryDir folder;
    DebugLog.open(folder.filePath("debug.log"));
    QString failed;
    host().failed = [&failed](const QString &step, const QString &) { failed = step; };
    EXPECT_TRUE(guarded("Decode", [] { DebugLog.write("decoding"); }));
    EXPECT_FALSE(guarded("Refresh", [] { throw std::runtime_error("no car"); }));

    QFile log(DebugLog.path());
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    EXPECT_EQ(log.readAll().toStdString(), "decoding\r\n*** Error in Refresh: no car\r\n");
    EXPECT_EQ(failed, "Refresh");
    DebugLog.close();
    // The handler holds a reference to a local variable.
    host() = Host();
}
