#pragma once

#include "Colors.h"

#include <QWidget>

#include <memory>

class DockSite;
class Menu;
class SettingsFile;

enum class BorderStyle { None, Single, Sizeable, Dialog, ToolWindow, SizeToolWindow };

/// A window of the program. Its name is its section in the settings files. It floats, or is docked
/// in a site of the main window or of the dock host.
class Form : public QWidget
{
    Q_OBJECT

public:
    explicit Form(const QString &name, QWidget *parent = nullptr);
    ~Form() override;
    /// Every form, in the order of creation.
    static const std::vector<Form *> &all();
    static Form *byName(const QString &name);

    QString name() const { return objectName(); }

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

    Color color() const { return m_color; }
    void setColor(Color color);
    BorderStyle borderStyle() const { return m_borderStyle; }
    void setBorderStyle(BorderStyle style);
    int borderWidth() const { return m_borderWidth; }
    void setBorderWidth(int pixels);
    bool staysOnTop() const;
    void setStaysOnTop(bool onTop);

    DockSite *dockSite() const { return m_dockSite; } ///< null while it floats
    bool isDocked() const { return m_dockSite; }
    void dockInto(DockSite &site);
    /// Floats at the place it last had while floating.
    void undock();
    QRect windowPosition; ///< that place
    /// False while its tab or a window around it is hidden: no refresh does any work then.
    bool isShown() const;

    /// Refreshes when the window is shown; an error goes into its caption.
    void refresh();

protected:
    /// The window's own work; also called when its tab is selected.
    virtual void FormShow() {}
    /// Puts the focus back to the main window.
    virtual void FormHide();
    virtual void FormResize() {}

    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void closeEvent(QCloseEvent *event) override; ///< closing hides
    void resizeEvent(QResizeEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override; ///< shortcuts of its menus
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    friend class DockSite;
    std::vector<QObject *> m_components;
    DockSite *m_dockSite = nullptr;
    Color m_color;
    BorderStyle m_borderStyle = BorderStyle::Sizeable;
    int m_borderWidth = 0;
};

/// The rectangle that spans all monitors; its origin may be negative.
QRect desktopRect();
/// Brings the window's corner back onto the desktop.
void KeepFormOnScreen(QWidget &form);
