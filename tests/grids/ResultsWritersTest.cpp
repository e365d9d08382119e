#include "DisplaySettings.h"
#include "WriterTest.h"

namespace {

/// What is known of the car and the session, and what the cell of a column shows then.
struct Case
{
    const char16_t *code;
    void (*given)(TCompetitorInfo &car);
    const char16_t *text;
    Mark mark = Mark::None;
};

ResultsOptions options;

/// Car 12 is second behind car 1, 1000 s after the start of a race on a track of 2.5 miles.
class ResultsWriters : public WriterTest
{
protected:
    void SetUp() override
    {
        reset();
        ResetDisplaySettings();
        options = {};
        TSessionInfo &session = SessionRecord;
        session.TrackStatus = u"G"_qs;
        session.ElapsedSeconds = 1000;
        session.TrackLength = 2.5;
        for (const QString &number : {u"1"_qs, u"12"_qs}) {
            TCompetitorInfo &car = addCar(number);
            car.Laps = 10;
            car.ElapsedTime = 960'000;
            car.LastLapTime = car.BestLapTime = car.AverageLapTime = 90'000;
            car.Position = CompetitorList.size();
            car.LapList.growTo(3);
            car.LapList[2].LapTime = 90'000; // it has been followed from the start
        }
        LiveOrder = {{}, {0, 10}, {1, 10}};
    }
    static QString textOf(const QString &code, const TCompetitorInfo &car)
    {
        return text(code, car, options);
    }

    void check(std::span<const Case> cases)
    {
        for (const Case &expected : cases) {
            SetUp();
            expected.given(CompetitorList[1]);
            const QString code = QString::fromUtf16(expected.code);
            const ResultsCell shown = cell(code, CompetitorList[1], options);
            const auto number = &expected - cases.data() + 1;
            EXPECT_EQ(shown.text, QString::fromUtf16(expected.text))
                << qPrintable(code) << ", case " << number;
            EXPECT_EQ(shown.mark, expected.mark) << qPrintable(code) << ", case " << number;
        }
    }
};

using Car = TCompetitorInfo;
void asItIs(Car &) {}

/// Their laps; the leader has just stopped.
void drive(Car &car, qint32 lastLap, const QString &flag)
{
    for (Car *one : {&CompetitorList[0], &car}) {
        one->LapList.growTo(11);
        for (TLapTimes &lap : one->LapList) {
            lap.LapTime = 90'000;
            lap.LapStatus = u"T"_qs;
            lap.TrackStatus = flag;
        }
    }
    CompetitorList[0].LapList[10].LapStatus = u"P"_qs;
    CompetitorList[0].LastLapTime = CompetitorList[0].LapList[10].LapTime = 120'000;
    car.LastLapTime = car.LapList[10].LapTime = lastLap;
}

/// Ten minutes ago the race was stopped.
template <int second>
void redSince(Car &)
{
    TFlagInfo &red = FlagPeriods.append();
    red.TrackStatus = SessionRecord.TrackStatus = u"R"_qs;
    red.StartTime = second * 1000;
    SessionRecord.ElapsedSeconds = second + 600;
}

} // namespace

