/*
 * Checks how the qualifying record ($Q) and the overall record ($O) fill the cars, the orders and
 * the database. A test names only the fields it is about, by number; the rest come from defaults,
 * and a helper adds the fields that mark one layout. Both records exist in several layouts, where
 * the same value stands in different fields. Decoding gives the index of the car, or -1 if the
 * record is not taken, and this depends on shared state such as the run type, the series and the
 * protocol version, which has to be set first.
 */
#include "ClearSession.h"
#include "DebugLog.h"
#include "PitStops.h"
#include "Registry.h"
#include "SessionLoad.h"
#include "TimeGearTest.h"

#include <map>

namespace {

/// The fields of a record by number; those that every record needs are there from the start.
using Fields = std::map<int, QByteArray>;

QByteArray seriesRecord(const char *type, const Fields &changed)
{
    Fields fields{{1, type}, {4, "TST1"}, {5, "A1"},  {8, "2"},        {9, "2"},  {10, "3"},
                  {11, "0"}, {12, "0"},   {13, "0"},  {14, "0"},       {15, "0"}, {22, "0"},
                  {26, "0"}, {27, "0"},   {30, "12"}, {33, "IndyCar"}, {38, "0"}, {42, "0"}};
    for (const auto &[number, text] : changed)
        fields[number] = text;
    QByteArray line;
    // Looking up a missing number adds it with an empty text, so gaps become empty fields. The
    // highest number does not change by this, so the loop ends where it should, and the separator
    // after the last field is cut off.
    for (int number = 1; number <= fields.rbegin()->first; ++number)
        line += fields[number] + '|';
    return line.chopped(1);
}

} // namespace

class TimeGearSeries : public TimeGearTest
{
protected:
    void SetUp() override
    {
        TimeGearTest::SetUp();
        SessionRecord.RunType = u"Q"_qs;
    }
    // Each gives the car that has a result.
    int qualifying(Fields fields)
    {
        // A caller that sets field 46, even to an empty text, chooses its own layout and gets
        // nothing added.
        if (!fields.contains(46)) // the layout with all its fields
            fields.insert({{46, "x"}, {52, "7"}, {53, "2"}});
        return decode(seriesRecord("$Q", fields).constData()).result;
    }
    /// In the long layout.
    int overall(Fields fields)
    {
        // Inserting leaves fields alone that the caller has given. Field 51 is the driver, 17.
        fields.insert({{49, "xx"}, {50, "L"}, {51, "17"}});
        return decode(seriesRecord("$O", fields).constData()).result;
    }
    static TCompetitorInfo &car() { return CompetitorList[0]; }
};

TEST_F(TimeGearSeries, qualifyingFillsCarRowAndOrders)
{
    SessionRecord.SessionCode = u"OLD"_qs;
    // The four laps in fields 17 to 20 add up to field 21: 390628 + 390627 + 390625 + 390626 =
    // 1562506. The third is the fastest, as fields 11 and 12 tell.
    const Fields run{{11, "5F5E1"}, {12, "3"},     {14, "4"},     {16, "61A80"},  {17, "5F5E4"},
                     {18, "5F5E3"}, {19, "5F5E1"}, {20, "5F5E2"}, {21, "17D78A"}, {31, "Ann"},
                     {32, "Lee"},   {36, "Swift"}, {37, "A"},     {50, "1"},      {51, "1"}};
    EXPECT_EQ(qualifying(run), 0);
    // The same record again must update the row, not add a second one.
    EXPECT_EQ(qualifying(run), 0);
    EXPECT_EQ(rows(u"SELECT SessionCode, Number, TransponderID, QRank, WUTime, L1Time, L4Time, "
                   "QTime, QLaps, QStatus FROM Session"_qs),
              u"TST1|12|161|2|400000|390628|390626|1562506|4|0");
    EXPECT_EQ(car().Driver, u"Ann Lee");
    EXPECT_EQ(car().ElapsedTime, -1); // has not started
    EXPECT_EQ(car().ClassName, u"IndyCar");
    EXPECT_EQ(car().BestLapNumber, 3);
    EXPECT_EQ(car().EntrantPoints, 10);
    EXPECT_TRUE(car().OnQualifyingRun);
    EXPECT_EQ(car().EntryKey, 7);
    EXPECT_EQ(car().QualifyingDay, 2);
    EXPECT_EQ(QualifyingOrder[2].Index, 0);

    // It moves up. Its transponder, its place and its times are not told.
    qualifying({{5, "0"}, {8, ""}, {9, "1"}, {11, ""}, {13, ""}, {15, ""}});
    EXPECT_EQ(CompetitorList.size(), 1);
    EXPECT_EQ(QualifyingOrder[1].Index, 0);
    // The place it left has to be emptied, or the car would stand in the order twice. Field 9
    // moved it to 1, while the empty field 8 leaves it second in the live order.
    EXPECT_EQ(QualifyingOrder[2].Index, -1);
    EXPECT_EQ(LiveOrder[2].Index, 0);
    EXPECT_EQ(car().BestLapNumber, 3);

    SessionRecord.RunType = u"R"_qs;
    // During a race a qualifying record is refused, so the position stays 1 and does not become 4.
    EXPECT_EQ(qualifying({{9, "4"}}), -1);
    EXPECT_EQ(car().QualifyingPosition, 1);
}

