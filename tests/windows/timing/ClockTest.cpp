#include "ClockWindow.h"
#include "Guarded.h"
#include "NamedColors.h"
#include "TargetClocks.h"
#include "TimingTest.h"
#include "Vocabulary.h"

class ClockTest : public TimingTest
{
protected:
    QString read(const char16_t *type)
    {
        clockType(type)->read(m_clock);
        return m_clock.text;
    }
    void choose(const char16_t *type, const std::deque<QString> &answers)
    {
        m_dialogs.texts = answers;
        m_type = type;
        Clock chosen = m_clock;
        if (guarded("Type", [&] { clockType(type)->choose(chosen, true); }))
            m_clock = chosen;
    }
    QString at(const char16_t *timeOfDay)
    {
        session.TimeOfDayText = QString::fromUtf16(timeOfDay);
        return read(m_type);
    }

    Clock m_clock;
    const char16_t *m_type = nullptr;
};

TEST_F(ClockTest, readoutsOfARace)
{
    TCompetitorInfo &leader = enter(u"1"_qs), &ours = enter(u"7"_qs);
    session.SessionCode = u"RC01"_qs; // such a feed tells all stops
    leader.StartPosition = 4;
    ours.StartPosition = 5;
    leader.ElapsedTime = 170'000;
    leader.BestLapTime = 80'000;
    ours.ElapsedTime = 180'000;
    ours.BestLapTime = 82'000;
    ours.Laps = 2;
    ours.CurrentLap = 3;
    ours.ProjectedLapsToGo = 9;
    ours.RollingAverageTime = 90'000;
    ours.FuelCapacity = 18;
    ours.GreenFuelEconomy = 5;
    ours.LapList.resize(3);
    ours.LapList[1].ElapsedTime = 90'000;
    ours.LapList[2].FuelUsed = 4;
    setTeamCar(u"7"_qs);
    LeaderLapTime = 85'000;
    FlagPeriods.resize(2);
    FlagPeriods[1].StartTime = 120'000;
    session.ElapsedSeconds = 195.6;
    session.FlagStartSeconds = 120;
    session.YellowTime = 120;
    session.YellowLaps = 3;
    session.TimeLimitSeconds = 1000;
    session.LeaderLaps = 3;
    session.LapsToGo = NoLapsToGo;
    session.ProjectedLeaderLaps = 10;
    session.StartTimeOfDay = 86'000'000;
    session.AmbientTemp = 77;
    session.TrackTemp = 95;
    session.Humidity = 0.4;
    session.MetricUnits = true;
    const std::pair<const char16_t *, const char16_t *> cases[] = {
        {u"mnuGreenTime", u"1:15"},
        {u"mnuYellowTime", u"2:00 / 3 L"},
        {u"mnuCurrentFlagTime", u"1:16"},
        {u"mnuPreviousFlagTime", u"2:00"},
        {u"mnuTTGatSF", u"13:50.000"},
        {u"mnuCurrentTotalLaps", u"3 / 12"},
        {u"mnuTeamCurrentTotalLaps", u"3 / 11"},
        {u"mnuTeamLapsToGo", u"9L = 16:30.000"},
        {u"mnuLapTimer", u"16"},
        {u"mnuLapCountDownTimer", u"1:04"},
        {u"mnuBestLapCountdownTimer", u"1:06"},
        {u"mnuMostImproved", u"#1 (+3, P1)"},
        {u"mnuFueling", u"ADD: 15.1 L (0.0s + 15.0s = 15.0s)"},
        {u"mnuWeather", u"Ambient: 25ºC  Track: 35ºC\nHumidity: 40%"},
        {u"mnuLapsToGo", u"10L = 17:00.000"},
    };
    for (const auto &[type, expected] : cases)
        EXPECT_EQ(read(type), QString::fromUtf16(expected)) << qPrintable(QString::fromUtf16(type));
    EXPECT_EQ(m_clock.caption, u"End Of Race: 00:10:20.000 using 85.000"_qs); // after midnight
    EXPECT_EQ(session.LapsToGo, NoLapsToGo);
    ours.RollingAverageTime = 0;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"9L = 15:18.000"_qs) << "as fast as its best lap";
    ours.LapList[2].LapTime = ours.BestLapTime;
    ours.LapList[2].TrackStatus = u"Y"_qs;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"16:40.000"_qs) << "which was behind the safety car";
    ours.RollingAverageTime = 90'000;

    session.TimeLimitSeconds = 0; // over a distance
    session.RaceLaps = 6;
    session.LapsToGo = 4;
    session.RedTime = 60; // the session's clock ran on
    EXPECT_EQ(read(u"mnuTimeToGo"), u"4L = 8:30.000"_qs);
    EXPECT_EQ(m_clock.caption, u"End Of Race: 00:01:50.000 using 85.000"_qs);
    EXPECT_EQ(read(u"mnuCurrentTotalLaps"), u"3 / 6"_qs);

    for (const auto &[former, caption] :
         {std::pair(u"U"_qs, u"Current Flag Time"_qs), {u"Y"_qs, u"Previous Flag Time: 2:00"_qs}}) {
        FlagPeriods[0].TrackStatus = former;
        read(u"mnuCurrentFlagTime");
        EXPECT_EQ(m_clock.caption, caption);
    }

    session.ElapsedSeconds = 600;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"9L = 22:00.000"_qs) << "it has stood for minutes";
    FlagPeriods.resize(3);
    FlagPeriods[1].TrackStatus = u"R"_qs;
    FlagPeriods[1].StartTime = 190'000;
    FlagPeriods[2].StartTime = 590'000;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"9L = 23:10.000"_qs) << "it goes on with its lap";

    ReplayState.Active = true; // at the start
    EXPECT_EQ(read(u"mnuPreviousFlagTime"), u"N/A"_qs);
}

