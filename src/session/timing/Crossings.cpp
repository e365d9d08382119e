#include "Crossings.h"

#include "DateTimes.h"
#include "EarlierRows.h"
#include "FeedNews.h"
#include "Fuel.h"
#include "Guarded.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "LinePassages.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "PitStops.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SectionReferences.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "Stints.h"
#include "Track.h"

#include <limits>
#include <stdexcept>
#include <string>

namespace {

constexpr qint64 Day = 86400000; ///< milliseconds

/// From one time of day to a later one, which may lie behind midnight.
qint32 timeBetween(qint64 start, qint64 end)
{
    return qint32(end < start ? end - start + timeUnits(Day) : end - start);
}

qint64 unitsOf(DateTime days)
{
    return qint64(days * double(timeUnits(Day)));
}

/// Where a section of that lap began and ended; null when nobody saw it, or before the first flag.
std::pair<const TCrossingInfo *, const TCrossingInfo *>
endsOfSection(const TCompetitorInfo &car, int lap, int startLine, int endLine, bool mayEndInNextLap)
{
    const auto crossingIn = [&](int lap, int line) {
        const TCrossingInfo *crossing = crossingOfLap(car, lap, line);
        return crossing && !isFlag(crossing->TrackStatus, u"U") ? crossing : nullptr;
    };
    const TCrossingInfo *start = crossingIn(lap, startLine);
    const TCrossingInfo *end = crossingIn(lap, endLine);
    if (start && end && end->ElapsedTime <= start->ElapsedTime)
        end = nullptr; // of the lap before
    return {start, end || !mayEndInNextLap ? end : crossingIn(lap + 1, endLine)};
}

/// By the session's clock, which may have stood while the car did.
qint32 timeInSection(const TCompetitorInfo &car, const TSectionTimes &section, int index)
{
    if (SessionRecord.ElapsedOffset != 0) {
        const TSectionData &data = TrackRecord.Sections[index];
        const auto [start, end] = endsOfSection(
            car, section.Lap, FindOrAddTimeLine(data.StartLine, false),
            FindOrAddTimeLine(data.EndLine, false), SectionKinds()[size_t(index)].mayEndInNextLap);
        if (start && end)
            return qint32(end->ElapsedTime - start->ElapsedTime);
    }
    return timeBetween(section.StartTOD, section.EndTOD);
}

/// What a row takes from the crossing that ended the section, or else from the car.
struct Circumstances
{
    SqlValue elapsed;
    const QString &flag;
    qint64 gap;
    const QString &priorCar;
};

/// False when the row could not be written.
bool logSection(const TCompetitorInfo &car, const TSectionTimes &section, qint64 timeOfDay,
                const Circumstances &at)
{
    if (!isWritten(SectionLogTable))
        return true;
    return guarded("SectionLog", [&] {
        if (isEarlierRow(SectionLogTable, car.Number, "Section", section.Section,
                         at.elapsed.integer(), timeOfDay))
            return;
        SectionLogTable.insert({{"SessionCode", SessionRecord.SessionCode},
                                {"Number", car.Number},
                                {"Driver", car.Driver},
                                {"TransponderID", car.TransponderID},
                                {"Section", section.Section},
                                {"ElapsedTime", at.elapsed},
                                {"TOD", timeOfDay},
                                {"SectionTime", section.SectionTime},
                                {"Lap", section.Lap},
                                {"Status", section.Status},
                                {"TrackStatus", at.flag},
                                {"GapOnTrack", at.gap},
                                {"PriorCar", at.priorCar},
                                {"LapStatus", car.LapStatus}});
    });
}

bool isPitVisit(const TCompetitorInfo &car, int lap, int section, const QString &flagAtPitIn)
{
    return !isStopDeleted(car, lap) && TrackRecord.Sections[section].Name == PitSectionName
        && SessionRecord.ElapsedSeconds > 0 && isRunOn(flagAtPitIn);
}

/// The flag under which the car made its stop on that lap. Another one may be out since.
const QString &flagOfStop(const TCompetitorInfo &car, int lap)
{
    const auto stop = std::ranges::find(car.PitStopList, lap, &TSectionTimes::Lap);
    return stop != car.PitStopList.end() ? stop->TrackStatus.text() : SessionRecord.TrackStatus;
}

void enterPitLane(TCompetitorInfo &car, const TCrossingInfo &crossing, int lap)
{
    DynArray<TSectionTimes> &visits = car.PitStopList;
    int index = visits.size() - 1;
    while (index >= 0 && visits[index].Lap != lap)
        --index;
    if (index < 0) {
        visits.append();
        index = visits.size() - 1;
        car.PitStops = std::max<qint64>(visits.size(),
                                        car.PitStops + 1); // some may be told only by their count
    }
    TSectionTimes &visit = visits[index];
    visit.Lap = lap;
    visit.Section = PitSectionName;
    visit.StartTOD = qint32(crossing.TOD);
    visit.StartDateTime = crossing.DateTime;
    visit.TrackStatus = crossing.TrackStatus;
    if (index == visits.size() - 1) {
        StartDriverStint(car);
        CloseStint(car, qint32(crossing.ElapsedTime), car.CurrentLap);
    }
}

void leavePitLane(TCompetitorInfo &car, const TCrossingInfo &crossing, int lap,
                  const TSectionTimes &section)
{
    DynArray<TSectionTimes> &visits = car.PitStopList;
    const auto isOver = [&](const TSectionTimes &visit) {
        return (visit.EndTOD > 0 || visit.SectionTime > 0)
            && visit.ElapsedTime < crossing.ElapsedTime;
    };
    if (visits.isEmpty() || isOver(visits.last())) {
        visits.append();
        countKnownStops(car);
    }
    int index = visits.size() - 1;
    while (index >= 0 && visits[index].Lap > lap)
        --index;
    if (index < 0) {
        countKnownStops(car);
        return;
    }
    TSectionTimes &visit = visits[index];
    visit.Section = PitSectionName;
    visit.ElapsedTime = qint32(crossing.ElapsedTime);
    visit.TOD = crossing.TOD;
    visit.EndTOD = qint32(crossing.TOD);
    visit.EndDateTime = crossing.DateTime;
    visit.SectionTime = section.SectionTime;
    if (visit.Lap == 0)
        visit.Lap = lap;
    visit.Status = crossing.CrossingStatus;
    if (visit.TrackStatus.isEmpty())
        visit.TrackStatus = crossing.TrackStatus;

    car.LastPitLap = std::max<qint64>(car.LastPitLap, lap);
    BookFuelFrom(car, lap); // only now it is known how long the car has stopped
}

void startSection(TCompetitorInfo &car, const TCrossingInfo &crossing, int lap, int index,
                  bool isTold)
{
    TSectionTimes &section = car.LapList[lap].SectionTimes[index];
    if (section.StartTOD > 0)
        return;
    section.Lap = lap;
    section.Section = TrackRecord.Sections[index].Name;
    section.StartTOD = qint32(crossing.TOD);
    section.OTRemain = crossing.OTRemain;
    section.OTUsed = 0;
    section.TrackPosition = crossing.TrackPosition;
    if (isPitVisit(car, lap, index, crossing.TrackStatus))
        enterPitLane(car, crossing, lap);
    if (crossing.TOD >= section.EndTOD)
        return;

    // The crossing of its end came first.
    section.SectionTime = timeInSection(car, section, index);
    const SqlValue elapsed = SessionRecord.StartDateTime > 0
        ? SqlValue(unitsOf(crossing.DateTime - SessionRecord.StartDateTime))
        : SqlValue();
    if (!isTold)
        logSection(car, section, crossing.TOD,
                   {elapsed, SessionRecord.TrackStatus, car.GapOnTrack, car.PriorCar});
    takeSectionBest(car, lap, index);
    UpdateSectionBest(car, index);
}

/// The lap in which a section that ends in this one was started. One that never was is booked on
/// lap 0; -1 when the latest start lies too far back to belong to this end.
int startLap(const TCompetitorInfo &car, int endLap, int section)
{
    const int reach = SectionKinds()[size_t(section)].mayEndInNextLap ? 1 : 0;
    int lap = endLap;
    for (const int oldest = std::max(0, lap - LapsLookedBack); lap >= oldest; --lap) {
        const TSectionTimes *started = sectionOfLap(car, lap, section);
        if (started && started->StartTOD != 0)
            return endLap - lap <= reach ? lap : -1;
    }
    return lap < 0 ? 0 : -1;
}

void endSection(TCompetitorInfo &car, const TCrossingInfo &crossing, int lapInProgress, int index,
                bool isTold)
{
    const int lap = startLap(car, lapInProgress, index);
    if (lap < 0)
        return;
    car.LapList[lap].SectionTimes.growTo(TrackRecord.Sections.size());
    TSectionTimes &section = car.LapList[lap].SectionTimes[index];
    if (section.EndTOD != 0) {
        if (section.ElapsedTime == 0 && crossing.ElapsedTime > 0)
            section.ElapsedTime = qint32(crossing.ElapsedTime);
        return;
    }
    section.Section = TrackRecord.Sections[index].Name;
    section.Lap = lap;
    section.EndTOD = qint32(crossing.TOD);
    if (crossing.ElapsedTime > 0)
        section.ElapsedTime = qint32(crossing.ElapsedTime);
    section.TOD = crossing.TOD;
    section.GapOnTrack = qint32(crossing.GapOnTrack);
    section.PriorCar = crossing.PriorCar;
    section.TrackStatus = crossing.TrackStatus;
    section.Status = crossing.CrossingStatus;
    if (section.OTRemain > 0 && crossing.OTRemain < section.OTRemain)
        section.OTUsed = section.OTRemain - crossing.OTRemain;
    section.OTRemain = crossing.OTRemain;
    section.TrackPosition = crossing.TrackPosition;
    if (section.StartTOD == 0)
        return; // nobody saw the car begin it
    section.SectionTime = timeInSection(car, section, index);

    // The first way out of the pits is no stop.
    if (lap > 0 && isPitVisit(car, lap, index, flagOfStop(car, lap)))
        leavePitLane(car, crossing, lap, section);
    FindLastLapWithSection(car, index);
    if (!isTold) {
        const qint64 elapsed = crossing.ElapsedTime > 0
            ? crossing.ElapsedTime
            : timeBetween(SessionRecord.StartTimeOfDay, crossing.TOD);
        section.EndDateTime = crossing.DateTime;
        if (!logSection(car, section, crossing.TOD,
                        {elapsed, crossing.TrackStatus, crossing.GapOnTrack, crossing.PriorCar}))
            News.status = car.Number;
    }
    takeSectionBest(car, lap, index);
    UpdateSectionBest(car, index);
    updateSectionReferences(car, index);
}

/// The car's first crossing of a line after this one.
std::optional<TCrossingInfo> nextCrossing(const TCrossingInfo &crossing, const QString &line)
{
    std::optional<TCrossingInfo> next;
    const int index = FindOrAddTimeLine(line, false);
    if (!passedLines.has(index))
        return next;
    const DynArray<LinePassage> &passages = passedLines[index].passages;
    for (int place = passages.size() - 1; place >= 0; --place) {
        const TCrossingInfo *later = crossingOf(passages[place], index);
        if (later && later->DateTime <= crossing.DateTime)
            break;
        if (!later || later->Number != crossing.Number)
            continue;
        next = *later;
        next->TOD = passages[place].timeOfDay;
        next->CrossingStatus = isPitLine(index) ? u"P"_qs : u"T"_qs;
    }
    return next;
}

/// The record of a start may come when the car is at other lines already.
void endLateSection(TCompetitorInfo &car, const TCrossingInfo &start, int lap, int index,
                    bool isTold)
{
    const TSectionData &data = TrackRecord.Sections[index];
    const std::optional end = nextCrossing(start, data.EndLine);
    const std::optional again = end ? nextCrossing(start, data.StartLine) : std::nullopt;
    if (end && !(again && again->DateTime < end->DateTime))
        endSection(car, *end, lap, index, isTold);
}

void updateStints(TCompetitorInfo &car, const TCrossingInfo &crossing)
{
    if (crossing.TimeLine == TrackRecord.ControlLine)
        return followDriver(car, std::max(car.Laps, crossing.Lap - 1)); // it may come late
    if (hasFinished(car))
        return;
    const qint32 elapsed = qint32(crossing.ElapsedTime);
    if (crossing.TimeLine == PitInLine)
        return CloseStint(car, elapsed, crossing.Lap);
    if (crossing.TimeLine != PitOutLine || isFlag(crossing.TrackStatus, u"K"))
        return;
    if (car.StintList.isEmpty() || car.StintList.last().EndTime > 0 || !isActive(car)) {
        UpdateStintRow(car, elapsed, crossing.Lap);
    } else if (TStint &stint = car.StintList.last(); stint.StartLap == crossing.Lap) {
        stint.StartTime = elapsed;
        if (crossing.DateTime > 0)
            stint.StartTOD = crossing.DateTime;
        StartDriverStint(car);
    }
}

/// Makes room for the lap in progress; its number. Pace laps may be driven under yellow, with a
/// clock that stands at 0.
int openLap(TCompetitorInfo &car)
{
    const bool hasBegun =
        SessionRecord.ElapsedSeconds > 0 || isFlag(SessionRecord.TrackStatus, u"G");
    const int lap = hasBegun ? car.CurrentLap : car.Laps;
    if (!Limits::within(lap, Limits::Laps))
        throw std::out_of_range("lap " + std::to_string(lap));
    car.LapList.growTo(lap + 1);
    car.LapList[lap].SectionTimes.growTo(TrackRecord.Sections.size());
    car.LapList[lap].Crossings.growTo(TrackRecord.TimeLines.size());
    return lap;
}

void rebuildSection(TCompetitorInfo &car, int index)
{
    const TSectionData &data = TrackRecord.Sections[index];
    const int startLine = FindOrAddTimeLine(data.StartLine, false);
    const int endLine = FindOrAddTimeLine(data.EndLine, false);
    if (startLine < 0 || endLine < 0)
        return;
    for (int lap = 0; lap < car.LapList.size(); ++lap) {
        const auto [start, end] = endsOfSection(car, lap, startLine, endLine,
                                                SectionKinds()[size_t(index)].mayEndInNextLap);
        if (!start || !end)
            continue;
        car.LapList[lap].SectionTimes.growTo(TrackRecord.Sections.size());
        TSectionTimes &section = car.LapList[lap].SectionTimes[index];
        section.Lap = lap;
        section.Section = data.Name;
        section.SectionTime = qint32(end->ElapsedTime - start->ElapsedTime);
        if (section.ElapsedTime == 0)
            section.ElapsedTime = qint32(end->ElapsedTime);
        section.StartTOD = qint32(start->TOD % timeUnits(Day));
        section.EndTOD = qint32(end->TOD % timeUnits(Day));
        section.StartDateTime = start->DateTime;
        section.EndDateTime = end->DateTime;
        section.PriorCar = end->PriorCar;
        section.GapOnTrack = qint32(end->GapOnTrack);
        section.TOD = end->TOD;
        section.Status = end->CrossingStatus;
        section.TrackStatus = end->TrackStatus;
    }
}

template <class Fits>
int firstFromFeed(const std::vector<int> &sections, Fits fits)
{
    for (int index : sections)
        if (TrackRecord.Sections[index].FromFeed && fits(TrackRecord.Sections[index]))
            return index;
    return -1;
}

} // namespace

