#include "GraphTest.h"

#include "ModelSettings.h"
#include "NamedColors.h"
#include "Registry.h"
#include "SessionStore.h"

using enum ChartKind;

class Builders : public GraphTest
{
protected:
    const Chart &build()
    {
        ChartRefreshContext context(chart, options, lineGaps);
        buildGraph(context);
        return chart;
    }
    QString line(size_t series = 0) { return points(build().series.at(series)); }

    static void addLines(std::initializer_list<std::pair<const char16_t *, double>> lines)
    {
        for (const auto &[name, miles] : lines)
            TrackRecord.TimeLines[FindOrAddTimeLine(QString::fromUtf16(name), true)].Distance =
                miles * 1609.344;
    }
    static void cross(TLapTimes &lap, std::initializer_list<int> seconds)
    {
        for (const int second : seconds)
            lap.Crossings.append().ElapsedTime = second * 1000;
    }
    static void timeSections(TLapTimes &lap, std::initializer_list<int> milliseconds)
    {
        for (const int time : milliseconds)
            lap.SectionTimes.append().SectionTime = time;
    }

    GraphOptions options;
    Chart chart;
    LineGaps lineGaps;
};

TEST_F(Builders, CarsComeFromTheChosenSource)
{
    ClassList.append().Name = u"GT"_qs;
    car(u"7"_qs, u"90"_qs, u"GT"_qs).Selected = false;
    car(u"12"_qs, u"91"_qs, u"GTD"_qs).Status = u"In Pit"_qs;
    car(u"SC"_qs, {}, u"Safety"_qs).Selected = false;
    options.SelectedCars = {u"12"_qs, u"99"_qs, u"7"_qs};
    const auto charted = [this](CarSource source) {
        options.cars = source;
        return titles(build());
    };
    EXPECT_EQ(charted(CarSource::All), u"7|12"_qs);
    EXPECT_EQ(charted(CarSource::OnTrack), u"7|SC"_qs);
    EXPECT_EQ(charted(CarSource::MyClass), u"12"_qs) << "without a team car: the marked ones";
    TeamCarIndex = 0;
    EXPECT_EQ(charted(CarSource::MyClass), u"7"_qs);
    EXPECT_EQ(charted(CarSource::Custom), u"12|7"_qs);
    CompetitorList[1].Selected = false;
    EXPECT_EQ(charted(CarSource::Marked), QString());
    EXPECT_EQ(chart.title, u"Lap Time Analysis - no cars selected."_qs);
}

TEST_F(Builders, ASeriesHasTheLookOfItsCar)
{
    Palette = {10, 11, 12, 13, Yellow, 15, 16, 17, 18, 19};
    car(u"1"_qs, u"90P 91Y 92PY"_qs).CarColor = Blue;
    TCompetitorInfo &own = car(u"2"_qs, u"90"_qs);
    own.GraphColor = Lime;
    own.GraphWidth = 5;
    car(u"3"_qs, u"90"_qs).TransponderID = 12;
    car(u"4"_qs, u"90"_qs).TransponderID = 13;
    TeamCarList = u"3"_qs;
    options.pitStops = options.yellowLaps = true;
    const std::vector<ChartSeries> &series = build().series;
    EXPECT_EQ(std::tuple(series[0].color, series[1].color, series[2].color),
              std::tuple(Blue, Lime, 12));
    EXPECT_EQ(series[3].color, Yellow) << "it would look like the third";
    EXPECT_EQ(series[1].lineWidth, 5);
    EXPECT_EQ(series[2].shape, PointShape::LeftTriangle);
    EXPECT_TRUE(series[2].standsOut && !series[0].standsOut);
    const std::vector<ChartPoint> &laps = series[0].points;
    EXPECT_EQ(std::tuple(laps[0].color, laps[1].color, laps[2].color),
              std::tuple(Red, Yellow, Red));
    options.cars = CarSource::OnTrack;
    const PointShape shape = build().series[3].shape;
    CompetitorList[2].Status = CarStatus::InPits;
    car(u"5"_qs, {}).TransponderID = 14;
    EXPECT_EQ(build().series[2].color, Yellow) << "the third comes back";
    EXPECT_EQ(series[2].shape, shape);
    EXPECT_NE(series[0].shape, series[1].shape) << "after a refresh, too";
    EXPECT_EQ(series[3].color, 15) << "no colour is left for all";
}

