#pragma once

#include "TickTimer.h"

#include <QString>

class MainParts;

/// The display cycle: twice a second it brings the main window up to date with the session, live
/// or replayed.
class DisplayCycle
{
public:
    explicit DisplayCycle(MainParts &program);

    TSVATimer tmrDisplay;
    TSVATimer tmrStatus;

    void UpdateDisplays();
    void refreshGrids(bool all); ///< "Refresh", "Refresh All"
    QString caption() const;

private:
    void UpdateSessionInfo();

    MainParts &m_program;
    qint32 m_lastTotalLaps = 0;
};
