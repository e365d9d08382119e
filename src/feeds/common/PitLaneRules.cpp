#include "FeedNews.h"
#include "Fuel.h"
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
        UpdateStintRow(car, qint32(last ? last->ElapsedTime : car.ElapsedTime), lap);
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

/// The stop of a car whose way into the pit lane was not seen.
void bookStop(const LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    const TCrossingInfo *last = lastCrossing(car, record.Lap - 1, u"T");
    const bool leftTrackThere =
        last && last->TimeLine == TrackRecord.TimeLines[PitInLineIndex].TrackLine;
    CloseStint(car, qint32(leftTrackThere ? last->ElapsedTime : record.ElapsedTime), record.Lap);

    // Cars also begin their run in the pit lane.
    const bool isNew =
        car.PitStopList.isEmpty() ? record.Lap > 1 : car.PitStopList.last().EndTOD > 0;
    if (!isNew || hasFinished(car) || !isFlag(record.TrackStatus, u"GKWY"))
        return;
    TSectionTimes &stop = car.PitStopList.append();
    countKnownStops(car);
    stop.Status = u"P"_qs;
    stop.Lap = record.Lap;
    stop.Section = PitSectionName;
    stop.StartTOD = qint32(record.TOD);
    stop.StartDateTime = record.DateTime;
    stop.TrackStatus = record.TrackStatus;
    stop.TrackPosition = car.Position;
    car.LastPitLap = car.Laps + 1;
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

/// The feed was silent when the car came in. One that counts the stops tells of this one; and the
/// loop at the exit may also see cars on the track.
void bookUnseenStop(const LineCrossing &crossing)
{
    constexpr Milliseconds ShortestStop = 25s;
    TCompetitorInfo &car = crossing.car;
    const TCrossingInfo &record = crossing.record;
    if (crossing.sinceLastLine < timeUnits(ShortestStop) || LatestSilence.start <= 0
        || record.ElapsedTime - crossing.sinceLastLine >= LatestSilence.end)
        return;
    const bool endsLap = PitOutLineIndex <= PitInLineIndex; // the control line lies in the lane
    const int lap = car.CurrentLap - (endsLap ? 1 : 0);
    if (tellsTotals() || !isActive(car) || car.Laps < 1 || lap <= car.LastPitLap || hasFinished(car)
        || car.Location.LastTimeLine.isEmpty() || wasSeenInPitLane(car)
        || !isFlag(record.TrackStatus, u"GRWY"))
        return;
    if (hasRunningStint(car) && car.StintList.last().StartLap <= lap) // else the next driver's
        CloseStint(car, car.LapStartTime > 0 ? qint32(car.LapStartTime) : -1, lap);
    TSectionTimes &stop = car.PitStopList.append();
    countKnownStops(car);
    stop.Status = u"P"_qs;
    stop.Lap = lap;
    stop.Section = PitSectionName;
    stop.ElapsedTime = qint32(record.ElapsedTime);
    stop.TOD = record.TOD;
    stop.EndTOD = qint32(record.TOD);
    stop.EndDateTime = record.DateTime;
    stop.TrackStatus = record.TrackStatus;
    car.LastPitLap = lap;
    BookFuelFrom(car, lap);
}

void leavePitLane(const LineCrossing &crossing)
{
    bookUnseenStop(crossing);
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