TEST_F(Builders, LapTimes)
{
    TCompetitorInfo &seven = car(u"7"_qs, u"88.1 87.4 0 89"_qs);
    EXPECT_EQ(line(), u"1:88.1 2:87.4 4:89"_qs);
    options.sorted = true;
    EXPECT_EQ(line(), u"0:87.4 1:88.1 2:89"_qs);
    options.asSpeed = true;
    EXPECT_EQ(line(), u"0:82.38 1:81.725 2:80.899"_qs);
    SessionRecord.MetricUnits = true;
    EXPECT_EQ(line(), u"0:132.578 1:131.524 2:130.194"_qs);
    EXPECT_EQ(chart.title, u"Lap Speed (Kph) (Sorted)"_qs);

    options = {};
    options.MaxLapsToGraph = 2;
    EXPECT_EQ(line(), u"1:88.1 2:87.4 4:89"_qs) << "the limit is unchecked";
    options.maxLaps = true;
    chart.look.left.max = 88.5;
    EXPECT_EQ(line(), u"2:87.4"_qs) << "a lap out of range counts as one of the last two";
    options.includeOutOfRange = options.excludeTow = true;
    EXPECT_EQ(line(), u"2:87.4 4:89"_qs) << "nobody has told a gap";
    seven.LapList[2].GapOnTrack = 7000;
    seven.LapList[4].GapOnTrack = 7001;
    EXPECT_EQ(line(), u"4:89"_qs);

    seven.Laps = 2; // as in a replayed past
    options.excludeTow = false;
    EXPECT_EQ(line(), u"1:88.1 2:87.4"_qs);
}

TEST_F(Builders, RacingLapsScaleTheAxisOfLapTimes)
{
    car(u"7"_qs, u"99 92 200Y 89.5 93 130P 140 90"_qs); // from a standing start
    const auto scale = [this] { return build().verticalRange(false, chart.bottomRange()); };
    EXPECT_EQ(scale(), (AxisRange{89.5, 93})) << "the best one followed the caution";
    options.includeOutOfRange = true;
    EXPECT_EQ(scale(), (AxisRange{89.5, 200}));
    options = {.maxLaps = true};
    options.MaxLapsToGraph = 3;
    CompetitorList[0].Laps = 4;
    CompetitorList[0].LapList[2].TrackStatus = u"Y"_qs;
    EXPECT_EQ(scale(), (AxisRange{89.5, 200})) << "there are no others";
    car(u"8"_qs, u"90 91 140 92 90"_qs); // the feed tells no stops
    options = {};
    CompetitorList[0].Selected = false;
    EXPECT_EQ(scale(), (AxisRange{90, 92}));
}

TEST_F(Builders, LapsSincePitAndAverages)
{
    SessionRecord.TimeUnitFactor = 10;
    TCompetitorInfo &seven = car(u"7"_qs, u"400 90 110P 104 92 94"_qs);
    seven.Location.LastTimeLine = u"SF"_qs; // as of a feed that tells only passings
    options.xAxis = XAxis::LapsSincePit;
    EXPECT_EQ(line(), u"1:400 2:90 3:110 1:104 2:92 3:94"_qs);
    car(u"9"_qs, u"90 91 150 92 93"_qs).Location.LastTimeLine = u"SF"_qs;
    EXPECT_EQ(line(1), u"1:90 2:91 1:150 2:92 3:93"_qs) << "a stop that nobody has told";
    car(u"10"_qs, u"90 91 105 150 92 93"_qs).Location.LastTimeLine = u"SF"_qs;
    EXPECT_EQ(line(2), u"1:90 2:91 3:105 1:150 2:92 3:93"_qs) << "one with a slow way in";
    TCompetitorInfo &eight = car(u"8"_qs, u"90 91 140Y 300Y 92"_qs);
    eight.Location.LastTimeLine = u"SF"_qs;
    eight.BestLapTime = eight.LapList[1].LapTime;
    EXPECT_EQ(line(3), u"1:90 2:91 3:140 1:300 2:92"_qs) << "one under caution";
    CompetitorList.resize(1);
    options = {.kind = AverageLapTimes};
    seven.Location = {};
    EXPECT_EQ(line(), u"2:90 5:92 6:93"_qs) << "no start, no stop";
    EXPECT_EQ(chart.verticalRange(false, chart.bottomRange()), (AxisRange{90, 93}));
    SessionRecord.RunType = u"R"_qs;
    options.maxLaps = true;
    options.MaxLapsToGraph = 2;
    options.xAxis = XAxis::TimeOfDay; // of the kind before, and hidden now
    EXPECT_EQ(build().bottom.limits.min, 4);
    EXPECT_EQ(chart.bottom.limits.max, 6);
    options.maxLaps = false;
    options.sorted = true;
    EXPECT_EQ(line(), u"1:90 2:91 3:92"_qs);

    options = {.kind = AverageLapTimes};
    car(u"8"_qs, u"90 90 150 93 91 89"_qs).Location.LastTimeLine = u"SF"_qs;
    EXPECT_EQ(line(1), u"2:90 4:93 5:92 6:91"_qs) << "a stop that nobody has told";
}

