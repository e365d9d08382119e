#include "WindowList.h"

#include "Alert.h"
#include "DockHost.h"
#include "FlagTimes.h"
#include "TextLiterals.h"
#include "WindowKinds.h"
#include "WindowManager.h"

void listWindows()
{
    // In the order in which they are created
    windowKinds() = {
        {.name = u"frmDockHost"_qs, .create = [] { return &TfrmDockHost::instance(); }},
        {.name = u"frmAlert"_qs, .create = [] { return &TfrmAlert::instance(); }},
        {.name = u"frmFlagTimes"_qs,
         .menuItem = u"mnuFlagTimes"_qs,
         .changes = Change::Tick | Change::Cleared,
         .create = [] { return new TfrmFlagTimes; }},
        {.name = u"frmWindowManager"_qs,
         .menuItem = u"mnuWindowManager"_qs,
         .toggles = false,
         .create = [] { return new TfrmWindowManager; }},
    };
}
