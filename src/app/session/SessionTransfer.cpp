/*
 * Puts a snapshot in the place of the current session, fetched from another copy or read from a
 * file. Both ways call begin(), which holds the feed back, and then load(), after which a timer
 * drives continueLoad() step by step. The outcome goes to the Loaded callback that came with the
 * source, after end() has let the feed go on. A choice other than a .bin file leaves this path and
 * has m_stored reload from the database.
 */
#include "SessionTransfer.h"

#include "Compression.h"
#include "Dialogs.h"
#include "FeedConnection.h"
#include "FeedSettings.h"
#include "FileWriting.h"
#include "Job.h"
#include "MainWindow.h"
#include "SessionFiles.h"
#include "SessionStore.h"
#include "SnapshotLoad.h"
#include "StartUp.h"
#include "StoredSessions.h"
#include "TextLiterals.h"

#include <QBuffer>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>

namespace {

QString sessionServer()
{
    return SessionServerAddress + u':' + SessionServerPort;
}

} // namespace

// Owns all that one load needs. The order of the members matters: the stream reads from the source
// and the snapshot from the stream, so each is built after what it uses and destroyed before it.
struct SessionTransfer::Load
{
    Load(std::unique_ptr<QIODevice> source, Loaded whenLoaded)
        : compressed(std::move(source)), loaded(std::move(whenLoaded))
    {
    }

    std::unique_ptr<QIODevice> compressed;
    Loaded loaded;
    InflatingDevice stream{*compressed};
    SnapshotLoad snapshot{stream};
};

SessionTransfer::SessionTransfer(TfrmMain &window, const FeedConnection &feed, InputLoop &input,
                                 StoredSessions &stored)
    : m_window(window), m_feed(feed), m_input(input), m_stored(stored)
{
    window.menu.mnuGetSession.onClick = [this] { mnuGetSessionClick(); };
    window.menu.mnuGetSession.hint = u"Request Session Data from Server"_qs;
    window.menu.mnuLoadStream.onClick = [this] { LoadSessionStream(); };
    download.onStatus = [this](const QString &text) { showStatus(text); };
    download.onRequest = [this] {
        m_window.addAnnouncement(
            u"Get Session Requested from server %1 @ %2"_qs.arg(sessionServer(), dateAndTime()));
    };
    download.onEnd = [this](const Outcome &outcome, const QByteArray &snapshot) {
        takeDownload(outcome, snapshot);
    };
    connect(&m_steps, &QTimer::timeout, this,
            [this] { guarded("LoadSessionStream", [this] { continueLoad(); }); });
}

SessionTransfer::~SessionTransfer() = default;

// Must be matched by end() on the way out, whether the download fails or is aborted, or the load
// fails or succeeds; until then the feed waits.
void SessionTransfer::begin()
{
    m_feedWaits.emplace(m_input);
    m_stored.beginReplacing();
}

void SessionTransfer::end()
{
    m_steps.stop();
    m_feedWaits.reset();
    m_stored.endReplacing();
}

// From another copy

void SessionTransfer::mnuGetSessionClick()
{
    // The same menu item starts a download and, while one runs, offers to abort it.
    if (download.isRunning())
        return abortDownload();
    const QString title = u"Get Session"_qs;
    // These are copies that the dialogs edit, so cancelling either one leaves the stored address
    // and port as they were.
    auto [address, port] = m_feed.isRelay()
        ? m_feed.server()
        : FeedServerAddress{SessionServerAddress, SessionServerPort};
    if (!dialogs().inputQuery(title, u"Session Server IP Address"_qs, address)
        || !dialogs().inputQuery(title, u"Session Server Port"_qs, port))
        return;
    SessionServerAddress = address.trimmed();
    SessionServerPort = port.trimmed();
    begin();
    m_window.menu.mnuGetSession.setEnabled(true); // to abort it
    download.start(SessionServerAddress, SessionServerPort);
}

void SessionTransfer::abortDownload()
{
    const QString question =
        u"Get Session in progress. Downloading current session from server: %1\r\n"
        "OK to continue download, ABORT to stop download."_qs.arg(SessionServerAddress);
    if (dialogs().ask({question, {Answer::Ok, Answer::Abort}}) == Answer::Ok
        || !download.isRunning()) // it may have ended meanwhile
        return;
    // This does not call onEnd, so the feed has to be released here.
    download.abort();
    end();
    showStatus(u"Aborted: "_qs + download.figures());
    m_window.addAnnouncement(u"Get Session Aborted @ "_qs + dateAndTime());
}