TEST_F(ResultsWriters, tellWhoTheCarIsAndItsPlace)
{
    static constexpr Case cases[] = {
        {u"CK", [](Car &car) { car.Selected = true; }, u"X"},
        {u"P", [](Car &car) { car.Position = 3, car.PreviousPosition = 5; }, u"3", Mark::Gained},
        {u"P", [](Car &car) { car.Position = 3, car.PreviousPosition = 2; }, u"3", Mark::Lost},
        {u"P", [](Car &car) { car.Position = 3, car.PreviousPosition = 0; }, u"3"},
        {u"P",
         [](Car &car) { // a lap ago
             car.Position = 3, car.PreviousPosition = 5;
             car.ElapsedTime = 910'000;
         },
         u"3"},
        {u"PR", [](Car &car) { car.PreviousPosition = 5; }, u"5", Mark::Gained},
        {u"BP", [](Car &car) { car.HighestPosition = 3; }, u"3"},
        {u"BP", [](Car &car) { SessionRecord.RunType = u"P"_qs, car.HighestPosition = 3; }, u""},
        {u"Nr", [](Car &car) { car.TrackStatus = SessionRecord.TrackStatus = u"K"_qs; }, u"12",
         Mark::Finished},
        {u"Nr", [](Car &car) { car.TrackStatus = u"K"_qs; }, u"12"},
        {u"Name", [](Car &car) { car.FirstName = u"Ann"_qs, car.LastName = u"Lee"_qs; }, u"A Lee"},
        {u"Name", [](Car &car) { car.FirstName = u"Ann"_qs, car.LastName.clear(); }, u"Ann"},
        {u"Name", [](Car &car) { car.Driver = u"A Lee/B Poe"_qs, car.LastName = u"Lee/Poe"_qs; },
         u"A Lee/B Poe"},
        {u"Name", [](Car &car) { car.Driver = u"Ann Lee"_qs, options.fullName = true; },
         u"Ann Lee"},
        {u"CLASS", [](Car &car) { car.ClassName = u"GT"_qs; }, u"GT"},
        {u"Gap", [](Car &car) { car.Status = u"DNF"_qs, car.GapToAhead = u"1.5"_qs; }, u"DNF"},
        {u"Gap", [](Car &car) { car.Status = u"(Active)"_qs, car.GapToAhead = u"1.5"_qs; }, u"1.5"},
        {u"CLSDiff",
         [](Car &car) { car.Status = u"In Pit"_qs, car.ClassGapToLeaderText = u"2L"_qs; }, u"2L"},
        {u"PTS",
         [](Car &car) {
             PointsTable = {0, 50, 40};
             LapLedPoints = 1, MostLapsLedPoints = 2;
             MostLapsLed = 9; // until now, while a past moment is shown
             car.Points = 100, car.LapsLed = 7;
         },
         u"143"},
        {u"PTS",
         [](Car &car) {
             LapLedPoints = 1, MostLapsLedPoints = 2;
             CompetitorList[0].LapsLed = 8, car.LapsLed = 7;
         },
         u"1"},
        {u"PTS", [](Car &car) { MostLapsLedPoints = 2, car.Points = 100; }, u"100"},
    };
    check(cases);
}

