/*
 * Exercises the opening, filling and giving up of session databases through global tables. A test
 * opens a file with OpenSessionDatabase, puts rows into SessionTable or its neighbours, and looks
 * at the file taken, the current folder and the messages raised. The tables and DatabaseFolder are
 * shared state that an open call can change, so the order of calls within a test matters.
 */
#include "LapLog.h"
#include "Model.h"
#include "OtherProgram.h"
#include "StoreFixture.h"

#include <QCoreApplication>
#include <QFile>

namespace {

void write(const QString &file, const QByteArray &bytes)
{
    QFile device(file);
    ASSERT_TRUE(device.open(QIODevice::WriteOnly));
    device.write(bytes);
}

TEST_F(StoreTest, keepsOrEmptiesTheSessionButNeverTheWeather)
{
    // The first pass makes the file, the second finds the row 7 that the first has stored, and the
    // third empties it again. Weather gains one row a pass whatever the flag says, hence the 3 at
    // the end.
    for (const bool empty : {true, false, true}) {
        TrackRecord.SectionsStored = true;
        ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, empty));
        EXPECT_FALSE(TrackRecord.SectionsStored);
        EXPECT_EQ(SessionTable.count(), empty ? 0 : 1);
        SessionTable.insert({{"Number", u"7"}});
        WeatherTable.insert({{"TrackTemp", 86.5}});
        CommitSession();
        EXPECT_EQ(readByOtherProgram(SessionDatabase.file(), u"SELECT max(Number) FROM Session"_qs),
                  u"7");
    }
    EXPECT_EQ(WeatherTable.count(), 3);
    EXPECT_EQ(WeatherDatabase.file(), DatabaseFolder + u"velorin_Weather.abs"_qs);
}

