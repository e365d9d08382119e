#include "SessionLoad.h"

#include "ClassRanks.h"
#include "ClearSession.h"
#include "Derived.h"
#include "DisplayView.h"
#include "FeedNews.h"
#include "Fuel.h"
#include "Host.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "Projection.h"
#include "Registry.h"
#include "Restore.h"
#include "RunDescription.h"
#include "RunIdentity.h"
#include "RunningOrders.h"
#include "SectionReferences.h"
#include "SessionStore.h"
#include "TimeText.h"
#include "Track.h"

#include <QElapsedTimer>
#include <QFileInfo>

#include <optional>
#include <stdexcept>

namespace {

constexpr int StepTime = 20; ///< milliseconds
constexpr int ReportInterval = 100;

/// What the progress says of a phase: file, percentage, and the time that it took and will take.
struct PhaseText
{
    QString atStart, text;
};
const PhaseText EntriesText = {u"Loading Session \r\n%1\r\n%2%"_qs,
                               u"Loading Session\r\n%1\r\n%2%\r\n"
                               "Phase 1: Elapsed: %3\r\n Estimated: %4"_qs};
const PhaseText LapsText = {EntriesText.atStart,
                            u"Loading Session\r\n%1\r\n%2%\r\n"
                            "Phase 2 - Restore LapTimes\r\nElapsed: %3\r\n Estimated: %4"_qs};
const PhaseText SectionsText = {u"Restoring Session %1 %2%"_qs,
                                u"Restoring Session\r\n%1 %2% \r\n"
                                "Phase 3 - section times \r\nElapsed: %3\r\n Estimated: %4"_qs};

/// The name of the file, as a user reads it.
QString databaseTitle()
{
    return QFileInfo(SessionDatabase.file()).completeBaseName().replace(u'_', u' ');
}

QString durationText(DateTime days)
{
    return FormatSeconds(days * SecondsPerDay, true, 0);
}

/// The row of the session that begins at that moment, or else of the latest one.
Query findSession(DateTime start)
{
    if (start > 0) {
        const QString exactly = u"WHERE StartDateTime = ? ORDER BY IDX"_qs;
        if (SessionInfoTable.select(exactly, {start}).next())
            return SessionInfoTable.select(exactly, {start});
    }
    return SessionInfoTable.select(u"ORDER BY StartDateTime DESC, IDX DESC"_qs);
}

/// Whether the row is that of the session in the model. Some feeds give every session the same
/// code, and to the event's name the place of the run's.
bool isSessionOfModel(const StoredRow &row)
{
    const TSessionInfo &session = SessionRecord;
    QString code, event, run;
    qint32 number = session.RunNumber;
    row.read("SessionCode", code);
    row.read("EventName", event);
    row.read("RunName", run);
    row.read("RunNr", number);
    return session.SessionCode == code && session.RunNumber == number
        && (session.EventName == event || session.EventName == run);
}

void restoreHeader(const StoredRow &row)
{
    if (!isSessionOfModel(row))
        ClearModel();
    TSessionInfo &session = SessionRecord;
    row.read("SessionCode", session.SessionCode);
    row.read("EventName", session.EventName);
    row.read("RunName", session.RunName);
    row.read("RunType", session.RunType);
    row.read("RunNr", session.RunNumber);
    row.read("Series", session.Series);
    if (isRMonitor(session.SessionCode)) { // it tells both in one text
        session.EventName.clear(); // or the feed has not told it
        row.read("RunName", session.EventName);
        const RunDescription run(session.EventName);
        session.RunName = run.type;
        session.RunSequence = run.number;
    }
}

/// The session is as old as its latest lap.
void restoreClock()
{
    TSessionInfo &session = SessionRecord;
    for (const TCompetitorInfo &car : CompetitorList) {
        const double elapsed = double(endOfLatestLap(car)) / unitsPerSecond(session);
        if (car.Laps < 2 || elapsed <= session.ElapsedSeconds)
            continue;
        session.ElapsedSeconds = elapsed;
        session.TrackStatus = car.TrackStatus;
        session.SessionStatus = u"In Progress"_qs;
    }
}

/// Under which the first car has ended the lap.
PooledText flagOfFirst(int lap)
{
    PooledText flag;
    Query rows = SessionLogTable.select(u"WHERE Laps = ? AND +Rank = 1 AND SessionCode = ?"_qs,
                                        {lap, SessionRecord.SessionCode});
    if (rows.next())
        StoredRow(rows).read("TrackStatus", flag);
    return flag;
}

/// When the car's laps ended, and under which flag. Where nobody saw it, that of the first one.
TLapTimesArray storedLaps(const TCompetitorInfo &car)
{
    TLapTimesArray laps(std::max(0, car.Laps) + 1);
    Query rows = SessionLogTable.select(
        u"WHERE Number = ? AND TransponderID = ? AND SessionCode = ? ORDER BY IDX"_qs,
        {car.Number, car.TransponderID, SessionRecord.SessionCode});
    while (rows.next()) {
        const StoredRow row(rows);
        int number = 0;
        if (!row.readIndex("Laps", number, car.Laps))
            continue;
        row.read("LapTime", laps[number].LapTime);
        row.read("ElapsedTime", laps[number].ElapsedTime);
        row.read("TrackStatus", laps[number].TrackStatus);
    }
    for (int lap = 1; lap < laps.size(); ++lap)
        if (laps[lap].TrackStatus.isEmpty())
            laps[lap].TrackStatus = flagOfFirst(lap);
    return laps;
}

qint64 lastRow(const Table &table)
{
    Query last = table.select(u"ORDER BY IDX DESC LIMIT 1"_qs);
    return last.next() ? last.integer("IDX") : 0;
}

} // namespace

