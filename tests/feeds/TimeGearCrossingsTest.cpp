#include "DateTimes.h"
#include "LinePassages.h"
#include "Registry.h"
#include "TimeGearTest.h"

namespace {

constexpr qint32 Second = 10'000; ///< in time units

/// A car at a time line, so many seconds after the start.
QByteArray crossing(const QByteArray &car, const QByteArray &line, double seconds,
                    const QByteArray &flag = "G", const QByteArray &status = {})
{
    return "$L|N|1|TST1|" + car + "||" + line + "|A|"
        + QByteArray::number(qint64(seconds * Second), 16).toUpper() + '|' + flag + '|' + status;
}

} // namespace

/// On a track with the pit lane along the control line: SF T2 T3, P3 SFP P2.
class TimeGearCrossings : public TimeGearTest
{
protected:
    void SetUp() override
    {
        TimeGearTest::SetUp();
        decode("$T|N|1|TST1|Ring|R|3|4|S1|63360|SF|T2|S2|63360|T2|T3|S3|63360|T3|SF|"
               "PIT|0|P3|P2");
        decode("$U|N|1|TST1|||3|6|SF*|T|0|T2|T|63360|T3|T|126720|P3|P|130000|SFP*|P|0|P2|P|9000");
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.StartDate = 45822;
        SessionRecord.StartTimeOfDay = 36000 * Second;
        SessionRecord.StartDateTime = 45822 + 36000 / SecondsPerDay;
        SessionRecord.ElapsedSeconds = 1;
    }

    static TCompetitorInfo &car(const QString &number = u"7"_qs)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
    static int line(const char *name)
    {
        return FindOrAddTimeLine(QString::fromLatin1(name), false);
    }
};

TEST_F(TimeGearCrossings, measureTheGapToTheCarBefore)
{
    EXPECT_EQ(decode(crossing("7", "T2", 20)).crossed, 0);
    EXPECT_EQ(decode(crossing("8", "T2", 21.5)).crossed, 1);
    decode(crossing("8", "T3", 30));
    decode(crossing("7", "T3", 31));
    decode(crossing("7", "T3", 31.003)); // told twice
    EXPECT_EQ(car(u"7"_qs).GapOnTrack, 1 * Second);
    EXPECT_EQ(car(u"7"_qs).PriorCar, u"8"_qs);
    SessionRecord.RunType = u"P"_qs;
    decode(crossing("7", "P2", 40));
    EXPECT_EQ(car(u"7"_qs).GapOnTrack, 0) << "in a practice it ends at the pit lane";
}

TEST_F(TimeGearCrossings, mayComeLate)
{
    decode(crossing("7", "T2", 20));
    decode(crossing("8", "T2", 21.5));
    EXPECT_EQ(car(u"8"_qs).GapOnTrack, 1.5 * Second);
    EXPECT_EQ(car(u"8"_qs).PriorCar, u"7"_qs);
    decode(crossing("9", "T2", 20.5)); // its record comes late
    EXPECT_EQ(car(u"9"_qs).GapOnTrack, 0.5 * Second);
    EXPECT_EQ(car(u"9"_qs).PriorCar, u"7"_qs);
    EXPECT_EQ(car(u"8"_qs).GapOnTrack, 1 * Second);
    EXPECT_EQ(TrackRecord.TimeLines[line("T2")].LastCrossingElapsed, 21.5 * Second);

    EXPECT_EQ(decode(crossing("10", "T9", 22)).crossed, -1);
    EXPECT_GE(FindOrAddCompetitor(u"10"_qs), 0) << "the car is known, but not the line";
    EXPECT_EQ(rows(u"SELECT Number, Lap, ElapsedTime, TOD, Source, QTimeToLine, TrackStatus "
                   "FROM LineCrossingLog WHERE Number = 8"_qs),
              u"8|0|215000|360215000|A|215000|G"_qs);

    for (const double seconds : {30, 120, 210})
        decode(crossing("7", "SF", seconds));
    decode(crossing("8", "SF", 125));
    decode(crossing("8", "T3", 50));
    EXPECT_EQ(rows(u"SELECT TimeLine, LeaderLap FROM LineCrossingLog "
                   "WHERE Number = 8 AND ElapsedTime > 300000"_qs),
              u"SF|3, T3|1"_qs);
}

