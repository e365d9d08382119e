#include "StoredTimes.h"

#include "CarFilter.h"
#include "CorrectedRows.h"
#include "FilterMenu.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SectionStatistics.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "StruckLaps.h"
#include "Track.h"

#include <QDeadlineTimer>

namespace {

constexpr int RowsPerQuery = 2000;
constexpr int MillisecondsPerStep = 20;
/// A feed may complete the row of a lap with its next records.
constexpr int UnsettledLapRows = 16;

/// The columns of both queries, then the last two of each.
enum { Row, Session, Number, Driver, LapNumber, Duration, Elapsed, TOD };
enum { Class = TOD + 1, Gap };
enum { Name = TOD + 1, IsGreen };
const QString SelectLaps = u"SELECT IDX, SessionCode, Number, Driver, Laps, LapTime, ElapsedTime, "
                           "TOD, Class, MinGapOnStraights FROM SessionLog WHERE "_qs;
const QString SelectSections =
    u"SELECT IDX, SessionCode, Number, Driver, ifnull(Lap, -1), SectionTime, ElapsedTime, TOD, "
    "Section, TrackStatus = 'G' FROM SectionLog WHERE "_qs;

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

/// The database may hold more classes than the session, so their options count even when it has
/// one.
bool passesStoredClass(CarFilter filter, const QString &name)
{
    const FilterMenu *classes = std::exchange(filter.classes, nullptr);
    const MenuItem *option = classes ? classes->findByCaption(name) : nullptr;
    return filter.passesClass(name) && (!option || !option->autoCheck || option->isChecked());
}

} // namespace

/// What the live session has to say about a car's stored times.
class StoredTimes::LiveLaps
{
public:
    explicit LiveLaps(const QString &number) : m_shown(shownCar(number))
    {
        if (const int index = FindOrAddCompetitor(number); index >= 0)
            m_car = &CompetitorList[index];
    }

    bool rulesOutLap(PooledText session, qint32 lap, qint32 elapsed) const
    {
        return session == m_session && (isToCome(elapsed) || (knows(lap) && !isPossible(lap)));
    }
    bool rulesOutSection(PooledText session, qint32 lap, qint32 elapsed, int index) const
    {
        return session == m_session
            && (isToCome(elapsed) || (knows(lap) && !givesBest(lap, index)));
    }
    bool rulesOutMean(PooledText session, qint32 lap)
    {
        return session == m_session && m_shown && m_shown->LapList.has(lap) && !tellsPace(lap);
    }

private:
    bool isToCome(qint32 elapsed) const { return m_until >= 0 && elapsed > m_until; }
    bool knows(qint32 lap) const { return m_car && m_car->LapList.has(lap); }
    /// Of a lap that isn't in memory only the row tells the time.
    bool isPossible(qint32 number) const
    {
        const TLapTimes &lap = m_car->LapList[number];
        if (!HasTime(lap.LapTime))
            return !IsStruck(lap);
        return mayBeBest(lap, *m_car) && (!TowFilter || IsValidLap(*m_car, number));
    }
    /// As far as is known at the shown moment. Each lap has many sections.
    bool tellsPace(qint32 lap)
    {
        for (int next = int(m_tellPace.size()); next <= lap; ++next) {
            // The way out of the pits has no time either, whether it is lap 0 or lap 1.
            const TLapTimes &known = m_shown->LapList[next];
            const bool isOnlyStored = next > 0 && !HasTime(known.LapTime) && known.ElapsedTime < 1;
            m_tellPace.push_back(next <= m_shown->Laps
                                 && (isOnlyStored || wasAtSpeed(*m_shown, next)));
        }
        return m_tellPace[size_t(lap)];
    }
    bool givesBest(qint32 lap, int index) const
    {
        const TSectionTimes *section = sectionOfLap(*m_car, lap, index);
        return givesSectionBests(*m_car, lap)
            && (!section || !HasTime(section->SectionTime) || mayBeBest(*section, index));
    }

    const PooledText m_session{SessionRecord.SessionCode};
    const double m_until = replayedUntil();
    const TCompetitorInfo *m_car = nullptr, *m_shown;
    std::vector<bool> m_tellPace; ///< by lap, as far as was asked
};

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

void StoredTimes::Car::forgetMeans()
{
    for (Section &section : sections)
        section.means.clear();
}

void StoredTimes::Car::forgetSections()
{
    sections.clear();
    parts.clear();
}

bool StoredTimes::readOn()
{
    if (!SessionLogTable.isOpen() || !SectionLogTable.isOpen()) {
        *this = {};
        return true;
    }
    forgetWhatIsGone();
    const QDeadlineTimer step(MillisecondsPerStep);
    bool hasMoreLaps = true, hasMoreSections = true;
    while (hasMoreSections && !step.hasExpired()) {
        if (hasMoreLaps)
            hasMoreLaps = readLaps();
        else
            hasMoreSections = readSections();
    }
    m_laps.mark = markOf(u"SessionLog"_qs, m_laps.row);
    m_sections.mark = markOf(u"SectionLog"_qs, m_sections.row);
    return !hasMoreSections;
}