TEST_F(Builders, AveragesLeaveCautionsOut)
{
    TCompetitorInfo &seven = car(u"7"_qs, u"95 91 90Y 130Y 120 90 92 97P 130 91 93"_qs);
    options.kind = AverageLapTimes;
    EXPECT_EQ(line(), u"2:91 6:90.5 7:91 10:91 11:92"_qs);
    for (TLapTimes &lap : seven.LapList)
        lap.Driver = u"Ann"_qs;
    options.byDriver = true;
    EXPECT_EQ(line(), u"1:91 2:90.5 3:91 4:91 5:91.4"_qs) << "nor its stops";
}

TEST_F(Builders, ByDriverGivesEachDriverASeries)
{
    TCompetitorInfo &seven = car(u"7"_qs, u"90 92 100 104"_qs);
    for (int lap = 1; lap <= 4; ++lap)
        seven.LapList[lap].Driver = lap < 3 ? u"Zoe"_qs : u"Ann"_qs;
    car(u"8"_qs, u"90"_qs);
    options.byDriver = true;
    EXPECT_EQ(line(), u"3:100 4:104"_qs);
    EXPECT_EQ(titles(chart), u"7-Ann|7-Zoe"_qs);
    options.kind = AverageLapTimes;
    EXPECT_EQ(line(), u"1:100"_qs);
}

TEST_F(Builders, TimeRangeAndMidnight)
{
    SessionRecord.TimeUnitFactor = 10;
    SessionRecord.StartTimeOfDay *= 10;
    TCompetitorInfo &seven = car(u"7"_qs, u"36000 3600"_qs);
    seven.LapList[2].TOD -= 864'000'000; // the format that starts again at midnight
    SessionRecord.ElapsedSeconds = 39600;
    const auto hours = [this](double from, double to) {
        options.TimeRangeStart = from * 3600;
        options.TimeRangeEnd = to * 3600;
        const AxisRange range = build().bottomRange();
        return plainNumber(range.min * 24) + u' ' + plainNumber(range.max * 24);
    };
    options.xAxis = XAxis::ElapsedTime;
    EXPECT_EQ(hours(14, 15), u"0.5 1.5"_qs);
    options.xAxis = XAxis::TimeOfDay;
    EXPECT_EQ(hours(0, 0), u"23.5 24.5"_qs);
    EXPECT_EQ(hours(23, 1), u"23 25"_qs);
    EXPECT_EQ(hours(0.25, 0), u"24.25 24.5"_qs);
    EXPECT_EQ(hours(13, 15), u"13 15"_qs);
}

