/*
 * Brings a map and its definition file together with the shared TrackRecord, and keeps the
 * outlines beginning at the control lines in use. readMap loads the outlines, then
 * LoadTrackDefinition decides whether the sections come from the file or stay as the feed told
 * them. SetControlLines turns the outlines to other lines and keeps the file's own form aside,
 * which followControlLines puts back when its line returns. SaveTrackDefinition writes record,
 * labels and geometry to the file, and checkControlLines calls it after replacing lines that the
 * track doesn't have.
 */
#include "TrackDefinition.h"

#include "DateTimes.h"
#include "DebugLog.h"
#include "Guarded.h"
#include "MapGeometry.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "SettingsFile.h"
#include "SettingsSection.h"
#include "TextLiterals.h"
#include "Track.h"
#include "TrackDistances.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <cmath>
#include <optional>

std::vector<TLabelLocations> CustomLabels;

namespace {

const QString Track = u"Track"_qs;
constexpr int MostLabels = 1'000;

// A snapshot: a new object takes the names that the track record holds at that moment, so
// comparing a fresh one with an older one tells whether they have changed since.
struct ControlLines
{
    QString track = TrackRecord.ControlLine, pit = TrackRecord.PitControlLine;
    bool operator==(const ControlLines &) const = default;
};

/// An outline as its file has it, and the line where it begins there, once it has been turned.
struct Unturned
{
    QString line;
    Outline outline;
};
// Empty as long as the outline begins where its file has it.
std::optional<Unturned> unturnedTrack, unturnedPit;

QStringList sectionsOfMap; ///< that the last definition has told, while no feed has told others

void turn(Outline &outline, std::optional<Unturned> &unturned, QString &line, const QString &start)
{
    // Only the first turn keeps a copy. Later ones start from an outline that is turned already,
    // and that must not replace the file's own.
    if (!unturned)
        unturned = {line, outline};
    // The distance is taken before SetControlLines rebuilds the sections, after which distances
    // count from the new line.
    turnOutline(outline, distanceOf(start), TrackRecord.MapLength);
    line = start;
}

bool turnBack(Outline &outline, std::optional<Unturned> &unturned, const QString &line)
{
    // The kept outline fits only the line it was kept with; under another name the turned one
    // stays.
    if (!unturned || unturned->line != line)
        return false;
    // Putting the copy back restores the points and distances exactly, which turning once more
    // would not promise.
    outline = std::move(unturned->outline);
    unturned.reset();
    return true;
}

QString numbered(const QString &name, size_t number)
{
    return name + u'_' + QString::number(number);
}

/// The file may come from a machine with the other decimal separator.
double number(const SettingsFile &file, const QString &section, const QString &key, double missing)
{
    double value = missing;
    feedNumber(file.text(section, key).replace(u',', u'.'), value);
    // A NaN fails this comparison too, so it gives the missing value, as do numbers of 1e7 and
    // more.
    return std::abs(value) < 1e7 ? value : missing;
}

int count(const SettingsFile &file, const QString &section, const QString &key, int limit)
{
    // A negative or huge count in the file can't make the readers allocate or loop beyond the
    // limit.
    return std::clamp(file.integer(section, key), 0, limit);
}

void keepLineNames(const SettingsSection &section)
{
    // One table serves reading and writing: whether the section was made by loading or by saving
    // decides the direction, so a name added here goes both ways.
    const std::pair<const char16_t *, QString *> names[] = {
        {u"BlendLine", &BlendLine},
        {u"BlendTrack", &BlendTrackLine},
        {u"StintStart", &StintStartLine},
        {u"StintEnd", &StintEndLine},
        {u"PitInCommit", &PitInCommitLine},
        {u"PitLane", &PitSectionName},
        {u"InLap", &TrackRecord.InLapSection},
        {u"OutLap", &TrackRecord.OutLapSection},
    };
    for (const auto &[key, name] : names)
        section.keep(QString::fromUtf16(key), *name);
}

void keepLabel(const SettingsSection &section, TLabelLocations &label)
{
    // Used for both directions too, by readLabels and writeLabels.
    section.keep(u"X"_qs, label.Position.rx());
    section.keep(u"Y"_qs, label.Position.ry());
    section.keep(u"Caption"_qs, label.Caption);
    label.Font.keep(section);
}

// Writing

void writeSection(SettingsFile &file, const TSectionData &section)
{
    const QString &name = section.Name;
    // Zero in either coordinate means that the label has no place of its own. Both keys then go,
    // or an earlier place would come back at the next reading.
    if (section.LabelX != 0 && section.LabelY != 0) {
        file.setInteger(name, u"X"_qs, section.LabelX);
        file.setInteger(name, u"Y"_qs, section.LabelY);
    } else {
        file.deleteKey(name, u"X"_qs);
        file.deleteKey(name, u"Y"_qs);
    }
    // What the session doesn't know is left as the file has it; readSection marks a missing
    // distance with -1.
    if (section.EndDistance > 0)
        file.setNumber(name, u"LapDistance"_qs, section.EndDistance);
    if (section.Length > 0)
        file.setNumber(name, u"Length"_qs, section.Length);
    if (!section.StartLine.isEmpty())
        file.setText(name, u"Start"_qs, section.StartLine);
    if (!section.EndLine.isEmpty())
        file.setText(name, u"End"_qs, section.EndLine);
    file.setText(name, u"Type"_qs, section.SectionType);
    // Aliases stand together in one section of the file, with the section's name as key.
    file.setText(u"Alias"_qs, name, section.Alias);
}

void writeTrack(SettingsFile &file)
{
    TTrackData &track = TrackRecord;
    file.setText(Track, u"Venue"_qs, track.Venue);
    file.setText(Track, u"Name"_qs, track.TrackName);
    file.setInteger(Track, u"Sections"_qs, track.Sections.size());
    file.setInteger(Track, u"LSections"_qs, track.LapSectionCount);
    file.setInteger(Track, u"SSections"_qs, track.SplitSectionCount);
    file.setInteger(Track, u"SPSections"_qs, track.TrapCount);
    file.setNumber(Track, u"Length"_qs, track.TrackLength);

    const QString custom = u"CustomSections"_qs;
    // Custom sections that have been removed or renamed since the last writing would otherwise
    // stay listed.
    file.eraseSection(custom);
    // The count starts from 0 in the file and in the record, and both go up together with each
    // custom section found below.
    file.setInteger(custom, u"Count"_qs, track.CustomSectionCount = 0);
    size_t index = 0;
    for (const TSectionData &section : track.Sections) {
        // A section without a name still uses up its number, so that the list agrees with the
        // number of sections written above.
        file.setText(u"Sections"_qs, numbered(u"Section"_qs, index++), section.Name);
        if (section.Name.isEmpty())
            continue;
        writeSection(file, section);
        // The letter C in the type marks a custom section; readSection goes by it as well.
        if (section.SectionType.contains(u'C')) {
            file.setText(custom, section.Name, section.Alias);
            file.setInteger(custom, u"Count"_qs, ++track.CustomSectionCount);
        }
    }
    // Just the places of the temperature labels are written; the other values that readTimeLines
    // takes from the file stay there untouched.
    for (const TTimeLine &line : track.TimeLines) {
        file.setInteger(line.Name, u"TempLocation_X"_qs, line.TempLocationX);
        file.setInteger(line.Name, u"TempLocation_Y"_qs, line.TempLocationY);
    }
}

void writeLabels(SettingsFile &file)
{
    // Labels without a caption are counted too, so that those behind them keep their numbers.
    file.setInteger(u"CustomLabels"_qs, u"Count"_qs, int(CustomLabels.size()));
    for (size_t index = 0; index < CustomLabels.size(); ++index) {
        const QString name = numbered(u"CustomLabel"_qs, index);
        if (CustomLabels[index].Caption.isEmpty())
            file.eraseSection(name); // a label that had this number before
        else
            keepLabel(SettingsSection::saving(file, name), CustomLabels[index]);
    }
}

// Reading

void readLabels(const SettingsFile &file)
{
    // Assigning fresh labels drops the captions, places and fonts of the map shown before.
    CustomLabels.assign(size_t(count(file, u"CustomLabels"_qs, u"Count"_qs, MostLabels)), {});
    for (size_t index = 0; index < CustomLabels.size(); ++index) {
        // The number is the caption that keepLabel starts from.
        CustomLabels[index].Caption = QString::number(index);
        keepLabel(SettingsSection::loading(file, numbered(u"CustomLabel"_qs, index)),
                  CustomLabels[index]);
    }
    // Label places belong to the sections of one track. If the file is about another, the sections
    // in the record keep the places they have.
    if (file.text(Track, u"Venue"_qs) != TrackRecord.Venue
        || file.text(Track, u"Name"_qs) != TrackRecord.TrackName)
        return;
    for (TSectionData &section : TrackRecord.Sections) {
        section.LabelX = file.integer(section.Name, u"X"_qs);
        section.LabelY = file.integer(section.Name, u"Y"_qs);
    }
}

void readLineNames(const SettingsFile &file)
{
    TTrackData &track = TrackRecord;
    // Three steps: the text in the file, the missing value if the key isn't there, and the usual
    // name if the result is empty. So a file without ControlLine keeps the present line, and SF
    // comes in only if there is none.
    const auto read = [&](const QString &key, const QString &missing, const QString &usual) {
        const QString name = file.text(Track, key, missing);
        return name.isEmpty() ? usual : name;
    };
    track.ControlLine = read(u"ControlLine"_qs, track.ControlLine, u"SF"_qs);
    track.PitControlLine = read(u"PitControlLine"_qs, track.PitControlLine, u"P1"_qs);
    // Read after the control line, which it falls back to.
    track.StartLine = read(u"StartLine"_qs, {}, track.ControlLine);
    // Set anew before the file is asked, so that the blend lines of the former map don't carry
    // over to this one.
    BlendLine = u"PO"_qs;
    BlendTrackLine.clear();
    keepLineNames(SettingsSection::loading(file, Track));
}

TSectionData readSection(const SettingsFile &file, const QString &name, double formerEnd)
{
    TSectionData section;
    section.Name = section.Alias = name;
    // A section that the list names but the file doesn't describe is kept with its name alone, and
    // so holds its place in the order.
    if (name.isEmpty() || !file.hasSection(name))
        return section;
    section.Alias = file.text(u"Alias"_qs, name, name);
    section.LabelX = file.integer(name, u"X"_qs);
    section.LabelY = file.integer(name, u"Y"_qs);
    section.StartLine = file.text(name, u"Start"_qs);
    section.EndLine = file.text(name, u"End"_qs);
    section.SectionType = file.text(name, u"Type"_qs);
    section.FromFeed = !section.SectionType.contains(u'C'); // cars are looked for in these
    section.EndDistance = number(file, name, u"LapDistance"_qs, -1);
    section.Length = number(file, name, u"Length"_qs, 0);
    // Distances are in metres and lengths in miles. A section that ends at 2,000 m after one that
    // ended at 1,200 m is 800 m long, converted to miles.
    if (section.Length == 0)
        section.Length = (section.EndDistance - formerEnd) / MetresPerMile;
    // A missing distance of -1 makes the difference negative; such a section gets length 0.
    section.Length = std::max(0.0, section.Length);
    section.StartDistance = section.EndDistance - section.Length * MetresPerMile;
    return section;
}

void readTimeLines(const SettingsFile &file)
{
    const QString list = u"Timelines"_qs;
    const int lines = count(file, list, u"number"_qs, Limits::TimeLines);
    for (int place = 0; place < lines; ++place) {
        const QString name = file.text(list, numbered(u"Line"_qs, size_t(place)));
        // Adds the line if the record doesn't have it yet; a negative index means that there is
        // none to fill.
        const int index = FindOrAddTimeLine(name, true);
        if (index < 0)
            continue;
        TTimeLine &line = TrackRecord.TimeLines[index];
        // The present values serve as defaults, so a line that the feed has described loses
        // nothing to a file that says less.
        line.TrackLine = file.text(name, u"TrackLine"_qs, line.TrackLine);
        line.Distance = number(file, name, u"LapDistance"_qs, line.Distance);
        line.IsPitLine = file.boolean(name, u"Pit"_qs, line.IsPitLine);
        line.LoopIndex = file.integer(name, u"ZelkLoopIndex"_qs, line.LoopIndex);
        line.LoopName = file.text(name, u"ZelkLoopName"_qs, line.LoopName);
    }
}

bool tellsSections(const SettingsFile &file)
{
    const int sections = count(file, Track, u"Sections"_qs, Limits::Sections);
    // A single section called LAP is the whole lap and describes nothing; a single one with
    // another name counts.
    return sections > 1 || (sections == 1 && file.text(u"Sections"_qs, u"Section_0"_qs) != u"LAP");
}

/// What the file doesn't tell stays as the feed has told it.
void readTrack(const SettingsFile &file)
{
    TTrackData &track = TrackRecord;
    // Asked first, because the sections it looks at are replaced below.
    const bool hadStandIn = hasStandInSection();
    track.TrackName = file.text(Track, u"Name"_qs, track.TrackName);
    setVenue(file.text(Track, u"Venue"_qs, track.Venue));
    if (const double miles = number(file, Track, u"Length"_qs, 0); miles > 0)
        track.TrackLength = miles;
    track.SectionCount = count(file, Track, u"Sections"_qs, Limits::Sections);
    track.LapSectionCount = count(file, Track, u"LSections"_qs, Limits::Sections);
    track.SplitSectionCount = count(file, Track, u"SSections"_qs, Limits::Sections);
    track.TrapCount = count(file, Track, u"SPSections"_qs, Limits::Sections);

    // Built apart from the record, as each section needs the end of the one before it to find its
    // length. An end of -1 there counts as 0.
    DynArray<TSectionData> sections;
    for (size_t index = 0; index < size_t(track.SectionCount); ++index)
        sections.append(readSection(file, file.text(u"Sections"_qs, numbered(u"Section"_qs, index)),
                                    index > 0 ? std::max(0.0, sections.last().EndDistance) : 0));
    track.Sections = sections;
    // The copy carries the last crossing times past the clearing.
    const DynArray<TTimeLine> former = track.TimeLines;
    // Lines told by a feed stay and are only added to; the others give way to those of the file.
    if (track.MapDefined || hadStandIn)
        track.TimeLines.clear();
    readTimeLines(file);
    // Looked up without adding, so a line that the file no longer has doesn't come back just for
    // its crossing time.
    for (const TTimeLine &line : former)
        if (const int index = FindOrAddTimeLine(line.Name, false); index >= 0)
            track.TimeLines[index].LastCrossingDateTime = line.LastCrossingDateTime;
}

/// A section whose lines have no distance keeps the length that the file gives it.
void measureSections()
{
    for (TSectionData &section : TrackRecord.Sections) {
        const double start = distanceOf(section.StartLine), end = distanceOf(section.EndLine);
        // A negative distance means that the line isn't known.
        if (start < 0 || end < 0)
            continue;
        section.StartDistance = start;
        section.EndDistance = end;
        section.Length = milesBetween(start, end);
    }
}

void rebuild(bool withPositions)
{
    guarded("RebuildSections", [=] { RebuildSections(withPositions); });
}

bool hasDistance(const QString &line)
{
    return distanceOf(line) >= 0;
}

/// The map is that of another track: the feed has to describe it anew.
void forgetTrack()
{
    TTrackData &track = TrackRecord;
    track.Sections.clear();
    track.TrapSections.clear();
    track.TimeLines.clear();
    track.SectionCount = track.LapSectionCount = track.SplitSectionCount = track.TrapCount = 0;
    // As long as this text isn't empty, takeNewCircuit leaves the record alone;
    // LoadTrackDefinition clears it at its end.
    track.TrackInfoText = u"X"_qs;
    FindSpecialLines();
}

QStringList sectionNames()
{
    QStringList names;
    for (const TSectionData &section : TrackRecord.Sections)
        names += section.Name;
    return names;
}

/// Another circuit's map goes with what it has lent: its length, and the sections that only its
/// definition tells. Before the first map, a circle may have been as long as the user has typed.
void takeNewCircuit(const Outline &former)
{
    TTrackData &track = TrackRecord;
    const double miles = milesOf(TrackOutline);
    const double before = former.empty() ? track.TrackLength : milesOf(former);
    // Less than 2 % apart counts as the same circuit: for a new map of 2.5 miles that is 0.05, so
    // a former one of 2.46 passes and one of 2.4 doesn't.
    if (std::abs(before - miles) < 0.02 * miles || !track.TrackInfoText.isEmpty())
        return;
    // The length that the session states goes before the measured one.
    track.TrackLength = SessionRecord.TrackLength > 0 ? SessionRecord.TrackLength : miles;
    if (const int lap = GetSectionIndex(u"LAP"_qs); lap >= 0 && hasStandInSection())
        track.Sections[lap].Length = track.TrackLength;
    else if (sectionNames() == sectionsOfMap && tellsSections(SettingsFile(TrackDefinitionFile())))
        forgetTrack();
}

} // namespace

