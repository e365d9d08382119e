#include "ReplayedView.h"

#include "ClassRanks.h"
#include "Crossings.h"
#include "DateTimes.h"
#include "Derived.h"
#include "Drivers.h"
#include "FlagStamps.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitLane.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SectionBests.h"
#include "SectionTimes.h"
#include "StruckLaps.h"
#include "TimeText.h"
#include "ToldValues.h"

#include <cmath>
#include <numeric>

namespace {

double secondsOf(qint64 time)
{
    return double(time) / unitsPerSecond();
}

// The session

void rewindClocks(TSessionInfo &session, qint64 time)
{
    session.ElapsedSeconds = secondsOf(time);
    session.RaceTimeText = FormatSeconds(session.ElapsedSeconds, true, session.Decimals);
    session.TimeToGoSeconds = std::max(0.0, session.TimeLimitSeconds - session.ElapsedSeconds);
    session.TimeToGoText = FormatSeconds(session.TimeToGoSeconds, true, 0);
    session.CurrentDateTime = MomentOf(time);
    const double second =
        std::fmod(std::round(session.CurrentDateTime * SecondsPerDay), SecondsPerDay);
    session.FeedTimeOfDay = timeUnits(qint64(second) * 1000);
    session.TimeOfDayText = formatDateTime(u"h:mm:ss"_qs, second / SecondsPerDay);
}

void rewindFlag(TSessionInfo &session, qint64 time)
{
    const ArrayOfFlagInfo &periods = FlagPeriods;
    int index = periods.size() - 1;
    while (index > 0 && periods[index].StartTime > time)
        --index;
    // Not every feed tells the periods of a practice.
    const TFlagInfo period = index >= 0 ? periods[index] : TFlagInfo{.TrackStatus = u"G"_qs};
    session.TrackStatus = FlagOfPeriod(period);
    session.PreviousTrackStatus = index > 0 ? FlagOfPeriod(periods[index - 1]) : u"U"_qs;
    if (!isFlag(session.TrackStatus, u"CU"))
        session.SessionStatus = u"In Progress"_qs;
    session.FlagStartSeconds = secondsOf(period.StartTime);
    session.GreenTime = secondsOf(period.GreenTime);
    session.YellowTime = secondsOf(period.YellowTime);
    session.RedTime = secondsOf(period.RedTime);
    session.NumYellows = period.NumYellows;
    session.LeadChanges = period.LeadChanges;
    session.AverageSpeed = period.AverageSpeed;
    session.PitLaneStatus = u'U';
}

/// At its end a race is as long as it was, which nobody knew before.
bool endsLater(const TSessionInfo &session)
{
    const auto isEnding = [](const TSessionInfo &at) { return isFlag(at.TrackStatus, u"WKCU"); };
    return isEnding(SessionRecord) && !isEnding(session)
        && (session.ScheduledLaps > 0 || session.TimeLimitSeconds > 0);
}

void countLeaderLaps(TSessionInfo &session, qint64 time)
{
    session.YellowLaps = 0;
    int completed = 0;
    for (int lap = 1; lap < LapChart.size(); ++lap) {
        const DynArray<TLapInfo> &places = LapChart[lap];
        if (!places.has(1) || places[1].ElapsedTime <= 0)
            continue; // before the program joined, or in a gap of the feed
        if (places[1].ElapsedTime >= time)
            break;
        completed = lap;
        session.YellowLaps += isFlag(places[1].TrackStatus, u"Y");
    }
    session.GreenLaps = completed - session.YellowLaps;
    session.LeaderLaps = completed + 1;
    if (endsLater(session))
        session.RaceLaps = session.ScheduledLaps;
    if (session.RaceLaps > 0)
        session.LapsToGo = std::max(0, session.RaceLaps - completed);
    else if (endsLater(session))
        session.LapsToGo = NoLapsToGo;
}

// A car. Each of these begins with a copy of the live one.

/// A lap that the feed never told has no time, and counts with the next one.
int lapsBefore(const TCompetitorInfo &car, qint64 time)
{
    int laps = std::min(car.Laps, car.LapList.size() - 1);
    while (laps > 0
           && (car.LapList[laps].ElapsedTime <= 0 || car.LapList[laps].ElapsedTime >= time))
        --laps;
    return std::max(0, laps);
}

int mostLapsBefore(qint64 time)
{
    int most = 0;
    for (const TCompetitorInfo &car : CompetitorList)
        most = std::max(most, lapsBefore(car, time));
    return most;
}

void takeLastLap(TCompetitorInfo &car)
{
    static const TLapTimes none;
    const TLapTimes &lap = car.Laps > 0 ? car.LapList[car.Laps] : none;
    car.ElapsedTime = car.Laps > 0 ? lap.ElapsedTime : -1;
    car.LapStartTime = lap.ElapsedTime;
    car.LastLapTime = lap.LapTime;
    car.LastLapSpeed = LapSpeed(lap.LapTime);
    car.TOD = lap.TOD;
    car.Position = car.Laps > 0 ? lap.Position : qint32(car.StartPosition);
    car.PreviousPosition = car.Laps > 1 ? car.LapList[car.Laps - 1].Position : car.Position;
    car.TrackStatus = car.Laps > 0 ? lap.TrackStatus.text() : ReplayState.Session.TrackStatus;
    car.LapStatus = lap.LapStatus;
    car.GapToLeader = car.GapToAhead = QString();
    if (const int told = std::max(1, car.Laps);
        car.LapList.has(told)) // the first lap's from its start
        takeToldValues(car, car.LapList[told].CarValues);
    if (lap.OTRemain > 0)
        car.PushToPassCount = lap.OTRemain;
    car.PositionMark = car.BestLapMark = car.PassingMark = car.GapAheadMark = car.GapLeaderMark = 0;
}

void countLaps(TCompetitorInfo &car)
{
    const TLapTimesArray &laps = car.LapList;
    const auto isFaster = [&laps](int lap, int than) {
        return than == 0 || laps[lap].LapTime < laps[than].LapTime;
    };
    int best = 0, second = 0, valid = 0;
    car.LapsLed = car.LastPitLap = car.PitStops = car.Passes = 0;
    car.HighestPosition = car.LowestPosition = 0;
    car.TeamDrivers = car.TeamDrivers.clone();
    for (TTeamDriver &driver : car.TeamDrivers)
        driver.BestLapTime = driver.BestLapNumber = driver.BestLapUpdates = 0;
    for (int number = 1; number <= car.Laps; ++number) {
        const TLapTimes &lap = laps[number];
        car.LapsLed += isRace() && lap.Position == 1;
        car.Passes += lap.Passes;
        if (isRace() && lap.Position > 0)
            NotePosition(car, lap.Position);
        if (isPitLap(lap)) {
            car.LastPitLap = number;
            ++car.PitStops;
        }
        if (!HasTime(lap.LapTime) || IsStruck(lap))
            continue;
        if (!mayBeBest(lap, car)) // by the live best time
            continue;
        UpdateDriversBest(car, number);
        if (isFaster(number, best))
            second = std::exchange(best, number);
        else if (isFaster(number, second))
            second = number;
        if (car.BestValidLapNumber > 0 && IsValidLap(car, number) && isFaster(number, valid))
            valid = number;
    }
    const auto lapOf = [&laps](int number) { return number > 0 ? laps[number] : TLapTimes(); };
    car.AverageLapTime = AverageLapTime(car);
    car.BestLap = lapOf(car.BestLapNumber = best);
    car.BestLapTime = car.BestLap.LapTime;
    car.BestLapSpeed = LapSpeed(car.BestLapTime);
    car.SecondBestLapTime = lapOf(car.SecondBestLapNumber = second).LapTime;
    car.BestValidLap = lapOf(car.BestValidLapNumber = valid);
    car.BestValidLapTime = qint32(car.BestValidLap.LapTime);
    if (car.BestRollingLapRecord.LapNumber > car.Laps)
        car.BestRollingLapRecord = {};
    UpdateOverallBest(car);
}

/// The car's last crossing before that time, null when it was seen nowhere.
const TCrossingInfo *lastCrossing(const TCompetitorInfo &car, qint64 time)
{
    const TCrossingInfo *last = nullptr;
    for (int lap = car.Laps; lap <= car.Laps + 1 && car.LapList.has(lap); ++lap)
        for (const TCrossingInfo &crossing : car.LapList[lap].Crossings)
            if (crossing.ElapsedTime > 0 && crossing.ElapsedTime < time
                && (!last || crossing.ElapsedTime > last->ElapsedTime))
                last = &crossing;
    return last;
}

/// False when neither a crossing nor a lap tells where the car was.
bool putOnTrack(TCompetitorInfo &car, qint64 time)
{
    const TCrossingInfo *crossing = lastCrossing(car, time);
    car.Status = crossing || car.Laps > 0 || isRace() ? CarStatus::Active : CarStatus::InPits;
    car.ProjectedTime = car.ProjectedPosition = 0;
    car.BehindReference = car.BehindOwnSections = car.BehindOwnBest = 0;
    car.TrackProgressKey = HasTime(car.BestLapTime) ? qint32(car.BestLapTime) : 0;
    car.GapOnTrack = crossing ? gapOnRoad(*crossing) : 0;
    car.PriorCar = crossing ? crossing->PriorCar.text() : QString();
    car.GapOnTrackText.clear();
    car.Location = {};
    car.LastLineTime = car.LapStartTime;
    car.Location.LastCrossingTime = qint32(car.LapStartTime);
    if (crossing) {
        putAtLine(car, *crossing);
        const TTelemetryData atLine = car.Location;
        UpdateCurrentTimeLine(car); // for the section alone
        const qint32 section = std::exchange(car.Location, atLine).CurrentSectionIndex;
        car.Location.CurrentSectionIndex = section;
        car.LastLineTime = crossing->ElapsedTime;
        if (wasSeenInPitLane(car) && crossing->TimeLine != PitOutLine)
            car.Status = CarStatus::InPits;
    } else {
        putAtEndOfLap(car);
    }
    FormatIntervalAhead(car);
    car.PreviousLocation = car.Location;
    car.CurrentLap = car.Laps + 1;
    car.TimeToLine = car.LastLineTime - car.LapStartTime;
    return !car.Location.LastTimeLine.isEmpty();
}

void cutPitStops(TCompetitorInfo &car, qint64 time)
{
    DynArray<TSectionTimes> &stops = car.PitStopList;
    if (stops.isEmpty())
        return; // the laps have told them
    const auto hasBegun = [&](const TSectionTimes &stop) {
        return stop.ElapsedTime > 0 ? stop.ElapsedTime - stop.SectionTime < time
                                    : stop.StartDateTime < ReplayState.Session.CurrentDateTime;
    };
    stops.resize(int(std::ranges::find_if_not(stops, hasBegun) - stops.begin()));
    car.PitStops = stops.size();
    for (TSectionTimes &stop : stops) {
        if (stop.ElapsedTime >= time) {
            stop.ElapsedTime = stop.SectionTime = stop.TOD = stop.EndTOD = 0;
            stop.EndDateTime = 0;
        } else if (stop.ElapsedTime > 0) {
            car.LastPitLap = std::max<qint64>(car.LastPitLap, stop.Lap);
        }
    }
}

void cutStints(TCompetitorInfo &car, qint64 time)
{
    DynArray<TStint> &stints = car.StintList;
    QString driver = car.Laps > 0 ? car.LapList[car.Laps].Driver.text()
        : stints.isEmpty()        ? QString()
                                  : stints[0].DriverName;
    const auto hasBegun = [time](const TStint &stint) { return stint.StartTime < time; };
    stints.resize(int(std::ranges::find_if_not(stints, hasBegun) - stints.begin()));
    car.StintStartTime = stints.isEmpty() ? -1 : stints.last().StartTime;
    if (!stints.isEmpty()) {
        TStint &stint = stints.last();
        if (stint.EndTime >= time) {
            stint.EndTime = stint.EndLap = stint.EndRank = stint.Duration = 0;
            stint.EndTOD = 0;
        }
        if (stint.EndTime == 0)
            driver = stint.DriverName;
    }
    if (!driver.isEmpty() && driver != car.Driver)
        setDriver(car, driver);
}

/// For each best that is still to come, names the lap with the shortest time so far. Going lap by
/// lap, as the times lie in memory, takes a fraction of the search section by section.
void proposeSectionBests(TCompetitorInfo &car)
{
    DynArray<TSectionTimes> &bests = car.OptimalLap.SectionTimes;
    bests = bests.clone();
    std::vector<int> wanted;
    for (int index = 0; index < bests.size(); ++index) {
        if (bests[index].Lap > car.Laps) {
            wanted.push_back(index);
            bests[index] = TSectionTimes{.SectionTime = qint32(NoLapTime())};
        }
    }
    for (int lap = 1; lap <= car.Laps; ++lap) {
        for (const int index : wanted) {
            const TSectionTimes *section = sectionOfLap(car, lap, index);
            TSectionTimes &best = bests[index];
            if (section && section->SectionTime > 0 && section->SectionTime < best.SectionTime) {
                best = *section;
                best.Lap = lap;
            }
        }
    }
}

/// A best that counts by the user's options stands: only the others are looked for.
void findSectionBests(TCompetitorInfo &car, qint64 time)
{
    proposeSectionBests(car);
    const qint32 currentLap = std::exchange(car.CurrentLap, car.Laps);
    UpdateLapSectionTimes(car, -1, std::min(1, int(car.Laps))); // lap 1 may lie ahead
    car.CurrentLap = currentLap;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionTimes *section = sectionOfLap(car, car.Laps + 1, index);
        if (section && section->ElapsedTime > 0 && section->ElapsedTime < time)
            takeSectionBest(car, car.Laps + 1, index);
        UpdateSectionBest(car, index);
    }
}

