#include "Road.h"
#include "CrossingFixture.h"
#include "Derived.h"
#include "RunningOrders.h"
#include "Silence.h"
#include "Track.h"
#include "Vocabulary.h"

namespace {

/// A lap of three sections, 30 s each.
class Road : public CrossingFixture
{
protected:
    Road()
    {
        FindSpecialLines();
        for (const QString &line : {PitInLine, PitOutLine})
            TrackRecord.TimeLines[FindOrAddTimeLine(line, false)].IsPitLine = true;
    }
    static TCompetitorInfo &start(const QString &number, qint32 time, int laps,
                                  qint32 section = 30'000)
    {
        CompetitorList.reserve(10);
        TCompetitorInfo &car = addCar(number);
        cross(car, u"SF"_qs, time);
        for (int lap = 0; lap < laps; ++lap)
            drive(car, {{section, section, section}});
        car.BestLapTime = car.LastLapTime = 3 * section;
        return car;
    }
    static void setNow(double seconds) { SessionRecord.ElapsedSeconds = seconds; }
    static qint64 gap(const TCompetitorInfo &car, const TCompetitorInfo &other)
    {
        MarkChanged(Derived::Ways);
        return roadGap(car, other).value_or(-1);
    }
};

TEST_F(Road, gapsAreMeasuredAtTheLinesAndChangeAsTheCarsDrive)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &next = start(u"2"_qs, 6'000, 2);
    const TCompetitorInfo &slow = start(u"3"_qs, 1'000, 2, 33'000);
    setNow(186);
    EXPECT_EQ(gap(next, car), 5'000);
    EXPECT_EQ(gap(car, next), 85'000);
    setNow(230);
    EXPECT_EQ(gap(next, car), 5'000) << "both are late";
    cross(car, u"T1"_qs, 211'000);
    setNow(199 + 16.5);
    EXPECT_EQ(gap(slow, car), 18'000 + 1'500) << "half a section later";
    EXPECT_EQ(roadGapAtLine(slow, car), 18'000);
}

TEST_F(Road, aLineWhereTheCarAheadWasNotSeenTellsOfNoLapBetweenThem)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &next = start(u"2"_qs, 6'000, 2);
    cross(next, u"T1"_qs, 216'000);
    cross(car, u"T2"_qs, 241'000);
    setNow(241);
    EXPECT_EQ(gap(next, car), 5'000);
    EXPECT_EQ(gap(car, next), 85'000);
}

TEST_F(Road, whileTheFeedIsSilentTheCarsDriveOn)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &next = start(u"2"_qs, 6'000, 2);
    setNow(205);
    setElapsedSeconds(215);
    cross(next, u"T1"_qs, 216'000);
    setNow(230);
    EXPECT_EQ(gap(next, car), 5'000);
    EXPECT_EQ(gap(car, next), 85'000);
    EXPECT_EQ(passedUnseen(car)->ago, 19'000);
    EXPECT_FALSE(passedUnseen(next));
    SortByTrackProgress();
    EXPECT_EQ(car.TrackProgressPosition, 1) << "only the next one was seen at that line";
}

TEST_F(Road, whoWasUnseenForManyLapsIsWhereItsLastLapTells)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &stopped = start(u"2"_qs, 1'000, 0);
    for (const auto &[line, second] : {std::pair(u"T1"_qs, 31),
                                       {u"T2"_qs, 61},
                                       {u"PI"_qs, 90},
                                       {u"PO"_qs, 130},
                                       {u"T1"_qs, 160},
                                       {u"T2"_qs, 190}})
        cross(stopped, line, 1000 * second);
    setNow(200);
    setElapsedSeconds(1'120);
    for (TCompetitorInfo *each : {&car, &stopped}) {
        each->Laps = 12;
        each->CurrentLap = 13;
        each->LapList.growTo(14);
        each->LapList[12].ElapsedTime = each->ElapsedTime = 1'080'000;
        MarkChanged(Derived::Ways);
        EXPECT_EQ(passedUnseen(*each)->ago, 10'000) << "since T1";
    }
}

TEST_F(Road, whoComesOutOfThePitsIsAtOnceWhereItIs)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &next = start(u"2"_qs, 6'000, 2);
    cross(next, u"T1"_qs, 216'000);
    cross(car, u"PI"_qs, 180'500);
    car.Status = CarStatus::InPits;
    setNow(220);
    EXPECT_EQ(gap(next, car), 56'000) << "until it comes to the pits";
    EXPECT_EQ(gap(car, next), 34'000);
    cross(car, u"PO"_qs, 221'000);
    car.Status = CarStatus::Active;
    setNow(221);
    EXPECT_EQ(gap(car, next), 35'000);
    EXPECT_EQ(gap(next, car), 55'000);

    car.LastPitLap = car.Laps + 1;
    TrackPositionOrder = {{-1}, {0}, {1}};
    next.TrackPosition = 2;
    next.GapOnTrack = 70'000;
    next.PriorCar = u"3"_qs;
    EXPECT_EQ(gapToCarAhead(next), 55'000) << "not to who was ahead at T1";
    next.PriorCar = car.Number;
    EXPECT_EQ(gapToCarAhead(next), 70'000) << "as measured there";

    car.LastPitLap = 0;
    TCompetitorInfo &prior = start(u"3"_qs, 2'000, 2);
    next.PriorCar = prior.Number;
    EXPECT_EQ(gapToCarAhead(next), 70'000) << "it may have been overtaken";
    prior.Status = CarStatus::InPits;
    EXPECT_EQ(gapToCarAhead(next), 55'000) << "it has gone into the pits since";
}

TEST_F(Road, whoIsSlowOnItsWayOutOfThePitsIsSoUntilTheControlLine)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &standing = start(u"2"_qs, 6'000, 2);
    cross(standing, u"PI"_qs, 190'000);
    standing.Status = CarStatus::InPits;
    for (const auto &[line, second] :
         {std::pair(u"PI"_qs, 181), {u"PO"_qs, 210}, {u"T1"_qs, 240}, {u"T2"_qs, 276}})
        cross(car, line, 1000 * second);
    setNow(286);
    EXPECT_EQ(gap(car, standing), 26'000) << "36 s for the section, as for the last one";
    cross(car, u"SF"_qs, 312'000);
    setNow(322);
    EXPECT_EQ(gap(car, standing), 80'000);
}

TEST_F(Road, whenRainBeginsEverybodyIsSlower)
{
    for (int number = 0; number < 5; ++number) {
        TCompetitorInfo &car = start(QString::number(number), 1'000 + number * 7'000, 2);
        cross(car, u"T1"_qs, car.Location.LastCrossingTime + 36'000);
    }
    cross(CompetitorList[0], u"T2"_qs, 253'000);
    setNow(260);
    EXPECT_EQ(gap(CompetitorList[4], CompetitorList[0]), 28'000) << "it takes 36 s to T2, too";
    SessionRecord.RunType = u"P"_qs;
    EXPECT_EQ(gap(CompetitorList[4], CompetitorList[0]), 25'000) << "the others have backed off";
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.TrackStatus = u"K"_qs;
    EXPECT_EQ(gap(CompetitorList[4], CompetitorList[0]), 25'000) << "the others roll home";
    SessionRecord.TrackStatus = u"G"_qs;
    FlagPeriods = {{.TrackStatus = u"G"_qs},
                   {.TrackStatus = u"Y"_qs, .StartTime = 210'000},
                   {.TrackStatus = u"G"_qs, .StartTime = 216'000}};
    EXPECT_EQ(gap(CompetitorList[4], CompetitorList[0]), 25'000) << "that was a short caution";
}

TEST_F(Road, aStopEndsBetweenTheCarsThatComeByMeanwhile)
{
    const TCompetitorInfo &us = start(u"1"_qs, 61'000, 2), &ahead = start(u"2"_qs, 41'000, 2);
    const TCompetitorInfo &behind = start(u"3"_qs, 71'000, 2);
    const TCompetitorInfo &slow = start(u"4"_qs, 33'000, 2, 33'000); // 10 s ahead
    std::vector<const TCompetitorInfo *> cars{&ahead, &behind};
    setNow(251);
    MarkChanged(Derived::Ways);
    const auto neighbours = [&](qint64 lost) {
        const Rejoin place = placeAfterStop(us, lost, cars);
        return place.ahead->Number + u' ' + place.behind->Number;
    };
    EXPECT_EQ(neighbours(5'000), u"1 3"_qs);
    EXPECT_EQ(neighbours(40'000), u"3 2"_qs);
    EXPECT_EQ(neighbours(80'000), u"2 3"_qs);
    cars.push_back(&slow);
    EXPECT_EQ(neighbours(85'000), u"2 4"_qs) << "it comes round after its own lap";
}

TEST_F(Road, whoStandsOnTheTrackIsNoNeighbourAfterAStop)
{
    TCompetitorInfo &standing = start(u"1"_qs, 1'000, 2);
    standing.Location.CurrentSectionIndex = 0; // behind the control line
    TCompetitorInfo &us = start(u"2"_qs, 6'000, 2);
    const TCompetitorInfo &other = start(u"3"_qs, 11'000, 2);
    DefaultLap = standing.LapList[2];
    TrackRecord.TimeLines[FindOrAddTimeLine(u"T1"_qs, false)].LastCrossingElapsed = 216'000;
    cross(us, u"T1"_qs, 216'000);
    setNow(230);
    MarkChanged(Derived::Ways);
    const Rejoin place =
        placeAfterStop(us, 50'000, std::array<const TCompetitorInfo *, 2>{&standing, &other});
    EXPECT_EQ(place.behind->Number, u"3"_qs);
    EXPECT_EQ(place.ahead->Number, u"3"_qs);
}

TEST_F(Road, whoStandsOnTheTrackIsLessThanALapAway)
{
    TCompetitorInfo &standing = start(u"1"_qs, 1'000, 2), &car = start(u"2"_qs, 6'000, 2);
    DefaultLap = standing.LapList[2];
    DefaultLap.Crossings = {};
    cross(standing, u"T1"_qs, 211'000);
    standing.Location.CurrentSectionIndex = 1; // behind that line
    cross(car, u"T1"_qs, 216'000);
    const struct
    {
        QString line;
        int second;
        qint64 there, back;
    } passages[] = {{u"T2"_qs, 246, 70'000, 20'000},
                    {u"SF"_qs, 276, 40'000, 50'000},
                    {u"T1"_qs, 306, 10'000, 80'000},
                    {u"T2"_qs, 336, 70'000, 20'000}};
    for (const auto &[line, second, there, back] : passages) {
        cross(car, line, second * 1000);
        TrackRecord.TimeLines[FindOrAddTimeLine(u"T2"_qs, false)].LastCrossingElapsed = 246'000;
        setNow(second + 20);
        EXPECT_EQ(gap(car, standing), there) << second;
        EXPECT_EQ(gap(standing, car), back) << second;
    }
}

TEST_F(Road, underRedTheGapsAreThoseOfCarsThatRollOn)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &next = start(u"2"_qs, 6'000, 2);
    FlagPeriods = {{.TrackStatus = u"G"_qs}, {.TrackStatus = u"R"_qs, .StartTime = 200'000}};
    SessionRecord.TrackStatus = u"R"_qs;
    cross(car, u"T1"_qs, 221'000);
    cross(next, u"T1"_qs, 229'000);
    for (const int second : {229, 400}) {
        setNow(second);
        EXPECT_EQ(gap(next, car), 8'000);
        EXPECT_GT(gap(car, next), 60'000);
    }
    cross(car, u"PI"_qs, 300'000);
    car.Status = CarStatus::InPits;
    MarkChanged(Derived::Ways);
    EXPECT_EQ(nearestRoadGap(next, car), 60'000) << "it comes to the pits, too";

    const TCompetitorInfo &standing = start(u"3"_qs, 150'000, 0);
    EXPECT_EQ(gap(car, standing), 50'000) << "in its first lap nobody knows how far it rolls";
}

TEST_F(Road, aStopBehindTheSafetyCarEndsInFrontOfTheQueue)
{
    SessionRecord.TrackStatus = u"Y"_qs;
    const TCompetitorInfo &first = start(u"1"_qs, 31'000, 2, 43'000);
    const TCompetitorInfo &us = start(u"2"_qs, 61'000, 2, 40'000); // 12 s behind
    const TCompetitorInfo &last = start(u"3"_qs, 83'000, 2, 37'000); // has caught up, 4 s behind us
    setNow(305);
    MarkChanged(Derived::Ways);
    const Rejoin place = placeAfterStop(us, 45'000, std::array{&first, &last});
    EXPECT_EQ(place.ahead->Number, u"3"_qs);
    EXPECT_EQ(place.behind->Number, u"1"_qs);
}

TEST_F(Road, behindTheSafetyCarTheFieldClosesUp)
{
    TCompetitorInfo &first = start(u"1"_qs, 1'000, 1), &next = start(u"2"_qs, 4'000, 1);
    TCompetitorInfo &late = start(u"3"_qs, 31'000, 1);
    SessionRecord.TrackStatus = u"Y"_qs;
    SessionRecord.FlagStartSeconds = 121;
    cross(first, u"T1"_qs, 122'000);
    cross(next, u"T1"_qs, 125'000);
    cross(late, u"T1"_qs, 151'000);
    cross(first, u"T2"_qs, 176'000);
    cross(next, u"T2"_qs, 177'000);
    cross(late, u"T2"_qs, 187'000);
    setNow(205);
    EXPECT_EQ(gap(next, first), 1'000);
    EXPECT_EQ(gap(late, next), 6'400) << "10 s at T2, 1 s at the next line";
    SessionRecord.TrackStatus = u"G"_qs;
    SessionRecord.FlagStartSeconds = 205;
    setNow(219);
    EXPECT_NEAR(double(gap(late, next)), 4'300, 100) << "at speed it takes less time";
}

TEST_F(Road, aLongCautionDoesNotHideHowFastACarIsAtSpeed)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2);
    SessionRecord.TrackStatus = u"Y"_qs;
    for (int lap = 3; lap < 10; ++lap) {
        drive(car, {{60'000, 60'000, 60'000}});
        car.LapList[lap].TrackStatus = u"Y"_qs;
    }
    car.Location.LastCrossingDateTime = 1; // else its average tells
    setNow(1'441);
    EXPECT_EQ(roadLap(car), 180'000);
    SessionRecord.TrackStatus = u"G"_qs;
    EXPECT_EQ(roadLap(car), 90'000);
}

TEST_F(Road, whoStopsBehindTheSafetyCarIsFasterThanTheQueueUntilItReachesIt)
{
    TCompetitorInfo &first = start(u"1"_qs, 1'000, 1), &next = start(u"2"_qs, 4'000, 1);
    TCompetitorInfo &late = start(u"3"_qs, 31'000, 1), &stopped = start(u"4"_qs, 35'000, 1);
    SessionRecord.TrackStatus = u"Y"_qs;
    SessionRecord.FlagStartSeconds = 121;
    for (const auto &[car, t1, t2] :
         {std::tuple(&first, 122, 176), {&next, 125, 177}, {&late, 151, 187}}) {
        cross(*car, u"T1"_qs, t1 * 1000);
        cross(*car, u"T2"_qs, t2 * 1000);
    }
    cross(stopped, u"PI"_qs, 160'000);
    cross(stopped, u"PO"_qs, 200'000);
    setNow(230);
    EXPECT_EQ(gap(stopped, late), 84'000) << "as long as that one took until T2";
}

TEST_F(Road, whereOnlyLapsAreToldAStopShowsAtTheNextLine)
{
    TCompetitorInfo &ahead = start(u"1"_qs, 1'000, 0), &us = start(u"2"_qs, 6'000, 0);
    for (const int second : {91, 181, 311}) // the last lap with a stop
        cross(ahead, u"SF"_qs, second * 1000);
    for (const int second : {96, 186, 276})
        cross(us, u"SF"_qs, second * 1000);
    for (TCompetitorInfo *car : {&ahead, &us})
        car->Location.LastCrossingDateTime = 0;
    setNow(312);
    EXPECT_EQ(gap(ahead, us), 35'000);
    EXPECT_EQ(gap(us, ahead), 55'000) << "not the 95 s before the stop";
}

TEST_F(Road, whereThePitLaneIsToldButNoSectionsALongerLapIsRain)
{
    const auto gapAfterLapOf = [](int second) {
        CompetitorList.clear();
        for (int car = 0; car < 6; ++car) {
            const int begun = 1 + car * 10;
            start(QString::number(car), begun * 1'000, 0).Location.LastCrossingDateTime = 1;
            for (const int driven : {90, 180, 180 + second})
                cross(CompetitorList[car], u"SF"_qs, (begun + driven) * 1'000);
        }
        setNow(180 + second + 52);
        return gap(CompetitorList[0], CompetitorList[5]);
    };
    EXPECT_EQ(gapAfterLapOf(108), 58'000);
    EXPECT_EQ(gapAfterLapOf(180), 40'000) << "they were two, and nobody saw the end of the first";
}

TEST_F(Road, whereOnlyLapsAreToldManyStopsAreNoRain)
{
    const auto drive = [](const QString &number, const std::vector<int> &seconds) {
        TCompetitorInfo &car = start(number, 1'000, 0);
        for (const int second : seconds)
            cross(car, u"SF"_qs, second * 1000);
        car.Location.LastCrossingDateTime = 0;
    };
    drive(u"1"_qs, {91, 181, 271});
    drive(u"2"_qs, {96, 186});
    for (int number = 3; number < 8; ++number)
        drive(QString::number(number), {91, 221}); // with a stop
    setNow(274);
    EXPECT_EQ(gap(CompetitorList[1], CompetitorList[0]), 5'000);
}

TEST_F(Road, whoHasFinishedKeepsItsGapOnTheWayHome)
{
    TCompetitorInfo &car = start(u"1"_qs, 1'000, 2), &next = start(u"2"_qs, 6'000, 2);
    for (TCompetitorInfo *each : {&car, &next}) {
        each->CurrentLap = each->Laps; // no further one begins
        each->TrackStatus = u"K"_qs;
    }
    for (const int second : {186, 220, 300}) {
        setNow(second);
        EXPECT_EQ(gap(next, car), 5'000);
        EXPECT_EQ(gap(car, next), 85'000);
    }
}

} // namespace
