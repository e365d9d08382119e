#include "DebugLog.h"
#include "Guarded.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Registry.h"
#include "SettingsFile.h"
#include "Track.h"
#include "TrackDistances.h"

#include <QFile>

QString TrackDefinitionFile()
{
    return TrackMapFile.isEmpty() ? QString() : changeExtension(filePath(TrackMapFile), u".ini"_qs);
}

namespace {

TSectionData customSection(const SettingsFile &file, const QString &name)
{
    TSectionData section;
    section.Name = name;
    section.Alias = file.text(u"Alias"_qs, name, name);
    section.StartLine = file.text(name, u"Start"_qs);
    section.EndLine = file.text(name, u"End"_qs);
    section.SectionType = u"C"_qs;
    section.StartDistance = distanceOf(section.StartLine);
    section.EndDistance = distanceOf(section.EndLine);
    if (section.StartDistance >= 0 && section.EndDistance >= 0)
        section.Length = milesBetween(section.StartDistance, section.EndDistance);
    return section;
}

} // namespace

void LoadCustomSections()
{
    const QString path = TrackDefinitionFile();
    if (path.isEmpty() || !QFile::exists(path))
        return;
    const SettingsFile file(path);
    DynArray<TSectionData> &sections = TrackRecord.Sections;
    const int last = std::min(file.integer(u"Track"_qs, u"Sections"_qs, -1), Limits::Sections);
    for (int number = 0; number <= last; ++number) {
        const QString name =
            file.text(u"Sections"_qs, u"Section_"_qs + QString::number(number)).trimmed();
        if (name.isEmpty() || !file.text(name, u"Type"_qs).contains(u'C'))
            continue;
        const int index = GetSectionIndex(name);
        if (index < 0 && sections.size() < Limits::Sections)
            sections.append(customSection(file, name));
        else if (index >= 0 && sections[index].SectionType.contains(u'L'))
            sections[index].SectionType = u"C"_qs;
    }
    TrackRecord.SectionCount = sections.size();
    if (TrackRecord.MapDefined && !TrackRecord.TimeLines.isEmpty())
        return;
    if (!guarded("RebuildSections", [] { RebuildSections(true); }))
        DebugLog.write(u"Error sort track in LoadCustomSections"_qs);
}
