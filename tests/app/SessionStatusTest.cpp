/*
 * Checks what sessionStatus makes of the session record: a row of clock and lap texts, and the
 * flag shown with them. The fixture puts one leading car with 30 laps and an hour of race into the
 * global model; each test then changes a few fields and calls sessionStatus again. The texts are
 * read by index: 1 elapsed, 2 to go, 3 green, 4 yellow, 5 red. As the model is global, it is reset
 * both before and after a test.
 */
#include "SessionStatus.h"

#include "Cars.h"
#include "DateTimes.h"
#include "Printing.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

namespace {

class SessionStatusTest : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        addCar(u"7"_qs).Laps = 30;
        LiveOrder.resize(2);
        // Places count from 1, so one car needs two entries; place 1 refers to competitor 0.
        LiveOrder[1] = {0, 30};
        TSessionInfo &session = SessionRecord;
        session.SessionCode = u"RMON"_qs;
        session.RunType = u"R"_qs;
        session.SessionStatus = u"In Progress"_qs;
        session.RaceTimeText = u"1:00:00.5"_qs;
        session.ElapsedSeconds = 3600;
        // The present flag is 60 s old (3600 - 3540). The expected times rest on this: 3000 s of
        // green become 51:00 while green still runs and stay 50:00 otherwise.
        session.FlagStartSeconds = 3540;
        session.GreenTime = 3000;
        session.YellowTime = 540;
        session.YellowLaps = 4;
        session.RaceLaps = 90;
    }
    void TearDown() override { ResetModel(); }
};

} // namespace

TEST_F(SessionStatusTest, clocksAndLapsFollowTheFlag)
{
    struct Case
    {
        const char16_t *flag, *former, *runType;
        const char16_t *texts; ///< elapsed, to go, green, yellow, red
        const char16_t *panel;
    };
    // In a race 90 - 30 = 60 laps are to go; the white flag leaves one, whatever RaceLaps says,
    // and the checkered flag none. Yellow reads in laps while the race runs, but in time after its
    // end and in practice, where 540 s + 60 s give 10:00.
    static constexpr Case cases[] = {
        {u"G", u"", u"R", u"1:00:00|60 / 90|51:00|4 L|0", u"GREEN"},
        {u"Yellow", u"", u"R", u"1:00:00|60 / 90|50:00|4 L|0", u"YELLOW"},
        {u"W", u"G", u"R", u"1:00:00|*1 / 31*|51:00|4 L|0", u"GREEN"},
        {u"K", u"G", u"R", u"1:00:00|*0 / 30*|50:00|9:00|0", u"CHECKERED"},
        {u"C", u"K", u"R", u"1:00:00|*0 / 30*|50:00|9:00|0", u"COLD"},
        {u"R", u"", u"P", u"1:00:00|30:00|50:00|9:00|1:00", u"RED"},
        {u"Y", u"", u"P", u"1:00:00|30:00|50:00|10:00|0", u"YELLOW"},
    };
    SessionRecord.TimeToGoText = u"30:00"_qs;
    for (const Case &expected : cases) {
        SessionRecord.TrackStatus = QString::fromUtf16(expected.flag);
        SessionRecord.PreviousTrackStatus = QString::fromUtf16(expected.former);
        SessionRecord.RunType = QString::fromUtf16(expected.runType);
        const SessionStatus status = sessionStatus(SessionRecord, {});
        const QStringList texts(status.texts.begin() + 1, status.texts.end());
        EXPECT_EQ(texts.join(u'|'), QString::fromUtf16(expected.texts))
            << SessionRecord.TrackStatus.toStdString();
        EXPECT_EQ(status.flag, QString::fromUtf16(expected.panel));
    }
    // The loop left a practice under yellow, and both checks below build on that.
    SessionRecord.TimeToGoText = u"0"_qs;
    EXPECT_EQ(sessionStatus(SessionRecord, {}).texts[2], QString()) << "a practice without a limit";
    SessionRecord.TimeLimitSeconds = 1800;
    EXPECT_EQ(sessionStatus(SessionRecord, {}).texts[2], u"0"_qs) << "its time is up";
}

TEST_F(SessionStatusTest, whatTheFilterKeepsOutDoesNotLookAsIfNothingRan)
{
    SessionRecord.SessionStatus = u"Waiting to Begin"_qs;
    EXPECT_EQ(sessionStatus(SessionRecord, {}).flag, u"Waiting to Begin"_qs);
    // A track status that is no flag is shown as it stands, in preference to the session status.
    SessionRecord.TrackStatus = u"SESSION RC01 FILTERED"_qs;
    EXPECT_EQ(sessionStatus(SessionRecord, {}).flag, SessionRecord.TrackStatus);
}

