/*
 * Connects the parts of the program with each other and takes it through its start and its end.
 * The constructor fills the host() callbacks, through which other code reaches the window, the
 * logs, playback and the questions to the user. show() brings settings, windows, timers and the
 * connection up in a fixed order. Closing goes through FormCloseQuery, which may refuse, and then
 * FormClose, which stops the input before it saves and closes files only after that. Saving can be
 * repeated, so a failure can be put to the user and tried again.
 */
#include "MainParts.h"

#include "Alert.h"
#include "DateTimes.h"
#include "DebugLog.h"
#include "Dialogs.h"
#include "DockHost.h"
#include "Guarded.h"
#include "Host.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "ProgramTitle.h"
#include "Registry.h"
#include "Replaying.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "Track.h"
#include "WindowKinds.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QThreadPool>

namespace {

QString versionText()
{
    return ProgramTitle + u' ' + ProgramVersion();
}

} // namespace

MainParts::MainParts()
{
    TfrmMain *const main = &window;
    host().announce = [main](const QString &text) { main->addAnnouncement(text); };
    host().caption = [main](const QString &text) { main->setWindowTitle(text); };
    host().progress = [this, main](const QString &text) {
        setup.showProgress(text);
        // Progress goes to the alert if that is open, else to the title bar, where line breaks and
        // runs of blanks are reduced to single blanks.
        TfrmAlert &alert = TfrmAlert::instance();
        if (alert.isVisible())
            alert.txtAlert->setText(text);
        else
            main->setWindowTitle(text.simplified());
    };
    host().failed = [main](const QString &step, const QString &) {
        main->setWindowTitle(u"Error in "_qs + step);
    };
    // Nobody answers while a burst is being decoded: the text is shown afterwards.
    host().message = [main](const QString &text) {
        QMetaObject::invokeMethod(
            main, [text] { dialogs().message(text); }, Qt::QueuedConnection);
    };
    host().confirm = [](const QString &question) {
        return dialogs().ask({question}) == Answer::Yes;
    };
    host().closeSession = [this] { logs.CloseSession(false); };
    host().mayBeginRun = [this] {
        // Playback may refuse the new run. Only when it agrees does the stored session leave the
        // present one, so a refusal changes nothing there.
        if (!playback.mayBeginRun())
            return false;
        stored.leaveRun();
        return true;
    };
    host().sessionCleared = [this] {
        // Remembered for the session as a whole: saveSession looks at it to keep a replayed
        // session from setting the default lap.
        SessionIsReplayed = FeedIsReplayed;
        input.sessionCleared();
    };
    host().byAndBy = [main](Host::Step step) {
        // Each piece of work gets its own timer, which calls it about every 10 ms until it returns
        // false. The window owns the timer, so work that isn't finished ends with the window.
        auto *timer = new TSVATimer(u"byAndBy"_qs, main);
        // The step is held by a shared pointer, so that copies of the handler share one step and
        // its progress.
        timer->onTimer = [timer, shared = std::make_shared<Host::Step>(std::move(step))] {
            if (!(*shared)())
                delete timer;
        };
        timer->setInterval(10);
        timer->setEnabled(true);
    };

    window.menu.mnuExit.onClick = [main] { main->close(); };
    window.onClose = [this] { FormClose(true); };
}

MainParts::~MainParts()
{
    feed.stop();
    windows.freeAll();
    // The callbacks hold pointers to this object and its window, so none may be left when these
    // are gone.
    host() = {};
}

void MainParts::show()
{
    DebugLog.open(
        changeExtension(DataFilePath,
                        u"_DebugLog_%1.log"_qs.arg(formatDateTime(u"yyyy-MM-dd"_qs, now()))),
        QIODevice::Append);
    registerVersion();
    ResetSessionInfo();
    RMonDecoder.CreateFilters();
    TimeGearDecoder.CreateFilters();
    settings.InitForm();
    const bool isOffline =
        QCoreApplication::arguments().contains(u"-OFFLINE"_qs, Qt::CaseInsensitive);
    // Set before the first ConnectToTimingScoring below, so that a start with -OFFLINE is already
    // known there.
    window.menu.mnuConnecttoTimingScoring.setChecked(!isOffline);
    // These windows are made before the settings and the layout are loaded, so that they are there
    // to be placed.
    for (const WindowKind &kind : windowKinds())
        if (kind.atStart)
            windowFor(kind.name);
    settings.LoadSettings(false);
    window.setVisible(true);
    showVersion();
    help.checkForUpdate();

    input.tmrProcessInput.setEnabled(true);
    display.tmrDisplay.setEnabled(true);
    display.tmrStatus.setEnabled(true); // a window may be shown without being activated
    // Set only now: closing the window earlier in the start asks nothing.
    window.onCloseQuery = [this] { return FormCloseQuery(); };
    templates.loadCheckedLayout();
    feed.ConnectToTimingScoring(false);
    // Comes last, because showing the window may activate it, and that would connect before the
    // settings and the layout are in place.
    window.onActivate = [this] { feed.ConnectToTimingScoring(false); };
}

