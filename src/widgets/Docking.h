#pragma once

#include "Form.h"

#include <QTabWidget>

class QSplitter;

/// "Docking Locked": the user can neither dock nor undock. It is so until the options say
/// otherwise.
bool isDockingLocked();
void setDockingLocked(bool locked);

/// A place where forms dock: a page control with a tab for each of them, or a panel.
class DockSite
{
public:
    /// The settings keep the name; the user reads the title in the list of places.
    DockSite(const QString &name, const QString &title);
    virtual ~DockSite();
    static const std::vector<DockSite *> &all();
    /// Where the settings want the form: "pgMain", "pgPageControl", ... A name that is unknown, or
    /// that of a site for other forms, is "pgMaster". Null without a main window.
    static DockSite *byName(const QString &name, const Form &form);

    const QString &name() const { return m_name; }
    const QString &title() const { return m_title; }
    virtual QString parentClass() const = 0; ///< "TTabSheet" or "TPanel", for the settings
    virtual bool hasTabs() const = 0; ///< a drag starts on them

    std::function<bool(const Form &)> accepts; ///< unset: every form
    std::function<void(Form &)> onDocked, onReleased;

protected:
    friend class Form;
    /// Makes room for a form: the widget that it is to fill.
    virtual QWidget *addPage(Form &form) = 0;
    /// The form has left, or hides, or is shown again.
    virtual void removePage(QWidget *page) = 0;
    virtual void setPageVisible(QWidget *page, bool visible) = 0;

private:
    Q_DISABLE_COPY(DockSite)

    QString m_name;
    QString m_title;
};

/// One tab per form: selecting it shows the form, dragging it takes the form out.
class TabSite : public QTabWidget, public DockSite
{
    Q_OBJECT

public:
    TabSite(const QString &name, const QString &title, QWidget *parent = nullptr);
    QString parentClass() const override { return QStringLiteral("TTabSheet"); }
    bool hasTabs() const override { return true; }
    Form *formAt(int tab) const; ///< null for a page of the window's own
    bool showsForm() const; ///< at least one of its forms has a visible tab

protected:
    QWidget *addPage(Form &form) override;
    void removePage(QWidget *page) override;
    void setPageVisible(QWidget *page, bool visible) override;
};

/// A panel that forms fill. It takes no room while it is empty.
class PanelSite : public QWidget, public DockSite
{
    Q_OBJECT

public:
    PanelSite(const QString &name, const QString &title, QWidget *parent = nullptr);
    QString parentClass() const override { return QStringLiteral("TPanel"); }
    bool hasTabs() const override { return false; }
    /// Becomes a part of the splitter. There it is as wide as its form was while floating, and
    /// the form keeps the width that the user gives it.
    void placeIn(QSplitter &splitter);

protected:
    QWidget *addPage(Form &form) override;
    void removePage(QWidget *page) override;
    void setPageVisible(QWidget *page, bool visible) override;
};
