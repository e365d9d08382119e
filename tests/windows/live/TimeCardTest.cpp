#include "ClearSession.h"
#include "Guarded.h"
#include "LapCharts.h"
#include "Laps.h"
#include "LiveTest.h"
#include "NamedColors.h"
#include "Places.h"

#include <QThreadPool>

namespace {

class TimeCardTest : public LiveTest
{
protected:
    void SetUp() override
    {
        LiveTest::SetUp();
        SessionRecord.TrackLength = 2;
        TrackRecord.Sections.clear();
        SessionRecord.SessionCode = u"R1"_qs;
        for (const auto &[name, type] : {std::pair(u"S1"_qs, u"S"_qs),
                                         {u"S2"_qs, u"S"_qs},
                                         {u"T1"_qs, u"T"_qs},
                                         {u"LAP"_qs, u""_qs}}) {
            TSectionData &section = TrackRecord.Sections.append();
            section.Name = name;
            section.SectionType = type;
            section.Length = 1;
        }
        TrackRecord.SplitSectionCount = 2;
        for (const QString &number : {u"5"_qs, u"7"_qs, u"PC"_qs})
            addCar(number);
        for (const int seconds : {62, 60, 61})
            addLap(u"5"_qs, seconds);
        for (const int seconds : {70, 72})
            addLap(u"7"_qs, seconds);
        addLap(u"PC"_qs, 100);
    }

    static TLapTimes &addLap(const QString &number, int seconds, const QString &status = u"T"_qs)
    {
        TCompetitorInfo &driven = car(number);
        driven.LapList.growTo(++driven.Laps + 1);
        TLapTimes &lap = driven.LapList[driven.Laps];
        lap.LapNumber = driven.Laps;
        lap.LapTime = seconds * 1000;
        lap.ElapsedTime = driven.ElapsedTime += lap.LapTime;
        lap.LapStatus = status;
        lap.TrackStatus = seconds % 2 ? u"Y"_qs : u"G"_qs;
        lap.SectionTimes.growTo(3);
        for (TSectionTimes &section : lap.SectionTimes)
            section.SectionTime = seconds * 500;
        LapChanged(driven.Laps);
        return lap;
    }