/// False when it had laps to come but was seen at no line.
bool rewindCar(TCompetitorInfo &car, qint64 time)
{
    const int laps = lapsBefore(car, time);
    // Penalties can bring a count below 0, and then no lap tells when.
    const bool hasLapsToCome = laps < car.Laps || (car.Laps < 0 && car.ElapsedTime >= time);
    bool isSeen = true;
    if (hasLapsToCome) {
        car.Laps = laps;
        takeLastLap(car);
        countLaps(car);
        if (isQualifying()) // its run was not over
            car.QualifyingPosition = 0;
    }
    if (hasLapsToCome || car.LastLineTime >= time) {
        isSeen = putOnTrack(car, time);
        cutPitStops(car, time);
        cutStints(car, time);
    }
    car.SortedLaps.clear();
    findSectionBests(car, time);
    return isSeen;
}

// The field

/// It stays until the leader has completed a lap.
TArrayOfScoreboard startingOrder(ArrayOfCompetitors &cars)
{
    std::vector<int> indexes(size_t(cars.size()));
    std::iota(indexes.begin(), indexes.end(), 0);
    std::ranges::stable_sort(indexes, {}, [&cars](int index) {
        const TCompetitorInfo &car = cars[index];
        return std::tuple(-car.Laps, car.StartPosition < 1, car.StartPosition);
    });
    TArrayOfScoreboard order(1);
    for (const int index : indexes) {
        cars[index].Position = order.size();
        order.append({index, cars[index].Laps});
    }
    return order;
}