TEST_F(TimeGearSeries, ranksTheQualifyingOnAnOvalItself)
{
    TrackRecord.IsOval = true;
    SessionRecord.SessionCode = u"TST1"_qs;
    // Lists the cars by live place as number, position, qualifying position and gap. The burst has
    // to be finished first, since the orders are read right after it.
    const auto board = [] {
        finishBurst();
        QStringList cars;
        for (const TScoreboard &place : LiveOrder)
            if (CompetitorList.has(place.Index)) {
                const TCompetitorInfo &car = CompetitorList[place.Index];
                cars += u"%1 %2 %3 %4"_qs.arg(car.Number)
                            .arg(car.Position)
                            .arg(car.QualifyingPosition)
                            .arg(car.GapToLeader);
            }
        return cars.join(u", "_qs);
    };
    // The faster its best lap, the slower the run; the fastest lap of all is of no whole run.
    const auto run = [this](const char *total, Fields fields) {
        fields.insert({{14, "4"}, {21, total}});
        qualifying(fields);
    };
    // Car 9 has the fastest single lap, 390625, but no total, so it must come last and without a
    // qualifying position.
    qualifying({{5, "A3"}, {30, "9"}, {8, "3"}, {9, "0"}, {11, "5F5E1"}, {22, "6F"}});
    // The total is 1563740, against 1562506 for car 12 below: 1234 units or 0.1234 s behind,
    // though its best lap is one unit faster.
    run("17DC5C", {{5, "A2"}, {30, "7"}, {8, "2"}, {9, "2"}, {11, "5F5E2"}, {23, "0.1234"}});
    run("17D78A", {{8, "1"}, {9, "1"}, {11, "5F5E3"}, {23, "--.---"}});
    // Puts the cars into one class, so that the gaps within the class can be checked as well.
    for (TCompetitorInfo &car : CompetitorList)
        car.ClassIndex = 0;
    const QString told = u"12 1 1 --.---, 7 2 2 0.1234, 9 3 0 "_qs;
    EXPECT_EQ(board(), told);
    // Lap records with other times and places of their own must not disturb the order that the
    // qualifying gave.
    decode("$C|N|1|TST1|3|9|A3|5|2DC6C0|927C0|T|5F5E1|5|0|0|0|0|||Active|G|0|0|1|0|Ann Lee|");
    decode("$C|N|1|TST1|2|7|A2|5|2DC6C0|927C0|T|5F5E2|5|1|0|1|0|||Active|G|0|0|1|0|Bob Ray|");
    EXPECT_EQ(board(), told);
    EXPECT_EQ(CompetitorList[1].ClassGapToLeaderText, u"+0.1234");
    EXPECT_EQ(CompetitorList[0].ClassGapToLeaderText, u"") << "no whole run";

    // The load must find a qualifying run on an oval, or the cars would not be ranked by their
    // runs.
    SessionInfoTable.insert({{"SessionCode", u"TST1"}, {"RunType", u"Q"}, {"Venue", u"O"}});
    ClearModel();
    LoadSessionFromDatabase();
    // The order and the gap of 0.1234 survive the load; the dashes that the feed sent for the
    // leader do not.
    EXPECT_EQ(board(), u"12 1 1 , 7 2 2 0.1234, 9 3 0 "_qs);
    EXPECT_EQ(CompetitorList[FindOrAddCompetitor(u"9"_qs)].QualifyingStatus, u"Waived Off");
}

