/*
 * Checks how ValidateTimelines() takes a timing line out of use when cars pass without crossing
 * it, and how the sections on both sides are then joined into one. SetUp() describes a track whose
 * sections meet at SF, T2, T3 and T4; the tests then send crossings or laps and compare the
 * section types through sections(). Everything works on the global TrackRecord, SessionRecord and
 * CompetitorList, so a test that runs several cases has to reset what the last one changed.
 */
#include "Registry.h"
#include "TimeGearTest.h"

class TimeGearMonitoring : public TimeGearTest
{
protected:
    void SetUp() override
    {
        TimeGearTest::SetUp();
        // Lengths are in inches, 63360 to the mile: S1 to S4 add up to the 190080 of LAP, which is
        // 3 miles.
        decode("$T|N|1|TST1|Ring|R|3|6|S1|63360|SF|T2|S2|31680|T2|T3|S3|31680|T3|T4|"
               "S4|63360|T4|SF|SP1|2362|SF|SFT|LAP|190080|SF|SF");
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.RunType = u"P"_qs;
        SessionRecord.ElapsedSeconds = 1000;
        SessionRecord.StartTimeOfDay = 1;
        m_timegear.InputFilters[TTimeGear::MonitorTimelines].checked = true;
        m_timegear.MissCountThreshold = 50;
    }
    static void addCars(int count)
    {
        for (int number = 1; number <= count; ++number)
            FindOrAddCompetitor(QString::number(number), -1, true);
    }
    /// "S1 X, S2 X, S1+ CS": the sectors.
    static QString sections()
    {
        // The speed trap and the whole lap are left out because they aren't sectors of the chain.
        QStringList texts;
        for (const TSectionData &section : TrackRecord.Sections)
            if (section.Name != u"SP1" && section.Name != u"LAP")
                texts += section.Name + u' ' + section.SectionType;
        return texts.join(u", "_qs);
    }
    static TTimeLine &line(const QString &name)
    {
        // The reference points into the list of lines, so use it before another line is added.
        return TrackRecord.TimeLines[FindOrAddTimeLine(name, false)];
    }
};

TEST_F(TimeGearMonitoring, takesALineOutOfUseAfterSomeMisses)
{
    // A line goes out with the first miss above the limit: a threshold of 3 takes 4 misses, and 0
    // takes one. The threshold of 50 isn't reached in either case; how many misses are needed then
    // depends on the number of cars.
    struct
    {
        int cars;
        int threshold;
        int misses;
    } const cases[] = {{15, 50, 29}, {5, 50, 21}, {5, 3, 4}, {5, 0, 1}};
    for (const auto &c : cases) {
        CompetitorList.clear();
        addCars(c.cars);
        m_timegear.MissCountThreshold = c.threshold;
        // Lines keep their state from case to case, so each starts enabled and without misses.
        // Only T2 has an old crossing.
        for (TTimeLine &each : TrackRecord.TimeLines) {
            each.Enabled = true;
            each.MissCount = 0;
            each.LastCrossingTOD = each.Name == u"T2" ? 100 : 1000;
        }
        int misses = 0;
        // The bound of 100 ends the loop even if the line never goes out of use.
        while (line(u"T2"_qs).Enabled && misses < 100) {
            m_timegear.ValidateTimelines(500);
            ++misses;
        }
        EXPECT_EQ(misses, c.misses);
    }
}

TEST_F(TimeGearMonitoring, bridgesTheGap)
{
    const auto cross = [this](const char *name, int elapsed) {
        decode("$L|N|1|TST1|1||" + QByteArray(name) + "|A|" + QByteArray::number(elapsed, 16)
               + "|G|T");
    };
    // With no misses allowed, a single check is enough to take T2 out.
    m_timegear.MissCountThreshold = 0;
    const QString all = sections();
    for (const auto &[name, elapsed] : {std::pair{"SF", 100'000},
                                        {"SFT", 105'000},
                                        {"T2", 300'000},
                                        {"T3", 400'000},
                                        {"T4", 500'000},
                                        {"SF", 700'000}})
        cross(name, elapsed);
    line(u"T2"_qs).LastCrossingTOD = 1;
    // While monitoring is switched off, the old crossing of T2 must change nothing.
    m_timegear.InputFilters[TTimeGear::MonitorTimelines].checked = false;
    m_timegear.ValidateTimelines(10);
    EXPECT_EQ(sections(), all);

    m_timegear.InputFilters[TTimeGear::MonitorTimelines].checked = true;
    // The second run shows that a line already out of use isn't bridged twice.
    for (int run = 0; run < 2; ++run) {
        m_timegear.ValidateTimelines(10);
        EXPECT_EQ(sections(), u"S1 X, S1+ CS, S2 X, S3 S, S4 S"_qs);
    }
    const TCompetitorInfo &car = CompetitorList[0];
    const int combined = GetSectionIndex(u"S1+"_qs);
    // S1+ runs from SF at 100'000 to T3 at 400'000, so the time already measured for the lap is
    // carried over to the new section.
    EXPECT_EQ(car.LapList[1].SectionTimes[combined].SectionTime, 300'000);
    EXPECT_EQ(car.LapList[1].SectionTimes[GetSectionIndex(u"S3"_qs)].SectionTime, 100'000);
    // The best sections must still make a whole lap: 300'000 for S1+, 100'000 for S3 and 200'000
    // for S4. Counting S1 and S2 as well would give 900'000.
    EXPECT_EQ(car.OptimalLap.LapTime, 600'000);

    CompetitorList[0].LastLapTime = 600'000;
    // One crossing brings T2 back, and S1 and S2 count again in place of S1+. It comes 200'000
    // after SF, as in the lap before, so the optimal lap stays the same.
    cross("T2", 900'000);
    EXPECT_EQ(sections(), u"S1 S, S1+ C, S2 S, S3 S, S4 S"_qs);
    EXPECT_EQ(car.OptimalLap.LapTime, 600'000);
}

TEST_F(TimeGearMonitoring, blamesNoLineForALapThatDidNotLeadPastIt)
{
    // A single miss would take a line out, so any lap wrongly held against one shows at once.
    m_timegear.MissCountThreshold = 0;
    const QString all = sections();
    decode("$H|N|1|TST1|G|65920880|A7D8C0|FFFF"); // the first one for 100 s
    // Nobody has followed the first lap; the next ones end and begin in the pits.
    for (const char *lap : {"8|A7D8C0|927C0|T", "9|B71B00|927C0|P", "A|C65D40|927C0|T"}) {
        decode("$C|N|" + QByteArray(lap).first(1) + "|TST1|1|5|A5|" + lap
               + "|927C0|1|0|0|0|0|||Active|G|0|0|1|1|Eva Sol|A");
        EXPECT_EQ(sections(), all) << lap;
    }
    // This lap begins and ends on the track, after one that was followed, and no crossing was
    // reported in it. Now the lines it led past have missed a car.
    decode("$C|N|B|TST1|1|5|A5|B|D59F80|927C0|T|927C0|1|0|0|0|0|||Active|G|0|0|1|1|Eva Sol|A");
    EXPECT_NE(sections(), all);
}