struct SessionLoad::State
{
    State(DateTime start, Extent extent) : wanted(start), extent(extent) { ++running; }
    ~State() { --running; }
    Q_DISABLE_COPY(State)

    // Each does a piece of its phase; false when the phase is over.
    bool chooseSession();
    bool restoreNextEntry();
    bool restoreNextResult();
    bool findTeamCar();
    bool restoreNextLap();
    bool beginSections();
    bool restoreNextSection();
    bool restoreNextCrossing();
    bool restoreNextCar();
    bool rebuildResults();
    bool bookNextFuel();
    bool findNextSectionBests();
    bool findBestLaps();
    bool findNextLapBests();
    bool finish();

    QString condition(const Table &table) const;
    bool nextRow(const Table &table, const QString &order = u"IDX"_qs);
    void restoreCarOf(const StoredRow &row);
    bool forNextCar(void (*work)(TCompetitorInfo &car));
    void report(const PhaseText &text, double percent);

    static inline int running = 0;

    const DateTime wanted;
    const Extent extent;
    const DateTime loadStart = now();
    DateTime phaseStart = loadStart;
    QElapsedTimer lastReport;
    size_t phase = 0;

    std::optional<Query> rows; ///< of the table that is being read
    LapRestore laps;
    int nextCar = 0;
    int entries = 0;
    int entriesDone = 0;
    int totalLaps = 0;
    int lapsDone = 0;
    bool hasLaps = false;
    // In phase 3 the row numbers tell how far it is.
    qint64 lastSection = 0;
    qint64 lastCrossing = 0;
};

/// Of the laps a car needs the last one, its best one, and the sections and crossings since. Their
/// rows are among the latest. Only stops are wanted from the beginning, with the way in, and all
/// laps of a car that the user has struck one of: the feed goes on naming that one as its best.
QString SessionLoad::State::condition(const Table &table) const
{
    constexpr int Latest = 10'000;
    if (extent == Extent::Whole)
        return {};
    if (&table == &SessionLogTable)
        return u" AND IDX IN (SELECT lap.IDX FROM Session AS car JOIN SessionLog AS lap "
               "ON lap.Number = car.Number AND lap.Laps IN (car.Laps - 1, car.Laps, car.FastLap) "
               "UNION SELECT IDX FROM SessionLog WHERE Number IN "
               "(SELECT Number FROM SessionLog WHERE Status = 'INVALIDATED'))"_qs;
    const bool isOfSections = &table == &SectionLogTable;
    if (!isOfSections && &table != &LineCrossingLogTable)
        return {};
    return u" AND IDX IN (SELECT IDX FROM %1 WHERE %2 = ?2 UNION "
           "SELECT IDX FROM %1 WHERE IDX > (SELECT max(IDX) FROM %1) - %3 AND Lap >= "
           "(SELECT max(Laps) FROM Session WHERE Number = %1.Number))"_qs.arg(
               QString::fromUtf8(table.schema().name),
               isOfSections ? u"Section"_qs : u"TimeLine"_qs, QString::number(Latest));
}

