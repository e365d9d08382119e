#include "WindowManager.h"

#include "DesktopMap.h"
#include "Dialogs.h"
#include "Numbers.h"
#include "Places.h"
#include "TextLiterals.h"

#include <QGuiApplication>
#include <QMenuBar>
#include <QScreen>
#include <QVBoxLayout>

namespace {

std::vector<Form *> floatingWindows(const Form *manager)
{
    std::vector<Form *> windows;
    std::copy_if(Form::all().begin(), Form::all().end(), std::back_inserter(windows),
                 [manager](const Form *form) {
                     return form != manager && form->isVisible() && form->isWindow();
                 });
    return windows;
}

QList<QRect> monitors()
{
    QList<QRect> monitors;
    for (const QScreen *screen : QGuiApplication::screens())
        monitors += screen->geometry();
    return monitors;
}

} // namespace

TfrmWindowManager::TfrmWindowManager() : Form(u"frmWindowManager"_qs)
{
    setWindowTitle(u"Window Manager"_qs);
    resize(635, 337);
    setStaysOnTop(true);
    buildMenu();

    m_map = new DesktopMap;
    m_map->onClick = [this] { RefreshDisplay(); };
    m_map->onDoubleClick = [this](Form &form) { ToggleFullScreenMode(form); };
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setMenuBar(MainMenu.makeBar(this));
    layout->addWidget(m_map);

    add(u"tmrRefreshDisplay"_qs, &tmrRefreshDisplay);
    tmrRefreshDisplay.onTimer = [this] { RefreshDisplay(); };
    tmrRefreshDisplay.setEnabled(true);
}

void TfrmWindowManager::LoadSettings(const SettingsFile &settings)
{
    Form::LoadSettings(settings);
    setStaysOnTop(true); // the windows that it brings forward would cover it
}

void TfrmWindowManager::buildMenu()
{
    using enum MenuRow::Kind;
    const auto place = [this](auto moveTo) {
        return [this, moveTo] {
            std::vector<Form *> windows = floatingWindows(this);
            std::erase_if(windows, std::mem_fn(&Form::isMaximized)); // a move would end that
            for (int i = 0; i < int(windows.size()); ++i)
                moveTo(*windows[i], i, int(windows.size()));
            bringUp();
            RefreshDisplay();
        };
    };
    const auto cascade = place([](Form &form, int i, int) {
        form.move(desktopRect().topLeft() + QPoint(50, 50) * i);
        form.bringUp();
    });
    const auto stack = place([](Form &form, int i, int count) {
        form.move(form.x(), desktopRect().top() + desktopRect().height() / count * i);
    });
    const auto center = place([](Form &form, int, int) { form.centerIn(desktopRect()); });
    const auto restore = [] {
        for (Form *form : Form::all())
            form->setWindowState(form->windowState() & ~Qt::WindowMinimized);
    };
    MainMenu.build({
        {ITEM(mnuRefreshDisplay), u"Refresh Display", Check, [this] { setRefreshRate(); }},
        {ITEM(mnuWindows),
         u"Windows",
         {{ITEM(mnuCascadeWindows), u"Cascade", cascade},
          {ITEM(mnuStackWindows), u"Stack", stack},
          {ITEM(mnuCenterWindows), u"Center", center},
          {ITEM(mnuRestoreMinimized), u"Restore Minimized", restore},
          {}}},
    });
    mainMenu = &MainMenu;
    menus = {&MainMenu};
}

void TfrmWindowManager::setRefreshRate()
{
    if (!mnuRefreshDisplay.isChecked())
        return tmrRefreshDisplay.setEnabled(false);
    const QString answer = dialogs().inputBox(u"Refresh Rate"_qs, u"ms between updates"_qs,
                                              QString::number(tmrRefreshDisplay.interval()));
    int interval = tmrRefreshDisplay.interval();
    toInteger(QStringView(answer).trimmed(), interval);
    tmrRefreshDisplay.setInterval(interval);
    tmrRefreshDisplay.setEnabled(true);
}

void TfrmWindowManager::RefreshDisplay()
{
    if (!isVisible() || isMinimized())
        return;
    const QRect desktop = desktopRect();
    setWindowTitle(u"Window Manager (Beta) Desktop:%1x%2 (%3,%4)"_qs.arg(desktop.width())
                       .arg(desktop.height())
                       .arg(desktop.left())
                       .arg(desktop.top()));
    m_map->refresh(desktop, monitors());
    for (const Form *form : floatingWindows(this)) {
        const QString name = form->name();
        if (!mnuWindows.findByCaption(name))
            mnuWindows.addCommand(name, [this, name] { SelectWindow(name); });
    }
}

void TfrmWindowManager::ToggleFullScreenMode(Form &form)
{
    // Some desktops put a full-screen window above all while it is active.
    form.setAttribute(Qt::WA_ShowWithoutActivating);
    if (form.borderStyle() == BorderStyle::None) {
        form.setBorderStyle(BorderStyle::Sizeable);
    } else {
        const QRect monitor = form.screen()->geometry();
        form.setBorderStyle(BorderStyle::None);
        form.setGeometry(monitor); // a move() would reckon with the border that it had
    }
    form.setAttribute(Qt::WA_ShowWithoutActivating, false);
    activateWindow();
    RefreshDisplay();
}

void TfrmWindowManager::SelectWindow(const QString &name)
{
    Form *form = Form::byName(name);
    if (!form)
        return;
    form->bringUp(); // it may have been hidden or docked since the menu got its item
    raise(); // it shows where that one is
    KeepFormOnScreen(*form);
    RefreshDisplay();
    m_map->blink(*form);
}

void TfrmWindowManager::FormShow()
{
    KeepFormOnScreen(*this);
    RefreshDisplay();
}
