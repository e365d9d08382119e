#include "Projection.h"
#include "CrossingFixture.h"
#include "Derived.h"
#include "Laps.h"
#include "Printing.h"

#include <random>

namespace {

class Projection : public CrossingFixture
{
protected:
    /// A car that the feed has on a second lap, 40 s after it crossed the line before.
    static TCompetitorInfo &qualifier()
    {
        SessionRecord.RunType = u"Q"_qs;
        SessionRecord.QualifyingLaps = 4;
        TrackRecord.IsOval = true;
        TCompetitorInfo &car = addCar(u"7"_qs);
        car.QualifyingDay = 1; // the feed tells its run
        car.QualifyingLaps = 1;
        drive(car, {{10'000, 20'000, 10'000}, {10'000, 20'000, 10'000}});
        return car;
    }
};

} // namespace

TEST_F(Projection, measuresTheLapInProgressAgainstTheBest)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    car.BestLapNumber = 1;
    car.BestLapTime = car.LapList[1].LapTime;
    car.BestLap = car.LapList[1];
    for (const bool bySections : {false, true}) {
        UseSectionTime = bySections;
        cross(car, u"T1"_qs, qint32(car.LapStartTime) + 29'000);
        UpdateQualifyingOrderFromCrossings(car);
        EXPECT_EQ(car.TimeToLine, 29'000);
        EXPECT_EQ(car.BehindOwnBest, -1'000);
        EXPECT_EQ(car.ProjectedTime, 92'000);
        EXPECT_EQ(car.TrackProgressKey, 92'000);
    }
    car.Status = u"In Pit"_qs;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedTime, 0);
    EXPECT_EQ(car.TrackProgressKey, 93'000);
}

TEST_F(Projection, aNewBestLapCountsBeforeTheNextLineAlsoForOthers)
{
    const auto takeBest = [](TCompetitorInfo &car) {
        car.BestLapNumber = car.Laps;
        car.BestLap = car.LapList[car.Laps];
        car.BestLapTime = car.BestLap.LapTime;
        MarkResultsChanged();
        Ensure(Derived::TrackProgress);
    };
    TCompetitorInfo &leader = addCar(u"1"_qs), &car = addCar(u"7"_qs);
    for (TCompetitorInfo *each : {&leader, &car}) {
        drive(*each, {{30'000, 31'000, 32'000}});
        takeBest(*each);
    }
    drive(leader, {{29'000, 30'000, 31'000}});
    cross(car, u"T1"_qs, qint32(car.LapStartTime) + 30'000);
    for (TCompetitorInfo *each : {&leader, &car})
        UpdateQualifyingOrderFromCrossings(*each);
    EXPECT_EQ(car.BehindReference, 0);
    EXPECT_EQ(leader.ProjectedTime, 93'000);
    takeBest(leader);
    EXPECT_EQ(car.BehindReference, 1'000);
    EXPECT_EQ(leader.ProjectedTime, 90'000);
}

TEST_F(Projection, knowsTheFirstLapBeforeItsRecordComes)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    car.Laps = 0;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedTime, 93'000);
}

TEST_F(Projection, goesByNoStopWhereTheBestLapWasNotSeen)
{
    DefaultLap = {};
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}});
    car.BestLapTime = 93'000;
    for (const auto &[flag, stood, projected] :
         {std::tuple(u"G"_qs, 0, 93'000), {u"G"_qs, 40'000, -1}, {u"Y"_qs, 40'000, 133'000}}) {
        SessionRecord.TrackStatus = flag;
        cross(car, u"T1"_qs, qint32(car.LapStartTime) + 30'000 + stood);
        UpdateQualifyingOrderFromCrossings(car);
        EXPECT_EQ(car.ProjectedTime, projected);
    }
}

TEST_F(Projection, takesWhatIsKnownWhenTheCarHasNoBestLap)
{
    SessionRecord.RunType = u"P"_qs;
    TCompetitorInfo &leader = addCar(u"1"_qs);
    leader.BestLapTime = 90'000;
    LiveOrder = {{}, {0, 0}, {1, 0}};
    TCompetitorInfo &car = addCar(u"7"_qs);
    car.Position = 2;
    cross(car, u"SF"_qs, 1'000);
    cross(car, u"T1"_qs, 31'000);
    DefaultLap = {};
    const auto project = [&] {
        UpdateQualifyingOrderFromCrossings(car);
        Ensure(Derived::TrackProgress);
        return std::pair(car.ProjectedTime, car.TrackProgressPosition);
    };
    EXPECT_EQ(project(), std::pair(-1, 0)) << "nothing known is no reason for a place";
    DefaultLap.LapTime = 88'000;
    EXPECT_EQ(project(), std::pair(-1, 0)) << "not measured up to here";
    DefaultLap.Crossings.resize(TrackRecord.TimeLines.size());
    DefaultLap.Crossings[car.Location.LastTimeLineIndex].ElapsedTime = 20'000;
    EXPECT_EQ(project(), std::pair(-1, 0)) << "too soon after the line";
    DefaultLap.Crossings[car.Location.LastTimeLineIndex].ElapsedTime = 29'000;
    EXPECT_EQ(project(), std::pair(91'034, 2)) << "slower all the way round";
    car.BestLapTime = 84'000; // told without its crossings, as to who joins later
    EXPECT_EQ(project(), std::pair(86'319, 2));
    car.BestLapTime = 120'000;
    car.BestLap.TrackStatus = u"R"_qs;
    EXPECT_EQ(project(), std::pair(91'034, 2)) << "its only lap was a slow one";
    EXPECT_EQ(car.BehindOwnBest, 91'034 - 120'000);
    car.ClassIndex = FindOrAddClass(u"GT4"_qs, true);
    ClassList[car.ClassIndex].BestLapTime = 115'000;
    EXPECT_EQ(project(), std::pair(110'455, 2)) << "it wasn't slow for its class";
    car.BestLapTime = 0;
    leader.BestLapTime = 0;
    EXPECT_EQ(project(), std::pair(91'034, 1)) << "any time is better than none";
    leader.BestLapTime = 90'000;
    car.Laps = 2;
    car.LapList.resize(4);
    car.LapList[1].LapTime = 95'000;
    car.PriorCar = car.Number; // alone on the track
    car.GapOnTrack = 95'000;
    EXPECT_EQ(project(), std::pair(95'000, 2));
}

/// That of another day, when it was wet.
TEST_F(Projection, ofLapOneGoesByTheStoredLapAsTheLeaderRenewsIt)
{
    DefaultLap = {};
    DefaultLap.SectionTimes.resize(TrackRecord.Sections.size());
    DefaultLap.Crossings.resize(TrackRecord.TimeLines.size());
    for (int section = 0; section < 3; ++section) {
        DefaultLap.SectionTimes[section].SectionTime = 40'000;
        DefaultLap.Crossings[section].ElapsedTime = section * 40'000;
    }
    TCompetitorInfo &leader = addCar(u"1"_qs), &car = addCar(u"7"_qs);
    leader.Position = 1;
    cross(leader, u"SF"_qs, 1'000);
    cross(leader, u"T1"_qs, 31'000);
    cross(leader, u"T2"_qs, 61'000);
    cross(car, u"SF"_qs, 2'000);
    cross(car, u"T1"_qs, 32'000);
    cross(car, u"T2"_qs, 62'000);
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedTime, 100'000);
}

TEST_F(Projection, wayOutOfThePitsIsNoMeasure)
{
    SessionRecord.RunType = u"P"_qs;
    DefaultLap = {};
    for (const bool isOval : {false, true}) {
        TrackRecord.IsOval = isOval;
        TCompetitorInfo &car = addCar(isOval ? u"7"_qs : u"8"_qs);
        cross(car, u"PO"_qs, 500);
        EXPECT_TRUE(isOnOutLap(car));
        drive(car, {{40'000, 40'000, 40'000}});
        const auto projectedAt = [&car](const QString &line, qint32 time) {
            cross(car, line, qint32(car.LapStartTime) + time);
            UpdateQualifyingOrderFromCrossings(car);
            return car.ProjectedTime;
        };
        EXPECT_EQ(projectedAt(u"T1"_qs, 30'000), -1);
        EXPECT_EQ(projectedAt(u"T2"_qs, 60'000), -1);
        projectedAt(u"SF"_qs, 90'000);
        EXPECT_EQ(projectedAt(u"T1"_qs, 29'000), 89'000);
    }
}

TEST_F(Projection, firstFlyingLapIsNoOutLapThoughItIsntCountedYet)
{
    SessionRecord.RunType = u"P"_qs;
    TCompetitorInfo &car = addCar(u"7"_qs);
    for (const auto &[line, isOut] :
         {std::pair(u"PO"_qs, true), {u"T1"_qs, true}, {u"SF"_qs, false}, {u"T1"_qs, false}}) {
        cross(car, line, qint32(car.LastLineTime) + 30'000);
        EXPECT_EQ(isOnOutLap(car), isOut) << qPrintable(line);
    }
    EXPECT_EQ(car.Laps, 0);
}

TEST_F(Projection, keepsTheBestLapBetweenAnyTwoPassagesOfALine)
{
    TCompetitorInfo &car = addCar(u"7"_qs);
    drive(car, {{30'000, 31'000, 32'000}, {31'000, 31'000, 30'000}});
    cross(car, u"T1"_qs, qint32(car.LapStartTime) + 29'000);
    UpdateQualifyingOrderFromCrossings(car);
    cross(car, u"T2"_qs, qint32(car.LapStartTime) + 29'000 + 40'000);
    UpdateQualifyingOrderFromCrossings(car);
    const TLapTimes &best = car.BestRollingLapRecord;
    EXPECT_EQ(best.LapTime, 90'000);
    EXPECT_EQ(times(best), std::vector<qint32>({29'000, 31'000, 30'000, 0, 0}));
    EXPECT_EQ(best.Crossings[FindOrAddTimeLine(u"T1"_qs, false)].Lap, 3);
    EXPECT_EQ(best.Crossings[FindOrAddTimeLine(u"T2"_qs, false)].Lap, 2);
}

TEST_F(Projection, addsUpTheLapsOfAQualifyingRunOnAnOval)
{
    TCompetitorInfo &car = qualifier();
    car.QualifyingLaps = 2;
    car.QualifyingTime = 80'000;
    QualifyingOrder = {{}};
    for (qint32 total : {159'000, 161'000, 170'000}) {
        TCompetitorInfo &other = addCar(QString::number(total));
        other.QualifyingDay = 1;
        other.QualifyingLaps = 4;
        other.QualifyingTime = total;
        QualifyingOrder.append({CompetitorList.size() - 1, 4});
    }
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedQualifyingTotal, 160'000);
    EXPECT_EQ(car.TrackProgressPosition, 2);
    EXPECT_EQ(car.ProjectedPosition, -1) << "there is no log";
    car.QualifyingTime = 100'000;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.TrackProgressPosition, 4) << "behind all";
    car.QualifyingLaps = 0;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedQualifyingTotal, 0) << "it has only warmed up";
    car.BestLapNumber = 1;
    car.BestLap = car.LapList[1];
    car.BestLapTime = car.BestLap.LapTime;
    car.QualifyingTime = 0;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedQualifyingTotal, 0) << "that was its best lap";
    car.LastPitLap = 1;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedQualifyingTotal, 160'000) << "as in its former run";
    car.QualifyingLaps = 2;
    car.Status = u"In Pit"_qs;
    UpdateQualifyingOrderFromCrossings(car);
    EXPECT_EQ(car.ProjectedQualifyingTotal, 0) << "the run was given up";
}

TEST_F(Projection, ranksCarsAtALineAsTheLogDoes)
{
    openTables();
    TCompetitorInfo &car = qualifier();
    std::mt19937 random(1);
    // Some feeds don't tell totals; then a restart, and the log is read back.
    for (const bool hasTotals : {true, false, true}) {
        LineCrossingLogTable.clear();
        CompetitorNumbersChanged();
        for (int i = 0; i < 30; ++i) {
            car.Number = QString::number(i);
            FindOrAddCompetitor(car.Number);
            car.QualifyingTime = qint32(random() % 100'000);
            const qint64 total = car.QualifyingTime + car.LastLineTime - car.LapStartTime;
            LineCrossingLogTable.insert(
                {{"SessionCode", SessionRecord.SessionCode},
                 {"Number", car.Number},
                 {"TimeLine", car.Location.LastTimeLine},
                 {"Lap", car.CurrentLap},
                 {"TrackStatus", u"G"},
                 {"QTimeToLine", hasTotals ? SqlValue(total) : SqlValue()}});
            UpdateQualifyingOrderFromCrossings(car);
            Query rows = LineCrossingLogTable.select(u"ORDER BY QTimeToLine, IDX"_qs);
            int place = 1;
            while (rows.next() && rows.text("Number") != car.Number)
                ++place;
            ASSERT_EQ(car.ProjectedPosition, place) << i;
        }
    }
}
