#include "TimeGearStart.h"

#include "DateTimes.h"
#include "FeedNews.h"
#include "Guarded.h"
#include "LapCharts.h"
#include "LinePassages.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "Stints.h"

#include <cmath>

namespace {

void move(TCrossingInfo &crossing)
{
    if (crossing.ElapsedTime < 1)
        return;
    crossing.TOD += SessionRecord.StartTimeOfDay;
    crossing.DateTime = dateTimeAt(crossing.TOD);
}

/// The end of a lap, or of a stop that its lap has told.
template <class Lap>
void moveEnd(Lap &lap)
{
    if (lap.ElapsedTime > 0 && (lap.TOD == 0 || lap.TOD == lap.ElapsedTime))
        lap.TOD = lap.ElapsedTime + SessionRecord.StartTimeOfDay;
}

void move(TSectionTimes &section)
{
    const qint64 start = SessionRecord.StartTimeOfDay;
    if (section.Section == u"LAP") // the rest counts from the start for good
        return moveEnd(section);
    if (isTold(section)) {
        section.ElapsedTime = qint32(sessionTime(section.EndTOD));
        return;
    }
    section.StartTOD = qint32(section.StartTOD + (section.StartTOD > 0 ? start : 0));
    section.EndTOD = qint32(section.EndTOD + (section.EndTOD > 0 ? start : 0));
    section.TOD += section.TOD > 0 ? start : 0;
}

/// The same in the rows that were written until now.
void moveRows()
{
    if (!DatabaseEnabled || !SessionDatabase.isOpen())
        return;
    const TSessionInfo &session = SessionRecord;
    const qint64 day = timeUnits(MillisecondsPerDay);
    SessionDatabase.begin();
    for (const Table *table :
         {&LineCrossingLogTable, &SectionLogTable, &SessionLogTable, &SessionTable})
        SessionDatabase
            .query(u"UPDATE %1 SET TOD = ElapsedTime + ? "
                   "WHERE SessionCode = ? AND TOD IN (0, ElapsedTime) AND ElapsedTime > 0"_qs.arg(
                       QString::fromUtf8(table->schema().name)),
                   {session.StartTimeOfDay, session.SessionCode})
            .next();
    SessionDatabase
        .query(u"UPDATE SectionLog SET ElapsedTime = (TOD + ? - ?) % ? "
               "WHERE SessionCode = ? AND ElapsedTime = 0 AND TOD > 0"_qs,
               {day, session.StartTimeOfDay, day, session.SessionCode})
        .next();
}

/// Until now the times of day of all crossings have counted from the start.
void moveTimesOfDay()
{
    guarded("Times of day", moveRows);
    for (TCompetitorInfo &car : CompetitorList) {
        moveEnd(car);
        moveEnd(car.BestLap);
        for (TSectionTimes &best : car.OptimalLap.SectionTimes)
            moveEnd(best);
        for (TSectionTimes &stop : car.PitStopList)
            moveEnd(stop);
        for (TLapTimes &lap : car.LapList) {
            moveEnd(lap);
            for (TCrossingInfo &crossing : lap.Crossings)
                move(crossing);
            for (TSectionTimes &section : lap.SectionTimes)
                move(section);
        }
        if (car.Location.LastCrossingTime > 0)
            car.Location.LastCrossingDateTime = MomentOf(car.Location.LastCrossingTime);
    }
    for (PassedLine &line : passedLines)
        for (LinePassage &passage : line.passages)
            passage.timeOfDay += passage.elapsed > 0 ? SessionRecord.StartTimeOfDay : 0;
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.LastCrossingTOD += line.LastCrossingElapsed > 0 ? SessionRecord.StartTimeOfDay : 0;
    LapChanged(-1);
    News.laps = true;
}

/// At midnight it counts to the day before, since a StartTimeOfDay of 0 stands for none.
qint32 startBefore(qint64 timeOfDay, qint64 elapsed)
{
    const qint64 day = timeUnits(MillisecondsPerDay);
    return qint32(day - ((elapsed - timeOfDay) % day + day) % day);
}

/// By the clock of the heartbeat, which may be some half hours off.
bool isNow(qint64 timeOfDay)
{
    constexpr double HalfHour = 1800;
    const double seconds = double(timeOfDay) / unitsPerSecond();
    const double clock = SessionRecord.CurrentDateTime * SecondsPerDay;
    return clock <= 0 || std::abs(std::remainder(seconds - clock, HalfHour)) < 5;
}

/// As the clock that was set back by so much has it.
qint32 onNewClock(double time, qint32 back)
{
    return roundToInt32(std::max(0.0, time - back));
}

struct StintStart
{
    qint32 time;
    qint32 lap;
};

/// A running stint ends with the last lap on the old clock, and another one goes on from the lap
/// under way. Without such a lap it begins anew.
std::optional<StintStart> leaveStint(TCompetitorInfo &car, qint32 back)
{
    if (!hasRunningStint(car))
        return std::nullopt;
    const qint32 lap = car.CurrentLap;
    const TStint stint = car.StintList.last();
    if (stint.StartLap >= lap && stint.StartTime != NotSeen)
        return StintStart{onNewClock(stint.StartTime, back), stint.StartLap};
    CloseStint(car, -1, lap - 1);
    return StintStart{std::max(1, qint32(SessionRecord.ElapsedSeconds * unitsPerSecond())), lap};
}

/// What was timed last, on the new clock. Else every car would count as late until that has caught
/// up.
void moveLastTimes(qint32 back)
{
    const auto move = [back](auto &time) {
        if (time > 0)
            time = onNewClock(double(time), back);
    };
    for (TTimeLine &line : TrackRecord.TimeLines)
        move(line.LastCrossingElapsed);
    for (TCompetitorInfo &car : CompetitorList) {
        const std::optional<StintStart> stint = leaveStint(car, back);
        move(car.Location.LastCrossingTime);
        move(car.LastLineTime);
        move(car.LapStartTime);
        move(car.ElapsedTime);
        if (stint)
            UpdateStintRow(car, stint->time, stint->lap);
    }
}

} // namespace

