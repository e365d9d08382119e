#pragma once

#include "InputPass.h"
#include "TickTimer.h"

#include <QStringList>

class MainParts;

/// Decodes what waits in InputBuffer, every 125 ms and straight on while lines are left, and
/// reacts: announcements, new runs, tracks and layouts, changed cars, refreshes after the burst.
class InputLoop
{
public:
    explicit InputLoop(MainParts &program);

    TSVATimer tmrProcessInput;
    bool InputBusy =
        false; ///< decoding waits: a question is open, or the session is being replaced
    bool SessionNeedsSaving = false; ///< it has run under green or yellow since it was saved
    QStringList QueuedTimeCards; ///< cars with new results

    void ProcessInputBuffer();
    /// A line that does not come from the feed: a stored track definition.
    void ProcessInputLine(const QString &line);

private:
    MainParts &m_program;
    InputPass m_pass;
};
