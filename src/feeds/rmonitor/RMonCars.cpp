#include "Derived.h"
#include "LapStatistics.h"
#include "Model.h"
#include "RMonDecoder.h"
#include "Registry.h"
#include "SessionStore.h"
#include "TextLiterals.h"

void TRMON::reportInvalid(QStringView what, QStringView text)
{
    News.status.append(u"INVALID ").append(what).append(u':').append(text).append(u"\r\n");
    m_isBad = true;
}

bool TRMON::isNoCar(QStringView registration) const
{
    return registration.startsWith(u"Tx")
        || (registration.size() > 3 && registration.startsWith(u"9X", Qt::CaseInsensitive));
}

int TRMON::findCar(const QString &registration)
{
    if (registration.isEmpty() || isNoCar(registration))
        return -1;
    const int index = FindOrAddCompetitor(registration, -1, true);
    if (index < 0)
        reportInvalid(u"Number", registration);
    return index;
}

bool TRMON::isUnrelated(const TCompetitorInfo &car) const
{
    return InputFilters[FilterUnrelated].checked && car.DisplayNumber.size() > 3
        && car.Number.size() > 4 && QStringView(car.FirstName).trimmed().isEmpty()
        && QStringView(car.LastName).trimmed().isEmpty();
}

void TRMON::fillClassName(TCompetitorInfo &car) const
{
    if (car.ClassName.isEmpty())
        car.ClassName = GetClassName(car.ClassIndex);
}

void TRMON::lookUpStoredBest(TCompetitorInfo &car) const
{
    if (car.PrevBestTime >= 1 || isRace() || !SessionTable.isOpen() || car.ClassName.isEmpty())
        return;
    // Many servers tell the class behind the standings: by then this run has a row, too.
    Query rows = SessionTable.select(
        u"WHERE Number = ? AND Class = ? AND SessionCode <> ? AND OverallBestTime > 0 "
        "AND OverallBestTime < ? ORDER BY IDX DESC LIMIT 1"_qs,
        {car.Number, car.ClassName, SessionRecord.SessionCode, NoTime});
    car.PrevBestTime = rows.next() ? rows.integer("OverallBestTime") : NoTime;
}
