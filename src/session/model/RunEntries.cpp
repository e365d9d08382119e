#include "RunEntries.h"

#include "Flags.h"
#include "Laps.h"
#include "Model.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "ToldValues.h"
#include "Track.h"

namespace {

void copyEntry(const TCompetitorInfo &from, TCompetitorInfo &to)
{
    const auto copy = [&](auto... members) { ((to.*members = from.*members), ...); };
    using Car = TCompetitorInfo;
    copy(&Car::DisplayNumber, &Car::EntryKey, &Car::FirstName, &Car::LastName, &Car::Driver,
         &Car::OverruledDriver, &Car::CompetitorInfoText, &Car::Make, &Car::ClassIndex,
         &Car::ClassName, &Car::TeamName);
    copy(&Car::HomeTown, &Car::Nation, &Car::Sponsor, &Car::Chassis, &Car::Engine, &Car::Tires,
         &Car::Points, &Car::StartPosition, &Car::QualifyingPosition);
    copy(&Car::Selected, &Car::CarColor, &Car::PenColor, &Car::GraphColor, &Car::GraphShape,
         &Car::GraphSize, &Car::GraphWidth, &Car::GreenFuelEconomy, &Car::YellowFuelEconomy,
         &Car::FuelCapacity);
    to.TeamDrivers = from.TeamDrivers.clone();
    to.DriverIDs = from.DriverIDs.clone();
    takeToldValues(to, toldValues(from));
}

/// The car's lap, its stint and what the run counts of it go on, whatever is cleared: its next line
/// and its next stop follow from them, and the rows that the run's file has of it.
void copyStanding(const TCompetitorInfo &from, TCompetitorInfo &to)
{
    const auto copy = [&](auto... members) { ((to.*members = from.*members), ...); };
    using Car = TCompetitorInfo;
    copy(&Car::Position, &Car::Laps, &Car::CurrentLap, &Car::ElapsedTime, &Car::LastLapTime,
         &Car::LastLapRecordKey, &Car::StintStartTime);
    copy(&Car::Status, &Car::LapStatus, &Car::TrackStatus, &Car::Location);
    copy(&Car::LapStartTime, &Car::LastLineTime, &Car::LapMinimumGap, &Car::LapMinimumGapCar,
         &Car::LapMinGapOnStraights);
    copy(&Car::BestLapNumber, &Car::BestLapTime, &Car::BestLapSpeed, &Car::OverallBestTime,
         &Car::OverallBestLapNumber, &Car::PrevBestTime, &Car::BestLap);
    copy(&Car::LapsLed, &Car::PitStops, &Car::LastPitLap, &Car::PlannedPitLap);
    to.PitStopList = from.PitStopList.clone();
    to.LapsTold = from.Laps; // they have their rows
    to.LapList.growTo(int(from.Laps) + 1);
    TLapTimes &last = to.LapList.last();
    last.ElapsedTime = endOfLatestLap(from); // all that standings tell of former laps
    if (from.LapList.has(from.Laps)) { // a section of it may go on, as in the pit lane
        last.Crossings = from.LapList[from.Laps].Crossings.clone();
        last.SectionTimes = from.LapList[from.Laps].SectionTimes.clone();
        last.FuelUsed = from.LapList[from.Laps].FuelUsed; // what the next laps add to
    }
    for (int underWay = to.LapList.size(); underWay < from.LapList.size(); ++underWay)
        to.LapList.append(from.LapList[underWay]);
    if (!from.StintList.isEmpty())
        to.StintList.append(from.StintList.last());
}

} // namespace

RunEntries::RunEntries() : m_session(SessionRecord), m_track(TrackRecord), m_classes(ClassList)
{
    const bool isUnderWay = isFlag(SessionRecord.TrackStatus, u"GYRWK");
    if (isUnderWay)
        m_flags = FlagPeriods.clone();
    for (const TCompetitorInfo &car : CompetitorList) {
        TCompetitorInfo &entry = m_cars.append();
        entry.Number = car.Number;
        entry.TransponderID = car.TransponderID;
        copyEntry(car, entry);
        if (isUnderWay && car.Laps > 0)
            copyStanding(car, entry);
    }
}

void RunEntries::giveBack() const
{
    TSessionInfo &session = SessionRecord;
    const auto copy = [&](auto... members) { ((session.*members = m_session.*members), ...); };
    using Session = TSessionInfo;
    copy(&Session::SessionCode, &Session::Series, &Session::RunSequence, &Session::QualifyingLaps,
         &Session::StartDate, &Session::StartTimeOfDay, &Session::StartDateTime);
    if (!m_flags.isEmpty()) { // the one that is out goes on, and so do the clocks and totals
        FlagPeriods = m_flags.clone();
        copy(&Session::TrackStatus, &Session::PreviousTrackStatus, &Session::SessionStatus,
             &Session::ElapsedSeconds, &Session::CurrentDateTime, &Session::FeedTimeOfDay,
             &Session::JoinedSeconds, &Session::TimeLimitSeconds);
        copy(&Session::FlagStartSeconds, &Session::GreenTime, &Session::YellowTime,
             &Session::RedTime, &Session::GreenLaps, &Session::YellowLaps, &Session::NumYellows);
        copy(&Session::LeaderNumber, &Session::LeaderLaps, &Session::LeadChanges,
             &Session::DifferentLeaders, &Session::AverageSpeed, &Session::CautionStartTime);
        copy(&Session::LeaderFinishSeconds, &Session::PitLaneStatus);
    }
    TrackRecord = m_track;
    TrackRecord.SectionsStored = false;
    RebuildSections(true);
    for (int index = 0; index < m_classes.size(); ++index)
        NameClass(index, m_classes[index].Name);
    for (const TCompetitorInfo &entry : m_cars) {
        const int index = FindOrAddCompetitor(entry.Number, -1, true, entry.TransponderID);
        if (index < 0)
            continue;
        copyEntry(entry, CompetitorList[index]);
        if (entry.Laps == 0)
            continue;
        copyStanding(entry, CompetitorList[index]);
        PutIntoOrder(LiveOrder, entry.Position, index, entry.Laps);
    }
}
