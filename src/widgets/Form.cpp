#include "Form.h"

#include "DockDrag.h"
#include "Docking.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "Menu.h"
#include "Places.h"
#include "RefreshTurns.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "Shortcuts.h"
#include "ShownWork.h"
#include "TextLiterals.h"
#include "WindowFont.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QShowEvent>
#include <QVBoxLayout>
#include <QWindow>

namespace {

/// They can't wait until a window is shown, and are no reason to refresh.
constexpr Changes Events =
    Change::CarCrossed | Change::CarResult | Change::Closing | Change::MapInFront;

constexpr Qt::WindowStates NotNormal =
    Qt::WindowMinimized | Qt::WindowMaximized | Qt::WindowFullScreen;

std::vector<Form *> &forms()
{
    static std::vector<Form *> forms;
    return forms;
}

Qt::WindowFlags windowFlagsFor(BorderStyle style, bool staysOnTop)
{
    Qt::WindowFlags flags = Qt::Window;
    if (style == BorderStyle::None)
        flags |= Qt::FramelessWindowHint;
    if (style == BorderStyle::ToolWindow || style == BorderStyle::SizeToolWindow)
        flags = Qt::Tool;
    if (staysOnTop)
        flags |= Qt::WindowStaysOnTopHint;
    return flags;
}

/// For a window that never had a place: over the main window, with the size that it opens with.
void findPlace(Form &form)
{
    const Form *main = shell().mainForm();
    if (!main || form.hasPlace())
        return;
    form.centerIn(main->frameGeometry());
    fitOntoDesktop(form);
    if (!form.isModal())
        moveBesideOthers(form);
    stepAside(form);
}

/// It keeps the keys that the user types, also when a session brings its layout.
bool isOtherProgramActive()
{
    return QGuiApplication::applicationState() != Qt::ApplicationActive;
}

/// What stays on top is in front of other programs, too. Who had to join it for the sake of our own
/// windows leaves it as soon as he lies over none of it.
void leaveTop(const std::vector<Form *> &fromBackToFront)
{
    std::vector<const Form *> top;
    for (const Form *form : fromBackToFront) {
        QWindow *handle = form->windowHandle();
        if (!form->isWindow() || !form->isVisible()
            || !handle->flags().testFlag(Qt::WindowStaysOnTopHint))
            continue;
        const QRect place = form->frameGeometry();
        if (form->staysOnTop() || std::ranges::any_of(top, [&](const Form *other) {
                return other->frameGeometry().intersects(place);
            }))
            top.push_back(form);
        else
            handle->setFlag(Qt::WindowStaysOnTopHint, false);
    }
}

} // namespace

Form::Form(const QString &name)
{
    setObjectName(name);
    setAutoFillBackground(true);
    setFont(commonFont());
    forms().push_back(this);
    installShortcuts();
}

Form::~Form()
{
    std::erase(forms(), this);
    unmarkForRefresh(*this);
    leaveSite();
}

const std::vector<Form *> &Form::all()
{
    return forms();
}

Form *Form::byName(const QString &name)
{
    for (Form *form : forms()) {
        if (form->name().compare(name, Qt::CaseInsensitive) == 0)
            return form;
    }
    return nullptr;
}

void Form::LoadSettings(const SettingsFile &settings)
{
    LoadFormSettings(*this, settings);
    keepOptions(SettingsSection::loading(settings, section()));
    LoadDocking(*this, settings);
}

void Form::SaveSettings(SettingsFile &settings)
{
    keepOptions(SettingsSection::saving(settings, section()));
    SaveFormSettings(*this, settings);
}

void Form::setColor(Color color)
{
    if (m_color == color)
        return;
    m_color = color;
    applyColor();
}

void Form::setTextColor(Color color)
{
    if (m_textColor == color)
        return;
    m_textColor = color;
    applyColor();
}

void Form::applyColor()
{
    QPalette colors;
    if (m_color != FormColor)
        colors.setColor(QPalette::Window, toQColor(m_color));
    if (m_color != FormColor || m_textColor != WindowTextColor)
        colors.setColor(QPalette::WindowText, toQColor(ContrastingTextColor(m_color, m_textColor)));
    setPalette(colors);
}

