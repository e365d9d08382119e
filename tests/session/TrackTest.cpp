#include "Track.h"
#include "Derived.h"
#include "LinePassages.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "ReferenceLaps.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "TemporaryDataFolder.h"

#include <QDir>

#include <gtest/gtest.h>

namespace {

constexpr double MetresPerMile = 1609.344;

struct Part
{
    const char *name;
    const char *start;
    const char *end;
    double metres;
    const char *type = "";
};

TSectionData section(const Part &part)
{
    TSectionData section;
    section.Name = part.name;
    section.StartLine = part.start;
    section.EndLine = part.end;
    section.Length = part.metres / MetresPerMile;
    section.SectionType = part.type;
    section.StartDistance = section.EndDistance = -1;
    section.FromFeed = true;
    return section;
}

void setTrack(double metres, const std::vector<Part> &parts)
{
    TrackRecord.TrackLength = metres / MetresPerMile;
    TrackRecord.Sections.clear();
    for (const Part &part : parts)
        TrackRecord.Sections.append(section(part));
}

const TSectionData &sectionNamed(const QString &name)
{
    return TrackRecord.Sections[GetSectionIndex(name)];
}

/// The section times of a lap, or its crossings: "S01 5, S02 7"; "- 3" has no name.
template <class Element, class Time>
QString held(const DynArray<Element> &list, PooledText Element::*name, Time Element::*time)
{
    QStringList texts;
    for (const Element &element : list) {
        const QString &text = element.*name;
        const QString &shown = text.isEmpty() ? "-" : text;
        texts.append(element.*time != 0 ? QString("%1 %2").arg(shown).arg(element.*time) : ".");
    }
    return texts.join(", ");
}
QString sectionTimes(const TLapTimes &lap)
{
    return held(lap.SectionTimes, &TSectionTimes::Section, &TSectionTimes::SectionTime);
}
QString crossings(const TLapTimes &lap)
{
    return held(lap.Crossings, &TCrossingInfo::TimeLine, &TCrossingInfo::ElapsedTime);
}

/// "SF 0, T1 1200"
QString lines()
{
    QStringList texts;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        texts.append(QString("%1 %2").arg(line.Name).arg(std::round(line.Distance)));
    return texts.join(", ");
}

/// "S01 S 0-1200"
QString sections()
{
    QStringList texts;
    for (const TSectionData &section : TrackRecord.Sections)
        texts.append(QString("%1 %2 %3-%4")
                         .arg(section.Name, section.SectionType)
                         .arg(std::round(section.StartDistance))
                         .arg(std::round(section.EndDistance)));
    return texts.join(", ");
}

class Track : public testing::Test
{
protected:
    Track() { ResetModel(); }
    ~Track() override { ResetModel(); }

    /// Cars leave the pit lane 100 m behind the control line and enter it 100 m before.
    static void setRoadCourse()
    {
        TrackRecord.ControlLine = "SF";
        TrackRecord.PitControlLine = "SFP";
        TrackRecord.InLapSection = "IL";
        TrackRecord.OutLapSection = "OL";
        setTrack(5000,
                 {{"LAP", "SF", "SFP", 5000, "L"},
                  {"S01", "SF", "T1", 1200},
                  {"S02", "T1", "T2", 1800},
                  {"S03", "T2", "SF", 2000},
                  {"I1", "T1", "SF", 3800, "I"},
                  {"X1", "T1", "T1T", 65, "L"},
                  {"X2", "T2", "T2T", 70, "L"},
                  {"PIT", "PI", "PO", 600, "P"},
                  {"IL", "SF", "PI", 4900, "LP"},
                  {"OL", "PO", "SF", 4900, "LP"}});
    }

    /// A car with a lap whose times tell the index at which they were stored.
    static TCompetitorInfo &addCar()
    {
        TCompetitorInfo &car = CompetitorList.append();
        car.Number = "12";
        car.LapList.resize(2);
        TLapTimes &lap = car.LapList[1];
        lap.SectionTimes.resize(TrackRecord.Sections.size());
        for (int index = 0; index < lap.SectionTimes.size(); ++index) {
            lap.SectionTimes[index].Section = TrackRecord.Sections[index].Name;
            lap.SectionTimes[index].SectionTime = 1 + index;
        }
        lap.Crossings.resize(TrackRecord.TimeLines.size());
        for (int index = 0; index < lap.Crossings.size(); ++index) {
            lap.Crossings[index].TimeLine = TrackRecord.TimeLines[index].Name;
            lap.Crossings[index].ElapsedTime = 1 + index;
        }
        return car;
    }

