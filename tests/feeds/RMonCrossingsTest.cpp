#include "CarPositions.h"
#include "ClearSession.h"
#include "Crossings.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "Fuel.h"
#include "Laps.h"
#include "LinePassages.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SessionLoad.h"
#include "Silence.h"

#include <QTime>

namespace {

constexpr int Start = 36'000'000; ///< ten o'clock

QByteArray time(int milliseconds)
{
    return QTime::fromMSecsSinceStartOfDay(milliseconds).toString(u"HH:mm:ss.zzz"_qs).toLatin1();
}

/// A car at a time line, so long after the start.
QByteArray crossing(const QByteArray &car, const QByteArray &line, int elapsed,
                    const QByteArray &role = {})
{
    return "$L,\"" + car + "\",\"" + line + "\",\"" + role + "\",\"06/14/2025\",\""
        + time(Start + elapsed) + "\",1,\"GT\"";
}

QByteArray heartbeat(int elapsed, const QByteArray &flag = "Green ")
{
    return "$F,9999,\"01:00:00\",\"" + time(Start + elapsed).first(8) + "\",\""
        + time(elapsed).first(8) + "\",\"" + flag + '"';
}

} // namespace

/// On a track with the pit lane along the control line: T1 T2 T3, P3 P1 P2.
class RMonCrossings : public FeedTest
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0))));
        decode("$T,\"Ring\",\"R\",3,5,\"LAP\",\"T1\",\"P1\",190080,\"S01\",\"T1\",\"T2\",63360,"
               "\"S02\",\"T2\",\"T3\",63360,\"S03\",\"T3\",\"T1\",63360,\"PIT\",\"P3\",\"P2\",0");
        SessionRecord.RunType = u"R"_qs;
        decode(heartbeat(1000));
    }

    static TCompetitorInfo &car(const QString &number = u"7"_qs)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
    static const TCrossingInfo &stored(int lap, const QString &line)
    {
        return car().LapList[lap].Crossings[FindOrAddTimeLine(line, false)];
    }
};