void followClock(double behind, bool isSetBack)
{
    const double units = behind * unitsPerSecond();
    if (isSetBack)
        moveLastTimes(roundToInt32(units));
    const double day = double(timeUnits(MillisecondsPerDay)); // no clock is further off
    SessionRecord.ElapsedOffset =
        qint32(std::clamp(SessionRecord.ElapsedOffset + units, -day, day));
}

bool isTold(const TSectionTimes &section)
{
    return section.EndTOD > 0 && section.ElapsedTime == 0;
}

qint64 sessionTime(qint64 timeOfDay)
{
    return SessionRecord.StartTimeOfDay < 1
        ? 0
        : std::max<qint64>(0, elapsedAt(timeOfDay, elapsedNow()));
}

void setStart(qint32 timeOfDay)
{
    const TSessionInfo &session = SessionRecord;
    if (timeOfDay < 1 || timeOfDay == session.StartTimeOfDay) // 0 stands for none
        return;
    const bool isFirst = session.StartTimeOfDay < 1;
    setSessionStartTime(timeOfDay);
    if (isFirst)
        moveTimesOfDay();
}

void settleStart(qint64 timeOfDay, qint64 elapsed)
{
    TSessionInfo &session = SessionRecord;
    // Not just now: the two times may be of different laps.
    if (std::abs(double(elapsed) / unitsPerSecond() - session.ElapsedSeconds) > 5)
        return;
    const qint32 start = startBefore(timeOfDay, elapsed);
    if (session.StartTimeOfDay < 1)
        return setStart(start);
    const double day = double(timeUnits(MillisecondsPerDay));
    const qint32 offset = qint32(std::remainder(double(start - session.StartTimeOfDay), day));
    const bool hasStopped = session.RedTime > 0 || session.ElapsedOffset != 0
        || std::abs(offset - session.ElapsedOffset) > timeUnits(1000);
    if (hasStopped && isNow(timeOfDay))
        session.ElapsedOffset = offset;
}

void settleStartByClock()
{
    const TSessionInfo &session = SessionRecord;
    if (session.StartTimeOfDay > 0 || session.CurrentDateTime <= 0)
        return;
    const double second = unitsPerSecond();
    setStart(startBefore(std::llround(session.CurrentDateTime * SecondsPerDay * second),
                         std::llround(session.ElapsedSeconds * second)));
}
