#include "RunType.h"

#include "Derived.h"
#include "DisplayView.h"
#include "FlagSeconds.h"
#include "FlagStamps.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "Registry.h"
#include "RunDescription.h"
#include "RunningOrders.h"
#include "Vocabulary.h"

namespace {

/// By the lap chart, as the records of a race count them.
void countLeaders()
{
    TSessionInfo &session = SessionRecord;
    session.GreenLaps = session.YellowLaps = session.LeadChanges = session.DifferentLeaders = 0;
    for (TCompetitorInfo &car : CompetitorList)
        car.LapsLed = 0;
    int former = -1;
    for (int lap = 1; lap < LapChart.size(); ++lap) {
        const TLapInfo first = LapChart[lap].size() > 1 ? LapChart[lap][1] : TLapInfo();
        const int leader = FindOrAddCompetitor(first.Number);
        if (leader < 0)
            continue;
        countFlagLap(session, first.TrackStatus);
        session.LeadChanges += former >= 0 && leader != former;
        session.DifferentLeaders += CompetitorList[leader].LapsLed++ == 0;
        MostLapsLed = std::max(MostLapsLed, qint32(CompetitorList[leader].LapsLed));
        former = leader;
    }
    session.DifferentLeaders = std::max(1, session.DifferentLeaders); // as before the first lap
}

/// Lap 0 has them. In a run that was a race before, it may also tell where a car came out later.
void takeGridPlaces()
{
    const auto isPlaced = [](const TCompetitorInfo &car) { return car.StartPosition > 0; };
    if (SessionRecord.JoinedSeconds > 0 || std::ranges::any_of(CompetitorList, isPlaced))
        return;
    for (TCompetitorInfo &car : CompetitorList)
        if (car.LapList.has(0))
            car.StartPosition = car.LapList[0].Position;
}

/// By the places of the laps that had ended then.
void rankStints(TCompetitorInfo &car)
{
    const auto placeBefore = [&car](int lap) {
        return car.LapList.has(lap - 1) ? car.LapList[lap - 1].Position : 0;
    };
    for (TStint &stint : car.StintList) {
        stint.StartRank = placeBefore(stint.StartLap);
        if (stint.EndTime > 0)
            stint.EndRank = placeBefore(stint.EndLap);
    }
}

void rankFormerLaps()
{
    takeGridPlaces();
    for (TCompetitorInfo &car : CompetitorList)
        for (TLapTimes &lap : car.LapList)
            lap.GapToAhead = PooledText(); // between best laps
    SortRunningOrder();
    RebuildLapChart(true);
    RebuildLapChart(false); // the places in the classes follow
    for (int lap = 1; fillLeaderLaps(lap); ++lap) {
    }
    for (TCompetitorInfo &car : CompetitorList) {
        for (const TLapTimes &lap : std::as_const(car.LapList))
            if (lap.Position > 0)
                NotePosition(car, lap.Position);
        rankStints(car);
    }
    countLeaders();
}

} // namespace

void takeRunType(const QString &type)
{
    const bool wasRace = isRace();
    SessionRecord.RunType = type;
    if (isRace() == wasRace)
        return;
    const LiveScope live;
    if (isRace() && !tellsTotals()) // else the feed ranks each lap
        rankFormerLaps();
    else
        SortRunningOrder();
    bookFuelOfAllCars(); // a race has pace laps
    MarkChanged(Derived::ClassLeaders);
    EnsureAll(); // no record may follow: the run is over, or restored
}

bool isRunTypeTold()
{
    const TSessionInfo &session = SessionRecord;
    return isRMonitor(session.SessionCode) ? RunDescription(session.EventName).isClear
                                           : !session.RunType.isEmpty();
}
