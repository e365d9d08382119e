#include "Crossings.h"
#include "DateTimes.h"
#include "LapLog.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitStops.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "StruckLaps.h"
#include "ToldValues.h"
#include "Track.h"

#include <cmath>

struct LapRestore::Place
{
    TCompetitorInfo *car = nullptr; ///< null when the row has no place
    int lap = 0;
    // of a section or a time line
    PooledText name;
    int index = -1;

    /// The section or the crossing, in a lap that has room for all of the track's.
    template <class Part>
    Part &part(DynArray<Part> TLapTimes::*list, int count) const
    {
        DynArray<Part> &parts = car->LapList[lap].*list;
        parts.growTo(count);
        parts[index].Lap = lap;
        return parts[index];
    }
};

namespace {

void readWeather(const StoredRow &row, TLapTimes &lap)
{
    row.read("TrackTemp", lap.TrackTemp);
    row.read("AmbTemp", lap.AmbTemp);
    row.read("Humidity", lap.Humidity);
    row.read("Pressure", lap.Pressure);
    row.read("WindSpeed", lap.WindSpeed);
    row.read("WindDirection", lap.WindDirection);
    row.read("WindChill", lap.WindChill);
    row.read("RainToday", lap.RainToday);
    row.read("RainYesterday", lap.RainYesterday);
}

/// A time of 0 is none.
void readTime(const StoredRow &row, const char *column, qint32 &field)
{
    if (qint32 time = 0; row.read(column, time) && time > 0)
        field = time;
}

/// What sections and crossings have in common, once their elapsed time is known.
template <class Passage>
void readPassage(const StoredRow &row, Passage &passage)
{
    row.read("TrackStatus", passage.TrackStatus);
    row.read("GapOnTrack", passage.GapOnTrack);
    row.read("PriorCar", passage.PriorCar);
    // Before the start is known, some feeds have no other time of day than the race clock.
    if (row.read("TOD", passage.TOD) && passage.TOD > 0 && passage.TOD == passage.ElapsedTime)
        passage.TOD += SessionRecord.StartTimeOfDay;
}

/// The row was written when the car left the section.
void takeTimesOfDay(TSectionTimes &section)
{
    if (section.TOD <= 0)
        return;
    section.EndTOD = qint32(section.TOD);
    section.StartTOD = section.EndTOD - section.SectionTime;
    if (section.StartTOD < 0) // it was entered before midnight
        section.StartTOD += qint32(timeUnits(MillisecondsPerDay));
}

void takeMoments(TSectionTimes &section)
{
    if (SessionRecord.StartDateTime <= 0)
        return;
    const double day = double(timeUnits(MillisecondsPerDay));
    section.EndDateTime = MomentOf(section.ElapsedTime);
    if (section.TOD > 0) // which tells no day, but knows how long the clock had stood
        section.EndDateTime += std::remainder(double(section.TOD) / day - section.EndDateTime, 1);
    section.StartDateTime = section.EndDateTime - section.SectionTime / day;
}

void addPitStop(TCompetitorInfo &car, const TSectionTimes &section)
{
    car.PitStopList.append(section);
    countKnownStops(car);
    car.LastPitLap = std::max<qint64>(car.LastPitLap, section.Lap);
}

DateTime dateTimeOf(const TCrossingInfo &crossing)
{
    const qint64 day = timeUnits(MillisecondsPerDay);
    return SessionRecord.StartDate > 0
        ? double(SessionRecord.StartDate + crossing.TOD / day) + double(crossing.TOD % day) / day
        : 0;
}

void takeCrossing(TTimeLine &line, const TCrossingInfo &crossing)
{
    if (crossing.TOD < line.LastCrossingTOD) // before the start many have the same
        return;
    line.LastCrossingTOD = crossing.TOD;
    line.LastCrossingElapsed = qint32(crossing.ElapsedTime);
    line.LastCrossingNumber = crossing.Number;
    line.LastCrossingDateTime = crossing.DateTime;
    line.Enabled = true;
}

int findTimeLine(const QString &name)
{
    return FindOrAddTimeLine(name, false);
}

} // namespace

LapRestore::LapRestore() : m_sections{"Section", GetSectionIndex}, m_lines{"TimeLine", findTimeLine}
{
}

LapRestore::Place LapRestore::placeOf(const StoredRow &row, const char *lapColumn) const
{
    Place place;
    const auto found = m_cars.constFind(storedCar(row));
    if (found == m_cars.cend() || !row.readIndex(lapColumn, place.lap, Limits::Laps))
        return {};
    place.car = &CompetitorList[*found];
    place.car->LapList.growTo(place.lap + 1);
    return place;
}