TEST_F(StoreTest, theLapsOfOneCarTakeManySteps)
{
    ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
    TCompetitorInfo &car = CompetitorList.append();
    car.Number = u"7"_qs;
    car.LapList.growTo(1000);
    for (TLapTimes &lap : car.LapList) {
        lap.LapTime = 90'000;
        lap.SectionTimes.growTo(20);
        for (TSectionTimes &section : lap.SectionTimes)
            section.SectionTime = 4'500;
    }
    // step() tells whether work is left. With 1000 laps waiting the first call must still say so;
    // the loop then runs the writer to its end, giving 1000 * 20 = 20,000 section rows.
    LapLogWriter writer;
    EXPECT_TRUE(writer.step());
    while (writer.step()) {
    }
    EXPECT_EQ(SessionLogTable.count(), 1000);
    EXPECT_EQ(SectionLogTable.count(), 20'000);
}

TEST_F(StoreTest, aLapIsStoredWithItsGaps)
{
    ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
    // With this factor a second counts 10,000 units: 1:02.5 is 62.5 seconds and is stored as
    // 625,000.
    SessionRecord.TimeUnitFactor = 10;
    TCompetitorInfo &car = CompetitorList.append();
    car.LapList.growTo(2);
    const struct
    {
        QString gap;
        int time, laps;
    } cases[] = {{u"  12.3456"_qs, 123'456, 0}, {u"1:02.5"_qs, 625'000, 0}, {u"2L"_qs, 0, 2},
                 {u"11 L"_qs, 0, 11},           {u"---"_qs, 0, 0},          {{}, 0, 0}};
    for (const auto &[gap, time, laps] : cases) {
        car.LapList[1].GapToLeader = car.LapList[1].GapToAhead = gap;
        insertLapRow(car, 1);
        const Cells stored = {{"TimeBLeader", time > 0 ? SqlValue(time) : SqlValue()},
                              {"LapsBPrec", laps > 0 ? SqlValue(laps) : SqlValue()}};
        // The last two cases both store NULL in these columns. A search from the front would stop
        // at row 5 while 6 rows are there, so findLast is needed to reach the row just inserted.
        EXPECT_EQ(SessionLogTable.findLast(stored), SessionLogTable.count()) << gap.toStdString();
    }
}

TEST_F(StoreTest, anotherFileTakesThePlaceOfOneThatCanNotBeOpened)
{
    const QString own = u"_%1.abs"_qs.arg(QCoreApplication::applicationPid());
    // Copied before the loop, as the last case moves DatabaseFolder to the fallback folder. That
    // case has to stay last, or plain names after it would be looked for there.
    const QString sessions = DatabaseFolder, fallback = DataFolder + u"Databases/"_qs;
    write(sessions + u"damaged.abs"_qs, "no database");
    Database otherCopy;
    ASSERT_TRUE(otherCopy.open(sessions + u"in use.abs"_qs));
    const struct
    {
        QString wanted, opened, folder;
    } cases[] = {
        {u"plain.abs"_qs, sessions + u"plain.abs"_qs, sessions},
        {DataFolder + u"elsewhere.abs"_qs, DataFolder + u"elsewhere.abs"_qs, sessions},
        {u"damaged.abs"_qs, sessions + u"damaged"_qs + own, sessions},
        {u"in use.abs"_qs, sessions + u"in use"_qs + own, sessions},
        {DataFolder + u"missing/a.abs"_qs, fallback + u"a.abs"_qs, fallback},
    };
    for (const auto &expected : cases) {
        ASSERT_TRUE(OpenSessionDatabase(expected.wanted, true));
        EXPECT_EQ(SessionDatabase.file(), expected.opened);
        EXPECT_EQ(DatabaseFolder, expected.folder);
    }
    EXPECT_TRUE(m_messages.isEmpty());

    // What lies there already is not emptied for it.
    SessionTable.insert({{"Number", u"7"}});
    // Opening another file first lets go of a.abs and stores its row without CommitSession. The
    // next call then finds that name taken in the fallback folder and adds the process id.
    ASSERT_TRUE(OpenSessionDatabase(u"plain.abs"_qs, true));
    ASSERT_TRUE(OpenSessionDatabase(DataFolder + u"missing/a.abs"_qs, true));
    EXPECT_EQ(SessionDatabase.file(), fallback + u"a"_qs + own);
    EXPECT_EQ(readByOtherProgram(fallback + u"a.abs"_qs, u"SELECT Number FROM Session"_qs), u"7");
}

TEST_F(StoreTest, withoutAnyPlaceToWriteNothingIsStored)
{
    ASSERT_TRUE(OpenSessionDatabase(u"former.abs"_qs, true));
    // A plain file under this name keeps the fallback folder from being made. The table of
    // former.abs, open until now, must not stay open and take the rows of another session.
    write(DataFolder + u"Databases"_qs, "a file where the folder should be");
    EXPECT_FALSE(OpenSessionDatabase(DataFolder + u"missing/a.abs"_qs, true));
    EXPECT_FALSE(SessionTable.isOpen());
    EXPECT_EQ(m_messages.size(), 1);
}

TEST_F(StoreTest, aFileThatTakesNoTablesIsClosed)
{
    Database other;
    ASSERT_TRUE(other.open(DatabaseFolder + u"session.abs"_qs));
    // SQLite keeps tables and views under one set of names, so a Stints table can't be made beside
    // this view.
    other.execute(u"CREATE VIEW Stints AS SELECT 1"_qs);
    other.close();
    EXPECT_FALSE(OpenSessionDatabase(u"session.abs"_qs, false));
    EXPECT_FALSE(SessionTable.isOpen());
    EXPECT_EQ(m_messages.size(), 1);
    EXPECT_TRUE(WeatherTable.isOpen());
}

TEST_F(StoreTest, aChosenFileIsOpenedOrNothingChanges)
{
    ASSERT_TRUE(OpenSessionDatabase(u"stored.abs"_qs, true));
    SessionTable.insert({{"Number", u"7"}});
    ASSERT_TRUE(OpenSessionDatabase(u"live.abs"_qs, true));
    SessionTable.insert({{"Number", u"12"}});

    write(DatabaseFolder + u"text.abs"_qs, "no database");
    // Taken once text.abs is there, so the comparison below shows that a refused choice creates
    // neither missing.abs nor a replacement file.
    const QStringList files = QDir(DatabaseFolder).entryList({u"*.abs"_qs});
    for (const QString &file : {u"text.abs"_qs, u"missing.abs"_qs, u"velorin_Weather.abs"_qs}) {
        EXPECT_FALSE(OpenSessionDatabase(file, false, DatabaseFileKind::Chosen));
        EXPECT_EQ(SessionTable.find({{"Number", u"12"}}), 1);
    }
    EXPECT_EQ(m_messages.size(), 3);
    EXPECT_EQ(QDir(DatabaseFolder).entryList({u"*.abs"_qs}), files);

    EXPECT_TRUE(OpenSessionDatabase(u"stored.abs"_qs, false, DatabaseFileKind::Chosen));
    EXPECT_EQ(SessionTable.find({{"Number", u"7"}}), 1);
}

TEST_F(StoreTest, tablesInMemoryLeaveTheFilesAlone)
{
    ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
    SessionTable.insert({{"Number", u"7"}});
    CloseSessionDatabase();
    DatabaseInMemory = true;
    // The number is also the count of weather rows expected: the second open empties the session
    // table but keeps the weather row of the first pass.
    for (const int weather : {0, 1}) {
        ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
        EXPECT_EQ(SessionTable.count(), 0);
        EXPECT_EQ(WeatherTable.count(), weather) << "new once in a run";
        SessionTable.insert({{"Number", u"12"}});
        WeatherTable.insert({{"TrackTemp", 86.5}});
        CommitSession();
    }
    EXPECT_EQ(readByOtherProgram(SessionDatabase.file(), u"SELECT Number FROM main.Session"_qs),
              u"7");
}

} // namespace