bool isTrackRecord(const QString &text)
{
    // Takes $T, a separator (comma, tab or broken bar) and the rest of a single record. A second $
    // or a control character other than tab is refused, and \z, unlike $, allows no line break at
    // the end. So "$T,a" passes and "$T,a$T" doesn't.
    static const QRegularExpression record(uR"(\A\$T[,\t\x{A6}][^$\x00-\x08\x0A-\x1F]*\z)"_qs);
    return record.match(text).hasMatch();
}

void SaveTrackDefinition(const MapGeometry &geometry)
{
    // Without a map file there is nothing that the definition could belong to.
    if (!QFileInfo(TrackMapFile).isFile())
        return;
    SettingsFile file(TrackDefinitionFile());
    // Between two runs, and until a feed describes the track, the file knows more than the session.
    if (!TrackRecord.Sections.isEmpty() && !hasStandInSection())
        writeTrack(file);
    // Line names, geometry and labels are the user's, so they are written even when the sections
    // above are held back.
    keepLineNames(SettingsSection::saving(file, Track));
    file.setNumber(Track, u"Scale"_qs, geometry.Scale);
    file.setInteger(Track, u"X"_qs, geometry.OffsetX);
    file.setInteger(Track, u"Y"_qs, geometry.OffsetY);
    writeLabels(file);
    file.save();
}

