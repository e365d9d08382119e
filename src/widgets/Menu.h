#pragma once

#include <QHash>
#include <QKeySequence>
#include <QObject>
#include <QString>

#include <concepts>
#include <functional>
#include <vector>

class MenuItem;
class QMenuBar;
class QWidget;

/// What a click does. It takes the clicked item, or nothing.
class MenuHandler : public std::function<void(MenuItem *sender)>
{
public:
    MenuHandler() = default;
    template <std::invocable<MenuItem *> Function>
    MenuHandler(Function run) : function(std::move(run))
    {
    }
    template <std::invocable Function>
    MenuHandler(Function run) : function([run = std::move(run)](MenuItem *) { run(); })
    {
    }
};

/// An option or a command. It exists without being shown, so the menus are the store of a window's
/// options: settings files keep the state of every item under its name.
class MenuItem : public QObject
{
public:
    explicit MenuItem(const QString &name = {}, const QString &caption = {});
    ~MenuItem() override;

    QString name; ///< the key in settings files; items without a name are not kept
    QKeySequence shortcut;
    QString hint;
    int tag = 0;
    bool autoCheck = false; ///< a click toggles it
    int radioGroup = 0; ///< above 0: checking it unchecks the others of the group in this submenu
    bool isDefault = false; ///< in bold
    MenuHandler onClick; ///< of a submenu: runs before it opens

    /// The text as the user reads it: "&" is an ordinary character.
    const QString &caption() const { return m_caption; }
    void setCaption(const QString &caption);
    bool isSeparator() const { return m_caption == QLatin1Char('-'); }
    /// A command without a handler never is.
    bool isEnabled() const
    {
        return m_enabled && (autoCheck || onClick != nullptr || !m_items.empty());
    }
    void setEnabled(bool enabled);
    bool isVisible() const { return m_visible; }
    void setVisible(bool visible);
    bool isChecked() const { return m_checked; }
    void setChecked(bool checked); ///< runs no handler
    /// Toggles first, then runs the handler; Cancel puts the marks back. None while disabled.
    void click();

    MenuItem *parentItem() const { return m_parent; }
    const std::vector<MenuItem *> &items() const { return m_items; }
    void add(MenuItem &item);

    /// Items made at run time belong to their submenu. An option (for a class, a rating, a section)
    /// toggles itself, and has a name that comes from its caption and is the only one in the menu.
    /// It is checked as it was stored, or else as told here.
    MenuItem &addOption(const QString &caption, MenuHandler onClick = {}, bool checked = false);
    MenuItem &addCommand(const QString &caption, MenuHandler onClick);
    /// One of several. Whoever offers them keeps the chosen caption: the name may be another's.
    MenuItem &addChoice(const QString &caption, MenuHandler onClick);
    std::vector<MenuItem *> newItems() const; ///< each can be deleted
    void addSeparator();

    MenuItem *findByName(const QString &name); ///< in any case, also in submenus
    MenuItem *findByCaption(const QString &caption) const; ///< in any case, in this submenu

    std::function<void()> onChanged; ///< an item of this submenu looks different
    /// Of a whole menu: what the settings say, by the items' names in small letters. Options are
    /// often made later, when the session has told its classes and sections.
    QHash<QString, bool> storedChecks;

private:
    void changed();

    QString m_caption;
    bool m_enabled = true;
    bool m_visible = true;
    bool m_checked = false;
    MenuItem *m_parent = nullptr;
    std::vector<MenuItem *> m_items;
};

/// One row of the table that declares a menu; an empty one is a separator.
///     using enum MenuRow::Kind;
///     ppmMenu.build({
///         {ITEM(mnuPrint), u"Print\tCtrl+P", [this] { print(); }},
///         {},
///         {ITEM(mnuEngine), u"Engine", Check | On, option},
///         {ITEM(mnuClasses), u"Classes", {{ITEM(mnuAllClasses), u"All", option}}},
///     });
struct MenuRow
{
    enum Kind {
        Command = 0,
        Check = 1, ///< toggles itself
        Radio = 2, ///< toggles itself, and is the only one checked in its group
        On = 4,
        Hidden = 8,
        Disabled = 16,
        Default = 32,
    };

    MenuRow() = default;
    MenuRow(MenuItem *item) : item(item) {} ///< which has its name, caption and handler already
    MenuRow(MenuItem *item, const char *name, const char16_t *caption, int kind = Command,
            MenuHandler onClick = {}, int radioGroup = 1);
    MenuRow(MenuItem *item, const char *name, const char16_t *caption, MenuHandler onClick);
    MenuRow(MenuItem *item, const char *name, const char16_t *caption,
            std::initializer_list<MenuRow> rows, int kind = Command);

    MenuItem *item = nullptr;
    std::vector<MenuRow> rows; ///< of a submenu
};

/// The item and its name: one word for both, so that no setting gets lost by a slip.
#define ITEM(member) &member, #member

/// Gives items their names, captions, keys and handlers, so that a menu can take them as they are.
inline void describe(std::initializer_list<MenuRow>) {}

/// The main menu or a popup menu of a window.
class Menu : public QObject
{
public:
    MenuItem root;
    void build(const std::vector<MenuRow> &rows);

    std::function<void()> onPopup; ///< before it opens: the place to bring items up to date
    void popup(QWidget &component, QPoint globalPosition);

    /// A bar that shows the items.
    QMenuBar *makeBar(QWidget *parent);
    /// The visible item for a key, through visible submenus only; null when there is none.
    MenuItem *itemFor(const QKeySequence &key) const;
};

/// A right click on the component opens the menu; its shortcuts act while the component, or a
/// control in it, has the focus.
void setPopupMenu(QWidget &component, Menu *menu);
Menu *popupMenu(const QWidget &component);