TEST_F(TimeGearSeries, qualifyingComesInManyLayouts)
{
    struct
    {
        const char *name;
        Fields fields;
        int attempt, entryKey, day, driver;
        bool isOffTrack;
        const char16_t *status;
    } const cases[] = {
        {"full", {{46, "x"}, {50, "2"}, {52, "7"}, {53, "3"}}, 2, 7, 3, -1, false, u"Bumped"},
        {"key and day exchanged", {{46, "x"}, {52, "2"}, {53, "7"}}, 0, 7, 2, -1, false, u"Bumped"},
        {"days from 0", {{46, "x"}, {52, "7"}, {53, "0"}}, 0, 7, 1, -1, false, u"Bumped"},
        {"short",
         {{42, "1"}, {43, "1"}, {44, "7"}, {45, "3"}, {46, ""}},
         1,
         7,
         3,
         -1,
         false,
         u"Bumped"},
        {"long",
         {{42, "1"}, {46, "x"}, {50, "33"}, {51, "220.1"}, {52, "2"}, {54, "7"}, {55, "3"}},
         2,
         7,
         3,
         33,
         true,
         u"Bumped"},
        {"status as text", {{46, "x"}, {51, "33"}, {53, "3"}}, 0, -1, 3, 33, false, u"106"},
    };
    // The layouts move the same values about: the entry key 7 is in field 52, 53, 44 or 54. Where
    // key and day are exchanged they must still be told apart, and a day counted from 0 comes out
    // one higher.
    for (const auto &layout : cases) {
        ClearCompetitors();
        Fields fields = layout.fields;
        fields[22] = "6A";
        // 6A is hexadecimal for 106 and is turned into its text, "Bumped". The last layout sends
        // 106 itself, which is shown as it came.
        if (layout.status[0] == u'1')
            fields[22] = "106";
        EXPECT_EQ(qualifying(fields), 0) << layout.name;
        EXPECT_EQ(car().QualifyingAttempt, layout.attempt) << layout.name;
        EXPECT_EQ(car().EntryKey, layout.entryKey) << layout.name;
        EXPECT_EQ(car().QualifyingDay, layout.day) << layout.name;
        EXPECT_EQ(car().DriverID, layout.driver) << layout.name;
        EXPECT_EQ(car().OffTrack, layout.isOffTrack) << layout.name;
        EXPECT_EQ(car().QualifyingStatus, layout.status) << layout.name;
    }
    // An empty field 42 makes the record unusable, yet it is not counted as an error.
    EXPECT_EQ(qualifying({{42, ""}}), -1);
    EXPECT_EQ(m_timegear.errorcount, 0);
}

TEST_F(TimeGearSeries, statusCodesFollowTheProtocol)
{
    struct
    {
        const char *protocol;
        const char *field;
        const char16_t *status;
        int runLaps; ///< 3 = as before
    } const cases[] = {
        {"1.5.2", "65", u"Qualified - Fast 6", 3}, {"1.5.3", "65", u"UNKNOWN (65)", 3},
        {"1.5.3", "200", u"Qualifying", 3},        {"1.5.3", "201", u"Single Lap", 1},
        {"1.5.3", "202", u"Two Lap", 2},           {"1.5.3", "204", u"Four Lap", 4},
        {"1.5.3", "ABCDE", u"ABCDE", 3},           {"1.5.3", "", u"", 3}};
    for (const auto &[protocol, field, status, runLaps] : cases) {
        decode(("$V||||2|14||" + QByteArray(protocol)).constData());
        // Set anew for each case, so that a 3 afterwards proves that the code left the number of
        // laps alone. Only 201, 202 and 204 change it.
        SessionRecord.QualifyingLaps = 3;
        qualifying({{22, field}});
        EXPECT_EQ(car().QualifyingStatus, status) << field;
        EXPECT_EQ(SessionRecord.QualifyingLaps, runLaps) << field;
    }
    // This code makes the car the one that is on its run, by its index in the list.
    qualifying({{22, "200"}});
    EXPECT_EQ(CurrentQualifier, 0);
    // Starts from another status, so that the change to DQ by code 115 can be seen.
    car().Status = u"Active"_qs;
    qualifying({{22, "115"}});
    EXPECT_EQ(car().QualifyingStatus, u"Retired Attempt");
    EXPECT_EQ(car().Status, u"DQ");
}