    TemporaryDataFolder m_folder;
};

} // namespace

TEST_F(Track, roadCourse)
{
    setRoadCourse();
    for (int call = 0; call < 2; ++call) { // the second one finds everything in its place
        RebuildSections(true);
        EXPECT_EQ(lines(), "SF 0, SFP 0, PO 100, T1 1200, T1T 1265, T2 3000, T2T 3070, PI 4900");
        EXPECT_EQ(sections(),
                  "S01 S 0-1200, IL LP 0-4900, LAP L 0-5000, OL LP 100-5000, "
                  "X1 T 1200-1265, S02 S 1200-3000, I1 I 1200-5000, X2 L 3000-3070, "
                  "S03 S 3000-5000, PIT P 4900-100");
    }
    EXPECT_EQ(TrackRecord.ControlLineIndex, 0);
    EXPECT_EQ(TrackRecord.PitControlLineIndex, 1);
    EXPECT_EQ(TrackRecord.InLapSectionIndex, 1);
    EXPECT_EQ(TrackRecord.OutLapSectionIndex, 3);
    EXPECT_EQ(PitSectionIndex, 9);
    EXPECT_EQ(PitInLineIndex, 7);
    EXPECT_EQ(PitOutLineIndex, 2);
    EXPECT_TRUE(TrackRecord.PitCrossesControlLine);
    EXPECT_EQ(TrackRecord.SplitSectionCount, 3);
    ASSERT_EQ(TrackRecord.TrapSections.size(), 1);
    EXPECT_EQ(TrackRecord.TrapSections[0].Name, "X1");

    QStringList trackLines;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        trackLines.append(line.TrackLine);
    EXPECT_EQ(trackLines.join(' '), "SF SF SF T1 T1T T2 T2T T2T");
    EXPECT_EQ(DefaultLap.LapTime, 223693); // the three sections at 50 mph
    EXPECT_EQ(ShortestSectionTimes[0].SectionTime, 10737);
}

TEST_F(Track, ovalWithThePitLaneBehindTheControlLine)
{
    TrackRecord.ControlLine = TrackRecord.PitControlLine = "SF";
    setTrack(4000,
             {{"PIT", "PI", "PO", 1000},
              {"S2", "T2", "SF", 1500},
              {"S1", "SF", "T2", 2500},
              {"S1B", "T1", "T2", 1500},
              {"S1A", "SF", "T1", 1000},
              {"SB", "SF", "TI", 200},
              {"SPD", "TI", "TO", 1200},
              {"SIN", "SF", "PI", 150},
              {"SOUT", "PO", "T2", 1000}});
    RebuildSections(true);
    EXPECT_EQ(lines(), "SF 0, PI 150, TI 200, T1 1000, TO 1400, PO 1500, T2 2500");
    EXPECT_EQ(sections(),
              "SIN S 0-150, SB L 0-200, S1A S 0-1000, S1 L 0-2500, PIT  150-1500, "
              "SPD  200-1400, S1B S 1000-2500, SOUT S 1500-2500, S2 S 2500-4000");
    EXPECT_FALSE(TrackRecord.PitCrossesControlLine);
    EXPECT_EQ(TrackRecord.LapSectionCount, 2);
}

TEST_F(Track, missingControlLines)
{
    for (const auto &[mapFile, controlLine, pitControlLine] :
         {std::tuple("/maps/Ring.trk", "SF", "SFP"), {"/maps/Ring_PQ.trk", "X", "Y"}}) {
        ResetModel();
        TrackMapFile = mapFile;
        TrackRecord.ControlLine = "X";
        TrackRecord.PitControlLine = "Y";
        setTrack(2000, {{"S02", "T1", "SF", 800}, {"S01", "SF", "T1", 1200}});
        RebuildSections(true);
        EXPECT_EQ(TrackRecord.ControlLine, controlLine);
        EXPECT_EQ(TrackRecord.PitControlLine, pitControlLine);
        EXPECT_EQ(TrackRecord.ControlLineIndex, 0);
    }
}

