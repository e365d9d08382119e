#pragma once

#include "Form.h"
#include "Menu.h"
#include "TickTimer.h"

/// A scaled map of the desktop with a live picture of every floating window, which can be dragged
/// to its place.
class TfrmWindowManager : public Form
{
    Q_OBJECT

public:
    TfrmWindowManager();

    void RefreshDisplay();
    void cascade();
    void stack();
    void center();
    void restoreMinimized();

protected:
    void FormShow() override;

private:
    class Desktop;
    Desktop *m_desktop;
    Menu m_menu;
    TSVATimer m_timer;
};