TCrossingInfo *crossingOf(const LinePassage &passage, int line)
{
    if (!CompetitorList.has(passage.car) || !CompetitorList[passage.car].LapList.has(passage.lap))
        return nullptr;
    DynArray<TCrossingInfo> &crossings = CompetitorList[passage.car].LapList[passage.lap].Crossings;
    const bool isThere = crossings.has(line) && !crossings[line].TimeLine.isEmpty()
        && crossings[line].ElapsedTime == passage.elapsed;
    return isThere ? &crossings[line] : nullptr;
}

qint32 gapOnRoad(const TCrossingInfo &crossing)
{
    return isPitLine(crossing.TimeLine) ? 0 : qint32(crossing.GapOnTrack);
}

void ProcessCrossing(TCompetitorInfo &Competitor, const TCrossingInfo &Crossing,
                     const QSet<PooledText> &ToldSections)
{
    if (Crossing.TimeLine.isEmpty())
        return; // nothing is passed on before the first flag
    const TCrossingInfo crossing = Crossing; // it may lie in a list that grows here
    Competitor.OptimalLap.SectionTimes.growTo(TrackRecord.Sections.size());
    SessionOptimalLap.SectionTimes.growTo(TrackRecord.Sections.size());
    const int lap = openLap(Competitor);
    const bool isLate = crossing.DateTime < Competitor.Location.LastCrossingDateTime;

    const auto &[starts, ends] = SectionsAtLine(crossing.TimeLine);
    constexpr int none = std::numeric_limits<int>::max();
    for (size_t start = 0, end = 0; start < starts.size() || end < ends.size();) {
        const int started = start < starts.size() ? starts[start] : none;
        const int ended = end < ends.size() ? ends[end] : none;
        start += started <= ended;
        end += ended <= started;
        const int index = std::min(started, ended);
        const PooledText name = SectionKinds()[size_t(index)].name;
        if (name == u"LAP")
            continue; // comes from the lap records
        const bool isTold = ToldSections.contains(name);
        if (index != started)
            endSection(Competitor, crossing, lap, index, isTold);
        else if (startSection(Competitor, crossing, lap, index, isTold); isLate)
            endLateSection(Competitor, crossing, lap, index, isTold);
    }
    updateStints(Competitor, crossing);
}

