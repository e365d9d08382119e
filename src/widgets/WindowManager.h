#pragma once

#include "Form.h"
#include "Menu.h"
#include "TickTimer.h"

class DesktopMap;

/// A scaled map of the desktop with a live picture of every floating window. A picture can be
/// dragged: its window follows. A double-click makes the window fill its monitor, and back.
class TfrmWindowManager : public Form
{
    Q_OBJECT

public:
    TfrmWindowManager();

    Menu MainMenu;
    MenuItem mnuRefreshDisplay, mnuWindows;
    MenuItem mnuCascadeWindows, mnuStackWindows, mnuCenterWindows, mnuRestoreMinimized;
    TSVATimer tmrRefreshDisplay;

    void LoadSettings(const SettingsFile &settings) override;

    void RefreshDisplay();
    void ToggleFullScreenMode(Form &form);
    /// Brings a window to the front and lets its picture blink.
    void SelectWindow(const QString &name);

protected:
    void FormShow() override;
    void FormHide() override {}
    void FormActivate() override { RefreshDisplay(); }

private:
    void buildMenu();
    void setRefreshRate();

    DesktopMap *m_map;
};