TEST_F(ClockTest, aRedFlagLastsAlsoWhileTheClockOfTheSessionStands)
{
    const qint32 start = 600'000;
    session.StartDateTime = 45'000;
    session.CurrentDateTime = session.StartDateTime + 900 / SecondsPerDay;
    session.ElapsedSeconds = session.FlagStartSeconds = 600;
    session.TrackStatus = u"R"_qs;
    EXPECT_EQ(read(u"mnuCurrentFlagTime"), u"5:00"_qs);
    FlagPeriods = ArrayOfFlagInfo(2);
    for (TFlagInfo &period : FlagPeriods)
        period.StartTime = start;
    FlagPeriods[0].TrackStatus = u"R"_qs;
    FlagPeriods[1].RedTime = 300'000;
    EXPECT_EQ(read(u"mnuPreviousFlagTime"), u"5:00"_qs);
}

TEST_F(ClockTest, nobodyKnowsTheFlagsBeforeALateStart)
{
    session.ElapsedSeconds = 300;
    session.JoinedSeconds = session.FlagStartSeconds = 100;
    EXPECT_EQ(read(u"mnuGreenTime"), QString());
    EXPECT_EQ(read(u"mnuGuaranteedGreenTime"), QString());
    choose(u"mnuGuaranteedGreenTime", {u"3:20"_qs, u"10:00"_qs});
    session.ElapsedSeconds = 360;
    EXPECT_EQ(read(m_type), u"9:00"_qs) << "it counts from what the user says";
    session.TrackStatus = u"Y"_qs;
    choose(u"mnuGuaranteedGreenTime", {u"0"_qs, u"10:00"_qs});
    EXPECT_EQ(read(m_type), u"10:00"_qs) << "no green flag has been seen yet";
}

TEST_F(ClockTest, aPracticeTellsTheLapsThatStillFit)
{
    session.RunType = u"P"_qs;
    EXPECT_EQ(read(u"mnuLapsToGo"), u"N/A"_qs);
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"N/A"_qs);
    EXPECT_EQ(read(u"mnuCurrentTotalLaps"), u"N/A"_qs);
    TCompetitorInfo &ours = enter(u"7"_qs);
    setTeamCar(u"7"_qs);
    ours.BestLapTime = 80'000;
    ours.ProjectedLapsToGo = 10;
    ours.Status = CarStatus::InPits;
    session.TimeLimitSeconds = 1800;
    session.ElapsedSeconds = 1500;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"4"_qs) << "it has stood for minutes";
    ours.Status = CarStatus::Active;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"10"_qs);
    ours.Location.LastTimeLine = u"SF"_qs; // by passings, which tell no pit lane
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"4"_qs) << "it must have stopped";
    ours.Location.LastTimeLine = QString();
    ours.StintStartTime = 1'490'000;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"4"_qs) << "nor does it get them back on its way out";
    ours.OutLapRecord.SectionTimes.append().SectionTime = 95'000;
    TrackRecord.OutLapSectionIndex = 0;
    session.TimeToGoSeconds = 300;
    EXPECT_EQ(read(u"mnuLapsToGo"), u"3L = 5:35.000"_qs);
    session.TimeToGoSeconds = 90;
    ours.Laps = 3;
    ours.ElapsedTime = 1'700'000;
    ours.ProjectedLapsToGo = 2;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"2L = 2:40.000"_qs) << "with the lap that it is on";
    ours.Status = CarStatus::InPits;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"0L"_qs) << "the way out takes longer";
    session.TimeLimitSeconds = session.TimeToGoSeconds = ours.ProjectedLapsToGo = 0;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"N/A"_qs) << "the feed tells no end";
    EXPECT_EQ(read(u"mnuLapsToGo"), u"N/A"_qs);
}

