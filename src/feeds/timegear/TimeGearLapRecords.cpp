#include "Derived.h"
#include "DisplayView.h"
#include "FeedNews.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "LapResults.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitStops.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "SectionBests.h"
#include "SectionReferences.h"
#include "SessionFlags.h"
#include "StalledCars.h"
#include "StruckLaps.h"
#include "TextLiterals.h"
#include "TimeGearLap.h"
#include "Vocabulary.h"

#include <numeric>

namespace {

/// What was booked on the first lap before the car came to the line belongs to lap 0. The record
/// may come when the car has completed sections of its first lap.
void moveFirstLap(TLapTimesArray &laps, const TimeGearLap &told)
{
    if (laps.size() < 2)
        return;
    TLapTimes &first = laps[1];
    const auto isBefore = [&told](const TSectionTimes &section) {
        return !told.hasStarted()
            || (HasTime(section.SectionTime) && section.ElapsedTime <= told.elapsed);
    };
    if (std::none_of(first.SectionTimes.begin(), first.SectionTimes.end(), isBefore))
        return;
    laps[0] = first;
    laps[0].Crossings = first.Crossings.clone(); // the crossing that begins the lap stays in it
    laps[0].SectionTimes = first.SectionTimes.clone();
    for (int index = 0; index < first.SectionTimes.size(); ++index) {
        TLapTimes &other = isBefore(first.SectionTimes[index]) ? first : laps[0];
        other.SectionTimes[index] = {};
    }
    first.LapTime = 0;
    LapChanged(1);
}

/// The flag that the crossing of the line has told; the record's where there was none.
void takeFlag(TCompetitorInfo &car, TLapTimes &lap, QStringView flag)
{
    if (!lap.TrackStatus.isEmpty() && !isFlag(lap.TrackStatus, u"U")) {
        car.TrackStatus = lap.TrackStatus; // a restored one has that of the lap before
        return;
    }
    if (car.TrackStatus.isEmpty() || !(flag.isEmpty() || isCold(flag)))
        car.TrackStatus = flag.toString();
    lap.TrackStatus = car.TrackStatus;
}

void writeLap(TCompetitorInfo &car, TLapTimes &lap, const TimeGearLap &told)
{
    lap.SectionTimes.growTo(TrackRecord.Sections.size());
    lap.Crossings.growTo(TrackRecord.TimeLines.size());
    lap.LapNumber = car.Laps;
    lap.LapTime = told.time;
    lap.ElapsedTime = std::max(0, told.elapsed);
    lap.TOD = ifStartKnown(timeOfDayNow(lap.ElapsedTime));
    lap.LapStatus = isStopDeleted(car, car.Laps) ? u"T"_qs : told.lapStatus.toString();
    lap.Struck = 0;
    takeFlag(car, lap, told.flag);
}

/// What the feed has told of the car and the others, and a few minutes ago of the weather.
void takeCircumstances(TLapTimes &lap, const TCompetitorInfo &car)
{
    const TSessionInfo &session = SessionRecord;
    lap.Position = car.Position;
    if (!isRace()) { // there the lap chart tells it
        Ensure(Derived::ClassPositions);
        lap.ClassPosition = car.ClassPosition;
    }
    lap.LeaderLap = std::max(car.Laps, session.LeaderLaps - 1);
    lap.GapToLeader = car.GapToLeader;
    lap.GapToAhead = car.GapToAhead;
    takeCarValues(lap, car);
    lap.TrackTemp = session.TrackTemp;
    lap.AmbTemp = session.AmbientTemp;
    lap.Humidity = session.Humidity;
    lap.Pressure = session.Pressure;
    lap.WindSpeed = session.WindSpeed;
    lap.WindDirection = session.WindDirection;
}

/// The section of the whole lap.
void writeLapSection(TCompetitorInfo &car, TLapTimes &lap)
{
    const int index = GetSectionIndex(u"LAP"_qs);
    if (index < 0)
        return;
    const qint64 start = lap.ElapsedTime - lap.LapTime;
    TrackRecord.Sections[index].FromFeed = true;
    TSectionTimes &section = lap.SectionTimes[index];
    section.Lap = lap.LapNumber;
    section.Section = u"LAP"_qs;
    section.SectionTime = qint32(lap.LapTime);
    section.ElapsedTime = section.EndTOD = qint32(lap.ElapsedTime);
    section.TOD = lap.TOD;
    section.StartTOD = qint32(start);
    section.StartDateTime = MomentOf(start);
    section.EndDateTime = dateTimeAt(timeOfDayNow(lap.ElapsedTime));
    section.Status = lap.LapStatus;
    section.TrackStatus = lap.TrackStatus;
    section.TrackPosition = lap.Position;
    FindLastLapWithSection(car, index);
}

void leadLap(const TCompetitorInfo &car, const TLapTimes &lap)
{
    SessionRecord.LeaderNumber = car.Number;
    LeaderLapList.growTo(car.Laps + 1);
    LeaderLapList[car.Laps] = lap;
}

/// Until sections give averages, the first green lap is the car's reference, and the leader's one
/// that of the session.
void takeReferences(TCompetitorInfo &car, const TLapTimes &lap)
{
    const bool isGreen = isFlag(lap.TrackStatus, u"G") || isOvalQualifying();
    if (car.GreenReferenceLap.LapNumber < 1 && car.Laps > 1 && isGreen
        && lap.SectionTimes.size() > 2 && HasTime(lap.SectionTimes[1].SectionTime))
        car.GreenReferenceLap = lap;

    const DynArray<TSectionTimes> &green = car.GreenReferenceLap.SectionTimes;
    if (green.isEmpty() || (car.Position != 1 && DefaultLap.LapNumber != 0))
        return;
    DefaultLap.SectionTimes.growTo(green.size());
    for (int section = 0; section < green.size(); ++section)
        if (HasTime(green[section].SectionTime))
            ownSection(DefaultLap, section) = green[section];
    DefaultLap.LapNumber = car.Laps;
    DefaultLap.LapTime = lap.LapTime;
}

void takeLocation(TCompetitorInfo &car)
{
    if (isFollowedRoundLap(car))
        return;
    if (TrackRecord.TimeLines.size() < 3)
        car.Status = CarStatus::Active;
    car.LastLineTime = car.ElapsedTime;
    car.Location.LastLineDistance = car.Location.LineDistance = 0;
}

void countAllLaps()
{
    const ArrayOfCompetitors &cars = CompetitorList;
    SessionRecord.RaceLaps =
        std::accumulate(cars.begin(), cars.end(), 0,
                        [](qint32 laps, const TCompetitorInfo &car) { return laps + car.Laps; });
}

} // namespace

