#include "CarPositions.h"
#include "CarSpacing.h"
#include "Cars.h"
#include "Derived.h"
#include "LinePassages.h"
#include "MapTest.h"
#include "NamedColors.h"
#include "Silence.h"

#include <QLabel>

#include <cmath>
#include <map>

namespace {

class CarsOnMap : public MapTest
{
protected:
    void SetUp() override
    {
        MapTest::SetUp();
        makeTrack();
        DefaultLap = CautionLap = {};
        SessionRecord.RunType = u"R"_qs;
        makeCircles(TrackRecord.TrackLength);
        m_geometry.isCircle = true;
        m_geometry.FitMapToWindow({800, 800});
    }
    /// In the order of the road and of the race.
    static TCompetitorInfo &carAt(const QString &number, double metres)
    {
        TCompetitorInfo &car = addCar(number);
        place(car, metres);
        car.Position = car.Location.LastCrossingTime = CompetitorList.size();
        LiveOrder.growTo(1);
        LiveOrder.append({CompetitorList.size() - 1});
        MarkResultsChanged();
        return car;
    }
    CarLayer layer() { return DrawCars(m_scene, CellFont(m_look.CarFont.font)); }
};

TEST_F(CarsOnMap, SpeedIsTheBestKnownWithinItsLimits)
{
    constexpr double Caution = 22.352; // metres in a second
    struct Case
    {
        const char16_t *flag, *status;
        int own, usual, underYellow;
        double metres;
    };
    TCompetitorInfo &car = carAt(u"7"_qs, 0);
    for (const Case &each : {Case{u"G", u"Active", 30000, 20000, 40000, 1000 / 30.0},
                             {u"G", u"Active", 0, 20000, 40000, 50},
                             {u"G", u"Active", 0, 0, 40000, 25},
                             {u"G", u"Active", 90000, 0, 0, Caution},
                             {u"G", u"Active", 1000, 0, 0, 134.112},
                             {u"Y", u"Active", 30000, 20000, 40000, 25},
                             {u"Y", u"Active", 30000, 20000, 0, Caution},
                             {u"G", u"In Pit", 30000, 20000, 40000, Caution}}) {
        setMilliseconds(0);
        place(car, 1000);
        SessionRecord.TrackStatus = QString::fromUtf16(each.flag);
        car.Status = QString::fromUtf16(each.status);
        car.GreenReferenceLap = lapOf({0, each.own});
        DefaultLap = lapOf({0, each.usual});
        CautionLap = lapOf({0, each.underYellow});
        setMilliseconds(500);
        AdvanceCars(2);
        AdvanceCars(2); // another map
        EXPECT_NEAR(car.Location.LineDistance, 1000 + each.metres, 0.01) << each.own;
    }
    setMilliseconds(600000);
    AdvanceCars(1);
    EXPECT_NEAR(car.Location.LineDistance, 2000, 0.01); // it waits for the feed
}

/// On the way out of the pits, or all the time if the feed describes no sections.
TEST_F(CarsOnMap, OutsideTheLapsSectionsACarDrivesAsInItsLapsUnlessItWasMeasured)
{
    TrackRecord.Sections[1].SectionType.clear();
    TCompetitorInfo &car = carAt(u"7"_qs, 1000);
    DefaultLap = CautionLap = lapOf({0, 44'739}); // caution speed, until somebody has been measured
    DefaultLap.LapTime = 75'000;
    car.Laps = 5;
    car.LapList.resize(6);
    for (TLapTimes &lap : car.LapList)
        lap.LapTime = 75'000; // in the rain
    int clock = 0;
    for (const auto &[best, last, measured, speed] : {std::tuple(0, 0, 0, 40),
                                                      {60'000, 60'000, 0, 50},
                                                      {60'000, 75'000, 0, 40},
                                                      {60'000, 60'000, 40'000, 25}}) {
        car.BestLapTime = best;
        car.LastLapTime = last;
        car.GreenReferenceLap = lapOf({0, measured});
        setMilliseconds(clock);
        AdvanceCars(1);
        const double before = car.Location.LineDistance;
        setMilliseconds(clock += 1000);
        AdvanceCars(1);
        EXPECT_NEAR(car.Location.LineDistance, before + speed, 0.01);
    }
}

TEST_F(CarsOnMap, WhereNoSectionIsMeasuredTheCarsOwnPaceCounts)
{
    const auto metresInASecond = [](const TCompetitorInfo &car) {
        setMilliseconds(0);
        AdvanceCars(1);
        const double before = car.Location.LineDistance;
        setMilliseconds(1000);
        AdvanceCars(1);
        return car.Location.LineDistance - before;
    };
    TCompetitorInfo &car = carAt(u"7"_qs, 1000);
    DefaultLap = CautionLap = lapOf({44'739, 44'739, 44'739}); // nothing but caution speed
    car.Location.LastLineDistance = 1000;
    car.TimeToLine = 20'000;
    EXPECT_NEAR(metresInASecond(car), 50, 0.01) << "in lap 1";

    SessionRecord.TrackStatus = u"Y"_qs;
    SessionRecord.ElapsedSeconds = 210;
    for (const int lap : {1, 2, 3}) {
        pass(car, lap, 0, 100'000 * lap - 90'000);
        car.LapList[lap].Crossings[0].TrackStatus = u"Y"_qs;
    }
    car.Location.CurrentSectionIndex = -1; // the feed describes none
    EXPECT_NEAR(metresInASecond(car), 30, 0.01) << "behind the safety car";
}

TEST_F(CarsOnMap, ASectionOverTheControlLineIsDrivenThrough)
{
    TrackRecord.Sections[2].EndDistance = TrackRecord.TimeLines[1].Distance = 200;
    TrackRecord.TimeLines[1].LastCrossingElapsed = 1;
    TCompetitorInfo &car = carAt(u"7"_qs, 2900);
    car.CurrentLap = 2; // the feed doesn't tell the control line
    car.GreenReferenceLap = lapOf({0, 0, 10000});
    for (const auto &[time, metres] :
         {std::pair(500, 2950), {2000, 100}, {2500, 150}, {9000, 200}}) {
        setMilliseconds(time);
        AdvanceCars(1);
        EXPECT_NEAR(car.Location.LineDistance, metres, 0.01);
    }
}

TEST_F(CarsOnMap, NobodyWaitsAtALineThatHasFailedNorIsSlowForIt)
{
    DefaultLap = lapOf({20'000, 40'000, 20'000});
    SessionRecord.StartTimeOfDay = 1;
    for (const auto &[lastSeen, isSlow, after30, after90] :
         {std::tuple(990'000, true, 1000, 1000), {600'000, false, 1250, 2000}}) {
        setMilliseconds(0);
        TCompetitorInfo &car = carAt(u"7"_qs, 0);
        car.CurrentLap = 9;
        car.Location.LastCrossingTime = 1'000'000;
        TrackRecord.TimeLines[1].LastCrossingElapsed = lastSeen;
        TrackRecord.TimeLines[2].LastCrossingElapsed = 999'000;
        SessionRecord.ElapsedSeconds = 1050;
        EXPECT_EQ(isSlowInSection(car, 1.5), isSlow);
        for (const auto &[time, metres] :
             {std::pair(20'000, 1000), {30'000, after30}, {90'000, after90}}) {
            setMilliseconds(time);
            AdvanceCars(1);
            EXPECT_NEAR(car.Location.LineDistance, metres, 0.01);
        }
    }
}

TEST_F(CarsOnMap, UnstickCarsLetsThemDriveOnAndLeavesTheSessionAlone)
{
    DefaultLap = lapOf({20'000, 20'000, 20'000});
    SessionRecord.ElapsedSeconds = 100;
    passedLines.growTo(TrackRecord.TimeLines.size());
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.LastCrossingElapsed = 1;
    TCompetitorInfo &car = carAt(u"7"_qs, 0);
    car.CurrentLap = 2;
    TfrmCarTracker map(TfrmCarTracker::Kind::Primary);
    for (const auto &[second, metres] : {std::pair(60, 1000), {70, 1500}}) {
        setMilliseconds(second * 1000);
        AdvanceCars(1);
        EXPECT_NEAR(car.Location.LineDistance, metres, 0.01);
        map.menu.mnuUnstickCars.click();
    }
    EXPECT_EQ(TrackRecord.TimeLines[1].LastCrossingElapsed, 1)
        << "the next gap there counts from it";
    EXPECT_GT(car.Location.LastCrossingTime, 0);
}

TEST_F(CarsOnMap, NobodyWaitsWhereItPassedWhileTheFeedWasSilent)
{
    DefaultLap = lapOf({20'000, 20'000, 20'000});
    SessionRecord.StartTimeOfDay = 1;
    TCompetitorInfo &car = carAt(u"7"_qs, 0);
    for (int lap = 1; lap <= 2; ++lap)
        for (int line = 0; line < 3; ++line)
            pass(car, lap, line, 60'000 * lap + 20'000 * line);
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.LastCrossingElapsed = 160'000;
    car.CurrentLap = 3;
    pass(car, 3, 0, 180'000);
    car.Location.LastCrossingTime = 180'000;
    SessionRecord.ElapsedSeconds = 195;
    setElapsedSeconds(205);
    for (const auto &[second, metres, isSlow] : {std::tuple(210, 1500, false), {232, 2000, true}}) {
        SessionRecord.ElapsedSeconds = second;
        AdvanceCars(1);
        EXPECT_NEAR(car.Location.LineDistance, metres, 0.01);
        EXPECT_EQ(isSlowInSection(car, 1.5), isSlow);
    }
}

TEST_F(CarsOnMap, NobodyIsSlowUnderRedNorForTheTimeSpentThere)
{
    DefaultLap = lapOf({20'000});
    SessionRecord.StartTimeOfDay = 1;
    FlagPeriods = {{.TrackStatus = u"R"_qs}, {.TrackStatus = u"G"_qs, .StartTime = 80'000}};
    TCompetitorInfo &car = carAt(u"7"_qs, 0);
    car.Location.LastCrossingTime = 10'000;
    for (const auto &[flag, second, isSlow] :
         {std::tuple(u"R"_qs, 70, false), {u"G"_qs, 110, false}, {u"G"_qs, 112, true}}) {
        SessionRecord.TrackStatus = flag;
        SessionRecord.ElapsedSeconds = second;
        EXPECT_EQ(isSlowInSection(car, 1.5), isSlow) << second;
    }
}

TEST_F(CarsOnMap, WhoJoinsSeesTheCarsWhereTheirPaceHasBroughtThemSinceTheirLap)
{
    feed({R"($B,1,"Race")", R"($A,"7","7",1,"Ann","Lee","",1)", R"($G,1,"7",10,"00:15:00.000")"});
    SessionRecord.ElapsedSeconds = 925; // of the stored run, until the clock is told
    AdvanceCars(1);
    feed({R"($F,9999,"00:30:00","10:15:45","00:15:45","Green ")"});
    AdvanceCars(1);
    EXPECT_NEAR(CompetitorList[0].Location.LineDistance, 1500, 1) << "half a lap";
}

TEST_F(CarsOnMap, InThePastACarIsBetweenTheLinesWhereItWasSeenBeforeAndAfter)
{
    TCompetitorInfo &car = carAt(u"7"_qs, 1000);
    pass(car, 1, 2, 70'000);
    pass(car, 1, 1, 50'000);
    car.Location.LastCrossingTime = 50'000;
    car.Location.LastLineDistance = 1000;
    TCompetitorInfo &plain = carAt(u"8"_qs, 0); // the server tells its laps only
    plain.LapList = {{}, {.ElapsedTime = 90'000}};
    plain.CurrentLap = 1;
    plain.Location.LastCrossingTime = 30'000;
    TCompetitorInfo &parked = carAt(u"9"_qs, 2500);
    parked.Location.LastLineDistance = 2000;
    ReplayState.Competitors = CompetitorList;
    ReplayState.Session = SessionRecord;
    ReplayState.Session.ElapsedSeconds = 60;
    ReplayState.Active = true;
    AdvanceCars(1);
    EXPECT_NEAR(car.Location.LineDistance, 1500, 0.01);
    EXPECT_NEAR(plain.Location.LineDistance, 1500, 0.01);
    EXPECT_NEAR(parked.Location.LineDistance, 2000, 0.01);
}

TEST_F(CarsOnMap, CarsAreHeldBehindTheOneAhead)
{
    carAt(u"1"_qs, 3);
    carAt(u"E1"_qs, 2500);
    carAt(u"2"_qs, 2999);
    const auto shown = [&](bool freeFlow) {
        std::vector<double> distances;
        holdApart(LiveOrder, {.onTrack = 8, .freeFlow = freeFlow}, distances);
        return distances[2];
    };
    EXPECT_NEAR(shown(false), 2995, 0.01);
    EXPECT_EQ(shown(true), 2999);
    SessionRecord.TrackStatus = u"Y"_qs;
    EXPECT_NEAR(shown(true), 2995, 0.01);
}

TEST_F(CarsOnMap, InThePitLaneTheyQueueOverTheControlLine)
{
    PitInLine = u"PI"_qs;
    TrackRecord.TimeLines[FindOrAddTimeLine(PitInLine, true)].Distance = 2900;
    for (const int metres : {2901, 5, 5, 5}) // the first one has just come in
        carAt(QString::number(CompetitorList.size()), metres).Status = u"In Pit"_qs;
    ReplayState.Competitors = CompetitorList;
    for (const bool inPast : {false, true}) {
        ReplayState.Active = inPast;
        for (const auto &[gap, places] : {std::pair(10, std::array{2901, 5, 2995, 2985}),
                                          {50, {2900, 50, 0, 2950}}}) { // they need the whole lane
            std::vector<double> distances;
            holdApart(LiveOrder, {.inPit = double(gap)}, distances);
            for (size_t car = 0; car < places.size(); ++car)
                EXPECT_NEAR(distances[car], places[car], 0.01) << gap;
        }
    }
}

TEST_F(CarsOnMap, TheShadowLiesAsFarBackAsTheStopTakes)
{
    TCompetitorInfo &car = carAt(u"7"_qs, 1400);
    car.GreenReferenceLap = lapOf({10000, 20000, 40000});
    car.LastLapTime = 70000;
    car.FuelCapacity = 18;
    car.GreenFuelEconomy = 5;
    car.LapList.append().FuelUsed = 10;
    SessionRecord.SessionCode = u"RC01"_qs; // such a feed tells all stops
    struct Case
    {
        int time, range;
        double flow, from, to;
    };
    for (const Case &each : {Case{15000, 0, 0, 300, 300},
                             {85000, 0, 0, 300, 300},
                             {15000, 7000, 0, 2900, 300},
                             {15000, -2000, 0, 300, 500},
                             {15000, 0, 0.5, 2575, 2575},
                             {-16000, 0, 0, 2100, 2100}}) {
        FuelFlowRate = each.flow;
        const std::optional<RejoinRange> way = rejoinRange(car, each.time, each.range);
        ASSERT_TRUE(way);
        EXPECT_NEAR(way->from, each.from, 0.01);
        EXPECT_NEAR(way->to, each.to, 0.01);
    }
    FuelFlowRate = 0;
    SessionRecord.ElapsedSeconds = 180; // another car comes by 5 s before ours is back
    TCompetitorInfo &other = carAt(u"9"_qs, 1000);
    other.GreenReferenceLap = car.GreenReferenceLap;
    for (const int lap : {1, 2}) {
        pass(car, lap, 0, 30'000 + 70'000 * lap);
        pass(other, lap, 0, 40'000 + 70'000 * lap);
    }
    car.Location.LastCrossingTime = 170'000;
    place(other, 1000);
    place(car, 1400);
    EXPECT_NEAR(rejoinRange(car, 15'000, 0).value().from, 500, 0.01);
    other.Status = u"In Pit"_qs;

    SessionRecord.TrackStatus = u"Y"_qs; // the stop is longer than the last lap, not than this one
    CautionLap = lapOf({20000, 40000, 80000});
    EXPECT_NEAR(rejoinRange(car, 100000, 0).value().from, 2200, 0.01);
    SessionRecord.TrackStatus = u"R"_qs;
    EXPECT_FALSE(rejoinRange(car, 15000, 0));
}

TEST_F(CarsOnMap, MarkersTellWhatACarIs)
{
    struct Case
    {
        std::function<void(TCompetitorInfo &)> make;
        CarMarker::Shape shape;
        Color fill;
    };
    const Case cases[] = {
        {[](auto &) {}, CarMarker::Round, DefaultCarColor},
        {[](auto &car) { car.CarColor = Aqua; }, CarMarker::Round, Aqua},
        {[](auto &car) { car.Position = car.LiveProjectedPosition = 1; }, CarMarker::Diamond, Lime},
        {[](auto &car) { car.LapsBehindLeader = 1; }, CarMarker::Square, m_look.SlowColor},
        {[](auto &car) { car.Status = u"In Pit"_qs; }, CarMarker::Round, ColorInPits},
        {[](auto &car) {
             car.Status = u"In Pit"_qs;
             car.PitEntryStatus = u"YC"_qs;
         },
         CarMarker::Round, Yellow},
        {[](auto &car) { car.Number = u"S1"_qs; }, CarMarker::Round, Red},
        {[](auto &car) { car.Number = u"24"_qs; }, CarMarker::Round, m_look.TeamCarColor},
        {[](auto &car) { car.Location.LastCrossingTime = 68999; }, CarMarker::Round,
         m_look.SlowColor},
    };
    TeamCarList = carAt(u"24"_qs, 0).Number;
    TeamCarIndex = 0;
    DefaultLap = lapOf({20000});
    SessionRecord.StartTimeOfDay = 1;
    SessionRecord.ElapsedSeconds = 100;
    TCompetitorInfo usual = carAt(u"7"_qs, 0);
    usual.Location.LastCrossingTime = 69000; // just not slow
    for (const Case &each : cases) {
        TCompetitorInfo car = usual;
        each.make(car);
        const CarMarker marker = markerOf(car, m_scene, markerSize(16));
        EXPECT_EQ(std::pair(marker.shape, marker.fill), std::pair(each.shape, each.fill))
            << &each - cases;
        EXPECT_EQ(marker.size, car.Number == u"24" ? 14 : 12);
    }
}

TEST_F(CarsOnMap, ALappedCarKeepsTheColorOfItsClass)
{
    ClassList.resize(2);
    TCompetitorInfo &car = carAt(u"7"_qs, 0);
    car.Position = 9;
    car.LapsBehindLeader = 1;
    EXPECT_EQ(markerOf(car, m_scene, markerSize(16)).fill, DefaultCarColor);
}

TEST_F(CarsOnMap, OurCarsLieOnTopAndThoseThatAreNotOutAreLeftOut)
{
    for (const char *number : {"7", "1", "12", "2", "33", "PC1", "3", "4", "5", "P5"})
        carAt(QString::fromLatin1(number), 500);
    CompetitorList[6].Status = u"IN PIT"_qs;
    CompetitorList[7].Status = u"Finished"_qs;
    CompetitorList[8].Status = CompetitorList[9].Status = u"In Pit"_qs;
    TeamCarList = u"7,12,33"_qs;
    TeamCarIndex = 0;
    m_menu.mnuHighlightTeamCars.setChecked(true);
    QStringList drawn;
    for (const CarMarker &marker : layer().markers)
        drawn += marker.number;
    EXPECT_EQ(drawn.join(u' '), u"P5 5 2 1 33 12 7");
    QLabel strip;
    for (const auto &[width, text] : {std::pair(1000, u"IN PIT: 3,5 [6 cars on track]"_qs),
                                      {10, u"IN PIT: 3 and 1 more [6 cars on track]"_qs}}) {
        strip.resize(width, 20);
        showCarsInPit(strip, carsOnTrack());
        EXPECT_EQ(strip.text(), text);
    }
    for (TCompetitorInfo &car : CompetitorList) {
        car.Status = u"Active"_qs;
        car.Laps = 1;
    }
    MarkChanged(Derived::TrackAndPitOrders);
    showCarsInPit(strip, carsOnTrack());
    EXPECT_EQ(strip.text(), QString()) << "nobody has passed a line of the pit lane";
}

TEST_F(CarsOnMap, CarsSideBySideFanOut)
{
    for (const char *number : {"1", "2", "3", "4"})
        carAt(QString::fromLatin1(number), 750); // at the top of the circle
    m_menu.mnuSideBySide.setChecked(true);
    const std::vector<CarMarker> markers = layer().markers;
    const double line = pointAt(m_geometry.ScreenPoints, 750).y();
    EXPECT_LT((markers[0].centre.y() - line) * (markers[1].centre.y() - line), -50);
    EXPECT_EQ(markers[2].centre.y(), line);
}

/// The simulation has each car's next crossing only later, so that looks are judged afterwards.
class SimulatedRace : public MapTest, public testing::WithParamInterface<std::tuple<bool, bool>>
{
};

TEST_P(SimulatedRace, UnderGreenTheEstimateIsCloseAndNeverRunsBackwards)
{
    const auto [isTimeGear, isOval] = GetParam();
    feed::FeedSource source({.runs = {feed::RunKind::Race},
                             .oval = isOval,
                             .lines = 12,
                             .cars = 15,
                             .minutes = 50,
                             .cautions = 1},
                            feed::makeEncoder(isTimeGear));
    struct Look
    {
        int time;
        double metres;
    };
    std::map<QString, std::vector<Look>> looks;
    for (qint64 clock = 0; !source.isOver();) {
        const QByteArray lines = source.next();
        const feed::RunRecord &run = source.simulation().run();
        for (clock = std::max(clock, source.clock() - 1000); clock < source.clock(); clock += 250) {
            setMilliseconds(clock);
            AdvanceCars(1);
            for (const TCompetitorInfo &car : CompetitorList)
                if (SessionRecord.TrackStatus == u"G" && car.Status == u"Active")
                    looks[car.Number].push_back({run.elapsed(clock), car.Location.LineDistance});
        }
        setMilliseconds(source.clock());
        InputBuffer.append(lines);
        m_pass.run(60000);
    }

    const feed::RunRecord &run = source.simulation().run();
    int judged = 0, close = 0, backwards = 0, besidePitExit = 0;
    for (const feed::Car &car : run.cars) {
        std::map<int, int> lineAt;
        for (const feed::Lap &lap : car.lapList)
            for (size_t line = 0; line < lap.crossings.size(); ++line)
                if (lap.crossings[line] >= 0)
                    lineAt[lap.crossings[line]] = int(line);
        const auto metres = [&](int line) {
            return run.track.lines[size_t(line)].distance * 0.0254;
        };
        std::optional<Look> former;
        for (const Look &look : looks[car.entry.number]) {
            const auto next = lineAt.upper_bound(look.time);
            const bool isOnTrack = next != lineAt.begin() && next != lineAt.end()
                && !run.track.inPitLane(next->second)
                && (!run.track.inPitLane(std::prev(next)->second)
                    || std::prev(next)->second == run.track.pitOut());
            if (!isOnTrack) {
                former.reset();
                continue;
            }
            const auto [since, line] = *std::prev(next);
            const double to = next->second == 0 ? lapMetres() : metres(next->second);
            const double truth =
                std::lerp(metres(line), to, double(look.time - since) / (next->first - since));
            const bool isClose =
                std::abs(std::remainder(look.metres - truth, lapMetres())) < 0.02 * lapMetres();
            ++judged;
            close += isClose;
            besidePitExit += !isClose && line == run.track.pitOut();
            backwards += former && look.time - former->time <= 250
                && std::remainder(look.metres - former->metres, lapMetres()) < -0.5;
            former = look;
        }
    }
    ASSERT_GT(judged, 50000);
    EXPECT_GT(100.0 * close / judged, 95);
    EXPECT_EQ(backwards, 0);
    EXPECT_EQ(besidePitExit, 0) << "where a car comes out is what everybody looks at";
    RecordProperty("percent", int(1000.0 * close / judged));
}

INSTANTIATE_TEST_SUITE_P(, SimulatedRace, testing::Combine(testing::Bool(), testing::Bool()));

} // namespace
