#pragma once

#include "Changes.h"
#include "Theme.h"

#include <QWidget>

#include <vector>

class DockSite;
class Menu;
class SettingsFile;
class SettingsSection;

enum class BorderStyle { None, Single, Sizeable, Dialog, ToolWindow, SizeToolWindow };

/// A window of the program. Its name is its section in the settings files. It floats, or is docked
/// in a site of the main window or of the dock host.
class Form : public QWidget
{
    Q_OBJECT

public:
    explicit Form(const QString &name);
    ~Form() override;
    /// Every form, in the order of creation.
    static const std::vector<Form *> &all();
    static Form *byName(const QString &name);

    QString name() const { return objectName(); }
    QString section() const { return m_section.isEmpty() ? name() : m_section; }
    void setSection(const QString &section) { m_section = section; } ///< where that isn't its name
    QString kindName; ///< of its row in the list of windows
    int Tag = 0; ///< its number, where there can be several of its kind

    /// Reads the settings. Runs again when others are loaded, and builds nothing twice.
    virtual void FormCreate() {}
    /// Its state in the program settings or in a layout template.
    virtual void LoadSettings(const SettingsFile &settings);
    virtual void SaveSettings(SettingsFile &settings);

    /// The controls whose state the settings keep, in the order in which they were added.
    template <class Control>
    Control *add(const QString &name, Control *control)
    {
        control->setObjectName(name);
        m_components.push_back(control);
        return control;
    }
    const std::vector<QObject *> &components() const { return m_components; }
    std::vector<Menu *> menus; ///< their items are kept under the form's section
    /// Its shortcuts act in this window; those of the program's main window act everywhere.
    Menu *mainMenu = nullptr;

    Color color() const { return m_color; }
    void setColor(Color color);
    Color textColor() const { return m_textColor; }
    void setTextColor(Color color); ///< gives way where it would not be readable
    BorderStyle borderStyle() const { return m_borderStyle; }
    void setBorderStyle(BorderStyle style);
    int borderWidth() const { return m_borderWidth; }
    void setBorderWidth(int pixels);
    bool staysOnTop() const { return m_staysOnTop; }
    void setStaysOnTop(bool onTop);
    /// Its place while it floats in its normal state; known also while it is maximised or docked.
    QRect WindowPosition() const;
    void setWindowPosition(const QRect &place);
    void setWindowSize(const QSize &size);
    bool hasPlace() const { return m_hasPlace; } ///< else it opens over the main window
    void centerIn(const QRect &around);

    /// It can be docked; others can be dropped on it while it floats.
    void setDockable(bool dockable, bool receives = true);
    bool receivesForms() const;
    DockSite *dockSite() const { return m_dockSite; } ///< null while it floats
    bool isDocked() const { return m_dockSite; }
    /// Docks and shows it. "Docking Locked" stops the user only.
    void dockInto(DockSite &site);
    void Undock(); ///< floats at its WindowPosition
    /// Started with "detach", it gets a task-bar button of its own.
    bool canDetach = false;
    bool closesOnEscape = false;

    /// Brings it into view wherever it is: its tab, and the window around it.
    void bringUp();
    virtual bool isOpen() const { return !isHidden(); } ///< or hidden only for a while
    bool isCovered() const; ///< its middle, by a window that came in front later
    /// Does the window's work, unless it, its tab or a window around it is hidden. An error goes
    /// into the caption.
    void refresh();
    void refreshSoon(); ///< in its turn: for the feed and for timers
    /// Something changed that the window listens to, for one car or all (-1). It refreshes soon,
    /// unless the changes are only those of a single car, or the program's closing.
    virtual void onChange(Changes changes, int car);
    Changes listensTo;

    void setVisible(bool visible) override;

protected:
    /// The window's own work; also runs when its tab is selected.
    virtual void FormShow() {}
    /// Gives the focus back to the main window.
    virtual void FormHide();
    virtual void FormResize() {}
    virtual void FormActivate() {}
    /// Names the keys of its own, for both directions.
    virtual void keepOptions(const SettingsSection &) {}

    bool event(QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    /// By Esc, while it covers its monitor without borders.
    virtual void leaveFullScreen();

private:
    friend class DockSite;
    friend void setDockingLocked(bool locked);
    friend void announceInTurn(Changes changes, int car);
    void hear(Changes changes, int car);
    void applyColor();
    void comeInFront();
    void moveInto(QWidget *parent);
    void leaveSite();
    void updateWindow();
    bool isNormal() const; ///< neither docked nor maximised nor minimised
    void putBack(const QRect &place);
    void noteNormalPlace(Qt::WindowStates formerState);
    void updateStrip();

    QString m_section;
    Changes m_missed; ///< while it was hidden
    std::vector<QObject *> m_components;
    Color m_color = FormColor;
    Color m_textColor = WindowTextColor;
    BorderStyle m_borderStyle = BorderStyle::Sizeable;
    int m_borderWidth = 0;
    bool m_staysOnTop = false;
    int m_turn = 0; ///< highest for the one that came in front last
    bool m_dockable = false;
    bool m_receives = false;
    bool m_moving = false; ///< between two parents, or to a window with another frame
    bool m_hasPlace = false;
    DockSite *m_dockSite = nullptr;
    QRect m_place; ///< while it is hidden, docked, maximised, minimised or not framed yet
    QWidget *m_strip = nullptr; ///< a drag starts here where there is no tab
    QString m_titleBeforeError;
};

/// For a window that the user opens or clicks. The desktop keeps those that stay on top in front of
/// all others: it joins them, else he would not see it.
void putInFront(QWidget &window);