TEST_F(TimeGearSeries, makeCodesNameTheMakers)
{
    const auto makers = [this](const char *code) {
        qualifying({{34, code}});
        return QStringList{car().Chassis, car().Aero, car().Engine, car().Tires}.join(u' ');
    };
    // The two spaces are an empty aero maker, which the code of five characters does not tell. T
    // stands for itself, as no engine was known.
    EXPECT_EQ(makers("DXT0F"), u"Dallara  T Firestone");
    car().Engine.clear();
    EXPECT_EQ(makers("DXC0F"), u"Dallara  Chevy Firestone");
    // This code leaves the makers as they were; neither its L nor its B is taken over.
    EXPECT_EQ(makers("HXL0B"), u"Dallara  Chevy Firestone");
    // Seven characters tell the aero maker too: D is the chassis, H the aero, L the engine and F
    // the tires.
    EXPECT_EQ(makers("DCHXL0F"), u"Dallara Honda Lotus Firestone");
    // An unknown chassis letter is shown as it is, but an unknown engine letter leaves the Lotus
    // from before.
    EXPECT_EQ(makers("ZCDXZ0B"), u"Z Dallara Lotus Bridgestone");
}

TEST_F(TimeGearSeries, gapsTakeTheDecimalsThatAreShown)
{
    const auto gaps = [this](const char *leader, const char *ahead) {
        qualifying({{23, leader}, {24, ahead}});
        return QString(car().GapToLeader + u' ' + car().GapToAhead);
    };
    TimeDecimals = 3;
    EXPECT_EQ(gaps("1.2346", "0.1234"), u"1.235 0.123");
    // If one of the two gaps is not a number, the other is not rounded either.
    EXPECT_EQ(gaps("--.---", "0.1234"), u"--.--- 0.1234");
    EXPECT_EQ(gaps("1 lap", "0.1234"), u"1 lap 0.1234");
    // With four decimals the texts stay as they came, even one with five digits after the point.
    TimeDecimals = 4;
    EXPECT_EQ(gaps("1.23456", "0.1234"), u"1.23456 0.1234");
}

TEST_F(TimeGearSeries, overallLeavesPushToPassToTheTelemetry)
{
    const DateTime start = 45000;
    const auto after = [&](int seconds) { setClockForTests(start + seconds / 86400.0); };
    SessionRecord.RunType = u"R"_qs;
    after(0);
    EXPECT_EQ(overall({{43, "9"}, {45, "1"}}), 0);
    EXPECT_EQ(car().PushToPassCount, 9);
    EXPECT_EQ(car().TireType, u"Ao");
    EXPECT_EQ(car().DriverID, 17);
    decode("$P|12|P0|0|4|0");
    // The telemetry tells a count of 4 at second 0. After 30 s it still outweighs the 5 of the
    // overall record, and the tires stay too, but the active flag is taken from field 44.
    after(30);
    overall({{43, "5"}, {44, "1"}, {45, "2"}});
    EXPECT_EQ(car().PushToPassCount, 4);
    EXPECT_TRUE(car().PushToPassActive);
    EXPECT_EQ(car().TireType, u"Ao");
    // After 180 s the telemetry is too old, so count and tires follow the overall record again. A
    // tire code without a text, such as 7, is shown as it is.
    after(180);
    overall({{43, "5"}, {45, "7"}});
    EXPECT_EQ(car().PushToPassCount, 5);
    EXPECT_EQ(car().TireType, u"7");
}

