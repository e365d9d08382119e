#pragma once

#include "DateTimes.h"
#include "Model.h"

/// The elapsed time of a moment, its time of day and its date-time, all in the session's time
/// units. The clock of a session may stand while the field does, under the red flag: ElapsedOffset
/// is how long it has stood until now, and only laps tell how long it had by an earlier moment.

/// Goes on behind midnight.
qint64 timeOfDayAt(qint64 elapsed);
/// The same for what the feed tells just now, also while the clock stands.
qint64 timeOfDayNow(qint64 elapsed);
/// 0 while the start is not known: until then they count from it.
qint64 ifStartKnown(qint64 timeOfDay);
qint64 elapsedAt(qint64 timeOfDay);
/// For a time of day that tells no day: the one that lies nearest to an elapsed time.
qint64 elapsedAt(qint64 timeOfDay, qint64 near);
qint64 elapsedNow(const TSessionInfo &session = SessionRecord); ///< by its clock

/// The date-time of a time of day that goes on behind midnight; without a date while the day of the
/// session is not known.
DateTime dateTimeAt(qint64 timeOfDay);
/// That of an elapsed time.
DateTime MomentOf(qint64 elapsed);

/// Where no clock has told ElapsedOffset, the latest lap does.
void findElapsedOffset();

/// Takes the start of the session, counted from day 0. One at midnight belongs to the day before,
/// since a StartTimeOfDay of 0 stands for none.
void setSessionStart(qint64 start);
/// Where no date is told, the clocks say on which day it was.
void setSessionStartTime(qint64 timeOfDay);

/// The time of day that the user has set as the start, 0 = none. Session time counts from it for
/// the whole run; the times of a feed go on by its own clocks, which may tell another start.
inline qint32 StartSetByUser = 0;
inline qint32 shownStartTime(const TSessionInfo &session)
{
    return StartSetByUser > 0 ? StartSetByUser : session.StartTimeOfDay;
}
DateTime shownStart(const TSessionInfo &session);
