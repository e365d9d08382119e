#include "Compression.h"
#include "ProgramTest.h"
#include "Snapshot.h"
#include "StringGrid.h"

class InputLoopTest : public ProgramTest
{
protected:
    /// With "|" for the separator of TimeGear records.
    void decode(QByteArray line)
    {
        InputBuffer.append(line.replace('|', '\xA6') + "\r\n");
        decodeInput();
    }
};

TEST_F(InputLoopTest, whatRaceControlSaysIsAnnouncedOnce)
{
    decode("$M|N|1|TST1|6592A940||P|Pits are closed");
    decode("$M|N|1|TST1|6592A940||P|Pits are closed");
    decode("$A|N|1|TST1|1|A|M|6592A940|TEMP:75.5,98.1");
    decode("$A|N|1|TST1|2|A|M|6592A940|* for the timekeepers");
    decode("$A|N|1|TST1|3|A|M|6592A940|Debris");

    EXPECT_EQ(announcements(),
              QStringList({u"[3]12:00:00-> Debris"_qs, u"12:00:00 - Pits are closed"_qs}));
    EXPECT_EQ(SessionRecord.PitLaneStatus, u'C');
}

TEST_F(InputLoopTest, aRestoredSessionThatIsOverDoesNotEndAgain)
{
    program().logs.OpenNewLogFile();
    decode(R"($F,50,"00:30:00","10:05:00","00:05:00","Green ")");
    SessionRecord.TrackStatus = u"C"_qs;
    decode(R"($C,1,"GT")");
    EXPECT_TRUE(program().logs.log.isOpen());
}

TEST_F(InputLoopTest, aRaceThatEndsInABacklogIsSavedAsItEnded)
{
    decode("$B,8,\"Race\"\r\n"
           "$A,\"12\",\"12\",5,\"Ann\",\"Ash\",\"SUI\",1\r\n"
           "$F,50,\"00:30:00\",\"10:05:00\",\"00:05:00\",\"Green \"\r\n"
           "$G,1,\"12\",3,\"00:05:00.000\"\r\n"
           "$F,47,\"00:00:00\",\"10:05:01\",\"00:05:01\",\"Finish\"\r\n"
           "$F,47,\"00:00:00\",\"10:05:02\",\"00:05:02\",\"      \"");
    program().session.finishSaving();
    QThreadPool::globalInstance()->waitForDone();

    QFile file(DataFolder + u"Race_Race.bin"_qs);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    InflatingDevice snapshot(file);
    ResetModel();
    ASSERT_TRUE(ReadSessionSnapshot(snapshot));
    EXPECT_EQ(SessionRecord.RaceLaps, 3);
    EXPECT_EQ(SessionRecord.LapsToGo, 0);
}

TEST_F(InputLoopTest, anOvalLayoutStaysWhenTheFeedTellsNoKindOfTrack)
{
    MainMenu &menu = program().window.menu;
    menu.mnuPracticeOval.click();
    decode(R"($B,7,"Practice")");
    decode(R"($E,"TRACKNAME","Lakeside")");
    decode(R"($F,50,"00:30:00","10:05:00","00:05:00","Green ")");
    decode(R"($B,8,"Race")");
    decode(R"($E,"TRACKNAME","Lakeside")");
    EXPECT_TRUE(menu.mnuRaceOval.isChecked());
    EXPECT_TRUE(TrackRecord.IsOval);
}

TEST_F(InputLoopTest, theLiveSectionsFollowATrackOfAsManyOthers)
{
    program().show();
    decode(R"($B,1,"Race")");
    decode(R"($T,"Park","R","2.0",2,"S1","T1","T2",63360,"S2","T2","T1",63360)");
    const TStringGrid &sections = *program().window.sections.sgdLiveSections;
    ASSERT_GT(sections.columnTitled(u"S2"_qs), 0);
    decode(R"($T,"Park","R","2.0",2,"S1","T1","T2",63360,"S3","T2","T1",63360)");
    EXPECT_GT(sections.columnTitled(u"S3"_qs), 0);
}
