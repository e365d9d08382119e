#include "DateTimes.h"
#include "Guarded.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "PitLane.h"
#include "Registry.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "StoredRow.h"
#include "Track.h"

#include <cmath>

namespace {

constexpr double InchesPerMile = 63360;

void saveAliases()
{
    const QString path = TrackDefinitionFile();
    if (path.isEmpty())
        return;
    SettingsFile file(path);
    for (const TSectionData &section : TrackRecord.Sections)
        file.setText(u"Alias"_qs, section.Name, section.Alias);
    if (!file.update())
        reportFailure("Save section aliases", u"Could not write "_qs + path);
}

/// The start is stored as a date-time, which may be the scheduled one, and in the units in which
/// the session counts its times.
void findTimeUnit()
{
    constexpr double HalfAnHour = 1800000;
    TSessionInfo &session = SessionRecord;
    const double start = std::fmod(session.StartDateTime, 1) * MillisecondsPerDay;
    const auto differenceWith = [&](int factor) {
        return std::abs(std::remainder(session.StartTimeOfDay / factor - start,
                                       double(MillisecondsPerDay))); // midnight may lie between
    };
    const int factor = differenceWith(10) < differenceWith(1) ? 10 : 1;
    if (session.StartTimeOfDay <= 0 || differenceWith(factor) > HalfAnHour)
        return;
    session.TimeUnitFactor = factor;
    session.Decimals = factor == 1 ? 3 : 4;
}

void loadSessionInfo()
{
    Query query = SessionInfoTable.select(u"WHERE SessionCode = ? ORDER BY IDX"_qs,
                                          {SessionRecord.SessionCode});
    if (!query.next())
        return;
    const StoredRow row(query);
    row.read("PitLaps", SessionRecord.PitLaps);
    row.read("TimeLimit", SessionRecord.TimeLimitSeconds);
    row.read("StartTime", SessionRecord.StartTimeOfDay);
    row.read("StartSetByUser", StartSetByUser);
    row.read("StartDate", SessionRecord.StartDate);
    row.read("StartDateTime", SessionRecord.StartDateTime);
    findTimeUnit();
    if (SessionRecord.StartDate > 0 && SessionRecord.StartTimeOfDay > 0)
        setSessionStart(SessionRecord.StartDate * timeUnits(MillisecondsPerDay)
                        + SessionRecord.StartTimeOfDay);
    row.read("SessionCode", TrackRecord.SessionCode);
    const auto readBoth = [&row](const char *column, auto &inSession, auto &inTrack) {
        row.read(column, inSession);
        row.read(column, inTrack);
    };
    readBoth("TrackName", SessionRecord.TrackName, TrackRecord.TrackName);
    row.read("Venue", TrackRecord.Venue);
    readBoth("TrackLength", SessionRecord.TrackLength, TrackRecord.TrackLength);
    for (double *length : {&SessionRecord.TrackLength, &TrackRecord.TrackLength})
        if (*length > 100) // stored in thousandths
            *length /= 1000;
    TrackRecord.IsOval = IsOvalVenue(TrackRecord.Venue);
}

/// The letters of sections that RebuildSections doesn't type by their names. Only the definition
/// file, which may be another track's, tells the user's own.
QString storedSectionType(const TSectionData &section, const SettingsFile &definition)
{
    const QString &name = section.Name;
    if (definition.text(name, u"Type"_qs).contains(u'C')
        && definition.text(name, u"Start"_qs) == section.StartLine
        && definition.text(name, u"End"_qs) == section.EndLine)
        return u"C"_qs;
    const bool isIntermediate = name.startsWith(u'I') && name != u"IL";
    const bool isPit =
        isPitName(name) || isPitLine(section.StartLine) || isPitLine(section.EndLine);
    return (name == u"S/T"       ? u"S"_qs
                : isIntermediate ? u"I"_qs
                                 : u"L"_qs)
        + (isPit ? u"P"_qs : QString());
}

/// The record that has described the track. When the feed repeats it, that is no news.
QString storedTrackRecord()
{
    QString record;
    Query rows = SessionInfoTable.select(u"WHERE SessionCode = ?"_qs, {SessionRecord.SessionCode});
    if (rows.next())
        StoredRow(rows).read("TrackRecord", record);
    return record;
}

/// False when there are no rows.
bool loadSections(const QString &condition, std::initializer_list<SqlValue> values)
{
    Query query = SectionInfoTable.select(condition + u" ORDER BY IDX"_qs, values);
    if (!query.next())
        return false;
    DynArray<TSectionData> &sections = TrackRecord.Sections;
    sections.clear();
    TrackRecord.TimeLines.clear();
    TrackRecord.TrackInfoText = storedTrackRecord();
    TrackRecord.TimeLineText.clear();
    const SettingsFile definition(TrackDefinitionFile());
    do {
        const StoredRow row(query);
        TSectionData section;
        row.read("Name", section.Name);
        row.read("Length", section.Length);
        row.read("Start", section.StartLine);
        row.read("End", section.EndLine);
        section.Length /= InchesPerMile;
        section.StartDistance = section.EndDistance = -1;
        section.SectionType = storedSectionType(section, definition);
        section.FromFeed = section.SectionType != u"C"; // cars are only looked for in these
        const int known = GetSectionIndex(section.Name);
        if (known >= 0)
            sections[known] = section;
        else if (!section.Name.isEmpty() && sections.size() < Limits::Sections)
            sections.append(section);
    } while (query.next());
    return true;
}

/// The rows don't say which line is the control line, but the whole lap begins there.
void findControlLine()
{
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    const bool isKnown =
        std::any_of(sections.begin(), sections.end(), [](const TSectionData &section) {
            return section.StartLine == TrackRecord.ControlLine;
        });
    const int lap = GetSectionIndex(u"LAP"_qs);
    if (isKnown || lap < 0)
        return;
    TrackRecord.ControlLine = sections[lap].StartLine;
    TrackRecord.PitControlLine = sections[lap].EndLine;
}

/// Often no section begins or ends at the control line in the pit lane. But cars have crossed it.
void findPitControlLine()
{
    TTrackData &track = TrackRecord;
    const bool isNamed =
        !track.PitControlLine.isEmpty() && track.PitControlLine != track.ControlLine;
    const QString line = isNamed ? track.PitControlLine : track.ControlLine + u'P';
    if (!LineCrossingLogTable.isOpen()
        || LineCrossingLogTable.find(
               {{"SessionCode", SessionRecord.SessionCode}, {"TimeLine", line}})
            == 0)
        return;
    track.PitControlLine = line;
    FindOrAddTimeLine(line, true);
}

/// The sections of whole laps into and out of the pits, which the feeds add when the track has none
/// of the chosen names.
void findPitLaps()
{
    const auto find = [](QString &chosen, const QString &added) {
        if (GetSectionIndex(chosen) < 0 && GetSectionIndex(added) >= 0)
            chosen = added;
    };
    find(TrackRecord.InLapSection, u"IL"_qs);
    find(TrackRecord.OutLapSection, u"OL"_qs);
}

} // namespace

