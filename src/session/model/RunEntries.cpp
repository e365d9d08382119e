#include "RunEntries.h"

#include "Model.h"
#include "Registry.h"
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

} // namespace

RunEntries::RunEntries() : m_session(SessionRecord), m_track(TrackRecord), m_classes(ClassList)
{
    for (const TCompetitorInfo &car : CompetitorList) {
        TCompetitorInfo &entry = m_cars.append();
        entry.Number = car.Number;
        entry.TransponderID = car.TransponderID;
        copyEntry(car, entry);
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
    for (const TCompetitorInfo &car : m_cars)
        if (const int index = FindOrAddCompetitor(car.Number, -1, true, car.TransponderID);
            index >= 0)
            copyEntry(car, CompetitorList[index]);
}
