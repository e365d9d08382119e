#include "DockHost.h"

#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QPointer>
#include <QScreen>
#include <QVBoxLayout>

namespace {

void savePlace(const Form &form, SettingsFile &settings)
{
    const QRect place = form.WindowPosition();
    settings.setInteger(form.name(), u"Top"_qs, place.top());
    settings.setInteger(form.name(), u"Left"_qs, place.left());
    settings.setInteger(form.name(), u"Width"_qs, place.width());
    settings.setInteger(form.name(), u"Height"_qs, place.height());
    settings.update();
}

} // namespace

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

TfrmDockHost::~TfrmDockHost()
{
    SettingsFile settings(MainSettingsFile());
    savePlace(*this, settings);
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
    const QRect place = WindowPosition();
    setWindowPosition({settings.integer(name(), u"Left"_qs, place.left()),
                       settings.integer(name(), u"Top"_qs, place.top()),
                       settings.integer(name(), u"Width"_qs, place.width()),
                       settings.integer(name(), u"Height"_qs, place.height())});
    KeepFormOnScreen(*this);
    setVisible(settings.boolean(name(), u"Visible"_qs, !isHidden()));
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
    SettingsFile(MainSettingsFile(), SettingsFile::Direct).setBoolean(name(), u"Visible"_qs, true);
    KeepFormOnScreen(*this);
}

/// Also when its last tab has left: it is not to come back empty.
void TfrmDockHost::FormHide()
{
    SettingsFile settings(MainSettingsFile());
    settings.setBoolean(name(), u"Visible"_qs, false);
    savePlace(*this, settings);
    Form::FormHide();
}

void TfrmDockHost::FormResize()
{
    setMaximumHeight(screen()->availableGeometry().height() + 15);
}
