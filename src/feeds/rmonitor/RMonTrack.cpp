#include "FieldReader.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "RMonDecoder.h"
#include "Track.h"
#include "TrackSections.h"

namespace {

/// False when the record ends before the section does.
bool readSection(FieldReader &fields, TSectionData &section)
{
    section.Name = fields.next().toString();
    section.StartLine = fields.next().toString();
    const bool isComplete = !fields.atEnd();
    section.EndLine = fields.next().toString();
    qint32 inches = 0;
    if (fields.nextInteger(inches) && inches > 0)
        section.Length = inches / InchesPerMile;
    section.StartDistance = section.EndDistance = -1;
    section.SectionType = sectionType(section.Name);
    section.FromFeed = true;
    return isComplete;
}

/// Unless a track map tells them.
void nameLines(const DynArray<TSectionData> &sections)
{
    TTrackData &track = TrackRecord;
    for (const TSectionData &section : sections) {
        if (section.Name == u"LAP") {
            track.StartLine = track.ControlLine = section.StartLine;
            track.PitControlLine = section.EndLine;
        } else if (section.Name == u"PIT") {
            PitInLine = section.StartLine;
            PitOutLine = section.EndLine;
        }
    }
    // Who joins late may not hear of its role before the next stop.
    const QString inPitLane = track.ControlLine + u'P';
    for (const TSectionData &section : sections)
        if (section.SectionType == u"P" && section.EndLine == inPitLane)
            track.PitControlLine = inPitLane;
}

} // namespace

void TRMON::getTrackInfo(const QString &packet)
{
    TTrackData &track = TrackRecord;
    if (packet == track.TrackInfoText)
        return;

    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QString name = fields.next().toString();
    const QString venue = fields.next().toString();
    double miles = 0;
    feedNumber(fields.next().trimmed(), miles);
    const QStringView countText = fields.next().trimmed();
    qint32 count = 0;
    bool isComplete = toInteger(countText, count) && Limits::within(count, Limits::Sections);
    DynArray<TSectionData> sections;
    while (isComplete && sections.size() < count)
        isComplete = readSection(fields, sections.append());
    if (!isComplete)
        return reportInvalid(u"Track", packet);

    track.TrackInfoText = packet;
    SessionRecord.TrackName = track.TrackName = name;
    setVenue(venue);
    if (miles > 0) // else the settings record may have told it
        track.TrackLength = miles;
    if (SessionRecord.TrackLength == 0)
        SessionRecord.TrackLength = track.TrackLength;
    if (!track.MapDefined && count > 0) {
        nameLines(sections);
        takeSections(sections);
    }
    addPitLaps();
    completeTrack();
}
