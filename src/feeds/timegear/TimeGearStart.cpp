#include "TimeGearStart.h"

#include "DateTimes.h"
#include "Model.h"
#include "SectionTimes.h"

#include <cmath>

namespace {

void move(TCrossingInfo &crossing)
{
    if (crossing.ElapsedTime < 1)
        return;
    crossing.TOD += SessionRecord.StartTimeOfDay;
    crossing.DateTime = SessionRecord.StartDateTime
        + double(crossing.ElapsedTime) / double(timeUnits(MillisecondsPerDay));
}

void move(TSectionTimes &section)
{
    const qint32 start = SessionRecord.StartTimeOfDay;
    if (isTold(section) || section.Section == u"LAP") // counts from the start for good
        return;
    section.StartTOD += section.StartTOD > 0 ? start : 0;
    section.EndTOD += section.EndTOD > 0 ? start : 0;
    section.TOD += section.TOD > 0 ? start : 0;
}

/// Until now the times of day of all crossings have counted from the start.
void moveTimesOfDay()
{
    for (TCompetitorInfo &car : CompetitorList) {
        for (TLapTimes &lap : car.LapList) {
            for (TCrossingInfo &crossing : lap.Crossings)
                move(crossing);
            for (TSectionTimes &section : lap.SectionTimes)
                move(section);
        }
        if (car.Location.LastCrossingTime > 0)
            car.Location.LastCrossingDateTime = SessionRecord.StartDateTime
                + car.Location.LastCrossingTime / double(timeUnits(MillisecondsPerDay));
    }
    for (TLineCrossings &line : TimeLineCrossings)
        for (TCrossingInfo &crossing : line.Crossings)
            move(crossing);
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.LastCrossingElapsed += line.LastCrossingLap > 0 ? SessionRecord.StartTimeOfDay : 0;
}

} // namespace

bool isTold(const TSectionTimes &section)
{
    return section.EndTOD > 0 && section.ElapsedTime == 0;
}

qint64 sessionTime(qint64 timeOfDay)
{
    const TSessionInfo &session = SessionRecord;
    if (session.StartTimeOfDay < 1)
        return 0;
    // The time of day begins anew at midnight.
    const qint64 day = timeUnits(MillisecondsPerDay);
    const qint64 elapsed = timeOfDay - session.StartTimeOfDay - session.ElapsedOffset;
    const double late = session.ElapsedSeconds * double(timeUnits(1000)) - double(elapsed);
    return std::max<qint64>(0, elapsed + std::llround(late / double(day)) * day);
}

void setStart(qint32 timeOfDay)
{
    TSessionInfo &session = SessionRecord;
    if (timeOfDay == session.StartTimeOfDay)
        return;
    const bool isFirst = session.StartTimeOfDay < 1;
    session.StartTimeOfDay = timeOfDay;
    const double days = double(timeOfDay) / double(timeUnits(MillisecondsPerDay));
    if (session.CurrentDateTime > 0) // it may have begun on the day before
        session.StartDate = qint32(
            std::lround(session.CurrentDateTime - session.ElapsedSeconds / SecondsPerDay - days));
    session.StartDateTime = session.StartDate + days;
    if (isFirst)
        moveTimesOfDay();
}

void settleStart(qint64 timeOfDay, qint64 elapsed)
{
    TSessionInfo &session = SessionRecord;
    // Not just now: the two times may be of different laps.
    if (std::abs(double(elapsed) / double(timeUnits(1000)) - session.ElapsedSeconds) > 5)
        return;
    const qint64 day = timeUnits(MillisecondsPerDay);
    const qint64 start = ((timeOfDay - elapsed) % day + day) % day;
    if (session.StartTimeOfDay < 1)
        setStart(qint32(start));
    else if (session.RedTime > 0)
        session.ElapsedOffset =
            qint32(std::remainder(double(start - session.StartTimeOfDay), double(day)));
}
