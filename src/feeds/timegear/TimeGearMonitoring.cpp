#include "Limits.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SectionTimes.h"
#include "TimeGearDecoder.h"
#include "Track.h"
#include "TrackDistances.h"

namespace {

/// The working ends of sectors around a line that is out of use, as indexes.
struct Bridge
{
    int start;
    int end;

    bool spans(const TSectionData &section) const
    {
        const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
        return section.StartLine == lines[start].Name && section.EndLine == lines[end].Name;
    }
};

bool touches(const TSectionData &section, const TTimeLine &line)
{
    return section.StartLine == line.Name || section.EndLine == line.Name;
}

bool isInUse(const QString &name)
{
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    return std::any_of(lines.begin(), lines.end(), [&name](const TTimeLine &line) {
        return line.Enabled && line.Name == name;
    });
}

void switchOff(TTimeLine &line)
{
    line.Enabled = false;
    for (TSectionData &section : TrackRecord.Sections) {
        if (!touches(section, line))
            continue;
        section.FromFeed = false;
        if (CountsInLap(int(&section - TrackRecord.Sections.begin())))
            section.SectionType = u"X"_qs;
    }
}

/// True when that changes something.
bool switchOn(TTimeLine &line)
{
    bool changed = !std::exchange(line.Enabled, true);
    line.MissCount = 0;
    for (TSectionData &section : TrackRecord.Sections) {
        if (!touches(section, line) || !isInUse(section.StartLine) || !isInUse(section.EndLine))
            continue;
        changed |= !std::exchange(section.FromFeed, true) || section.SectionType == u"X";
        if (section.SectionType == u"X")
            section.SectionType = u"S"_qs;
    }
    return changed;
}

/// True when lines were taken out of use, or others work.
bool countMisses(qint32 since, qint32 threshold)
{
    DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    const int limit = std::min(threshold, std::max(20, 2 * (CompetitorList.size() - 1)));
    bool changed = false;
    for (int index = 0; index < lines.size() - 1; ++index) {
        TTimeLine &line = lines[index];
        if (line.LastCrossingTOD >= since) {
            changed |= switchOn(line);
        } else if (line.IsPitLine) { // not passed on every lap
            continue;
        } else if (++line.MissCount > limit && line.Enabled) {
            switchOff(line);
            changed = true;
        }
    }
    return changed;
}

/// The sector that begins at the line, in use or not; -1 = none does.
int sectorFrom(const TTimeLine &line)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    const auto sector = std::ranges::find_if(sections, [&line](const TSectionData &section) {
        return section.StartLine == line.Name
            && (section.SectionType == u"S" || section.SectionType == u"X");
    });
    return sector == sections.end() ? -1 : int(sector - sections.begin());
}

/// Lines of speed traps lie inside of a sector.
Bridge bridgeAcross(int index)
{
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    const auto works = [&lines](int line) {
        return lines[line].Enabled && !lines[line].IsPitLine && sectorFrom(lines[line]) >= 0;
    };
    Bridge bridge{index - 1, index + 1};
    while (bridge.start > 0 && !works(bridge.start))
        --bridge.start;
    while (bridge.end < lines.size() && !works(bridge.end))
        ++bridge.end;
    return {std::max(0, bridge.start), bridge.end < lines.size() ? bridge.end : 0};
}

std::vector<Bridge> findBridges()
{
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    std::vector<Bridge> bridges;
    for (int index = 0; index < lines.size(); ++index)
        if (!lines[index].Enabled && lines[index].TrackLine == lines[index].Name)
            bridges.push_back(bridgeAcross(index));
    return bridges;
}

/// What the laps hold follows the track by itself.
void insertSection(int place, const TSectionData &section)
{
    TrackRecord.Sections.insert(place, section);
    TSectionTimes time;
    time.Section = section.Name;
    time.Lap = -1;
    const auto insertInto = [&](DynArray<TSectionTimes> &times) {
        times.growTo(place);
        times.insert(place, time);
    };
    insertInto(DefaultLap.SectionTimes);
    insertInto(CautionLap.SectionTimes);
    for (TClassLeader &entry : ClassList)
        insertInto(entry.SectionsLap.SectionTimes);
    time.SectionTime = roundToInt32(section.Length / 250 * double(timeUnits(3600000)));
    insertInto(ShortestSectionTimes);
}