TEST_F(Track, distancesCountFromANewControlLine)
{
    setRoadCourse();
    RebuildSections(true);
    TrackRecord.ControlLine = "T1";
    TrackRecord.PitControlLine = "T1";
    RebuildSections(true);
    EXPECT_EQ(lines(), "T1 0, T1T 65, T2 1800, T2T 1870, PI 3700, SF 3800, SFP 3800, PO 3900");
}

TEST_F(Track, lapsFollowNewTimeLines)
{
    TrackRecord.ControlLine = TrackRecord.PitControlLine = "SF";
    setTrack(3000,
             {{"S01", "SF", "T1", 1000}, {"S02", "T1", "T2", 1000}, {"S03", "T2", "SF", 1000}});
    RebuildSections(true);
    TCompetitorInfo &car = addCar();
    car.BestLap = car.LapList[1];
    car.SortedLaps = car.LapList.clone();
    car.Location.LastTimeLine = "T2";
    car.Location.LastTimeLineIndex = car.Location.LastTrackLineIndex = 2;
    passedLines.resize(3);
    passedLines[2].name = "T2";

    // A line that the feed names in mid-race: beside the control line, before all others.
    TrackRecord.PitControlLine = "SFP";
    FindOrAddTimeLine("SFP", true);
    RebuildSections(true);
    EXPECT_EQ(lines(), "SF 0, SFP 0, T1 1000, T2 2000");
    EXPECT_EQ(crossings(car.LapList[1]), "SF 1, ., T1 2, T2 3");
    EXPECT_TRUE(car.BestLap.Crossings.sharesWith(car.LapList[1].Crossings));
    EXPECT_TRUE(car.SortedLaps[1].Crossings.sharesWith(car.LapList[1].Crossings));
    EXPECT_EQ(car.Location.LastTimeLineIndex, 3);
    EXPECT_EQ(car.Location.LastTrackLineIndex, 3);
    EXPECT_EQ(passedLines[3].name, "T2");

    // A definition that is read anew may bring them in any order.
    TrackRecord.TimeLines.clear();
    FindOrAddTimeLine("T2", true);
    FindOrAddTimeLine("SF", true);
    TrackLinesChanged();
    EXPECT_EQ(crossings(car.BestLap), "T2 3, SF 1");
    EXPECT_EQ(car.Location.LastTimeLineIndex, 0);
}

TEST_F(Track, lapsFollowOtherSections)
{
    TrackRecord.ControlLine = TrackRecord.PitControlLine = "SF";
    setTrack(3000,
             {{"S01", "SF", "T1", 1000}, {"S02", "T1", "T2", 1000}, {"S03", "T2", "SF", 1000}});
    RebuildSections(true);
    TCompetitorInfo &car = addCar();
    car.GreenReferenceLap.SectionTimes.resize(3);
    car.GreenReferenceLap.SectionTimes[2].SectionTime = 7; // without a name

    setTrack(3000,
             {{"S03", "T2", "SF", 1000},
              {"I1", "SF", "T2", 2000},
              {"S01", "SF", "T1", 1000},
              {"S04", "T1", "T2", 1000}});
    RebuildSections(true);
    EXPECT_EQ(sections(), "S01 S 0-1000, I1  0-2000, S04 S 1000-2000, S03 S 2000-3000");
    EXPECT_EQ(sectionTimes(car.LapList[1]), "S01 1, ., ., S03 3");
    EXPECT_EQ(sectionTimes(car.GreenReferenceLap), "., ., ., - 7");
}

TEST_F(Track, bestSectionsFollowOtherSections)
{
    TrackRecord.ControlLine = TrackRecord.PitControlLine = "SF";
    setTrack(3000, {{"S01", "SF", "T1", 1000}, {"S02", "T1", "SF", 2000}});
    FindOrAddClass("GTD", true);
    RebuildSections(true);
    TCompetitorInfo &car = addCar();
    car.ClassIndex = 0;
    car.Laps = car.CurrentLap = 1;
    car.LapList[1].SectionTimes[0].SectionTime = 60000;
    car.LapList[1].SectionTimes[1].SectionTime = 30000;
    UpdateLapSectionTimes(car, -1);

    setTrack(3000, {{"I1", "SF", "T0", 500}, {"S01", "SF", "T1", 1000}, {"S02", "T1", "SF", 2000}});
    RebuildSections(true);
    for (const TLapTimes *bests :
         {&car.OptimalLap, &SessionOptimalLap, &ClassList[0].BestSectionsLap}) {
        EXPECT_EQ(bests->SectionTimes[1].SectionTime, 60000);
        EXPECT_EQ(bests->SectionTimes[2].SectionTime, 30000);
        EXPECT_EQ(bests->LapTime, 90000);
    }
}