TEST_F(TimeGearCrossings, countLapsUntilTheFlag)
{
    struct
    {
        double seconds;
        const char *flag;
        int laps;
        int currentLap;
    } const cases[] = {
        {5, "G", 0, 1},   {95, "G", 1, 2},  {97, "G", 1, 2}, // by another transponder
        {185, "Y", 2, 3}, {275, "K", 2, 4}, {400, "K", 3, 4},
    };
    for (const auto &[seconds, flag, laps, currentLap] : cases) {
        SCOPED_TRACE(seconds);
        decode(crossing("7", "SF", seconds, flag));
        EXPECT_EQ(car().Laps, laps);
        EXPECT_EQ(car().CurrentLap, currentLap);
        if (*flag == 'K') // the record of the lap tells whether it counts
            car().Laps = 3;
    }
    ASSERT_EQ(car().StintList.size(), 1);
    EXPECT_EQ(car().StintList[0].EndTime, 275 * Second);
    EXPECT_EQ(car().StintList[0].EndLap, 3);
}

/// Nobody sees the car end its second lap. The record of the next one tells whether it counts.
TEST_F(TimeGearCrossings, belongToTheirLapThoughOnlyTheNextRecordTellsTheOneBefore)
{
    const auto hex = [](int number) { return QByteArray::number(number, 16); };
    for (const bool isCounted : {true, false}) {
        SCOPED_TRACE(isCounted);
        CompetitorList.clear();
        SessionDatabase.execute(u"DELETE FROM SectionLog"_qs);
        int start = 5;
        decode(crossing("7", "SF", start));
        for (int lap = 1; lap <= 4; ++lap) {
            decode(crossing("7", "T2", start + 20 + lap));
            decode(crossing("7", "T3", start + 50 + lap));
            start += 90;
            if (lap == 2)
                continue;
            decode(crossing("7", "SF", start));
            const bool isTwice = lap == 3 && !isCounted;
            const QByteArray number = hex(lap - (lap > 2 && !isCounted));
            decode("$C|N|" + number + "|TST1|1|7||" + number + '|' + hex(start * Second) + '|'
                   + hex((isTwice ? 180 : 90) * Second)
                   + "|T|DBBA0|1|0|0|0|0|||Active|G|0|0|1|0||");
        }
        EXPECT_EQ(car().Laps, 3 + isCounted);
        EXPECT_EQ(rows(u"SELECT group_concat(Section || ' ' || (SectionTime / 10000), ' ') "
                       "FROM SectionLog GROUP BY Lap"_qs),
                  isCounted ? u"S1 21 S2 30 S3 39, S1 22 S2 30, S2 30 S3 37, S1 24 S2 30 S3 36"_qs
                            : u"S1 21 S2 30 S3 39, S2 30 S3 37, S1 24 S2 30 S3 36"_qs);
    }
}

TEST_F(TimeGearCrossings, followTheCarThroughThePitLane)
{
    struct
    {
        int in;
        int out;
        const char *inPit; ///< lines at which a car is in the pit lane
    } const cases[] = {{line("T2"), line("P3"), "T2 T3"}, {line("T3"), line("SFP"), "SF T3 P3"}};
    for (const auto &c : cases) {
        PitInLineIndex = c.in;
        PitOutLineIndex = c.out;
        QStringList inPit;
        for (int index = 0; index < TrackRecord.TimeLines.size(); ++index) {
            const QString name = TrackRecord.TimeLines[index].Name;
            decode(crossing("7", name.toLatin1(), 10 * index + 10, "G", "P"));
            if (car().Status == u"In Pit")
                inPit += name;
        }
        EXPECT_EQ(inPit.join(u' '), QString::fromLatin1(c.inPit));
        CompetitorList.clear();
    }
    decode(crossing("7", "T3", 10, "G", "T")); // straight back, without a lap
    decode(crossing("7", "P3", 20, "G", "P"));
    EXPECT_EQ(car().Status, u"In Pit"_qs);
}

TEST_F(TimeGearCrossings, beginAStintOnceWhateverIsToldOfTheCar)
{
    decode(crossing("7", "SF", 5, "G", "T"));
    decode(crossing("7", "P3", 90, "G", "P"));
    decode(crossing("7", "P2", 120, "G", "P"));
    ASSERT_EQ(car().StintList.size(), 2);
    car().Status = u"In Pit"_qs; // as of the last lap
    decode(crossing("7", "T2", 140, "G", "T"));
    EXPECT_EQ(car().Status, u"Active"_qs);
    EXPECT_EQ(car().StintList.size(), 2);
    EXPECT_EQ(car().StintList[1].StartTime, 120 * Second);
}

