#include "StoredTimes.h"

#include "CarFilter.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Registry.h"
#include "SectionStatistics.h"
#include "SessionStore.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "StruckLaps.h"
#include "Track.h"

#include <QElapsedTimer>

namespace {

constexpr int RowsPerQuery = 2000;
constexpr int MillisecondsPerStep = 20;
/// A feed may complete the row of a lap with its next records.
constexpr int UnsettledLapRows = 16;

QString markOf(const QString &table, qint64 row)
{
    Query found = SessionDatabase.query(
        u"SELECT quote(SessionCode) || quote(Number) || quote(ElapsedTime) FROM "_qs + table
            + u" WHERE IDX = ?"_qs,
        {row});
    return found.next() ? found.text(0) : QString();
}

double replayedUntil()
{
    const TSessionInfo &session = ShownSession();
    return ReplayState.Active ? session.ElapsedSeconds * unitsPerSecond(session) : -1;
}

/// What the live session has to say about a car's stored times.
class LiveLaps
{
public:
    explicit LiveLaps(const QString &number)
    {
        if (const int index = FindOrAddCompetitor(number); index >= 0)
            m_laps = &std::as_const(CompetitorList)[index].LapList;
    }

    bool rulesOut(PooledText session, qint32 lap, qint32 elapsed) const
    {
        return session == m_session
            && ((m_until >= 0 && elapsed > m_until)
                || (m_laps && m_laps->has(lap) && IsStruck((*m_laps)[lap])));
    }

private:
    const PooledText m_session{SessionRecord.SessionCode};
    const double m_until = replayedUntil();
    const TLapTimesArray *m_laps = nullptr;
};

QString teamText(const TCompetitorInfo &car)
{
    if (car.TeamDrivers.size() < 2)
        return fullName(car);
    QStringList names;
    for (const TTeamDriver &driver : car.TeamDrivers)
        names += driver.Name;
    return names.join(u'/');
}

} // namespace

StoredTimes &storedTimes()
{
    static StoredTimes times;
    return times;
}

// Reading

qint32 StoredTimes::Car::outing(const Outing &wanted)
{
    const auto known = std::ranges::find(outings, wanted);
    if (known != outings.end())
        return qint32(known - outings.begin());
    outings.push_back(wanted);
    return qint32(outings.size()) - 1;
}

bool StoredTimes::readOn()
{
    const QString laps = u"SessionLog"_qs, sections = u"SectionLog"_qs;
    if (!SessionLogTable.isOpen() || !SectionLogTable.isOpen()) {
        *this = {};
        return true;
    }
    if (m_generation != SessionDatabase.generation() || markOf(laps, m_laps.row) != m_laps.mark
        || markOf(sections, m_sections.row) != m_sections.mark) {
        *this = {};
        m_generation = SessionDatabase.generation();
    }
    QElapsedTimer step;
    step.start();
    bool hasMoreLaps = true, hasMoreSections = true;
    while ((hasMoreLaps || hasMoreSections) && !step.hasExpired(MillisecondsPerStep)) {
        if (hasMoreLaps)
            hasMoreLaps = readLaps();
        else
            hasMoreSections = readSections();
    }
    m_laps.mark = markOf(laps, m_laps.row);
    m_sections.mark = markOf(sections, m_sections.row);
    return !hasMoreSections;
}

bool StoredTimes::readLaps()
{
    enum { Row, Session, Number, Driver, Class, LapNumber, LapTime, Elapsed, Gap };
    Query rows = SessionDatabase.query(
        u"SELECT IDX, SessionCode, Number, Driver, Class, Laps, LapTime, ElapsedTime, "
        "MinGapOnStraights FROM SessionLog WHERE IDX > ? ORDER BY IDX LIMIT ?"_qs,
        {m_laps.row - UnsettledLapRows, RowsPerQuery});
    int count = 0;
    for (; rows.next(); ++count) {
        m_laps.row = rows.integer(Row);
        if (rows.integer(LapNumber) < 1)
            continue;
        Car &car = m_cars[rows.text(Number)];
        const PooledText driver(rows.text(Driver));
        car.driversAndClasses.emplace(driver, rows.text(Class));
        if (HasTime(rows.integer(LapTime)))
            car.laps.try_emplace({rows.integer(LapTime), m_laps.row,
                                  qint32(rows.integer(LapNumber)), qint32(rows.integer(Elapsed)),
                                  qint32(rows.integer(Gap)),
                                  car.outing({PooledText(rows.text(Session)), driver})});
    }
    return count == RowsPerQuery;
}

bool StoredTimes::readSections()
{
    enum { Row, Session, Number, Driver, Name, LapNumber, SectionTime, Elapsed, TOD, IsGreen };
    Query rows = SessionDatabase.query(
        u"SELECT IDX, SessionCode, Number, Driver, Section, ifnull(Lap, -1), SectionTime, "
        "ElapsedTime, TOD, TrackStatus = 'G' FROM SectionLog WHERE IDX > ? ORDER BY IDX LIMIT ?"_qs,
        {m_sections.row, RowsPerQuery});
    int count = 0;
    for (; rows.next(); ++count) {
        m_sections.row = rows.integer(Row);
        const auto time = qint32(rows.integer(SectionTime));
        if (!HasTime(time))
            continue;
        Car &car = m_cars[rows.text(Number)];
        const PooledText session(rows.text(Session)), name(rows.text(Name));
        const auto lap = qint32(rows.integer(LapNumber));
        car.parts[{session, lap}].emplace_back(name, time);
        if (!rows.integer(IsGreen))
            continue;
        Section &section = car.sections[name];
        section.green.insert(std::ranges::upper_bound(section.green, time, {}, &Time::time),
                             {time, lap, qint32(rows.integer(Elapsed)),
                              car.outing({session, PooledText(rows.text(Driver))}),
                              rows.integer(TOD)});
        section.means.clear();
    }
    return count == RowsPerQuery;
}