void StoredTimes::forgetWhatIsGone()
{
    if (m_generation != SessionDatabase.generation()
        || markOf(u"SectionLog"_qs, m_sections.row) != m_sections.mark) {
        *this = {};
        m_generation = SessionDatabase.generation();
    }
    if (markOf(u"SessionLog"_qs, m_laps.row) != m_laps.mark) {
        m_laps = {};
        for (auto &[number, car] : m_cars) {
            car.laps.clear();
            car.driversAndClasses.clear();
        }
    }
    // What is yet to be read will be found as it is now.
    if (m_laps.row == 0)
        m_laps.corrections = std::ssize(CorrectedLapRows);
    if (m_sections.row == 0)
        m_sections.corrections = RenumberedCars.size();
    while (m_sections.corrections < RenumberedCars.size()) {
        const QString &number = RenumberedCars.at(m_sections.corrections++);
        m_cars[number].forgetSections();
        m_renumbered[number] = 0;
    }
}

bool StoredTimes::readLaps()
{
    const bool isCorrection = m_laps.corrections < std::ssize(CorrectedLapRows);
    Query rows = isCorrection
        ? SessionDatabase.query(SelectLaps + u"IDX = ?"_qs,
                                {CorrectedLapRows[size_t(m_laps.corrections++)]})
        : SessionDatabase.query(SelectLaps + u"IDX > ? ORDER BY IDX LIMIT ?"_qs,
                                {m_laps.row - UnsettledLapRows, RowsPerQuery});
    int count = 0;
    for (; rows.next(); ++count) {
        if (!isCorrection)
            m_laps.row = rows.integer(Row);
        takeLap(rows);
    }
    return isCorrection || count == RowsPerQuery;
}

bool StoredTimes::readSections()
{
    const auto car = m_renumbered.begin();
    const bool isAgain = car != m_renumbered.end();
    qint64 &last = isAgain ? car.value() : m_sections.row;
    Query rows = isAgain
        ? SessionDatabase.query(
            SelectSections + u"Number = ? AND IDX > ? AND IDX <= ? ORDER BY IDX LIMIT ?"_qs,
            {car.key(), last, m_sections.row, RowsPerQuery})
        : SessionDatabase.query(SelectSections + u"IDX > ? ORDER BY IDX LIMIT ?"_qs,
                                {last, RowsPerQuery});
    int count = 0;
    for (; rows.next(); ++count) {
        last = rows.integer(Row);
        takeSection(rows);
    }
    if (isAgain && count < RowsPerQuery)
        m_renumbered.erase(car);
    return isAgain || count == RowsPerQuery;
}

void StoredTimes::takeLap(const Query &row)
{
    const auto number = qint32(row.integer(LapNumber));
    if (number < 1)
        return;
    Car &car = m_cars[row.text(Number)];
    const PooledText driver(row.text(Driver));
    car.driversAndClasses.emplace(driver, row.text(Class));
    bool isNew = false;
    if (const qint64 time = row.integer(Duration); HasTime(time)) {
        const Lap lap{number, qint32(row.integer(Elapsed)), qint32(row.integer(Gap)),
                      car.outing({PooledText(row.text(Session)), driver}), row.integer(TOD)};
        isNew = car.laps.insert_or_assign({time, row.integer(Row)}, lap).second;
    }
    if (isNew || IgnoreInLapSectionTimes) // only now it is known whether its sections count
        car.forgetMeans();
}

void StoredTimes::takeSection(const Query &row)
{
    const auto time = qint32(row.integer(Duration));
    if (!HasTime(time))
        return;
    Car &car = m_cars[row.text(Number)];
    const PooledText session(row.text(Session)), name(row.text(Name));
    const auto lap = qint32(row.integer(LapNumber));
    car.parts[{session, lap}].emplace_back(name, time);
    if (!row.integer(IsGreen))
        return;
    Section &section = car.sections[name];
    section.green.insert(std::ranges::upper_bound(section.green, time, {}, &Time::time),
                         {time, lap, qint32(row.integer(Elapsed)),
                          car.outing({session, PooledText(row.text(Driver))}), row.integer(TOD)});
    section.means.clear();
}

// Asking

std::vector<AnalysisRow> StoredTimes::entries(const CarFilter &filter, bool byDriver) const
{
    std::map<std::pair<QString, QString>, QString> engines; // by number and class
    if (CompetitorsTable.isOpen()) {
        Query cars = SessionDatabase.query(
            u"SELECT Number, Class, max(Engine) FROM Competitors GROUP BY Number, Class"_qs);
        while (cars.next())
            engines[{cars.text(0), cars.text(1)}] = cars.text(2);
    }
    std::vector<AnalysisRow> rows;
    const auto add = [&](const QString &number, const QString &className, const QString &driver) {
        const TCompetitorInfo *car = shownCar(number);
        if (!car && FindOrAddCompetitor(number, -1, true) >= 0)
            car = shownCar(number);
        const bool isChosen = filter.showAll || (car && car->Selected);
        if (!isRaceCar(number, className) || !isChosen || !passesStoredClass(filter, className))
            return;
        AnalysisRow &row = rows.emplace_back();
        row.number = number;
        row.className = className;
        // One of the feeds stores the chassis in the column of the engine.
        row.engine = car && !car->ClassName.isEmpty() ? car->Engine : engines[{number, className}];
        row.driver = driver;
        row.sections.resize(size_t(TrackRecord.Sections.size()));
    };
    if (byDriver) {
        for (const auto &[number, car] : m_cars) {
            for (const auto &[driver, className] : car.driversAndClasses) {
                // Nobody knows who drove before the program joined. That entry comes first.
                if (!driver.isEmpty() || car.driversAndClasses.rbegin()->first.isEmpty())
                    add(number, className, driver);
            }
        }
    } else {
        for (const auto &[entry, engine] : engines)
            add(entry.first, entry.second, {});
    }
    return rows;
}