TEST_F(Track, sectionsAtALine)
{
    setRoadCourse();
    RebuildSections(true);
    const auto names = [](const std::vector<int> &indexes) {
        QStringList names;
        for (const int index : indexes)
            names.append(TrackRecord.Sections[index].Name);
        return names.join(' ');
    };
    const PooledText line(QString("T1"));
    EXPECT_EQ(names(SectionsAtLine(line).starts), "X1 S02 I1");
    EXPECT_EQ(names(SectionsAtLine(line).ends), "S01");
    TrackRecord.Sections[0].EndLine = "T2";
    TrackLinesChanged();
    EXPECT_EQ(names(SectionsAtLine(line).ends), "");
    EXPECT_TRUE(CountsInLap(0));
    EXPECT_FALSE(CountsInLap(1));
    EXPECT_FALSE(CountsInLap(-1));
}

TEST_F(Track, customSections)
{
    TrackMapFile = DataFolder + "Ring.trk";
    SettingsFile file(TrackDefinitionFile());
    file.setInteger("Track", "Sections", 4);
    const auto define = [&](int number, const QString &name, const QString &type,
                            const QString &start, const QString &end) {
        file.setText("Sections", QString("Section_%1").arg(number), name);
        file.setText(name, "Type", type);
        file.setText(name, "Start", start);
        file.setText(name, "End", end);
    };
    define(0, "Straight", "C", "T2", "T1"); // across the control line
    define(1, "Speed", "C", "T1", "T1T");
    define(2, "S02", "S", "", "");
    define(4, "X2", "C", "", "");
    file.setText("Alias", "Straight", "Main straight");
    file.setInteger("Straight", "X", 20);
    ASSERT_TRUE(file.update());

    setRoadCourse();
    LoadCustomSections();
    RebuildSections(true);
    const TSectionData straight = sectionNamed("Straight");
    EXPECT_EQ(straight.SectionType, "C");
    EXPECT_NEAR(straight.Length * MetresPerMile, 3200, 0.01);
    EXPECT_EQ(straight.Alias, "Main straight");
    EXPECT_EQ(straight.LabelX, 20);
    EXPECT_EQ(sectionNamed("Speed").SectionType, "CT");
    EXPECT_EQ(sectionNamed("S02").SectionType, "S");
    EXPECT_EQ(sectionNamed("X2").SectionType, "C");
    EXPECT_EQ(TrackRecord.TrapSections.size(), 2);

    ASSERT_TRUE(SessionDatabase.open(DataFolder + "session.abs"));
    SessionInfoTable.open();
    SectionInfoTable.open();
    LineCrossingLogTable.open();
    SaveTrackToDatabase();
    LoadTrackFromDatabase(); // after a restart
    EXPECT_EQ(sectionNamed("Straight").SectionType, "C");
    EXPECT_EQ(sectionNamed("Speed").SectionType, "CT");
    EXPECT_EQ(sectionNamed("S02").SectionType, "S");
    CloseSessionDatabase();
}

TEST_F(Track, theUsualLapIsTheLeadersAlsoAfterAChange)
{
    TrackRecord.ControlLine = TrackRecord.PitControlLine = "SF";
    setTrack(3000, {{"S01", "SF", "T1", 1000}, {"S02", "T1", "SF", 2000}});
    RebuildSections(true);
    TCompetitorInfo &leader = addCar();
    leader.GreenReferenceLap.SectionTimes.resize(2);
    leader.GreenReferenceLap.SectionTimes[0].SectionTime = 30000;
    leader.GreenReferenceLap.SectionTimes[1].SectionTime = 60000;
    LiveOrder = {{}, {0, 1}};
    RebuildSections(false);
    EXPECT_EQ(DefaultLap.LapTime, 90000);
}