/// The combined section's times, from the crossings at its ends.
void fillTimes(TCompetitorInfo &car, int index, const Bridge &bridge)
{
    // The crossing of the control line that ends a lap is stored in the next one.
    const int endsLater = bridge.end == TrackRecord.ControlLineIndex ? 1 : 0;
    for (int lap = 0; lap < car.LapList.size(); ++lap) {
        const TCrossingInfo *start = crossingOfLap(car, lap, bridge.start);
        const TCrossingInfo *end = crossingOfLap(car, lap + endsLater, bridge.end);
        if (!start || !end || end->ElapsedTime < start->ElapsedTime)
            continue;
        car.LapList[lap].SectionTimes.growTo(TrackRecord.Sections.size());
        TSectionTimes &section = car.LapList[lap].SectionTimes[index];
        section.Lap = lap;
        section.Section = TrackRecord.Sections[index].Name;
        section.SectionTime = qint32(end->ElapsedTime - start->ElapsedTime);
        section.ElapsedTime = qint32(end->ElapsedTime);
        section.TOD = end->TOD;
        section.StartTOD = qint32(start->TOD);
        section.EndTOD = qint32(end->TOD);
        section.StartDateTime = start->DateTime;
        section.EndDateTime = end->DateTime;
        section.Status = end->CrossingStatus;
        section.TrackStatus = end->TrackStatus;
        section.OTRemain = end->OTRemain;
        section.OTUsed = start->OTRemain - end->OTRemain;
    }
    UpdateLapSectionTimes(car, index);
}

void addCombinedSection(const Bridge &bridge)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    const int before = sectorFrom(lines[bridge.start]);
    if (before < 0 || sections.size() >= Limits::Sections)
        return;
    TSectionData section = sections[before];
    while (GetSectionIndex(section.Name) >= 0)
        section.Name += u'+';
    section.Alias = section.Name;
    section.StartLine = lines[bridge.start].Name;
    section.EndLine = lines[bridge.end].Name;
    section.FromFeed = true;
    section.SectionNumber = 0;
    section.SectionType = u"C"_qs;
    section.StartDistance = lines[bridge.start].Distance;
    section.EndDistance = bridge.end > 0 ? lines[bridge.end].Distance : lapMetres();
    section.Length = milesBetween(section.StartDistance, section.EndDistance);
    insertSection(before + 1, section);
    TrackLinesChanged();
    for (TCompetitorInfo &car : CompetitorList)
        fillTimes(car, before + 1, bridge);
}

/// A combined section counts in the lap as long as the sections that it stands for don't.
void countBridges(const std::vector<Bridge> &bridges)
{
    for (TSectionData &section : TrackRecord.Sections) {
        if (!section.Name.endsWith(u'+'))
            continue;
        const bool isNeeded =
            std::any_of(bridges.begin(), bridges.end(),
                        [&](const Bridge &bridge) { return bridge.spans(section); });
        section.SectionType = isNeeded ? u"CS"_qs : u"C"_qs;
    }
}

} // namespace

void TTimeGear::ValidateTimelines(qint32 Since)
{
    if (!InputFilters[MonitorTimelines].checked || TrackRecord.TimeLines.isEmpty() || Since < 1
        || !countMisses(Since, MissCountThreshold))
        return;
    const std::vector<Bridge> bridges = findBridges();
    for (const Bridge &bridge : bridges) {
        const DynArray<TSectionData> &sections = TrackRecord.Sections;
        const bool isThere =
            std::any_of(sections.begin(), sections.end(), [&](const TSectionData &section) {
                return section.Name.startsWith(u'S') && bridge.spans(section);
            });
        if (!isThere)
            addCombinedSection(bridge);
    }
    countBridges(bridges);
    TrackRecord.SectionCount = TrackRecord.Sections.size();
    TrackLinesChanged();
}
