/*
 * Checks how a loaded track map and its definition file act on sessions from the feed. Each event
 * goes through the whole program, and runEvent boils a run down to one text, so that events with
 * and without a map can be compared as lists. Further tests apply a track definition stored for
 * the map, and turn the outlines to other control lines and back. The track record, outlines and
 * definition file are shared by the steps of a test, so their order counts.
 */
#include "CarTracker.h"
#include "FeedSource.h"
#include "MapFiles.h"
#include "ProgramTest.h"
#include "Registry.h"
#include "SessionFlags.h"
#include "Track.h"
#include "TrackDefinition.h"
#include "WindowKinds.h"

namespace {

/// With the TimeGear format, or with RMonitor.
class TrackMapTest : public ProgramTest, public testing::WithParamInterface<bool>
{
protected:
    void SetUp() override
    {
        ProgramTest::SetUp();
        CloseSessionDatabase();
        program().settings.InitForm();
        program().window.show();
    }
    void TearDown() override { ProgramTest::TearDown(); }
    void loadMap()
    {
        const QString file = DataFolder + u"map.csv"_qs;
        ASSERT_TRUE(feed::writeMapFiles(feed::makeTrack(false, 20), file));
        windowFor(u"frmCarTracker"_qs);
        ASSERT_TRUE(PrimaryMap->LoadMapFile(file));
    }
    /// Each run of an event: its database, and what is known of its cars in the end. Every event is
    /// on another day.
    QStringList runEvent()
    {
        program().session.ClearData();
        feed::FeedSource source({.runs = {feed::RunKind::Practice, feed::RunKind::Race},
                                 .cars = 5,
                                 .minutes = 10,
                                 .start = QDateTime(QDate(2025, 6, ++m_day), QTime(10, 0))},
                                feed::makeEncoder(GetParam()));
        // Drops the number at the end of the database name, so that files of different events
        // compare equal: a_12.abs becomes a.abs.
        static const QRegularExpression number(u"_\\d+(?=\\.abs)"_qs);
        QMap<size_t, QString> runs;
        while (!source.isOver()) {
            InputBuffer.append(source.next());
            // Decodes once per simulated minute. The text of the present run is written anew each
            // time, so what remains is its state at the last decoding.
            if (source.clock() % 60000 != 0)
                continue;
            decodeInput();
            // The number of runs so far is the key, so values() later gives them in order,
            // practice first.
            QString &run = runs[source.simulation().runs().size()];
            run = QFileInfo(SessionDatabase.file()).fileName().remove(number) + u' '
                + TrackRecord.ControlLine;
            for (const TCompetitorInfo &car : CompetitorList)
                run += u", %1 %2 %3"_qs.arg(car.Laps).arg(car.PitStops).arg(car.OptimalLap.LapTime);
        }
        return runs.values();
    }

    ScriptedDialogs m_dialogs;
    int m_day = 0;
};

TEST_P(TrackMapTest, whateverTheMapKnowsEveryRunIsTheSameAndHasItsOwnDatabase)
{
    const QStringList withoutMap = runEvent();
    ASSERT_EQ(withoutMap.size(), 2);
    loadMap();
    const QString track = u"Track"_qs, controlLine = TrackRecord.ControlLine;
    const auto definition = [] {
        return SettingsFile(TrackDefinitionFile(), SettingsFile::Direct);
    };

    // Each step alters the definition on file and then runs a new event, which must match the one
    // without a map.
    definition().setText(track, u"ControlLine"_qs, u"Finish"_qs);
    EXPECT_EQ(runEvent(), withoutMap) << "a control line of another track";

    definition().setText(track, u"ControlLine"_qs, controlLine);
    SaveTrackDefinition(PrimaryMap->projection);
    EXPECT_EQ(runEvent(), withoutMap) << "the sections of the last run";

    definition().setBoolean(track, u"CustomDefined"_qs, true);
    EXPECT_EQ(runEvent(), withoutMap) << "sections that replace those of the feed";
    EXPECT_TRUE(TrackRecord.MapDefined);
    EXPECT_EQ(m_dialogs.asked, QStringList());
}

TEST_P(TrackMapTest, theTrackRecordOfAMapIsAppliedAndKeptIfTheUserSaysSo)
{
    runEvent();
    loadMap();
    SettingsFile(TrackDefinitionFile(), SettingsFile::Direct)
        .setText(u"Track"_qs, u"TrackDefinition"_qs,
                 uR"($T,"Own","R",3.425,2,"S01","T1","T5",70000,"S02","T5","T1",147008)"_qs);
    // Both answers put the map's definition into use; only Yes also keeps it as the override.
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        m_dialogs.answers = {answer};
        loadMap();
        EXPECT_EQ(TrackRecord.TrackName, u"Own");
        EXPECT_EQ(TrackDefinitionOverride.isEmpty(), answer == Answer::No);
    }
}

TEST_P(TrackMapTest, theOutlinesTurnBackWhenTheFeedNamesItsOwnControlLinesAgain)
{
    feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 5, .minutes = 120},
                            feed::makeEncoder(GetParam()));
    // Collects the given minutes of feed and decodes them in one go; the source keeps its place
    // between calls.
    const auto drive = [&](int minutes) {
        for (const qint64 end = source.clock() + minutes * 60000; source.clock() < end;)
            InputBuffer.append(source.next());
        decodeInput();
    };
    const auto lines = [] { return TrackRecord.ControlLine + u' ' + TrackRecord.PitControlLine; };
    const auto metresFrom = [](const Outline &outline, const TTrackArray &start) {
        return std::hypot(outline[0].X - start.X, outline[0].Y - start.Y);
    };
    drive(8);
    const QString ofFeed = lines(), pitLine = TrackRecord.PitControlLine;
    // First the control line alone is moved, then the pit line with it.
    for (const QString &chosenPitLine : {pitLine, u"T5"_qs}) {
        loadMap();
        // Copies of the starting points, since SetControlLines is expected to make the outline
        // begin at T5, more than 1000 away.
        const TTrackArray track = TrackOutline[0], pit = PitOutline[0];
        ASSERT_TRUE(SetControlLines(u"T5"_qs, chosenPitLine));
        EXPECT_GT(metresFrom(TrackOutline, track), 1000);
        InputBuffer.append(source.state()); // as after a lost connection
        drive(1);
        EXPECT_EQ(lines(), ofFeed);
        EXPECT_LT(metresFrom(TrackOutline, track), 5);
        EXPECT_LT(metresFrom(PitOutline, pit), 5);
    }
}

INSTANTIATE_TEST_SUITE_P(, TrackMapTest, testing::Bool());

} // namespace