QString LoadTrackDefinition(MapGeometry &geometry)
{
    TTrackData &track = TrackRecord;
    const SettingsFile file(TrackDefinitionFile());
    // Comes first because readTrack and the choice below depend on it.
    track.MapDefined = file.boolean(Track, u"CustomDefined"_qs);
    // Sets label places on the sections that are there now; if readTrack replaces them below, it
    // reads the places again.
    readLabels(file);
    readLineNames(file);
    if (track.TrackLength == 0)
        track.TrackLength = milesOf(TrackOutline);

    QString record;
    if (track.Sections.isEmpty() || track.MapDefined
        || (hasStandInSection() && tellsSections(file))) {
        readTrack(file);
        // In a user-defined map the distances of the lines settle where sections begin and end;
        // without lines the file's own lengths have to do.
        const bool isMeasured = track.MapDefined && !track.TimeLines.isEmpty();
        if (isMeasured)
            measureSections();
        rebuild(!isMeasured);
        sectionsOfMap = sectionNames();
    } else {
        // A feed has described the track, so its sections no longer count as lent by a map.
        if (!track.TrackInfoText.isEmpty())
            sectionsOfMap.clear();
        record = file.text(Track, u"TrackDefinition"_qs);
        LoadCustomSections();
    }

    // A map that doesn't resize keeps the scale it has, if it has one; the offsets are taken from
    // the file in either case.
    if (geometry.Scale <= 0 || geometry.resizes)
        geometry.Scale = number(file, Track, u"Scale"_qs, geometry.Scale);
    geometry.OffsetX = file.integer(Track, u"X"_qs, geometry.OffsetX);
    geometry.OffsetY = file.integer(Track, u"Y"_qs, geometry.OffsetY);
    // Cleared last, since the choice above still asks for it.
    track.TrackInfoText.clear();
    track.TimeLineText.clear();
    return isTrackRecord(record) ? record : QString();
}

