#include "InputPass.h"

#include "ClearSession.h"
#include "DisplayView.h"
#include "Fuel.h"
#include "Guarded.h"
#include "Host.h"
#include "MissingDatabase.h"
#include "Model.h"
#include "Moments.h"
#include "Registry.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "SessionLoad.h"
#include "SessionStore.h"
#include "Stints.h"
#include "StruckLaps.h"

#include <QElapsedTimer>

namespace {

bool isTrackRecord(QByteArrayView line)
{
    const qsizetype start = std::max(qsizetype(0), line.indexOf('$'));
    const QByteArrayView record = line.sliced(start);
    return record.startsWith("$T") && record.size() > 2
        && QByteArrayView(",\t\xA6").contains(record[2]);
}

/// What the user has corrected of the session so far, which no line tells.
class UserCorrections
{
public:
    UserCorrections()
    {
        for (const TCompetitorInfo &car : std::as_const(CompetitorList)) {
            for (int lap = 0; lap < car.LapList.size(); ++lap)
                if (strikeOf(car.LapList[lap]) == Strike::ByUser)
                    m_struck.emplace_back(car.Number, lap);
            if (!car.OverruledDriver.isEmpty())
                m_drivers.emplace_back(car.Number, car.Driver);
        }
    }
    void repeat() const
    {
        if (m_start > 0)
            StartSetByUser = m_start;
        for (const auto &[number, lap] : m_struck)
            if (const int car = FindOrAddCompetitor(number);
                car >= 0 && CompetitorList[car].LapList.has(lap))
                StrikeLap(CompetitorList[car], lap, Strike::ByUser);
        for (const auto &[number, driver] : m_drivers) {
            const int index = FindOrAddCompetitor(number);
            if (index < 0 || CompetitorList[index].StintList.isEmpty())
                continue;
            TCompetitorInfo &car = CompetitorList[index];
            DynArray<TStint> stints = car.StintList.clone();
            stints.last().DriverName = driver;
            CorrectStints(car, std::move(stints));
        }
    }

private:
    std::vector<std::pair<QString, int>> m_struck;
    std::vector<std::pair<QString, QString>> m_drivers;
    qint32 m_start = StartSetByUser;
};

} // namespace

struct InputPass::Joining
{
    LineBuffer told; ///< since the session began
    UserCorrections corrections;
    SessionLoad load{0, SessionLoad::Extent::Present};
};

InputPass::InputPass(FeedDecoder &rmonitor, FeedDecoder &timegear)
    : m_rmonitor(rmonitor), m_timegear(timegear)
{
}

InputPass::~InputPass() = default;

bool InputPass::decodeLine(Result &result)
{
    if (!InputBuffer.takeLine(m_line))
        return false;
    noteFormat(formatOf(m_line));
    followDatabase(false);
    result = decode(m_line);
    followDatabase(true);
    keepLine();
    return true;
}

/// Where the line has begun a run, its database begins with it. Else a session with results goes on
/// there that began elsewhere.
void InputPass::followDatabase(bool byLine)
{
    const int database = SessionDatabase.generation();
    if (std::exchange(m_database, database) == database)
        return;
    m_keepsLines = (byLine || !hasResults()) && isStartUpDatabase(SessionDatabase.file());
    m_told.clear();
}

void InputPass::keepLine()
{
    constexpr qsizetype MostBytes = 1 << 20; // decoding them again takes a moment
    if (m_keepsLines)
        m_told.append(m_line);
    if (m_told.unread() <= MostBytes)
        return;
    m_keepsLines = false;
    m_told.clear();
}

void InputPass::beginAnew()
{
    m_database = SessionDatabase.generation();
    m_keepsLines = false;
    m_told.clear();
}

bool InputPass::canJoinRun() const
{
    return m_keepsLines && m_database == SessionDatabase.generation();
}

void InputPass::joinRun(const QString &file)
{
    if (!OpenSessionDatabase(file, false))
        return;
    const LiveScope live;
    m_joining = std::make_unique<Joining>();
    m_joining->told.take(m_told);
    ClearModel();
}

bool InputPass::joinStep()
{
    if (!m_joining)
        return false;
    const LiveScope live;
    bool isUnderWay = false;
    if (!guarded("Join run", [&] { isUnderWay = m_joining->load.step(); })) {
        ClearModel();
        leaveDamagedDatabase();
    }
    if (isUnderWay)
        return true;
    const std::unique_ptr<Joining> run = std::move(m_joining);
    SessionDateIsGuessed = false; // the file knows it
    m_rmonitor.sessionReplaced(run->told);
    m_timegear.sessionReplaced(run->told);
    for (QByteArray line; run->told.takeLine(line);)
        decode(line);
    run->corrections.repeat();
    bookFuelOfAllCars(); // some laps were told before the stops of the file were known
    finishBurst();
    return false;
}

void InputPass::serverChanged()
{
    m_isNewServer = true;
}

void InputPass::noteFormat(LineFormat format)
{
    if (format != LineFormat::RMonitor && format != LineFormat::TimeGear)
        return;
    if (std::exchange(m_isNewServer, false) && !m_formats.empty() && !m_formats.contains(format)) {
        const LiveScope live;
        if (!CompetitorList.isEmpty() && host().mayBeginRun()) {
            leaveSession();
            SessionRecord.RunNumber = 0;
            SessionRecord.EventName.clear();
        }
        m_rmonitor.serverChanges();
        m_timegear.serverChanges();
        m_formats.clear();
    }
    m_formats.insert(format);
}

InputPass::Result InputPass::decode(QByteArrayView line)
{
    const LiveScope live;
    LineFormat format = formatOf(line);
    if (format != LineFormat::Own && !TrackDefinitionOverride.isEmpty() && isTrackRecord(line)) {
        line = TrackDefinitionOverride;
        format = formatOf(line); // may be another one than the feed's
    }
    if (beginsConnection(line))
        m_rmonitor.connectionBegins();
    else if (format == LineFormat::RMonitor)
        m_rmonitor.ProcessInput(line);
    else if (format == LineFormat::TimeGear)
        m_timegear.ProcessInput(line);
    return {format, std::exchange(News, {})};
}

bool InputPass::run(int milliseconds, const std::function<bool(const Result &)> &reaction)
{
    const LiveScope live; // once, and for the reactions too
    QElapsedTimer timer;
    timer.start();
    Result result;
    bool decoded = false;
    bool more = true;
    bool goesOn = true;
    // The end of the burst belongs to its time. It will take as long as the last one did.
    const qint64 end = std::max(milliseconds / qint64(4), milliseconds - m_endTime);
    while (more && goesOn && !(decoded && timer.elapsed() >= end)) {
        more = decodeLine(result);
        decoded |= more;
        goesOn = !more || !reaction || reaction(result);
    }
    if (decoded) {
        m_endTime = -timer.elapsed();
        finishBurst();
        m_endTime += timer.elapsed();
    }
    return !more;
}

void leaveSession()
{
    guarded("EndAllStints", EndAllStints);
    finishBurst();
    if (isFlag(SessionRecord.TrackStatus, u"KGYRW"))
        host().closeSession();
    ClearSession();
}
