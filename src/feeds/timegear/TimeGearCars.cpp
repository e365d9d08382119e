#include "TimeGearCars.h"

#include "Model.h"
#include "Registry.h"
#include "Transponders.h"

namespace {

qint32 keyOf(qint32 transponder)
{
    return transponder > 0 ? transponder : -1;
}

int addCar(const QString &number, qint32 transponder)
{
    return FindOrAddCompetitor(number, -1, true, keyOf(transponder));
}

} // namespace

int carOf(const QString &number, qint32 transponder, bool add, qint32 entryKey)
{
    int index = FindOrAddCompetitor(number, -1, false, keyOf(transponder), entryKey);
    if (const std::vector<int> cars = FindCompetitorsByNumber(number, -1, -1, entryKey);
        index < 0 && cars.size() == 1)
        index = cars[0];
    if (index < 0)
        return add ? addCar(number, transponder) : -1;
    TCompetitorInfo &car = CompetitorList[index];
    if (transponder > 0 && car.TransponderID <= 0)
        setTransponder(car, transponder);
    return index;
}

int entryOf(const QString &number, qint32 transponder, const QString &className)
{
    int index = FindOrAddCompetitor(number, -1, false, keyOf(transponder));
    for (const int other : FindCompetitorsByNumber(number)) {
        const QString &name = CompetitorList[other].ClassName;
        if (index < 0 && (name == className || name.isEmpty() || className.isEmpty()))
            index = other;
    }
    if (index < 0)
        return addCar(number, transponder);
    if (transponder > 0)
        setTransponder(CompetitorList[index], transponder);
    return index;
}
