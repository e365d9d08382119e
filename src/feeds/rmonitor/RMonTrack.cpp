#include "FieldReader.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "RMonDecoder.h"
#include "Registry.h"
#include "TextLiterals.h"
#include "Track.h"

namespace {

constexpr double InchesPerMile = 63360;
constexpr double HundredMetres = 0.0621371192237334; ///< in miles

QString typeOf(QStringView name)
{
    if (name.size() == 3 && name.startsWith(u'S'))
        return name.startsWith(u"SP") ? u"T"_qs : u"S"_qs;
    return name.startsWith(u'P') ? u"P"_qs : name.startsWith(u'I') ? u"I"_qs : u"L"_qs;
}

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
    section.SectionType = typeOf(section.Name);
    section.FromFeed = true;
    return isComplete;
}

DynArray<TSectionData> ofType(const DynArray<TSectionData> &sections, QStringView type)
{
    DynArray<TSectionData> found;
    for (const TSectionData &section : sections)
        if (section.SectionType == type)
            found.append(section);
    return found;
}

void takeSections(const DynArray<TSectionData> &sections)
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
    track.Sections = sections;
    track.SectionArray3 = ofType(sections, u"P");
    for (TSectionData &section : track.SectionArray3) {
        section.StartDistance = 0;
        section.MapText1 = u"U"_qs;
    }
    track.SectionArray4 = ofType(sections, u"S");

    // Lines of a former description that no car ever crossed go; the sections name those there are.
    for (int index = track.TimeLines.size() - 1; index >= 0; --index)
        if (track.TimeLines[index].LastCrossingDateTime == 0)
            track.TimeLines.remove(index);
}

/// The way to the pit lane, or the one from there, is a section too. The user may have chosen one.
void addPitLap(QString &chosen, const QString &name, const QString &start, const QString &end)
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
    section.Length = std::max(0.0, TrackRecord.TrackLength - HundredMetres);
    section.SectionType = u"LP"_qs;
}

} // namespace

int TRMON::getTrackInfo(const QString &packet)
{
    TTrackData &track = TrackRecord;
    if (packet == track.TrackInfoText)
        return 0;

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
    if (!isComplete) {
        reportInvalid(u"Track", packet);
        return 0;
    }

    track.TrackInfoText = packet;
    SessionRecord.TrackName = track.TrackName = name;
    track.Venue = venue;
    if (miles > 0) // else the settings record may have told it
        track.TrackLength = miles;
    if (SessionRecord.TrackLength == 0)
        SessionRecord.TrackLength = track.TrackLength;
    if (!track.MapDefined && count > 0)
        takeSections(sections);
    addPitLap(track.InLapSection, u"IL"_qs, track.ControlLine, PitInLine);
    addPitLap(track.OutLapSection, u"OL"_qs, PitOutLine, track.ControlLine);
    LoadCustomSections();
    RebuildSections(!track.MapDefined); // a track map has measured its time lines
    DebugLog.write(u"SortTrack = getTrackInfo @ "_qs + formatDateTime(u"h:nn:ss.zzz"_qs, now()));
    return -99;
}
