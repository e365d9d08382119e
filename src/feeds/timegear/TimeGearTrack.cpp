/*
 * Takes over the track that the feed describes and the measured distances of its time lines.
 * DecodeTrackInfo stores the sections and names control lines and pit lane;
 * DecodeTimelineDistances then sets the control lines that its record marks and places the lines
 * relative to them. Both keep their last packet in TrackRecord to recognise a repeated one, and a
 * new track record clears the kept distances. Distances are ignored before a track record has come
 * and while the track is the user's own.
 */
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "Track.h"
#include "TrackDistances.h"
#include "TrackSections.h"

#include <stdexcept>

namespace {

/// In TrackInfoText, when not the feed but the user has defined the track last.
constexpr QStringView OwnDefinition(u"X");

/// Whole inches, 0 when the field is empty.
qint32 inches(QStringView text)
{
    qint32 value = 0;
    // Both decoders read their lengths before they change the track, so a throw here leaves it as
    // it was.
    if (!text.isEmpty() && !toInteger(text, value))
        throw std::invalid_argument("no length: " + text.toString().toStdString());
    return value;
}

TSectionData readSection(TimeGearFields &fields)
{
    TSectionData section;
    section.Name = fields.next().toString();
    // Told in inches, kept in miles: 63360 inches are 1 mile.
    section.Length = inches(fields.next().trimmed()) / InchesPerMile;
    section.StartLine = fields.next().toString();
    section.EndLine = fields.next().toString();
    // A distance of -1 stands for a section that has not been placed yet.
    section.StartDistance = section.EndDistance = -1;
    section.SectionType = section.Name == PitSectionName ? u"P"_qs : sectionType(section.Name);
    section.FromFeed = true;
    return section;
}

/// A track without sections is one.
TSectionData wholeLap(double miles)
{
    const QString &controlLine = TrackRecord.ControlLine;
    TSectionData section;
    section.Name = u"S01"_qs;
    section.Length = miles;
    section.StartLine = section.EndLine = controlLine.isEmpty() ? u"SF"_qs : controlLine;
    section.StartDistance = section.EndDistance = -1;
    section.SectionType = sectionType(section.Name);
    section.FromFeed = true;
    return section;
}

bool isLine(const QString &name)
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    return FindOrAddTimeLine(name, false) >= 0
        || std::any_of(sections.begin(), sections.end(), [&](const TSectionData &section) {
               return section.StartLine == name || section.EndLine == name;
           });
}

/// The record doesn't tell the control lines: they go by their usual names.
void nameControlLines()
{
    TTrackData &track = TrackRecord;
    // A control line that still exists is kept. Otherwise the first section serves, which is there
    // because DecodeTrackInfo makes one when none is told. The pit line comes second, as it may
    // fall back on the line chosen here.
    if (!isLine(track.ControlLine))
        track.ControlLine = isLine(u"SF"_qs) ? u"SF"_qs : track.Sections[0].StartLine;
    if (!isLine(track.PitControlLine))
        track.PitControlLine = isLine(u"SFP"_qs) ? u"SFP"_qs : track.ControlLine;
}

void namePitLane()
{
    // The name is shared and stays changed, so later lookups go by "PIT" too.
    if (GetSectionIndex(PitSectionName) < 0 && GetSectionIndex(u"PIT"_qs) >= 0)
        PitSectionName = u"PIT"_qs;
    const int pit = GetSectionIndex(PitSectionName);
    if (pit < 0)
        return;
    PitInLine = TrackRecord.Sections[pit].StartLine;
    PitOutLine = TrackRecord.Sections[pit].EndLine;
    addPitLaps();
}

struct LineDistance
{
    QString name;
    bool endsLap;
    bool isInPitLane;
    qint32 inches; ///< from the start/finish line
};

std::vector<LineDistance> readLines(TimeGearFields &fields, int count)
{
    std::vector<LineDistance> lines;
    // Stops early when the text runs out, whatever count the record tells.
    while (int(lines.size()) < count && !fields.atEnd()) {
        QString name = fields.next().trimmed().toString();
        // Has to be looked up before the star is removed from the name below.
        const bool endsLap = name.contains(u'*');
        const bool isInPitLane = fields.next().trimmed() == u"P";
        lines.push_back({name.remove(u'*'), endsLap, isInPitLane, inches(fields.next().trimmed())});
    }
    return lines;
}

