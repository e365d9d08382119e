#include "Dialogs.h"
#include "EndSignals.h"
#include "Host.h"
#include "MainParts.h"
#include "OtherCopy.h"
#include "PrimaryMap.h"
#include "ProgramTitle.h"
#include "Shortcuts.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "Transfer.h"

#include <QApplication>

#include <malloc.h>

constexpr int MostTimeAtEnd = 5000; ///< milliseconds for what is being sent

int main(int argc, char **argv)
{
    // Whichever thread has taken memory for lines of the feed, the session grows into it later.
    mallopt(M_ARENA_MAX, 1);
    QCoreApplication::setOrganizationName(u"Velorin"_qs);
    QCoreApplication::setApplicationName(u"Velorin"_qs);
    QApplication application(argc, argv);
    // Qt would take a closed question for the last window. MainParts ends the program.
    QApplication::setQuitOnLastWindowClosed(false);
    // Until there is a main window: where the data lies may need an answer.
    host().message = [](const QString &text) { dialogs().message(text); };
    host().confirm = [](const QString &question) {
        return dialogs().ask({question}) == Answer::Yes;
    };
    host().showOtherCopy = callOtherCopy;
    if (!EnsureSingleInstance()) {
        dialogs().message(
            u"Please close any other copies of %1 and then restart the software."_qs.arg(
                ProgramTitle));
        return 1;
    }
    if (!PrepareDataFolder())
        return 1;
    installShortcuts();
    MainParts program;
    bool hasEnded = false; // perhaps while a question of the start is open
    onEndSignal(&program.window, [&program, &hasEnded] {
        program.endWithoutAsking();
        hasEnded = true;
    });
    const ForcedExit screenIsGone([&program] {
        endTransfersWithin(MostTimeAtEnd);
        program.endWithoutScreen();
    });
    onCallOfOtherCopy(&program.window, [&program] { program.window.bringUp(); });
    program.show();
    QTimer::singleShot(0, askForMissingMap); // the feed is logged and decoded meanwhile
    const int result = hasEnded ? 0 : QApplication::exec();
    endTransfersWithin(MostTimeAtEnd);
    return result;
}
