#include "WindowCommands.h"

#include "ClockWindow.h"
#include "FormSettings.h"
#include "MainParts.h"
#include "Places.h"
#include "TextLiterals.h"
#include "TimeCards.h"
#include "WindowKinds.h"
#include "WindowList.h"

#include <QGuiApplication>
#include <QScreen>

namespace {

/// As the menu "Windows" lists it: "frmFlagTimes" is "FlagTimes".
QString shortName(const Form &form)
{
    const QString name = form.name();
    return name.startsWith(u"frm"_qs) ? name.mid(3) : name;
}

bool isFloating(const Form &form)
{
    return form.isVisible() && !form.isDocked();
}

/// Also the hidden and the docked ones: they float there later.
void bringAllBack()
{
    for (Form *form : Form::all())
        fitOntoDesktop(*form);
}

void bringUpWindow(const QString &name)
{
    for (Form *form : Form::all())
        if (shortName(*form) == name) {
            form->bringUp();
            KeepFormOnScreen(*form);
        }
}

} // namespace

WindowCommands::WindowCommands(MainParts &program) : m_program(program)
{
    listWindows();
    MainMenu &menu = program.window.menu;
    for (const WindowKind &kind : windowKinds()) // one without an item has the name of the root
        if (MenuItem *item = menu.root.findByName(kind.menuItem); item && item != &menu.root)
            item->onClick = [this](MenuItem *sender) { togglePopUps(sender); };
    menu.mnuTimeCard.onClick = DisplayTimeCard;
    menu.mnuCompare2Laps.onClick = compareOnLastTimeCard;
    menu.mnuUndockAll.onClick = [this] { undockAll(); };
    menu.mnuCloseAllPopups.onClick = [this] { closeAllPopups(); };
    menu.mnuOpenAllPopups.onClick = [this] { openAllPopups(); };
    menu.est1.onClick = AlignClocksToTrackMap;
    menu.mnuWindows.onClick = [this] { updateWindowsList(); };
    menu.mnuResetWindowLocations.onClick = bringAllBack;
    followScreens();
}

/// A monitor that goes leaves its windows as strips at the edge of the next one.
void WindowCommands::followScreens()
{
    m_newScreens.setSingleShot(true);
    m_newScreens.setInterval(1000); // the desktop moves them first
    m_newScreens.callOnTimeout(bringAllBack);
    const auto restart = [this] { m_newScreens.start(); };
    const auto follow = [this, restart](const QScreen *screen) {
        QObject::connect(screen, &QScreen::geometryChanged, &m_newScreens, restart);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    QObject::connect(qApp, &QGuiApplication::screenAdded, &m_newScreens, follow);
    QObject::connect(qApp, &QGuiApplication::screenRemoved, &m_newScreens, restart);
}

void WindowCommands::togglePopUps(MenuItem *sender)
{
    const WindowKind &kind = *windowKind(sender->name);
    Form *form = kind.numbered ? openNumbered(kind) : windowFor(kind.name);
    const bool isInPanel = form->isDocked() && !form->dockSite()->hasTabs();
    const bool isInView = form->isVisible() && !form->isMinimized() && !form->isCovered();
    if (kind.toggles && !kind.numbered && isInView && (isInPanel || !form->isDocked()))
        return form->setVisible(false);
    form->bringUp();
}

/// First those behind other tabs: each would else come to the front of them, and refresh for that.
void WindowCommands::undockAll()
{
    for (const bool withSeenOnes : {false, true})
        for (Form *form : Form::all())
            if (form->isDocked() && form->dockSite() != m_program.window.pnlTrackMap
                && (withSeenOnes || !form->isVisible()))
                form->Undock();
}

void WindowCommands::closeAllPopups()
{
    freeTimeCards();
    for (const WindowKind &kind : windowKinds())
        if (kind.numbered && kind.numbered->endsWithCloseAll)
            freeWindows(kind);
    for (Form *form : Form::all())
        if (form != &m_program.window && isFloating(*form))
            form->setVisible(false);
}

void WindowCommands::openAllPopups()
{
    for (const WindowKind &kind : windowKinds()) {
        if (kind.numbered && windowsOf(kind).empty())
            openNumbered(kind);
        else if (!kind.numbered && !kind.menuItem.isEmpty())
            windowFor(kind.name)->bringUp();
    }
}

void WindowCommands::freeAll()
{
    // A window may take others with it.
    const auto isPopUp = [this](const Form *form) { return form != &m_program.window; };
    for (;;) {
        const auto last = std::find_if(Form::all().rbegin(), Form::all().rend(), isPopUp);
        if (last == Form::all().rend())
            return;
        delete *last;
    }
}

void WindowCommands::updateWindowsList()
{
    MenuItem &menu = m_program.window.menu.mnuWindows;
    for (MenuItem *item : menu.newItems())
        delete item;
    for (Form *form : Form::all())
        if (isFloating(*form) && form != &m_program.window)
            menu.addCommand(shortName(*form), [name = shortName(*form)] { bringUpWindow(name); });
}