TEST_F(ClockTest, nothingIsToGoInARaceThatIsRestoredBehindItsEnd)
{
    enter(u"1"_qs).ElapsedTime = 3'610'000;
    session.TimeLimitSeconds = 3600;
    session.TrackStatus = u"K"_qs;
    EXPECT_EQ(read(u"mnuLapsToGo"), QString()) << "nobody knows the leader's pace any more";
}

TEST_F(ClockTest, theLengthOfTheRaceIsNotWhatACarThatIsNotInItHasToGo)
{
    session.TimeLimitSeconds = 3600;
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"N/A"_qs);
    enter(u"7"_qs);
    setTeamCar(u"7"_qs);
    EXPECT_EQ(read(u"mnuTeamLapsToGo"), u"1:00:00.000"_qs) << "before the start";
}

TEST_F(ClockTest, everyTypeCopesWithAnEmptySession)
{
    ResetModel();
    session.TimeUnitFactor = 0;
    for (const ClockType &type : clockTypes())
        EXPECT_NO_THROW(type.read(m_clock)) << qPrintable(QString::fromUtf16(type.name));
}

TEST_F(ClockTest, countdownsGoThroughTheirStagesAndAcrossMidnight)
{
    m_dialogs.texts = {u"2"_qs, u"60"_qs, u"300"_qs};
    m_dialogs.colors = {Red, Yellow};
    SetNumberofStages(m_clock);
    session.TimeOfDayText = u"23:55:00"_qs;
    choose(u"mnuCountDownFrom", {u"6:40"_qs});
    const std::tuple<const char16_t *, const char16_t *, Color> steps[] = {
        {u"23:55:00", u"6:40", m_clock.BaseColor},
        {u"*23:58:20", u"3:20", Yellow},
        {u"0:01:10", u"30", Red},
        {u"12:01:45 AM", u"-5", Red}};
    for (const auto &[time, text, color] : steps) {
        EXPECT_EQ(at(time), QString::fromUtf16(text));
        EXPECT_EQ(m_clock.background, color);
    }
}

TEST_F(ClockTest, aTargetIsATimeOfDayOrOfTheSession)
{
    session.TimeOfDayText = u"14:00:00"_qs;
    choose(u"mnuCountdownTo", {u"2:30:00 PM"_qs});
    EXPECT_EQ(at(u"14:00:00"), u"30:00"_qs);
    choose(u"mnuCountdownTo", {u"9:00:00 AM"_qs}); // tomorrow
    EXPECT_EQ(at(u"14:00:00"), u"19:00:00"_qs);
    choose(u"mnuCountdownTo", {u"2:30:00 PM"_qs});
    for (const QString &typed : {u"25:00 PM"_qs, u"half past"_qs}) {
        choose(u"mnuCountdownTo", {typed});
        EXPECT_EQ(m_dialogs.asked.last(), u"Error setting Target Time, please re-enter"_qs);
    }
    choose(u"mnuCountdownTo", {}); // cancelled
    EXPECT_EQ(at(u"14:10:00"), u"20:00"_qs);

    choose(u"mnuCountdownTo", {u"1:30:00"_qs});
    EXPECT_EQ(at(u"22:50:00"), u"1:30:00"_qs);
    session.StartDateTime = dayNumber(2025, 6, 14) + 23 / 24.0;
    session.ElapsedSeconds = 3000; // it stood under a red flag
    EXPECT_EQ(at(u"0:10:00"), u"40:00"_qs);
    choose(u"mnuCountdownTo", {u"2025-06-15 3:00 PM"_qs});
    EXPECT_EQ(at(u"0:10:00"), u"14:50:00"_qs);
}

