#include "CarPositions.h"

#include "DateTimes.h"
#include "DisplayView.h"
#include "FlagStamps.h"
#include "Guarded.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "LinePassages.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitLane.h"
#include "Registry.h"
#include "Road.h"
#include "SectionTimes.h"
#include "Silence.h"
#include "Track.h"
#include "TrackDistances.h"
#include "Vocabulary.h"

namespace {

constexpr double TopSpeed = 0.134112; ///< 300 mph; speeds are metres per millisecond
constexpr double SamePlace = 0.5; ///< metres: lengths come rounded
constexpr int MostMissed = 1; ///< cars that a working line may not have seen

double speedOver(double miles, qint64 time)
{
    return miles * MetresPerMile * double(timeUnits(1)) / double(time);
}

/// 0 = not known
double speedIn(const TLapTimes &lap, int section)
{
    const qint32 time = TrackRecord.Sections.has(section) ? sectionTime(lap, section) : 0;
    return time > 0 ? speedOver(TrackRecord.Sections[section].Length, time) : 0;
}

bool runsUnderGreen(const TCompetitorInfo &car)
{
    const TSessionInfo &session = ShownSession();
    if (session.TrackStatus.isEmpty() || !isActive(car))
        return false;
    const QString &before = session.PreviousTrackStatus;
    return isFlag(session.TrackStatus, u"G")
        || (isFlag(session.TrackStatus, u"CKW") && (before.isEmpty() || isFlag(before, u"GU")))
        || isOvalQualifying(session);
}

/// 0 = nobody knows.
qint64 usualGreenLap(const TCompetitorInfo &car)
{
    const qint64 best = car.BestLapTime, last = car.LastLapTime;
    if (HasTime(best)) {
        // In the rain all laps are far slower.
        const bool isUsual = !isFarSlower(last, best) || wasAtSpeed(car, car.Laps);
        return HasTime(last) && isUsual ? last : best;
    }
    // Early in a race there is only the lap before, and for who has just joined the mean of all.
    const bool hasMean = isRace(ShownSession()) && car.Laps > 0;
    for (const qint64 time : {qint64(car.LineLapTime), last, qint64(DefaultLap.LapTime),
                              hasMean ? car.ElapsedTime / car.Laps : 0})
        if (HasTime(time))
            return time;
    return 0;
}

/// In its laps under such a flag, 0 = not known. Under red it only rolls to where it stops.
double usualSpeed(const TCompetitorInfo &car, bool isGreen)
{
    const bool isYellow = isFlag(ShownSession().TrackStatus, u"Y");
    const qint64 lapTime = isGreen ? usualGreenLap(car) : isYellow ? roadLap(car) : 0;
    return HasTime(lapTime) ? speedOver(TrackRecord.TrackLength, lapTime) : 0;
}

/// From the control line to the line that it passed last: in lap 1 nobody has been measured in the
/// sections to come. 0 = less than behind the safety car, as on the way out of the pits.
double speedInThisLap(const TCompetitorInfo &car, double least)
{
    const double miles = car.Location.LastLineDistance / MetresPerMile;
    const double speed = car.TimeToLine > 0 ? speedOver(miles, car.TimeToLine) : 0;
    return speed > least ? speed : 0;
}

double speedOf(const TCompetitorInfo &car, int section)
{
    const double caution = CautionSpeed * MetresPerMile / 3600000;
    const bool isGreen = runsUnderGreen(car);
    const double own = isGreen ? speedIn(car.GreenReferenceLap, section) : 0;
    const double usual =
        speedIn(DefaultLap, section); // that of the safety car until it is measured
    // Few have been measured on the way out of the pits, where they soon run like in any lap; a
    // feed may describe no more than the whole lap.
    const bool isMeasured = section >= 0 && CountsInLap(section);
    const double best[] = {own > 0 ? std::max(own, caution) : 0,
                           isMeasured ? 0 : usualSpeed(car, isGreen),
                           isGreen ? std::max(usual, speedInThisLap(car, caution)) : 0,
                           speedIn(CautionLap, section), caution};
    const double *speed = std::ranges::find_if(best, [](double each) { return each > 0; });
    const double most = isActive(car) ? TopSpeed : std::min(TopSpeed, caution);
    return speed == std::end(best) ? 0 : std::min(*speed, most);
}

/// The part of the lap in which a car must be. One that leads over the control line ends at more
/// than a lap.
struct Stretch
{
    double start, end;