TEST_F(Builders, ASectionIsFoundByAliasOrName)
{
    addSection(u"S1"_qs, u"Esses"_qs, 0.5);
    TCompetitorInfo &seven = car(u"7"_qs, u"90 90 90Y 90"_qs);
    for (const auto &[lap, time] : {std::pair(1, 31200), {2, 30000}, {3, 36000}})
        timeSections(seven.LapList[lap], {time});
    addLines({{u"SF", 0}, {u"T1", 0.5}});
    TrackRecord.Sections[0].StartLine = u"SF"_qs;
    cross(seven.LapList[2], {100, 130});
    seven.LapList[2].Crossings[0].GapOnTrack = 456;
    seven.LapList[2].SectionTimes[0].GapOnTrack = 789; // at its end
    options.kind = Section;
    EXPECT_EQ(build().title, u"Section Analysis - please select section"_qs);
    for (const QString &name : {u"Esses"_qs, u"S1"_qs}) {
        options.section = name;
        EXPECT_EQ(line(), u"1:31.2 2:30 3:36"_qs);
    }
    addSection(u"LAP"_qs, {}, 2);
    options.section = u"LAP"_qs;
    EXPECT_EQ(line(), u"1:90 2:90 3:90 4:90"_qs) << "told as laps only";
    options.section = u"S1"_qs;
    options.kind = Tow;
    options.asSpeed = true;
    EXPECT_EQ(line(), u"0.456:60"_qs) << "green laps whose gap is known";
    EXPECT_EQ(axisText(chart.bottom, 12.345), u"12.30"_qs);
    options.section = u"gone"_qs;
    seven.LapList[1].MinimumGap = seven.LapList[4].MinimumGap = 2500;
    seven.LapList[1].Struck = quint8(Strike::AsTowed);
    EXPECT_EQ(line(), u"2.5:80"_qs) << "a lap was towed by more than its gap tells";
}

TEST_F(Builders, LapAnalyses)
{
    addLines({{u"SF", 0}, {u"T2", 1.5}, {u"T1", 1}});
    addSection(u"S1"_qs, u"S1"_qs, 1, 1609.344);
    addSection(u"S2"_qs, u"Back"_qs, 1, 0);
    addSection(u"PIT"_qs, u"PIT"_qs, 0.2, 100);
    TCompetitorInfo &base = car(u"7"_qs, u"100 80"_qs), &other = car(u"12"_qs, u"101 90"_qs);
    cross(base.LapList[2], {100, 160, 140});
    cross(other.LapList[2], {101, 166, 146});
    timeSections(base.LapList[2], {40000, 40000, 9000});
    timeSections(other.LapList[2], {45000, 48000, 9000});
    other.BestLap = other.LapList[2];

    options.kind = LapDiff;
    EXPECT_EQ(build().subtitle, u"Compare Lap not selected. Right-click > Select Lap"_qs);
    options.compareLap.which = LapChoice::Best;
    EXPECT_EQ(line(1), u"0:0 1:45 1.5:65 2:90"_qs);
    EXPECT_EQ(line(0), QString());
    options.baseLap.which = LapChoice::Specific;
    EXPECT_EQ(build().title, u"Lap Analysis - Base Lap invalid."_qs);
    options.BaseLapCar = u"7"_qs;
    options.BaseLapNumber = 2;
    EXPECT_EQ(line(1), u"0:0 1:5 1.5:5 2:10"_qs);
    EXPECT_EQ(chart.subtitle, u"#7 Lap 2 vs.  Best Lap"_qs);
    options.asSpeed = true;
    EXPECT_EQ(line(1), u"1:10 1.5:6.923 2:10"_qs);
    EXPECT_EQ(chart.left.title, u"Delta Average Speed to timeline (mph)"_qs);

    options.kind = LapSections;
    options.asSpeed = false;
    EXPECT_EQ(line(1), u"1:5 2:8"_qs);
    EXPECT_EQ(axisText(chart.bottom, 2), u"Back"_qs);

    ReplayState = {.Active = true, .Session = SessionRecord, .Competitors = CompetitorList.clone()};
    ReplayState.Session.ElapsedSeconds = 150;
    ReplayState.Competitors[1].Laps = 1;
    ReplayState.Competitors[1].CurrentLap = 2;
    options = {.kind = LapDiff, .compareLap = {LapChoice::Current}};
    EXPECT_EQ(line(1), u"0:0 1:45"_qs) << "in the past, no further than the car had come";
}