TEST_F(ClockTest, theDurationThatIsTypedGivesTheLapsToGo)
{
    TCompetitorInfo &car = enter(u"1"_qs);
    car.Laps = 1;
    car.LapList.resize(2);
    car.LapList[1].LapTime = car.LastLapTime = car.ElapsedTime = 100'000;
    session.ElapsedSeconds = 150;
    for (const QString &typed : {u"1"_qs, u"an hour"_qs}) {
        m_dialogs.texts = {typed};
        SetDuration();
        EXPECT_EQ(car.ProjectedLapsToGo, 36) << qPrintable(typed);
    }
}

TEST_F(ClockTest, aPenaltyWaitsForGreen)
{
    session.SessionCode = u"AB"_qs;
    session.TrackStatus = u"Y"_qs;
    choose(u"mnuPenaltyClock", {QString()});
    EXPECT_EQ(at(u"23:50:00"), u"4:00"_qs);
    EXPECT_EQ(at(u"23:57:00"), u"4:00"_qs);
    session.TrackStatus = u"G"_qs;
    EXPECT_EQ(at(u"23:58:00"), u"4:00"_qs);
    EXPECT_EQ(m_clock.caption, u"Penalty Clock - started at: 23:58:00"_qs);
    EXPECT_EQ(at(u"0:01:00"), u"1:00"_qs);
    EXPECT_EQ(m_clock.background, Red);
    EXPECT_EQ(at(u"0:02:03"), u"-3"_qs);
    EXPECT_EQ(m_clock.background, Lime);
}

TEST_F(ClockTest, aGuaranteeCountsGreenTimeFromItsStartPoint)
{
    session.GreenTime = 100;
    choose(u"mnuGuaranteedGreenTime", {u"1:40"_qs, u"10:00"_qs});
    EXPECT_EQ(m_clock.caption, u"Guaranteed Green Time 10:00 (initial Green Time: 1:40)"_qs);
    session.ElapsedSeconds = 630.6;
    EXPECT_EQ(read(m_type), u"+30"_qs) << "whole seconds, as the clock of the green time";
    session.TrackStatus = u"Y"_qs;
    EXPECT_EQ(read(m_type), u"10:00"_qs);
}

TEST_F(ClockTest, pitTimersFollowOurStop)
{
    TCompetitorInfo &ours = enter(u"7"_qs);
    setTeamCar(u"7"_qs);
    choose(u"mnuPitLaunchTimer", {u"1:00"_qs, u"10"_qs});
    EXPECT_EQ(read(m_type), u"N/A"_qs);
    choose(u"mnuPitLaunchTimer", {u"45 s"_qs}); // no time: the car must not leave at once
    EXPECT_EQ(m_dialogs.asked.last(),
              u"Error setting Minimum REQUIRED Pit Stop Time, please re-enter"_qs);
    ours.Status = u"In Pit"_qs;
    session.StartTimeOfDay = 36'000'000;
    TSectionTimes &stop = ours.PitStopList.append();
    stop.StartTOD = 36'100'000;
    session.ElapsedSeconds = 149.1;
    EXPECT_EQ(read(u"mnuPitTimer"), u"49"_qs);
    EXPECT_EQ(read(m_type), u"1"_qs);
    EXPECT_EQ(m_clock.background, Lime);
    session.StartDateTime = 45000;
    stop.StartDateTime = 45000 + 100 / SecondsPerDay;
    read(m_type);
    EXPECT_EQ(m_clock.background, m_clock.BaseColor); // an exact entry allows no early start
    session.ElapsedOffset = 600'000; // the clock has stood
    stop.StartTOD += 600'000;
    EXPECT_EQ(read(u"mnuPitTimer"), u"49"_qs);
    ours.Status = u"Active"_qs;
    stop.SectionTime = 61234;
    EXPECT_EQ(read(u"mnuPitTimer"), u"1:01.234"_qs);
    stop.SectionTime = 0; // nobody has told it
    EXPECT_EQ(read(u"mnuPitTimer"), u"N/A"_qs);
}

TEST_F(ClockTest, fuelingTellsWhatTheStintTookWhileOurCarIsInItsBox)
{
    TCompetitorInfo &ours = enter(u"7"_qs);
    setTeamCar(u"7"_qs);
    session.SessionCode = u"RC01"_qs;
    ours.FuelCapacity = 18;
    ours.GreenFuelEconomy = ours.YellowFuelEconomy = 5;
    ours.LapList.resize(4);
    ours.LapList[1].ElapsedTime = 90'000;
    ours.LapList[2].FuelUsed = 4;
    ours.Laps = 3; // the line lies before the boxes
    ours.LapList[3].LapStatus = u"P"_qs;
    ours.Status = u"In Pit"_qs;
    EXPECT_EQ(read(u"mnuFueling").left(14), u"ADD: 4.5 gal ("_qs);
    ours.Status = u"Active"_qs;
    EXPECT_EQ(read(u"mnuFueling").left(14), u"ADD: 0.0 gal ("_qs);
    session.SessionCode = u"RMON"_qs;
    ours.Location.LastTimeLine = u"SF"_qs; // without a crossing: it tells no stops
    EXPECT_EQ(read(u"mnuFueling"), u"N/A"_qs);
}

