#include "FeedTest.h"
#include "Registry.h"
#include "Stints.h"

class RMonEntries : public FeedTest
{
protected:
    static TCompetitorInfo &car(const QString &number)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
};

TEST_F(RMonEntries, takesClassesAndCars)
{
    feed({"$C,1,\"GT\"", "$C,3,\"LMP2\"", "$A,\"12\",\"012\",161,\"Ann\",\"Lee\",\"Corvin\",1",
          "$COMP,\"7\",\"7\",3,\"Jo\",\"O'Hara\",\"Drake\",\"Falcon Works\"",
          "$A,\"8\",\"8\",,\"\",\"Roe\",\"\",9"});
    EXPECT_EQ(SessionRecord.Series, u"GT_LMP2_"_qs);
    EXPECT_EQ(rows(u"SELECT SessionCode, Number, TransponderID, FirstName, LastName, ShortName, "
                   "Class, ClassNr, Chassis, Engine, Sponsor FROM Competitors ORDER BY IDX"_qs),
              u"RMON|12|161|Ann|Lee|Ann Lee|GT|1|Corvin||, "
              "RMON|7|-1|Jo|O'Hara|Jo O'Hara|LMP2|3||Drake|Falcon Works, "
              "RMON|8|0||Roe|Roe|9|9|||"_qs);
    EXPECT_EQ(car(u"12"_qs).DisplayNumber, u"012"_qs);
    EXPECT_EQ(car(u"12"_qs).Driver, u"Ann Lee"_qs);
    EXPECT_EQ(car(u"12"_qs).TeamDrivers.size(), 1);
    EXPECT_EQ(car(u"7"_qs).ClassName, u"LMP2"_qs);

    feed({"$C,1,\"GTD\"", "$C,9,\"TCR\""});
    EXPECT_EQ(car(u"12"_qs).ClassName, u"GTD"_qs);
    EXPECT_EQ(car(u"8"_qs).ClassName, u"TCR"_qs);
    EXPECT_EQ(rows(u"SELECT Class FROM Competitors ORDER BY IDX"_qs), u"GTD, LMP2, TCR"_qs);
    EXPECT_EQ(SessionRecord.Series, u"GTD_LMP2_TCR_"_qs);
    SessionRecord.Series = u"ALMS"_qs;
    feed({"$C,1,\"GT\""});
    EXPECT_EQ(SessionRecord.Series, u"ALMS"_qs);
}

TEST_F(RMonEntries, leavesOutWhatIsNoCar)
{
    SessionRecord.TrackName = u"Oval"_qs;
    feed({"$C,2,\"X2\"", "$A,\"Tx12\",\"12\",161,\"Ann\",\"Lee\",\"\",1",
          "$A,\"9x12\",\"12\",161,\"Ann\",\"Lee\",\"\",1",
          "$A,\"\",\"12\",161,\"Ann\",\"Lee\",\"\",1",
          "$A,\"12\",\"12\",161,\"\",\"--- Unrelated ---\",\"\",1",
          "$A,\"Oval\",\"Oval\",161,\"Ann\",\"Lee\",\"\",1", "$A,\"12\",\"12\",161,\"Ann\"",
          "$COMP,\"12\",\"12\",2,\"Ann\",\"Lee\",\"\",\"\""});
    EXPECT_TRUE(CompetitorList.isEmpty());
    EXPECT_EQ(m_rmonitor.errorcount, 0);

    m_rmonitor.InputFilters[TRMON::FilterUnrelated].checked = false;
    feed({"$A,\"9X\",\"12\",161,\"\",\"--- Unrelated ---\",\"\",1"});
    EXPECT_EQ(CompetitorList.size(), 1);
}

