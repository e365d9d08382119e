#include "Dialogs.h"
#include "MainParts.h"
#include "Shortcuts.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QCoreApplication::setOrganizationName(u"Velorin"_qs);
    QCoreApplication::setApplicationName(u"Velorin"_qs);
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false); // the main window ends the program
    if (!EnsureSingleInstance() || !PrepareDataFolder())
        return 1;
    installShortcuts();
    MainParts program;
    program.show();
    return QApplication::exec();
}
