#include "FeedNews.h"
#include "Fuel.h"
#include "Laps.h"
#include "LineCrossing.h"
#include "Model.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "PitStops.h"
#include "SessionFlags.h"
#include "Silence.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

/// The last crossing on the track ("T") or in the pit lane ("P") in a lap, null when there is none.
const TCrossingInfo *lastCrossing(const TCompetitorInfo &car, int lap, QStringView status)
{
    if (!car.LapList.has(lap))
        return nullptr;
    const DynArray<TCrossingInfo> &crossings = car.LapList[lap].Crossings;
    for (int line = crossings.size() - 1; line >= 0; --line)
        if (crossings[line].CrossingStatus == status)
            return &crossings[line];
    return nullptr;
}

/// Whether its stint runs already. Records of the car's state may come late.
bool hasLeftPits(const TCompetitorInfo &car, const TCrossingInfo *lastInPits)
{
    return hasRunningStint(car)
        && (!lastInPits || lastInPits->ElapsedTime <= car.StintList.last().StartTime);
}

/// Nobody has seen the car leave the pit lane.
void beginStintOnTrack(TCompetitorInfo &car, int lap)
{
    const TCrossingInfo *last = lastCrossing(car, lap, u"P");
    if (!last && car.StintList.isEmpty()) // nor come in: it was there when the program joined
        StartDriverStint(car);
    else if (!hasLeftPits(car, last))
        UpdateStintRow(car, droveOffAt(car, last ? last->ElapsedTime : car.ElapsedTime, lap), lap);
    if (!car.PitStopList.isEmpty())
        car.LastPitLap = std::max<qint64>(car.LastPitLap, car.PitStopList.last().Lap);
}

void passTrackLine(const LineCrossing &crossing)
{
    static constexpr QStringView besidePits[] = {u"POP", u"POT", u"SFT", u"SFP", u"PIT"};
    TCompetitorInfo &car = crossing.car;
    const bool isBesidePits = std::find(std::begin(besidePits), std::end(besidePits), crossing.role)
        != std::end(besidePits);
    const bool wasInPits = hasComeIn(car);
    // Where no line tells of the pit lane, it may have been there.
    if (car.Status == CarStatus::Stalled && PitInLineIndex >= 0
        && !isPitLine(car.Location.LastTimeLine))
        ResumeStint(car);
    car.Status = CarStatus::Active;
    if (wasInPits && !isBesidePits && !isFlag(crossing.record.TrackStatus, u"U")
        && !hasFinished(car))
        beginStintOnTrack(car, crossing.record.Lap);
    // The standings may have told the status of the lap before.
    if (TrackRecord.ControlLine != TrackRecord.PitControlLine)
        car.LapStatus = u"T"_qs;
}

void passControlLine(const LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const TTrackData &track = TrackRecord;
    car.Status = CarStatus::Active;
    const bool wasInPits =
        track.ControlLine == track.PitControlLine && car.LastPitLap == car.CurrentLap;
    car.LapStatus = wasInPits ? u"P"_qs : u"T"_qs;
    if (car.Laps == 0 && isFlag(crossing.record.TrackStatus, u"GY"))
        UpdateStintRow(car, 0, 0);
}

/// A stop of which only the end of its lap or the way out was seen.
TSectionTimes &addStop(const LineCrossing &crossing, int lap)
{
    TCompetitorInfo &car = crossing.car;
    TSectionTimes &stop = car.PitStopList.append();
    countKnownStops(car);
    stop.Status = u"P"_qs;
    stop.Lap = lap;
    stop.Section = PitSectionName;
    stop.TrackStatus = crossing.record.TrackStatus;
    car.LastPitLap = lap;
    return stop;
}

/// The stop of a car whose way into the pit lane was not seen. It belongs to the lap that ends
/// here.
void bookStop(const LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    const int lap = record.Lap - 1;
    const TCrossingInfo *last = lastCrossing(car, lap, u"T");
    const bool leftTrackThere =
        last && last->TimeLine == TrackRecord.TimeLines[PitInLineIndex].TrackLine;
    CloseStint(car, qint32(leftTrackThere ? last->ElapsedTime : record.ElapsedTime), lap);

    // Cars also begin their run in the pit lane.
    const bool isNew = car.PitStopList.isEmpty() ? lap > 0 : car.PitStopList.last().Lap < lap;
    if (!isNew || hasFinished(car) || !isFlag(record.TrackStatus, u"GKWY"))
        return;
    TSectionTimes &stop = addStop(crossing, lap);
    stop.StartTOD = qint32(record.TOD);
    stop.StartDateTime = record.DateTime;
    stop.TrackPosition = car.Position;
    BookFuelFrom(car, lap); // the lap may have been told before
}

