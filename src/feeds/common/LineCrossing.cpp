#include "LineCrossing.h"

#include "ClassRanks.h"
#include "Crossings.h"
#include "DateTimes.h"
#include "DebugLog.h"
#include "Derived.h"
#include "EarlierRows.h"
#include "Guarded.h"
#include "LapNumbers.h"
#include "Laps.h"
#include "Limits.h"
#include "LinePassages.h"
#include "Model.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Projection.h"
#include "RedFlags.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "Silence.h"
#include "TextLiterals.h"
#include "Track.h"
#include "TrackDistances.h"

#include <QScopedValueRollback>

#include <stdexcept>
#include <string>

namespace {

bool isOnWayHome(const TCompetitorInfo &car)
{
    return isWayHome(car, car.Laps + 1);
}

/// Until a car has completed a lap, only its crossings tell whether it has begun one.
int firstLaps(const TCompetitorInfo &car)
{
    int lap = car.LapList.size() - 1;
    while (lap > 0 && car.LapList[lap].Crossings.isEmpty())
        --lap;
    return std::max(0, lap);
}

/// A race begins with the green flag. Mostly the leader comes to the control line then, and the
/// others behind it; but a grid may stand ahead of the line, or a car in the pit lane.
bool startsAheadOfLine(const LineCrossing &crossing)
{
    const TTimeLine &line = TrackRecord.TimeLines[crossing.line];
    const TCompetitorInfo *leader = liveLeader();
    if (!isRace() || !leader || line.Distance > lapMetres() / 3)
        return false;
    // By the line that it crossed last: LineDistance depends on when it was asked for.
    const bool comesToLine = leader->Location.LastLineDistance > lapMetres() / 2;
    return line.IsPitLine
        || !(comesToLine || crossingOfLap(*leader, 1, TrackRecord.ControlLineIndex));
}

/// The lap that a car's newest crossing belongs to; a passage of a control line begins it.
int countLap(const LineCrossing &crossing, bool isPassage)
{
    const TCompetitorInfo &car = crossing.car;
    if (car.Laps == 0 && isFlag(crossing.record.TrackStatus, u"U"))
        return 0;
    // Who joined since the start meets the cars on their first lap.
    const int first = isRace() && SessionRecord.JoinedSeconds > 0 ? 1 : 0;
    const int lap =
        car.Laps > 0 ? std::max(car.CurrentLap, car.Laps + 1) : std::max(first, firstLaps(car));
    if (lap == 0)
        return isPassage || startsAheadOfLine(crossing) ? 1 : 0;
    // The race record may have counted this passage already.
    const bool isNext =
        crossing.isTimed && crossing.record.ElapsedTime > endOfLatestLap(car) + samePassage();
    return isPassage && isNext && !isOnWayHome(car) ? lap + 1 : lap;
}

/// The car has been at this line in that lap before, and elsewhere since, but nobody saw it at the
/// control line. Whoever spins at a line passes it twice, too.
bool hasComeRound(const LineCrossing &crossing, int lap)
{
    const TCompetitorInfo &car = crossing.car;
    const TCrossingInfo *before = crossingOfLap(car, lap, crossing.line);
    if (!before || isPitLine(crossing.line) || crossing.line == TrackRecord.ControlLineIndex
        || crossing.line == car.Location.LastTimeLineIndex)
        return false;
    const qint64 lapTime = HasTime(car.BestLapTime) ? car.BestLapTime : car.LastLapTime;
    return before->ElapsedTime > car.LapStartTime && HasTime(lapTime)
        && crossing.record.ElapsedTime - before->ElapsedTime > lapTime / 2 && !isOnWayHome(car);
}

/// The lap that was under way at that time.
int lapAt(const TCompetitorInfo &car, qint64 elapsed)
{
    const auto hasBegun = [&](int lap) {
        const qint64 end = car.LapList[lap - 1].ElapsedTime;
        const auto isPassed = [&](int line) {
            const TCrossingInfo *start = crossingOfLap(car, lap, line);
            return start && start->ElapsedTime <= elapsed;
        };
        return (end > 0 && end <= elapsed) || isPassed(TrackRecord.ControlLineIndex)
            || isPassed(TrackRecord.PitControlLineIndex);
    };
    int lap = car.LapList.size() - 1;
    while (lap > 0 && !hasBegun(lap))
        --lap;
    return std::max(0, lap);
}

void setLap(LineCrossing &crossing, int lap)
{
    if (!Limits::within(lap, Limits::Laps))
        throw std::out_of_range("lap " + std::to_string(lap));
    crossing.record.Lap = crossing.car.CurrentLap = lap;
    crossing.car.LapList.growTo(lap + 1);
}

/// The next car at the line was told of before this one.
void measureGapBehind(const LineCrossing &crossing, const LinePassage &passage)
{
    TCrossingInfo *next = crossingOf(passage, crossing.line);
    if (!next)
        return;
    TCompetitorInfo &car = CompetitorList[passage.car];
    next->PriorCar = crossing.car.Number;
    next->GapOnTrack = next->ElapsedTime - crossing.record.ElapsedTime;
    takeSmallerGap(car.LapList[passage.lap].MinimumGap, next->GapOnTrack);
    const bool isThere = car.Location.LastTimeLineIndex == crossing.line
        && car.Location.LastCrossingTime == next->ElapsedTime;
    if (isThere && crossing.isFollowing) {
        car.GapOnTrack = gapOnRoad(*next);
        car.PriorCar = next->PriorCar;
        takeSmallerGap(car.LapMinimumGap, car.GapOnTrack);
        FormatIntervalAhead(car);
    }
}

/// The line has told of a later crossing already: the car takes its place between two others.
void measureLateGap(LineCrossing &crossing)
{
    if (!passedLines.has(crossing.line))
        return;
    TCrossingInfo &record = crossing.record;
    const DynArray<LinePassage> &passages = passedLines[crossing.line].passages;
    int next = passages.size();
    while (next > 0 && passages[next - 1].elapsed > record.ElapsedTime)
        --next;
    if (next > 0) {
        record.PriorCar = CompetitorList[passages[next - 1].car].Number;
        record.GapOnTrack = record.ElapsedTime - passages[next - 1].elapsed;
    }
    if (next < passages.size())
        measureGapBehind(crossing, passages[next]);
}

/// Finds out whom the car follows, and leaves its own passage at the line.
void measureGap(LineCrossing &crossing, bool isNewest)
{
    TCompetitorInfo &car = crossing.car;
    TCrossingInfo &record = crossing.record;
    TTimeLine &line = TrackRecord.TimeLines[crossing.line];
    const qint64 since = crossing.sinceLastCar, passed = record.ElapsedTime;
    const qint64 gap = since - RedFlags().between(passed - since, passed);
    // A second loop, or a correction: the car doesn't follow itself.
    if (gap > 0 && gap <= samePassage() && line.LastCrossingNumber == car.Number) {
        record.PriorCar = car.PriorCar;
        record.GapOnTrack = car.GapOnTrack;
        return;
    }
    // Should it be older than that, the clock was set back.
    const qint64 longestDelay = timeUnits(60'000);
    if (gap < 0 && gap > -longestDelay) {
        measureLateGap(crossing);
    } else {
        if (gap >= 0)
            record.PriorCar = line.LastCrossingNumber;
        record.GapOnTrack = std::max<qint64>(0, gap);
        line.LastCrossingNumber = car.Number;
        line.LastCrossingTOD = record.TOD;
        line.LastCrossingElapsed = qint32(record.ElapsedTime);
    }
    line.LastCrossingDateTime = now();
    line.MissCount = 0;
    line.Enabled = true;
    if (!isNewest)
        return;
    if (!crossing.isFollowing) { // the gap on the road ends at the pit lane
        car.GapOnTrack = 0;
        return;
    }

    // The records of the completed lap still come, so that its gap stays until the next line.
    const PooledText before = car.Location.LastTimeLine;
    if (before == TrackRecord.ControlLine || before == TrackRecord.PitControlLine)
        car.LapMinimumGap = 0;
    car.GapOnTrack = gapOnRoad(record);
    car.PriorCar = record.PriorCar;
    takeSmallerGap(car.LapMinimumGap, record.GapOnTrack);
}

/// The section behind the line; at a line inside of one the car stays where it is.
int sectionBehind(const LineCrossing &crossing)
{
    const TTrackData &track = TrackRecord;
    const QStringView role = crossing.role;
    if (role == u"POP" && track.OutLapSectionIndex >= 0)
        return track.OutLapSectionIndex;
    if ((role == u"PIP" || role == u"SFP") && PitSectionIndex >= 0)
        return PitSectionIndex;
    if (hasStandInSection())
        return GetSectionIndex(u"LAP"_qs);
    const auto &[starts, ends] = SectionsAtLine(crossing.record.TimeLine);
    for (const int index : starts)
        if (track.Sections[index].SectionType == u"S")
            return index;
    const int current = crossing.car.Location.CurrentSectionIndex;
    const bool isOver = std::find(ends.begin(), ends.end(), current) != ends.end();
    const int section = isOver ? current + 1 : current;
    return track.Sections.has(section) ? section : 0;
}

/// Where the car is now.
void updateLocation(const LineCrossing &crossing)
{
    const TCrossingInfo &record = crossing.record;
    const TTimeLine &line = TrackRecord.TimeLines[crossing.line];
    TTelemetryData &location = crossing.car.Location;
    location.LastTimeLineIndex = crossing.line;
    location.LastTrackLineIndex = crossing.trackLine;
    location.LastTimeLine = record.TimeLine;
    location.CrossingTrackStatus = record.TrackStatus;
    location.LastCrossingSecondOfDay = double(crossing.timeOfDay) / unitsPerSecond();
    location.LastLineDistance = location.LineDistance = line.Distance;
    location.LastMovedDateTime = line.LastCrossingDateTime;
    location.CurrentSectionIndex = sectionBehind(crossing);
}

/// Keeps the crossing in its lap, which has a place for every time line. False when it is known, or
/// when the way home after the finish leads past the control line again.
bool storeInLap(const LineCrossing &crossing)
{
    const TCrossingInfo &record = crossing.record;
    TLapTimes &lap = crossing.car.LapList[record.Lap];
    lap.Crossings.growTo(TrackRecord.TimeLines.size());
    lap.SectionTimes.growTo(TrackRecord.Sections.size());
    TCrossingInfo &place = lap.Crossings[crossing.line];
    if (!place.TimeLine.isEmpty()
        && (place.DateTime == record.DateTime || isOnWayHome(crossing.car)))
        return false;
    place = record;
    takeSmallerGap(lap.MinimumGap, record.GapOnTrack);
    return true;
}

/// The lap that the leader was on when the car crossed the line. The record may come late.
int leaderLap(const LineCrossing &crossing)
{
    const int now = SessionRecord.LeaderLaps;
    if (crossing.sinceLastLine > 0)
        return now;
    int lap = 0;
    for (const TCompetitorInfo &car : std::as_const(CompetitorList))
        lap = std::max(lap, lapAt(car, crossing.record.ElapsedTime));
    return std::min(lap, now);
}

void logCrossing(const LineCrossing &crossing)
{
    const TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    const TSessionInfo &session = SessionRecord;
    const qint64 elapsed = crossing.isTimed ? record.ElapsedTime : 0;
    if (isEarlierRow(LineCrossingLogTable, car.Number, "TimeLine", record.TimeLine, elapsed,
                     record.TOD))
        return;
    const qint64 timeToLine = car.LastLineTime - car.LapStartTime;
    const auto ifTold = [&](const auto &value) {
        return crossing.tellsPushToPass ? SqlValue(value) : SqlValue();
    };
    const auto ifMeasured = [&](qint64 time) {
        return knowsStartOfLap(car) ? ifTold(time) : SqlValue();
    };
    const QString &code = crossing.session.isEmpty() ? session.SessionCode : crossing.session;
    LineCrossingLogTable.insert({{"SessionCode", code},
                                 {"Number", record.Number},
                                 {"TransponderID", car.TransponderID},
                                 {"Driver", car.Driver},
                                 {"TimeLine", record.TimeLine},
                                 {"ElapsedTime", elapsed},
                                 {"TOD", record.TOD},
                                 {"TrackStatus", record.TrackStatus},
                                 {"CrossingStatus", record.CrossingStatus},
                                 {"Lap", record.Lap},
                                 {"LeaderLap", leaderLap(crossing)},
                                 {"GapOnTrack", record.GapOnTrack},
                                 {"PriorCar", record.PriorCar},
                                 {"Source", ifTold(record.Source)},
                                 {"OT_Event", ifTold(car.PushToPassRemaining)},
                                 {"OT_Remain", ifTold(car.PushToPassCount)},
                                 {"TimeToLine", ifMeasured(timeToLine)},
                                 {"QTimeToLine", ifMeasured(car.QualifyingTime + timeToLine)},
                                 {"TimeStamp", now()}});
}

/// As sections are measured.
TCrossingInfo forSections(const LineCrossing &crossing)
{
    static const PooledText inPitLane(u"P"_qs);
    static const PooledText onTrack(u"T"_qs);
    TCrossingInfo record = crossing.record;
    record.TOD = crossing.timeOfDay;
    record.CrossingStatus = TrackRecord.TimeLines[crossing.line].IsPitLine ? inPitLane : onTrack;
    return record;
}

/// Where the car comes from is known, and it is not the pit lane. While the feed was silent, no
/// line could tell of it.
bool comesFromLine(const LineCrossing &crossing)
{
    const TTelemetryData &location = crossing.car.Location;
    const int last = location.LastTimeLineIndex;
    const bool isAgain = last == crossing.line && crossing.sinceLastLine <= samePassage();
    return crossing.sinceLastLine > 0 && !isAgain && !location.LastTimeLine.isEmpty()
        && TrackRecord.TimeLines.has(last) && !isPitLine(last) && !isPitLine(crossing.line)
        && location.LastCrossingTime >= LatestSilence.end;
}

/// Which lines still see the cars: whoever comes from one to another has passed those between them.
void watchLines(const LineCrossing &crossing)
{
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    passedLines.growTo(lines.size());
    passedLines[crossing.line].missed = 0;
    if (!comesFromLine(crossing))
        return;
    const double from = lines[crossing.car.Location.LastTimeLineIndex].Distance;
    const auto metresTo = [from, lap = lapMetres()](const TTimeLine &line) {
        return line.Distance - from + (line.Distance > from ? 0 : lap);
    };
    const double way = metresTo(lines[crossing.line]);
    for (int line = 0; line < lines.size(); ++line)
        if (metresTo(lines[line]) < way && !isPitLine(line))
            ++passedLines[line].missed;
}

/// Notes the passage in the list of its line, in the order of time.
void storeAtLine(const LineCrossing &crossing)
{
    const TCrossingInfo &record = crossing.record;
    passedLines[crossing.line].name = record.TimeLine;
    DynArray<LinePassage> &passages = passedLines[crossing.line].passages;
    passages.append({record.ElapsedTime, qint32(crossing.timeOfDay),
                     quint16(&crossing.car - CompetitorList.begin()), quint16(record.Lap)});
    for (int place = passages.size() - 1;
         place > 0 && passages[place - 1].elapsed > record.ElapsedTime; --place)
        std::swap(passages[place - 1], passages[place]);
}

/// Whether the line has the car's crossing at that time already.
bool isKnown(const LineCrossing &crossing)
{
    if (!passedLines.has(crossing.line))
        return false;
    const auto same =
        std::ranges::equal_range(passedLines[crossing.line].passages, crossing.record.ElapsedTime,
                                 {}, &LinePassage::elapsed);
    const int car = int(&crossing.car - CompetitorList.begin());
    return std::ranges::find(same, car, &LinePassage::car) != same.end();
}

/// Counts the laps of a car whose newest crossing this is.
void followLaps(LineCrossing &crossing)
{
    TSessionInfo &session = SessionRecord;
    TCompetitorInfo &car = crossing.car;
    TCrossingInfo &record = crossing.record;
    car.Location.LastCrossingDateTime = record.DateTime;
    if (record.ElapsedTime == qint32(record.ElapsedTime))
        car.Location.LastCrossingTime = qint32(record.ElapsedTime);
    car.LastLineTime = car.Location.LastCrossingTime;

    // A car in its box may be pushed back over the line.
    const bool isInBox = crossing.role == u"SFP" && PitOutLineIndex >= 0 && isInPits(car);
    const bool isAgain = car.Location.LastTimeLine == record.TimeLine
        && (isInBox || crossing.sinceLastLine <= samePassage());
    const bool isPassage = (crossing.role == u"SFT" || crossing.role == u"SFP") && !isAgain;
    int lap = countLap(crossing, isPassage);
    if (!isPassage && hasComeRound(crossing, lap)) {
        if (car.LastPitLap != lap) // it began in the pit lane, but did not end there
            car.LapList[lap].LapStatus = u"T"_qs;
        ++lap;
        car.LapStartTime = 0; // nobody knows when
    }
    setLap(crossing, lap);
    if (!isPassage)
        return;
    car.LapStartTime = car.LastLineTime;
    if (!isFlag(session.TrackStatus, u"KF"))
        session.LeaderLaps = std::max(session.LeaderLaps, record.Lap);
    else if (crossing.role == u"SFT" && session.FirstFinisher < 0)
        session.FirstFinisher = int(&car - CompetitorList.begin()); // the first to finish
}

} // namespace

bool takeCrossing(LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    const bool isNewest = crossing.sinceLastLine > 0;
    if (!isNewest && isKnown(crossing))
        return false;
    // All that follows is booked on the crossing's own lap. For a late one, and for a car on its
    // way home, that isn't the lap that the car counts.
    QScopedValueRollback<qint32> currentLap(car.CurrentLap);
    watchLines(crossing);
    if (isNewest) {
        // Stints begin and end there, with the car's place. Only race records keep it up to date.
        if (!isRace() && !crossing.role.isEmpty())
            SortRunningOrder();
        followLaps(crossing);
        applyPitLaneRules(crossing);
        measureGap(crossing, true);
        updateLocation(crossing);
    } else {
        setLap(crossing, lapAt(car, record.ElapsedTime));
        measureGap(crossing, false);
    }

    const bool isNew = storeInLap(crossing);
    if (isWritten(LineCrossingLogTable)
        && !guarded("LineCrossingLog", [&] { logCrossing(crossing); }))
        DebugLog.write(u"Error in LineCrossingLog: %1 @ %2"_qs.arg(car.Number, record.TimeLine));
    if (!isFlag(record.TrackStatus, u"U")) {
        const TCrossingInfo passed = forSections(crossing);
        storeAtLine(crossing);
        if (isNew)
            ProcessCrossing(car, passed, crossing.toldSections);
    }
    MarkChanged(Derived::TrackAndPitOrders);
    MarkChanged(Derived::SectionRanks);
    if (!isNewest)
        return false;

    if (!isOnWayHome(car)) {
        UpdateFirstLap(car);
        currentLap.commit();
    }
    car.GapOnTrackText.clear(); // that of the line before
    FormatIntervalAhead(car);
    UpdateQualifyingOrderFromCrossings(car);
    return true;
}
