#include "LiveSections.h"
#include "ClearSession.h"
#include "Form.h"
#include "LiveTrack.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "SettingsFile.h"
#include "StringGrid.h"
#include "TemporaryDataFolder.h"
#include "Track.h"

#include <functional>

namespace {

class LiveSectionsTest : public LiveTrack
{
protected:
    LiveSectionsTest()
    {
        form.resize(1200, 400);
        form.setVisible(true);
        sections.sgdLiveSections->resize(1200, 400);
        sections.sgdLiveSections->setParent(&form);
        sections.sgdLiveSections->show();
    }

    /// The titles of the columns in view, "P Nr Name".
    QString titles() const
    {
        QStringList shown;
        const TStringGrid &grid = *sections.sgdLiveSections;
        for (int column = 0; column < grid.columnCount(); ++column)
            if (grid.columnWidth(column) > 0)
                shown += grid.text(column, 0);
        return shown.join(u'|');
    }

    QString cars()
    {
        sections.RefreshLiveSections();
        const TStringGrid &grid = *sections.sgdLiveSections;
        QStringList numbers;
        for (int row = 1; row < grid.rowCount(); ++row)
            numbers += grid.text(1, row);
        return numbers.join(u' ').trimmed();
    }

    TemporaryDataFolder folder;
    Form form{u"frmMain"_qs};
    LiveSections sections{form};
};

} // namespace

TEST_F(LiveSectionsTest, showTheColumnsThatTheUserWants)
{
    const QString laps = u"P|Nr|Name|Proj.|± FLT|Gap|± P1|"_qs;
    const struct
    {
        MenuItem *item; ///< clicked one after the other
        QString titles;
    } steps[] = {
        {&sections.mnuResetLiveSectionColumns, laps + u"S1|S2|TRAP|S3|S4"_qs},
        {&sections.mnuHideDeltas, laps + u"S1|DS1|S2|DS2|TRAP|S3|DS3|S4|DS4"_qs},
        {&sections.mnuSpeedSections, laps + u"S1|DS1|S2|DS2|TRAP|DTRAP|S3|DS3|S4|DS4"_qs},
        {&sections.mnuOnlyDeltas, laps + u"DS1|DS2|DTRAP|DS3|DS4"_qs},
        {&sections.mnuHideDeltas, laps + u"S1|S2|TRAP|S3|S4"_qs},
        {&sections.mnuSnTn, laps + u"TRAP"_qs},
        {&sections.mnuAllAsSpeed, u"P|Nr|Name|Proj.*|± FLT|Gap|± P1|TRAP"_qs},
        {&sections.mnuBasicFieldsOnly,
         u"P|Nr|Name|LapSpeed|Proj.*|± FLT|Gap|FL|FastSpeed|Lap|± P1|TRAP"_qs},
        {&sections.mnuAllAsSpeed, u"P|Nr|Name|Time|Proj.|± FLT|Gap|FL|FastTime|Lap|± P1|TRAP"_qs},
    };
    for (const auto &[item, expected] : steps) {
        item->click();
        EXPECT_EQ(titles(), expected) << qPrintable(item->caption());
    }

    SettingsFile file(DataFolder + u"layout.ini"_qs);
    sections.saveColumns(file);
    file.setText(u"LiveSections"_qs, u"ColumnTitle_10"_qs, u"Laps"_qs);
    sections.mnuResetLiveSectionColumns.click();
    sections.loadColumns(file);
    EXPECT_EQ(titles(), steps[8].titles) << "as they were saved";

    SessionRecord.RunType = u"Q"_qs;
    TrackRecord.IsOval = true;
    sections.RefreshLiveSections();
    EXPECT_EQ(titles(), u"P|Nr|Name|Time|Proj.|P+|± FLT|Gap|FL|FastTime|Lap|± P1|QTotal+|TRAP"_qs);
}

TEST_F(LiveSectionsTest, showLastAndBestLapWhereTheFeedTellsNoSections)
{
    RebuildSections(true); // it is a map that knows them
    sections.mnuResetLiveSectionColumns.click();
    addRunner(u"2"_qs);
    sections.RefreshLiveSections();
    EXPECT_TRUE(titles().startsWith(u"P|Nr|Name|Time|Proj.|± FLT|Gap|FastTime|± P1|"))
        << qPrintable(titles());

    TrackRecord.Sections.resize(1);
    TrackRecord.Sections[0].Name = u"LAP"_qs;
    RebuildSections(true);
    addRunner(u"1"_qs); // by then it is clear that nothing else will be told
    for (MenuItem *item : {&sections.mnuResetLiveSectionColumns, &sections.mnuHideDeltas}) {
        item->click();
        EXPECT_EQ(titles(), u"P|Nr|Name|Time|Proj.|± FLT|Gap|FastTime|± P1"_qs);
    }
}

