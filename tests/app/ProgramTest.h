#pragma once

#include "DisplaySettings.h"
#include "LineBuffer.h"
#include "MainParts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "ScriptedDialogs.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "TemporaryDataFolder.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QListWidget>
#include <QThreadPool>

/// The program's parts in a data folder of their own.
class ProgramTest : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        DatabaseFolder = LogFolder = DataFolder;
        ASSERT_TRUE(OpenSessionDatabase(u"test.abs"_qs, true));
    }
    void TearDown() override
    {
        m_program.reset();
        QThreadPool::globalInstance()->waitForDone(); // files may still be written
        CloseSessionDatabase();
        InputBuffer.clear();
        setClockForTests();
        ResetModel();
    }
    MainParts &program()
    {
        if (!m_program)
            m_program = std::make_unique<MainParts>();
        return *m_program;
    }
    /// Lets events be handled until it is so; false when that takes too long.
    template <class Condition>
    static bool waitFor(Condition isSo, int milliseconds = 10000)
    {
        QElapsedTimer timer;
        timer.start();
        while (!isSo() && timer.elapsed() < milliseconds)
            QCoreApplication::processEvents(); // once: steps can be seen
        return isSo();
    }
    /// In as many bursts as it takes.
    void decodeInput()
    {
        const auto isDecoded = [this] {
            program().input.ProcessInputBuffer();
            return InputBuffer.unread() == 0 && !program().input.isJoining();
        };
        EXPECT_TRUE(waitFor(isDecoded, 120'000));
    }
    QStringList announcements()
    {
        QStringList texts;
        const QListWidget &list = *program().window.lstAnnouncements;
        for (int row = 0; row < list.count(); ++row)
            texts += list.item(row)->text();
        return texts;
    }
    bool isAnnounced(const QString &text) { return !announcements().filter(text).isEmpty(); }
    static QByteArray bytesOf(const QString &path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    /// In the data folder; its path.
    static QString writeFile(const QString &name, const QByteArray &bytes)
    {
        QFile file(DataFolder + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    }

    TemporaryDataFolder m_dataFolder;
    std::unique_ptr<MainParts> m_program;
};
