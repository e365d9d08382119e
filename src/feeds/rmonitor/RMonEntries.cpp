#include "Derived.h"
#include "Drivers.h"
#include "FieldReader.h"
#include "Imports.h"
#include "Limits.h"
#include "Model.h"
#include "Numbers.h"
#include "RMonDecoder.h"
#include "Registry.h"
#include "SessionStore.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "Transponders.h"
#include "Vocabulary.h"

/// What both kinds of entry records tell of a car.
struct RMonEntry
{
    QString registration;
    QString number;
    QString firstName;
    QString lastName;
    qint32 classNumber = -1;
};

namespace {

/// Under this run number the feed names the cars, but not their drivers.
constexpr int RunWithoutDrivers = 95;

QString fullName(const QString &first, const QString &last)
{
    return (first + u' ' + last).trimmed();
}

/// The number is an index into ClassList; below 0 is no class.
bool readClassNumber(QStringView text, qint32 &number)
{
    return toInteger(text.trimmed(), number) && number < Limits::Classes;
}

void completeFromEntryList(TCompetitorInfo &car)
{
    QString message; // tells in which list the car stands
    LoadEntryList(message, car);
}

/// Finds or adds the entry's car and gives it its class; null when it is of no class that races.
TCompetitorInfo *takeCar(const RMonEntry &entry)
{
    if (GetClassName(entry.classNumber) == u"X2")
        return nullptr;
    const int index = FindOrAddCompetitor(entry.registration, -1, true);
    if (index < 0)
        return nullptr;
    TCompetitorInfo &car = CompetitorList[index];
    car.DisplayNumber = entry.number;
    if (car.ClassIndex != entry.classNumber)
        MarkChanged(Derived::ClassLeaders);
    car.ClassIndex = entry.classNumber;
    if (ClassList.has(car.ClassIndex))
        car.ClassName = ClassList[car.ClassIndex].Name;
    return &car;
}

/// True when the driver is another one than before. An entry without a name says nothing of him.
bool takeDriver(TCompetitorInfo &car, const RMonEntry &entry)
{
    const QString name = fullName(entry.firstName, entry.lastName);
    const bool changed = fullName(car.FirstName, car.LastName) != name;
    if (SessionRecord.RunNumber == RunWithoutDrivers && !(changed && car.Driver.isEmpty()))
        return false;
    if (name.isEmpty() || isOverruled(car, name))
        return false;
    car.FirstName = entry.firstName;
    car.LastName = entry.lastName;
    car.Driver = name;
    return changed;
}

qint64 storeEntry(const TCompetitorInfo &car, const RMonEntry &entry)
{
    const bool hasClassName = entry.classNumber < 0 || !GetClassName(entry.classNumber).isEmpty();
    return CompetitorsTable.put(
        {{"SessionCode", SessionRecord.SessionCode}, {"Number", entry.registration}},
        {{"TransponderID", car.TransponderID},
         {"FirstName", entry.firstName},
         {"LastName", entry.lastName},
         {"ShortName", fullName(entry.firstName, entry.lastName)},
         {"Class", hasClassName ? SqlValue(car.ClassName) : SqlValue(entry.classNumber)},
         {"ClassNr", entry.classNumber}});
}

void renameClass(int number, const QString &name)
{
    NameClass(number, name);
    for (TCompetitorInfo &car : CompetitorList) {
        if (car.ClassIndex == number) {
            car.ClassName = name;
            completeFromEntryList(car);
            if (isWritten(CompetitorsTable)) // the entry came before the class
                CompetitorsTable.put(
                    {{"SessionCode", SessionRecord.SessionCode}, {"Number", car.Number}},
                    {{"Class", name}});
        }
    }
    MarkChanged(Derived::ClassLeaders);
}

} // namespace

