#include "Crossings.h"
#include "Derived.h"
#include "DisplayView.h"
#include "Guarded.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitLane.h"
#include "ReferenceLaps.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SectionReferences.h"
#include "SettingsFile.h"
#include "Track.h"
#include "TrackDistances.h"
#include "TrackIndexes.h"
#include "Vocabulary.h"

namespace {

void sortSections()
{
    DynArray<TSectionData> &sections = TrackRecord.Sections;
    for (TSectionData &section : sections)
        section.StartDistance = distanceOf(section.StartLine);
    std::stable_sort(
        sections.begin(), sections.end(), [](const TSectionData &a, const TSectionData &b) {
            return std::tie(a.StartDistance, a.Length) < std::tie(b.StartDistance, b.Length);
        });
}

/// A line in the pit lane stands behind the one beside it on the track.
void sortTimeLines()
{
    DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    for (TTimeLine &line : lines)
        line.IsPitLine |= line.Name == PitInLine || line.Name == PitOutLine;
    std::stable_sort(lines.begin(), lines.end(), [](const TTimeLine &a, const TTimeLine &b) {
        return std::pair(a.Distance, a.IsPitLine) < std::pair(b.Distance, b.IsPitLine);
    });
}

/// The track line next to a line in the pit lane.
const TTimeLine &nearestTrackLine(int pitLine)
{
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    int before = pitLine - 1;
    while (before > 0 && isPitLine(before))
        --before;
    int after = pitLine + 1;
    while (isPitLine(after))
        ++after;
    const double distance = lines[pitLine].Distance;
    const bool isAfterNearer =
        lines.has(after) && lines[after].Distance - distance <= distance - lines[before].Distance;
    return lines[isAfterNearer ? after : before];
}

void linkPitLines()
{
    DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    for (int index = 0; index < lines.size(); ++index) {
        TTimeLine &line = lines[index];
        line.TrackLine = line.Name;
        line.IsPitLine &= index > 0; // the lap begins there
        if (line.IsPitLine)
            line.TrackLine = nearestTrackLine(index).Name;
        if (line.Name == BlendLine && !BlendTrackLine.isEmpty())
            line.TrackLine = BlendTrackLine;
        if (line.Name == TrackRecord.PitControlLine)
            line.TrackLine = TrackRecord.ControlLine;
    }
}

void measureCustomSections()
{
    for (TSectionData &section : TrackRecord.Sections) {
        const double start = distanceOf(section.StartLine);
        const double end = distanceOf(section.EndLine);
        if (!section.SectionType.contains(u'C') || start < 0 || end < 0)
            continue;
        section.StartDistance = start;
        section.EndDistance = end > 0 ? end : lapMetres();
        section.Length = milesBetween(section.StartDistance, section.EndDistance);
    }
}

bool isSection(const QString &name)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    return std::any_of(sections.begin(), sections.end(),
                       [&](const TSectionData &section) { return section.Name == name; });
}

/// "S" counts in the lap, "L" is one that others divide further; none for other names. "SP" and
/// a character name a speed trap.
QString splitType(const QString &name)
{
    const bool isTrap = name.size() == 3 && name.startsWith(u"SP", Qt::CaseInsensitive);
    if (!name.startsWith(u'S') || name == u"S/T" || isTrap
        || name.compare(u"STOPTIME", Qt::CaseInsensitive) == 0)
        return {};
    const bool isDivided = name.size() == 2 && isSection(name + u'A') && isSection(name + u'B');
    return isDivided || name == u"SB" ? u"L"_qs : u"S"_qs;
}

/// A section that the user added stays marked "C", whatever else it is.
void setSectionTypes()
{
    int lapSections = 0;
    int splitSections = 0;
    for (TSectionData &section : TrackRecord.Sections) {
        if (isPlaceholder(section))
            continue;
        const bool isCustom = section.SectionType.contains(u'C');
        const QString type = isCustom ? QString() : splitType(section.Name);
        if (isCustom)
            section.SectionType.remove(u'T');
        else if (!type.isEmpty())
            section.SectionType = type;
        lapSections += type == u"L";
        splitSections += type == u"S";
        // A length of 0 is one that nobody knows.
        const bool isShort = section.Length > 0 && section.Length * MetresPerMile < MaxTrapLength;
        if (isShort || section.SectionType == u"T") {
            section.SectionType = (isCustom ? section.SectionType : QString()) + u'T';
            TrackRecord.TrapSections.append(section);
        }
    }
    const int count = TrackRecord.Sections.size();
    TrackRecord.SectionCount = count;
    TrackRecord.LapSectionCount = lapSections > 0 ? lapSections : count;
    TrackRecord.SplitSectionCount = splitSections > 0 ? splitSections : count;
    TrackRecord.TrapCount = TrackRecord.TrapSections.size();
}

