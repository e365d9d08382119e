#include "RunEntries.h"

#include "Flags.h"
#include "Laps.h"
#include "Model.h"
#include "Registry.h"
#include "RunningOrders.h"
#include "Track.h"

namespace {

void copyEntry(const TCompetitorInfo &from, TCompetitorInfo &to)
{
    const auto copy = [&](auto... members) { ((to.*members = from.*members), ...); };
    using Car = TCompetitorInfo;
    copy(&Car::DisplayNumber, &Car::EntryKey, &Car::FirstName, &Car::LastName, &Car::Driver,
         &Car::OverruledDriver, &Car::CompetitorInfoText, &Car::Make, &Car::ClassIndex,
         &Car::ClassName, &Car::TeamName);
    copy(&Car::HomeTown, &Car::Nation, &Car::Sponsor, &Car::Chassis, &Car::Aero, &Car::Engine,
         &Car::Tires, &Car::IsRookie, &Car::Points, &Car::StartPosition, &Car::QualifyingPosition);
    copy(&Car::Selected, &Car::CarColor, &Car::PenColor, &Car::GraphColor, &Car::GraphShape,
         &Car::GraphSize, &Car::GraphWidth, &Car::GreenFuelEconomy, &Car::YellowFuelEconomy,
         &Car::FuelCapacity);
    to.TeamDrivers = from.TeamDrivers.clone();
    to.DriverIDs = from.DriverIDs.clone();
}

/// The car's lap and its stint go on, whatever is cleared: its next line and its next stop follow
/// from them, and the rows that the run's file has of both.
void copyStanding(const TCompetitorInfo &from, TCompetitorInfo &to)
{
    const auto copy = [&](auto... members) { ((to.*members = from.*members), ...); };
    using Car = TCompetitorInfo;
    copy(&Car::Position, &Car::Laps, &Car::CurrentLap, &Car::ElapsedTime, &Car::LastLapTime,
         &Car::LastLapRecordKey, &Car::LastPitLap, &Car::StintStartTime);
    copy(&Car::Status, &Car::LapStatus, &Car::TrackStatus, &Car::Location);
    to.LapsTold = from.Laps; // they have their rows
    to.LapList.growTo(int(from.Laps) + 1);
    to.LapList.last().ElapsedTime = endOfLatestLap(from); // all that standings tell of former laps
    if (!from.StintList.isEmpty())
        to.StintList.append(from.StintList.last());
}

} // namespace

RunEntries::RunEntries() : m_session(SessionRecord), m_track(TrackRecord), m_classes(ClassList)
{
    const bool isUnderWay = isFlag(SessionRecord.TrackStatus, u"GYRWK");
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
    session.SessionCode = m_session.SessionCode;
    session.Series = m_session.Series;
    session.StartDate = m_session.StartDate;
    session.StartTimeOfDay = m_session.StartTimeOfDay;
    session.StartDateTime = m_session.StartDateTime;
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