void SessionTransfer::takeDownload(const Outcome &outcome, const QByteArray &snapshot)
{
    // Told at the end of either outcome. The clock behind the figures runs on after the last byte,
    // so the seconds shown for a processed session include the loading.
    const auto tell = [this](const Outcome &loaded) {
        showStatus(loaded ? u"Processed: "_qs + download.figures() : u"Error"_qs);
        const QString result = loaded
            ? u"Session Processed: "_qs + download.figures()
            : u"Get Session FAILED from %1: %2"_qs.arg(sessionServer(), loaded.reason);
        m_window.addAnnouncement(result + u" @ "_qs + dateAndTime());
    };
    if (!outcome) {
        end();
        return tell(outcome);
    }
    showStatus(u"Received: "_qs + download.figures());
    m_window.addAnnouncement(u"Session Received from: %1 - %2 @ %3"_qs.arg(
        sessionServer(), download.figures(), dateAndTime()));
    // for whoever has to find out why it could not be loaded
    runJob(
        this,
        [path = DataFolder + u"instream.bin"_qs, snapshot] { return writeFile(path, snapshot); },
        [](const Outcome &) {});
    // The download is over, so a click would no longer abort it but begin a second one during the
    // load.
    m_window.menu.mnuGetSession.setEnabled(false);
    auto bytes = std::make_unique<QBuffer>();
    bytes->setData(snapshot);
    bytes->open(QIODevice::ReadOnly);
    const FeedServerAddress source{SessionServerAddress, SessionServerPort};
    // True only if the running feed is itself a relay connection to the very address and port that
    // the snapshot came from.
    const bool isOfFeed = m_feed.isRunning() && m_feed.isRelay() && m_feed.server() == source;
    load(std::move(bytes), {now(), isOfFeed}, tell);
}

/// Its place is in use only while the announcements are hidden, or for as long as this takes.
void SessionTransfer::showStatus(const QString &text)
{
    m_window.showStatus(u"Get Session - "_qs + text);
    m_window.txtAnnouncements->setVisible(m_feedWaits || m_window.lstAnnouncements->isHidden());
}

// From a file

void SessionTransfer::LoadSessionStream()
{
    Dialogs::FileRequest request = sessionFileRequest(u"Load Session"_qs);
    request.isForDatabase = true; // only a snapshot is read here
    // Proposes the .bin beside the session's database, else the file that the program names
    // itself, else nothing.
    if (!QFileInfo::exists(request.name)) // the user hasn't saved one, but the program may have
        request.name = QFileInfo::exists(sessionSnapshotFile()) ? sessionSnapshotFile() : QString();
    request.folder = DatabaseFolder;
    const QString name = dialogs().openFile(request);
    if (name.isEmpty())
        return;
    m_window.setWindowTitle(u"Load Session"_qs);
    m_window.addAnnouncement(u"Session Loading %1 @ %2"_qs.arg(name, dateAndTime()));
    // The start is taken once, after the user has chosen, so the time told leaves out the dialog.
    const auto tellOf = [this, start = now()](const QString &file) {
        return [this, start, file](const Outcome &loaded) {
            const QString result = loaded
                ? u"Session Loaded "_qs + file
                : u"Session NOT Loaded %1: %2"_qs.arg(file, loaded.reason);
            m_window.addAnnouncement(
                u"%1 (%2) @ %3"_qs.arg(result, secondsSince(start), dateAndTime()));
        };
    };
    // The session's own database is reloaded and named in the announcement, not the file picked.
    // The case of the ending does not matter: "RACE.BIN" is a snapshot.
    if (!name.endsWith(u".bin", Qt::CaseInsensitive))
        return m_stored.reloadFromDatabase(tellOf(SessionDatabase.file()));
    auto file = std::make_unique<QFile>(name);
    // Opened before begin(), so a failure has nothing to undo and the feed never waits.
    if (!file->open(QIODevice::ReadOnly))
        return tellOf(name)({false, file->errorString()});
    begin();
    load(std::move(file), {toDateTime(QFileInfo(name).lastModified())}, tellOf(name));
}

// Either way

void SessionTransfer::load(std::unique_ptr<QIODevice> compressed, const SnapshotOrigin &origin,
                           Loaded loaded)
{
    // Takes over the source, which has to be open for reading already. The hook is set before the
    // timer starts, so the first step finds it in place.
    m_load = std::make_unique<Load>(std::move(compressed), std::move(loaded));
    m_load->snapshot.beforeReplacing = [this, origin](const SnapshotParts &parts) {
        return m_stored.beginSnapshot(parts, origin);
    };
    // With an interval of 0 a step runs on each turn of the event loop, which leaves the windows
    // time to react between steps.
    m_steps.start(0);
}

void SessionTransfer::continueLoad()
{
    if (m_load->snapshot.step())
        return;
    // Has to stop before m_load is emptied, as another tick would use it.
    m_steps.stop();
    const Outcome outcome = m_load->snapshot.outcome();
    // The callback is copied out and the load destroyed in this line, which closes the source.
    // m_load is empty before anyone is told.
    const Loaded loaded = std::exchange(m_load, nullptr)->loaded;
    if (!outcome) {
        m_stored.snapshotFailed();
        end();
        return loaded(outcome);
    }
    // The feed is held until m_stored reports that it has adopted the snapshot; only then is
    // success told.
    m_stored.adoptSnapshot([this, loaded, outcome] {
        end();
        loaded(outcome);
    });
}

void SessionTransfer::finishLoad()
{
    m_steps.stop();
    // Noted before the loop, because the remaining steps may end the rebuilding and the answer
    // would then be false.
    m_stored.isIncomplete |= SnapshotLoad::isRebuilding();
    // Runs the steps without the event loop, but only as long as rebuilding lasts. A load that has
    // not reached it, or is past it, is dropped where it stands.
    while (SnapshotLoad::isRebuilding() && m_load && m_load->snapshot.step()) {
    }
    m_load.reset();
}