TEST_F(Builders, TheFirstCarIsOfOurClassWhereOnlyThatOneCounts)
{
    addSection(u"S1"_qs, {}, 1, 1609.344);
    for (const QString &name : {u"GT"_qs, u"GTD"_qs})
        ClassList.append().Name = name;
    for (const int seconds : {40, 45, 47})
        timeSections(
            car(QString::number(seconds), u"100"_qs, seconds < 45 ? u"GT"_qs : u"GTD"_qs).BestLap,
            {seconds * 1000});
    TeamCarIndex = 2;
    options = {.kind = LapSections, .baseLap = {LapChoice::Best}, .compareLap = {LapChoice::Best}};
    CompareWithClassLeader = false;
    EXPECT_EQ(line(2), u"1:7"_qs);
    CompareWithClassLeader = true;
    EXPECT_EQ(line(2), u"1:2"_qs);
    CompareWithClassLeader = false;
}

TEST_F(Builders, ALapWithoutSectionsSaysWhy)
{
    addSection(u"LAP"_qs, {}, 1);
    car(u"7"_qs, u"100 80"_qs);
    options = {.kind = LapSections, .compareLap = {LapChoice::Best}};
    EXPECT_EQ(build().subtitle, u"This feed tells no line crossings"_qs);
    addLines({{u"T1", 0}, {u"P1", 0}});
    TrackRecord.TimeLines[0].LastCrossingDateTime = 1;
    EXPECT_EQ(build().subtitle, u"This track has no sections"_qs);
}

TEST_F(Builders, GapsToEachReference)
{
    ClassList.append().Name = u"GT"_qs;
    ClassList.append().Name = u"GTD"_qs;
    ClassList[1].LeaderIndex = 2;
    car(u"7"_qs, u"102 98 100"_qs, u"GT"_qs);
    car(u"12"_qs, u"100 103 100"_qs, u"GT"_qs);
    car(u"55"_qs, u"110 110"_qs, u"GTD"_qs);
    options = {.kind = Gap, .reference = GapReference::LapLeader};
    EXPECT_EQ(line(0), u"1:2 2:0 3:0"_qs);
    options.reference = GapReference::CurrentLeader;
    EXPECT_EQ(line(1), u"1:-2 2:3 3:3"_qs);
    options.reference = GapReference::SpecificCar;
    EXPECT_EQ(build().title, u"Gap Analysis vs. Current Leader"_qs);
    options.CompareCar = u"55"_qs;
    options.leaderOnTop = true;
    EXPECT_EQ(line(0), u"1:8 2:20"_qs);

    options = {.kind = Gap};
    EXPECT_EQ(line(2), u"1:10 2:20"_qs);
    EXPECT_EQ(chart.subtitle, u"(Car 7:100.000 s, Green Lap Average=99.000 s)"_qs)
        << "without the start";
    CompetitorList[0].LapList[2].Struck = quint8(Strike::ByUser);
    EXPECT_EQ(build().subtitle, u"(Car 7:100.000 s, Green Lap Average=100.000 s)"_qs);

    options.reference = GapReference::LapLeader;
    CompareWithClassLeader = true;
    TeamCarIndex = 2;
    EXPECT_EQ(line(0), u"1:-8 2:-20"_qs) << "nobody of our class has completed lap 3";

    SessionRecord.RunType = u"P"_qs;
    EXPECT_TRUE(build().series.empty());
}

