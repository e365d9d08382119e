#pragma once

#include "SetupHost.h"
#include "SetupPage.h"
#include "WindowKinds.h"

#include <stdexcept>

class Form;

/// Each fills one page of the setup window, when that is first shown.

// ProgramPages.cpp
void buildGeneralPage(SetupPage &page, SetupHost &host);
void buildOptionsPage(SetupPage &page, SetupHost &host);
void buildColorsPage(SetupPage &page, SetupHost &host);
void buildResultsPage(SetupPage &page, SetupHost &host);
// PitStopsPage.cpp
void buildPitStopsPage(SetupPage &page, SetupHost &host);
// DataPages.cpp
void buildFeedPage(SetupPage &page, SetupHost &host);
void buildRestorePage(SetupPage &page, SetupHost &host);
// TrackPages.cpp
void buildTrackEditorPage(SetupPage &page, SetupHost &host);
void buildTrackMapPage(SetupPage &page, SetupHost &host);
// WindowPages.cpp
void buildF1Page(SetupPage &page, SetupHost &host);
void buildF2Page(SetupPage &page, SetupHost &host);
void buildF3Page(SetupPage &page, SetupHost &host);
void buildF4Page(SetupPage &page, SetupHost &host);
void buildTimeCardsPage(SetupPage &page, SetupHost &host);
void buildRunningOrderPage(SetupPage &page, SetupHost &host);
void buildGraphingPage(SetupPage &page, SetupHost &host);
void buildPitStopReportPage(SetupPage &page, SetupHost &host);
void buildDriverPerformancePage(SetupPage &page, SetupHost &host);
void buildStintsPage(SetupPage &page, SetupHost &host);

// What pages share

/// A single window of the list, which lives from now on as long as the program.
template <class Window>
Window &listedWindow(QStringView name)
{
    auto *window = dynamic_cast<Window *>(windowFor(name.toString()));
    if (!window)
        throw std::logic_error("no window " + name.toString().toStdString());
    return *window;
}
MenuItem &mainItem(QStringView name);
void mainChecks(SetupPage &page, std::initializer_list<QStringView> names);
void openWindow(Form &window); ///< from its page
void applyOptions(); ///< every window follows a changed setting

/// One of two texts, by the units that the user has chosen.
Text byUnits(QStringView metric, QStringView imperial);
/// In those units. Fuel figures and speeds depend on it.
TypedValue trackLength();
