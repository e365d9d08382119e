#pragma once

#include "DisplayCycle.h"
#include "Exports.h"
#include "FeedConnection.h"
#include "FeedLogs.h"
#include "Help.h"
#include "ImportCommand.h"
#include "InputLoop.h"
#include "LayoutTemplates.h"
#include "LiveRun.h"
#include "MainShell.h"
#include "MainWindow.h"
#include "Options.h"
#include "Playback.h"
#include "ProgramSettings.h"
#include "RMonDecoder.h"
#include "Relay.h"
#include "SessionCommands.h"
#include "SessionTransfer.h"
#include "SetupCommands.h"
#include "StoredSessions.h"
#include "TimeGearDecoder.h"
#include "WindowCommands.h"

/// The running program. Its parts know each other through this; each sets the handlers of its own
/// menu items when it is created.
class MainParts
{
public:
    MainParts();
    ~MainParts();

    TfrmMain window;
    MainShell shell{*this};
    TRMON RMonDecoder;
    TTimeGear TimeGearDecoder;

    FeedLogs logs{*this};
    FeedConnection feed{*this};
    InputLoop input{*this};
    DisplayCycle display{*this};
    Options options{*this};
    ProgramSettings settings{*this};
    LayoutTemplates templates{*this};
    WindowCommands windows{*this};
    SessionCommands session{*this};
    LiveRun live{*this};
    StoredSessions stored{*this};
    SetupCommands setup{*this};
    SessionTransfer transfer{window, feed, input, stored};
    Relay relay{window.menu.mnuRelayServer, feed, input, live};
    Playback playback{window.menu, input, relay.server, feed, stored};
    Exports exports{window};
    ImportCommand importer{window.menu, feed, input, display, stored};
    Help help{window, TimeGearDecoder};

    void show(); ///< the first showing: settings, options, layout, connection
    void endWithoutAsking(); ///< the settings stay as they are
    void endWithoutScreen(); ///< returns when all files are written; no window is shown or hidden
    void showVersion(); ///< in the alert, for a while
    void hideVersion(); ///< once it lies over the cars' results or another window

private:
    void registerVersion();
    bool FormCloseQuery();
    bool askToClose();
    QStringList unwrittenFiles();
    bool mayLoseUnwritten(); ///< or there is nothing to lose; else the program stays
    void FormClose(bool asks); ///< in order: input, settings, session, database
    void stopInput();
    bool hasUnsavedSession() const;
    QStringList saveSession(); ///< what could not be written; it can be called again
    void closeFiles();
};