TEST_F(ClockTest, aWindowKeepsNoReadoutOfItsFormerType)
{
    session.TrackStatus = u"R"_qs;
    session.TimeOfDayText = u"14:00:00"_qs;
    TfrmCustomWindow window;
    window.show();
    window.mnuType.findByName(u"mnuCurrentFlagTime"_qs)->click();
    EXPECT_EQ(window.windowTitle(), u"Current Flag Time"_qs);
    m_dialogs.texts = {QString()};
    window.mnuType.findByName(u"mnuTTGatSF"_qs)->click(); // there is no leader
    EXPECT_EQ(window.clock().text, QString());
    EXPECT_EQ(window.clock().background, WindowColor);
}

TEST_F(ClockTest, theTitleThatTheUserHasChosenHoldsForTheType)
{
    TfrmCustomWindow window;
    window.show();
    m_dialogs.texts = {u"Our race"_qs};
    window.mnuTitle.click();
    session.StartTimeOfDay = 1000; // which the clock tells in its title
    window.refresh();
    EXPECT_EQ(window.windowTitle(), u"Our race"_qs);
    window.mnuType.findByName(u"mnuDate"_qs)->click();
    EXPECT_EQ(window.windowTitle(), u"Date"_qs);
}

TEST_F(ClockTest, aPenaltyBeginsAlsoOnAMapThatIsOutOfView)
{
    session.TrackStatus = u"Y"_qs;
    session.TimeOfDayText = u"14:00:00"_qs;
    QWidget map;
    auto *window = new TfrmCustomWindow;
    window->setParent(&map, Qt::Widget);
    map.show();
    m_dialogs.texts = {QString()};
    window->mnuType.findByName(u"mnuPenaltyClock"_qs)->click();
    map.hide();
    session.TrackStatus = u"G"_qs;
    window->tmrDisplay.onTimer();
    EXPECT_EQ(window->clock().caption, u"Penalty Clock - started at: 14:00:00"_qs);
}

TEST_F(ClockTest, theFirstOneOpensLikeOtherWindowsOverTheMainOne)
{
    TfrmCustomWindow window;
    window.kindName = window.name();
    const Form closed(u"frmOther"_qs); // neither has ever had a place
    window.setSection(u"Clock_0"_qs);
    window.LoadSettings(SettingsFile(MainSettingsFile()));
    EXPECT_FALSE(window.hasPlace()) << "it would hide the menu";
}

TEST_F(ClockTest, aWindowKeepsItsSettingsUnlessItCountsDown)
{
    const QString section = u"Clock_0"_qs;
    const auto stored = [&](const QString &key) {
        return SettingsFile(MainSettingsFile()).integer(section, key, -1);
    };
    TfrmCustomWindow window;
    window.setSection(section);
    window.show();
    m_dialogs.texts = {u"0"_qs, u"50"_qs};
    window.mnuTransparency.click();
    EXPECT_EQ(stored(u"AlphaValue"_qs), 10);
    window.mnuTransparency.click();
    EXPECT_EQ(stored(u"AlphaValue"_qs), 128);
    window.mnuType.findByName(u"mnuRedTime"_qs)->click();
    window.mnuSetDefault.click();

    TfrmCustomWindow next;
    next.setSection(u"Clock_1"_qs);
    next.LoadSettings(SettingsFile(MainSettingsFile()));
    EXPECT_EQ(&next.type(), clockType(u"mnuRedTime"));
    EXPECT_EQ(next.clock().background, Red);

    window.mnuType.findByName(u"mnuPenaltyClock"_qs)->click();
    EXPECT_EQ(&window.type(), clockType(u"mnuRedTime")) << "cancelled";
    m_dialogs.texts = {QString()};
    window.mnuType.findByName(u"mnuPenaltyClock"_qs)->click();
    EXPECT_FALSE(SettingsFile(MainSettingsFile()).hasSection(section));
}