TEST_F(TimeGearSeries, overallComesInManyLayouts)
{
    struct
    {
        const char *name;
        Fields fields;
        int passes, pushes, driver;
        const char16_t *tires;
    } const cases[] = {
        {"short", {{46, "3"}, {47, "5"}, {48, "2"}}, 3, 5, -1, u"Wo"},
        {"with speed",
         {{46, "3"}, {48, "5"}, {49, "A"}, {50, "17"}, {51, "221.5"}},
         3,
         5,
         17,
         u"A"},
        {"one field less", {{42, "5"}, {44, "3"}, {49, "xx"}, {50, "17"}}, 0, 5, 17, u"Uo"},
        {"long", {{43, "5"}, {45, "0"}, {49, "xx"}, {51, "17"}}, 0, 5, 17, u"Po"},
    };
    // The number of pushes stands in field 47, 48, 42 or 43. The records are decoded directly,
    // because `overall` would add the fields of the long layout to each.
    for (const auto &layout : cases) {
        ClearCompetitors();
        // The total is kept apart from the cars, so clearing them is not relied on to reset it.
        SessionRecord.TotalPasses = 0;
        decode(seriesRecord("$O", layout.fields).constData());
        EXPECT_EQ(car().Passes, layout.passes) << layout.name;
        EXPECT_EQ(SessionRecord.TotalPasses, layout.passes) << layout.name;
        EXPECT_EQ(car().PushToPassCount, layout.pushes) << layout.name;
        EXPECT_EQ(car().DriverID, layout.driver) << layout.name;
        EXPECT_EQ(car().TireType, layout.tires) << layout.name;
    }
}

TEST_F(TimeGearSeries, overallFollowsTheKindOfRun)
{
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.TimeOfDayText = u"10:00:00"_qs;
    FindOrAddCompetitor(u"12"_qs, -1, true);
    car().Position = 5;
    car().Status = u"In Pit"_qs;
    car().GapToLeader = u"1L"_qs;
    car().LastPitLap = 9;
    // In this race the place and the gap of the record are not taken, but the elapsed time is: 64
    // is 100. Pit lap 8 is older than the known 9 and is ignored.
    overall({{15, "64"}, {23, "0.5"}, {25, "1"}, {27, "8"}});
    EXPECT_EQ(car().Position, 5);
    EXPECT_EQ(car().GapToLeader, u"1L");
    EXPECT_EQ(car().ElapsedTime, 100);
    EXPECT_EQ(car().LastPitLap, 9);
    overall({{26, "2"}, {27, "C"}});
    EXPECT_EQ(car().LastPitLap, 12);
    car().PitStopList = {{.Lap = 9}, {.Lap = 12}};
    // The next record still tells two stops, the last in lap 12 (C). A dropped stop must not come
    // back through it.
    dropPitStop(car(), 12);
    overall({{26, "2"}, {27, "C"}});
    EXPECT_EQ(car().PitStops, 1);
    EXPECT_EQ(car().LastPitLap, 9);

    EXPECT_EQ(QualifyingOrder[2].Index, 0);
    EXPECT_FALSE(BestTimeOrder.has(2)); // goes by the laps of the race

    TrackRecord.IsOval = true;
    // On an oval the place is taken in the race too. The elapsed time of 63, which is 99, does not
    // replace the 100.
    overall({{8, "4"}, {15, "63"}, {38, ""}});
    EXPECT_EQ(car().Position, 4);
    EXPECT_EQ(car().ElapsedTime, 100);

    SessionRecord.RunType = u"Q"_qs;
    TrackRecord.Venue = u"I"_qs;
    // In qualifying, laps and status come from this record, but field 9 does not change the
    // qualifying position.
    overall({{9, "1"}, {14, "3"}, {22, "In Line"}});
    EXPECT_EQ(car().Laps, 3);
    EXPECT_EQ(car().Status, u"In Line");
    EXPECT_EQ(car().QualifyingPosition, 2);
    SessionRecord.Series = u"INDY"_qs;
    // With this series the overall record is refused in qualifying, so the laps stay 3.
    EXPECT_EQ(overall({{14, "4"}}), -1);
    EXPECT_EQ(car().Laps, 3);
}