void Form::setBorderStyle(BorderStyle style)
{
    if (m_borderStyle == style)
        return;
    m_borderStyle = style;
    updateWindow();
}

void Form::setStaysOnTop(bool onTop)
{
    if (m_staysOnTop == onTop)
        return;
    m_staysOnTop = onTop;
    updateWindow();
}

void Form::setBorderWidth(int pixels)
{
    m_borderWidth = pixels;
    updateStrip();
}

/// The desktop learns of a new style only from a new window. What the user sees in it stays where
/// it is, also when the frame around it comes or goes, if there is room for a title bar above.
void Form::updateWindow()
{
    if (m_dockSite)
        return;
    const bool shown = !isHidden();
    const bool wasNormal = isNormal();
    const Qt::WindowStates state = windowState();
    const QRect place = WindowPosition(), inside(mapToGlobal(QPoint()), size());
    moveInto(nullptr);
    destroy(); // else X11 forgets that it stays on top when it is hidden and shown at once
    setWindowState(state & ~NotNormal); // as the new window is
    const QPoint title(0, titleBarHeight());
    const bool hasRoom =
        m_borderStyle == BorderStyle::None || QGuiApplication::screenAt(inside.topLeft() - title);
    if (shown && wasNormal && hasRoom)
        setGeometry(inside);
    else
        putBack(place);
    setWindowState(state);
    updateStrip();
    if (!shown)
        return;
    m_moving = true;
    QWidget::setVisible(true);
    m_moving = false;
}

void Form::moveInto(QWidget *parent)
{
    m_moving = true;
    // Qt lets a hidden window remember the focus of a control that has left it.
    if (QWidget *focused = window()->focusWidget(); focused && isAncestorOf(focused))
        focused->clearFocus();
    setParent(parent, parent ? Qt::Widget : windowFlagsFor(m_borderStyle, m_staysOnTop));
    m_moving = false;
}

bool Form::isNormal() const
{
    return !m_dockSite && !(windowState() & NotNormal);
}

QRect Form::WindowPosition() const
{
    if (!isNormal())
        return m_place;
    return {isHidden() ? m_place.topLeft() : pos(), size()};
}

void Form::setWindowPosition(const QRect &place)
{
    if (!std::exchange(m_hasPlace, true) || place != WindowPosition())
        putBack(place);
}

void Form::putBack(const QRect &place)
{
    m_place = place;
    if (m_dockSite)
        return;
    resize(place.size());
    if (m_hasPlace)
        move(place.topLeft());
}

void Form::setWindowSize(const QSize &size)
{
    if (const QRect place = WindowPosition(); size != place.size())
        putBack({place.topLeft(), size});
}

void Form::centerIn(const QRect &around)
{
    const QSize size = WindowPosition().size();
    setWindowPosition({around.left() + (around.width() - size.width()) / 2,
                       around.top() + (around.height() - size.height()) / 2, size.width(),
                       size.height()});
}

void Form::setDockable(bool dockable, bool receives)
{
    m_dockable = dockable;
    m_receives = dockable && receives;
    updateStrip();
}

bool Form::receivesForms() const
{
    return m_receives && !m_dockSite && !isDockingLocked();
}

void Form::dockInto(DockSite &site)
{
    if (m_dockSite != &site) {
        leaveSite();
        m_place = WindowPosition();
        QWidget *page = site.addPage(*this);
        m_dockSite = &site;
        moveInto(page);
        page->layout()->addWidget(this);
        updateStrip();
    }
    show();
    if (site.onDocked)
        site.onDocked(*this);
}

void Form::Undock()
{
    const bool shown = !isHidden();
    leaveSite();
    if (shown)
        show();
}

void Form::leaveSite()
{
    if (!m_dockSite)
        return;
    DockSite *site = std::exchange(m_dockSite, nullptr);
    QWidget *page = parentWidget();
    if (m_borderStyle == BorderStyle::None) // as most windows have it while they are docked
        m_borderStyle = BorderStyle::Sizeable;
    moveInto(nullptr);
    putBack(m_place);
    updateStrip();
    site->removePage(page);
    if (site->onReleased)
        site->onReleased(*this);
}

