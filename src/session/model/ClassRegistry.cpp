#include "Colors.h"
#include "DataFiles.h"
#include "Limits.h"
#include "Model.h"
#include "Registry.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

Color builtInColor(const QString &name)
{
    static const struct
    {
        QStringView name;
        Color color;
    } known[] = {{u"DPi", 255},     {u"GTLM", 8421631}, {u"LMP2", 32768},
                 {u"GTD", 8454016}, {u"GS", 32768},     {u"ST", 8454016}};
    for (const auto &entry : known)
        if (name == entry.name)
            return entry.color;
    return White;
}

void readDriveTimes(TClassLeader &entry, const QString &name)
{
    const SettingsFile &file = dataFile(u"ClassColors.ini"_qs);
    entry.MinimumDriveTime = qint32(timeUnits(file.integer(u"MinimumDriveTimes"_qs, name)));
    entry.MaximumDriveTime = qint32(timeUnits(file.integer(u"MaximumDriveTimes"_qs, name)));
}

void readClassSettings(TClassLeader &entry, const QString &name)
{
    const SettingsFile &file = dataFile(u"ClassColors.ini"_qs);
    entry.Color = file.integer(u"ClassColors"_qs, name, builtInColor(name));
    readDriveTimes(entry, name);
}

} // namespace

int FindOrAddClass(const QString &ClassName, bool AddIfMissing)
{
    const QStringView wanted = QStringView(ClassName).trimmed();
    if (wanted.isEmpty())
        return -1;
    for (int index = 0; index < ClassList.size(); ++index) {
        const QStringView name = QStringView(ClassList[index].Name).trimmed();
        if (name.compare(wanted, Qt::CaseInsensitive) == 0)
            return index;
    }
    if (!AddIfMissing || ClassList.size() >= Limits::Classes)
        return -1;
    TClassLeader entry;
    entry.Name = wanted.toString();
    entry.LeaderIndex = -1;
    readClassSettings(entry, entry.Name);
    entry.LSPThreshold = GetClassLSPThreshold(entry.Name);
    ClassList.append(std::move(entry));
    return ClassList.size() - 1;
}

QString GetClassName(int ClassIndex)
{
    return ClassList.has(ClassIndex) ? ClassList[ClassIndex].Name : QString();
}

void NameClass(int ClassIndex, const QString &ClassName)
{
    while (ClassList.size() <= ClassIndex) {
        TClassLeader &entry = ClassList.append();
        entry.LeaderIndex = entry.MinimumDriveTime = entry.MaximumDriveTime = -1;
    }
    TClassLeader &entry = ClassList[ClassIndex];
    if (entry.Name == ClassName)
        return;
    entry.Name = ClassName;
    entry.LeaderIndex = -1;
    entry.BestLapTime = 0;
    entry.ClassNumber = ClassIndex;
    readClassSettings(entry, ClassName.trimmed());
    entry.LSPThreshold = GetClassLSPThreshold(ClassName);
}

qint32 GetClassColor(const QString &ClassName)
{
    const int index = FindOrAddClass(ClassName, true);
    if (index < 0)
        return White;
    TClassLeader &entry = ClassList[index];
    if (entry.Color == Black) // not read yet, or really black
        readClassSettings(entry, ClassName.trimmed());
    return entry.Color;
}

void SetClassColor(const QString &ClassName, qint32 Color)
{
    const int index = FindOrAddClass(ClassName, true);
    if (index < 0)
        return;
    ClassList[index].Color = Color;
    SettingsFile file(DataFolder + u"ClassColors.ini"_qs);
    file.setInteger(u"ClassColors"_qs, ClassName.trimmed(), Color);
    updateDataFile(file);
}

void readDriveTimes()
{
    for (TClassLeader &entry : ClassList)
        readDriveTimes(entry, entry.Name.trimmed());
}

qint32 GetClassLSPThreshold(const QString &ClassName)
{
    return dataFile(u"ClassMenus.ini"_qs).integer(u"LSP Threshold"_qs, ClassName.trimmed());
}

QString seriesOfClasses()
{
    QString series;
    for (const TClassLeader &entry : ClassList)
        if (const QString name = entry.Name.trimmed(); !name.isEmpty())
            series += name + u'_';
    return series.isEmpty() ? u"Series"_qs : series;
}
