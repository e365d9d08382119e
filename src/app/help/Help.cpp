/*
 * Serves the help menu: opens pages of the configured web site, shows the about box, tells of an
 * update, and packs and sends a bug report. The report goes in steps: settings and questions
 * first, then a job that makes the archive, then send() with a second job for the upload. The
 * outcome of each job decides on the next step, and where sending isn't possible or fails, the
 * user is asked to send the archive by hand.
 */
#include "Help.h"

#include "Alert.h"
#include "Dialogs.h"
#include "Job.h"
#include "LogUpload.h"
#include "MainWindow.h"
#include "ProgramTitle.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeGearDecoder.h"
#include "Updater.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

namespace {

void openWebPage(const QString &page)
{
    QString site = SettingsFile(MainSettingsFile()).text(u"Help"_qs, u"WebSite"_qs).trimmed();
    if (site.isEmpty())
        return dialogs().message(
            u"The setting [Help] WebSite is missing in %1."_qs.arg(MainSettingsFile()));
    // The page is simply appended, so a site without a final slash would run into "maps/".
    if (!page.isEmpty() && !site.endsWith(u'/'))
        site += u'/';
    // Settings are passed around, and the shell would open a program as well.
    const QUrl address(site + page);
    // A site entered without its scheme is refused here too: QUrl takes it for a path and finds no
    // host.
    if (address.host().isEmpty() || (address.scheme() != u"http" && address.scheme() != u"https"))
        return dialogs().message(u"The setting [Help] WebSite is no http or https address."_qs);
    QDesktopServices::openUrl(address);
}

void askToSendByHand(const QString &archive, const QString &supportAddress)
{
    const QString receiver = supportAddress.isEmpty()
        ? u"your support contact (the setting [BugReport] SupportAddress is missing)"_qs
        : supportAddress;
    dialogs().message(u"Please Send file:%1 to %2. Thank you."_qs.arg(archive, receiver));
}

} // namespace

Help::Help(TfrmMain &window, const TTimeGear &timegear) : m_window(window), m_timegear(timegear)
{
    MainMenu &menu = window.menu;
    menu.mnuAbout.onClick = [this] { DisplayAbout(); };
    menu.mnuPackagefilesforDorrin.onClick = [this] { PackageAndSendFiles(); };
    const std::pair<MenuItem &, QString> pages[] = {
        {menu.mnuLaunchHomePage, {}},
        {menu.mnuLaunchMaps, u"maps/"_qs},
        {menu.mnuLaunchLogfiles, u"Logfiles/"_qs},
        {menu.mnuLaunchDocumentation, u"velorin/documentation/"_qs}};
    // Each handler gets its own copy of the path, since the array ends with this constructor. The
    // empty path of the home page opens the site itself.
    for (const auto &page : pages)
        page.first.onClick = [path = page.second] { openWebPage(path); };
}

void Help::checkForUpdate()
{
    askForUpdate(*this, [this](const TBrivoUpdater &updater) {
        if (!updater.NeedUpdate())
            return;
        const QString sentence = updater.notice() + u'.';
        m_updateNotice = u" ***%1***"_qs.arg(updater.notice());
        m_window.addAnnouncement(sentence);
        // An alert that is on screen keeps its text and gets the sentence below it, with two more
        // text heights of room.
        if (TfrmAlert &alert = TfrmAlert::instance(); alert.isVisible()) {
            alert.txtAlert->setText(alert.txtAlert->text() + u'\n' + sentence);
            alert.resize(alert.width(),
                         alert.height() + 2 * alert.txtAlert->fontMetrics().height());
        }
    });
}

void Help::DisplayAbout()
{
    TfrmAlert &alert = TfrmAlert::instance();
    alert.HideAlert();
    // An updater window that exists is brought up in place of the about box.
    if (Form *updater = Form::byName(u"frmUpdater"_qs)) {
        updater->centerIn(m_window.frameGeometry());
        return updater->bringUp();
    }
    // Which record types the decoder takes, for whoever is asked for help
    QString boxes, checks;
    // Two characters per filter in both strings, so that they can be read in columns: three
    // filters with the middle one off give "000102" over "010001".
    for (size_t index = 0; index < m_timegear.InputFilters.size(); ++index) {
        boxes += QString::number(index).rightJustified(2, u'0');
        checks += m_timegear.InputFilters[index].checked ? u"01" : u"00";
    }
    alert.AlertText = u"%1 %2\r\nLive timing and scoring analysis\r\n%3\r\n%4"_qs.arg(
        ProgramTitle, ProgramVersion(), boxes, checks);
    alert.setTextSize(12);
    alert.imgAlert->show();
    // Measured after setTextSize(), as the window's size follows from the font: the row of indexes
    // sets the width, the four lines of AlertText the height.
    const QFontMetrics metrics = alert.txtAlert->fontMetrics();
    alert.resize(metrics.horizontalAdvance(boxes) + 60, metrics.lineSpacing() * 4 + 60);
    alert.Timer.setInterval(10000);
    alert.Timer.setEnabled(true);
    alert.setVisible(true);
}

void Help::PackageAndSendFiles()
{
    m_window.addAnnouncement(u"Packaging configuration and log files."_qs);
    // Read once and passed on to send(), so the archive's name and the upload rest on the same
    // settings. This may already ask the user about the password.
    const BugReportSettings settings = readBugReportSettings();
    const QString archive = bugReportArchive(settings.installation);
    std::vector<ArchiveFile> files = bugReportFiles();
    std::ranges::copy(askForLogs(), std::back_inserter(files));
    // The job works on copies of the name and the list and doesn't touch this object; messages are
    // left to the second function.
    runJob(
        this, [archive, files] { return createArchive(archive, files); },
        [this, archive, settings](const Outcome &packed) {
            if (!packed)
                return dialogs().message(u"%1 NOT created: %2"_qs.arg(archive, packed.reason));
            m_window.addAnnouncement(archive + u" archive created."_qs);
            send(archive, settings);
        });
}

void Help::send(const QString &archive, const BugReportSettings &settings)
{
    if (settings.ftp.host.isEmpty()) {
        m_window.addAnnouncement(
            u"File %1 NOT Sent. The setting [BugReport] HostName is missing."_qs.arg(archive));
        return askToSendByHand(archive, settings.supportAddress);
    }
    // The password was left empty in this case, and no connection is tried. The archive stays on
    // the disk for sending by hand.
    if (!settings.isPasswordForHost) {
        m_window.addAnnouncement(u"File %1 NOT Sent. The password in %2 is not for %3."_qs.arg(
            archive, bugReportPasswordFile(), settings.ftp.host));
        return askToSendByHand(archive, settings.supportAddress);
    }
    m_window.addAnnouncement(u"Sending "_qs + archive);
    // Copies what it needs, because both parameters are references that may end before the upload
    // does.
    runJob(
        this, [=] { return uploadArchive(archive, settings.ftp, settings.folder); },
        [this, archive, support = settings.supportAddress](const TransferOutcome &sent) {
            // The reason is shown after a success as well as after a failure.
            m_window.addAnnouncement(sent.reason);
            if (!sent)
                askToSendByHand(archive, support);
            else if (dialogs().ask({u"File sent. Thank you.\r\nDelete archive?"_qs}) == Answer::Yes)
                QFile::remove(archive);
        });
}