TEST_F(LiveSectionsTest, showTheCarsThatTheUserWants)
{
    for (const QString &number : {u"1"_qs, u"2"_qs, u"3"_qs})
        addRunner(number);
    CompetitorList[2].ClassName = u"GTD"_qs;
    FindOrAddClass(u"LMP2"_qs, true);
    FindOrAddClass(u"GTD"_qs, true);
    TrackProgressOrder = LiveOrder.clone();
    std::swap(TrackProgressOrder[1], TrackProgressOrder[2]);
    sections.trackChanged();
    EXPECT_EQ(cars(), u"1 2 3"_qs);
    sections.mnuShowAllLiveSections.click();
    EXPECT_EQ(cars(), u"1 2 3"_qs) << "without any car to choose";
    EXPECT_TRUE(sections.mnuShowAllLiveSections.isChecked());
    sections.mnuMyClass.click();
    EXPECT_EQ(cars(), u"1 2 3"_qs) << "no class is mine yet";

    TeamCarList = u"2"_qs;
    TeamCarIndex = 1;
    EXPECT_EQ(cars(), u"1 2"_qs) << "of the team car's class";
    sections.mnuLiveSectionsbyProjRank.click();
    EXPECT_EQ(cars(), u"2 1"_qs);
    sections.mnuLiveSectionsExcludeOtherClasses.click();
    sections.mnuShowAllLiveSections.click();
    CompetitorList[2].Selected = true;
    EXPECT_EQ(cars(), u"2 3"_qs);

    TeamCarList.clear();
    for (TCompetitorInfo &car : CompetitorList)
        car.Position = 0; // as before the next run
    EXPECT_EQ(cars(), QString());
    EXPECT_FALSE(sections.mnuShowAllLiveSections.isChecked()) << "a car is marked";
}

TEST_F(LiveSectionsTest, letCarsGoThatAreHiddenOrOfTheFormerSession)
{
    for (const QString &number : {u"1"_qs, u"2"_qs})
        addRunner(number);
    sections.trackChanged();
    ScriptedDialogs dialogs;
    ASSERT_EQ(cars(), u"1 2"_qs);
    sections.sgdLiveSections->onMouseDown(1, 1, Qt::RightButton);
    std::swap(LiveOrder[1], LiveOrder[2]); // while the menu is open
    ASSERT_EQ(cars(), u"2 1"_qs);
    dialogs.texts = {QString()};
    sections.mnuHideCompetitor.click();
    CompetitorList[0].Status = CarStatus::Active; // it crosses the next line
    EXPECT_EQ(cars(), u"2"_qs);
    dialogs.texts = {u"1"_qs};
    sections.mnuHideCompetitor.click();
    EXPECT_EQ(cars(), u"2 1"_qs);
    ClearModel();
    EXPECT_EQ(cars(), u""_qs);
}

TEST_F(LiveSectionsTest, keepTheUsersColumnsThroughOptionsAndARestart)
{
    TStringGrid &grid = *sections.sgdLiveSections;
    const auto hide = [&](const QString &title) {
        grid.onMouseDown(grid.columnTitled(title), 0, Qt::RightButton);
        sections.mnuHideColumn.click();
    };
    sections.trackChanged();
    hide(u"Name"_qs);
    hide(u"S2"_qs);
    grid.setColumnWidth(grid.columnTitled(u"S4"_qs), 123);
    grid.moveColumn(grid.columnTitled(u"S4"_qs), 2);
    grid.onColumnMoved(0, 2);
    const QString arranged = u"P|Nr|S4|Proj.|± FLT|Gap|± P1|S1|TRAP|S3"_qs;
    sections.mnuClearSectionsonNewLap.click();
    EXPECT_EQ(titles(), arranged);

    // The settings are read before a stored session brings its track.
    SettingsFile file(DataFolder + u"layout.ini"_qs);
    sections.saveColumns(file);
    const auto stored = std::exchange(TrackRecord.Sections, {});
    sections.mnuResetLiveSectionColumns.click();
    sections.loadColumns(file);
    TrackRecord.Sections = stored;
    TSectionData &added = TrackRecord.Sections.append();
    added.Name = u"S5"_qs;
    added.SectionType = u"S"_qs;
    sections.RefreshLiveSections();
    EXPECT_EQ(titles(), arranged + u"|S5"_qs);
    sections.trackChanged();
    EXPECT_EQ(grid.columnWidth(2), 123) << "also when the feed tells the same track";

    sections.mnuHideDeltas.click();
    EXPECT_TRUE(titles().endsWith(u"|S1|DS1|DS2|TRAP|S3|DS3|DS4|S5|DS5")) << qPrintable(titles());
    sections.mnuResetSectionColumns.click();
    EXPECT_TRUE(titles().endsWith(u"± P1|S1|DS1|S2|DS2|TRAP|S3|DS3|S4|DS4|S5|DS5"));
}