void RebuildCompetitorCrossings(TCompetitorInfo &Competitor, bool FullRebuild)
{
    if (!FullRebuild) {
        const int line = Competitor.Location.LastTimeLineIndex;
        const TLapTimesArray &laps = Competitor.LapList;
        if (laps.has(Competitor.CurrentLap) && laps[Competitor.CurrentLap].Crossings.has(line))
            ProcessCrossing(Competitor, laps[Competitor.CurrentLap].Crossings[line]);
        return;
    }
    for (int index = 0; index < TrackRecord.Sections.size(); ++index)
        if (SectionKinds()[size_t(index)].name != u"LAP") // comes from the lap records
            rebuildSection(Competitor, index);
    UpdateLapSectionTimes(Competitor, -1);
    if (const int best = FindBestLap(Competitor))
        Competitor.BestLap = Competitor.LapList[best];
}

void UpdateCurrentTimeLine(TCompetitorInfo &Competitor)
{
    TTelemetryData &location = Competitor.Location;
    if (location.LastTimeLine.isEmpty()) { // of a car that races nobody knows until its next line
        const bool races = isActive(Competitor) && Competitor.ElapsedTime > 0;
        location.CurrentSectionIndex = races ? -1 : GetSectionIndex(PitSectionName);
        return;
    }
    const PooledText line = location.LastTimeLine;
    location.LastTimeLineIndex = FindOrAddTimeLine(line, false);
    const auto any = [](const TSectionData &) { return true; };
    int section = firstFromFeed(SectionsAtLine(line).starts, any);
    if (section < 0) {
        // No section starts there: the car counts as being at the line before.
        const int ended = firstFromFeed(SectionsAtLine(line).ends, any);
        if (ended < 0)
            return;
        location.LastTimeLine = TrackRecord.Sections[ended].StartLine;
        location.LastTimeLineIndex = FindOrAddTimeLine(location.LastTimeLine, false);
        const TSectionTimes *time = sectionOfLap(Competitor, Competitor.CurrentLap, ended);
        if (time && time->ElapsedTime > 0)
            Competitor.LastLineTime = qint64(time->ElapsedTime) - time->SectionTime;
        section = firstFromFeed(SectionsAtLine(location.LastTimeLine).starts,
                                [&](const TSectionData &data) { return line != data.EndLine; });
        if (section < 0)
            return;
    }
    location.CurrentSectionIndex = section;
}