TEST_F(ResultsWriters, showTimesThatThereAre)
{
    static constexpr Case cases[] = {
        {u"FastTime", asItIs, u"90.000"},
        {u"FastTime", [](Car &) { ShowMinutes = true; }, u"1:30.000"},
        {u"FastTime", [](Car &) { SessionRecord.TimeUnitFactor = 10; }, u"9.000"},
        {u"FastTime", [](Car &) { SessionRecord.Decimals = 1; }, u"90.0"},
        {u"FastTime", [](Car &car) { car.BestLapTime = 3'599'000; }, u""},
        {u"FastTime", [](Car &car) { car.BestLapTime = 0; }, u""},
        {u"± FLT", [](Car &car) { car.LastLapTime = 91'234; }, u"1.234"},
        {u"± FLT", [](Car &car) { car.BestLapTime = 3'599'999; }, u""},
        {u"± PT", [](Car &car) { car.PrevBestTime = 91'000; }, u"-1.000"},
        {u"± PT", asItIs, u""},
        {u"BRollLap", [](Car &car) { car.BestRollingLapRecord.LapTime = 90'000; }, u"90.000"},
        {u"BRollLap",
         [](Car &car) {
             car.BestRollingLapRecord.LapTime = 90'000;
             options.asSpeed = SessionRecord.MetricUnits = true;
         },
         u"160.934"},
        {u"ElapsedTime", asItIs, u"16:00.000"},
        {u"ElapsedTime", [](Car &car) { car.ElapsedTime = -1; }, u""},
        {u"TOD",
         [](Car &car) {
             SessionRecord.StartTimeOfDay = 50'400'000;
             car.LapList.growTo(11);
             car.LapList[10].ElapsedTime = 960'000;
             car.ElapsedTime = 990'000; // with a penalty
         },
         u"14:16:00.000"},
        {u"TOD",
         [](Car &car) { // in the next night
             SessionRecord.StartTimeOfDay = 50'400'000;
             car.ElapsedTime = 12 * 3'600'000;
         },
         u"2:00:00.000"},
    };
    check(cases);
}

TEST_F(ResultsWriters, tellWhenTheCarIsBackAndHowLongItsDriverDrives)
{
    static constexpr Case cases[] = {
        {u"LTR", asItIs, u"50"},
        {u"LTR", [](Car &car) { car.Status = u"In Pit"_qs; }, u"50"},
        {u"LTR", [](Car &car) { car.Status = u"Finished"_qs; }, u""},
        {u"LTR", [](Car &car) { car.ElapsedTime = -1, SessionRecord.ElapsedSeconds = 30; },
         u"1:00"},
        {u"LTR",
         [](Car &car) { // its class has started a minute ago
             car.Laps = 0, car.ElapsedTime = 0, car.LapStartTime = 940'000;
         },
         u"30"},
        {u"LTR", [](Car &car) { car.ElapsedTime = -1, SessionRecord.RunType = u"P"_qs; }, u""},
        {u"LTR", [](Car &car) { car.ElapsedTime = 915'000; }, u"5", Mark::Warning},
        {u"LTR", [](Car &car) { car.ElapsedTime = 905'000; }, u"-5", Mark::Alert},
        {u"LTR", [](Car &car) { car.RollingAverageTime = 70'000; }, u"30"},
        {u"LTR",
         [](Car &car) { // with a time penalty
             car.LapList.growTo(11);
             car.LapList[10].ElapsedTime = 930'000;
         },
         u"20"},
        {u"LTR", [](Car &car) { car.BestLapTime = 85'000, options.ltrMode = 1; }, u"45"},
        {u"LTR", [](Car &) { CompetitorList[0].LastLapTime = 95'000, options.ltrMode = 5; }, u"55"},
        {u"LTR",
         [](Car &) { // the average lap is a green one
             SessionRecord.TrackStatus = u"Y"_qs;
             TrackRecord.Sections.append().SectionType = u"S"_qs;
             CautionLap.SectionTimes.append().SectionTime = 120'000;
         },
         u"1:20"},
        {u"LTR",
         [](Car &car) { // in the second lap
             car.LapList[2].LapTime = car.LastLapTime = 95'000;
             car.BestLapTime = 0;
         },
         u"55"},
        {u"LTR",
         [](Car &car) { // its first lap has led out of the pits
             SessionRecord.RunType = u"P"_qs;
             car.BestLapTime = 0, DefaultLap.LapTime = 80'000;
         },
         u"40"},
        {u"LTR", [](Car &car) { SessionRecord.RunType = u"P"_qs, car.BestLapTime = 0; }, u""},
        {u"LTR", [](Car &car) { car.TrackStatus = u"K"_qs; }, u""},
        {u"LTR", redSince<970>, u"1:20"},
        {u"LTR",
         [](Car &car) { // it goes on
             redSince<970>(car);
             FlagPeriods.append().StartTime = 1'570'000;
             SessionRecord.ElapsedSeconds = 1580;
         },
         u"1:10"},
        {u"LTR",
         [](Car &car) { // it came in before the line and has left the pits 30 s behind it
             TSectionTimes &stop = car.PitStopList.append();
             stop.SectionTime = 35'000, stop.ElapsedTime = 990'000;
         },
         u"1:20"},
        {u"STINT", [](Car &) { SessionRecord.ElapsedSeconds = 3912; }, u"1:05:12"},
        {u"STINT", [](Car &car) { car.StintStartTime = 900'000; }, u"1:40"},
        {u"STINT", [](Car &car) { car.ElapsedTime = 0; }, u""},
        {u"STINT", [](Car &) { MaxStintTime = 1010s; }, u"16:40", Mark::Warning},
        {u"STINT", [](Car &) { MaxStintTime = 990s; }, u"16:40", Mark::Alert},
        {u"STINT", [](Car &car) { MaxStintTime = 990s, car.ElapsedTime = 600'000; }, u"16:40"},
        {u"STINT",
         [](Car &car) {
             MaxStintTime = 990s, car.ElapsedTime = 600'000;
             redSince<610>(car);
         },
         u"20:10", Mark::Alert},
    };
    check(cases);
}

TEST_F(ResultsWriters, measureTheGapToUsByTheResults)
{
    struct Gap
    {
        int laps;
        int crossed; ///< seconds after us
        const char16_t *text;
    };
    static constexpr Gap gaps[] = {
        {10, 5, u"5.000"}, {10, -5, u"-5.000"}, {11, 85, u"-5.000"}, {9, -85, u"5.000"},
        {8, -1, u"1 L"},   {8, 1, u"2 L"},      {12, -1, u"-2 L"},
    };
    TeamCarIndex = 0;
    TCompetitorInfo &car = CompetitorList[1];
    for (const Gap &gap : gaps) {
        car.Laps = gap.laps;
        car.ElapsedTime = 960'000 + gap.crossed * 1000;
        EXPECT_EQ(textOf(u"Gap2Us"_qs, car), QString::fromUtf16(gap.text)) << gap.laps;
    }
    SessionRecord.RunType = u"P"_qs;
    car.BestLapTime = 89'500;
    EXPECT_EQ(textOf(u"Gap2Us"_qs, car), u"-0.500"_qs);
    car.BestLapTime = 0;
    EXPECT_EQ(textOf(u"Gap2Us"_qs, car), u"-.---"_qs);
    TeamCarIndex = -1;
    for (const QString &code : {u"Gap2Us"_qs, u"TrackGap2Us"_qs, u"AheadUs"_qs, u"BehindUs"_qs})
        EXPECT_EQ(textOf(code, car), QString());
}

TEST_F(ResultsWriters, measureTheGapToUsOnTheRoad)
{
    // On the road are 1, 12, 7 and 9, each 10, 20, 30 or 30 s behind the one ahead. Ours is 7.
    addCar(u"7"_qs);
    addCar(u"9"_qs);
    TrackPositionOrder = {{}, {0, 10}, {1, 10}, {2, 10}, {3, 10}};
    for (int index = 0; index < 4; ++index) {
        CompetitorList[index].TrackPosition = index + 1;
        for (const int lap : {1, 2})
            pass(CompetitorList[index], lap, 1,
                 800'000 + 90'000 * lap + std::array{0, 10'000, 30'000, 60'000}[index]);
        CompetitorList[index].Laps = 2;
    }
    TeamCarIndex = 2;
    options.liveGapOnTrack = true;
    const auto texts = [](int index) {
        QStringList all;
        for (const QString &code : {u"AheadUs"_qs, u"BehindUs"_qs, u"TrackGap2Us"_qs})
            all += textOf(code, CompetitorList[index]);
        return all.join(u' ');
    };
    EXPECT_EQ(texts(0), u"30.000 60.000 -30.000"_qs);
    EXPECT_EQ(texts(1), u"20.000 70.000 -20.000"_qs);
    EXPECT_EQ(texts(2), u"- - -"_qs);
    EXPECT_EQ(texts(3), u"60.000 30.000 30.000"_qs);
    CompetitorList[3].Status = u"In Pit"_qs;
    EXPECT_EQ(texts(3), u"- - -"_qs);
}

TEST_F(ResultsWriters, measureTheGapToUsAtTheLastTimeLineOfBoth)
{
    TCompetitorInfo &us = CompetitorList[0];
    TCompetitorInfo &car = CompetitorList[1];
    TeamCarIndex = 0;
    const auto follow = [](TCompetitorInfo &ahead, TCompetitorInfo &behind) {
        ahead.TrackPosition = 1, behind.TrackPosition = 2;
    };
    const auto gap = [&car] { return textOf(u"TrackGap2Us"_qs, car); };
    SessionRecord.ElapsedSeconds = 541; // nobody has stopped since
    follow(us, car);
    pass(car, 4, 2, 470'000);
    pass(us, 5, 1, 450'000);
    pass(us, 5, 2, 480'000);
    pass(car, 5, 1, 535'000);
    EXPECT_EQ(gap(), u"85.000"_qs) << "it still has to come to our last line";
    pass(us, 6, 1, 540'000);
    EXPECT_EQ(gap(), u"85.000"_qs) << "we have come round again";
    follow(car, us);
    EXPECT_EQ(gap(), u"-5.000"_qs);
    follow(us, car);
    pass(car, 5, 1, 540'300);
    EXPECT_EQ(gap(), u"0.300"_qs) << "we have overtaken it";
}

TEST_F(ResultsWriters, tellOfStopsAndStints)
{
    static constexpr Case cases[] = {
        {u"LSP", [](Car &car) { car.LastPitLap = 11; }, u"0"},
        {u"LSP", [](Car &car) { car.LastPitLap = 6; }, u"4"},
        {u"MSP", [](Car &car) { car.LastPitLap = 6; }, u"10.000"},
        {u"MSP", [](Car &car) { car.LastPitLap = 9, SessionRecord.MetricUnits = true; }, u"4.023"},
        {u"MSP", [](Car &car) { car.LastPitLap = 11; }, u"0.000"},
        {u"MSP", [](Car &) { SessionRecord.TrackLength = 0; }, u""},
        {u"LPit", [](Car &car) { car.PitStopList.append().Lap = 10; }, u"10"}, // it stands there
        {u"LSP", [](Car &car) { car.PitStopList.append().Lap = 10; }, u"0"},
        {u"GLSP", [](Car &car) { car.LastPitLap = 5; }, u""}, // joined since
        {u"Outing Laps", [](Car &car) { car.Laps = 12; }, u"||"},
        {u"Outing Laps", [](Car &car) { car.LastPitLap = 20; }, u""},
        {u"TSP", [](Car &car) { car.StintStartTime = -1; }, u"16:40"},
        {u"TSP",
         [](Car &car) { // nobody saw the end of the lap before the stop
             car.LapList.growTo(11);
             car.LapList[6].ElapsedTime = 600'000, car.LapList[9].ElapsedTime = 870'000;
             car.LastPitLap = 8, car.PitStops = 1, car.StintStartTime = 900'000;
         },
         u"1:40"},
        {u"LSP_MAX", asItIs, u""},
        {u"LSP_MAX", [](Car &car) { car.StintList.append().StartLap = 1; }, u"10"},
        {u"LSP_LAST",
         [](Car &car) {
             car.StintList.resize(2);
             car.StintList[0].EndLap = 7; // from lap 0 on, as in practice
             car.StintList[1].StartLap = 8;
         },
         u"7"},
        {u"ThisPit", asItIs, u"-.---"},
        {u"ThisPit", [](Car &car) { car.PitStopList.append().SectionTime = 65'432; }, u"1:05.432"},
        {u"ThisPit",
         [](Car &car) {
             car.Status = u"In Pit"_qs;
             SessionRecord.StartTimeOfDay = 50'400'000;
             car.PitStopList.append().StartTOD = 50'400'000 + 974'800;
         },
         u"25", Mark::InPits},
        {u"ThisPit",
         [](Car &car) {
             car.Status = u"In Pit"_qs; // which only its lap tells
             car.PitStopList.append().ElapsedTime = 970'000;
             car.PitStopList.last().Lap = car.Laps;
         },
         u"30", Mark::InPits},
        {u"LastPit", [](Car &car) { car.PitStopList.append().SectionTime = 65'432; }, u"-.---"},
        {u"LastPit",
         [](Car &car) {
             car.PitStopList.append().SectionTime = 65'432;
             car.PitStopList.append();
         },
         u"65.432"},
        {u"P2P", [](Car &) {}, u""}, // nobody has it
        {u"P2P", [](Car &car) { car.PushToPassCount = 8; }, u"8"},
        {u"P2P", [](Car &car) { car.PushToPassCount = 8, car.PushToPassActive = 1; }, u"8",
         Mark::Gained},
        {u"P2P",
         [](Car &car) {
             car.PushToPassCount = 8, car.PushToPassRemaining = 15, car.PushToPassActive = 1;
         },
         u"15/8", Mark::Gained},
    };
    check(cases);
}

TEST_F(ResultsWriters, countGreenLapsByTheLeaderOrByTheCarItself)
{
    const QString flags = u"UGGYYGGGGGK"_qs; // a caution ends lap 3 and 4
    TCompetitorInfo &car = CompetitorList[1];
    car.LapList.resize(11);
    LapChart.resize(11);
    for (int lap = 0; lap <= 10; ++lap) {
        car.LapList[lap].TrackStatus = QString(flags[lap]);
        car.LapList[lap].LapTime = 90'000;
        LapChart[lap].resize(2);
        LapChart[lap][1].Number = u"1"_qs;
        LapChart[lap][1].TrackStatus = QString(flags[lap]);
    }
    car.LastPitLap = 5;
    EXPECT_EQ(textOf(u"GLSP"_qs, car), u"4"_qs);
    EXPECT_EQ(textOf(u"LST"_qs, car), u"(7)"_qs) << "nothing is known of the tyres";
    for (int lap = 1; lap <= 10; ++lap)
        car.LapList[lap].LeaderLap = lap;
    EXPECT_EQ(textOf(u"GLSP"_qs, car), u"5"_qs);
    car.TireChangeLap = 5;
    PitWarningLaps = 5;
    PitAlertLaps = 6;
    const ResultsCell onTires = cell(u"LST"_qs, car);
    EXPECT_EQ(onTires.text, u"5"_qs);
    EXPECT_EQ(onTires.mark, Mark::Warning);
    car.LastPitLap = 0;
    LapChart[0][1].TrackStatus = QString(); // as after a restart
    EXPECT_EQ(textOf(u"GLSP"_qs, car), u"7"_qs);
    FlagPeriods = {{.TrackStatus = u"Y"_qs}};
    EXPECT_EQ(textOf(u"GLSP"_qs, car), u"7"_qs);
    LapChart[1][1].TrackStatus = QString();
    EXPECT_EQ(textOf(u"GLSP"_qs, car), u"5"_qs) << "joined under yellow, in lap 2";
}

TEST_F(ResultsWriters, tellSpeedsRanksAndGapsOnTheTrack)
{
    static constexpr Case cases[] = {
        {u"BestSpeed", [](Car &car) { car.BestLapSpeed = 100; }, u"100.000"},
        {u"LastSpeed", [](Car &car) { car.LastLapSpeed = 100, SessionRecord.MetricUnits = true; },
         u"160.934"},
        {u"Gap SPD", asItIs, u""},
        {u"Gap SPD", [](Car &car) { SessionRecord.RunType = u"P"_qs, car.BestLapTime = 100'000; },
         u"10.000"},
        {u"Diff SPD",
         [](Car &car) { // 4 laps in 160 s against 150 s
             SessionRecord.RunType = u"Q"_qs;
             TrackRecord.IsOval = true;
             QualifyingOrder = LiveOrder;
             car.QualifyingDay = 1;
             BestTimeOrder = {{}, {1, 10}, {0, 10}}; // by single laps
             car.QualifyingLaps = CompetitorList[0].QualifyingLaps = 4;
             car.QualifyingTime = 160'000, CompetitorList[0].QualifyingTime = 150'000;
         },
         u"15.000"},
        {u"Pace", [](Car &car) { car.LastLapTime = 91'500; }, u"1.500"},
        {u"Pace",
         [](Car &) {
             LiveOrder = {{}, {1, 10}, {0, 10}};
         },
         u"90.000"},
        {u"Pace", [](Car &) { LiveOrder.clear(); }, u"-.---"},
        {u"Pace", [](Car &car) { drive(car, 91'000, u"G"_qs); }, u"1.000"},
        {u"Pace", [](Car &car) { drive(car, 121'000, u"Y"_qs); }, u"1.000"},
        {u"Pace",
         [](Car &car) { // only passings are told: the leader's lap may lead into the pits
             drive(car, 92'500, u"G"_qs);
             Car &leader = CompetitorList[0];
             leader.Location.LastTimeLine = u"SF"_qs;
             leader.LapList[10].LapStatus = u"T"_qs;
             leader.LastLapTime = leader.LapList[10].LapTime = 92'000;
         },
         u"0.500"},
        {u"Pace",
         [](Car &car) {
             car.LastLapTime = 91'500;
             SessionRecord.TrackLength = 0, options.asSpeed = true;
         },
         u"1.500"},
        {u"LapsDown", [](Car &car) { car.LapsBehindLeader = 2; }, u"2"},
        {u"LD", [](Car &) { SessionRecord.RunType = u"P"_qs; }, u"---"},
        {u"OR", asItIs, u""},
        {u"LLR", asItIs, u"-"},
        {u"NTR", [](Car &car) { car.NonTowRank = 3, car.BestValidLapNumber = 0; }, u"-"},
        {u"NTFTime", [](Car &car) { car.BestValidLapTime = 9'999'999; }, u"9999.999"},
        {u"NTFSpeed", asItIs, u"---.---"},
        {u"GapOnTrack", [](Car &car) { car.Status = u"In Pit"_qs; }, u"In Pit"},
        {u"GapToNext", // of the last car on the track: the first one follows it
         [](Car &car) {
             TrackPositionOrder = LiveOrder;
             car.TrackPosition = 2, CompetitorList[0].GapOnTrack = 7'000;
         },
         u"7.000"},
        {u"GapToNext", asItIs, u"-"},
        {u"Tow FL", [](Car &car) { car.BestLapNumber = 5; }, u"N/A"},
        {u"Tow LL",
         [](Car &car) {
             car.LapList.resize(11);
             car.LapList[10].MinimumGap = 61'500, car.LapList[10].MinimumGapCar = u"7"_qs;
             ShowMinutes = options.includeTowCar = true;
         },
         u"61.500 [7]"},
    };
    check(cases);
}

TEST_F(ResultsWriters, followQualifyingAndProjections)
{
    static constexpr Case cases[] = {
        {u"QL3",
         [](Car &car) {
             SessionRecord.QualifyingLaps = 4;
             car.QualifyingLapList.resize(5);
         },
         u"-"},
        {u"QL3", [](Car &) { SessionRecord.QualifyingLaps = 4; }, u"N/A"},
        {u"QSpeed", asItIs, u"N/A"},
        {u"QLTime", [](Car &car) { car.QualifyingTime = 160'000, car.QualifyingLaps = 4; },
         u"40.000"},
        {u"QTarget", asItIs, u"-.----"},
        {u"QTarget", [](Car &) { options.asSpeed = true; }, u"-.---"},
        {u"QTarget",
         [](Car &car) {
             CurrentQualifier = 0;
             car.QualifyingTime = 7, car.QualifyingLaps = 2;
         },
         u"0.003"},
        {u"QTotal+",
         [](Car &car) { SessionRecord.QualifyingLaps = 4, car.ProjectedQualifyingTotal = 160'000; },
         u"160.000"},
        {u"Proj.", [](Car &car) { car.ProjectedTime = 90'500; }, u"90.500"},
        {u"Proj.", [](Car &car) { car.ProjectedTime = 89'500; }, u"89.500", Mark::OwnBest},
        {u"Proj.",
         [](Car &car) {
             ClassList.append().BestLapTime = 89'600;
             car.ClassIndex = 0, car.ProjectedTime = 89'500;
         },
         u"89.500", Mark::SessionBest},
        {u"Proj.", [](Car &car) { car.ElapsedTime = 996'000, car.ProjectedTime = 1; }, u"90.000"},
        {u"Proj.", [](Car &car) { car.ProjectedTime = 1, car.Status = u"In Pit"_qs; }, u""},
        {u"Proj.", [](Car &car) { car.ProjectedTime = 90'500, car.TrackStatus = u"K"_qs; }, u""},
        {u"P+", [](Car &car) { car.TrackProgressPosition = 1; }, u"1", Mark::Gained},
        {u"P+", [](Car &car) { car.TrackProgressPosition = 3; }, u"3"},
        {u"P+", [](Car &car) { car.TrackProgressPosition = 1, car.Status = u"DNF"_qs; }, u""},
        {u"PIC+",
         [](Car &car) {
             SessionRecord.RunType = u"P"_qs;
             ClassList.resize(2);
             CompetitorList[0].ClassIndex = 0, car.ClassIndex = 1;
             car.TrackProgressPosition = car.ClassPosition = car.TrackProgressClassPosition = 2;
         },
         u"1", Mark::Gained},
        {u"P+",
         [](Car &car) {
             SessionRecord.RunType = u"Q"_qs, TrackRecord.IsOval = true;
             car.QualifyingDay = 1; // among whole runs
             car.TrackProgressPosition = 3, car.ProjectedPosition = 4;
         },
         u"3"},
        {u"LP+", [](Car &car) { car.LiveProjectedPosition = 3; }, u"3", Mark::Lost},
        {u"LP+", [](Car &car) { SessionRecord.RunType = u"P"_qs, car.LiveProjectedPosition = 3; },
         u""},
    };
    check(cases);
}