void readLabels()
{
    const SettingsFile file(TrackDefinitionFile());
    for (TSectionData &section : TrackRecord.Sections) {
        if (section.Alias.isEmpty() || section.Alias == section.Name)
            section.Alias = file.text(u"Alias"_qs, section.Name, section.Name);
        section.LabelX = file.integer(section.Name, u"X"_qs);
        section.LabelY = file.integer(section.Name, u"Y"_qs);
    }
    for (TTimeLine &line : TrackRecord.TimeLines) {
        line.TempLocationX = file.integer(line.Name, u"TempLocation_X"_qs, line.TempLocationX);
        line.TempLocationY = file.integer(line.Name, u"TempLocation_Y"_qs, line.TempLocationY);
    }
}

/// Decided by the lines beside the ends of the pit lane, which are named like them with a "T".
bool pitCrossesControlLine()
{
    const auto besideOnTrack = [](QString line) {
        const qsizetype letter = line.indexOf(u'P');
        return distanceOf(letter < 0 ? line : line.replace(letter, 1, u'T'));
    };
    const double exit = besideOnTrack(PitOutLine);
    return exit < 0 || exit <= besideOnTrack(PitInLine);
}

/// What is looked up for every crossing and every comparison. The stamp on the sections tells
/// whether it still fits them.
struct SectionTables
{
    QHash<PooledText, LineSections> byLine;
    std::vector<SectionKind> kinds;
    int stamp = 0;
};

bool mayEndInNextLap(const TSectionData &section)
{
    const int start = FindOrAddTimeLine(section.StartLine, false);
    const int end = FindOrAddTimeLine(section.EndLine, false);
    return start < 0 || end <= start || (isPitLine(start) && isPitLine(end));
}

const SectionTables &sectionTables()
{
    static SectionTables tables;
    DynArray<TSectionData> &sections = TrackRecord.Sections;
    if (tables.stamp != 0 && sections.stamp() == tables.stamp)
        return tables;
    tables.byLine.clear();
    tables.kinds.clear();
    for (int index = 0; index < sections.size(); ++index) {
        const TSectionData &section = sections[index];
        tables.byLine[PooledText(section.StartLine)].starts.push_back(index);
        tables.byLine[PooledText(section.EndLine)].ends.push_back(index);
        const bool hasParts = section.Name.size() == 2
            && (isSection(section.Name + u'A') || isSection(section.Name + u'B'));
        tables.kinds.push_back({PooledText(section.Name), section.SectionType.contains(u'S'),
                                section.SectionType.contains(u'C'), hasParts,
                                mayEndInNextLap(section)});
    }
    tables.byLine.remove(PooledText());
    sections.setStamp(++tables.stamp);
    return tables;
}

/// Lets the cars and the bests follow the track. A mid-race call that changes nothing costs
/// nothing.
void updateCars(TrackIndexes &indexes)
{
    const TrackIndexes::Change change = indexes.follow();
    TrackRecord.Sections.setStamp(0);
    if (!change.sections && !change.timeLines)
        return;
    if (change.sections) {
        SessionOptimalLap.SectionTimes.clear();
        for (TClassLeader &entry : ClassList)
            entry.BestSectionsLap = {};
    }
    for (TCompetitorInfo &car : CompetitorList) {
        guarded("Section times of a car", [&] {
            const TTelemetryData &location = car.Location;
            if (location.LastTimeLineIndex < 0 || location.CurrentSectionIndex < 0)
                UpdateCurrentTimeLine(car); // else it has followed
            if (!change.sections)
                return;
            for (TSectionTimes &best : car.OptimalLap.SectionTimes)
                best.SectionTime = 0;
            UpdateLapSectionTimes(car, -1);
        });
    }
    MarkChanged(Derived::TrackAndPitOrders);
    MarkChanged(Derived::TrackProgress);
    MarkChanged(Derived::SectionRanks);
}

} // namespace