    /// A distance on the scale of this stretch.
    double counted(double distance) const
    {
        const bool isBeyondLine = end > lapMetres() + SamePlace && distance < start - SamePlace;
        return isBeyondLine ? distance + lapMetres() : distance;
    }
};

Stretch stretchOf(int section)
{
    const double lap = lapMetres();
    if (!TrackRecord.Sections.has(section))
        return {0, lap};
    const TSectionData &data = TrackRecord.Sections[section];
    const double start = data.StartDistance < lap ? std::max(0.0, data.StartDistance) : 0;
    const double end = data.EndDistance > 0 ? data.EndDistance : lap;
    return {start, end > start ? end : end + lap};
}

/// On the track nothing but the next line ends it, which may not be that of the section.
Stretch stretchOf(const TCompetitorInfo &car, int section)
{
    const int line = car.Location.LastTimeLineIndex;
    const double start =
        TrackRecord.TimeLines.has(line) ? TrackRecord.TimeLines[line].Distance : -1;
    return isInPits(car) || start < 0 ? stretchOf(section) : Stretch{start, start + lapMetres()};
}

/// Some car has crossed it lately, and at most one has come by unseen since. On its first lap a car
/// may come to one that nobody has crossed yet. Nobody waits at a line that has failed, or that the
/// feed doesn't tell.
bool isWorking(int line, const TCompetitorInfo &car)
{
    const qint64 crossed = TrackRecord.TimeLines[line].LastCrossingElapsed;
    const int missed = passedLines.has(line) ? passedLines[line].missed : 0;
    if (missed > MostMissed
        && elapsedNow(ShownSession()) > crossed) // it may have worked in the past
        return false;
    return crossed > 0 ? car.Location.LastCrossingTime - crossed < timeUnits(300'000)
                       : car.CurrentLap < 2;
}

/// A section may hold further lines: those of speed traps, the control line in the pit lane, all
/// that the out-lap leads over. A car that ran past one would be set back by its crossing.
void endAtNextLine(Stretch &stretch, const TCompetitorInfo &car, int last)
{
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    if (!lines.has(last))
        return;
    const double crossed = stretch.counted(lines[last].Distance);
    const bool isInPit = isInPits(car);
    for (int index = 0; index < lines.size(); ++index) {
        const TTimeLine &line = lines[index];
        const double distance = stretch.counted(line.Distance);
        if (line.IsPitLine == isInPit && line.Distance >= 0 && distance > crossed + SamePlace
            && isWorking(index, car))
            stretch.end = std::min(stretch.end, distance);
    }
}

/// The section that bounds the car, -1 = the whole lap.
int sectionOf(const TCompetitorInfo &car)
{
    const int section = car.Location.CurrentSectionIndex;
    if (isInPits(car))
        return PitCarsQueue && PitSectionIndex >= 0 ? PitSectionIndex : section;
    // A feed that tells only laps leaves a car in the section in which it was entered.
    const bool hasLeftPit = section == PitSectionIndex && !wasSeenInPitLane(car)
        && TrackRecord.TimeLines.has(car.Location.LastTimeLineIndex);
    return hasLeftPit ? -1 : section;
}

/// The one of the lap that begins at the line, -1 = none.
int sectionBehind(int line)
{
    const PooledText name(TrackRecord.TimeLines[line].Name);
    const std::vector<int> &behind = SectionsAtLine(name).starts;
    const auto section = std::ranges::find_if(behind, CountsInLap);
    return section == behind.end() ? -1 : *section;
}

/// The section that follows for a car that nobody sees at the end of this one, -1 = it is seen
/// there.
int nextUnseen(const TCompetitorInfo &car, int section)
{
    const int end = FindOrAddTimeLine(TrackRecord.Sections[section].EndLine, false);
    if (end < 0 || isWorking(end, car))
        return -1;
    const int next = sectionBehind(end);
    return next <= section ? -1 : next;
}

/// From the beginning of the section to the next line where the car is seen, 0 = not known.
qint64 timeToNextLine(const TLapTimes &lap, const TCompetitorInfo &car, int section)
{
    qint64 time = 0;
    for (; TrackRecord.Sections.has(section); section = nextUnseen(car, section)) {
        const qint32 part = sectionTime(lap, section);
        if (part == 0)
            return 0;
        time += part;
    }
    return time;
}

/// The one through which the car drives now, when nobody has seen it leave the last.
int sectionThere(const TCompetitorInfo &car, int section)
{
    if (isInPits(car) || !TrackRecord.Sections.has(section))
        return section;
    while (car.Location.LineDistance >= stretchOf(section).end) {
        const int next = nextUnseen(car, section);
        if (next < 0)
            break;
        section = next;
    }
    return section;
}

double onLap(double distance)
{
    return distance > lapMetres() + SamePlace ? distance - lapMetres() : distance;
}

/// In the past of the session it is known where the car was seen next. Until then it drives there
/// in proportion to the time; whoever wasn't stands.
void interpolate(TCompetitorInfo &car)
{
    TTelemetryData &location = car.Location;
    const double moment = ShownSession().ElapsedSeconds * unitsPerSecond();
    qint64 next = 0;
    double distance = 0;
    const auto take = [&](qint64 time, double at) {
        if (double(time) > moment && at >= 0 && (next == 0 || time < next)) {
            next = time;
            distance = at;
        }
    };
    for (int lap = car.CurrentLap; lap <= car.CurrentLap + 1 && car.LapList.has(lap); ++lap) {
        take(car.LapList[lap].ElapsedTime, 0);
        for (int line = 0; line < TrackRecord.TimeLines.size(); ++line)
            if (const TCrossingInfo *crossing = crossingOfLap(car, lap, line))
                take(crossing->ElapsedTime, TrackRecord.TimeLines[line].Distance);
    }
    const double start = std::max(0.0, location.LastLineDistance);
    const double way = distance > start ? distance - start : distance - start + lapMetres();
    const qint64 last = location.LastCrossingTime;
    const double share =
        next > last ? std::max(0.0, moment - double(last)) / double(next - last) : 0;
    location.LineDistance = onLap(start + way * share);
    location.LastMovedDateTime = now();
}

/// Where nobody saw it pass, a car is where its pace has brought it since.
void estimateFrom(const UnseenPassage &passage, TCompetitorInfo &car)
{
    const double start = std::max(0.0, double(TrackRecord.TimeLines[passage.line].Distance));
    const double speed = speedOf(car, sectionBehind(passage.line));
    const double metres = speed * double(passage.ago) / double(timeUnits(1));
    Stretch stretch{start, start + lapMetres()};
    endAtNextLine(stretch, car, passage.line);
    car.Location.LineDistance = onLap(std::min(start + metres, stretch.end));
    car.Location.LastMovedDateTime = now();
}

/// `fromLine` is for a car that has driven on for longer than since it was moved.
void estimate(TCompetitorInfo &car, double playbackSpeed, bool fromLine)
{
    TTelemetryData &location = car.Location;
    const int section = sectionOf(car);
    const DateTime moment = now();
    const DateTime moved = std::exchange(location.LastMovedDateTime, moment);
    double milliseconds = std::max(0.0, moment - moved) * MillisecondsPerDay * playbackSpeed;
    const qint64 crossed = location.LastCrossingTime;
    const qint64 seen = crossed > 0 ? crossed : lastSeen(car).time;
    if (moved <= 0 || (fromLine && seen > 0)) {
        location.LineDistance = location.LastLineDistance;
        const qint64 ago = seen > 0 ? elapsedNow() - seen : 0;
        milliseconds = std::max(0.0, double(ago) / double(timeUnits(1)));
    }

    Stretch stretch = stretchOf(car, section);
    double distance = stretch.counted(location.LineDistance)
        + speedOf(car, sectionThere(car, section)) * milliseconds;
    if (isInPits(car) && distance < stretch.start - SamePlace)
        distance = stretch.end; // not seen coming in: it waits at the exit
    endAtNextLine(stretch, car, location.LastTimeLineIndex);
    location.LineDistance = onLap(std::min(std::max(distance, stretch.start), stretch.end));
}

void advance(TCompetitorInfo &car, double playbackSpeed, bool fromLine)
{
    if (ReplayState.Active)
        interpolate(car);
    else if (const auto passage = passedUnseen(car))
        estimateFrom(*passage, car);
    else
        estimate(car, playbackSpeed, fromLine);
}

} // namespace

void AdvanceCars(double playbackSpeed)
{
    if (lapMetres() <= 0)
        return;
    const bool fromLine = hasCaughtUp();
    for (TCompetitorInfo &car : ChangeableCompetitors())
        if (isActive(car) || hasComeIn(car))
            guarded("EstimateCarPosition", [&] { advance(car, playbackSpeed, fromLine); });
}

void UnstickCars()
{
    for (PassedLine &line : passedLines)
        line.missed = MostMissed + 1;
}

bool isSlowInSection(const TCompetitorInfo &car, double threshold)
{
    const TSessionInfo &session = ShownSession();
    const TTelemetryData &location = car.Location;
    if (!isActive(car) || session.StartTimeOfDay <= 0 || location.LastCrossingTime <= 0
        || isFlag(session.TrackStatus, u"CRU"))
        return false;
    const auto second = unitsPerSecond();
    const qint64 now = elapsedNow(session);
    // Behind the safety car all were slow, and under red they stood.
    const qint64 since = std::max<qint64>(location.LastCrossingTime, endOfLastPeriod(u"RY", now));
    const auto unseen = passedUnseen(car);
    const double spent = double(unseen ? std::min(unseen->ago, now - since) : now - since);
    const int section = unseen ? sectionBehind(unseen->line) : location.CurrentSectionIndex;
    const auto exceeds = [&](const TLapTimes &lap, double factor) {
        const qint64 usual = timeToNextLine(lap, car, section);
        return usual > 0 && spent - double(usual) * factor > second;
    };
    return exceeds(DefaultLap, isFlag(session.TrackStatus, u"G") ? threshold : 2 * threshold)
        || exceeds(CautionLap, threshold);
}
