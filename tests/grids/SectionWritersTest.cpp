/*
 * Checks what results columns show about the sections of a track: latest times, bests, gaps to a
 * leader, trap speeds and the place of a car. The fixture puts three sections into the global
 * track record, at indices 0 to 2, and the tests add cars and write times by those indices. They
 * then read columns by title through the helpers of the base class, which also empties the shared
 * model before and after a test.
 */
#include "WriterTest.h"

namespace {

/// A track with two sections and a speed trap in the second one.
class SectionWriters : public WriterTest
{
protected:
    SectionWriters()
    {
        addSection(u"S1"_qs, u"S"_qs, 1);
        addSection(u"S2"_qs, u"S"_qs, 1);
        // Over 0.05 miles a time of 1'000 ms is 0.05 * 3600 / 1 = 180 mph, and 1'200 ms is 150
        // mph.
        addSection(u"TRAP"_qs, u"T"_qs, 0.05);
        SessionOptimalLap.SectionTimes.resize(3);
    }
    static void addSection(const QString &name, const QString &type, double miles)
    {
        TSectionData &section = TrackRecord.Sections.append();
        section.Name = section.StartLine = name;
        section.Alias = u"alias of "_qs + name;
        section.SectionType = type;
        section.Length = miles;
    }
    static void set(TLapTimes &lap, int section, qint32 time, const QString &flag = u"G"_qs)
    {
        // A lap may have no section times yet, so room is made first; times set before for its
        // other sections must stay.
        lap.SectionTimes.growTo(3);
        lap.SectionTimes[section].SectionTime = time;
        lap.SectionTimes[section].TrackStatus = flag;
    }
    static TCompetitorInfo &carOnLap(int lap)
    {
        TCompetitorInfo &car = addCar(QString::number(CompetitorList.size() + 1), u"LMP2"_qs);
        car.CurrentLap = lap;
        car.Laps = lap - 1;
        // Lap numbers are used as indices, so lap 5 needs six entries, 0 to 5.
        car.LapList.resize(lap + 1);
        // Entry 0 is filled before any car: the first car lands at index 1 and the second at 2, so
        // the first one made is the leader.
        LiveOrder.growTo(1);
        LiveOrder.append({CompetitorList.size() - 1, 0});
        return car;
    }
};

} // namespace