Outcome readMap(const QString &fileName, MapGeometry &geometry, QString &offeredRecord)
{
    TTrackData &track = TrackRecord;
    // loadOutlines empties both outlines before it reads, so the map on show has to be copied
    // first.
    const std::pair former(TrackOutline, PitOutline);
    const Outcome read = loadOutlines(fileName);
    // A bad pit file alone doesn't end here: the new track is used, and its message goes back with
    // the result.
    if (TrackOutline.empty()) { // the map that is shown stays
        std::tie(TrackOutline, PitOutline) = former;
        return read;
    }
    TrackMapFile = fileName;
    track.MapLength = TrackOutline.back().Distance;
    // Compares with the former outline, and has to come before the definition is loaded, which
    // clears TrackInfoText.
    takeNewCircuit(former.first);
    PitInOnMap = pitLaneMetres(false);
    PitOutOnMap = pitLaneMetres(true);

    // The lines in use are noted before those of the former file take their place below.
    const ControlLines inUse;
    const bool wasDescribed = !track.Sections.isEmpty(), hadStandIn = hasStandInSection();
    const bool wasTurned = unturnedTrack || unturnedPit;
    // readLineNames falls back to the line in the record. A new file that names none begins at the
    // file's line, not at the one that the outline had been turned to.
    if (unturnedTrack)
        track.ControlLine = unturnedTrack->line;
    if (unturnedPit)
        track.PitControlLine = unturnedPit->line;
    // The copies belong to the former map. If they stayed, turn would not keep the new outline,
    // and turning back would bring the old one.
    unturnedTrack = unturnedPit = std::nullopt;
    offeredRecord = LoadTrackDefinition(geometry);
    // Sections that have just come from the file need no fitting to it.
    if (!wasDescribed || track.MapDefined || (hadStandIn && !hasStandInSection()))
        return read;
    // The new map begins at a line that the described track doesn't know, so that description is
    // of another track.
    if (ControlLines() != inUse && !wasTurned && !hasDistance(track.ControlLine))
        forgetTrack();
    rebuild(false);
    if (wasTurned)
        SetControlLines(inUse.track, inUse.pit); // the feed won't say it again
    return read;
}

