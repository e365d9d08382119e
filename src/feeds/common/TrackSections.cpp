#include "TrackSections.h"

#include "DateTimes.h"
#include "DebugLog.h"
#include "FeedNews.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Registry.h"
#include "TextLiterals.h"
#include "Track.h"
#include "TrackDistances.h"

namespace {

DynArray<TSectionData> ofType(const DynArray<TSectionData> &sections, QStringView type)
{
    DynArray<TSectionData> found;
    for (const TSectionData &section : sections)
        if (section.SectionType == type)
            found.append(section);
    return found;
}

/// From the control line to an end of the pit lane. Mostly it lies beside the lane's middle.
double milesToPitEnd(double metresOnMap)
{
    const int lane = GetSectionIndex(PitSectionName);
    const double length = lane < 0 ? 0 : TrackRecord.Sections[lane].Length;
    return length > 0 ? length / 2 : (metresOnMap > 0 ? metresOnMap : 100) / MetresPerMile;
}

void addPitLap(QString &chosen, const QString &name, const QString &start, const QString &end,
               double metresOnMap)
{
    if (GetSectionIndex(chosen) >= 0)
        return;
    chosen = name;
    if (GetSectionIndex(name) >= 0 || TrackRecord.Sections.size() >= Limits::Sections)
        return;
    TSectionData &section = TrackRecord.Sections.append();
    section.Name = section.Alias = name;
    section.StartLine = start;
    section.EndLine = end;
    section.StartDistance = section.EndDistance = -1;
    section.Length = std::max(0.0, TrackRecord.TrackLength - milesToPitEnd(metresOnMap));
    section.SectionType = u"LP"_qs;
}

} // namespace

QString sectionType(QStringView name)
{
    if (name.size() == 3 && name.startsWith(u'S'))
        return name.startsWith(u"SP") ? u"T"_qs : u"S"_qs;
    return isPitName(name) ? u"P"_qs : name.startsWith(u'I') ? u"I"_qs : u"L"_qs;
}

void takeSections(const DynArray<TSectionData> &sections)
{
    TTrackData &track = TrackRecord;
    if (track.MapDefined)
        return;
    track.Sections = sections;
    track.PitSections = ofType(sections, u"P");
    for (TSectionData &section : track.PitSections) {
        section.StartDistance = 0;
        section.SectionStatus = u"U"_qs;
    }
    track.SplitSections = ofType(sections, u"S");

    // Lines of a former description that no car ever crossed go; the sections name those there are.
    for (int index = track.TimeLines.size() - 1; index >= 0; --index)
        if (track.TimeLines[index].LastCrossingDateTime == 0)
            track.TimeLines.remove(index);
}

void addPitLaps()
{
    TTrackData &track = TrackRecord;
    addPitLap(track.InLapSection, u"IL"_qs, track.ControlLine, PitInLine, PitInOnMap);
    addPitLap(track.OutLapSection, u"OL"_qs, PitOutLine, track.ControlLine, PitOutOnMap);
}

void completeTrack()
{
    LoadCustomSections();
    RebuildSections(!TrackRecord.MapDefined); // a track map has measured its time lines
    News.track = true;
    DebugLog.write(u"SortTrack = getTrackInfo @ "_qs + formatDateTime(u"h:mm:ss.zzz"_qs, now()));
}
