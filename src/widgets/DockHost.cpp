/*
 * Keeps a floating window whose tabs hold forms that were dropped on one another. receive() docks
 * both forms into the tabs and shows the window, and the tabs hide it once they show no form.
 * Showing and closing it record its visibility in the settings, from which FormCreate restores it.
 */
#include "DockHost.h"

#include "FormSettings.h"
#include "Places.h"
#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QPointer>
#include <QScreen>
#include <QVBoxLayout>

namespace {

/// An empty host would only be in the way.
class HostTabs : public TabSite
{
public:
    explicit HostTabs(QWidget *host) : TabSite(u"pgPageControl"_qs, u"Floating Tabs"_qs, host)
    {
        setTabPosition(South);
        onReleased = [this](Form &) { hideEmptyHost(); };
    }

protected:
    void setPageVisible(QWidget *page, bool visible) override
    {
        // Goes first, so that the check below sees the page's new state.
        TabSite::setPageVisible(page, visible);
        hideEmptyHost();
    }

private:
    void hideEmptyHost()
    {
        if (!showsForm())
            parentWidget()->hide();
    }
};

} // namespace

TfrmDockHost::TfrmDockHost() : Form(u"frmDockHost"_qs)
{
    setWindowTitle(u"Velorin"_qs);
    resize(635, 337);
    setStaysOnTop(true);
    pgPageControl = new HostTabs(this);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(pgPageControl);
}

TfrmDockHost::~TfrmDockHost()
{
    if (!savesItsPlace)
        return;
    SettingsFile settings(OwnSettingsFile());
    SaveFormSettingsIni(*this, settings);
}

TfrmDockHost &TfrmDockHost::instance()
{
    // Turns null when the host is deleted at the end of the program, so no call gets a dangling
    // reference.
    static QPointer<TfrmDockHost> host;
    if (!host) {
        host = new TfrmDockHost;
        connect(qApp, &QCoreApplication::aboutToQuit, host, &QObject::deleteLater);
    }
    return *host;
}

void TfrmDockHost::FormCreate()
{
    const SettingsFile settings(MainSettingsFile());
    LoadFormSettings(*this, settings);
    // Even if it was saved as visible, it stays hidden without a form to show.
    setVisible(settings.boolean(name(), u"Visible"_qs, isVisible()) && pgPageControl->showsForm());
}

void TfrmDockHost::receive(Form &receiver, Form &dropped)
{
    if (&receiver == &dropped || !receiver.receivesForms())
        return;
    // An empty host takes the receiver's place on the screen. This has to be read before the
    // receiver is docked and has no place of its own.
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
    // With 1040 pixels available, the window can be 1055 high at most.
    setMaximumHeight(screen()->availableGeometry().height() + 15);
}