void Form::updateStrip()
{
    const bool wanted = m_dockable && !isDockingLocked()
        && (m_dockSite ? !m_dockSite->hasTabs() : m_borderStyle != BorderStyle::None);
    if (wanted && !m_strip)
        m_strip = makeDockStrip(*this);
    if (m_strip)
        m_strip->setVisible(wanted);
    const int top = wanted ? m_strip->height() : 0;
    setContentsMargins(m_borderWidth, m_borderWidth + top, m_borderWidth, m_borderWidth);
}

void Form::bringUp()
{
    show();
    for (QWidget *page = this; QWidget *parent = page->parentWidget(); page = parent) {
        auto *tabs = qobject_cast<QTabWidget *>(parent->parentWidget());
        if (tabs && tabs->indexOf(page) >= 0)
            tabs->setCurrentWidget(page);
    }
    QWidget *around = window();
    around->setWindowState(around->windowState() & ~Qt::WindowMinimized);
    around->show();
    if (auto *form = qobject_cast<Form *>(around))
        form->comeInFront();
    around->raise();
    around->activateWindow();
    (focusWidget() ? focusWidget() : this)->setFocus();
}

void Form::comeInFront()
{
    static int turns = 0;
    m_turn = ++turns;
    if (this != shell().mainForm()) // which the others are always in front of
        putInFront(*this);
}

bool Form::isCovered() const
{
    const bool isOverMain = windowHandle() && windowHandle()->transientParent();
    return isWindow() && std::ranges::any_of(forms(), [&](const Form *other) {
               return other->m_turn > m_turn && other->isWindow() && other->isVisible()
                   && !other->isMinimized() && !(isOverMain && other == shell().mainForm())
                   && other->frameGeometry().contains(frameGeometry().center());
           });
}

void Form::refresh()
{
    if (isVisible() && m_missed)
        hear(std::exchange(m_missed, {}), -1);
    unmarkForRefresh(*this);
    if (!isVisible() || isWorkedOn(*this))
        return;
    if (const Form *main = shell().mainForm(); m_dockable && main)
        setColor(main->color());
    const QString error = u"Error in "_qs + name();
    if (!guarded(name().toUtf8(), [this] { FormShow(); })) {
        if (windowTitle() != error)
            m_titleBeforeError = windowTitle();
        setWindowTitle(error);
    } else if (windowTitle() == error) {
        setWindowTitle(m_titleBeforeError);
    }
}

void Form::refreshSoon()
{
    if (isVisible())
        markForRefresh(*this);
}

void Form::hear(Changes changes, int car)
{
    changes &= listensTo;
    if (!isVisible()) {
        m_missed |= changes & ~(Events | Change::Cleared);
        changes &= Events | Change::Cleared;
    }
    if (changes)
        guarded("onChange", [&] { onChange(changes, car); });
}

void Form::onChange(Changes changes, int)
{
    if (changes & ~Events)
        refreshSoon();
}

void Form::FormHide()
{
    Form *main = shell().mainForm();
    if (main && main != this && main->isVisible() && !isOtherProgramActive())
        main->activateWindow();
}

void Form::setVisible(bool visible)
{
    const bool wasHidden = isHidden();
    // Of a hidden window the desktop tells now the frame's corner, now that of the inside.
    if (!m_moving && isNormal() && wasHidden == visible)
        putBack(WindowPosition());
    const Form *main = shell().mainForm();
    const bool keepsQuiet = testAttribute(Qt::WA_ShowWithoutActivating);
    if (main && main->isVisible() && isOtherProgramActive())
        setAttribute(Qt::WA_ShowWithoutActivating);
    if (!visible && !m_moving)
        finishWorkOn(*this);
    QWidget::setVisible(visible);
    setAttribute(Qt::WA_ShowWithoutActivating, keepsQuiet);
    if (m_moving || isHidden() == wasHidden)
        return;
    if (m_dockSite)
        m_dockSite->setPageVisible(parentWidget(), visible);
    if (!visible)
        guarded((name() + u" hiding"_qs).toUtf8(), [this] { FormHide(); });
}

