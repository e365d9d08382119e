#include "FlagSeconds.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RMonDecoder.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "TextLiterals.h"

namespace {

void countLedLap(TCompetitorInfo &car)
{
    TSessionInfo &session = SessionRecord;
    ++car.LapsLed;
    MostLapsLed = std::max(MostLapsLed, qint32(car.LapsLed));
    const QChar flag = runningFlag(session);
    session.YellowLaps += flag == u'Y';
    session.GreenLaps += flag != u'Y' && flag != u'R';
}

void countLeaders()
{
    SessionRecord.DifferentLeaders = 0;
    for (const TCompetitorInfo &car : CompetitorList)
        SessionRecord.DifferentLeaders += car.LapsLed > 0;
}

/// "+" when the car has come closer to the one at that place in its last lap.
char16_t trendTo(int place, const TCompetitorInfo &car)
{
    const TCompetitorInfo *other = liveCarAt(LiveOrder, place);
    const auto lapTimeOf = [lap = car.Laps](const TCompetitorInfo &one) -> qint64 {
        return one.LapList.has(lap) ? one.LapList[lap].LapTime : 0;
    };
    const qint64 own = lapTimeOf(car), theirs = other ? lapTimeOf(*other) : 0;
    if (!HasTime(own) || !HasTime(theirs) || own == theirs)
        return u'|';
    return own < theirs ? u'+' : u'-';
}

} // namespace

void TRMON::UpdateRaceGaps(int index, bool lapCompleted)
{
    TSessionInfo &session = SessionRecord;
    TCompetitorInfo &car = CompetitorList[index];
    const bool isLeader = car.Position == 1;
    if (isLeader && !isFlag(session.TrackStatus, u"U"))
        session.LeaderLaps = car.CurrentLap;
    if (isLeader && car.Laps > 0) {
        if (lapCompleted)
            countLedLap(car);
        // Whom the program finds in the lead when it joins may have led from the start.
        if (!session.LeaderNumber.isEmpty() && car.Number != session.LeaderNumber && car.Laps > 1) {
            ++session.LeadChanges;
            countLeaders();
            News.announcement +=
                u" New Leader, Car #%1 on LAP %2"_qs.arg(car.DisplayNumber).arg(car.Laps);
        }
        session.LeaderNumber = car.Number;
        if (car.ElapsedTime > 0 && session.TrackLength > 0)
            session.AverageSpeed =
                car.Laps * session.TrackLength / (double(car.ElapsedTime) / 3600000);
    }

    // The gaps of the others follow with the next running order.
    car.GapLeaderMark = trendTo(1, car);
    car.GapAheadMark = trendTo(car.Position - 1, car);
    UpdateGaps(car, std::min(TimeDecimals, session.Decimals));
}
