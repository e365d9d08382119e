/*
 * Connects the setup window with the rest of the program. The constructor registers how the window
 * is made and lets three menu items open it, each at its own page; afterwards the window calls
 * back through the SetupHost methods, which pass its wishes on to the feed, the templates, the
 * session and the stored data. The only state kept here is the progress text.
 */
#include "SetupCommands.h"

#include "Dialogs.h"
#include "MainParts.h"
#include "Model.h"
#include "Setup.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

#include <QFileInfo>
#include <QListWidget>

SetupCommands::SetupCommands(MainParts &program) : m_program(program)
{
    // Without a menu item in its row, no layout opens or closes it under the user's hands.
    const QString name = u"frmSetup"_qs;
    // The maker holds this object's address, so the object has to outlive the registered window
    // kind.
    windowKinds().push_back({.name = name, .create = [this] { return new TfrmSetup(*this); }});
    // The handlers run long after the constructor, hence the copied name. The page is only a view:
    // its text has to live as long as the menu does.
    const auto opens = [name](QStringView page) {
        // The unchecked cast relies on the entry above making a TfrmSetup under this name.
        return [name, page] { static_cast<TfrmSetup *>(windowFor(name))->open(page); };
    };
    MainMenu &menu = program.window.menu;
    menu.mnuConfig.onClick = opens({});
    menu.mnuTrackEditor.onClick = opens(TfrmSetup::tabTrackEditor);
    menu.mnuSetFuelEconomy.onClick = opens(TfrmSetup::tabPitStops);
}

SetupHost::Parts SetupCommands::parts()
{
    TfrmMain &window = m_program.window;
    return {m_program.RMonDecoder, m_program.TimeGearDecoder, window.results,
            window.sections,       *window.lstAnnouncements,  window.AnnouncementColor};
}

SetupHost::Server SetupCommands::server()
{
    const auto [address, port] = m_program.feed.chosenServer();
    return {address, port};
}

void SetupCommands::setServer(const Server &server)
{
    m_program.feed.chooseServer({server.address, server.port});
}

SetupHost::Connection SetupCommands::connection() const
{
    // This comes before the state is looked at: a feed that runs without being connected counts as
    // Trying, one that doesn't run as Off.
    if (!m_program.feed.isRunning())
        return Connection::Off;
    return m_program.feed.state() == FeedConnection::State::Connected ? Connection::Connected
                                                                      : Connection::Trying;
}

void SetupCommands::setConnected(bool wanted)
{
    // DisplayCycle reads this tick to decide whether a missing connection deserves a warning, so
    // it has to follow the wish from here as well.
    m_program.window.menu.mnuConnecttoTimingScoring.setChecked(wanted);
    m_program.feed.ConnectToTimingScoring(!wanted); // who connects here is not asked where to
}

/// At the next start the layout's template has the last word on the windows' options.
bool SetupCommands::saveProgramSettings()
{
    const QString layout = m_program.templates.fileInUse();
    const QString question =
        u"The windows take their options and places from the layout %1. Save them there, too?"_qs
            .arg(QFileInfo(layout).fileName());
    // When the main settings file itself is in use there is nothing to ask. After a Yes the result
    // is that of SaveTemplate(), and the call below is not reached.
    if (layout != MainSettingsFile() && dialogs().ask({question}) == Answer::Yes)
        return m_program.templates.SaveTemplate(nullptr);
    return m_program.settings.saveProgramSettings();
}

void SetupCommands::SetSessionCode(const QString &filter)
{
    m_program.session.SetSessionCode(filter);
}

void SetupCommands::setAverageLaptime(double seconds)
{
    m_program.options.setAverageLaptime(TeamCarRecord().Number, seconds);
}

void SetupCommands::restoreSession()
{
    m_program.stored.restoreSession(true);
}

void SetupCommands::selectSession(DateTime start)
{
    // Only a failure writes the progress text; after a success it stays as it was. The callback
    // uses this object, which must still exist when the loading reports.
    const auto tell = [this](const Outcome &loaded) {
        if (!loaded)
            m_progress = u"Session NOT restored: "_qs + loaded.reason;
    };
    m_program.stored.reloadFromDatabase(tell, start);
}
