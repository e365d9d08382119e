#include "SectionReferences.h"

#include "LapStatistics.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SectionTimes.h"

namespace {

/// The mean of the car's latest times in a section that count, from a lap backwards; 0 = none.
template <class Counts>
qint32 latestMean(const TCompetitorInfo &car, int section, int lap, int wanted, Counts counts)
{
    qint64 sum = 0;
    int taken = 0;
    for (const int oldest = std::max(1, lap - LapsLookedBack); lap >= oldest && taken < wanted;
         --lap) {
        const TSectionTimes *time = sectionOfLap(car, lap, section);
        if (time && HasTime(time->SectionTime) && counts(*time, car.LapList[lap])) {
            sum += time->SectionTime;
            ++taken;
        }
    }
    return taken > 0 ? qint32(sum / taken) : 0;
}

/// A time that is far slower than the car's reference was not driven at speed.
bool isAtSpeed(const TCompetitorInfo &car, int section, qint32 time)
{
    const DynArray<TSectionTimes> &references = car.GreenReferenceLap.SectionTimes;
    return !references.has(section) || !HasTime(references[section].SectionTime)
        || qint64(time) * 2 < qint64(references[section].SectionTime) * 3;
}

bool wasTimed(const TSectionTimes &time)
{
    return time.Status == u"T" || time.Status == CarStatus::Active;
}

bool hasSectionTime(const TLapTimes &lap, int section)
{
    return lap.SectionTimes.has(section) && lap.SectionTimes[section].SectionTime > 0;
}

TSectionTimes &reference(TLapTimes &lap, int section)
{
    TSectionTimes &time = ownSection(lap, section);
    if (time.Section.isEmpty())
        time.Section = TrackRecord.Sections[section].Name;
    return time;
}

void setStandard(const TCompetitorInfo &car, int section, qint32 time)
{
    TSectionTimes &standard = reference(DefaultLap, section);
    standard.SectionTime = time;
    standard.Lap = car.CurrentLap;
    DefaultLap.LapTime = 0;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &part = TrackRecord.Sections[index];
        if (part.SectionType != u"S" || !DefaultLap.SectionTimes.has(index))
            continue;
        DefaultLap.LapTime += DefaultLap.SectionTimes[index].SectionTime;
        // The times at its lines follow, where the stored lap has any: it begins at 0.
        const int end = FindOrAddTimeLine(part.EndLine, false);
        if (end != TrackRecord.ControlLineIndex && crossingOf(DefaultLap, end))
            DefaultLap.Crossings[end].ElapsedTime = DefaultLap.LapTime;
    }
}

/// The leader's reference is the track's, too; until there is one, that of any car.
void setGreenReference(TCompetitorInfo &car, int section, qint32 time)
{
    TSectionTimes &green = reference(car.GreenReferenceLap, section);
    green.SectionTime = time;
    green.Lap = car.GreenReferenceLap.LapNumber = car.Laps + 1;
    const TSectionTimes &standard = reference(DefaultLap, section);
    if (standard.SectionTime <= 0 || standard.Lap < 0 || car.Position == 1)
        setStandard(car, section, time);
}

void updateCautionReference(const TCompetitorInfo &car, int section, int lap)
{
    const auto counts = [](const TSectionTimes &time, const TLapTimes &) {
        return wasTimed(time) && isFlag(time.TrackStatus, u"Y");
    };
    if (const qint32 time = latestMean(car, section, lap, YellowAverageLaps, counts))
        reference(CautionLap, section).SectionTime = time;
}

/// The latest lap with a time in that section, 0 = none.
int latestLap(const TCompetitorInfo &car, int section)
{
    const int last = car.LapList.size() - 1;
    for (int lap = last; lap >= std::max(1, last - LapsLookedBack); --lap) {
        const TSectionTimes *time = sectionOfLap(car, lap, section);
        if (time && HasTime(time->SectionTime))
            return lap;
    }
    return 0;
}

bool isGreen(const QString &flag)
{
    return flag.isEmpty() || isFlag(flag, u"G");
}

bool isYellow(const QString &flag)
{
    return isFlag(flag, u"Y");
}

/// The latest lap with a time in that section under such a flag, 0 = none.
int latestLapUnder(const TCompetitorInfo &car, int section, bool (*isWanted)(const QString &flag))
{
    int lap = car.LapList.size() - 1;
    const auto fits = [&](const TSectionTimes *time) {
        return time && HasTime(time->SectionTime) && isWanted(time->TrackStatus);
    };
    while (lap > 0 && !fits(sectionOfLap(car, lap, section)))
        --lap;
    return std::max(0, lap);
}

/// The car's green reference out of its laps up to this one.
void updateGreenReference(TCompetitorInfo &car, int section, int lap)
{
    if (isPitSection(TrackRecord.Sections[section]))
        return;
    const auto counts = [&](const TSectionTimes &time, const TLapTimes &ofLap) {
        return isGreen(time.TrackStatus) && !isPitLap(ofLap) && !IsStruck(ofLap)
            && isAtSpeed(car, section, time.SectionTime);
    };
    if (const qint32 time = latestMean(car, section, lap, GreenAverageLaps, counts))
        setGreenReference(car, section, time);
}

} // namespace

void updateSectionReferences(TCompetitorInfo &car, int section)
{
    const bool endsLap = TrackRecord.Sections[section].EndLine == TrackRecord.ControlLine;
    const int lap = endsLap ? car.Laps : car.Laps + 1;
    const TSectionTimes *latest = sectionOfLap(car, lap, section);
    if (!latest || !isFlag(latest->TrackStatus, u"G")) {
        if (car.Position == 1 || !hasSectionTime(CautionLap, section))
            updateCautionReference(car, section, lap);
        return;
    }
    const auto counts = [&](const TSectionTimes &time, const TLapTimes &) {
        return wasTimed(time) && isFlag(time.TrackStatus, u"G")
            && isAtSpeed(car, section, time.SectionTime);
    };
    if (const qint32 time = latestMean(car, section, lap, GreenAverageLaps, counts))
        setGreenReference(car, section, time);
}

void FindLastLapWithSection(TCompetitorInfo &Competitor, int SectionIndex)
{
    const int lap = latestLap(Competitor, SectionIndex);
    if (lap == 0)
        return;
    if (isGreen(sectionOfLap(Competitor, lap, SectionIndex)->TrackStatus) || isOvalQualifying())
        updateGreenReference(Competitor, SectionIndex, lap);
    else if (!hasSectionTime(CautionLap, SectionIndex))
        updateCautionReference(Competitor, SectionIndex, lap);
}

void RebuildSectionReferences()
{
    for (TCompetitorInfo &car : CompetitorList)
        for (int section = 0; section < TrackRecord.Sections.size(); ++section)
            if (!hasSectionTime(car.GreenReferenceLap, section))
                updateGreenReference(car, section, latestLapUnder(car, section, isGreen));
    takeLeadersReferences();
}

void takeLeadersReferences()
{
    const TCompetitorInfo *leader = liveLeader();
    if (!leader)
        return;
    for (int section = 0; section < TrackRecord.Sections.size(); ++section) {
        if (hasSectionTime(leader->GreenReferenceLap, section))
            setStandard(*leader, section,
                        leader->GreenReferenceLap.SectionTimes[section].SectionTime);
        updateCautionReference(*leader, section, latestLapUnder(*leader, section, isYellow));
    }
}