void Form::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    if (event->spontaneous())
        return;
    if (isWindow()) {
        const Form *main = shell().mainForm();
        const bool ownButton =
            canDetach && QApplication::arguments().value(1).contains(u"detach"_qs);
        const bool belongs = main && main != this && main->isVisible() && !ownButton;
        windowHandle()->setTransientParent(belongs ? main->windowHandle() : nullptr);
        if (belongs) // X11 keeps only such windows above the one that they belong to
            windowHandle()->setFlag(Qt::Dialog);
        comeInFront();
    }
    refresh();
    if (!isWindow())
        return;
    findPlace(*this);
    if (isNormal())
        m_place = m_moving ? QRect() : WindowPosition();
    // Its place is that of the frame, which isn't there yet: Qt would put the inside there.
    if ((!m_moving || !isNormal()) && geometry() == frameGeometry()) {
        windowHandle()->resize(size());
        windowHandle()->setFramePosition(pos());
    }
    if (isNormal())
        windowHandle()->installEventFilter(this);
}

/// Some desktops push a new window in that hung over the edge, or shift one that has changed its
/// size before it had a frame.
bool Form::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == windowHandle() && event->type() == QEvent::Expose
        && windowHandle()->isExposed()) {
        watched->removeEventFilter(this);
        // On a busy machine the widget may not know of its frame yet, and will never hear of it.
        const QPoint inside = windowHandle()->position();
        QMoveEvent moved(inside, inside);
        QApplication::sendEvent(watched, &moved);
        const QPoint shift = pos() - m_place.topLeft();
        if (!m_place.isNull() && shift.manhattanLength() > Rounding)
            move(m_place.topLeft());
    }
    return QWidget::eventFilter(watched, event);
}

void Form::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    if (m_strip)
        m_strip->setGeometry(0, 0, width(), m_strip->height());
    guarded((name() + u" resizing"_qs).toUtf8(), [this] { FormResize(); });
}

void Form::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && fillsScreen(*this))
        leaveFullScreen();
    else if (event->key() == Qt::Key_Escape && closesOnEscape)
        close();
    else
        QWidget::keyPressEvent(event);
}

void Form::leaveFullScreen()
{
    setBorderStyle(BorderStyle::Sizeable);
    for (Menu *menu : menus) // else its next option would hide them again
        if (MenuItem *item = menu->root.findByName(u"mnuHideBorders"_qs))
            item->setChecked(false);
}

/// Where it stood before it was maximised or minimised, with the frame that it had there.
void Form::noteNormalPlace(Qt::WindowStates formerState)
{
    if (m_dockSite || formerState & NotNormal || isNormal())
        return;
    m_place = {normalGeometry().topLeft() - (geometry().topLeft() - pos()),
               normalGeometry().size()};
    if (windowHandle()) // which may not be framed yet
        windowHandle()->removeEventFilter(this);
}

bool Form::event(QEvent *event)
{
    if (event->type() == QEvent::WindowActivate) {
        if (isWindow())
            comeInFront();
        guarded((name() + u" activation"_qs).toUtf8(), [this] { FormActivate(); });
    } else if (event->type() == QEvent::WindowDeactivate || event->type() == QEvent::Hide) {
        std::vector<Form *> fromBackToFront = forms();
        std::ranges::sort(fromBackToFront, {}, &Form::m_turn);
        leaveTop(fromBackToFront);
    } else if (event->type() == QEvent::WindowStateChange) {
        noteNormalPlace(static_cast<QWindowStateChangeEvent &>(*event).oldState());
    } else if (event->type() == QEvent::PaletteChange) {
        applyColor(); // it may follow the theme
    } else if (event->type() == QEvent::Close && this != shell().mainForm()
               && closesAfterWork(*this)) {
        event->ignore();
        return true;
    }
    return QWidget::event(event);
}

void putInFront(QWidget &window)
{
    QWindow &handle = *window.windowHandle();
    // An X desktop keeps a question over its owner only, but without one over all our windows.
    const QWidget *owner = window.parentWidget();
    if (window.isModal() && !(owner && owner->window()->isModal())
        && QGuiApplication::platformName() == u"xcb")
        handle.setTransientParent(nullptr);
    const bool isOnTop = std::ranges::any_of(forms(), [](const Form *form) {
        return form->isWindow() && form->isVisible() && form->staysOnTop();
    });
    if (handle.flags().testFlag(Qt::WindowStaysOnTopHint) == isOnTop)
        return;
    handle.setFlag(Qt::WindowStaysOnTopHint, isOnTop);
    if (isOnTop)
        handle.raise(); // the desktop may have put it below the others
}