void takeBestLap(TCompetitorInfo &car)
{
    if (const int known = FindBestLap(car)) {
        car.BestLap = car.LapList[known];
    } else { // driven before the feed was there
        car.BestLap = {};
        car.BestLap.LapNumber = car.BestLapNumber;
        car.BestLap.LapTime = car.BestLapTime;
    }
    News.positions |= car.BestLapNumber == car.Laps || car.BestValidLapNumber == car.Laps;
}

qint32 startOfLastLap(const TCompetitorInfo &car)
{
    const qint64 elapsed = car.LastLapTime > 0 ? car.ElapsedTime - car.LastLapTime : 0;
    return qint32(timeOfDayAt(elapsed));
}

void completeLap(TCompetitorInfo &car, const TimeGearLap &told)
{
    if (isRace() && car.Position > 0)
        NotePosition(car, car.Position);
    if (car.Laps == 0)
        moveFirstLap(car.LapList, told);
    car.LapList.growTo(car.Laps + 1);
    TLapTimes &lap = car.LapList[car.Laps];
    writeLap(car, lap, told);
    if (told.wasSeen)
        takeCircumstances(lap, car);
    writeLapSection(car, lap);
    TakeCompletedLap(car, car.Laps);
    car.LapMinimumGap = lap.MinimumGap;
    car.LapMinGapOnStraights = lap.MinGapOnStraights;
    car.LapMinimumGapCar = lap.MinimumGapCar;
    BookFuelFrom(car, car.Laps);
    UpdateDisplaySnapshot(car);
    if (isRace() && told.wasSeen)
        putIntoLapChart(car, car.Laps);
    if (isRace() && car.Position == 1)
        leadLap(car, lap);
    if (car.Laps > 0)
        takeBestLap(car);
    takeReferences(car, lap);
    takeLocation(car);
    if (!isRace() && SessionRecord.RunType != u"U")
        countAllLaps();
    News.laps = true;
    LapChanged(car.Laps);
    MarkLapCompleted();
}

void updateSecondBest(TCompetitorInfo &car, int formerBest)
{
    const TLapTimesArray &laps = car.LapList;
    const auto counts = [&](int lap) {
        return lap > 0 && lap != car.BestLapNumber && laps.has(lap) && mayBeBest(laps[lap], car);
    };
    int best = car.SecondBestLapNumber;
    const bool stands = counts(best) && laps[best].LapTime == car.SecondBestLapTime;
    if (best != 0 && !stands) // it has become the best one, or was corrected
        return findSecondBestLap(car);
    for (const int lap : {formerBest, car.Laps})
        if (counts(lap) && (!counts(best) || laps[lap].LapTime < laps[best].LapTime))
            best = lap;
    car.SecondBestLapNumber = counts(best) ? best : 0;
    car.SecondBestLapTime = counts(best) ? laps[best].LapTime : 0;
}
