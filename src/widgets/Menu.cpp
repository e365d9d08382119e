/*
 * Keeps a window's commands and options as a tree of items and makes Qt menus from it when they
 * are to be seen. MenuRow constructors write captions, keys and flags into the items, build()
 * links them, and popup() or an opening submenu turns one level into fresh actions. A click goes
 * from the action back to its item, which changes the marks and runs the handler. Popup actions
 * are throwaway copies, so state belongs in the items. A bar keeps its top actions and follows
 * root.onChanged; build() has to come before makeBar().
 */
#include "Menu.h"

#include "Guarded.h"
#include "TextLiterals.h"
#include "TextTools.h"

#include <QActionGroup>
#include <QContextMenuEvent>
#include <QMenuBar>
#include <QPointer>

namespace {

/// As component names are made of class names and ratings: "GT-4 Am" is "mnuGT_4Am".
QString itemName(const QString &caption)
{
    QString name = MakeSafeName(caption);
    name.remove(u' ');
    for (QChar &character : name) {
        if (!character.isLetterOrNumber())
            character = u'_';
    }
    return u"mnu"_qs + name;
}

/// Gives the action the look of the item. The key is a text only: a shortcut of Qt's own would
/// get in the way of equal ones in other windows.
void show(const MenuItem &item, QAction &action)
{
    QString text = item.caption();
    // Qt would take a single ampersand for the mark of an access key.
    text.replace(u'&', u"&&"_qs);
    if (!item.shortcut.isEmpty())
        text += u'\t' + item.shortcut.toString(QKeySequence::NativeText);
    action.setText(text);
    action.setToolTip(item.hint);
    action.setVisible(item.isVisible());
    action.setEnabled(item.isEnabled());
    action.setCheckable(item.autoCheck || item.isChecked());
    action.setChecked(item.isChecked());
}

void fill(QMenu &menu, const MenuItem &submenu);

/// An action that runs the item or opens its submenu, which is read anew each time.
QAction *makeAction(MenuItem &item, QWidget &owner)
{
    if (item.isSeparator()) {
        auto *separator = new QAction(&owner);
        separator->setSeparator(true);
        return separator;
    }
    if (item.items().empty()) {
        auto *action = new QAction(&owner);
        // With the item as context, the connection ends when the item is deleted, even if its
        // action is still in a menu.
        QObject::connect(action, &QAction::triggered, &item, &MenuItem::click);
        if (item.radioGroup > 0) // a group makes it look like a radio item
            action->setActionGroup(new QActionGroup(action));
        return action;
    }
    auto *menu = new QMenu(&owner);
    menu->setToolTipsVisible(true);
    // The handler runs before the filling, so that it can still add or change items.
    QObject::connect(menu, &QMenu::aboutToShow, &item, [menu, &item] {
        item.click();
        fill(*menu, item);
    });
    return menu->menuAction();
}

void fill(QMenu &menu, const MenuItem &submenu)
{
    // clear() would leave the submenus of the last opening behind, as their actions belong to them
    // and not to this menu. Deeper ones go with their parents and would otherwise be deleted
    // twice.
    qDeleteAll(menu.findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
    menu.clear();
    for (MenuItem *item : submenu.items()) {
        QAction *action = makeAction(*item, menu);
        if (!item->isSeparator())
            show(*item, *action);
        if (item->isDefault) {
            QFont bold = menu.font();
            bold.setBold(true);
            action->setFont(bold);
        }
        menu.addAction(action);
    }
}

/// Opens the popup menu of the widget that it belongs to.
class PopupOpener : public QObject
{
public:
    explicit PopupOpener(QWidget *component) : QObject(component)
    {
        component->installEventFilter(this);
    }

    QPointer<Menu> menu;

protected:
    bool eventFilter(QObject *component, QEvent *event) override
    {
        if (event->type() != QEvent::ContextMenu || !menu)
            return false;
        menu->popup(*static_cast<QWidget *>(component),
                    static_cast<QContextMenuEvent *>(event)->globalPos());
        // Qt offers an unaccepted context menu event to the parent widget next, which could open
        // its own menu as well.
        event->accept();
        return true;
    }
};

// Looks at direct children only, so that a control's own menu is not taken for that of the window
// around it.
PopupOpener *opener(const QWidget &component)
{
    for (QObject *child : component.children()) {
        if (auto *opener = dynamic_cast<PopupOpener *>(child))
            return opener;
    }
    return nullptr;
}

MenuItem *checkedInGroupOf(const MenuItem &item)
{
    const MenuItem *submenu = item.parentItem();
    if (item.radioGroup == 0 || !submenu)
        return nullptr;
    const auto found = std::ranges::find_if(submenu->items(), [&item](const MenuItem *other) {
        return other->radioGroup == item.radioGroup && other->isChecked();
    });
    return found == submenu->items().end() ? nullptr : *found;
}

// Depth first, so the earlier of two equal keys wins. A disabled item is found too; click() then
// turns it down.
MenuItem *findKey(const MenuItem &submenu, const QKeySequence &key)
{
    for (MenuItem *item : submenu.items()) {
        if (!item->isVisible())
            continue;
        if (item->shortcut == key)
            return item;
        if (MenuItem *found = findKey(*item, key))
            return found;
    }
    return nullptr;
}

} // namespace

MenuItem::MenuItem(const QString &name, const QString &caption) : name(name), m_caption(caption) {}

MenuItem::~MenuItem()
{
    // Items made at run time are QObject children and die after this body, when m_items no longer
    // exists. With m_parent still set they would reach into it.
    for (MenuItem *item : m_items)
        item->m_parent = nullptr;
    if (m_parent)
        std::erase(m_parent->m_items, this);
}

void MenuItem::setCaption(const QString &caption)
{
    m_caption = caption;
    changed();
}

void MenuItem::setEnabled(bool enabled)
{
    m_enabled = enabled;
    changed();
}

void MenuItem::setVisible(bool visible)
{
    m_visible = visible;
    changed();
}

void MenuItem::setChecked(bool checked)
{
    m_checked = checked;
    // Writes the marks of the others directly, so that changed() runs once for the whole group.
    if (checked && radioGroup > 0 && m_parent) {
        for (MenuItem *other : m_parent->m_items) {
            if (other != this && other->radioGroup == radioGroup)
                other->m_checked = false;
        }
    }
    changed();
}

// Tells the direct parent and goes no higher. That is enough for a bar: deeper items are read when
// their submenu opens.
void MenuItem::changed()
{
    if (m_parent && m_parent->onChanged)
        m_parent->onChanged();
}

void MenuItem::click()
{
    if (!isEnabled())
        return;
    // What Cancel has to restore. If A is checked and B of its group is clicked, former is A: B
    // loses its mark and A gets it back. An option that was on is its own former. QPointer, as the
    // handler may delete items.
    const QPointer former = m_checked ? this : checkedInGroupOf(*this);
    if (autoCheck)
        setChecked(!m_checked);
    const MenuHandler handler = onClick; // it stays while it runs, whatever it does
    const QPointer clicked = this;
    guarded(name.toUtf8(), [&] {
        try {
            if (handler)
                handler(this);
        } catch (const Cancelled &) {
            if (clicked)
                setChecked(false);
            if (former)
                former->setChecked(true);
        }
    });
}

void MenuItem::add(MenuItem &item)
{
    // The list does not own the item. Keep an item in one submenu at a time: its destructor leaves
    // the list of m_parent alone.
    item.m_parent = this;
    m_items.push_back(&item);
    changed();
}

void MenuItem::addSeparator()
{
    addCommand(u"-"_qs, {});
}

MenuItem &MenuItem::addCommand(const QString &caption, MenuHandler onClick)
{
    auto *item = new MenuItem({}, caption);
    item->setParent(this);
    // Set before add(), which lets a bar draw the item: without a handler it would look disabled.
    item->onClick = std::move(onClick);
    add(*item);
    return *item;
}

MenuItem &MenuItem::addOption(const QString &caption, MenuHandler onClick, bool checked)
{
    // Names are compared across the whole menu and storedChecks is read from its root, so link a
    // submenu into its menu before adding options to it.
    MenuItem *root = this;
    while (root->m_parent)
        root = root->m_parent;
    const QString wanted = itemName(caption);
    QString name = wanted;
    // A second "GT-4 Am" becomes "mnuGT_4Am1". The number, and so the stored state, depends on the
    // order in which they are made.
    for (int number = 1; root->findByName(name); ++number)
        name = wanted + QString::number(number);

    MenuItem &item = addCommand(caption, std::move(onClick));
    item.name = name;
    item.autoCheck = true;
    item.setChecked(root->storedChecks.value(name.toLower(), checked));
    return item;
}

MenuItem &MenuItem::addChoice(const QString &caption, MenuHandler onClick)
{
    MenuItem &item = addCommand(caption, std::move(onClick));
    item.autoCheck = true;
    item.radioGroup = 1;
    return item;
}

std::vector<MenuItem *> MenuItem::newItems() const
{
    std::vector<MenuItem *> items;
    // A copy, so that a caller can delete the items while going through it, although each leaves
    // m_items.
    std::copy_if(m_items.begin(), m_items.end(), std::back_inserter(items),
                 [this](MenuItem *item) { return item->parent() == this && !item->isSeparator(); });
    return items;
}

MenuItem *MenuItem::findByName(const QString &name)
{
    if (name.compare(this->name, Qt::CaseInsensitive) == 0)
        return this;
    for (MenuItem *item : m_items) {
        if (MenuItem *found = item->findByName(name))
            return found;
    }
    return nullptr;
}

MenuItem *MenuItem::findByCaption(const QString &caption) const
{
    const auto found = std::find_if(m_items.begin(), m_items.end(), [&](const MenuItem *item) {
        return item->m_caption.compare(caption, Qt::CaseInsensitive) == 0;
    });
    return found == m_items.end() ? nullptr : *found;
}

// Sets up the item while the table is being written, which is why describe() can have an empty
// body. Check | On is 5: 5 & 3 turns autoCheck on, 5 & 2 leaves the group at 0, and 5 & 4 sets the
// mark.
MenuRow::MenuRow(MenuItem *item, const char *name, const char16_t *caption, int kind,
                 MenuHandler onClick, int radioGroup)
    : item(item)
{
    const QString text = QString::fromUtf16(caption);
    item->name = QString::fromLatin1(name);
    item->setCaption(text.section(u'\t', 0, 0));
    item->shortcut = QKeySequence(text.section(u'\t', 1));
    item->autoCheck = kind & (Check | Radio);
    item->radioGroup = kind & Radio ? radioGroup : 0;
    item->setChecked(kind & On);
    item->setVisible(!(kind & Hidden));
    item->setEnabled(!(kind & Disabled));
    item->isDefault = kind & Default;
    if (onClick)
        item->onClick = std::move(onClick);
}

MenuRow::MenuRow(MenuItem *item, const char *name, const char16_t *caption, MenuHandler onClick)
    : MenuRow(item, name, caption, Command, std::move(onClick))
{
}

MenuRow::MenuRow(MenuItem *item, const char *name, const char16_t *caption,
                 std::initializer_list<MenuRow> rows, int kind)
    : MenuRow(item, name, caption, kind)
{
    this->rows = rows;
}

static void addRows(MenuItem &submenu, const std::vector<MenuRow> &rows)
{
    for (const MenuRow &row : rows) {
        if (!row.item) {
            submenu.addSeparator();
            continue;
        }
        submenu.add(*row.item);
        addRows(*row.item, row.rows);
    }
}

void Menu::build(const std::vector<MenuRow> &rows)
{
    addRows(root, rows);
}

void Menu::popup(QWidget &component, QPoint globalPosition)
{
    if (onPopup)
        guarded("popup menu", onPopup);
    auto *menu = new QMenu(&component);
    // popup() returns while the menu is still open, so the menu has to delete itself.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setToolTipsVisible(true);
    fill(*menu, root);
    menu->popup(globalPosition);
}

QMenuBar *Menu::makeBar(QWidget *parent)
{
    auto *bar = new QMenuBar(parent);
    // The bar belongs to its parent and may go before this menu. A second bar would take over
    // onChanged and leave the first without updates.
    root.onChanged = [this, bar = QPointer(bar)] {
        if (!bar)
            return;
        const std::vector<MenuItem *> &items = root.items();
        // Actions and items are paired by position, so top items may be appended but not removed
        // or reordered. makeAction() settles here whether an action opens a submenu, by whether
        // its item has items yet.
        for (qsizetype i = bar->actions().size(); i < qsizetype(items.size()); ++i)
            bar->addAction(makeAction(*items[i], *bar));
        for (size_t i = 0; i < items.size(); ++i) {
            QAction &action = *bar->actions().at(i);
            show(*items[i], action);
            action.setText(action.text().section(u'\t', 0, 0)); // a bar has no column for keys
        }
    };
    root.onChanged();
    return bar;
}

MenuItem *Menu::itemFor(const QKeySequence &key) const
{
    // An empty key would match the first visible item without a shortcut.
    return key.isEmpty() ? nullptr : findKey(root, key);
}

void setPopupMenu(QWidget &component, Menu *menu)
{
    PopupOpener *found = opener(component);
    if (!found)
        found = new PopupOpener(&component);
    // Null is allowed: the opener stays and lets right clicks pass.
    found->menu = menu;
}

Menu *popupMenu(const QWidget &component)
{
    const PopupOpener *found = opener(component);
    return found ? found->menu.data() : nullptr;
}
