/*
 * Filters key presses for the whole application and clicks the menu item that has the key. The
 * search climbs from the focused widget through its parents and ends at the main window's menu. A
 * widget that claims the key for editing keeps it.
 */
#include "Shortcuts.h"

#include "Form.h"
#include "Menu.h"
#include "Shell.h"

#include <QApplication>
#include <QKeyEvent>

namespace {

bool editsWith(QWidget *widget, const QKeyEvent &press)
{
    QKeyEvent question(QEvent::ShortcutOverride, press.key(), press.modifiers(), press.text());
    // A new event counts as accepted; without this, each key would seem to be one that the widget
    // edits with.
    question.ignore();
    QApplication::sendEvent(widget, &question);
    return question.isAccepted();
}

MenuItem *itemFor(const QKeySequence &key, const QWidget *focused)
{
    const auto ask = [&key](const Menu *menu) { return menu ? menu->itemFor(key) : nullptr; };
    for (const QWidget *widget = focused; widget; widget = widget->parentWidget()) {
        if (MenuItem *item = ask(popupMenu(*widget)))
            return item;
        const auto *form = qobject_cast<const Form *>(widget);
        if (MenuItem *item = form ? ask(form->mainMenu) : nullptr)
            return item;
        if (widget->isWindow() && (!form || form->isModal()))
            return nullptr; // a question: what opens now would lie behind it
    }
    const Form *main = shell().mainForm();
    return main ? ask(main->mainMenu) : nullptr;
}

class KeyHandler : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || !object->isWidgetType())
            return false;
        // The key is offered to the focused widget first, then to its parents. The application's
        // focus may have stayed behind in another window.
        auto *widget = static_cast<QWidget *>(object);
        const QWidget *focused = widget->window()->focusWidget();
        if ((focused && focused != widget) || QApplication::activePopupWidget())
            return false;
        const auto &press = static_cast<const QKeyEvent &>(*event);
        // Digits and signs on the keypad carry an extra modifier, which would keep them from
        // matching a shortcut given without it.
        const QKeyCombination key(press.modifiers() & ~Qt::KeypadModifier, Qt::Key(press.key()));
        MenuItem *item = itemFor(QKeySequence(key), widget);
        // The widget is asked only when an item was found, so other keys cause no additional
        // event.
        if (!item || editsWith(widget, press))
            return false;
        item->click();
        return true;
    }
};

} // namespace

void installShortcuts()
{
    // Turns null when the application deletes the handler, its child, so that a later application
    // object gets a new one.
    static QPointer<KeyHandler> handler;
    if (handler)
        return;
    handler = new KeyHandler(qApp);
    qApp->installEventFilter(handler);
}