void rankField()
{
    ArrayOfCompetitors &cars = ReplayState.Competitors;
    ReplayState.LiveOrder = startingOrder(cars);
    SortRunningOrder();
    for (const TScoreboard &place : ReplayState.LiveOrder)
        if (cars.has(place.Index))
            UpdateDisplaySnapshot(cars[place.Index]); // the leader first
    for (const Derived what :
         {Derived::TrackAndPitOrders, Derived::TrackProgress, Derived::BestTimes,
          Derived::BestValidLaps, Derived::LastLaps, Derived::ClassLeaders, Derived::SectionRanks,
          Derived::StintStatistics}) {
        MarkChanged(what);
        Ensure(what);
    }
    ReplayState.Session.LastRunningCar = FindLastRunningCar();
}

} // namespace

QString ShowReplayedMoment(qint64 Time)
{
    ShowLiveSession();
    Ensure(Derived::LapAverages); // who has no lap to come keeps the present one
    TReplayState &state = ReplayState;
    state.Session = SessionRecord;
    rewindClocks(state.Session, Time);
    rewindFlag(state.Session, Time);
    if (isRace())
        countLeaderLaps(state.Session, Time);
    else
        state.Session.LeaderLaps = mostLapsBefore(Time) + 1;
    state.Competitors = CompetitorList.clone();
    state.QualifyingOrder = QualifyingOrder.clone();
    state.ClassList.resize(ClassList.size());
    for (TClassLeader &group : state.ClassList)
        group.LeaderIndex = -1;
    ShowReplayState();

    QString unseen;
    for (TCompetitorInfo &car : state.Competitors)
        if (!rewindCar(car, Time))
            unseen = car.Number;
    const auto takeTeamCar = [&state] {
        if (state.Competitors.has(TeamCarIndex))
            state.TeamCar = state.Competitors[TeamCarIndex];
    };
    takeTeamCar(); // the field is compared with it
    rankField();
    takeTeamCar();
    return unseen;
}