TEST_F(Builders, ARedFlagIsNoPartOfGapsAndAverages)
{
    car(u"7"_qs, u"100 100 1400 100"_qs);
    car(u"12"_qs, u"103 1403 100 100"_qs);
    FlagPeriods = {{.TrackStatus = u"R"_qs, .StartTime = 202'000},
                   {.TrackStatus = u"G"_qs, .StartTime = 1'502'000}};
    options = {.kind = Gap, .reference = GapReference::LapLeader};
    EXPECT_EQ(line(1), u"1:3 2:6 3:6 4:6"_qs);
    options.reference = GapReference::AverageLap;
    EXPECT_EQ(line(1), u"1:3 2:6 3:6 4:6"_qs);
    options.kind = GapToLeader;
    EXPECT_EQ(line(1), u"1:3 2:6 3:6 4:6"_qs);
    options.kind = AverageLapTimes;
    EXPECT_EQ(line(0), u"2:100 4:100"_qs);
    options.kind = LapTimes;
    EXPECT_EQ(build().verticalRange(false, chart.bottomRange()), (AxisRange{100, 103}));
}

TEST_F(Builders, TheAverageCarLosesWhatTheLeadersLoseUnderCaution)
{
    car(u"7"_qs, u"125Y 126Y 201Y 100 100"_qs);
    car(u"12"_qs, u"260"_qs); // ends when the leader has two laps
    options = {.kind = Gap};
    options.UserAverageLap = 100s;
    EXPECT_EQ(line(), u"1:25 2:51 3:152 4:152 5:152"_qs);
    options.cautionOffset = true;
    EXPECT_EQ(line(), u"1:25 2:25 3:25 4:25 5:25"_qs);
    EXPECT_EQ(line(1), u"1:134"_qs);
}

TEST_F(Builders, GapsHaveAReferenceAlsoInARaceThatBeginsBehindTheSafetyCar)
{
    car(u"7"_qs, u"130Y 130Y"_qs);
    car(u"12"_qs, u"131Y 131Y"_qs);
    options = {.kind = Gap};
    EXPECT_EQ(line(1), u"1:1 2:2"_qs);
    EXPECT_EQ(chart.subtitle, u"(Car 7:130.000 s)"_qs);
}

TEST_F(Builders, TheLineOfACarBreaksWhereItIsLapped)
{
    car(u"7"_qs, u"100 100 100 100"_qs);
    car(u"12"_qs, u"140 140 140"_qs);
    options.kind = GapToLeader;
    EXPECT_EQ(line(1), u"1:40 2:80 4:20"_qs);
    const std::vector<ChartPoint> &points = chart.series[1].points;
    EXPECT_TRUE(points[2].startsAnew && !points[1].startsAnew);
}

TEST_F(Builders, NoLineLeadsOverLapsThatNobodyHasSeen)
{
    TrackRecord.TimeLines.resize(4);
    TCompetitorInfo &seven = car(u"7"_qs, u"100 100 100 100 100 100"_qs);
    for (TLapTimes &lap : seven.LapList) {
        lap.GapOnTrack = 8000;
        lap.Crossings.append().GapOnTrack = 8000;
    }
    seven.LapList[2] = {};
    seven.LapList[3].LapTime = 0; // standings have told when it ended
    seven.LapList[3].Crossings = {};
    seven.LapList[4].GapOnTrack = 1000;
    std::vector<GraphOptions> cases;
    for (const ChartKind kind : {LapTimes, AverageLapTimes, Gap, GapOnTrack, GapToLeader})
        cases.push_back({.kind = kind});
    for (const ChartKind kind : {LapTimes, AverageLapTimes, Section}) // without the first lap there
        cases.push_back({.kind = kind, .section = u"LAP"_qs, .excludeTow = true});
    cases.push_back({.kind = GapOnTrack, .atEachLine = true});
    cases.emplace_back(GraphOptions{.kind = Gap}).VirtualCars = {u"7G1"_qs};
    addSection(u"LAP"_qs, {}, 2);
    for (const GraphOptions &each : cases) {
        options = each;
        const std::vector<ChartPoint> &points = build().series.back().points;
        const size_t behind = each.kind == AverageLapTimes ? 0 : 1; // the start is no pace
        EXPECT_TRUE(points.at(behind).startsAnew && !points.at(behind + 1).startsAnew)
            << int(each.kind);
    }

    seven.LapList[1] = {};
    options = {.xAxis = XAxis::LapsSincePit};
    EXPECT_EQ(line(), QString()) << "nobody knows where it has stopped";
    SessionRecord.SessionCode = u"R1"_qs; // of a feed that tells the last stop
    for (const int lap : {1, 5})
        seven.PitStopList.append().Lap = lap;
    seven.LapList[5].LapStatus = u"P"_qs;
    seven.LastPitLap = 5;
    EXPECT_EQ(line(), u"3:100 4:100 1:100"_qs);
}

TEST_F(Builders, ExtrapolationAndTheWindowOfLaps)
{
    car(u"7"_qs, u"100 100 100 100"_qs);
    car(u"12"_qs, u"101 101 101 101"_qs).RollingAverageTime = 98'000;
    car(u"3"_qs, u"102 102 102 102"_qs).Status = u"In Pit"_qs;
    TeamCarIndex = 1;
    options = {.kind = Gap, .reference = GapReference::CurrentLeader, .maxLaps = true};
    options.MaxLapsToGraph = 1;
    options.ExtrapolateLaps = 2;
    EXPECT_EQ(line(1), u"3:3 4:4 5:2 6:0"_qs);
    EXPECT_EQ(line(2), u"3:6 4:8"_qs);
    EXPECT_EQ(chart.bottomRange(), (AxisRange{3, 6}));
    EXPECT_EQ(chart.marker, 4);
}

TEST_F(Builders, VirtualCars)
{
    car(u"7"_qs, u"100 100 100 100"_qs);
    car(u"12"_qs, u"350"_qs);
    car(u"9"_qs, u"101 100 100"_qs).Selected = false;
    CompetitorList[0].CarColor = Blue;
    CompetitorList[1].LapList[1].ClassLeaderLap = 1;
    options = {.kind = Gap, .reference = GapReference::LapLeader};
    options.VirtualCars = {u"7L"_qs, u"88G1"_qs, u"9G2.5"_qs, u"L"_qs};
    EXPECT_EQ(titles(build()), u"7|12|7-1 Lap|7-2 Lap|9-2.5s|1-Lap|2-Lap"_qs);
    EXPECT_EQ(line(3), u"1:200 2:200"_qs);
    EXPECT_EQ(line(4), u"1:3.5 2:3.5 3:3.5"_qs);
    EXPECT_EQ(line(5), u"1:100 2:100 3:100"_qs);
    EXPECT_EQ(std::pair(chart.series[2].color, chart.series[4].color), std::pair(Blue, Black));
    CompetitorList[1].LapList[1].ClassLeaderLap = 3;
    EXPECT_TRUE(titles(build()).endsWith(u"3-Lap"));
}

TEST_F(Builders, GapsOnTheRoad)
{
    addLines({{u"SF", 0}, {u"T1", 0}, {u"T2", 0}, {u"T3", 0}, {u"T4", 0}});
    TLapTimes &lap = car(u"7"_qs, u"100"_qs).LapList[1];
    lap.LeaderLap = 12;
    for (const int gap : {1000, 2000, 0, 4000, 5000})
        lap.Crossings.append().GapOnTrack = gap;
    options.kind = GapOnTrack;
    EXPECT_EQ(line(), QString()) << "none was measured";
    lap.GapOnTrack = 3000;
    EXPECT_EQ(line(), u"12:3"_qs);
    options.atEachLine = true;
    EXPECT_EQ(line(), u"12:1 12.25:2 12.75:4 13:5"_qs);
    EXPECT_EQ(axisText(chart.bottom, 12.75), u"12-T3"_qs);
    lap.GapOnTrack = lap.Crossings[4].GapOnTrack = 1'800'000; // to the last car in the pit lane
    EXPECT_EQ(line(), u"12:1 12.25:2 12.75:4"_qs);
    options.atEachLine = false;
    EXPECT_EQ(line(), QString());
    SessionRecord.RunType = u"Q"_qs;
    EXPECT_EQ(build().title, u"Gap On Track Analysis - Not available for non-Race sessions"_qs);
}

TEST_F(Builders, TheGapsAtEachLineComeInSharesAndFollowCorrections)
{
    constexpr int Lines = 100, Laps = 1000;
    TrackRecord.TimeLines.resize(Lines);
    for (const QString &number : {u"7"_qs, u"12"_qs}) {
        for (TLapTimes &lap : car(number, u"90 "_qs.repeated(Laps)).LapList) {
            lap.Crossings.resize(Lines);
            lap.Crossings[0].GapOnTrack = number.toInt() * 1000;
        }
    }
    options = {.kind = GapOnTrack, .atEachLine = true, .pitStops = true};
    EXPECT_LT(build().series[1].points.size(), size_t(Laps));
    EXPECT_FALSE(lineGaps.isComplete());
    EXPECT_EQ(build().series[1].points.size(), size_t(Laps));
    EXPECT_TRUE(lineGaps.isComplete());

    CompetitorList[0].Selected = false;
    CompetitorList[1].LapList[500].LapStatus = u"P"_qs;
    CompetitorList[1].Laps = 600;
    const std::vector<ChartPoint> &points = build().series.at(0).points;
    ASSERT_EQ(points.size(), 600u);
    EXPECT_EQ(std::tuple(points[0].y, points[499].x, points[499].color), std::tuple(12, 500, Red));
}

TEST_F(Builders, CautionBands)
{
    car(u"7"_qs, u"60 60 60Y 60Y 60Y 60 60 60 60Y"_qs);
    car(u"12"_qs, u"61 61Y 61 61"_qs);
    options.lapStatus = true;
    EXPECT_EQ(build().bands, (std::vector<AxisRange>{{2, 6}, {8, 10}}));
    TeamCarIndex = 1;
    EXPECT_EQ(build().bands, (std::vector<AxisRange>{{1, 3}, {4, 6}, {8, 10}}));
    options.kind = GapToLeader;
    EXPECT_EQ(build().bands, (std::vector<AxisRange>{{2, 6}, {8, 10}})) << "the leaders' laps";
    options.kind = LapTimes;
    options.xAxis = XAxis::ElapsedTime;
    EXPECT_DOUBLE_EQ(build().bands.at(0).max * 1440, 6);
    options.sorted = true;
    EXPECT_TRUE(build().bands.empty());
    options.sorted = false;
    SessionRecord.RunType = u"P"_qs;
    EXPECT_TRUE(build().bands.empty());
}

TEST_F(Builders, PassesAndPushToPass)
{
    addSection(u"PIT"_qs, {}, 0);
    addSection(u"S1"_qs, u"Esses"_qs, 1);
    TLapTimesArray &laps = car(u"7"_qs, u"90 90 90"_qs).LapList;
    for (const auto &[lap, remaining] : {std::pair(1, 80), {2, 100}, {3, 0}}) {
        laps[lap].OTRemain = remaining;
        laps[lap].Passes = lap - 1;
        laps[lap].SectionTimes.resize(3);
        laps[lap].SectionTimes[1].OTUsed = laps[lap].SectionTimes[1].Passes = lap;
    }
    const std::pair<ChartKind, QString> cases[] = {{P2PRemaining, u"1:80 2:100"_qs},
                                                   {P2PUsed, u"2:-20 3:100"_qs},
                                                   {P2PUsedPerSection, u"1:6"_qs},
                                                   {PassesPerLap, u"1:0 2:1 3:2"_qs},
                                                   {PassesPerSection, u"1:0 2:6"_qs}};
    for (const auto &[kind, expected] : cases) {
        options.kind = kind;
        EXPECT_EQ(line(), expected);
    }
}

TEST_F(Builders, WeatherLiesOnTheAxisOfTheLapsAlsoOverMidnight)
{
    DatabaseFolder = DataFolder;
    ASSERT_TRUE(OpenSessionDatabase(u"test.abs"_qs, true));
    SessionRecord.StartDate = 45000;
    SessionRecord.CurrentDateTime = 45001.25;
    for (const double moment : {44990.5, 45000.75, 45001.125, 45003.0})
        WeatherTable.insert({{"TOD", moment}, {"AmbientTemp", 70.0}, {"Humidity", 0.45}});
    car(u"7"_qs, u"48600"_qs);
    options.xAxis = XAxis::TimeOfDay;
    options.weather = {WeatherChannel::AmbientTemp, WeatherChannel::TrackTemp,
                       WeatherChannel::Humidity};
    EXPECT_EQ(line(0), u"1.125:48600"_qs);
    EXPECT_EQ(line(3), u"0.75:45 1.125:45"_qs);
    EXPECT_EQ(chart.left.title, u"Lap Time (s) (Ambient Temperature) (Track Temperature)"_qs);
    EXPECT_EQ(chart.right.title, u"Weather (Humidity %)"_qs);
    CloseSessionDatabase();
}