TEST_F(Track, defaultLapComesBack)
{
    TrackRecord.TrackName = "../Ring/Short";
    TrackRecord.ControlLine = TrackRecord.PitControlLine = "SF";
    setTrack(3000, {{"S01", "SF", "T1", 1000}, {"S02", "T1", "SF", 2000}});
    FindOrAddClass("GTD", true);
    RebuildSections(true);
    TCompetitorInfo &leader = addCar();
    leader.ClassIndex = 0;
    leader.BestLap = leader.LapList[1];
    leader.BestLap.LapTime = 90000;
    leader.BestLap.ElapsedTime = 500000;
    leader.BestLap.SectionTimes[0].SectionTime = 30000;
    leader.BestLap.SectionTimes[1].SectionTime = 60000;
    leader.BestLap.Crossings[0].ElapsedTime = 410000;
    leader.BestLap.Crossings[1].ElapsedTime = 440000;
    LiveOrder = {{}, {0, 1}};
    MarkChanged(Derived::ClassPositions);
    SaveDefaultLap();
    EXPECT_EQ(QDir(DataFolder).entryList(QDir::Files | QDir::Hidden).join(' '),
              ".._Ring_Short_DefaultLap.lap");

    LiveOrder.clear();
    for (int session = 0; session < 2; ++session) { // the second one keeps what the first one read
        DefaultLap = {};
        RebuildSections(true);
        EXPECT_EQ(sectionTimes(DefaultLap), "S01 30000, S02 60000");
        EXPECT_EQ(crossings(DefaultLap), "., T1 30000");
        EXPECT_EQ(DefaultLap.LapTime, 90000);
        EXPECT_EQ(sectionTimes(ClassList[0].SectionsLap), "S01 30000, S02 60000");
        EXPECT_EQ(crossings(ClassList[0].SectionsLap), "., T1 30000");
        SaveDefaultLap();
    }

    SessionRecord.TimeUnitFactor = 10; // the next feed counts in tenths, and has no laps yet
    leader.BestLap = {};
    for (int session = 0; session < 2; ++session) {
        RebuildSections(true);
        EXPECT_EQ(sectionTimes(DefaultLap), "S01 300000, S02 600000");
        EXPECT_EQ(crossings(DefaultLap), "., T1 300000");
        EXPECT_EQ(sectionTimes(ClassList[0].SectionsLap), "S01 300000, S02 600000");
        SaveDefaultLap();
    }

    SessionRecord.TimeUnitFactor /= 10; // a map was loaded before the feed told its units
    TrackRecord.MapDefined = true;
    CompetitorList.clear();
    followTimeUnits();
    EXPECT_EQ(sectionTimes(DefaultLap), "S01 30000, S02 60000");
}

TEST_F(Track, databaseKeepsTheTrackOfEverySession)
{
    ASSERT_TRUE(SessionDatabase.open(DataFolder + "session.abs"));
    SessionInfoTable.open();
    SectionInfoTable.open();
    LineCrossingLogTable.open();
    SessionRecord.SessionCode = "R1";
    TrackRecord.TrackName = "Ring";
    setRoadCourse();
    RebuildSections(true);
    const QString ring = lines();
    SaveTrackToDatabase();
    EXPECT_TRUE(TrackRecord.SectionsStored);

    SessionRecord.SessionCode = "R2";
    TrackRecord.TrackName = "Square";
    TrackRecord.Venue = "O";
    setTrack(4000, {{"S02", "T1", "SF", 3000}, {"S01", "SF", "T1", 1000}, {"X", "", "", 500}});
    TrackRecord.TimeLines.clear();
    RebuildSections(true);
    SaveTrackToDatabase();
    SaveTrackToDatabase();
    EXPECT_FALSE(TrackRecord.SectionsStored); // a section has no lines
    EXPECT_EQ(SectionInfoTable.count(), 10 + 3);

    const auto load = [](const QString &code) {
        SessionRecord.SessionCode = code;
        LoadTrackFromDatabase();
        EXPECT_TRUE(TrackRecord.SectionsStored);
        return TrackRecord.TrackName + ": " + lines();
    };
    TrackRecord = {};
    EXPECT_EQ(load("R1"), "Ring: " + ring);
    EXPECT_EQ(sectionNamed("X1").SectionType, "T");
    EXPECT_EQ(sectionNamed("IL").SectionType, "LP");
    EXPECT_EQ(load("R2"), "Square: SF 0, T1 1000");
    EXPECT_TRUE(TrackRecord.IsOval);

    // An old file: a length in thousandths of a mile, and sections under other codes.
    SessionInfoTable.put({{"SessionCode", u"R3"}}, {{"TrackLength", 2500}});
    load("R3");
    EXPECT_DOUBLE_EQ(TrackRecord.TrackLength, 2.5);
    EXPECT_EQ(TrackRecord.SectionCount, 11);
    CloseSessionDatabase();
}
