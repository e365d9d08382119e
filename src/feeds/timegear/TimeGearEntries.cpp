#include "Derived.h"
#include "Drivers.h"
#include "EntryColumns.h"
#include "Limits.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "SessionStore.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearLap.h"

namespace {

QString storedDriver(const QString &session, const TCompetitorInfo &car)
{
    if (!isWritten(CompetitorsTable))
        return {};
    Query entry =
        CompetitorsTable.select(u"WHERE SessionCode = ? AND Number = ? AND TransponderID = ?"_qs,
                                {session, car.Number, car.TransponderID});
    return entry.next() ? (entry.text("FirstName") + u' ' + entry.text("LastName")).trimmed()
                        : QString();
}

void storeField(qint64 row, const EntryColumn &column, const QString &text)
{
    qint32 number = 0;
    if (!column.isNumber)
        CompetitorsTable.update(row, {{column.name, text}});
    else if (toInteger(text, number))
        CompetitorsTable.update(row, {{column.name, number}});
}

/// The entry fields up to the count that the record gives; one more is sent.
void storeEntry(const QString &session, const TCompetitorInfo &car, const QString &driver,
                int count)
{
    const NameParts name(driver);
    const SqlValue start = car.StartPosition > 0 ? SqlValue(car.StartPosition) : SqlValue(nullptr);
    const qint64 row = CompetitorsTable.put(
        {{"SessionCode", session}, {"Number", car.Number}, {"TransponderID", car.TransponderID}},
        {{"ShortName", name.last},
         {"StartPosition", start},
         {"FirstName", name.first},
         {"LastName", name.last},
         {"FullName", driver}});
    for (int index = 0; index < count; ++index)
        storeField(row, TimeGearEntryColumns[index], car.DriverIDs[index]);
}

/// The entry came after laps.
void storeClass(const QString &session, const TCompetitorInfo &car)
{
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE SessionLog SET Class = ? WHERE Number = ? AND SessionCode = ? "
               "AND TransponderID = ? AND Class = ''"_qs,
               {car.ClassName, car.Number, session, car.TransponderID})
        .next();
}

} // namespace

/// True when the driver is another one than before. An entry is repeated as it is, though laps may
/// have told since who drives now, or write the same name in another way: that is no change.
bool TTimeGear::takeDriver(TCompetitorInfo &car, const QString &session, const QString &name)
{
    if (name.isEmpty())
        return false;
    QString &told = m_drivers[{car.Number, car.TransponderID}];
    if (told.isEmpty()) // the program may have been started again
        told = storedDriver(session, car);
    const bool isRepeated = std::exchange(told, name) == name;
    // Two drivers with a "/" between them: who drives is told elsewhere.
    if (!car.Driver.isEmpty() && (isRepeated || name.contains(u'/')))
        return false;
    if (isOverruled(car, name) || car.Driver == name)
        return false;
    setDriver(car, name);
    return true;
}

void TTimeGear::DecodeEntry(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(3);
    const QString session = sessionCodeOf(fields.next());
    const QString number = fields.next().trimmed().toString();
    const qint32 transponder = fields.nextHex(-1);
    const QString name = fields.next().trimmed().toString();
    const qint32 start = fields.nextHex(0);
    const qint32 announced = fields.nextHex(0);
    DynArray<QString> entryFields;
    do
        entryFields.append(fields.next().trimmed().toString());
    while (entryFields.size() <= announced && !fields.atEnd());
    const int index = entryOf(number, transponder, announced > 0 ? entryFields[0] : QString());
    if (index < 0)
        return;
    m_entries.insert(number + u' ' + QString::number(transponder), packet);
    TCompetitorInfo &car = CompetitorList[index];
    const bool driverChanged = takeDriver(car, session, name);
    if (!car.Driver.isEmpty())
        FindOrAddTeamDriver(car.Driver, car);
    if (start > 0 && start <= Limits::Positions)
        car.StartPosition = start;
    if (driverChanged && tellsCrossings(car))
        UpdatePitDriverChange(car);

    const QString formerClass = car.ClassName;
    car.DriverIDs = entryFields;
    const int count =
        std::min({announced, car.DriverIDs.size(), qint32(std::size(TimeGearEntryColumns))});
    for (int field = 0; field < count; ++field)
        if (const auto value = TimeGearEntryColumns[field].value)
            car.*value = car.DriverIDs[field];
    if (const int known = FindOrAddClass(car.ClassName, true);
        known >= 0 && known != car.ClassIndex) {
        car.ClassIndex = known;
        MarkChanged(Derived::ClassLeaders);
    }
    if (!isWritten(CompetitorsTable))
        return;
    storeEntry(session, car, name.isEmpty() ? car.Driver : name, count);
    if (formerClass.isEmpty() && !car.ClassName.isEmpty())
        storeClass(session, car);
}

void TTimeGear::DecodeBiometric(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const int index = FindOrAddCompetitor(fields.next().trimmed().toString());
    if (index < 0 || fields.next().isEmpty())
        return;
    TTelemetryData &driver = CompetitorList[index].Location;
    for (double *reading :
         {&driver.Biometric1, &driver.Biometric2, &driver.Biometric3, &driver.Biometric4,
          &driver.Biometric5, &driver.Biometric6, &driver.Biometric7})
        *reading = decimalNumber(fields.next());
}