/// As after a lost connection. Who drives since then is told before the next control line.
TEST_F(TimeGearCrossings, leaveTheFormerDriverHisStintWhenNobodySawTheCarComeIn)
{
    const auto hex = [](double seconds) {
        return QByteArray::number(qint64(seconds * Second), 16);
    };
    const auto endLap = [&](int lap, const char *rest) {
        const QByteArray number = QByteArray::number(lap);
        decode("$C|N|" + number + "|TST1|1|7||" + number + '|' + hex(lap * 90) + '|' + hex(90) + '|'
               + rest);
    };
    for (const bool isPitSectionTold : {false, true}) {
        SCOPED_TRACE(isPitSectionTold);
        CompetitorList.clear();
        for (const int lap : {0, 1, 2}) {
            decode(crossing("7", "SF", lap * 90 + 0.1, "G", "T"));
            endLap(lap, "T|DBBA0|1|0|0|0|0|||Active|G|0|0|1|0|Ann|");
        }
        endLap(3, "P|DBBA0|1|0|0|0|0|||In Pit|G|1|3|1|0|Bo|");
        if (isPitSectionTold) {
            decode(crossing("7", "P2", 320, "G", "P"));
            decode("$S|N|1|TST1|7||PIT|" + hex(36320) + '|' + hex(60) + "|2");
        }
        decode(crossing("7", "T3", 390, "G", "T"));
        decode(crossing("7", "SF", 410, "G", "T"));
        ASSERT_EQ(car().StintList.size(), 2);
        EXPECT_EQ(car().StintList[0].DriverName, u"Ann"_qs);
        EXPECT_EQ(car().StintList[0].EndTime, (isPitSectionTold ? 260 : 270) * Second);
        EXPECT_EQ(car().StintList[1].DriverName, u"Bo"_qs);
    }
}

TEST_F(TimeGearCrossings, mayTellTheMomentInstead)
{
    constexpr double UnixDay = 25569;
    const DateTime start = 45822 + 36000 / SecondsPerDay;
    SessionRecord.StartDateTime = start;
    SessionRecord.CurrentDateTime = start + 30 / SecondsPerDay;
    for (const double hoursOff : {0, 5, -3}) {
        // A little before the heartbeat, and on another clock.
        const double days = start + 29.5 / SecondsPerDay + hoursOff / 24 - UnixDay;
        const QByteArray moment = QByteArray::number(qint64(days * SecondsPerDay * 1e6), 16);
        decode("$L|N|1|TST1|7|-1|T2|A|" + moment + "|G|T");
        EXPECT_NEAR(car().Location.LastCrossingTime, 29.5 * Second, 1) << hoursOff;
        CompetitorList.clear();
    }
    decode("$L|N|1|TST1|7|A1|T2|A|FFFFFFFFFFFFFFFF|U|T");
    EXPECT_EQ(car().Location.LastCrossingTime, -1) << "before the start, from a 64-bit sender";
}

TEST_F(TimeGearCrossings, countPassesWhicheverRecordComesFirst)
{
    for (const bool isLate : {false, true}) {
        SCOPED_TRACE(isLate);
        decode(crossing("7", "SF", 5));
        decode(crossing("8", "SF", 6));
        decode(crossing("7", "T2", 30));
        decode(crossing("8", "T2", 31));
        decode(crossing(isLate ? "7" : "8", "T3", isLate ? 61 : 60));
        decode(crossing(isLate ? "8" : "7", "T3", isLate ? 60 : 61));
        EXPECT_EQ(car(u"8"_qs).LapList[1].Passes, 1);
        EXPECT_EQ(car(u"7"_qs).LapList[1].TimesPassed, 1);
        EXPECT_EQ(car(u"7"_qs).LapList[1].Passes, 0);
        EXPECT_EQ(car(u"7"_qs).LapList[1].SectionTimes[GetSectionIndex(u"S2"_qs)].TimesPassed, 1);
        CompetitorList.clear();
        passedLines.clear();
        for (TTimeLine &line : TrackRecord.TimeLines)
            line.LastCrossingElapsed = 0;
    }
}