void MainParts::registerVersion()
{
    SettingsFile file(MainSettingsFile());
    file.setText(u"Application"_qs, u"Version"_qs, ProgramVersion());
    file.update(); // the one beside the program may be read-only
}

void MainParts::showVersion()
{
    TfrmAlert &alert = TfrmAlert::instance();
    alert.AlertText = versionText();
    alert.setTextSize(12);
    alert.resize(window.width() / 3, 80); // the session can be read beside it
    alert.Timer.setInterval(10000);
    alert.Timer.setEnabled(true);
    // Once there are cars the alert stays hidden, as it would lie over their results.
    alert.setVisible(CompetitorList.isEmpty());
}

void MainParts::hideVersion()
{
    TfrmAlert &alert = TfrmAlert::instance();
    // Null while another program is in front; the alert then goes only if there are cars.
    const QWidget *active = QApplication::activeWindow();
    const bool covers = !CompetitorList.isEmpty() || (active && active != &window);
    // The alert is shared, so its text is compared to leave any other message standing.
    if (alert.isVisible() && alert.AlertText == versionText() && covers)
        alert.HideAlert();
}

bool MainParts::FormCloseQuery()
{
    // Read before the first replay(), which halts a running playback for the time of the
    // questions. The second call sets it going again if the program stays open.
    const bool wasPlaying = playback.isPlaying();
    if (wasPlaying)
        playback.replay();
    // The question about unwritten files comes only after the user has agreed to close.
    const bool closes = askToClose() && mayLoseUnwritten();
    if (closes)
        playback.ClosePlaybackFile();
    else if (wasPlaying)
        playback.replay();
    return closes;
}

bool MainParts::askToClose()
{
    const int page = window.pgMaster->currentIndex();
    // The main page cannot be closed by itself, so the question is about the whole program.
    if (page <= 0)
        return dialogs().ask({u"Close Velorin?"_qs}) == Answer::Yes;
    const QString question =
        u"Close Tab %1 (Yes)? or Close Application (All)?"_qs.arg(window.pgMaster->tabText(page));
    const QPointer form = window.pgMaster->formAt(page); // a layout may move the tabs meanwhile
    const Answer answer = dialogs().ask({question, {Answer::Yes, Answer::Cancel, Answer::All}});
    // Yes closes just the tab. The function still returns false then, since only All ends the
    // program.
    if (answer == Answer::Yes && form) {
        form->Undock();
        form->setVisible(false);
    }
    return answer == Answer::All;
}

QStringList MainParts::unwrittenFiles()
{
    QStringList files;
    if (logs.log.hasUnwrittenLines())
        files += u"The log "_qs + logs.log.fileName();
    if (const QString database = stored.unwrittenDatabase(); !database.isEmpty())
        files += u"The database "_qs + database;
    return files;
}

// Asks until nothing is missing or the user decides. OK tries again and looks at the files afresh,
// Cancel returns false and Ignore returns true.
bool MainParts::mayLoseUnwritten()
{
    for (;;) {
        const QStringList files = unwrittenFiles();
        if (files.isEmpty())
            return true;
        const QString question =
            u"NOT written yet - is the disk full, or a file in use?\r\n%1\r\n\r\nOK to try again, "
            u"when there is "
            u"room. "
            "CANCEL to keep the program open, IGNORE to close it and lose what is missing."_qs.arg(
                files.join(u"\r\n"));
        const Answer answer =
            dialogs().ask({question, {Answer::Ok, Answer::Cancel, Answer::Ignore}});
        if (answer != Answer::Ok)
            return answer == Answer::Ignore;
        stored.finishDatabase(); // the log tries it when it is asked
    }
}

void MainParts::endWithoutAsking()
{
    playback.ClosePlaybackFile();
    TfrmDockHost::instance().savesItsPlace = false;
    FormClose(false);
}