Outcome SetControlLines(const QString &trackLine, const QString &pitLine)
{
    TTrackData &track = TrackRecord;
    const ControlLines former;
    // The present line passes even if it has no distance, since nothing has to be turned for it.
    const bool isFound = trackLine == former.track || hasDistance(trackLine);
    if (trackLine != former.track && isFound) {
        turn(TrackOutline, unturnedTrack, track.ControlLine, trackLine);
        track.StartLine = trackLine;
    }
    if (pitLine != former.pit && hasDistance(pitLine))
        turn(PitOutline, unturnedPit, track.PitControlLine, pitLine);
    // If the new names are those of the files, the kept outlines replace the turned ones: going
    // from A to B and back to A ends with the outline as it was read.
    followControlLines();
    rebuild(!track.MapDefined); // distances count from the new line
    track.TrackInfoText = u"X"_qs;
    // The text is filled in either way and has a meaning only when the line wasn't found. The pit
    // line isn't reported.
    return {isFound, u"Track Control Line (%1) not found."_qs.arg(trackLine)};
}

bool followControlLines()
{
    // Called on its own line because || would skip the second call after a true first one, and the
    // pit lane would stay turned.
    const bool isTrackBack = turnBack(TrackOutline, unturnedTrack, TrackRecord.ControlLine);
    return turnBack(PitOutline, unturnedPit, TrackRecord.PitControlLine) || isTrackBack;
}