/// The sections were placed by their lengths, but the timing system has measured its lines.
void placeLines(const std::vector<LineDistance> &lines)
{
    const auto isOrigin = [](const LineDistance &line) {
        return line.name == TrackRecord.ControlLine;
    };
    // Makes the control line the zero point; if it is not among the lines, the distances stay as
    // told.
    const auto origin = std::find_if(lines.begin(), lines.end(), isOrigin);
    const double offset = origin == lines.end() ? 0 : origin->inches;
    for (const LineDistance &line : lines) {
        const int index = FindOrAddTimeLine(line.name, true);
        if (index < 0)
            continue;
        const double distance = (line.inches - offset) / InchesPerMile * MetresPerMile;
        TTimeLine &timeLine = TrackRecord.TimeLines[index];
        // A line before the control line is counted round the lap. With the control line at 1200
        // inches, one at 600 gives -15.24 metres, and on a lap of 4000 metres it stands at
        // 3984.76.
        timeLine.Distance = distance < 0 ? distance + lapMetres() : distance;
        timeLine.IsPitLine = line.isInPitLane;
    }
    for (TSectionData &section : TrackRecord.Sections)
        section.StartDistance = section.EndDistance = -1;
    RebuildSections(false);
}

} // namespace

void TTimeGear::DecodeTrackInfo(const QString &packet)
{
    TTrackData &track = TrackRecord;
    if (packet == track.TrackInfoText)
        return FindSpecialLines();

    TimeGearFields fields(packet);
    fields.skip(3);
    const QString session = fields.next().toString();
    const QString name = fields.next().toString();
    const QString venue = fields.next().toString();
    double miles = 0;
    const bool hasLength = feedNumber(fields.next().trimmed(), miles) && miles >= 0;
    const qint32 count = fields.nextHex();
    // Eight fields stand before the sections, which makes 7 separators, and a section adds 4. The
    // count is hexadecimal: "0B" means 11 sections and needs at least 51 separators.
    if (!hasLength || !Limits::within(count, Limits::Sections)
        || packet.count(TimeGearSeparator) < 7 + 4 * count)
        throw std::invalid_argument("damaged track record");
    DynArray<TSectionData> sections;
    while (sections.size() < count)
        sections.append(readSection(fields));
    if (count == 0)
        sections.append(wholeLap(miles));

    // The packet is remembered once it has been read without a throw, so a damaged one is neither
    // kept nor half applied.
    track.TrackInfoText = packet;
    track.TimeLineText.clear(); // its distances are wanted again
    if (!session.isEmpty() && !isTrackOfUser(packet))
        SessionRecord.SessionCode = session;
    SessionRecord.TrackName = track.TrackName = name;
    SessionRecord.TrackLength = track.TrackLength = miles;
    setVenue(venue);
    m_toldSections.clear();
    takeSections(sections);
    if (TrackMapFile.isEmpty())
        nameControlLines();
    // Needs the new sections in place, as it looks for the pit lane among them.
    namePitLane();
    completeTrack();
}

void TTimeGear::DecodeTimelineDistances(const QString &packet)
{
    TTrackData &track = TrackRecord;
    if (packet == track.TimeLineText || track.TrackInfoText.isEmpty()
        || track.TrackInfoText == OwnDefinition)
        return;

    TimeGearFields fields(packet);
    fields.skip(6);
    double miles = 0;
    feedNumber(fields.next().trimmed(), miles);
    const qint32 count = fields.nextHex(0);
    const std::vector<LineDistance> lines = readLines(fields, std::min(count, Limits::TimeLines));

    QString controlLine;
    QString pitControlLine;
    for (const LineDistance &line : lines) {
        if (!line.endsLap)
            continue;
        // No section needs to end at the line in the pit lane.
        if (FindOrAddTimeLine(line.name, line.isInPitLane) < 0) {
            News.status = u"$U SF Line %1 not found."_qs.arg(line.name);
            // Forgetting the text lets the same record be tried again when it is repeated.
            track.TimeLineText.clear();
            return;
        }
        (line.isInPitLane ? pitControlLine : controlLine) = line.name;
        News.status = u"$U SF Line %1 found %2 inches from SF."_qs.arg(
            controlLine, QString::number(line.inches));
    }
    // A single marked line serves both track and pit lane. With none marked, both names stay empty
    // and the control lines are left alone.
    if (controlLine.isEmpty())
        controlLine = pitControlLine;
    if (pitControlLine.isEmpty())
        pitControlLine = controlLine;
    // Compared before the track takes the new names over, after which there would be no difference
    // to see.
    const bool areOthers = !controlLine.isEmpty()
        && (controlLine != track.ControlLine || pitControlLine != track.PitControlLine);

    track.TimeLineText = packet;
    if (miles > 0)
        track.TrackLength = miles;
    if (areOthers && TrackMapFile.isEmpty()) { // else the map turns its outline to them
        track.ControlLine = track.StartLine = controlLine;
        track.PitControlLine = pitControlLine;
    }
    // Comes after the change of control line, because placeLines counts from
    // TrackRecord.ControlLine.
    if (!track.MapDefined)
        placeLines(lines);
    if (!areOthers)
        return;
    // The news goes out even when a map file has kept the track's own names in place.
    News.track = true;
    News.controlLine = controlLine;
    News.pitControlLine = pitControlLine;
}