TEST_F(SectionWriters, showTheLatestTimeWithItsMark)
{
    TCompetitorInfo &car = carOnLap(5);
    set(car.LapList[4], 0, 31'000);
    EXPECT_EQ(text(u"S1"_qs, car), u"31.000"_qs) << "of the lap before";
    EXPECT_EQ(text(u"S2"_qs, car), QString());
    set(car.LapList[5], 0, 36'000'000); // the way out of the pits, which nobody saw begin
    // Ten hours is not taken as a section time, so the column still shows that of lap 4.
    EXPECT_EQ(text(u"S1"_qs, car), u"31.000"_qs);

    const struct
    {
        // These are compared with the 30.000 set below: equal to the own best but behind a session
        // best of 29.000 gives OwnBest, equal to both gives SessionBest. Bests of 0 mean that
        // there is no time, so they earn no mark.
        qint32 sessionBest, ownBest;
        QString flag;
        Mark mark;
    } cases[] = {
        {29'000, 29'500, u"G"_qs, Mark::None},
        {29'000, 29'500, u"W"_qs, Mark::None},
        {29'000, 29'500, u"Yellow"_qs, Mark::YellowFlag},
        {29'000, 30'000, u"Y"_qs, Mark::OwnBest},
        {30'000, 30'000, u"Y"_qs, Mark::SessionBest},
        {0, 0, u"G"_qs, Mark::None},
    };
    for (const auto &test : cases) {
        set(car.LapList[5], 0, 30'000, test.flag);
        set(SessionOptimalLap, 0, test.sessionBest);
        set(car.OptimalLap, 0, test.ownBest);
        EXPECT_EQ(text(u"S1"_qs, car), u"30.000"_qs);
        EXPECT_EQ(cell(u"alias of S1"_qs, car).mark, test.mark) << qPrintable(test.flag);
    }
}

TEST_F(SectionWriters, compareBestsWithTheLeaderOrTheLeaderOfTheClass)
{
    TCompetitorInfo &leader = carOnLap(5);
    TCompetitorInfo &car = carOnLap(5);
    EXPECT_EQ(text(u"BLD_S1"_qs, car), u"<>"_qs) << "nobody has a time";
    for (TLapTimes *lap : {&leader.BestLap, &leader.OptimalLap, &SessionOptimalLap}) {
        set(*lap, 0, 30'000);
        set(*lap, 2, 1'000);
    }
    EXPECT_EQ(text(u"BLD_S1"_qs, car), QString());
    set(car.BestLap, 0, 30'250);
    set(car.BestLap, 2, 1'200);
    set(car.OptimalLap, 0, 30'100);

    EXPECT_EQ(text(u"BL_S1"_qs, car), u"30.250"_qs);
    EXPECT_EQ(text(u"BS_S1"_qs, car), u"30.100"_qs);
    EXPECT_EQ(text(u"BLD_S1"_qs, car), u"0.250"_qs);
    EXPECT_EQ(text(u"BSD_S1"_qs, car), u"0.100"_qs);
    EXPECT_EQ(text(u"BSD_S1"_qs, leader), u"<30.000>"_qs);
    EXPECT_EQ(text(u"BL_TRAP"_qs, car), u"150.000"_qs);
    // More is better for a speed, so the slower car has a negative gap, 150 - 180, while its gap
    // in time is positive.
    EXPECT_EQ(text(u"BLD_TRAP"_qs, car), u"-30.000"_qs);
    EXPECT_EQ(text(u"BLD_TRAP"_qs, leader), u"<180.000>"_qs);

    leader.BestLap = {};
    EXPECT_EQ(text(u"BLD_S1"_qs, car), QString()) << "the leader's best lap was not seen";

    // The second car, at index 1, now leads its class and is compared with itself, so its own best
    // appears in brackets although the overall leader has none.
    ClassList.append().LeaderIndex = 1;
    car.ClassIndex = 0;
    CompareWithClassLeader = true;
    EXPECT_EQ(text(u"BLD_S1"_qs, car), u"<30.250>"_qs);
}

TEST_F(SectionWriters, findTheBestSpeedOfTheTraps)
{
    TCompetitorInfo &car = carOnLap(5);
    EXPECT_EQ(text(u"TopSpeed"_qs, car), QString());
    EXPECT_EQ(text(u"LastTrap"_qs, car), QString());
    set(car.OptimalLap, 0, 1'000); // no trap
    set(car.OptimalLap, 2, 1'000);
    set(car.LapList[4], 2, 1'200);
    // The 1'000 ms in S1 would be 3600 mph over its mile, so a section of type S must not count
    // here.
    EXPECT_EQ(text(u"TopSpeed"_qs, car), u"180.000"_qs);
    EXPECT_EQ(text(u"LastTrap"_qs, car), u"150.000"_qs);
    SessionRecord.MetricUnits = true;
    // 180 mph * 1.609344 = 289.682 km/h.
    EXPECT_EQ(text(u"TopSpeed"_qs, car), u"289.682"_qs);
}

TEST_F(SectionWriters, tellWhereACarIsAndHowFast)
{
    TCompetitorInfo &car = carOnLap(5);
    car.Location.CurrentSectionIndex = -1;
    EXPECT_EQ(text(u"Sec"_qs, car), u"N/A"_qs);
    car.Location.CurrentSectionIndex = 1;
    car.Location.LastTimeLine = u"S2"_qs;
    EXPECT_EQ(text(u"Section"_qs, car), u"S2"_qs);
    car.Location.LastTimeLine = u"PIT OUT"_qs;
    // S2 does not start at PIT OUT, so the section is shown as doubtful, between question marks.
    EXPECT_EQ(text(u"CurrentSection"_qs, car), u"?S2?"_qs);
    EXPECT_EQ(text(u"Line"_qs, car), u"PIT OUT"_qs);
    TrackRecord.Sections[1].StartDistance = 1600, TrackRecord.Sections[1].EndDistance = 3200;
    TrackRecord.TimeLines.append().Distance = 2000; // of a speed trap
    car.Location.LastTimeLineIndex = 0;
    // The line at 2000 lies between 1600 and 3200, which confirms S2.
    EXPECT_EQ(text(u"Sec"_qs, car), u"S2"_qs);

    EXPECT_EQ(text(u"SecSpd"_qs, car), u"N/A"_qs);
    set(DefaultLap, 1, 30'000);
    // One mile in 30 s is 120 mph, and the tilde tells that the time is from the default lap. A
    // time in the car's own reference lap takes precedence: 3600 / 32 = 112.5.
    EXPECT_EQ(text(u"SecSpd"_qs, car), u"~120.000"_qs);
    set(car.GreenReferenceLap, 1, 32'000);
    EXPECT_EQ(text(u"SecSpd"_qs, car), u"112.500"_qs);
}

TEST_F(SectionWriters, leaveTitlesThatAreNoCodeToNobody)
{
    // Case matters: bl_S1 finds nothing, although BL_S1 is a column.
    for (const QString &title : {u"S9"_qs, u"BL_"_qs, u"bl_S1"_qs, u"TOP"_qs, QString()})
        EXPECT_EQ(resultsColumn(title).field, nullptr) << title.toStdString();
}
