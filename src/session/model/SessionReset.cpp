#include "ClearSession.h"
#include "Host.h"
#include "Model.h"
#include "Moments.h"
#include "Registry.h"
#include "RunIdentity.h"
#include "Silence.h"
#include "TextLiterals.h"

void freeByAndBy(ArrayOfCompetitors cars)
{
    host().byAndBy([cars = std::move(cars)]() mutable {
        cars.resize(std::max(0, cars.size() - 1));
        return !cars.isEmpty();
    });
}

void ClearCompetitors()
{
    freeByAndBy(std::exchange(CompetitorList, {}));
    ClassList.clear();
    LiveOrder.resize(1);
    BestTimeOrder.resize(1);
}

void ResetSessionInfo()
{
    TSessionInfo &session = SessionRecord;
    session.SessionCode.clear();
    session.TimeToGoText = u"0"_qs;
    session.TimeOfDayText = session.RaceTimeText = u"0:00:00"_qs;
    if (session.Series.isEmpty())
        session.Series = u"Series"_qs;
    session.TrackStatus = session.PreviousTrackStatus = u"U"_qs;
    session.SessionStatus = u"Waiting to Begin"_qs;
    session.DifferentLeaders = 1;
    session.FirstFinisher = -1;
    if (session.TimeUnitFactor == 0)
        session.TimeUnitFactor = 1;
    session.RunSequence = session.LeaderLaps = session.RaceLaps = session.LapsToGo = 0;
    session.ScheduledLaps = 0;
    session.NumYellows = session.LeadChanges = 0;
    session.StartDate = session.StartTimeOfDay = 0;
    session.StartDateTime = session.CurrentDateTime = 0;
    SessionDateIsGuessed = false;
    StartSetByUser = 0;
    LatestSilence = {};
    session.ElapsedSeconds = session.TimeToGoSeconds = session.TimeLimitSeconds = 0;
    session.GreenTime = session.YellowTime = session.RedTime = session.FlagStartSeconds = 0;
    session.JoinedSeconds = 0;
    MostLapsLed = 0;
    ClassList.clear();
}
