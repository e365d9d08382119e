/*
 * Checks how the feed tells one run from the next and what survives the change. A run record names
 * the run, but heartbeats, entries and laps of a new run may come before it or without it, so
 * decode() has to decide whether they belong to the loaded session. The tests watch that decision
 * through the global SessionRecord and CompetitorList, the closeSession hook of the host and the
 * rows stored in the database. Tests that go through several runs put the state back or call
 * ClearModel() between them.
 */
#include "TimeGearTest.h"

#include "ClearSession.h"
#include "DateTimes.h"
#include "Registry.h"
#include "TrackDistances.h"

class TimeGearRun : public TimeGearTest
{
protected:
    static QString runs()
    {
        // Reads the stored rows, not SessionRecord, so it shows what was really written to the
        // database.
        return rows(u"SELECT SessionCode, EventName, EventShortName, RunName, RunType, RunNr, "
                    "StartDateTime FROM SessionInfo ORDER BY IDX"_qs);
    }
};

TEST_F(TimeGearRun, tellsNamesAndType)
{
    // The short name of the event is empty here and is stored as X; the blank after Race is cut
    // off.
    decode("$R|N|1|TST1|Spring Cup||Race |R|65920080");
    EXPECT_EQ(SessionRecord.SessionCode, u"TST1"_qs);
    EXPECT_EQ(SessionRecord.RunName, u"Race"_qs);
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
    EXPECT_EQ(SessionRecord.RunDescription, u" Race"_qs);
    EXPECT_EQ(runs(), u"TST1|Spring Cup|X|Race|R|1|45292"_qs);

    // With a field more, and without a session code
    SessionRecord.Series = u"GT"_qs;
    // The additional 2 stands before the type, which must still be found as P. Without a code, one
    // is made from the series and the run's name.
    decode("$R|N|1||Spring Cup|SC|Practice|2|P|65920080");
    EXPECT_EQ(SessionRecord.SessionCode, u"GT_Practice"_qs);
    EXPECT_EQ(SessionRecord.RunType, u"P"_qs);

    // With this filter the event's name still follows the record, but the type stays P although
    // the record says R.
    m_timegear.InputFilters[TTimeGear::OverrideSession].checked = true;
    decode("$R|N|1|TST2|Summer Cup|SC|Race|R|65920080");
    EXPECT_EQ(SessionRecord.EventName, u"Summer Cup"_qs);
    EXPECT_EQ(SessionRecord.RunType, u"P"_qs);
}

TEST_F(TimeGearRun, anotherNumberBeginsAnotherSession)
{
    int closed = 0;
    // Counts the calls, so that closing a session twice would be noticed too.
    host().closeSession = [&] { ++closed; };
    struct
    {
        const char *record;
        const char *flag;
        bool clears, closes;
    } const cases[] = {
        {"$R|N|1|TST1|Cup|SC|Race|R|0", "G", false, false},
        {"$R|N|x|TST1|Cup|SC|Race|R|0", "G", false, false},
        {"$R|N|0||||Race|R|0", "K", false, false}, // none is loaded
        {"$R|N|5F|TST1|Cup|SC|Race|R|0", "G", true, true}, // 95 is no run in the other format only
        {"$R|N|2|TST1|Cup|SC|Race|R|0", "G", true, true},
        {"$R|N|2|TST1|Cup|SC|Race|R|0", "C", true, false},
        {"$R|N|2||Cup|SC|Race|R|0", "K", true, true},
        {"$R|N|1|TST2|Cup|SC|Race|R|0", "G", true, true}, // some servers number anew
        {"$R|N|2|TST1|Cup|SC|Race|R|12:00", "G", true, true}, // a start that can't be read
    };
    for (const auto &[record, flag, clears, closes] : cases) {
        // Every row starts from run 1 of TST1, because the row before may have replaced it. The
        // car serves as a marker: it is gone if the model was cleared.
        SessionRecord.RunNumber = 1;
        SessionRecord.SessionCode = u"TST1"_qs;
        SessionRecord.TrackStatus = QString::fromLatin1(flag);
        FindOrAddCompetitor(u"12"_qs, -1, true);
        closed = 0;
        decode(record);
        EXPECT_EQ(CompetitorList.isEmpty(), clears) << record;
        // The bool compares as 0 or 1, so true demands exactly one call. Under the flag C the
        // model is cleared without closing the session.
        EXPECT_EQ(closed, closes) << record;
        EXPECT_EQ(SessionRecord.SessionCode,
                  QByteArray(record).contains("TST2") ? u"TST2"_qs : u"TST1"_qs)
            << record;
    }
}

