#pragma once

#include "CSVImporter.h"
#include "InputLoop.h"

#include <optional>

class DisplayCycle;
class FeedConnection;
class MainMenu;
class StoredSessions;

/// File > Import: the program's side of the importer.
class ImportCommand : public ImportHost
{
public:
    ImportCommand(MainMenu &menu, const FeedConnection &feed, InputLoop &input,
                  DisplayCycle &display, StoredSessions &stored);

private:
    void Import();
    void setImporting(bool isImporting);
    void beginImport(const QString &name) override;
    void endImport(bool isWhole) override;
    bool hasFeed() const override;

    const FeedConnection &m_feed;
    InputLoop &m_input;
    DisplayCycle &m_display;
    StoredSessions &m_stored;
    std::optional<InputLoop::Pause> m_feedWaits; ///< while it imports
};