    /// Of the rows that the grid has: "5 1, 7 1".
    static QString shown(const TfrmTimeCard &card, const QString &fields = u"Car Lap"_qs)
    {
        settle(card);
        QStringList rows;
        for (int row = 1; row < card.dbgResults.rowCount(); ++row) {
            QStringList values;
            for (const QString &field : fields.split(u' '))
                values += card.dbgResults.records()->text(card.dbgResults.record(row), field);
            rows += values.join(u' ');
        }
        return rows.join(u", "_qs);
    }
    static int column(const TfrmTimeCard &card, const QString &field)
    {
        const auto columns = card.dbgResults.columns();
        return int(std::ranges::find(columns, field, &TDBGrid::Column::field) - columns.begin());
    }
    void query(TfrmTimeCard &card, const QString &sql)
    {
        m_dialogs.texts = {sql};
        card.mnuCustomQuery.click();
    }
};

TEST_F(TimeCardTest, anUpdateThatRanOutOfTimeLacksNoLapInTheEnd)
{
    TCardTable table;
    EXPECT_FALSE(table.update({u"5"_qs, u"7"_qs}, {}, QDeadlineTimer(0)).isComplete);
    addLap(u"5"_qs, 63);
    EXPECT_TRUE(table.update({u"5"_qs, u"7"_qs}, {}).isComplete);
    EXPECT_EQ(table.records.rowCount(), 4 + 2);
}

TEST_F(TimeCardTest, ListsTheLapsOfItsCarsAsTheyEnded)
{
    const std::pair<QString, QString> cases[] = {{u"5"_qs, u"5 1, 5 2, 5 3"_qs},
                                                 {u"5 7"_qs, u"5 1, 7 1, 5 2, 7 2, 5 3"_qs},
                                                 {u"7,,5"_qs, u"7 1, 7 2"_qs},
                                                 {u"99"_qs, u""_qs},
                                                 {u""_qs, u"5 1, 7 1, 5 2, 7 2, 5 3"_qs}};
    for (const auto &[cars, rows] : cases)
        EXPECT_EQ(shown(*OpenTimeCard(cars)), rows);
}

TEST_F(TimeCardTest, GrowsWithLiveUpdateAndFollowsCorrectionsAndNewSessions)
{
    TfrmTimeCard &card = *OpenTimeCard(u"7"_qs);
    addLap(u"7"_qs, 90, u"P"_qs);
    announceChange(Change::Laps);
    EXPECT_EQ(shown(card, u"LSP"_qs), u"1, 2, 3"_qs);
    card.mnuLiveUpdate.click();
    addLap(u"7"_qs, 80);
    announceChange(Change::Laps);
    EXPECT_EQ(shown(card, u"LSP"_qs), u"1, 2, 3"_qs);
    card.mnuLiveUpdate.click();
    EXPECT_EQ(shown(card, u"Status LSP"_qs), u"T 1, T 2, P 3, T 1"_qs);

    car(u"7"_qs).LapList[1].LapStatus = u"P"_qs;
    LapChanged(1);
    announceChange(Change::Laps);
    EXPECT_EQ(shown(card, u"Status LSP"_qs), u"P 1, T 1, P 2, T 1"_qs);

    card.mnuLiveUpdate.click();
    ClearModel();
    announceChange(Change::Cleared);
    EXPECT_EQ(shown(card), u""_qs);
}

TEST_F(TimeCardTest, TrapsAreSpeedsAndALapWithoutElapsedTimeGetsItFromTheClock)
{
    SessionRecord.StartTimeOfDay = 40'000;
    TLapTimes &lap = car(u"PC"_qs).LapList[1];
    lap.ElapsedTime = 0;
    lap.TOD = 100'000;
    lap.AmbTemp = 77;
    TfrmTimeCard &card = *OpenTimeCard(u"PC"_qs);
    EXPECT_EQ(shown(card, u"ElapsedTime LapTime Speed S1 T1"_qs), u"60 100 72 50 72"_qs);
    EXPECT_EQ(lap.ElapsedTime, 0); // a card only reads
    SessionRecord.MetricUnits = true;
    card.mnuShowSpeed.click();
    EXPECT_EQ(shown(card, u"Speed S1 Ambient"_qs), u"115.872768 115.872768 25"_qs);
}

TEST_F(TimeCardTest, StoredLapsHaveTheirOwnLastSectionAndFollowInvalidations)
{
    SessionRecord.MetricUnits = true;
    for (const int lap : {0, 1, 2}) { // nobody has driven lap 0
        SessionLogTable.insert({{"SessionCode", u"R1"},
                                {"Number", u"5"},
                                {"Laps", lap},
                                {"LapTime", 60'000},
                                {"ElapsedTime", lap * 60'000},
                                {"LapStatus", u"T"},
                                {"LastPitLap", std::min(lap, 1)},
                                {"LapsBLeader", lap * 2 - 2},
                                {"TimeBLeader", 2500},
                                {"LapsBPrec", 0},
                                {"TimeBPrec", 1250},
                                {"TrackTemp", 95.0},
                                {"Humidity", 0.45}});
        SectionLogTable.insert({{"SessionCode", u"R1"},
                                {"Number", u"5"},
                                {"Section", u"S2"},
                                {"ElapsedTime", lap * 60'000},
                                {"SectionTime", 30'000 + lap}});
    }
    car(u"5"_qs).LapList[1].LapStatus = u"P"_qs;
    TfrmTimeCard &card = *OpenTimeCard(u"5"_qs);
    card.mnuIncludeInvalid.click();
    EXPECT_EQ(shown(card, u"Diff Gap S1 S2 Track Humidity LSP"_qs),
              u"2.500 1.250  30.001 35 45 1, 2L 1.250  30.002 35 45 1"_qs);
    EXPECT_EQ(shown(card, u"P LeaderLap"_qs), u" ,  "_qs) << "nobody knows them";

    SessionLogTable.update(2, {{"Status", u"Invalidated"}});
    LapChanged(1);
    SectionLogTable.insert({{"SessionCode", u"R1"},
                            {"Number", u"5"},
                            {"Section", u"S1"},
                            {"ElapsedTime", 90'000},
                            {"SectionTime", 29'000}});
    card.mnuRefresh.click();
    EXPECT_EQ(shown(card, u"Status S1"_qs), u"I , T 29"_qs);
    card.mnuShowSpeed.click();
    EXPECT_EQ(shown(card, u"S1"_qs), u", 199.780634482759"_qs);

    SessionLogTable.remove({{"Laps", 2}}); // the feed takes it back
    LapChanged(2);
    card.mnuRefresh.click();
    EXPECT_EQ(shown(card), u"5 1"_qs);
}

TEST_F(TimeCardTest, TheSummaryComparesASingleCarWithTheBestAndTheLeader)
{
    SessionOptimalLap = car(u"5"_qs).OptimalLap = car(u"5"_qs).LapList[2];
    car(u"5"_qs).BestLap = car(u"5"_qs).LapList[3];
    car(u"7"_qs).OptimalLap = car(u"7"_qs).LapList[1];
    car(u"7"_qs).BestLap = car(u"7"_qs).LapList[2];
    for (TCompetitorInfo &each : CompetitorList)
        each.BestLapTime = each.BestLap.LapTime;
    TfrmTimeCard &card = *OpenTimeCard(u"7"_qs);
    card.mnuIncludeSessionSummary.click();
    EXPECT_EQ(
        shown(card, u"Car LapTime S1 T1"_qs),
        u"BTL 60 30 120, VsTL 10 5 17.1428571428571, 7 70 35 102.857142857143, 7 72 36 100"_qs);
    LiveOrder = {{}, {0, 3}, {1, 2}};
    CompareWithClassLeader = true; // without a team car no class counts
    card.mnuRefresh.click();
    EXPECT_EQ(shown(card, u"Car LapTime"_qs),
              u"BTL 60, VsTL 10, P1TL 60, VsP1TL 10, P1BL 61, VsP1BL 11, 7 70, 7 72"_qs);
    card.resize(card.width(), 120);
    card.dbgResults.setTopRow(8);
    card.mnuIncludeSessionSummary.click();
    card.mnuIncludeSessionSummary.click();
    EXPECT_EQ(card.dbgResults.topRow(), 1) << "it can be seen at once";
    card.AddCarToTimeCard(u"PC"_qs);
    EXPECT_EQ(shown(card), u"7 1, PC 1, 7 2"_qs);
}

TEST_F(TimeCardTest, TheMainMenuBringsAnOpenCardIntoView)
{
    TfrmTimeCard &card = *OpenTimeCard(u"7"_qs);
    card.showMinimized();
    DisplayTimeCard();
    EXPECT_FALSE(card.isMinimized());
    EXPECT_TRUE(m_dialogs.asked.isEmpty());
}

TEST_F(TimeCardTest, FiltersAreQueriesThatFollowTheLaps)
{
    SessionRecord.RunType = u"P"_qs;
    car(u"5"_qs).LapList[2].Struck = quint8(Strike::ByUser);
    TfrmTimeCard &card = *OpenTimeCard(u"5,7"_qs);
    m_dialogs.texts = {u"x"_qs};
    card.mnuTopLapsFilter.click();
    EXPECT_EQ(m_dialogs.asked.last(), u"Invalid Number of Laps x. Please try again."_qs);
    m_dialogs.texts = {u"1"_qs, {}};
    card.mnuTopLapsFilter.click();
    EXPECT_EQ(shown(card), u"7 1, 5 3"_qs);
    car(u"7"_qs).BestLapTime = 72'000; // the first lap was the way out of the pits
    m_dialogs.texts = {u"1"_qs, {}};
    card.mnuTopLapsFilter.click();
    EXPECT_EQ(shown(card), u"7 2, 5 3"_qs);
    card.mnuNonGreenLaps.click();
    EXPECT_EQ(shown(card), u"7 2, 5 3"_qs) << "cancelled";
    m_dialogs.texts = {QString()};
    card.mnuNonGreenLaps.click();
    EXPECT_EQ(shown(card), u"5 3"_qs);
    addLap(u"5"_qs, 66); // the caution has ended in it
    m_dialogs.texts = {QString()};
    card.mnuGreenLaps.click();
    card.mnuRefresh.click();
    EXPECT_EQ(shown(card), u"5 1, 7 1, 5 2, 7 2"_qs);
    m_dialogs.texts = {QString()};
    card.mnuNonGreenLaps.click();
    EXPECT_EQ(shown(card), u"5 3, 5 4"_qs);
    EXPECT_TRUE(card.windowTitle().endsWith(u"- Non-Green Laps"));
    EXPECT_TRUE(card.mnuCustomQuery.isChecked());
    query(card, u"SELECT a typing error"_qs); // the filter goes on
    settle(card);
    addLap(u"7"_qs, 71);
    card.mnuRefresh.click();
    EXPECT_EQ(shown(card), u"5 3, 7 3, 5 4"_qs);
    m_dialogs.texts = {QString()};
    card.mnuP2PLaps.click();
    EXPECT_EQ(shown(card), u""_qs);
    query(card, u"SELECT * FROM %1 ORDER BY abs(LapTime) DESC"_qs.arg(card.tableName()));
    EXPECT_EQ(shown(card, u"LapTime"_qs), u"72, 71, 70, 66, 62, 61, 60"_qs);
    query(card, u""_qs);
    EXPECT_EQ(card.dbgResults.rowCount(), 8);
    EXPECT_FALSE(card.mnuCustomQuery.isChecked());
}

TEST_F(TimeCardTest, AQueryCanOnlyReadAndItsErrorIsShown)
{
    TfrmTimeCard &card = *OpenTimeCard(u"7"_qs);
    for (const bool inMemory : {true, false}) {
        DatabaseInMemory = inMemory;
        ASSERT_TRUE(OpenSessionDatabase(u"other.abs"_qs, true));
        SessionLogTable.insert({{"Number", u"9"}, {"Laps", int(inMemory)}});
        CommitSession();
        query(card, u"SELECT TOP 1 Number, Laps FROM SessionLog"_qs);
        const QString rows = inMemory ? u"9 1"_qs : u"9 0"_qs;
        EXPECT_EQ(shown(card, u"Number Laps"_qs), rows);
        for (const QString &sql :
             {u"DELETE FROM SessionLog"_qs, u"DROP TABLE "_qs + card.tableName(),
              u"PRAGMA user_version"_qs, u"ATTACH '%1x' AS x"_qs.arg(DataFolder),
              u"VACUUM INTO '%1x'"_qs.arg(DataFolder), u"SELECT 1; DELETE FROM SessionLog"_qs,
              u"SELECT Nonsense FROM SessionLog"_qs}) {
            m_dialogs.asked.clear();
            query(card, sql);
            EXPECT_EQ(shown(card, u"Number Laps"_qs), rows) << sql.toStdString();
            EXPECT_EQ(m_dialogs.asked.size(), 2) << sql.toStdString();
        }
        EXPECT_EQ(SessionLogTable.count(), 1);
        EXPECT_FALSE(QFile::exists(DataFolder + u'x'));
    }
}

TEST_F(TimeCardTest, AnEndlessQueryHoldsUpNothingAndEndsWithTheCard)
{
    TfrmTimeCard &card = *OpenTimeCard(u"7"_qs);
    query(card,
          u"WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i FROM n) SELECT count(*) FROM n"_qs);
    QTest::qWait(20);
    EXPECT_TRUE(card.isBusy());
    m_dialogs.asked.clear();
    card.mnuClose.click();
    EXPECT_TRUE(QThreadPool::globalInstance()->waitForDone(10'000));
    QCoreApplication::processEvents();
    EXPECT_EQ(m_dialogs.asked, QStringList());
}

TEST_F(TimeCardTest, ComparesTheLapsThatTwoCarsWereOnAtATime)
{
    const struct
    {
        std::deque<QString> answers;
        QString rows, lastAsked;
    } cases[] = {
        {{u"5,7,1:40"_qs}, u"5 2, 7 2"_qs, u"Car 1[,Car 2[,ElapsedTime]]:"_qs},
        {{u"5"_qs, u"7"_qs, u"1:00:00"_qs},
         u"7 2, 5 3"_qs,
         u"ElapsedTime ([h:]mm:ss, empty: the last laps):"_qs},
        {{u"5,9"_qs}, u"no card"_qs, u"Could not find Car 9"_qs},
        {{u"5"_qs, u"7"_qs}, u"no card"_qs, u"ElapsedTime ([h:]mm:ss, empty: the last laps):"_qs},
    };
    for (const auto &[answers, rows, lastAsked] : cases) {
        m_dialogs.texts = answers;
        guarded("Compare 2 Laps", compareOnLastTimeCard);
        EXPECT_EQ(TimeCards().empty() ? u"no card"_qs : shown(*TimeCards()[0]), rows);
        EXPECT_EQ(m_dialogs.asked.last(), lastAsked);
        freeTimeCards();
    }
    m_dialogs.texts = cases[0].answers;
    compareOnLastTimeCard();
    addLap(u"7"_qs, 71);
    announceChange(Change::Laps);
    EXPECT_EQ(shown(*TimeCards().at(0)), cases[0].rows); // they are still compared
}

TEST_F(TimeCardTest, CellsTellBestLapsFlagsAndOurCars)
{
    ShowMinutes = true;
    setTeamCar(u"7"_qs);
    car(u"5"_qs).BestLapNumber = 2;
    car(u"5"_qs).BestLapTime = car(u"5"_qs).LapList[2].LapTime;
    TfrmTimeCard &card = *OpenTimeCard(u"5,7"_qs);
    const struct
    {
        QString field;
        int row;
        QString text;
        Color background;
    } cases[] = {{u"LapTime"_qs, 1, u"1:02.000"_qs, CellLook::Unset},
                 {u"T1"_qs, 2, u"102.857"_qs, TeamCarColor},
                 {u"S1"_qs, 3, u"30.000"_qs, Lime},
                 {u"Flag"_qs, 5, u"Y"_qs, Yellow},
                 {u"GapOnTrack"_qs, 5, u""_qs, CellLook::Unset}};
    for (const auto &[field, row, text, background] : cases) {
        const CellView cell = card.dbgResults.cell(column(card, field), row);
        EXPECT_EQ(cell.text, text);
        EXPECT_EQ(cell.look.background, background) << field.toStdString();
    }
}

TEST_F(TimeCardTest, AnOlderLayoutKeepsItsHiddenColumnsButNotThoseChosenSince)
{
    TfrmTimeCard &card = *OpenTimeCard(u"5"_qs);
    card.dbgResults.setColumnWidth(column(card, u"S2"_qs), 0);
    card.mnuSavelayout.click();
    card.mnuTrackTrapSections.click();
    card.mnuLoadLayout.click();
    EXPECT_EQ(card.dbgResults.columnWidth(column(card, u"S2"_qs)), 0);
    EXPECT_GT(card.dbgResults.columnWidth(column(card, u"T1"_qs)), 0);
}

TEST_F(TimeCardTest, ACarHasOneCardAndANewCardHasTheSavedLayout)
{
    TfrmTimeCard *first = OpenTimeCard(u"5"_qs);
    EXPECT_FALSE(first->hasPlace()) << "it opens over the main window";
    EXPECT_EQ(OpenTimeCard(u"5"_qs), first);
    EXPECT_EQ(first->dbgResults.columnWidth(column(*first, u"T1"_qs)), 0);
    first->mnuAllSections.click();
    first->dbgResults.moveColumn(column(*first, u"T1"_qs), 0);
    first->setWindowPosition({30, 40, 500, 300});
    first->mnuSavelayout.click();
    const QPoint corner = first->pos();
    first->mnuClose.click();
    const TfrmTimeCard *second = OpenTimeCard(u"5"_qs);
    EXPECT_EQ(second->Tag, 2);
    EXPECT_EQ(second->pos(), corner); // which is free again
    TfrmTimeCard *third = OpenTimeCard(u"7"_qs);
    EXPECT_EQ(third->pos(), corner + QPoint(10, 10));
    EXPECT_EQ(TimeCards().size(), 2u);

    const QRect desktop = desktopRect();
    third->move(desktop.bottomRight() - third->rect().bottomRight());
    const TfrmTimeCard *fourth = OpenTimeCard(u"9"_qs);
    EXPECT_LE(fourth->pos().x() + fourth->width(), desktop.width());
    EXPECT_LE(fourth->pos().y() + fourth->height(), desktop.height());
    EXPECT_NE(fourth->pos(), third->pos());

    freeTimeCards();
    const TfrmTimeCard &afterRestart = *OpenTimeCard(u"7"_qs);
    EXPECT_EQ(afterRestart.size(), QSize(500, 300));
    EXPECT_TRUE(afterRestart.mnuTrackTrapSections.isChecked());
    EXPECT_EQ(afterRestart.dbgResults.field(0), u"T1"_qs);
    EXPECT_GT(afterRestart.dbgResults.columnWidth(0), 0);

    TrackRecord.Sections[2].Name = u"T9"_qs; // another track
    EXPECT_EQ(OpenTimeCard(u"5"_qs)->dbgResults.field(0), u"P"_qs);
}

} // namespace