TEST_F(TimeGearRun, mayBeginWithItsHeartbeatAndEntries)
{
    // The next run may differ in its code, its number or both, and each is tried with three pairs
    // of old and new flags.
    for (const std::string next : {"1|TST2", "2|TST2", "2|TST1"}) {
        for (const auto &[flag, nextFlag] : {std::pair("C", "G"), {"R", "G"}, {"R", "U"}}) {
            decode("$R|N|1|TST1|Cup|SC|Practice|P|65920080");
            SessionRecord.TrackStatus = QString::fromLatin1(flag);
            decode("$E|N|1|TST1|12|A1|Ann Lee|1|1|GT|");
            CompetitorList[0].Laps = 5;
            const int periods = FlagPeriods.size();
            // From here on the records name the next run, though its own description comes last.
            decode(("$H|N|" + next + '|' + nextFlag + "|65921000|0|FFFF").c_str());
            decode(("$F|N|" + next + "|G|0|0|0|0|0|0").c_str());
            EXPECT_EQ(FlagPeriods.size(), periods) << next << ": the flag isn't this run's";
            // Car 7 must not join car 12 of the run that is still loaded.
            decode(("$E|N|" + next + "|7|B1|Tom Ray|1|1|GTD|").c_str());
            EXPECT_EQ(CompetitorList.size(), 1) << next;
            // The run record clears the old field, but the entry that came ahead of it must not be
            // lost: car 7 is the only one left.
            decode(("$R|N|" + next + "|Cup|SC|Race|R|65921000").c_str());
            ASSERT_EQ(CompetitorList.size(), 1) << next;
            EXPECT_EQ(CompetitorList[0].Number, u"7"_qs) << next;
            ClearModel();
        }
    }
}

TEST_F(TimeGearRun, isAnotherOneWhenTheWholeFieldGoesBackToNoLaps)
{
    int closed = 0;
    host().closeSession = [&] { ++closed; };
    // The lap count goes out twice, first in decimal and later in hexadecimal. A car without laps
    // reports the flag U, others G.
    const auto lap = [this](const char *car, int laps, int elapsed) {
        decode(QByteArray("$C|N|" + QByteArray::number(laps) + "|TST1|1|" + car + "|0|"
                          + QByteArray::number(laps, 16) + '|' + QByteArray::number(elapsed, 16)
                          + "|92270|T|92270|1|0|0|0|0|1||Active|" + (laps > 0 ? 'G' : 'U')
                          + "|0|0|1|0||")
                   .constData());
    };
    const auto laps = [] {
        QStringList counts;
        // as_const keeps the loop from detaching the shared list.
        for (const TCompetitorInfo &car : std::as_const(CompetitorList))
            counts += u"%1 %2: %3"_qs.arg(car.Number, car.LastName).arg(car.Laps);
        return counts.join(u", "_qs);
    };
    feed({"$R|N|3|TST1|Cup|SC|Race|R|65920080", "$E|N|3|TST1|12|0|Ann Lee|1|1|GT|",
          "$E|N|3|TST1|7|0|Tom Ray|2|1|GT|", "$E|N|3|TST1|8|0|Bob Fox|3|1|GT|",
          "$H|N|3|TST1|G|65920100|124F80|FFFF"});
    for (const char *car : {"12", "7", "8"})
        lap(car, 2, 1'200'000);
    // One car back at no laps isn't enough: the heartbeat that follows goes on from 120 s to 121
    // s, and the other two keep their laps.
    lap("8", 0, 0); // its laps were another one's
    decode("$H|N|3|TST1|R|65920101|127690|FFFF");
    EXPECT_EQ(laps(), u"12 Lee: 2, 7 Ray: 2, 8 Fox: 0"_qs);
    EXPECT_EQ(closed, 0);
    lap("12", 0, 0);
    lap("7", 0, 0);
    // Now no car has a lap and the elapsed time is back at 0, so it is a new run although its
    // number and code are the same.
    decode("$H|N|3|TST1|U|65921000|0|FFFF");
    EXPECT_EQ(laps(), u"12 Lee: 0, 7 Ray: 0, 8 Fox: 0"_qs);
    EXPECT_EQ(closed, 1);
    // No run record came with the change, so the name and the entries have to be carried over.
    EXPECT_EQ(SessionRecord.RunName, u"Race"_qs);
    // Laps of the closed run must not remain in the log of the new one.
    EXPECT_EQ(rows(u"SELECT count(*) FROM SessionLog WHERE Laps > 0"_qs), u"0"_qs);
}