bool SessionLoad::State::nextRow(const Table &table, const QString &order)
{
    const QString &code = SessionRecord.SessionCode;
    const QString &ofStops = &table == &SectionLogTable ? PitSectionName : PitInLine;
    const QString wanted = u"WHERE SessionCode = ?%1 ORDER BY %2"_qs.arg(condition(table), order);
    if (!rows)
        rows.emplace(wanted.contains(u"?2") ? table.select(wanted, {code, ofStops})
                                            : table.select(wanted, {code}));
    if (!AbortRestore && rows->next())
        return true;
    rows.reset();
    return false;
}

void SessionLoad::State::report(const PhaseText &text, double percent)
{
    if (lastReport.isValid() && lastReport.elapsed() < ReportInterval)
        return;
    lastReport.start();
    const QString percentText = fixedText(percent, 5, 2);
    if (percent <= 0)
        return host().progress(text.atStart.arg(databaseTitle(), percentText));
    const DateTime before = phaseStart - loadStart;
    const DateTime phase = now() - phaseStart;
    host().progress(text.text.arg(databaseTitle(), percentText, durationText(before + phase),
                                  durationText(before + phase * 100 / percent)));
}

bool SessionLoad::State::chooseSession()
{
    ShowLiveSession(); // the replayed view is of a session that is going
    if (Query session = findSession(wanted); session.next())
        restoreHeader(StoredRow(session));
    LoadTrackFromDatabase();
    Query count = SessionDatabase.query(
        u"SELECT count(*) FROM Competitors WHERE SessionCode = ?"_qs, {SessionRecord.SessionCode});
    count.next();
    entries = int(count.integer(0));
    return false;
}

bool SessionLoad::State::restoreNextEntry()
{
    if (!nextRow(CompetitorsTable)) // as they came: cars without a result are ranked by that
        return false;
    report(EntriesText, 100.0 * entriesDone++ / entries);
    restoreCarOf(StoredRow(*rows));
    return true;
}

/// On a full disk the entry may have been lost, and some feeds introduce no cars.
bool SessionLoad::State::restoreNextResult()
{
    if (!nextRow(SessionTable)) {
        UpdateClassLeaders();
        return false;
    }
    const StoredRow row(*rows);
    if (!laps.hasCar(storedCar(row)))
        restoreCarOf(row);
    return true;
}

void SessionLoad::State::restoreCarOf(const StoredRow &row)
{
    if (const int index = restoreEntry(row); index >= 0)
        laps.addCar(storedCar(row), index);
}

bool SessionLoad::State::findTeamCar()
{
    for (const TCompetitorInfo &car : CompetitorList)
        totalLaps += car.Laps;
    TeamCarIndex = FindOrAddCompetitor(TeamCarList.section(u',', 0, 0).trimmed());
    phaseStart = now();
    return false;
}

bool SessionLoad::State::restoreNextLap()
{
    if (!nextRow(SessionLogTable))
        return false;
    report(LapsText, totalLaps < 1 ? 100.0 : 100.0 * lapsDone / totalLaps);
    laps.restoreLap(StoredRow(*rows));
    ++lapsDone;
    return true;
}

bool SessionLoad::State::beginSections()
{
    hasLaps = true;
    restoreClock();
    if (!isRMonitor(SessionRecord.SessionCode)) // whose start moves when its clock stands
        findElapsedOffset();
    phaseStart = now();
    lastSection = lastRow(SectionLogTable);
    lastCrossing = lastRow(LineCrossingLogTable);
    if (!AbortRestore)
        for (TCompetitorInfo &car : CompetitorList)
            car.PitStopList.clear();
    return false;
}