TEST_F(SessionStatusTest, aRaceOverTimeShowsTheLapsItWillTake)
{
    SessionRecord.TrackStatus = u"G"_qs;
    SessionRecord.RaceLaps = SessionRecord.LapsToGo = 0;
    SessionRecord.TimeLimitSeconds = 7200;
    SessionRecord.TimeToGoSeconds = 3600;
    SessionRecord.LeaderLaps = 31;
    SessionRecord.ProjectedLeaderLaps = 30;
    LeaderLapTime = 120'000;
    // The 7200 s limit less 3590 s leaves 3610 s, which holds thirty laps of 120 s. With the 30
    // laps done this gives 60 in all.
    CompetitorList[0].ElapsedTime = 3'590'000;
    const StatusOptions options{.timeDistanceRace = true};
    EXPECT_EQ(sessionStatus(SessionRecord, options).texts[2], u"*30 / 60*"_qs);
    SessionRecord.TrackStatus = u"R"_qs;
    EXPECT_EQ(sessionStatus(SessionRecord, options).texts[2], u"*30 / 60*"_qs);
    SessionRecord.ElapsedSeconds = 7500; // the time ran out while the cars stood
    EXPECT_EQ(sessionStatus(SessionRecord, options).texts[2], u"*0 / 30*"_qs);
    // Once the leader's own time is past the limit, the total is dropped too.
    CompetitorList[0].ElapsedTime = 7'201'000;
    SessionRecord.TimeToGoSeconds = 0;
    EXPECT_EQ(sessionStatus(SessionRecord, options).texts[2], u"*0*"_qs);

    SessionRecord.TimeLimitSeconds = 0; // it goes over a distance
    SessionRecord.RaceLaps = 90;
    EXPECT_EQ(sessionStatus(SessionRecord, options).texts[2], u"60 / 90"_qs);

    // Over a time, before the first lap.
    SessionRecord.RaceLaps = SessionRecord.ProjectedLeaderLaps = LeaderLapTime = 0;
    SessionRecord.TimeToGoText = u"1:59:00"_qs;
    SessionRecord.TimeToGoSeconds = 7140;
    for (const bool isTimed : {false, true})
        EXPECT_EQ(sessionStatus(SessionRecord, {.timedRace = isTimed}).texts[2], u"1:59:00"_qs);
    SessionRecord.ProjectedLeaderLaps = 30; // with the one that the leader is on
    EXPECT_EQ(sessionStatus(SessionRecord, {.timedRace = true}).texts[2], u"*30 / 60*"_qs);
}

TEST_F(SessionStatusTest, whoJoinsLateSeesNoFlagTimes)
{
    SessionRecord.TrackStatus = u"G"_qs;
    EXPECT_EQ(sessionStatus(SessionRecord, {}).texts[3], u"51:00"_qs);
    SessionRecord.JoinedSeconds = 3'500;
    for (const size_t column : {3u, 4u, 5u})
        EXPECT_EQ(sessionStatus(SessionRecord, {}).texts[column], QString());
    SessionRecord.SessionCode = u"RAC1"_qs; // the other feeds tell them
    EXPECT_EQ(sessionStatus(SessionRecord, {}).texts[3], u"51:00"_qs);
}

TEST_F(SessionStatusTest, theWallClockRunsOnUnderARedFlag)
{
    TSessionInfo &session = SessionRecord;
    session.TrackStatus = u"R"_qs;
    session.StartDateTime = 45000;
    // The wall clock is 4200 s past the start while the session clock stands at 3600 s. Red is
    // therefore 4200 - 3540 = 660 s, or 11:00, and not the one minute that the session clock would
    // give.
    session.CurrentDateTime = 45000 + 4200 / SecondsPerDay;
    EXPECT_EQ(sessionStatus(session, {}).texts[5], u"11:00"_qs);
    EXPECT_EQ(sessionStatus(session, {.sessionTime = true}).texts[1], u"1:10:00"_qs);
    EXPECT_EQ(sessionStatus(session, {.sessionTime = true}).texts[5], u"11:00"_qs);
    session.RedTime = 600; // the session's clock stood under a former one
    // RedTime is in seconds, this offset in milliseconds. 600 s of former red and 4200 - 600 -
    // 3540 = 60 s of the present one give 660 s again.
    session.ElapsedOffset = 600'000;
    EXPECT_EQ(sessionStatus(session, {}).texts[5], u"11:00"_qs);
}