SectionValue StoredTimes::meanOf(const Car &car, int index, LiveLaps &live, PooledText driver,
                                 const Wanted &wanted)
{
    const Section &section = *car.sections.constFind(SectionKinds()[size_t(index)].name);
    // Only a share has to know how many times there are.
    const bool isShare = wanted.count > 0 && wanted.count < 1;
    const qsizetype all = std::ssize(section.green);
    const qsizetype needed = isShare ? all : timesToAverage(all, wanted.count);
    SectionValue value;
    std::vector<qint32> times;
    times.reserve(size_t(needed));
    for (const Time &time : section.green) {
        if (std::ssize(times) == needed)
            break;
        const Outing &outing = car.outings[size_t(time.outing)];
        if ((wanted.byDriver && outing.driver != driver) || (wanted.needsLap && time.lap < 0)
            || (!wanted.session.isEmpty() && outing.session != wanted.session)
            || live.rulesOutSection(outing.session, time.lap, time.elapsed, index)
            || (wanted.count > 0 && live.rulesOutMean(outing.session, time.lap)))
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
    const Conditions conditions{wanted, StrikeRevision(), BestsRevision(), replayedUntil()};
    if (std::exchange(m_conditions, conditions) != conditions) {
        for (auto &[number, car] : m_cars)
            car.forgetMeans();
    }
    const auto found = m_cars.find(row.number);
    if (found == m_cars.end())
        return;
    Car &car = found->second;
    LiveLaps live(row.number);
    const PooledText driver(wanted.byDriver ? row.driver : QString());
    const std::vector<SectionKind> &kinds = SectionKinds();
    for (size_t index = 0; index < std::min(kinds.size(), row.sections.size()); ++index) {
        Section &section = car.sections[kinds[index].name];
        if (!section.means.contains(driver))
            section.means.insert(driver, meanOf(car, int(index), live, driver, wanted));
        row.sections[index] = section.means.value(driver);
    }
}

bool StoredTimes::Lap::stillCounts(const LapKey &key)
{
    if (LapChangedSince(number, std::exchange(revision, LapRevision()))) {
        Query found = SessionDatabase.query(
            u"SELECT ifnull(Status, '') <> 'TOWLAP' AND Laps > 1 AND ifnull(LapStatus, '') <> 'P' "
            "AND NOT EXISTS (SELECT 1 FROM SessionLog WHERE Number = Lap.Number AND "
            "SessionCode = Lap.SessionCode AND Laps = Lap.Laps - 1 AND LapStatus = 'P') "
            "FROM SessionLog AS Lap WHERE LapTime = ? AND IDX = ? "
            "AND LapTime >= ifnull(FastTime, 0) "
            "AND ifnull(Status, '') NOT IN ('DELETED', 'Invalidated', 'INVALIDATED')"_qs,
            {key.first, key.second});
        counts = found.next();
        isUntowed = counts && found.integer(0);
    }
    return counts && (!TowFilter || isUntowed);
}

void StoredTimes::takeBestLap(AnalysisRow &row, bool byDriver)
{
    const auto found = m_cars.find(row.number);
    if (found == m_cars.end())
        return;
    Car &car = found->second;
    const LiveLaps live(row.number);
    const PooledText wanted(row.driver);
    const std::vector<SectionKind> &kinds = SectionKinds();
    for (auto &[key, lap] : car.laps) {
        const auto [session, driver] = car.outings[size_t(lap.outing)];
        if ((byDriver && driver != wanted)
            || (TowFilter && lap.gapOnStraights <= timeUnits(TowThreshold))
            || live.rulesOutLap(session, lap.number, lap.elapsed) || !lap.stillCounts(key))
            continue;
        row.driver = driver;
        row.lapTime = key.first;
        row.lap = lap.number;
        row.elapsed = lap.elapsed;
        row.timeOfDay = lap.timeOfDay;
        row.gapOnStraights = lap.gapOnStraights;
        for (const auto &[name, time] : car.parts.value({session, lap.number})) {
            const auto index =
                size_t(std::ranges::find(kinds, name, &SectionKind::name) - kinds.begin());
            if (index < std::min(kinds.size(), row.sections.size())
                && row.sections[index].time == 0)
                row.sections[index] = {time, lap.number, lap.elapsed};
        }
        return;
    }
}
