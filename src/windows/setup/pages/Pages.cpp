/*
 * Small helpers that the pages share: finding items of the main menu, opening a window beside its
 * page, and applying settings.
 */
#include "Pages.h"

#include "Form.h"
#include "Menu.h"
#include "Model.h"
#include "Places.h"
#include "Shell.h"

// An unknown name throws, so a misspelt one shows as soon as its page is built.
MenuItem &mainItem(QStringView name)
{
    MenuItem *item = shell().mainItem(name.toString());
    if (!item)
        throw std::logic_error("no menu item " + name.toString().toStdString());
    return *item;
}

void mainChecks(SetupPage &page, std::initializer_list<QStringView> names)
{
    for (const QStringView name : names)
        page.check(mainItem(name));
}

void openWindow(Form &window)
{
    if (const Form *main = shell().mainForm(); main && !window.isDocked() && !window.hasPlace()) {
        // To the right: the middle is where the page lies that changes the window.
        const QRect around = main->frameGeometry();
        QRect place = window.WindowPosition();
        place.moveCenter(around.center());
        // Flush with the right edge, unless the window is wider than the main one; then the left
        // edges meet.
        place.moveLeft(std::max(around.left(), around.right() - place.width()));
        window.setWindowPosition(place);
        stepAside(window);
    }
    window.bringUp();
}

void applyOptions()
{
    shell().toggleMenuItem();
}

// Chooses at each call, so it follows a change of units. It keeps only the views, so the texts
// have to outlive it, as literals do.
Text byUnits(QStringView metric, QStringView imperial)
{
    return [=] { return (SessionRecord.MetricUnits ? metric : imperial).toString(); };
}