void TRMON::DecodeNames(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    RMonEntry entry;
    entry.registration = fields.next().toString();
    entry.number = fields.next().toString();
    const QStringView transponderText = fields.next();
    entry.firstName = fields.next().toString();
    if (fields.atEnd())
        return; // cut off
    entry.lastName = fields.next().toString();
    const QString make = fields.next().toString();
    const bool hasClass = readClassNumber(fields.next(), entry.classNumber);
    if (!isCar(entry))
        return;

    qint32 transponder = 0;
    const qsizetype end = transponderText.indexOf(m_delimiter);
    const bool hasTransponder =
        transponderText.isEmpty() || toInteger(transponderText.left(end).trimmed(), transponder);
    if (!hasTransponder) // the entry is a good one all the same
        News.status.append(u"INVALID Message:").append(transponderText).append(u"\r\n");
    if (!hasClass)
        return reportInvalid(u"ClassNr",
                             QString(u" for "_qs + entry.firstName + u' ' + entry.lastName));
    TCompetitorInfo *car = takeCar(entry);
    if (!car)
        return;
    if (hasTransponder)
        setTransponder(*car, transponder);
    if (!make.isEmpty())
        car->Make = car->Chassis = make;
    const bool changed = takeDriver(*car, entry);
    if (!car->Driver.isEmpty())
        FindOrAddTeamDriver(car->Driver, *car);
    if (changed && !m_retelling.mayBeBehind())
        UpdatePitDriverChange(*car);
    completeFromEntryList(*car);

    if (!isWritten(CompetitorsTable))
        return;
    const qint64 row = storeEntry(*car, entry);
    if (!make.isEmpty())
        CompetitorsTable.update(row, {{"Chassis", make}});
    lookUpStoredBest(*car);
}

void TRMON::DecodeCompetitorInfo(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    RMonEntry entry;
    entry.registration = fields.next().toString();
    entry.number = fields.next().toString();
    const QStringView classText = fields.next();
    entry.firstName = fields.next().toString();
    entry.lastName = fields.next().toString();
    const QString make = fields.next().toString();
    const QString team = fields.next().toString().remove(u'"');

    if (!isCar(entry))
        return;
    if (!readClassNumber(classText, entry.classNumber)) {
        reportInvalid(u"ClassNr", classText);
        entry.classNumber = -1;
    }
    TCompetitorInfo *car = takeCar(entry);
    if (!car)
        return;
    car->Make = make;
    car->CompetitorInfoText = team;
    if (!make.isEmpty())
        car->Engine = make;
    if (!team.isEmpty())
        car->Sponsor = team;
    // Once the track is known, "$A" is what tells of driver changes.
    if (takeDriver(*car, entry) && TrackRecord.TrackInfoText.isEmpty()
        && !m_retelling.mayBeBehind())
        UpdatePitDriverChange(*car);
    completeFromEntryList(*car);

    if (isRace() && !isActive(*car) && !hadStopped(*car)
        && SessionRecord.SessionStatus.contains(u"WAITING", Qt::CaseInsensitive))
        car->Status = u"Grid"_qs;
    if (car->Status.isEmpty() && !hadStopped(*car))
        car->Status = CarStatus::NotBeenOut;

    if (!isWritten(CompetitorsTable))
        return;
    const qint64 row = storeEntry(*car, entry);
    if (!make.isEmpty())
        CompetitorsTable.update(row, {{"Engine", make}});
    if (!team.isEmpty())
        CompetitorsTable.update(row, {{"Sponsor", team}});
    lookUpStoredBest(*car);
}

bool TRMON::isCar(const RMonEntry &entry) const
{
    const QString &track = SessionRecord.TrackName;
    const bool isUnrelated =
        InputFilters[FilterUnrelated].checked && entry.lastName == u"--- Unrelated ---";
    const bool isTrack = entry.registration == track && entry.number == track;
    return !isNoCar(entry.registration) && !isUnrelated && !isTrack;
}

void TRMON::DecodeClassDescription(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QStringView numberText = fields.next();
    const QString name = fields.next().toString().remove(u'"');
    qint32 number = -1;
    if (!readClassNumber(numberText, number) || number < 0)
        return reportInvalid(u"ClassNr", numberText);

    if (!ClassList.has(number) || ClassList[number].Name != name)
        renameClass(number, name);

    QString &series = SessionRecord.Series;
    if (series != u"ROLEX SERIES" && series != u"CTSCC" && series != u"ALMS")
        series = seriesOfClasses();
}
