#include "RMonStart.h"

#include "DateTimes.h"
#include "Model.h"
#include "Moments.h"

bool correctSessionStart(qint64 start)
{
    const TSessionInfo &session = SessionRecord;
    const qint64 former = session.StartDate * MillisecondsPerDay + session.StartTimeOfDay;
    if (start < 1 || (session.StartTimeOfDay > 0 && std::abs(start - former) < 2))
        return false;
    setSessionStart(start);
    return true;
}