void SaveTrackToDatabase()
{
    saveAliases();
    if (!isWritten(SessionInfoTable) || !isWritten(SectionInfoTable))
        return;
    const QString &code = SessionRecord.SessionCode;
    const qint64 header = SessionInfoTable.put({{"SessionCode", code}},
                                               {{"TrackName", TrackRecord.TrackName},
                                                {"Venue", TrackRecord.Venue},
                                                {"TrackLength", TrackRecord.TrackLength},
                                                {"Sections", TrackRecord.SectionCount}});
    if (!TrackRecord.TrackInfoText.isEmpty()) // a track map makes the program forget it
        SessionInfoTable.update(header, {{"TrackRecord", TrackRecord.TrackInfoText}});

    SectionInfoTable.remove({{"SessionCode", code}});
    TrackRecord.SectionsStored = true;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        SectionInfoTable.insert({{"SessionCode", code},
                                 {"ID", index},
                                 {"Name", section.Name},
                                 {"Length", roundToInt32(section.Length * InchesPerMile)},
                                 {"Start", section.StartLine},
                                 {"End", section.EndLine}});
        if (section.StartLine.isEmpty() || section.EndLine.isEmpty())
            TrackRecord.SectionsStored = false;
    }
}

void LoadTrackFromDatabase()
{
    loadSessionInfo();
    if (loadSections(u"WHERE SessionCode = ?"_qs, {SessionRecord.SessionCode})
        || loadSections(QString(), {})) {
        findControlLine();
        findPitControlLine();
        findPitLaps();
        guarded("RebuildSections", [] { RebuildSections(true); });
    }
    TrackRecord.SectionsStored = true;
}