void RebuildSections(bool RebuildPositions)
{
    const LiveScope live;
    if (SessionRecord.TimeUnitFactor == 0)
        SessionRecord.TimeUnitFactor = 1;
    TrackRecord.TrapSections.clear();
    if (TrackRecord.Sections.isEmpty())
        return;

    TrackIndexes indexes;
    const int pitSection = GetSectionIndex(PitSectionName);
    if (pitSection >= 0) {
        PitInLine = TrackRecord.Sections[pitSection].StartLine;
        PitOutLine = TrackRecord.Sections[pitSection].EndLine;
    }
    placeTrack(RebuildPositions);
    sortSections();
    sortTimeLines();
    linkPitLines();
    measureCustomSections();
    readLabels();
    setSectionTypes();
    FindSpecialLines();
    TrackRecord.IsOval |= IsOvalVenue(TrackRecord.Venue);
    rebuildReferenceLaps();
    updateCars(indexes);
    takeLeadersReferences(); // else the stored lap would hold until he has driven another one
    TrackRecord.SectionsStored = false;
}

void FindSpecialLines()
{
    TTrackData &track = TrackRecord;
    track.ControlLineIndex = std::max(0, FindOrAddTimeLine(track.ControlLine, false));
    track.PitControlLineIndex = std::max(0, FindOrAddTimeLine(track.PitControlLine, false));
    if (FindOrAddTimeLine(track.StartLine, false) < 0)
        track.StartLine = track.ControlLine;
    track.StartLineIndex = std::max(0, FindOrAddTimeLine(track.StartLine, false));
    track.OutLapSectionIndex = GetSectionIndex(track.OutLapSection);
    track.InLapSectionIndex = GetSectionIndex(track.InLapSection);
    PitSectionIndex = GetSectionIndex(PitSectionName);
    PitInLineIndex = FindOrAddTimeLine(PitInLine, false);
    PitOutLineIndex = FindOrAddTimeLine(PitOutLine, false);
    if (PitSectionIndex >= 0 && PitInLineIndex >= 0 && PitOutLineIndex >= 0)
        track.PitCrossesControlLine = pitCrossesControlLine();
}

bool hasStandInSection()
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    return !sections.isEmpty() && std::ranges::all_of(sections, [](const TSectionData &section) {
        return section.Name == u"LAP" || section.SectionType.contains(u'P');
    });
}

bool areOnlyLapsTold()
{
    const auto hasLap = [](const TCompetitorInfo &car) { return car.Laps > 0; };
    const auto isPassed = [](const TTimeLine &line) {
        return line.Name != TrackRecord.ControlLine && line.LastCrossingDateTime > 0;
    };
    // Imported lap times have sections, but no lines.
    return (!TrackRecord.TimeLines.isEmpty() || hasStandInSection())
        && std::ranges::none_of(TrackRecord.TimeLines, isPassed)
        && std::ranges::any_of(CompetitorList, hasLap);
}

bool isTrackKindKnown()
{
    const TTrackData &track = TrackRecord;
    return !track.Venue.isEmpty()
        && (track.Venue != track.TrackName || !track.TrackInfoText.isEmpty());
}

bool IsOvalVenue(const QString &Venue)
{
    return Venue == u"O" || Venue == u"I" || Venue == u"Oval" || Venue == u"Indy";
}

void TrackLinesChanged()
{
    TrackIndexes indexes;
    updateCars(indexes);
}

void setVenue(const QString &venue)
{
    if (IsOvalVenue(TrackRecord.Venue)) // else somebody else may have told it
        TrackRecord.IsOval = false;
    TrackRecord.Venue = venue;
}

bool CountsInLap(int SectionIndex)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    return sections.has(SectionIndex) && sections[SectionIndex].SectionType.contains(u'S');
}

const LineSections &SectionsAtLine(PooledText TimeLine)
{
    static const LineSections none;
    const QHash<PooledText, LineSections> &byLine = sectionTables().byLine;
    const auto found = byLine.constFind(TimeLine);
    return found == byLine.cend() ? none : *found;
}

const std::vector<SectionKind> &SectionKinds()
{
    return sectionTables().kinds;
}
