#include "ImportCommand.h"

#include "CarTracker.h"
#include "DisplayCycle.h"
#include "FeedConnection.h"
#include "FeedSettings.h"
#include "MainMenu.h"
#include "StoredSessions.h"
#include "TextLiterals.h"
#include "WindowKinds.h"

ImportCommand::ImportCommand(MainMenu &menu, const FeedConnection &feed, InputLoop &input,
                             DisplayCycle &display, StoredSessions &stored)
    : m_feed(feed), m_input(input), m_display(display), m_stored(stored)
{
    menu.mnuImport.onClick = [this] { Import(); };
}

void ImportCommand::Import()
{
    static_cast<TfrmCSVImporter *>(windowFor(u"frmCSVImporter"_qs))
        ->ShowModal(*this, PlaybackFolder);
}

void ImportCommand::setImporting(bool isImporting)
{
    m_display.isImporting = isImporting;
    if (auto *map = static_cast<TfrmCarTracker *>(Form::byName(u"frmCarTracker"_qs)))
        map->DisplayTimer.setEnabled(!isImporting);
}

void ImportCommand::beginImport(const QString &name)
{
    m_stored.beginImport(name);
    m_feedWaits.emplace(m_input);
    setImporting(true);
}

void ImportCommand::endImport(bool isWhole)
{
    setImporting(false);
    m_stored.endImport(isWhole);
    m_feedWaits.reset();
}

bool ImportCommand::hasFeed() const
{
    return m_feed.isRunning();
}