void passPitControlLine(const LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const int lap = car.CurrentLap;
    const bool passedPitIn = !car.LapList.has(lap - 1)
        || !car.LapList[lap - 1].Crossings.has(PitInLineIndex)
        || car.LapList[lap - 1].Crossings[PitInLineIndex].ElapsedTime != 0;
    if (isActive(car) && PitOutLineIndex <= PitInLineIndex && !passedPitIn)
        bookStop(crossing);
    car.LapStatus = u"P"_qs;
    if (lap < 1 || hasFinished(car))
        return;
    car.LapList[lap].LapStatus = u"P"_qs;
}

/// The feed was silent when the car came in: the exit is the first line that has seen it since. The
/// lap that ended in this stop, 0 = it made none.
int lapOfStopInSilence(const LineCrossing &crossing)
{
    const TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    const qint64 seen = record.ElapsedTime - crossing.sinceLastLine;
    const bool wasOnTrack =
        isActive(car) && !car.Location.LastTimeLine.isEmpty() && !wasSeenInPitLane(car);
    if (!wasOnTrack || LatestSilence.start <= 0 || seen >= LatestSilence.end
        || PitOutLineIndex > PitInLineIndex || car.Laps < 1 || hasFinished(car)
        || !isRunOn(record.TrackStatus) || tellsTotals()) // else the feed counts the stop
        return 0;
    int lap = car.Laps;
    qint64 end = endOfLatestLap(car);
    if (end <= seen) { // nobody has told of the next one yet
        ++lap;
        end += HasTime(car.BestLapTime) ? car.BestLapTime : car.LastLapTime;
    }
    // The loop at the exit may also see cars on the track, soon after the control line.
    const bool hasStopped = record.ElapsedTime - end >= timeUnits(ShortestStop);
    return hasStopped && lap > car.LastPitLap ? lap : 0;
}

void bookStopInSilence(const LineCrossing &crossing, int lap)
{
    TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    if (hasRunningStint(car) && car.StintList.last().StartLap <= lap) // else the next driver's
        CloseStint(car, lap == car.Laps ? qint32(endOfLatestLap(car)) : -1, lap);
    TSectionTimes &stop = addStop(crossing, lap);
    stop.ElapsedTime = qint32(record.ElapsedTime);
    stop.TOD = record.TOD;
    stop.EndTOD = qint32(record.TOD);
    stop.EndDateTime = record.DateTime;
    BookFuelFrom(car, lap);
}

void leavePitLane(const LineCrossing &crossing)
{
    if (const int lap = lapOfStopInSilence(crossing); lap > 0)
        bookStopInSilence(crossing, lap);
    TCompetitorInfo &car = crossing.car;
    TLapTimes &lap = car.LapList[crossing.record.Lap];
    car.Status = CarStatus::Active;
    car.LapStatus = u"T"_qs;
    if (TrackRecord.ControlLine == TrackRecord.PitControlLine) {
        car.LapStatus = u"P"_qs;
        lap.LapStatus = u"P"_qs;
    }
}

void passPitLaneLine(const LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const PooledText line = crossing.record.TimeLine;
    if (line == PitOutLine) {
        leavePitLane(crossing);
    } else if (crossing.isInPitLane) {
        car.Status = CarStatus::InPits;
        car.LappedAtCaution = 0;
    } else {
        car.Status = CarStatus::Active;
    }

    if (line != PitInCommitLine)
        return;
    const QString &flag = crossing.record.TrackStatus;
    car.PitEntryTime = car.Location.LastCrossingTime;
    car.PitEntryStatus = flag;
    if (SessionRecord.PitLaneStatus != 0)
        car.PitEntryStatus += QChar(SessionRecord.PitLaneStatus);
    if (isFlag(flag, u"Y"))
        News.status = u"Car %1 Crossed PIC under Caution."_qs.arg(car.Number);
}

} // namespace

void applyPitLaneRules(const LineCrossing &crossing)
{
    const QString &line = crossing.record.TimeLine;
    const PooledText status = crossing.record.CrossingStatus;
    // One line may lie across the track and the pit lane.
    const bool isForBoth = line == TrackRecord.ControlLine && line == TrackRecord.PitControlLine;
    if (isForBoth && hasComeIn(crossing.car) && wasSeenInPitLane(crossing.car))
        return passPitControlLine(crossing);
    if (status == u"T")
        passTrackLine(crossing);
    if (line == TrackRecord.ControlLine)
        passControlLine(crossing);
    else if (line == TrackRecord.PitControlLine)
        passPitControlLine(crossing);
    // The first way out of a practice belongs to lap 0.
    const bool goesOut = line == PitOutLine && isFlag(crossing.record.TrackStatus, u"GY");
    if (status == u"P" && (crossing.record.Lap > 0 || goesOut))
        passPitLaneLine(crossing);
}
