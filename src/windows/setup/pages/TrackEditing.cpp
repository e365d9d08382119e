#include "TrackEditing.h"

#include "CarTracker.h"
#include "Crossings.h"
#include "Derived.h"
#include "DisplayView.h"
#include "Fuel.h"
#include "Guarded.h"
#include "Host.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "Shell.h"
#include "Track.h"
#include "TrackDefinition.h"
#include "TrackDistances.h"
#include "WindowKinds.h"

#include <QRegularExpression>

namespace {

void measure(TSectionData &section)
{
    const double start = distanceOf(section.StartLine), end = distanceOf(section.EndLine);
    if (start < 0 || end < 0)
        return;
    section.StartDistance = start;
    section.EndDistance = end > 0 ? end : lapMetres();
    section.Length = milesBetween(section.StartDistance, section.EndDistance);
}

/// It becomes the title of columns, and a section of the definition file.
bool isSectionName(const QString &name)
{
    static const QRegularExpression word(uR"(\A[A-Za-z]\w{0,9}\z)"_qs);
    static const QStringList taken{u"Track"_qs,     u"Alias"_qs, u"Sections"_qs,
                                   u"Timelines"_qs, u"Lap"_qs,   u"StopTime"_qs};
    return word.match(name).hasMatch() && !taken.contains(name, Qt::CaseInsensitive);
}

} // namespace

void saveTrackConfiguration()
{
    if (PrimaryMap)
        SaveTrackDefinition(PrimaryMap->projection);
}

void trackEdited()
{
    saveTrackConfiguration(); // first: the aliases are read from the file again
    RebuildSections(false);
    if (SessionDatabase.isOpen() && !TrackRecord.Sections.isEmpty())
        guarded("SaveTrackToDatabase", [] { SaveTrackToDatabase(); });
    announceChange(Change::Track);
    shell().toggleMenuItem();
}

void setTrackLength(double miles)
{
    TrackRecord.TrackLength = SessionRecord.TrackLength = miles;
    bookFuelOfAllCars();
    trackEdited();
}

bool setAlias(const QString &section, const QString &alias)
{
    for (const TSectionData &other : TrackRecord.Sections)
        if (!alias.isEmpty() && other.Name != section
            && (other.Name == alias || other.Alias == alias))
            return false;
    if (const int index = GetSectionIndex(section); index >= 0)
        TrackRecord.Sections[index].Alias = alias.isEmpty() ? section : alias;
    trackEdited();
    return true;
}

bool moveTimeLine(const QString &line, double metres)
{
    const int index = FindOrAddTimeLine(line, false);
    const bool isOrigin = line == TrackRecord.ControlLine;
    if (index < 0 || isOrigin || !(metres >= 0 && metres < lapMetres()))
        return false;
    TrackRecord.TimeLines[index].Distance = metres;
    for (TSectionData &section : TrackRecord.Sections)
        if (section.StartLine == line || section.EndLine == line)
            measure(section);
    trackEdited();
    return true;
}

Outcome addSection(const QString &name, const QString &startLine, const QString &endLine)
{
    const auto isLine = [](const QString &line) { return FindOrAddTimeLine(line, false) >= 0; };
    if (!isSectionName(name))
        return {false, u"A section needs a name of its own, of up to 10 letters and digits."_qs};
    if (GetSectionIndex(name) >= 0 || isLine(name))
        return {false, u"The track has a \"%1\" already."_qs.arg(name)};
    if (!isLine(startLine) || !isLine(endLine) || startLine == endLine)
        return {false, u"A section goes from one time line to another."_qs};
    if (TrackRecord.Sections.size() >= Limits::Sections)
        return {false, u"The track can't have more sections."_qs};

    TSectionData section;
    section.Name = section.Alias = name;
    section.StartLine = startLine;
    section.EndLine = endLine;
    section.SectionType = u"C"_qs;
    measure(section);
    TrackRecord.Sections.append(section);
    trackEdited();
    regenerateSectionTimes();
    return {true};
}

bool canDeleteSection(const QString &name)
{
    const int index = GetSectionIndex(name);
    return index >= 0
        && (TrackRecord.MapDefined || TrackRecord.Sections[index].SectionType.contains(u'C'));
}

void deleteSection(const QString &name)
{
    if (!canDeleteSection(name))
        return;
    DynArray<TSectionData> others;
    for (const TSectionData &section : TrackRecord.Sections)
        if (section.Name != name)
            others.append(section);
    TrackRecord.Sections = others;
    if (const QString path = TrackDefinitionFile(); !path.isEmpty()) {
        SettingsFile file(path);
        file.deleteKey(name, u"Type"_qs); // else the next track record brings it back
        file.deleteKey(u"Alias"_qs, name);
        file.save();
    }
    trackEdited();
}

void regenerateSectionTimes()
{
    host().byAndBy([next = 0]() mutable {
        if (!CompetitorList.has(next)) {
            announceChange(Change::Track | Change::Splits | Change::Laps);
            return false;
        }
        const LiveScope live;
        TCompetitorInfo &car = CompetitorList[next++];
        RebuildCompetitorCrossings(car, true);
        for (int section = 0; section < TrackRecord.Sections.size(); ++section)
            UpdateSectionBest(car, section);
        MarkChanged(Derived::SectionRanks);
        return true;
    });
}
