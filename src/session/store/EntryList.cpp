#include "AnsiText.h"
#include "Imports.h"
#include "Numbers.h"
#include "Registry.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QFile>
#include <QFileInfo>

namespace {

constexpr int MostDrivers = 9;

/// The list of a class, under the name that a user would give it or under that of a saved list.
QString entryListFile(const QString &className)
{
    const QString base = className.section(u'/', 0, 0).trimmed();
    const QString file = DataFolder + MakeSafeName(base) + u".txt"_qs;
    const QString saved = DataFolder + MakeSafeName(MakeReportFileName(className)) + u".txt"_qs;
    return !QFileInfo(file).isFile() && QFileInfo(saved).isFile() ? saved : file;
}

QStringList linesOf(QFile &file)
{
    return fromUtf8OrAnsi(file.readAll()).remove(u'\r').split(u'\n');
}

/// Cuts the fields off a line.
class Fields
{
public:
    Fields(const QString &line, QChar separator) : m_line(line), m_separator(separator) {}

    bool atEnd() const { return m_line.isEmpty(); }
    QString next() { return ExtractField(m_separator, m_line).remove(u'"'); }
    void skip(int count)
    {
        while (count-- > 0)
            next();
    }
    /// An empty field leaves what is known.
    void read(QString &value)
    {
        if (const QString field = next().trimmed(); !field.isEmpty())
            value = field;
    }

private:
    QString m_line;
    QString m_separator;
};

/// The drivers take the places that they have in the list, with what is known of them.
void readDrivers(Fields &fields, TCompetitorInfo &car)
{
    qint32 count = 0;
    if (!toInteger(fields.next().trimmed(), count) || count < 1 || count > MostDrivers)
        return;
    DynArray<TTeamDriver> drivers;
    while (drivers.size() < count && !fields.atEnd()) {
        const QString name = fields.next();
        TTeamDriver &driver = drivers.append(car.TeamDrivers[FindOrAddTeamDriver(name, car)]);
        fields.read(driver.EntryText2);
        fields.read(driver.EntryText3);
        fields.read(driver.DriverClassification);
    }
    car.TeamDrivers = drivers;
}

/// As the program saves it.
void readSavedEntry(Fields &fields, TCompetitorInfo &car)
{
    fields.skip(2);
    fields.read(car.TeamName);
    QString make;
    fields.read(make);
    if (!car.Make.contains(make))
        car.Make = make;
    fields.read(car.Sponsor);
    readDrivers(fields, car);
}

void readEntry(Fields &fields, TCompetitorInfo &car)
{
    fields.skip(7);
    for (QString *value : {&car.Make, &car.CompetitorInfoText, &car.TeamName, &car.Sponsor,
                           &car.HomeTown, &car.Chassis, &car.Engine, &car.Tires})
        fields.read(*value);
}

} // namespace

bool LoadEntryList(QString &Message, TCompetitorInfo &Car)
{
    if (Car.ClassName.isEmpty())
        Car.ClassName = GetClassName(Car.ClassIndex);
    if (Car.ClassName.isEmpty())
        return false;
    QFile file(entryListFile(Car.ClassName));
    if (!file.open(QIODevice::ReadOnly)) {
        Message = u"Entry List %1 not found."_qs.arg(file.fileName());
        return false;
    }
    Message = u"%1 not in %2"_qs.arg(Car.DisplayNumber, file.fileName());

    const QStringList lines = linesOf(file);
    const bool isSaved = lines.first().contains(u'|');
    const QChar separator = isSaved ? u'|' : lines.first().contains(u'\t') ? u'\t' : u',';
    const QString start = isSaved ? Car.DisplayNumber + u'|' : u'"' + Car.DisplayNumber + u'"';
    const auto line = std::find_if(lines.begin(), lines.end(), [&start](const QString &line) {
        return line.startsWith(start);
    });
    if (line == lines.end())
        return false;
    Fields fields(*line, separator);
    if (fields.next() != Car.DisplayNumber)
        return false;
    (isSaved ? readSavedEntry : readEntry)(fields, Car);
    Message.clear();
    return true;
}