/// Before the start and after the end, each description comes once, and the third field isn't the
/// run's number there.
TEST_F(TimeGearRun, isDescribedWhileTheTrackIsCold)
{
    // The two heartbeats stand for before and after: no time elapsed, and 61A80, which is 40 s in
    // units of 1/10000 s.
    for (const char *heartbeat : {"$H|N|3|TST1|C|65920080|0|0", "$H|N|3|TST1|C|65920080|61A80|0"}) {
        feed({"$R|N|3|TST1|Cup|SC|Race|R|65920080", heartbeat,
              "$T|N|1|TST1|Ring|R|2|2|S01|63360|SF|T2|S02|63360|T2|SF",
              "$U|N|1|TST1|||2|2|SF*|T|0|T2|T|31680", "$E|N|1|TST1|12|A1|Ann Lee|1|1|GT|"});
        EXPECT_EQ(CompetitorList.size(), 1) << heartbeat;
        // The track record alone would put T2 a mile from SF; the 31680 inches of the record after
        // it make it half a mile. So both were accepted, although they say 1 where the run is 3.
        EXPECT_DOUBLE_EQ(distanceOf(u"T2"_qs), MetresPerMile / 2) << heartbeat;
        ClearModel();
    }
}

TEST_F(TimeGearRun, goesOnWhenOnlyItsHeartbeatsNameAnother)
{
    decode("$R|N|1|TST1|Cup|SC|Race|R|65920080");
    // Eleven heartbeats span ten seconds, and no run record ever follows them.
    for (int second = 0; second < 11; ++second) {
        decode(("$H|N|1|TST2|G|" + QByteArray::number(0x65921000 + second, 16) + "|0|FFFF")
                   .constData());
        // This entry comes while the change is still in doubt. It is the only one sent, so the
        // single car at the end shows that it was kept.
        if (second == 0)
            decode("$E|N|1|TST2|7|B1|Tom Ray|1|1|GTD|");
    }
    EXPECT_EQ(SessionRecord.SessionCode, u"TST2"_qs);
    EXPECT_EQ(CompetitorList.size(), 1);
}

TEST_F(TimeGearRun, tellsTheWeather)
{
    setClockForTests(45292.25);
    SessionRecord.MetricUnits = true; // only for what is shown
    SessionRecord.ElapsedSeconds = 60;
    TrackRecord.TimeLines = {TTimeLine()};
    TrackRecord.TimeLines[0].Name = u"SF"_qs;
    // An older reading at a line this record doesn't mention; it must be reset to 0.
    TrackRecord.TimeLines[0].TemperatureTime = 45000;
    // The numbers are hexadecimal. The time counts 1/10000 s from midnight: 19BFCC00 is 432000000,
    // or 12:00. Track temperatures are hundredths of a degree Celsius, so 9C4 is 25 and A8C is 27.
    decode("$W|N|1|TST1|19BFCC00|50|2D|BB0|7|10|2|T1| 9C4|T2|A8C|52|40");
    const TSessionInfo &session = SessionRecord;
    EXPECT_EQ(session.AmbientTemp, 80);
    EXPECT_EQ(session.Humidity, 0.45);
    EXPECT_EQ(session.WindDirection, u"NNE"_qs);
    // The mean of 25 and 27 degrees Celsius, kept in Fahrenheit: 26 * 1.8 + 32. MetricUnits
    // doesn't change what is stored.
    EXPECT_DOUBLE_EQ(session.TrackTemp, 78.8);
    ASSERT_EQ(TrackRecord.TimeLines.size(), 3);
    EXPECT_EQ(TrackRecord.TimeLines[0].TemperatureTime, 0);
    EXPECT_EQ(TrackRecord.TimeLines[2].TrackTemperature, 27);
    EXPECT_DOUBLE_EQ(TrackRecord.TimeLines[2].TemperatureTime, 45292.5);
    Query stored = WeatherTable.select();
    ASSERT_TRUE(stored.next());
    EXPECT_EQ(stored.integer("WindSpeed"), 7);
    EXPECT_EQ(stored.real("HeatIndex"), 82);

    // Values that are missing, damaged or promised leave the former ones.
    EXPECT_EQ(decode("$W|N|1|TST1||x|||7|100|7FFFFFFF|T1|9C4|T2|zz").status,
              u"Error processing Timestamp"_qs);
    // The count of 7FFFFFFF promises far more lines than the two that follow, so reading has to
    // end with the record.
    EXPECT_EQ(session.AmbientTemp, 80);
    EXPECT_EQ(session.WindDirection, u"NNE"_qs);
}
