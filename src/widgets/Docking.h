#pragma once

#include "Form.h"

#include <QTabWidget>

/// A place where forms dock: a page control with a tab for each of them, or a panel.
class DockSite
{
public:
    explicit DockSite(const QString &name);
    virtual ~DockSite();
    /// "pgMain", "pgPageControl", ...; any other name is "pgMaster".
    static DockSite *byName(const QString &name);

    const QString &name() const { return m_name; }
    virtual QString parentClass() const = 0; ///< "TTabSheet" or "TPanel", for the settings
    virtual void dock(Form &form) = 0;
    virtual void release(Form &form) = 0;
    virtual bool isShown(const Form &form) const = 0;
    virtual void bringUp(Form &form) = 0;

    /// "Docking Locked": no form docks or undocks.
    static bool locked;

protected:
    static void setDockSite(Form &form, DockSite *site);

private:
    QString m_name;
};

/// One tab per form; selecting a tab shows its form. A tab can be dragged out.
class TabSite : public QTabWidget, public DockSite
{
    Q_OBJECT

public:
    explicit TabSite(const QString &name, QWidget *parent = nullptr);
    QString parentClass() const override { return QStringLiteral("TTabSheet"); }
    void dock(Form &form) override;
    void release(Form &form) override;
    bool isShown(const Form &form) const override;
    void bringUp(Form &form) override;
    int dockedCount() const;

    std::function<void()> onReleased; ///< after a form has left
};

/// A panel that one form fills.
class PanelSite : public QWidget, public DockSite
{
    Q_OBJECT

public:
    explicit PanelSite(const QString &name, QWidget *parent = nullptr);
    QString parentClass() const override { return QStringLiteral("TPanel"); }
    void dock(Form &form) override;
    void release(Form &form) override;
    bool isShown(const Form &form) const override;
    void bringUp(Form &form) override;
};

/// The floating window whose tabs are forms that were dropped onto each other.
class TfrmDockHost : public Form
{
    Q_OBJECT

public:
    TfrmDockHost();
    ~TfrmDockHost() override;
    static TfrmDockHost &instance(); ///< made when it is missing

    TabSite *pgPageControl;
    /// Both floating windows become tabs, at the place of the receiver when the host was empty.
    void receive(Form &receiver, Form &dropped);

protected:
    void FormShow() override;
    void FormResize() override;
    void closeEvent(QCloseEvent *event) override;
};
