#include "FlagSeconds.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RMonDecoder.h"
#include "ResultGaps.h"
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

/// "+" when the car has come closer since its last lap.
void updateMark(char16_t &mark, const TCompetitorInfo &car, int place, const QString &formerGap,
                qint64 formerTime)
{
    mark = u'|';
    const TCompetitorInfo *other = liveCarAt(LiveOrder, place);
    if (!other || formerGap.isEmpty() || isInLaps(formerGap) || car.Laps < other->Laps)
        return;
    const qint64 time = car.ElapsedTime - other->ElapsedTime;
    if (time != formerTime)
        mark = time < formerTime ? u'+' : u'-';
}

} // namespace

void TRMON::UpdateRaceGaps(int index, bool lapCompleted)
{
    TSessionInfo &session = SessionRecord;
    TCompetitorInfo &car = CompetitorList[index];
    const bool isLeader = car.Position == 1;
    if (isLeader && session.TrackStatus != u"U")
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
    if (isFlag(session.TrackStatus, u"Y") && !session.CountsYellowLaps) {
        session.CountsYellowLaps = 1;
        News.announcement += u" Yellow Flag at lap:%1"_qs.arg(session.LeaderLaps);
    }

    // The gaps of the others follow with the next running order.
    updateMark(car.GapLeaderMark, car, 1, car.GapToLeader, car.TimeBehindLeader);
    updateMark(car.GapAheadMark, car, car.Position - 1, car.GapToAhead, car.TimeBehindAhead);
    UpdateGaps(car, std::min(TimeDecimals, session.Decimals));
}