TEST_F(RMonEntries, booksADriverChange)
{
    const auto stints = [] {
        return rows(u"SELECT DriverName, Status FROM Stints ORDER BY IDX"_qs);
    };
    feed({"$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1"});
    TCompetitorInfo &seven = car(u"7"_qs);
    StartDriverStint(seven);
    seven.CurrentLap = 5;
    seven.Location.LastCrossingTime = 500000;
    feed({"$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1"});
    EXPECT_EQ(stints(), u"Ann Lee|RUNNING"_qs);
    feed({"$A,\"7\",\"7\",1,\"Jo\",\"Roe\",\"\",1"});
    EXPECT_EQ(stints(), u"Ann Lee|COMPLETED, Jo Roe|RUNNING"_qs);

    m_rmonitor.sessionReplaced(
        InputBuffer); // by its file: the server tells everybody's first driver again
    const char *const entry = "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1";
    feed({entry, "$COMP,\"7\",\"7\",1,\"Jo\",\"Roe\",\"\",\"\"",
          "$F,10,\"00:10:00\",\"10:10:00\",\"00:10:00\",\"Green \""});
    EXPECT_EQ(stints(), u"Ann Lee|COMPLETED, Jo Roe|RUNNING"_qs);
    m_rmonitor.sessionReplaced(InputBuffer);
    seven.CurrentLap = 6;
    seven.Location.LastCrossingTime = 600000;
    feed({entry, "$F,10,\"00:09:59\",\"10:10:01\",\"00:10:01\",\"Green \""});
    EXPECT_EQ(stints(), u"Ann Lee|COMPLETED, Jo Roe|COMPLETED, Ann Lee|RUNNING"_qs);

    SessionRecord.RunNumber = 95;
    feed({"$A,\"7\",\"7\",1,\"Car\",\"Seven\",\"\",1"});
    EXPECT_EQ(seven.Driver, u"Ann Lee"_qs);
}

TEST_F(RMonEntries, rowsFollowTheTransponder)
{
    feed({"$COMP,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",\"\""});
    for (Table *table : {&SessionTable, &SessionLogTable, &SectionLogTable, &LineCrossingLogTable})
        for (const int transponder : {-1, 500})
            table->insert(
                {{"SessionCode", u"RMON"}, {"Number", u"7"}, {"TransponderID", transponder}});
    feed({"$A,\"7\",\"7\",161,\"Ann\",\"Lee\",\"\",1"});
    for (const QString &table :
         {u"Session"_qs, u"SessionLog"_qs, u"SectionLog"_qs, u"LineCrossingLog"_qs})
        EXPECT_EQ(rows(u"SELECT TransponderID FROM %1 ORDER BY IDX"_qs.arg(table)), u"161, 500"_qs);
    EXPECT_EQ(rows(u"SELECT TransponderID FROM Competitors"_qs), u"161"_qs);
    for (const TStint &stint : car(u"7"_qs).StintList)
        EXPECT_EQ(stint.TransponderID, 161);
}

TEST_F(RMonEntries, findsTheBestTimeOfEarlierSessions)
{
    const auto store = [](const QString &number, const QString &className, int best) {
        SessionTable.insert({{"SessionCode", u"P01"},
                             {"Number", number},
                             {"Class", className},
                             {"OverallBestTime", best}});
    };
    store(u"7"_qs, u"Pro's"_qs, 91000);
    store(u"7"_qs, u"Pro's"_qs, 92000);
    store(u"7"_qs, u"Pro's"_qs, 3599999);
    store(u"7"_qs, u"GT"_qs, 80000);
    SessionRecord.RunType = u"P"_qs;
    const QByteArray lap = "$H,1,\"8\",3,\"00:01:30.000\"";
    feed({"$A,\"8\",\"8\",1,\"Jo\",\"Roe\",\"\",1", lap, "$C,1,\"Pro's\"",
          "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1", "$G,1,\"8\",3,\"00:05:00.000\""});
    feed({lap});
    EXPECT_EQ(car(u"7"_qs).PrevBestTime, 92000);
    EXPECT_EQ(car(u"8"_qs).PrevBestTime, 3599999) << "this run's is no earlier one";
}

TEST_F(RMonEntries, givesCarsTheirStatusBeforeTheStart)
{
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.SessionStatus = u"Waiting to Begin"_qs;
    feed({"$COMP,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",\"\""});
    EXPECT_EQ(car(u"7"_qs).Status, u"Grid"_qs);
}
