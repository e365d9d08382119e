#include "DisplayView.h"

#include "LapStatistics.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "RedFlags.h"
#include "SectionTimes.h"

#include <cmath>

namespace {

/// The lap time that the user has set for the team car, 0 = none.
qint32 customLapTime(const TCompetitorInfo &car)
{
    return car.CustomAverageLapTime > 0 && car.Number == TeamCarRecord().Number
        ? car.CustomAverageLapTime
        : 0;
}

/// False for the lap in which the program has joined: it may have begun in the pits.
bool wasSeenBeginning(const TLapTimes &lap)
{
    return crossingOf(lap, TrackRecord.ControlLineIndex)
        || std::ranges::none_of(lap.Crossings, [](const auto &it) { return it.ElapsedTime > 0; });
}

/// The mean of the latest laps at speed that were seen from their beginning on, 0 = none.
qint32 rollingAverage(const TCompetitorInfo &car)
{
    const TLapTimesArray &laps = car.LapList;
    const int last = std::min(car.Laps, laps.size() - 1);
    qint64 sum = 0;
    int count = 0;
    for (int lap = last; lap > 1 && count < GreenAverageLaps; --lap) {
        if (!wasAtSpeed(car, lap) || !wasSeenBeginning(laps[lap]))
            continue;
        sum += laps[lap].LapTime;
        ++count;
    }
    return count == 0 ? 0 : roundToInt32(double(sum) / count);
}

/// As if the car had driven without a halt: a red flag is no part of the lap, and who stands
/// otherwise ends it no earlier than now.
qint64 startOfLap(qint64 elapsed, qint64 lapTime)
{
    const RedFlags reds;
    const qint64 now = elapsedNow(ShownSession());
    return now - std::min(reds.leftOut(now) - reds.leftOut(elapsed), lapTime);
}

/// Laps that a car ends at this pace until the finish, with the one that it is on then.
int lapsUntil(double finishSeconds, qint64 elapsed, qint64 lapTime)
{
    const double left = finishSeconds * unitsPerSecond() - double(startOfLap(elapsed, lapTime));
    return int(std::clamp(std::trunc(left / double(lapTime)) + 1, 0.0, double(Limits::Laps)));
}

/// At most what is left of the scheduled distance, when there is one.
int withinDistance(int laps, const TCompetitorInfo &car)
{
    const int distance = ShownSession().RaceLaps;
    return distance > 0 ? std::min(laps, std::max(0, distance - car.Laps)) : laps;
}

bool isTimed(const TSessionInfo &session)
{
    return session.TimeLimitSeconds > 60;
}

/// What a car without an average needs for a lap that it races, 0 = nobody knows: laps behind the
/// safety car and out of the pits tell nothing of it.
qint64 bestRacedLap(const TCompetitorInfo &car)
{
    const TLapTimesArray &laps = car.LapList;
    const int last = std::min(car.Laps, laps.size() - 1);
    qint64 raced = 0, slow = 0; // the fastest of each kind
    for (int lap = 1; lap <= last; ++lap) {
        const qint64 time = laps[lap].LapTime;
        if (!HasTime(time) || isPitLap(laps[lap]))
            continue;
        const auto wasYellow = [&](int number) { return isFlag(laps[number].TrackStatus, u"Y"); };
        // One that ended before the program joined may have been behind the safety car, too.
        const bool mayBeSlow =
            !isFlag(laps[lap].TrackStatus, u"GYRWK") && lap < last && wasSlowed(laps, lap + 1);
        const bool isRaced = !wasSlowed(laps, lap) && !mayBeSlow && !isPitLap(laps[lap - 1]);
        const bool isWhollySlow = wasYellow(lap - 1) && wasYellow(lap);
        if (!isRaced && !isWhollySlow && time > car.BestLapTime)
            continue; // it may be nearly as fast as a raced one
        // The only green lap of a practice may be the first way out of the pits.
        const bool isFast = isRaced || (!isWhollySlow && !isRace(ShownSession()));
        qint64 &fastest = isFast ? raced : slow;
        fastest = fastest > 0 ? std::min(fastest, time) : time;
    }
    // Nobody may have seen the best lap: then it was raced if it is far faster than the slow ones.
    const bool wasBestRaced =
        HasTime(car.BestLapTime) && (slow == 0 || isFarSlower(slow, car.BestLapTime));
    return wasBestRaced ? car.BestLapTime : raced;
}

int projectedLapsToGo(const TCompetitorInfo &car, const TSessionInfo &session)
{
    const qint32 custom = customLapTime(car);
    if (custom > 0 && !hasFinished(car)) {
        const int laps = isTimed(session)
            ? lapsUntil(session.TimeLimitSeconds, endOfLatestLap(car), custom)
            : session.LapsToGo;
        const int toGo = withinDistance(laps, car);
        return toGo < NoLapsToGo ? toGo : 0;
    }
    if (isTimed(session)) {
        if (hasFinished(car))
            return 0;
        if (const qint64 lapTime = expectedLapTime(car); lapTime > 0) {
            const int laps = lapsUntil(session.TimeLimitSeconds, endOfLatestLap(car), lapTime);
            return session.LapsToGo > 0 ? std::min(laps, session.LapsToGo) : laps;
        }
    }
    return withinDistance(session.LapsToGo < NoLapsToGo ? session.LapsToGo : 0, car);
}

bool hasCrossedAfterLeader(const TCompetitorInfo &car)
{
    const TArrayOfScoreboard &order = DisplayOrder();
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    return order.size() > 1 && cars.has(order[1].Index)
        && endOfLatestLap(car) >= endOfLatestLap(cars[order[1].Index]);
}

/// A car behind the leader runs until the leader's finish. Until it crosses the line behind him, it
/// has a lap more to go than he. Outside races nobody waits for the first one.
void projectToFinish(TCompetitorInfo &car, const TSessionInfo &session)
{
    if (!isRace(session))
        return;
    const qint32 custom = customLapTime(car);
    const qint32 lapTime = custom > 0 ? custom : car.RollingAverageTime;
    // In a race by time some feeds tell 0 where they know of no number.
    const int ofLeader = session.LapsToGo > 0 || !isTimed(session) ? session.LapsToGo : NoLapsToGo;
    if (lapTime > 0 && ofLeader > 0 && session.LeaderFinishSeconds > 0)
        car.ProjectedLapsToGo = std::min(
            ofLeader + (hasCrossedAfterLeader(car) ? 0 : 1),
            withinDistance(lapsUntil(session.LeaderFinishSeconds, endOfLatestLap(car), lapTime),
                           car));
}

void projectField(const TCompetitorInfo &leader, TSessionInfo &session)
{
    LeaderLapTime = qint32(expectedLapTime(leader));
    const QString &flag = session.TrackStatus;
    if (isFlag(flag, u"GRUY"))
        session.ProjectedLeaderLaps = leader.Laps < session.RaceLaps
            ? withinDistance(leader.ProjectedLapsToGo, leader)
            : leader.ProjectedLapsToGo;
    session.LeaderFinishSeconds = LeaderLapTime > 0
        ? double(endOfLaps(leader, session.ProjectedLeaderLaps, LeaderLapTime))
            / unitsPerSecond(session)
        : 0;

    ArrayOfCompetitors &cars = ChangeableCompetitors();
    const TArrayOfScoreboard &order = DisplayOrder();
    for (int position = 2; position < order.size(); ++position) {
        if (!cars.has(order[position].Index))
            continue;
        projectToFinish(cars[order[position].Index], session);
    }
}

int endedViews = 0;

void changeView()
{
    TReplayState &other = ReplayState;
    const std::pair<TArrayOfScoreboard &, TArrayOfScoreboard &> orders[] = {
        {BestTimeOrder, other.BestTimeOrder},
        {QualifyingOrder, other.QualifyingOrder},
        {BestValidLapOrder, other.BestValidLapOrder},
        {TrackProgressOrder, other.TrackProgressOrder},
        {LastLapOrder, other.LastLapOrder},
        {OnTrackOrder, other.OnTrackOrder},
        {PitLaneOrder, other.PitLaneOrder},
        {TrackPositionOrder, other.TrackPositionOrder}};
    for (const auto &[shown, waiting] : orders)
        std::swap(shown, waiting);
    std::swap(TrackProgressClassList, other.TrackProgressClassList);
    std::swap(SessionOptimalLap, other.SessionOptimalLap);
    static qint32 otherLeaderLapTime = 0;
    std::swap(LeaderLapTime, otherLeaderLapTime);

    // Names, colours and thresholds are the same in both views.
    other.ClassList.growTo(ClassList.size());
    for (int index = 0; index < ClassList.size(); ++index) {
        TClassLeader &shown = ClassList[index], &waiting = other.ClassList[index];
        std::swap(shown.LeaderIndex, waiting.LeaderIndex);
        std::swap(shown.LeaderLaps, waiting.LeaderLaps);
        std::swap(shown.BestLapTime, waiting.BestLapTime);
        std::swap(shown.BestSectionsLap, waiting.BestSectionsLap);
    }
    other.Active = !other.Active;
}

} // namespace

