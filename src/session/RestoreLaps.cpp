#include "Crossings.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "Track.h"

struct LapRestore::Place
{
    TCompetitorInfo *car = nullptr; ///< null when the row has no place
    int lap = 0;
};

namespace {

/// Where the car was seen last.
void takeLocation(TCompetitorInfo &car, const TCrossingInfo &crossing, int line)
{
    if (crossing.ElapsedTime < car.LastLineTime)
        return;
    car.LastLineTime = crossing.ElapsedTime;
    car.CurrentLap = crossing.Lap;
    car.Location.LastTimeLine = crossing.TimeLine;
    car.Location.LastTimeLineIndex = line;
    car.Location.LastTrackLineIndex =
        FindOrAddTimeLine(TrackRecord.TimeLines[line].TrackLine, false);
    car.Location.LastCrossingTime = qint32(crossing.ElapsedTime);
    car.Location.CrossingTrackStatus = crossing.TrackStatus;
}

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

TSectionTimes &addPitStop(TCompetitorInfo &car, const TSectionTimes &section)
{
    TSectionTimes &stop = car.PitStopList.append(section);
    car.PitStops = car.PitStopList.size();
    return stop;
}

/// The row of the pit section was written when the car left it.
void endPitStop(TCompetitorInfo &car, const TSectionTimes &section)
{
    TSectionTimes &stop = addPitStop(car, section);
    stop.EndTOD = qint32(section.TOD);
    stop.StartTOD = stop.EndTOD - section.SectionTime;
    car.LastPitLap = section.Lap;
}

/// The sections that the car is in. Their end will come from the feed, and that of a pit stop.
void beginSections(TCompetitorInfo &car, int number)
{
    TLapTimes &lap = car.LapList[number];
    lap.SectionTimes.growTo(TrackRecord.Sections.size());
    for (const TCrossingInfo &crossing : std::as_const(lap.Crossings)) {
        for (const int index : SectionsAtLine(crossing.TimeLine).starts) {
            TSectionTimes &section = lap.SectionTimes[index];
            if (section.SectionTime > 0 || TrackRecord.Sections[index].Name == u"LAP")
                continue;
            section.Lap = number;
            section.Section = TrackRecord.Sections[index].Name;
            section.StartTOD = qint32(crossing.TOD % timeUnits(86400000));
            if (section.Section == PitSectionName && isFlag(crossing.TrackStatus, u"GRY"))
                addPitStop(car, section).TrackStatus = crossing.TrackStatus;
        }
    }
}

} // namespace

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

int LapRestore::sectionIndex(PooledText name)
{
    const auto known = m_sections.constFind(name);
    return known != m_sections.cend() ? *known : *m_sections.insert(name, GetSectionIndex(name));
}

int LapRestore::lineIndex(PooledText name)
{
    const auto known = m_lines.constFind(name);
    return known != m_lines.cend() ? *known : *m_lines.insert(name, FindOrAddTimeLine(name, false));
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
    if (!row.read("TOD", lap.TOD))
        lap.TOD = lap.ElapsedTime + SessionRecord.StartTimeOfDay;
    row.read("LapStatus", lap.LapStatus);
    row.read("TrackStatus", lap.TrackStatus);
    row.read("GapOnTrack", lap.GapOnTrack);
    row.read("PriorCar", lap.PriorCar);
    row.read("LeaderLap", lap.LeaderLap);
    row.read("MinimumGap", lap.MinimumGap);
    row.read("MinGapOnStraights", lap.MinGapOnStraights);
    readWeather(row, lap);
}

void LapRestore::restoreSection(const StoredRow &row)
{
    PooledText name;
    row.read("Section", name);
    const int index = sectionIndex(name);
    const Place place = placeOf(row, "Lap");
    if (index < 0 || !place.car)
        return;
    TLapTimes &lap = place.car->LapList[place.lap];
    lap.SectionTimes.growTo(TrackRecord.Sections.size());
    TSectionTimes &section = lap.SectionTimes[index];
    section.Lap = place.lap;
    section.Section = name;
    readTime(row, "SectionTime", section.SectionTime);
    readTime(row, "ElapsedTime", section.ElapsedTime);
    row.read("Status", section.Status);
    row.read("TrackStatus", section.TrackStatus);
    row.read("GapOnTrack", section.GapOnTrack);
    row.read("PriorCar", section.PriorCar);
    row.read("TOD", section.TOD);
    if (name == PitSectionName && lap.TrackStatus != u"K")
        endPitStop(*place.car, section);
}

void LapRestore::restoreCrossing(const StoredRow &row)
{
    PooledText name;
    row.read("TimeLine", name);
    const int line = lineIndex(name);
    const Place place = placeOf(row, "Lap");
    if (line < 0 || !place.car)
        return;
    TLapTimes &lap = place.car->LapList[place.lap];
    lap.Crossings.growTo(TrackRecord.TimeLines.size());
    TCrossingInfo &crossing = lap.Crossings[line];
    crossing.Lap = place.lap;
    crossing.Number = place.car->Number;
    crossing.TimeLine = name;
    row.read("ElapsedTime", crossing.ElapsedTime);
    row.read("TOD", crossing.TOD);
    row.read("TrackStatus", crossing.TrackStatus);
    row.read("CrossingStatus", crossing.CrossingStatus);
    row.read("GapOnTrack", crossing.GapOnTrack);
    row.read("PriorCar", crossing.PriorCar);
    takeLocation(*place.car, crossing, line);
}

void restoreLocation(TCompetitorInfo &car)
{
    if (car.Laps > 0) {
        car.CurrentLap = isFlag(car.TrackStatus, u"KC") ? car.Laps // it has finished
                                                        : std::max(car.CurrentLap, car.Laps + 1);
        car.LapStartTime = std::max(car.LapStartTime, car.ElapsedTime);
    }
    for (const int lap : {car.CurrentLap - 1, car.CurrentLap})
        if (car.LapList.has(lap))
            beginSections(car, lap);
    const std::vector<int> &sections = SectionsAtLine(car.Location.LastTimeLine).starts;
    if (!sections.empty())
        car.Location.CurrentSectionIndex = sections.front();
}

void completeCar(TCompetitorInfo &car)
{
    UpdateOverallBest(car);
    MostLapsLed = std::max(MostLapsLed, qint32(car.LapsLed));
    car.SortedLaps = car.LapList;
    SortLapTimes(car.SortedLaps);
    const TLapTimesArray &sorted = car.SortedLaps;
    const auto best = std::find_if(sorted.begin(), sorted.end(), [&car](const TLapTimes &lap) {
        return lap.LapTime >= car.BestLapTime;
    });
    if (HasTime(car.BestLapTime) && sorted.end() - best > 1 && HasTime(best[1].LapTime)) {
        car.SecondBestLapNumber = best[1].LapNumber;
        car.SecondBestLapTime = best[1].LapTime;
    }

    UpdateLapSectionTimes(car, -1);
    for (int section = 0; section < TrackRecord.Sections.size(); ++section)
        UpdateSectionBest(car, section); // its class may be new
}