bool SessionLoad::State::restoreNextSection()
{
    if (!nextRow(SectionLogTable))
        return false;
    const StoredRow row(*rows);
    report(SectionsText, 100.0 * double(rows->integer("IDX")) / double(lastSection + lastCrossing));
    laps.restoreSection(row);
    return true;
}

bool SessionLoad::State::restoreNextCrossing()
{
    if (!nextRow(LineCrossingLogTable))
        return false;
    report(SectionsText,
           100.0 * double(lastSection + rows->integer("IDX")) / double(lastSection + lastCrossing));
    laps.restoreCrossing(StoredRow(*rows));
    return true;
}

bool SessionLoad::State::forNextCar(void (*work)(TCompetitorInfo &car))
{
    if (nextCar < CompetitorList.size()) {
        work(CompetitorList[nextCar++]);
        return true;
    }
    nextCar = 0;
    return false;
}

bool SessionLoad::State::restoreNextCar()
{
    return forNextCar(restoreCar);
}

bool SessionLoad::State::rebuildResults()
{
    LapChanged(-1);
    RebuildLapChart(false);
    restoreFlagPeriods();
    bookFuelOfAllCars();
    return false;
}

/// Of the laps that don't come back themselves.
bool SessionLoad::State::bookNextFuel()
{
    return extent != Extent::Whole && forNextCar([](TCompetitorInfo &car) {
               noteStoredLaps(car, storedLaps(car));
               BookFuelFrom(car);
           });
}

bool SessionLoad::State::findNextSectionBests()
{
    return forNextCar(restoreSectionBests);
}

bool SessionLoad::State::findBestLaps()
{
    RecalculateBestTimes();
    return false;
}

bool SessionLoad::State::findNextLapBests()
{
    return forNextCar([](TCompetitorInfo &car) {
        restoreLapBests(car);
        FindBestRollingLap(car);
    });
}

bool SessionLoad::State::finish()
{
    ChangedResults.fill(true);
    RebuildSectionReferences();
    restoreSessionStatus();
    {
        const LiveScope live;
        SortRunningOrder(); // the rows have each car's place at the end of its own last lap
        MarkChanged(Derived::ClassLeaders);
    }
    for (TCompetitorInfo &car : CompetitorList) {
        UpdateDisplaySnapshot(car);
        UpdateQualifyingOrderFromCrossings(car);
        FormatIntervalAhead(car);
    }
    RankByRollingLaps();
    EnsureAll();
    News.laps = News.positions = News.splits = true;
    host().progress(u"Loaded Session \r\n%1\r\n Load Time: %2"_qs.arg(
        databaseTitle(), durationText(now() - loadStart)));
    return false;
}

SessionLoad::SessionLoad(DateTime StartDateTime, Extent extent)
{
    if (isRunning())
        throw std::logic_error("another session is being loaded");
    AbortRestore = false;
    m_state = std::make_unique<State>(StartDateTime, extent);
}

SessionLoad::~SessionLoad() = default;

bool SessionLoad::isRunning()
{
    return State::running > 0;
}

bool SessionLoad::hasLaps() const
{
    return !m_state || m_state->hasLaps;
}

bool SessionLoad::step()
{
    static constexpr bool (State::*phases[])() = {
        &State::chooseSession,      &State::restoreNextEntry,    &State::restoreNextResult,
        &State::findTeamCar,        &State::restoreNextLap,      &State::beginSections,
        &State::restoreNextSection, &State::restoreNextCrossing, &State::restoreNextCar,
        &State::rebuildResults,     &State::bookNextFuel,        &State::findNextSectionBests,
        &State::findBestLaps,       &State::findNextLapBests,    &State::finish};
    std::unique_ptr<State> state = std::move(m_state); // an error ends it
    if (!state)
        return false;
    QElapsedTimer timer;
    timer.start();
    // A step ends with its phase, since the next one may begin with a long piece.
    do {
        if (!(*state.*phases[state->phase])()) {
            ++state->phase;
            break;
        }
    } while (timer.elapsed() < StepTime);
    if (state->phase == std::size(phases))
        return false;
    m_state = std::move(state);
    return true;
}

void LoadSessionFromDatabase(DateTime StartDateTime, SessionLoad::Extent extent)
{
    SessionLoad load(StartDateTime, extent);
    while (load.step()) {
    }
}
