#include "SessionFlags.h"

#include "Model.h"

void followPitLane(QStringView message)
{
    if (message.contains(u"PITS ARE OPEN", Qt::CaseInsensitive))
        SessionRecord.PitLaneStatus = u'O';
    else if (message.contains(u"PITS ARE CLOSED", Qt::CaseInsensitive))
        SessionRecord.PitLaneStatus = u'C';
}

bool passesSessionFilter(QStringView sessionCode, const QString &filter)
{
    if (!filter.contains(u'*'))
        return filter.isEmpty() || sessionCode.compare(filter, Qt::CaseInsensitive) == 0;
    const QString part = QString(filter).remove(u'*');
    return !part.isEmpty() && sessionCode.contains(part, Qt::CaseInsensitive);
}
