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
    // What isn't named here is cleared, and so is every new field.
    using Info = TSessionInfo;
    TSessionInfo next;
    const auto keep = [&next](auto... fields) { ((next.*fields = SessionRecord.*fields), ...); };
    keep(&Info::RunDescription, &Info::EventName, &Info::EventShortName, &Info::TrackName,
         &Info::Series, &Info::RunName, &Info::RunType, &Info::RunNumber, &Info::HeartbeatRun);
    keep(&Info::TrackLength, &Info::PitLaps, &Info::PaceLaps, &Info::CombineQualifying);
    keep(&Info::TimeUnitFactor, &Info::Decimals, &Info::MetricUnits, &Info::FeedTimeOfDay,
         &Info::TODOffsetHours, &Info::SeriesClockHours);
    keep(&Info::AmbientTemp, &Info::TrackTemp, &Info::Humidity, &Info::Pressure, &Info::WindSpeed,
         &Info::WindDirection, &Info::DewPoint, &Info::HeatIndex, &Info::WeatherTime);

    next.TimeToGoText = u"0"_qs;
    next.TimeOfDayText = next.RaceTimeText = u"0:00:00"_qs;
    if (next.Series.isEmpty())
        next.Series = u"Series"_qs;
    next.TrackStatus = next.PreviousTrackStatus = u"U"_qs;
    next.PitLaneStatus = u'U';
    next.SessionStatus = u"Waiting to Begin"_qs;
    next.DifferentLeaders = 1;
    next.FirstFinisher = next.LastRunningCar = next.BestValidLapCompetitor = -1;
    next.TimeUnitFactor = std::max(1, next.TimeUnitFactor);
    SessionRecord = next;
    SessionDateIsGuessed = false;
    StartSetByUser = 0;
    LatestSilence = LatestLongSilence = {};
    MostLapsLed = 0;
    ClassList.clear();
}
