#include "SessionFlags.h"

bool SkipRecords = false;
bool DebugLogging = false;
QByteArray TrackDefinitionOverride;
QString SessionFilter;

bool isCold(QStringView flag)
{
    return flag == u"C" || flag.compare(u"COLD", Qt::CaseInsensitive) == 0;
}

QChar flagLetter(QStringView flag)
{
    return flag.isEmpty() ? QChar() : flag.front().toUpper();
}

bool passesSessionFilter(QStringView sessionCode)
{
    if (!SessionFilter.contains(u'*'))
        return SessionFilter.isEmpty()
            || sessionCode.compare(SessionFilter, Qt::CaseInsensitive) == 0;
    const QString part = QString(SessionFilter).remove(u'*');
    return !part.isEmpty() && sessionCode.contains(part, Qt::CaseInsensitive);
}
