#include "LapTimesImport.h"

#include "ClassRanks.h"
#include "DateTimes.h"
#include "Derived.h"
#include "FeedNews.h"
#include "FlagStamps.h"
#include "Imports.h"
#include "LapCharts.h"
#include "LapLog.h"
#include "LapStatistics.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "Restore.h"
#include "RunningOrders.h"
#include "SectionReferences.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Track.h"
#include "Vocabulary.h"

#include <QElapsedTimer>

namespace {

constexpr int StepTime = 20; ///< milliseconds

/// Out of the speeds, which don't tell their unit: it is taken to be the one that is shown.
double trackMiles(const LapTimesTable &table)
{
    double speeds = 0, lapsPerHour = 0;
    for (const LapTimesTable::Lap &lap : table.laps) {
        speeds += lap.speed;
        lapsPerHour += lap.speed > 0 ? 3600 / lap.seconds : 0;
    }
    const double length = lapsPerHour > 0 ? speeds / lapsPerHour : 0;
    return SessionRecord.MetricUnits ? length / LapTimesTable::KilometresPerMile : length;
}

TCompetitorInfo &enteredCar(const QString &number, const QString &driver, const QString &className)
{
    TCompetitorInfo &car = CompetitorList[FindOrAddCompetitor(number, -1, true)];
    // The file may name no driver.
    car.LastName = car.Driver = driver.trimmed().isEmpty() ? number : driver;
    car.Status = u"Finished"_qs;
    car.TrackStatus = u"C"_qs;
    car.LapStatus = u"T"_qs;
    car.ClassName = className.isEmpty() ? u"All"_qs : className;
    car.ClassIndex = FindOrAddClass(car.ClassName, true);
    return car;
}

void takeAsLatest(TCompetitorInfo &car, const TLapTimes &lap)
{
    car.Laps = car.CurrentLap = lap.LapNumber;
    car.ElapsedTime = lap.ElapsedTime;
    car.LastLapTime = lap.LapTime;
    car.LastLapSpeed = LapSpeed(lap.LapTime);
    if (HasTime(lap.LapTime) && (car.BestLapTime < 1 || lap.LapTime < car.BestLapTime)) {
        car.BestLapTime = lap.LapTime;
        car.BestLapNumber = lap.LapNumber;
        car.BestLapSpeed = car.LastLapSpeed;
    }
}

void notePositions(TCompetitorInfo &car)
{
    for (const TLapTimes &lap : car.LapList) {
        if (lap.Position > 0)
            NotePosition(car, lap.Position);
        car.LapsLed += lap.Position == 1;
    }
}

bool isStored()
{
    return DatabaseEnabled && SessionDatabase.isOpen();
}

} // namespace

struct LapTimesImport::Phase
{
    const char16_t *name;
    bool (LapTimesImport::*work)();
};

const LapTimesImport::Phase LapTimesImport::Phases[] = {
    {u"Adding laps", &LapTimesImport::describeSession},
    {u"Adding results", &LapTimesImport::addNextResult},
    {u"Adding laps", &LapTimesImport::addNextLap},
    {u"Ranking", &LapTimesImport::rankCars},
    {u"Ranking", &LapTimesImport::findNextLeaderLaps},
    {u"Ranking", &LapTimesImport::findNextSectionBests},
    {u"Ranking", &LapTimesImport::findBestLaps},
    {u"Ranking", &LapTimesImport::findNextLapBests},
    {u"Ranking", &LapTimesImport::finishResults},
    {u"Writing the database", &LapTimesImport::storeResults},
    {u"Writing the database", &LapTimesImport::storeNextLap},
};

LapTimesImport::LapTimesImport(LapTimesTable table, QString name, QString runType)
    : m_table(std::move(table)), m_name(std::move(name)), m_runType(std::move(runType))
{
}

QString LapTimesImport::phaseName() const
{
    return m_phase < std::size(Phases) ? QString::fromUtf16(Phases[m_phase].name) : QString();
}

bool LapTimesImport::step()
{
    QElapsedTimer timer;
    timer.start();
    while (m_phase < std::size(Phases) && timer.elapsed() < StepTime) {
        const Phase &phase = Phases[m_phase];
        if (!(this->*phase.work)()) {
            ++m_phase;
            m_next = 0;
            break;
        }
    }
    CommitSession();
    return m_phase < std::size(Phases);
}

bool LapTimesImport::forNextCar(void (*work)(TCompetitorInfo &car))
{
    work(CompetitorList[int(m_next)]);
    return CompetitorList.has(int(++m_next));
}