bool mapKeepsControlLines()
{
    return QFileInfo(TrackMapFile).fileName().contains(u"_PQ");
}

QString checkControlLines(const MapGeometry &geometry)
{
    TTrackData &track = TrackRecord;
    // Only looks the name up; with true it would add the very line that is being checked for.
    const auto isLine = [](const QString &name) { return FindOrAddTimeLine(name, false) >= 0; };
    // Imported lap times have sections, but no lines.
    if (TrackMapFile.isEmpty() || track.MapDefined || track.Sections.isEmpty()
        || track.TimeLines.isEmpty())
        return {};
    const ControlLines former;
    QString warning;
    // One warning at most: a missing track line hides a missing pit line, though both are replaced
    // below.
    if (!isLine(former.track))
        warning = u"Warning: SF Track line (%1) not found, changing to default SF. Please check "
                  "SF settings."_qs.arg(former.track);
    else if (!isLine(former.pit))
        warning = u"Warning: SF Pit line (%1) not found, changing to default SFP. Please check "
                  "SFP settings."_qs.arg(former.pit);
    // A map with this mark keeps its lines, so the user gets the warning and nothing changes.
    if (mapKeepsControlLines())
        return warning;
    if (!isLine(former.track))
        track.ControlLine = track.StartLine = u"SF"_qs;
    // Comes after the track line, which may just have become SF and is the last resort here.
    if (!isLine(former.pit))
        track.PitControlLine = isLine(u"SFP"_qs) ? u"SFP"_qs : track.ControlLine;
    // The missing line may already have been the default one, and then there is nothing to save or
    // rebuild.
    if (ControlLines() == former)
        return warning;
    // Last weekend's map may still be loaded: its definition is not this track's to replace.
    const QString mapped = SettingsFile(TrackDefinitionFile()).text(Track, u"Name"_qs);
    // A definition without a name counts as free to take.
    if (!hasStandInSection() && (mapped.isEmpty() || mapped == track.TrackName))
        SaveTrackDefinition(geometry);
    DebugLog.write(u"SortTrack - UpdateTrackDefinition, New TrackDefinition @ %1 Track:%2"_qs.arg(
        formatDateTime(u"h:mm:ss.zzz"_qs, now()), track.TrackName));
    rebuild(true);
    return warning;
}
