#include "DockHost.h"

#include "FormSettings.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QPointer>
#include <QScreen>
#include <QVBoxLayout>

TfrmDockHost::TfrmDockHost() : Form(u"frmDockHost"_qs)
{
    setWindowTitle(u"Velorin"_qs);
    resize(635, 337);
    setStaysOnTop(true);
    pgPageControl = new TabSite(u"pgPageControl"_qs, u"Floating Tabs"_qs, this);
    pgPageControl->setTabPosition(QTabWidget::South);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(pgPageControl);
    pgPageControl->onDocked = [this](Form &) {
        if (std::exchange(m_wasShown, false))
            show();
    };
    pgPageControl->onReleased = [this](Form &) {
        if (!pgPageControl->showsForm())
            hide();
    };
}

TfrmDockHost::~TfrmDockHost()
{
    SettingsFile settings(OwnSettingsFile());
    SaveFormSettingsIni(*this, settings);
}

TfrmDockHost &TfrmDockHost::instance()
{
    static QPointer<TfrmDockHost> host;
    if (!host)
        host = new TfrmDockHost;
    return *host;
}

void TfrmDockHost::FormCreate()
{
    const SettingsFile settings(MainSettingsFile());
    LoadFormSettings(*this, settings);
    const bool wasShown = settings.boolean(name(), u"Visible"_qs, isVisible());
    setVisible(wasShown && pgPageControl->showsForm());
    m_wasShown = wasShown && !isVisible();
}

void TfrmDockHost::receive(Form &receiver, Form &dropped)
{
    if (&receiver == &dropped || !receiver.receivesForms())
        return;
    if (pgPageControl->count() == 0)
        setWindowPosition(receiver.WindowPosition());
    receiver.dockInto(*pgPageControl);
    dropped.dockInto(*pgPageControl);
    show();
}

void TfrmDockHost::FormShow()
{
    SettingsFile(OwnSettingsFile(), SettingsFile::Direct).setBoolean(name(), u"Visible"_qs, true);
    KeepFormOnScreen(*this);
}

/// The windows in it stay docked.
void TfrmDockHost::closeEvent(QCloseEvent *event)
{
    Form::closeEvent(event);
    SettingsFile settings(OwnSettingsFile());
    settings.setBoolean(name(), u"Visible"_qs, false);
    SaveFormSettingsIni(*this, settings);
}

void TfrmDockHost::FormResize()
{
    setMaximumHeight(screen()->availableGeometry().height() + 15);
}