bool LapTimesImport::describeSession()
{
    TSessionInfo &session = SessionRecord;
    session.SessionCode = u"CSV"_qs;
    session.RunNumber = std::numeric_limits<qint32>::max(); // whatever a feed tells is another run
    session.EventName = session.RunName = m_name;
    session.EventShortName = session.RunDescription = session.TrackName = QString();
    session.RunType = m_runType;
    session.TrackStatus = u"C"_qs;
    session.SessionStatus = u"Finished"_qs;
    session.TimeUnitFactor = roundToInt32(m_table.unitsPerSecond / 1000);
    session.Decimals = m_table.timeDecimals;
    // The file knows no time of day, but a stored session tells its time unit by its start.
    session.StartTimeOfDay = qint32(timeUnits(1));
    session.StartDateTime = 1.0 / MillisecondsPerDay;
    session.TrackLength = TrackRecord.TrackLength = trackMiles(m_table);

    for (const QString &name : m_table.sections) {
        if (GetSectionIndex(name) >= 0) // the track map has defined it
            continue;
        TSectionData &section = TrackRecord.Sections.append();
        section.Name = section.Alias = name;
        section.SectionType = u"L"_qs;
    }
    LapIndexes = {};
    RebuildSections(true);
    for (const QString &name : m_table.sections)
        m_sections.push_back(GetSectionIndex(name));
    return false;
}

bool LapTimesImport::addNextResult()
{
    if (m_next >= m_table.results.size())
        return false;
    const LapTimesTable::Result &read = m_table.results[m_next++];
    const auto units = [this](double seconds) {
        return roundToInt(seconds * m_table.unitsPerSecond);
    };
    TCompetitorInfo &car = enteredCar(read.car, read.driver, read.className);
    car.Position = car.ToldPosition = read.place;
    car.Laps = car.CurrentLap = read.laps;
    car.ElapsedTime = units(read.seconds);
    car.BestLapTime = units(read.bestSeconds);
    car.LapList.growTo(read.laps + 1);
    UpdateOverallBest(car);
    SessionRecord.ElapsedSeconds = std::max(SessionRecord.ElapsedSeconds, read.seconds);
    return true;
}

bool LapTimesImport::addNextLap()
{
    if (m_next >= m_table.laps.size())
        return false;
    const LapTimesTable::Lap &read = m_table.laps[m_next++];
    TCompetitorInfo &car = enteredCar(read.car, read.driver, read.className);

    car.LapList.growTo(read.number + 1);
    TLapTimes &lap = car.LapList[read.number];
    lap.LapNumber = read.number;
    lap.LapTime = roundToInt(read.seconds * m_table.unitsPerSecond);
    lap.ElapsedTime = read.raceSeconds > 0 ? roundToInt(read.raceSeconds * m_table.unitsPerSecond)
                                           : std::max<qint64>(0, car.ElapsedTime) + lap.LapTime;
    lap.Driver = car.Driver;
    lap.LapStatus = car.LapStatus;
    lap.TrackStatus = u"G"_qs; // the file tells no flags, and the analyses count green laps
    lap.SectionTimes.resize(TrackRecord.Sections.size());
    for (size_t column = 0; column < m_sections.size(); ++column) {
        if (m_sections[column] < 0) // it has no name
            continue;
        TSectionTimes &section = lap.SectionTimes[m_sections[column]];
        section.Lap = read.number;
        section.Section = m_table.sections[qsizetype(column)];
        section.SectionTime = m_table.sectionTimes[(m_next - 1) * m_sections.size() + column];
        section.TrackStatus = lap.TrackStatus;
    }
    takeAsLatest(car, lap);
    UpdateDriversBest(car, read.number);
    UpdateOverallBest(car);
    SessionRecord.ElapsedSeconds =
        std::max(SessionRecord.ElapsedSeconds, double(lap.ElapsedTime) / m_table.unitsPerSecond);
    return true;
}

bool LapTimesImport::rankCars()
{
    SortRunningOrder();
    SortByBestTime();
    UpdateClassRank();
    LapChanged(-1);
    RebuildLapChart(true); // gives the laps their positions
    RebuildLapChart(false); // and those in the class
    std::ranges::for_each(CompetitorList, notePositions);
    return false;
}

/// Who was lapped, and when.
bool LapTimesImport::findNextLeaderLaps()
{
    return isRace() && fillLeaderLaps(int(++m_next));
}

bool LapTimesImport::findNextSectionBests()
{
    return forNextCar(restoreSectionBests);
}

bool LapTimesImport::findBestLaps()
{
    RecalculateBestTimes();
    return false;
}

bool LapTimesImport::findNextLapBests()
{
    return forNextCar(restoreLapBests);
}

bool LapTimesImport::finishResults()
{
    SessionRecord.RaceTimeText = FormatSeconds(SessionRecord.ElapsedSeconds, false, 0);
    RebuildSectionReferences();
    ChangedResults.fill(true);
    EnsureAll();
    News.laps = News.positions = News.splits = true;
    return false;
}

bool LapTimesImport::storeResults()
{
    if (isStored()) {
        ImportSessionTables();
        SaveTrackToDatabase();
        CommitSession();
        DropLogIndexes();
    }
    return false;
}

bool LapTimesImport::storeNextLap()
{
    if (!isStored())
        return false;
    if (m_next < m_table.laps.size()) {
        const LapTimesTable::Lap &read = m_table.laps[m_next++];
        insertLapRows(CompetitorList[FindOrAddCompetitor(read.car)], read.number);
        return true;
    }
    CommitSession();
    CreateLogIndexes();
    return false;
}