qint64 expectedLapTime(const TCompetitorInfo &car)
{
    if (car.RollingAverageTime > 0)
        return car.RollingAverageTime;
    const qint64 raced = bestRacedLap(car);
    return raced == 0 && car.Position == 1 ? LeaderLapTime : raced; // that of the former leader
}

qint64 endOfLaps(const TCompetitorInfo &car, int laps, qint64 lapTime)
{
    return startOfLap(endOfLatestLap(car), lapTime) + laps * lapTime;
}

void ShowReplayState()
{
    if (!ReplayState.Active)
        changeView();
}

void ShowLiveSession()
{
    if (ReplayState.Active)
        changeView();
    ReplayState = {};
    ++endedViews;
}

LiveScope::LiveScope() : m_wasReplaying(ReplayState.Active), m_endedViews(endedViews)
{
    if (m_wasReplaying)
        changeView();
}

LiveScope::~LiveScope()
{
    if (m_wasReplaying && m_endedViews == endedViews)
        ShowReplayState();
}

void setSessionDuration(double seconds)
{
    SessionRecord.TimeLimitSeconds = seconds;
    SessionRecord.LeaderFinishSeconds = 0;
    for (TCompetitorInfo &car : CompetitorList)
        UpdateDisplaySnapshot(car);
}

void UpdateDisplaySnapshot(TCompetitorInfo &Car)
{
    TSessionInfo &session = ShownSession();
    if (Car.Laps > 0 && Car.LapList.size() >= Car.Laps) {
        Car.RollingAverageTime = rollingAverage(Car);
        Car.ProjectedLapsToGo = projectedLapsToGo(Car, session);
        if (Car.Position == 1 && Car.ProjectedLapsToGo > 0)
            projectField(Car, session);
        else if (!hasFinished(Car))
            projectToFinish(Car, session);
    }
}
