#include "ProgramTest.h"
#include "WindowKinds.h"

#include <QFileInfo>
#include <QListWidget>

/// The program from its start to its end, without a timing server.
class ProgramLifeTest : public ProgramTest
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        CloseSessionDatabase(); // the program opens its own
        SettingsFile settings(DataFolder + u"velorin.ini"_qs);
        settings.setText(u"Primary"_qs, u"Addr"_qs, u"127.0.0.1"_qs);
        settings.setText(u"Primary"_qs, u"Port"_qs, u"9"_qs);
        settings.update();
    }
    void race()
    {
        InputBuffer.append("$B,7,\"Race\"\r\n$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",1\r\n"
                           "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n");
        program().input.ProcessInputBuffer();
    }

    ScriptedDialogs m_dialogs;
};

TEST_F(ProgramLifeTest, endsWhenTheUserAgreesAndKeepsTheSession)
{
    program().show();
    TfrmMain &window = program().window;
    EXPECT_TRUE(program().feed.isRunning());
    EXPECT_TRUE(program().logs.log.isOpen());
    race();
    EXPECT_TRUE(program().input.SessionNeedsSaving);

    m_dialogs.answers = {Answer::No};
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(program().feed.isRunning());
    m_dialogs.answers = {Answer::Yes, Answer::No};
    EXPECT_TRUE(window.close());
    EXPECT_EQ(m_dialogs.asked,
              QStringList({u"Close Velorin?"_qs, u"Close Velorin?"_qs, u"Save Settings"_qs}));
    EXPECT_FALSE(program().feed.isRunning());
    EXPECT_FALSE(SessionDatabase.isOpen());
    EXPECT_FALSE(SettingsFile(DataFolder + u"velorin.ini"_qs).hasSection(u"frmMain"_qs));
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_GT(QFileInfo(DataFolder + u"Race_Race.bin"_qs).size(), 0);
}

TEST_F(ProgramLifeTest, aTabOfAnotherWindowClosesAlone)
{
    program().show();
    TfrmMain &window = program().window;
    Form *flags = windowFor(u"frmFlagTimes"_qs);
    const auto answerWith = [&](Answer answer) {
        flags->dockInto(*window.pgMaster);
        flags->bringUp();
        m_dialogs.answers = {answer, Answer::No};
        const bool closed = window.close();
        return std::pair(closed, flags->isDocked());
    };
    EXPECT_EQ(answerWith(Answer::Cancel), std::pair(false, true));
    EXPECT_EQ(answerWith(Answer::Yes), std::pair(false, false));
    EXPECT_FALSE(flags->isVisible());
    EXPECT_TRUE(answerWith(Answer::All).first);
}

TEST_F(ProgramLifeTest, aNewRunBeginsWithAnEmptySessionInItsOwnDatabase)
{
    program().show();
    race();
    InputBuffer.append("$C,1,\"GT\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n");
    program().input.ProcessInputBuffer();
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Race_RMON.abs"_qs);
    EXPECT_EQ(CompetitorList.size(), 1);

    InputBuffer.append("$B,95,\"Race\"\r\n$B,8,\"Practice 2\"\r\n$E,\"TRACKNAME\",\"Ring\"\r\n");
    program().input.ProcessInputBuffer();
    EXPECT_EQ(CompetitorList.size(), 0);
    EXPECT_EQ(QFileInfo(SessionDatabase.file()).fileName(), u"Practice 2_RMON.abs"_qs);
    EXPECT_TRUE(QFileInfo(program().logs.log.fileName()).fileName().startsWith(u"Practice 2("));
    const QString announced = u"Clear Data - New Session found. "_qs;
    EXPECT_EQ(program().window.lstAnnouncements->findItems(announced, Qt::MatchStartsWith).size(),
              1);
}
