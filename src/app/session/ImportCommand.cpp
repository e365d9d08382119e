#include "ImportCommand.h"

#include "CarTracker.h"
#include "DisplayCycle.h"
#include "FeedConnection.h"
#include "FeedSettings.h"
#include "LineBuffer.h"
#include "MainMenu.h"
#include "SessionCommands.h"
#include "Shell.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

ImportCommand::ImportCommand(MainMenu &menu, FeedConnection &feed, InputLoop &input,
                             DisplayCycle &display, SessionCommands &session)
    : m_menu(menu), m_feed(feed), m_input(input), m_display(display), m_session(session)
{
    menu.mnuImport.onClick = [this] { Import(); };
}

void ImportCommand::Import()
{
    m_feedWaits.emplace(m_input);
    runDisplay(false);
    static_cast<TfrmCSVImporter *>(windowFor(u"frmCSVImporter"_qs))
        ->ShowModal(*this, PlaybackFolder);
}

void ImportCommand::runDisplay(bool runs)
{
    m_display.tmrDisplay.setEnabled(runs);
    if (auto *map = static_cast<TfrmCarTracker *>(Form::byName(u"frmCarTracker"_qs)))
        map->DisplayTimer.setEnabled(runs);
}

void ImportCommand::beginImport(const QString &name)
{
    m_session.beginImport(name);
}

void ImportCommand::endImport(bool isWhole)
{
    m_hasImported = isWhole;
    m_session.endImport(isWhole);
}

bool ImportCommand::isFeedWanted() const
{
    return m_menu.mnuConnecttoTimingScoring.isChecked();
}

/// The lines of the feed don't belong into an imported session. Those that wait are in the log.
void ImportCommand::importerClosed()
{
    if (std::exchange(m_hasImported, false)) {
        if (isFeedWanted()) {
            m_menu.mnuConnecttoTimingScoring.setChecked(false);
            m_feed.ConnectToTimingScoring(true);
            shell().addAnnouncement(u"The feed is disconnected for the imported session."_qs);
        }
        InputBuffer.clear();
    }
    m_feedWaits.reset();
    runDisplay(true);
}
