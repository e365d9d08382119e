#include "MainParts.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QTextStream>

static void print(const MenuItem &menu, const QString &name, QString way, QTextStream &out)
{
    const bool isBar = !menu.parentItem();
    const QString next = isBar ? u"Right "_qs : u"Down "_qs;
    const QString into = isBar ? u"Down "_qs : u"Right "_qs;
    for (const MenuItem *item : menu.items()) {
        if (item->isSeparator() || !item->isVisible() || !item->isEnabled())
            continue;
        if (!item->items().empty())
            print(*item, name + item->caption() + u" > "_qs, way + into, out);
        else if (!item->autoCheck)
            out << name << item->caption() << '\t' << item->shortcut.toString() << '\t' << way
                << "Return\n";
        way += next;
    }
}

/// Prints the commands of the main menu, a line each: name, key, and the keys that lead to it.
int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const MainParts program; // which gives the commands their handlers
    QTextStream out(stdout);
    print(program.window.menu.root, {}, u"Alt "_qs, out);
}
