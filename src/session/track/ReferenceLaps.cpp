#include "ReferenceLaps.h"

#include "DataFiles.h"
#include "Derived.h"
#include "Model.h"
#include "Numbers.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Track.h"
#include "Vocabulary.h"

// The default lap file has a section per track section and per time line. In both, a class's time
// stands under the name of the class. All are in the time units of the feed that began the file.

namespace {

QString defaultLapFile()
{
    return MakeSafeName(TrackRecord.TrackName + u"_DefaultLap.lap"_qs);
}

qint32 timeAt(double milesPerHour, const TSectionData &section)
{
    return roundToInt32(section.Length / milesPerHour * 3600 * unitsPerSecond());
}

int presentFactor()
{
    return std::max(1, SessionRecord.TimeUnitFactor);
}

int factorOf(const SettingsFile &file)
{
    return std::clamp(file.integer(u"DefaultLap"_qs, u"TimeUnitFactor"_qs, presentFactor()), 1,
                      1'000);
}

qint32 readTime(const SettingsFile &file, const QString &section, const QString &key,
                qint32 missing)
{
    return file.hasKey(section, key)
        ? roundToInt32(double(file.integer(section, key)) * presentFactor() / factorOf(file))
        : missing;
}

void writeTime(SettingsFile &file, const QString &section, const QString &key, double time)
{
    file.setInteger(section, key, roundToInt32(time * factorOf(file) / presentFactor()));
}

void readReferenceLap(TLapTimes &lap, const SettingsFile &file, const QString &sectionKey,
                      const QString &lineKey)
{
    lap.LapTime = 0;
    lap.SectionTimes = DynArray<TSectionTimes>(TrackRecord.Sections.size());
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        TSectionTimes &reference = lap.SectionTimes[index];
        reference.Lap = -1;
        reference.Section = section.Name;
        reference.SectionTime = readTime(file, section.Name, sectionKey, timeAt(50, section));
        if (section.SectionType == u"S") {
            lap.LapTime += reference.SectionTime;
            reference.ElapsedTime = qint32(lap.LapTime);
        }
    }
    lap.Crossings = DynArray<TCrossingInfo>(TrackRecord.TimeLines.size());
    for (int index = 0; index < TrackRecord.TimeLines.size(); ++index) {
        const QString &line = TrackRecord.TimeLines[index].Name;
        lap.Crossings[index].TimeLine = line;
        lap.Crossings[index].ElapsedTime = readTime(file, line, lineKey, 0);
    }
}

/// The team car's best lap with all its crossings, or the leader's best lap, or what is known.
const TLapTimes &lapToKeep()
{
    const TCompetitorInfo &team = TeamCarRecord();
    if (!team.Number.isEmpty() && team.BestLap.LapTime > 0
        && team.BestLap.Crossings.size() == TrackRecord.TimeLines.size())
        return team.BestLap;
    const TCompetitorInfo *leader = liveLeader();
    return leader && leader->BestLap.LapTime > 0 ? leader->BestLap : DefaultLap;
}

bool hasSection(const TLapTimes &lap, int index)
{
    return lap.SectionTimes.has(index) && lap.SectionTimes[index].SectionTime > 0;
}

bool hasCrossing(const TLapTimes &lap, int index)
{
    return lap.Crossings.has(index) && lap.Crossings[index].ElapsedTime > 0;
}

int timeToLine(const TLapTimes &lap, int index)
{
    // The reference lap begins at 0, others within the session.
    const qint64 start = &lap == &DefaultLap ? 0 : lap.ElapsedTime - lap.LapTime;
    return int(lap.Crossings[index].ElapsedTime - start);
}

template <class Action>
void forEachClassLeader(Action action)
{
    for (const TClassLeader &entry : ClassList)
        if (CompetitorList.has(entry.LeaderIndex))
            action(entry.Name, CompetitorList[entry.LeaderIndex].BestLap);
}

qint64 builtUnits = 1; ///< time units per millisecond of the reference times

} // namespace

void rebuildReferenceLaps()
{
    builtUnits = timeUnits(1);
    TrackRecord.MinimumLapTime =
        roundToInt32(TrackRecord.TrackLength / 250 * 3600 * unitsPerSecond());
    const DynArray<TSectionData> &sections = TrackRecord.Sections;
    ShortestSectionTimes = DynArray<TSectionTimes>(sections.size());
    CautionLap.SectionTimes = DynArray<TSectionTimes>(sections.size());
    for (int index = 0; index < sections.size(); ++index) {
        ShortestSectionTimes[index].Section = sections[index].Name;
        ShortestSectionTimes[index].SectionTime = timeAt(250, sections[index]);
        CautionLap.SectionTimes[index].Lap = -1;
        CautionLap.SectionTimes[index].Section = sections[index].Name;
        CautionLap.SectionTimes[index].SectionTime = timeAt(50, sections[index]);
    }
    const SettingsFile &file = dataFile(defaultLapFile());
    readReferenceLap(DefaultLap, file, u"SectionTime"_qs, u"TimeToLine"_qs);
    for (TClassLeader &entry : ClassList)
        readReferenceLap(entry.SectionsLap, file, entry.Name, entry.Name);
}

void followTimeUnits()
{
    if (builtUnits != timeUnits(1) && TrackRecord.MapDefined && CompetitorList.isEmpty())
        rebuildReferenceLaps();
}

void SaveDefaultLap()
{
    Ensure(Derived::ClassPositions);
    const TLapTimes &lap = lapToKeep();
    SettingsFile file(DataFolder + defaultLapFile());
    file.setInteger(u"DefaultLap"_qs, u"TimeUnitFactor"_qs, factorOf(file));
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        if (!hasSection(lap, index))
            continue;
        file.setText(section.Name, u"Name"_qs, section.Name);
        file.setNumber(section.Name, u"Length"_qs, section.Length);
        writeTime(file, section.Name, u"SectionTime"_qs, lap.SectionTimes[index].SectionTime);
        file.setInteger(section.Name, u"Lap"_qs, lap.SectionTimes[index].Lap);
        forEachClassLeader([&](const QString &className, const TLapTimes &best) {
            if (hasSection(best, index))
                writeTime(file, section.Name, className, best.SectionTimes[index].SectionTime);
        });
    }
    for (int index = 0; index < TrackRecord.TimeLines.size(); ++index) {
        const QString &line = TrackRecord.TimeLines[index].Name;
        if (!hasCrossing(lap, index))
            continue;
        file.setText(line, u"Name"_qs, line);
        writeTime(file, line, u"TimeToLine"_qs, timeToLine(lap, index));
        forEachClassLeader([&](const QString &className, const TLapTimes &best) {
            if (hasCrossing(best, index))
                writeTime(file, line, className, timeToLine(best, index));
        });
    }
    updateDataFile(file);
}
