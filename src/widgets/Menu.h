#pragma once

#include <QKeySequence>
#include <QString>

#include <functional>
#include <memory>
#include <vector>

class QMenu;
class QWidget;

/// A menu item is an option or a command. It exists without being shown, so the menus are the
/// store of a window's options: settings files keep the state of every item under its name.
class MenuItem
{
public:
    using Handler = std::function<void(MenuItem *sender)>;

    explicit MenuItem(const QString &name = {}, const QString &caption = {});
    ~MenuItem();
    MenuItem(const MenuItem &) = delete;

    QString name; ///< the key in settings files; items without a name are not kept
    QString caption; ///< "&" marks the letter to press; "-" is a separator
    QKeySequence shortcut;
    QString hint;
    int tag = 0;
    bool enabled = true;
    bool visible = true;
    bool autoCheck = false; ///< a click toggles it
    int radioGroup = 0; ///< above 0: checking it unchecks the others of the group in this submenu
    Handler onClick;

    bool isChecked() const { return m_checked; }
    /// Runs no handler.
    void setChecked(bool checked);
    /// As the user does: toggles first, then runs the handler. A disabled item does nothing.
    void click();
    QString plainCaption() const; ///< without "&"

    const std::vector<MenuItem *> &items() const { return m_items; }
    MenuItem *parent() const { return m_parent; }
    /// Puts an item into this submenu; one that was made for it is owned by it.
    MenuItem &add(MenuItem &item);
    MenuItem &add(std::unique_ptr<MenuItem> item);
    /// Removes the items that were added at run time (classes, drivers, windows).
    void clearAdded();
    MenuItem *findByName(const QString &name);
    MenuItem *findByCaption(const QString &caption); ///< in any case, without "&"

private:
    bool m_checked = false;
    MenuItem *m_parent = nullptr;
    std::vector<MenuItem *> m_items;
    std::vector<std::unique_ptr<MenuItem>> m_owned;
};

/// One row of the table that declares a menu.
struct MenuRow
{
    enum Kind { Command, Check, Submenu, End };

    MenuItem *item = nullptr; ///< null is a separator, or the end of a submenu
    const char *name = "";
    const char16_t *caption = u"";
    Kind kind = Command;
    const char *shortcut = "";
    MenuItem::Handler onClick;
    int radioGroup = 0;
};

/// The main menu or the popup menu of a window.
class Menu
{
public:
    explicit Menu(const QString &name = {}) : root(name) {}
    /// Fills the menu from its table.
    void build(std::initializer_list<MenuRow> rows);

    MenuItem root;
    std::function<void()> onPopup; ///< before it opens: the place to bring items up to date
    QWidget *popupComponent = nullptr; ///< the control that it was opened on

    void popup(QWidget *component, QPoint globalPosition);
    /// Shows these items in a menu of Qt; they are read anew each time it opens.
    void fill(QMenu &menu);
    /// The visible item for a key, through visible submenus only; null when there is none.
    MenuItem *itemFor(const QKeySequence &key);
};

/// A component name from a text such as a class name: what is no letter, digit or "_" is replaced,
/// and a number follows when the name is taken in this submenu.
QString itemName(const QString &prefix, const QString &text, const MenuItem &submenu);