// Asking

std::vector<AnalysisRow> StoredTimes::entries(const CarFilter &filter, bool byDriver) const
{
    std::vector<AnalysisRow> rows;
    const auto add = [&](const QString &number, const QString &className, const QString &driver,
                         const QString &engine) {
        const TCompetitorInfo *car = shownCar(number);
        if (!car && FindOrAddCompetitor(number, -1, true) >= 0)
            car = shownCar(number);
        const bool isChosen = filter.showAll || (car && car->Selected);
        if (!isCompetitor(number) || !isChosen || !filter.passesClass(className))
            return;
        AnalysisRow &row = rows.emplace_back();
        row.number = number;
        row.className = className;
        // One of the feeds stores the chassis in the column of the engine.
        row.engine = car && !car->ClassName.isEmpty() ? car->Engine : engine;
        row.driver = driver.isEmpty() && car ? teamText(*car) : driver;
        row.sections.resize(size_t(TrackRecord.Sections.size()));
    };
    if (byDriver) {
        for (const auto &[number, car] : m_cars) {
            for (const auto &[driver, className] : car.driversAndClasses)
                add(number, className, driver, {});
        }
    } else if (CompetitorsTable.isOpen()) {
        Query cars = SessionDatabase.query(
            u"SELECT Number, Class, max(Engine) FROM Competitors GROUP BY Number, Class"_qs);
        while (cars.next())
            add(cars.text(0), cars.text(1), {}, cars.text(2));
    }
    return rows;
}

SectionValue StoredTimes::meanOf(const Car &car, const Section &section, const QString &number,
                                 PooledText driver, const Wanted &wanted)
{
    // Only a share has to know how many times there are.
    const bool isShare = wanted.count > 0 && wanted.count <= 1;
    const qsizetype all = std::ssize(section.green);
    const qsizetype needed = isShare ? all : timesToAverage(all, wanted.count);
    const LiveLaps live(number);
    SectionValue value;
    std::vector<qint32> times;
    times.reserve(size_t(needed));
    for (const Time &time : section.green) {
        if (std::ssize(times) == needed)
            break;
        const Outing &outing = car.outings[size_t(time.outing)];
        if ((wanted.byDriver && outing.driver != driver) || (wanted.needsLap && time.lap < 0)
            || live.rulesOut(outing.session, time.lap, time.elapsed))
            continue;
        if (times.empty() && wanted.count == 0)
            value = {time.time, time.lap, time.elapsed, time.timeOfDay};
        times.push_back(time.time);
    }
    value.time = sectionStatistics(times, wanted.count, !wanted.needsLap).mean;
    return value;
}

void StoredTimes::takeSections(AnalysisRow &row, const Wanted &wanted)
{
    const Conditions conditions{wanted, StrikeRevision(), replayedUntil()};
    if (std::exchange(m_conditions, conditions) != conditions) {
        for (auto &[number, car] : m_cars) {
            for (Section &section : car.sections)
                section.means.clear();
        }
    }
    const auto found = m_cars.find(row.number);
    if (found == m_cars.end())
        return;
    Car &car = found->second;
    const PooledText driver(wanted.byDriver ? row.driver : QString());
    const std::vector<SectionKind> &kinds = SectionKinds();
    for (size_t index = 0; index < std::min(kinds.size(), row.sections.size()); ++index) {
        Section &section = car.sections[kinds[index].name];
        if (!section.means.contains(driver))
            section.means.insert(driver, meanOf(car, section, row.number, driver, wanted));
        row.sections[index] = section.means.value(driver);
    }
}

void StoredTimes::LapRow::update(const Lap &lap)
{
    if (!LapChangedSince(lap.number, std::exchange(revision, LapRevision())))
        return;
    Query stored =
        SessionDatabase.query(u"SELECT TOD FROM SessionLog WHERE IDX = ? AND LapTime = ? "
                              "AND LapTime >= ifnull(FastTime, 0) "
                              "AND ifnull(Status, '') NOT IN ('DELETED', 'Invalidated')"_qs,
                              {lap.row, lap.time});
    counts = stored.next();
    timeOfDay = counts ? stored.integer(0) : 0;
}

void StoredTimes::takeBestLap(AnalysisRow &row, bool byDriver)
{
    const auto found = m_cars.find(row.number);
    if (found == m_cars.end())
        return;
    Car &car = found->second;
    const LiveLaps live(row.number);
    for (auto &[lap, stored] : car.laps) {
        const auto [session, driver] = car.outings[size_t(lap.outing)];
        if ((byDriver && driver != row.driver) || (TowFilter && lap.gapOnStraights <= TowThreshold)
            || live.rulesOut(session, lap.number, lap.elapsed))
            continue;
        stored.update(lap);
        if (!stored.counts)
            continue;
        row.driver = driver;
        row.lapTime = lap.time;
        row.lap = lap.number;
        row.elapsed = lap.elapsed;
        row.timeOfDay = stored.timeOfDay;
        row.gapOnStraights = lap.gapOnStraights;
        for (const auto &[name, time] : car.parts.value({session, lap.number})) {
            const auto index = size_t(GetSectionIndex(name));
            if (index < row.sections.size() && row.sections[index].time == 0)
                row.sections[index] = {time, lap.number, lap.elapsed};
        }
        return;
    }
}