TEST_F(RMonCrossings, countLapsAtTheControlLine)
{
    struct
    {
        int sinceLastLap;
        QByteArray flag;
        int lap;
        int penalty = 0; ///< in the total time
    } const cases[] = {
        {4000, "Green ", 4}, // the race record of this passage came first
        {6000, "Green ", 5}, {90000, "Green ", 5, 100'000},
        {90000, "White", 5}, {90000, "Finish", 5},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.sinceLastLap);
        decode(crossing("7", "T3", 299'000));
        car().Laps = 3;
        car().CurrentLap = 4;
        car().LapList.growTo(4);
        car().LapList[3].ElapsedTime = 300'000;
        car().ElapsedTime = 300'000 + c.penalty;
        const int elapsed = 300'000 + c.sinceLastLap;
        decode(heartbeat(elapsed + 5000, c.flag));
        EXPECT_EQ(decode(crossing("7", "T1", elapsed, "SFT")).crossed, 0);
        EXPECT_EQ(car().CurrentLap, c.lap);
        EXPECT_EQ(stored(c.lap, u"T1"_qs).ElapsedTime, elapsed);
        EXPECT_EQ(car().LapStartTime, elapsed);
        CompetitorList.clear();
    }
    EXPECT_EQ(SessionRecord.FirstFinisher, 0) << "the first to finish";
}

/// Nobody sees the car end its third lap. The next passing or race record tells that the
/// timekeepers have counted it, or that they haven't.
TEST_F(RMonCrossings, belongToTheirLapThoughOnlyTheNextPassingTellsTheOneBefore)
{
    const auto sections = [](int lap) {
        QStringList times;
        for (const char *name : {"S01", "S02", "S03"})
            times += QString::number(
                sectionTime(car().LapList[lap], GetSectionIndex(QString::fromLatin1(name))));
        return times.join(u' ');
    };
    for (const auto &[isCounted, isRecordFirst] :
         {std::pair(true, false), {false, false}, {true, true}, {false, true}}) {
        SCOPED_TRACE(testing::Message() << isCounted << isRecordFirst);
        CompetitorList.clear();
        int elapsed = 1000;
        decode(crossing("7", "T1", elapsed, "SFT"));
        for (int lap = 1; lap <= 5; ++lap) {
            const int section = 20'000 + lap;
            decode(crossing("7", "T2", elapsed += section));
            decode(crossing("7", "T3", elapsed += section));
            elapsed += section;
            if (lap == 3)
                continue;
            decode(heartbeat(elapsed));
            const bool isTwice = lap == 4 && !isCounted;
            decode(crossing("7", "T1", elapsed, "SFT"));
            const QByteArray passing =
                "$J,\"7\",\"" + time((isTwice ? 6 : 3) * section) + "\",\"" + time(elapsed) + '"';
            const QByteArray record = "$G,1,\"7\","
                + QByteArray::number(lap - (lap > 3 && !isCounted)) + ",\"" + time(elapsed) + '"';
            decode(isRecordFirst ? record : passing);
            decode(isRecordFirst ? passing : record);
        }
        for (const bool isRebuilt : {false, true}) {
            SCOPED_TRACE(isRebuilt);
            if (isRebuilt)
                RebuildCompetitorCrossings(car(), true);
            EXPECT_EQ(sections(2), u"20002 20002 20002");
            if (isCounted) {
                EXPECT_EQ(sections(3), u"20003 20003 0");
            }
            EXPECT_EQ(sections(3 + isCounted), u"0 20004 20004");
            EXPECT_EQ(sections(4 + isCounted), u"20005 20005 20005");
        }
    }
}

TEST_F(RMonCrossings, beginNoLapWhenACarSpinsAtALine)
{
    decode(crossing("7", "T3", 160'000));
    car().Laps = 3;
    car().CurrentLap = 4;
    car().BestLapTime = 60'000;
    car().ElapsedTime = car().LapStartTime = 180'000;
    for (const int elapsed : {200'000, 250'000})
        decode(crossing("7", "T2", elapsed));
    EXPECT_EQ(car().CurrentLap, 4);
    decode(crossing("7", "T3", 270'000));
    decode(crossing("7", "T2", 310'000));
    EXPECT_EQ(car().CurrentLap, 5) << "it has come round";
}

TEST_F(RMonCrossings, beginLapOneWithTheRace)
{
    struct
    {
        QByteArray before; ///< the green flag
        QByteArray after;
        int lap;
        int lapAfterLine;
    } const cases[] = {{"T3", "T1", 1, 2}, {"T2", "T3", 0, 1}, {"T1", "T2", 1, 2}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.after.toStdString());
        const auto role = [](const QByteArray &line) { return line == "T1" ? "SFT" : ""; };
        SessionRecord.TrackStatus = u"U"_qs;
        decode(crossing("7", c.before, -20'000, role(c.before)));
        PutIntoOrder(LiveOrder, 1, 0, 0);
        EXPECT_EQ(stored(0, QString::fromLatin1(c.before)).ElapsedTime, -20'000);
        SessionRecord.TrackStatus = u"G"_qs;
        decode(crossing("7", c.after, 10'000, role(c.after)));
        EXPECT_EQ(stored(c.lap, QString::fromLatin1(c.after)).ElapsedTime, 10'000);
        decode(crossing("7", "T3", 30'000));
        decode(crossing("7", "T1", 50'000, "SFT"));
        EXPECT_EQ(stored(c.lapAfterLine, u"T1"_qs).ElapsedTime, 50'000);
        CompetitorList.clear();
    }
}

/// Car 7 should have passed T2 long ago.
TEST_F(RMonCrossings, tellThatALineHasFailedOnceTwoCarsInARowWereSeenOnlyBehindIt)
{
    int elapsed = 100'000;
    for (const auto &[others, isSlow] : {std::pair("8T1 8T2 8T3", true),
                                         {"8T1 8T3 8T1", true},
                                         {"8T1 9T1 8T3 9T3", false},
                                         {"8T1 9T1 8T3 9T3 6T2", true}, // it sees cars again
                                         {"8T1 8T3 9T1 9T2 9T3 6T1 6T3", true},
                                         {"8P2 8T3 9P2 9T3", true}, // out of the pits
                                         {"8T3 9T3", true}}) { // nobody knows from where
        SCOPED_TRACE(others);
        CompetitorList.clear();
        for (const char *line : {"T2", "T3", "T1"})
            decode(crossing("7", line, elapsed += 20'000));
        const int start = elapsed;
        for (const QByteArray &other : QByteArray(others).split(' '))
            decode(crossing(other.first(1), other.sliced(1), elapsed += 4'000));
        decode(heartbeat(elapsed = start + 35'000));
        DefaultLap.SectionTimes = {{.SectionTime = 20'000}, {.SectionTime = 20'000}};
        EXPECT_EQ(isSlowInSection(car(), 1.5), isSlow);
    }
}

TEST_F(RMonCrossings, tellTheStartWhenTheRaceRecordCameFirst)
{
    decode(crossing("8", "T3", 70'000));
    decode(crossing("7", "T3", 70'000));
    car().Laps = 1;
    car().ElapsedTime = 89'400;
    decode(heartbeat(90'000));
    EXPECT_EQ(decode(crossing("7", "T1", 90'000, "SFT")).announcement,
              u"10:01:30 - UpdateElapsedTime new StartTime $L #7 (06/14/2025 )"_qs);
    EXPECT_EQ(SessionRecord.StartTimeOfDay, Start + 600);
    EXPECT_EQ(car().Location.LastCrossingTime, 89'400);
    EXPECT_EQ(car(u"8"_qs).Location.LastCrossingTime, 69'400);
}

TEST_F(RMonCrossings, measureTheGapToTheCarBefore)
{
    struct
    {
        QByteArray car;
        int elapsed;
        int gap;
        QString before;
        int smallest;
    } const cases[] = {
        {"7", 20'000, 0, {}, 0},           {"8", 20'450, 450, u"7"_qs, 450},
        {"9", 20'440, 440, u"7"_qs, 440}, // crossed before, but its record came later
        {"10", 21'000, 550, u"8"_qs, 550}, {"7", 50'000, 29'000, u"10"_qs, 29'000},
        {"8", 50'000, 0, u"7"_qs, 10}, // side by side
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.elapsed);
        decode(crossing(c.car, "T2", c.elapsed));
        const TCompetitorInfo &it = car(QString::fromLatin1(c.car));
        EXPECT_EQ(it.GapOnTrack, c.gap);
        EXPECT_EQ(it.GapOnTrackText.isEmpty(), c.gap == 0);
        EXPECT_EQ(it.PriorCar, c.before);
        EXPECT_EQ(it.LapMinimumGap, c.smallest);
        if (c.car == "9") {
            EXPECT_EQ(car(u"8"_qs).GapOnTrack, 10);
            EXPECT_EQ(car(u"8"_qs).PriorCar, u"9"_qs);
        }
    }
    TrackRecord.TimeLines[FindOrAddTimeLine(u"T3"_qs, false)].IsPitLine = true;
    decode(crossing("7", "T3", 60'000));
    decode(crossing("8", "T3", 70'000)); // from the pit lane, where no one is on the road
    EXPECT_EQ(car(u"8"_qs).GapOnTrack, 0);
    QString order;
    for (const LinePassage &it : passedLines[FindOrAddTimeLine(u"T2"_qs, false)].passages)
        order += CompetitorList[it.car].Number + u' ';
    EXPECT_EQ(order, u"7 9 8 10 7 8 "_qs);

    FlagPeriods = {{.TrackStatus = u"R"_qs, .StartTime = 55'000},
                   {.TrackStatus = u"G"_qs, .StartTime = 300'000}};
    decode(crossing("10", "T2", 310'000));
    EXPECT_EQ(car(u"10"_qs).GapOnTrack, 15'000) << "the clock ran on";

    SessionRecord.StartTimeOfDay = 0; // the program joins, and hears the standings before the clock
    decode("$G,1,\"11\",3,\"00:05:00\"");
    decode(heartbeat(301'000));
    decode(crossing("12", "T1", 302'000, "SFT"));
    EXPECT_EQ(car(u"12"_qs).GapOnTrack, 0);
}

TEST_F(RMonCrossings, mayComeLateOrTwice)
{
    const QByteArray second = crossing("7", "T2", 140'000);
    for (const QByteArray &line : {crossing("7", "T1", 10'000, "SFT"), crossing("7", "T2", 40'000),
                                   crossing("7", "T1", 100'000, "SFT"), second})
        EXPECT_EQ(decode(line).crossed, 0);
    car().Laps = 1;
    car().CurrentLap = 2;
    const int before = car().Location.LastTimeLineIndex;
    EXPECT_EQ(decode(second).crossed, -1);
    EXPECT_EQ(decode(crossing("7", "T3", 70'000)).crossed, -1);
    EXPECT_EQ(stored(1, u"T3"_qs).ElapsedTime, 70'000);
    EXPECT_EQ(stored(2, u"T2"_qs).ElapsedTime, 140'000);
    EXPECT_EQ(car().Location.LastTimeLineIndex, before);
    EXPECT_EQ(car().LapList[1].SectionTimes[GetSectionIndex(u"S02"_qs)].SectionTime, 30'000);
    EXPECT_EQ(rows(u"SELECT TimeLine, Lap, ElapsedTime FROM LineCrossingLog"_qs),
              u"T1|1|10000, T2|1|40000, T1|2|100000, T2|2|140000, T3|1|70000"_qs);
}

TEST_F(RMonCrossings, ofUnknownOrDamagedRecordsAreNoCrossings)
{
    struct
    {
        QByteArray line;
        int cars;
        int bad;
    } const cases[] = {
        {crossing("Tx5", "T2", 1000), 0, 0},
        {crossing("9X12", "T2", 1000), 0, 0},
        {crossing("", "T2", 1000), 0, 1},
        {crossing("7", "", 1000, "SFT"), 1, 1},
        {crossing("7", "T9", 1000), 1, 1},
        {crossing("7", "T2", 1000).replace("10:00", "1O:00"), 1, 2},
        {"$L,\"7\",\"T2\"", 1, 3},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.line.toStdString());
        EXPECT_EQ(decode(c.line).crossed, -1);
        EXPECT_EQ(CompetitorList.size(), c.cars);
        EXPECT_EQ(m_rmonitor.errorcount, c.bad);
    }
    EXPECT_EQ(TrackRecord.ControlLine, u"T1"_qs);
    EXPECT_EQ(LineCrossingLogTable.count(), 0);
}

TEST_F(RMonCrossings, countWhileTheComputersClockIsWrong)
{
    QStringList messages;
    host().message = [&messages](const QString &text) { messages += text; };
    const DateTime today = toDateTime(QDateTime(QDate(2025, 6, 14), QTime(11, 0)));
    int seconds = 0;
    for (const int daysBehind : {2, 2, 0, 3}) {
        setClockForTests(today - daysBehind);
        EXPECT_EQ(decode(crossing("7", "T2", seconds += 1000)).crossed, 0);
    }
    EXPECT_EQ(LineCrossingLogTable.count(), 4);
    EXPECT_EQ(SessionRecord.StartDate, int(today)) << "the track's date counts";
    ASSERT_EQ(messages.size(), 2) << "once for each time that it was wrong";
    EXPECT_TRUE(messages[0].endsWith(u"must be on or after 06/14/2025"_qs));
}

TEST_F(RMonCrossings, tellWhatTheSpecialLinesAre)
{
    decode(crossing("7", "SF", 1000, "SFT"));
    EXPECT_EQ(TrackRecord.ControlLine, u"SF"_qs);
    EXPECT_EQ(TrackRecord.ControlLineIndex, FindOrAddTimeLine(u"SF"_qs, false));
    decode(crossing("7", "PX", 2000, "POP"));
    EXPECT_EQ(PitOutLine, u"PX"_qs);
    EXPECT_EQ(TrackRecord.Sections[GetSectionIndex(u"PIT"_qs)].EndLine, u"PX"_qs);
    EXPECT_EQ(TrackRecord.Sections[GetSectionIndex(u"OL"_qs)].StartLine, u"PX"_qs);

    // A map has measured its lines.
    TrackRecord.MapDefined = true;
    TrackRecord.Sections[GetSectionIndex(u"PIT"_qs)].StartDistance = 777;
    decode(crossing("7", "PY", 3000, "PIP"));
    EXPECT_EQ(PitInLineIndex, FindOrAddTimeLine(u"PY"_qs, false));
    EXPECT_EQ(TrackRecord.TimeLines[PitInLineIndex].Distance, 777);
    decode(crossing("7", "PZ", 4000, "SFP"));
    EXPECT_EQ(TrackRecord.PitControlLine, u"P1"_qs);
}

TEST_F(RMonCrossings, withoutADateAreOfTheSessionsDay)
{
    for (const QByteArray date : {"", "14.06.2025", "6/14/25"}) {
        decode(crossing("7", "T2", 1000).replace("06/14/2025", date));
        EXPECT_EQ(SessionRecord.StartDate, 45822);
        EXPECT_EQ(car().Location.LastCrossingTime, 1000);
        CompetitorList.clear();
    }
}

TEST_F(RMonCrossings, followTheCarThroughThePitLane)
{
    decode(heartbeat(300'000));
    struct
    {
        QByteArray line;
        QString status;
        QString lapStatus;
        QString stints; ///< start and end in seconds
        int stops;
    } const steps[] = {
        {crossing("7", "T1", 10'000, "SFT"), u"Active"_qs, u"T"_qs, u"0-"_qs, 0},
        {crossing("7", "T3", 70'000), u"Active"_qs, u"T"_qs, u"0-"_qs, 0},
        {crossing("7", "P3", 75'000, "PIP"), u"In Pit"_qs, u"T"_qs, u"0-75"_qs, 1},
        {crossing("7", "P1", 90'000, "SFP"), u"In Pit"_qs, u"P"_qs, u"0-75"_qs, 1},
        // pushed back into its box
        {crossing("7", "P1", 105'000, "SFP"), u"In Pit"_qs, u"P"_qs, u"0-75"_qs, 1},
        {crossing("7", "P2", 120'000, "POP"), u"Active"_qs, u"T"_qs, u"0-75 120-"_qs, 1},
        {crossing("7", "T2", 130'000, "POT"), u"Active"_qs, u"T"_qs, u"0-75 120-"_qs, 1},
        {crossing("7", "T3", 160'000), u"Active"_qs, u"T"_qs, u"0-75 120-"_qs, 1},
        // not seen coming in
        {crossing("7", "P1", 180'000, "SFP"), u"In Pit"_qs, u"P"_qs, u"0-75 120-160"_qs, 2},
        // nor going out
        {crossing("7", "T3", 250'000), u"Active"_qs, u"T"_qs, u"0-75 120-160 180-"_qs, 2},
    };
    for (const auto &step : steps) {
        SCOPED_TRACE(step.line.toStdString());
        decode(step.line);
        EXPECT_EQ(car().Status, step.status);
        EXPECT_EQ(car().LapStatus, step.lapStatus);
        EXPECT_EQ(car().PitStops, step.stops);
        QStringList stints;
        for (const TStint &stint : car().StintList)
            stints += QString::number(stint.StartTime / 1000) + u'-'
                + (stint.EndTime > 0 ? QString::number(stint.EndTime / 1000) : QString());
        EXPECT_EQ(stints.join(u' '), step.stints);
    }
    EXPECT_EQ(car().PitStopList[0].SectionTime, 45'000);
}

TEST_F(RMonCrossings, mayComeBeforeTheNameOfTheNextDriver)
{
    const auto name = [](const QByteArray &driver) {
        return "$A,\"7\",\"7\",1,\"" + driver + "\",\"Lee\",\"\",1";
    };
    feed({name("Ann"), crossing("7", "T1", 10'000, "SFT"), crossing("7", "P3", 75'000, "PIP"),
          crossing("7", "P1", 90'000, "SFP"), crossing("7", "P2", 120'000, "POP"), name("Bo")});
    ASSERT_EQ(car().StintList.size(), 2);
    EXPECT_EQ(car().StintList[0].DriverName, u"Ann Lee"_qs);
    EXPECT_EQ(car().StintList[1].DriverName, u"Bo Lee"_qs);
}

TEST_F(RMonCrossings, tellOfAWayOutOfThePitsWhoseBeginningNobodySaw)
{
    decode(heartbeat(300'000));
    for (const auto &line :
         {crossing("7", "T1", 10'000, "SFT"), crossing("7", "T3", 70'000),
          crossing("7", "P3", 75'000, "PIP"), crossing("7", "P1", 90'000, "SFP")})
        decode(line);
    decode("$G,1,\"7\",1,\"00:01:30.000\"");
    decode(crossing("7", "T2", 200'000));
    EXPECT_TRUE(isOnOutLap(car()));
}

TEST_F(RMonCrossings, beginAStintAtMostALapAfterAWayOutOfThePitsThatNobodySaw)
{
    const struct
    {
        const char *what;
        qint32 lapTime, redUntil;
        Silence silence;
        int start; ///< of the stint; the car was last seen in the pits after 90 s
    } cases[] = {
        {"it may have left at once", 2'000'000, 0, {}, 90'000},
        {"a repair", 100'000, 0, {}, 1'900'000},
        {"a red flag", 100'000, 1'950'000, {}, 1'950'000},
        {"a lost connection", 100'000, 0, {1'500'000, 1'990'000}, 1'500'000},
        {"one before it", 100'000, 0, {1'500'000, 1'600'000}, 1'900'000},
        {"nobody knows how long a lap takes", 0, 0, {}, 90'000},
    };
    for (const auto &[what, lapTime, redUntil, silence, start] : cases) {
        decode(heartbeat(300'000));
        for (const auto &line :
             {crossing("7", "T1", 10'000, "SFT"), crossing("7", "T3", 70'000),
              crossing("7", "P3", 75'000, "PIP"), crossing("7", "P1", 90'000, "SFP")})
            decode(line);
        car().BestLapTime = lapTime;
        LatestLongSilence = silence;
        FlagPeriods.resize(2);
        FlagPeriods[0].TrackStatus = u"R"_qs;
        FlagPeriods[1].StartTime = redUntil;
        decode(crossing("7", "T3", 2'000'000));
        ASSERT_EQ(car().StintList.size(), 2) << what;
        EXPECT_EQ(car().StintList[1].StartTime, start) << what;
        CompetitorList.clear();
    }
}

/// Some servers tell no other line on the track.
TEST_F(RMonCrossings, beginAStintAtTheControlLineAfterSuchAWayOut)
{
    decode(heartbeat(300'000));
    for (const auto &line : {crossing("7", "T1", 10'000, "SFT"), crossing("7", "P3", 75'000, "PIP"),
                             crossing("7", "P1", 90'000, "SFP")})
        decode(line);
    car().BestLapTime = 100'000;
    decode(crossing("7", "T1", 2'000'000, "SFT"));
    ASSERT_EQ(car().StintList.size(), 2);
    EXPECT_EQ(car().StintList[1].StartTime, 1'900'000);
}

TEST_F(RMonCrossings, tellThatACarIsOnTheTrackOnItsFirstWayOut)
{
    SessionRecord.RunType = u"P"_qs;
    decode(crossing("7", "P2", 20'000, "POP"));
    EXPECT_EQ(car().Status, u"Active"_qs);
}

TEST_F(RMonCrossings, leaveACarInTheGarageBeforeTheStart)
{
    SessionRecord.RunType = u"P"_qs;
    feed({heartbeat(0, ""), "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1",
          "$G,1,\"7\",0,\"00:00:00.000\"", crossing("7", "P2", 0, "POP")});
    for (const bool isRestored : {false, true}) {
        if (isRestored) {
            ClearModel();
            LoadSessionFromDatabase();
        }
        EXPECT_TRUE(isInPits(car())) << isRestored << qPrintable(car().Status);
    }
}

TEST_F(RMonCrossings, tellOfAFirstStopWithoutItsBeginning)
{
    decode(heartbeat(300'000));
    decode(crossing("8", "P1", 5'000, "SFP")); // begins in the pit lane
    EXPECT_EQ(car(u"8"_qs).PitStops, 0);
    for (const int lap : {0, 1})
        for (const auto &line : {crossing("7", "T1", 10'000 + lap * 90'000, "SFT"),
                                 crossing("7", "T3", 70'000 + lap * 90'000)})
            decode(line);
    decode(crossing("7", "P1", 190'000, "SFP"));
    EXPECT_EQ(car().PitStops, 1);
    EXPECT_EQ(car().LastPitLap, 2);
    EXPECT_EQ(car().PitStopList[0].Lap, 2) << "the lap that ends there, as with any other stop";
}

TEST_F(RMonCrossings, tellOfAStopThatBeganWhileTheFeedWasSilent)
{
    for (const char *number : {"7", "8"})
        for (const auto &line :
             {crossing(number, "T1", 1000, "SFT"), crossing(number, "T3", 70'000)})
            decode(line);
    decode(heartbeat(200'000));
    decode("$G,1,\"7\",1,\"00:01:30.000\"");
    decode("$G,2,\"8\",2,\"00:03:18.000\"");
    decode(crossing("8", "P2", 202'000, "POP")); // beside the exit
    decode(crossing("7", "P2", 230'000, "POP"));
    EXPECT_EQ(car(u"8"_qs).PitStops, 0);
    EXPECT_EQ(car().PitStops, 1);
    EXPECT_EQ(car().LastPitLap, 1);
    EXPECT_TRUE(WasRefuelled(car(), 1));
    EXPECT_EQ(car().StintList.last().StartTime, 230'000);
}

TEST_F(RMonCrossings, tellNoSecondStopOfALapThatEndedWhileTheFeedWasSilent)
{
    for (const auto &line :
         {crossing("7", "T1", 10'000, "SFT"), crossing("7", "T3", 70'000),
          crossing("7", "P3", 75'000, "PIP"), crossing("7", "P1", 90'000, "SFP")})
        decode(line);
    decode("$J,\"7\",\"00:01:20.000\",\"00:01:30.000\"");
    decode("$G,1,\"7\",1,\"00:01:30.000\"");
    decode(heartbeat(400'000));
    decode("$J,\"7\",\"00:02:30.000\",\"00:04:00.000\"");
    EXPECT_TRUE(WasRefuelled(car(), 1));
    EXPECT_FALSE(WasRefuelled(car(), 2));
    car().BestLapTime = 100'000;
    EXPECT_TRUE(FuelLeft(car())) << "the way out took longer for the stop";
}

TEST_F(RMonCrossings, mayComeBehindThePassingThatEndsALapInThePits)
{
    SessionRecord.RunType = u"P"_qs;
    feed({heartbeat(60'000), crossing("7", "T1", 10'000, "SFT"), crossing("7", "P3", 75'000, "PIP"),
          crossing("7", "P1", 90'000, "SFP"), "$J,\"7\",\"00:01:20.000\",\"00:01:30.000\"",
          "$G,1,\"7\",1,\"00:01:30.000\"", crossing("7", "P2", 120'000, "POP"),
          heartbeat(150'000, "Finish"), crossing("7", "P3", 185'000, "PIP"),
          "$J,\"7\",\"00:01:50.000\",\"00:03:20.000\""});
    EXPECT_TRUE(isPitLap(car().LapList[2]));
}

TEST_F(RMonCrossings, throughThePitLaneRefuelDuringTheRace)
{
    struct
    {
        QByteArray flag; ///< at pit in
        bool isRefuelled;
    } const cases[] = {{"Green ", true}, {"Red", false}, {"Finish", false}};
    for (const auto &[flag, isRefuelled] : cases) {
        SCOPED_TRACE(flag.toStdString());
        decode(heartbeat(300'000));
        decode(crossing("7", "T1", 310'000, "SFT"));
        decode(crossing("7", "T3", 370'000));
        decode(heartbeat(374'000, flag));
        car().TrackStatus = SessionRecord.TrackStatus;
        decode(crossing("7", "P3", 375'000, "PIP"));
        decode(crossing("7", "P1", 390'000, "SFP"));
        EXPECT_EQ(WasRefuelled(car(), 1), isRefuelled);
        CompetitorList.clear();
    }
}

TEST_F(RMonCrossings, mayBeOfOneControlLineForTrackAndPitLane)
{
    TrackRecord.PitControlLine = TrackRecord.ControlLine;
    decode(heartbeat(300'000));
    struct
    {
        QByteArray line;
        QString status;
        QString lapStatus;
    } const steps[] = {
        {crossing("7", "T1", 10'000, "SFT"), u"Active"_qs, u"T"_qs},
        {crossing("7", "P3", 75'000, "PIP"), u"In Pit"_qs, u"T"_qs},
        {crossing("7", "T1", 90'000, "SFT"), u"In Pit"_qs, u"P"_qs},
        {crossing("7", "T1", 220'000, "SFT"), u"Active"_qs, u"T"_qs}, // not seen going out
    };
    for (const auto &step : steps) {
        SCOPED_TRACE(step.line.toStdString());
        decode(step.line);
        EXPECT_EQ(car().Status, step.status);
        EXPECT_EQ(car().LapStatus, step.lapStatus);
    }
}

TEST_F(RMonCrossings, ofThePitCommitLineUnderCautionAreAnnounced)
{
    PitInCommitLine = u"P3"_qs;
    SessionRecord.PitLaneStatus = u'C';
    decode(crossing("7", "T1", 10'000, "SFT"));
    EXPECT_EQ(decode(crossing("7", "P3", 70'000, "PIP")).status, QString());
    EXPECT_EQ(car().PitEntryStatus, u"GC"_qs);
    decode(heartbeat(80'000, "Yellow"));
    EXPECT_EQ(decode(crossing("7", "P3", 170'000, "PIP")).status,
              u"Car 7 Crossed PIC under Caution."_qs);
    EXPECT_EQ(car().PitEntryTime, 170'000);
}