/// A section or a time line that the track does not have is no place.
LapRestore::Place LapRestore::placeAmong(Parts &parts, const StoredRow &row) const
{
    PooledText name;
    row.read(parts.column, name);
    auto index = parts.indexes.constFind(name);
    if (index == parts.indexes.cend())
        index = parts.indexes.insert(name, parts.find(name));
    if (*index < 0)
        return {};
    Place place = placeOf(row, "Lap");
    place.name = name;
    place.index = *index;
    return place;
}

void LapRestore::restoreLap(const StoredRow &row)
{
    const Place place = placeOf(row, "Laps");
    if (!place.car)
        return;
    TLapTimes &lap = place.car->LapList[place.lap];
    lap.LapNumber = place.lap;
    row.read("Driver", lap.Driver);
    if (row.readIndex("Rank", lap.Position, Limits::Positions) && lap.Position > 0)
        NotePosition(*place.car, lap.Position);
    row.read("LapTime", lap.LapTime);
    row.read("ElapsedTime", lap.ElapsedTime);
    row.read("TOD", lap.TOD);
    if (lap.TOD == 0 || lap.TOD == lap.ElapsedTime) // the start was not known yet
        lap.TOD = ifStartKnown(lap.ElapsedTime + SessionRecord.StartTimeOfDay);
    row.read("LapStatus", lap.LapStatus);
    if (QString status; row.read("Status", status))
        lap.Struck = quint8(strikeOfRow(status));
    row.read("TrackStatus", lap.TrackStatus);
    row.read("GapOnTrack", lap.GapOnTrack);
    row.read("PriorCar", lap.PriorCar);
    row.read("LeaderLap", lap.LeaderLap);
    row.read("ClassLeaderLap", lap.ClassLeaderLap);
    row.read("ClassRank", lap.ClassPosition);
    const bool isRMon = isRMonitor(SessionRecord.SessionCode);
    const QString unit = isRMon ? u"L"_qs : u" L"_qs;
    lap.GapToLeader = storedGap(row, "LapsBLeader", "TimeBLeader", unit, lap.GapToLeader);
    lap.GapToAhead = isRMon && isRace() && lap.Position == 1
        ? u"---"_qs
        : storedGap(row, "LapsBPrec", "TimeBPrec", unit, lap.GapToAhead);
    row.read("MinimumGap", lap.MinimumGap);
    row.read("MinGapOnStraights", lap.MinGapOnStraights);
    if (row.read("CarValues", lap.CarValues))
        lap.TireType = toldValue(lap.CarValues, u"TireType");
    readWeather(row, lap);
}

/// Also where the track has no pit lane that would hold the section.
void LapRestore::restoreDeletedStop(const StoredRow &row) const
{
    QString status;
    if (!row.read("Status", status) || status != DeletedStop)
        return;
    if (const Place place = placeOf(row, "Lap"); place.car)
        place.car->LapList[place.lap].IsStopDeleted = quint8(StopDeletion::Whole);
}

void LapRestore::restoreSection(const StoredRow &row)
{
    const Place place = placeAmong(m_sections, row);
    if (!place.car || place.name == PitSectionName)
        restoreDeletedStop(row);
    if (!place.car)
        return;
    TSectionTimes &section = place.part(&TLapTimes::SectionTimes, TrackRecord.Sections.size());
    section.Section = place.name;
    readTime(row, "SectionTime", section.SectionTime);
    readTime(row, "ElapsedTime", section.ElapsedTime);
    row.read("Status", section.Status);
    readPassage(row, section);
    takeTimesOfDay(section);
    takeMoments(section);
    if (row.read("OT_Status", section.OTActive))
        place.car->PushToPassActive = section.OTActive;
    const TLapTimes &lap = place.car->LapList[place.lap];
    // The first way out of the pits is no stop.
    if (place.name == PitSectionName && !isFlag(lap.TrackStatus, u"K") && place.lap > 0
        && !isStopDeleted(*place.car, place.lap))
        addPitStop(*place.car, section);
}

void LapRestore::restoreCrossing(const StoredRow &row)
{
    const Place place = placeAmong(m_lines, row);
    if (!place.car)
        return;
    TCrossingInfo &crossing = place.part(&TLapTimes::Crossings, TrackRecord.TimeLines.size());
    crossing.Number = place.car->Number;
    crossing.TimeLine = place.name;
    row.read("ElapsedTime", crossing.ElapsedTime);
    readPassage(row, crossing);
    row.read("CrossingStatus", crossing.CrossingStatus);
    row.read("Source", crossing.Source);
    row.read("OT_Remain", crossing.OTRemain);
    crossing.DateTime = dateTimeOf(crossing);
    takeCrossing(TrackRecord.TimeLines[place.index], crossing);
}
