#include "DockHost.h"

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
    pgPageControl->onReleased = [this](Form &) {
        if (!pgPageControl->showsForm())
            hide();
    };
}

TfrmDockHost &TfrmDockHost::instance()
{
    static QPointer<TfrmDockHost> host;
    if (!host)
        host = new TfrmDockHost;
    return *host;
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

void TfrmDockHost::FormResize()
{
    setMaximumHeight(screen()->availableGeometry().height() + 15);
}