void MainParts::FormClose(bool asks)
{
    QElapsedTimer timer;
    const auto tell = [this, &timer](const QString &step) {
        const QString seconds = QString::number(double(timer.elapsed()) / 1000, 'f', 3);
        window.setWindowTitle(u"Velorin closing... "_qs + step + seconds);
    };
    timer.start();
    window.setWindowTitle(u"Velorin closing... Saving settings..."_qs);
    window.onActivate = nullptr; // the end of each question would connect again
    // Lasts to the end of this function: the questions below run the event loop, and the session
    // must not change while it is being saved.
    const InputLoop::Pause nothingIsDecoded(input);
    display.tmrDisplay.setEnabled(false);
    display.tmrStatus.setEnabled(false);
    input.tmrProcessInput.setEnabled(false);
    tell(u"Saving settings... Closing Input - "_qs);
    // Nothing more may arrive from here on, as saveSession decodes what is left and saves the
    // result.
    stopInput();
    tell(u"Input Thread Terminated. "_qs);

    settings.keepFigures();
    // Some windows save their settings when they hear of the end, or are hidden.
    if (asks)
        announceInTurn(Change::Closing);
    const bool savesSettings = asks
        && dialogs().ask({.text = u"Save settings and windows for the next start?"_qs,
                          .proposed = Answer::No})
            == Answer::Yes;
    timer.start();
    // Counts as done when the user doesn't want it, so that save() leaves the settings out and
    // doesn't report them.
    bool areSettingsSaved = !savesSettings;
    // Can be called repeatedly: settings that were saved once are not written again, while the
    // session reports anew what is still missing.
    const auto save = [&] {
        if (!areSettingsSaved) {
            tell(u"Saving settings... Saving Program Settings - "_qs);
            guarded("SaveTemplate", [&] { areSettingsSaved = templates.SaveTemplate(nullptr); });
        }
        leaveDataFolder();
        if (hasUnsavedSession())
            tell(u"Saving settings... Saving Session - "_qs);
        QStringList unsaved = saveSession();
        if (!areSettingsSaved)
            unsaved.prepend(u"Settings NOT saved in "_qs + DataFolder);
        return unsaved;
    };
    // The first save() runs in any case. Without questions the loop ends there, otherwise it goes
    // on as long as something is missing and the user answers Yes.
    for (QStringList unsaved = save(); asks && !unsaved.isEmpty(); unsaved = save())
        if (dialogs().ask({unsaved.join(u"\r\n") + u"\r\n\r\nTry again?"_qs}) != Answer::Yes)
            break;
    closeFiles();
    tell(u"Settings Saved. - "_qs);
    for (Form *form : Form::all())
        if (asks && form != &window)
            form->setVisible(false);
    QCoreApplication::exit(); // quit() would ask the windows again
}

// There is nobody to ask, so what could not be saved is not reported. The wait at the end lets
// jobs in the thread pool finish their files.
void MainParts::endWithoutScreen()
{
    stopInput();
    saveSession();
    closeFiles();
    QThreadPool::globalInstance()->waitForDone();
}

void MainParts::stopInput()
{
    feed.stop();
    relay.stop();
    transfer.download.abort();
}

bool MainParts::hasUnsavedSession() const
{
    return !CompetitorList.isEmpty() && input.SessionNeedsSaving;
}

QStringList MainParts::saveSession()
{
    // A restore or load under way is brought to its end first, so that no half-filled session is
    // saved.
    stored.finishRestore();
    transfer.finishLoad();
    if (!live.takeBack() && stored.isReplacing())
        stored.feedGoesOn();
    // Lines that still wait in the buffer belong to the session. They may also set
    // SessionNeedsSaving, which is why it is looked at only below.
    input.decodeRest();
    guarded("FindOwnDatabase", [this] { session.findOwnDatabase(true); });
    if (hasUnsavedSession()) {
        guarded("SaveSession", [this] {
            session.SaveSessionStream();
            if (!SessionIsReplayed)
                SaveDefaultLap();
        });
    }
    // The outcome is known only when saving has finished, so this must come before savedOutcome().
    session.finishSaving();
    stored.finishDatabase();
    QStringList unsaved;
    if (const Outcome saved = session.savedOutcome(); !saved) {
        unsaved += u"Session NOT saved in %1 %2"_qs.arg(DatabaseFolder, saved.reason);
        // Marks the session as unsaved again, or a second call would pass over it and the user's
        // new try would do nothing.
        input.SessionNeedsSaving = true;
    }
    for (const QString &file : unwrittenFiles())
        unsaved += file + u" is NOT complete"_qs;
    return unsaved;
}

void MainParts::closeFiles()
{
    logs.log.close();
    guarded("CloseSessionDatabase", CloseSessionDatabase);
}
