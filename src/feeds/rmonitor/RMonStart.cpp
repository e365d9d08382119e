#include "RMonStart.h"

#include "DateTimes.h"
#include "Model.h"

bool setSessionStart(qint64 start)
{
    TSessionInfo &session = SessionRecord;
    const qint64 former = session.StartDate * MillisecondsPerDay + session.StartTimeOfDay;
    if (start < 1 || (session.StartTimeOfDay > 0 && std::abs(start - former) < 2))
        return false;
    session.StartDate = qint32((start - 1) / MillisecondsPerDay);
    session.StartTimeOfDay = qint32(start - session.StartDate * MillisecondsPerDay);
    session.StartDateTime = double(start) / double(MillisecondsPerDay);
    return true;
}
