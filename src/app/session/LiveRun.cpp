#include "LiveRun.h"

#include "CarSettings.h"
#include "ClearSession.h"
#include "Flags.h"
#include "Fuel.h"
#include "Guarded.h"
#include "Host.h"
#include "MainParts.h"
#include "Model.h"
#include "Replaying.h"
#include "SessionAside.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "UnstoredTime.h"

namespace {

/// What the user has set for all cars, and which stops count.
using FuelSettings = std::pair<QByteArray, std::chrono::milliseconds>;

FuelSettings fuelSettings()
{
    QFile file(DataFolder + u"FuelEconomy.ini"_qs);
    return {file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray(), MinimumPitStopTime};
}

} // namespace

struct LiveRun::Waiting
{
    RunIdentity identity;
    QString databaseFile;
    RMonMemory rmonitor;
    TimeGearMemory timegear;
    bool needsSaving, isIncomplete, isRankedByLaps;
    FuelSettings fuelSettings;
    QString shown;
    SessionAside session = {};
};

LiveRun::LiveRun(MainParts &program) : m_program(program) {}

LiveRun::~LiveRun() = default;

bool LiveRun::ranksByLaps() const
{
    return m_program.RMonDecoder.InputFilters[TRMON::LapRank].checked;
}

RunIdentity LiveRun::identity() const
{
    if (m_waiting)
        return m_waiting->identity;
    const bool isNone = CompetitorList.isEmpty() && !m_program.feed.isRunning();
    return isNone ? RunIdentity() : RunIdentity::present();
}

QString LiveRun::databaseFile() const
{
    return m_waiting ? m_waiting->databaseFile : SessionDatabase.file();
}

void LiveRun::makeWay(const QString &other)
{
    leaveShownSession();
    if (!m_waiting) {
        guarded("FindOwnDatabase", [this] { m_program.session.findOwnDatabase(true); });
        guarded("Note that the run waits", [this] { noteWaiting(); });
        m_program.logs.holdLines();
        m_waiting.reset(new Waiting{
            .identity = identity(),
            .databaseFile = SessionDatabase.file(),
            .rmonitor = m_program.RMonDecoder.followFeed(),
            .timegear = m_program.TimeGearDecoder.followFeed(),
            .needsSaving = std::exchange(m_program.input.SessionNeedsSaving, false),
            .isIncomplete = std::exchange(m_program.stored.isIncomplete, false),
            .isRankedByLaps = ranksByLaps(),
            .fuelSettings = fuelSettings(),
        });
    }
    m_waiting->shown = other;
    m_program.templates.followTrackKind();
    m_program.session.sessionLeft();
}

/// When the run is over, the feed only repeats what is stored.
void LiveRun::noteWaiting() const
{
    const bool hasFile = SessionDatabase.isOpen() && !isStartUpDatabase(SessionDatabase.file());
    if (hasFile && m_program.feed.isRunning() && !isFlag(SessionRecord.TrackStatus, u"KC"))
        noteUnstoredTime({now(), m_program.logs.log.fileName()});
}

void LiveRun::tellUnstoredLaps() const
{
    std::optional<UnstoredTime> time;
    guarded("Find unstored laps", [&time] { time = takeUnstoredTime(); });
    if (!time)
        return;
    const auto text = [](const QDateTime &moment) { return moment.toString(u"h:mm:ss"_qs); };
    host().announce(u"Laps from %1 to %2 are missing in %3: another session was shown when the "
                    "program ended. The log %4 has them (Replay > Load File)"_qs.arg(
                        text(fromDateTime(time->start)),
                        text(m_program.logs.log.lastFormerLine(time->log)), SessionDatabase.file(),
                        time->log));
}

void LiveRun::comeBack()
{
    if (!takeBack())
        return;
    m_program.session.sessionLeft();
    m_program.options.setTeamCar();
    m_program.options.updateBests(); // the user may have changed their options meanwhile
    m_program.session.showSession();
}

bool LiveRun::takeBack()
{
    m_program.playback.ClosePlaybackFile();
    if (!m_waiting)
        return false;
    leaveShownSession();
    const std::unique_ptr<Waiting> run = std::move(m_waiting);
    run->session.comeBack();
    guarded("Forget that the run waited", takeUnstoredTime);
    m_program.RMonDecoder.followFeed(run->rmonitor);
    m_program.TimeGearDecoder.followFeed(run->timegear);
    if (run->isRankedByLaps != ranksByLaps()) // the user has changed it meanwhile
        m_program.RMonDecoder.ToggleFilters(TRMON::LapRank);
    // Likewise. Otherwise the fuel stays as it was: he may have corrected what a car has used.
    if (run->fuelSettings != fuelSettings()) {
        for (TCompetitorInfo &car : CompetitorList)
            loadFuelFigures(car);
        bookFuelOfAllCars();
    }
    m_program.input.SessionNeedsSaving = run->needsSaving;
    m_program.stored.isIncomplete = run->isIncomplete;
    m_program.logs.releaseLines();
    return true;
}

/// Its files keep it, unless it is a replay that was left before the first lap.
void LiveRun::leaveShownSession()
{
    m_program.session.finishSaving();
    const bool isEmptyReplay = std::exchange(SessionIsReplayed, false) && !hasResults();
    if (!m_waiting)
        return;
    const QString file = SessionDatabase.file();
    ClearModel();
    SessionDatabase.close();
    if (isEmptyReplay && !file.isEmpty())
        SessionDatabase.discard(file);
    m_program.stored.isIncomplete = false;
}

QString LiveRun::notice() const
{
    const bool isThere = m_waiting && (m_program.feed.isRunning() || m_waiting->identity.hasBegun);
    if (!isThere)
        return {};
    return m_waiting->shown.toUpper()
        + (m_program.stored.isReplacing() ? u" IS LOADING"_qs
                                          : u" - Ctrl+N returns to the live run"_qs);
}
