/*
 * Moves forms between dock sites, other floating forms and the open desktop, by mouse or by menu.
 * DockHandle filters the events of a handle widget: a press notes the form, a move that goes far
 * enough starts the drag and marks a target, and the release drops the form there. targetAt finds
 * the place both for the mark and for the drop. The menu offers such moves without a drag, and
 * canDock decides for both which sites are possible.
 */
#include "DockDrag.h"

#include "DockHost.h"
#include "Menu.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QRubberBand>
#include <QSplitter>

namespace {

/// What takes a dropped form: a site, or another floating form; neither: it floats.
struct Target
{
    // At most one of site and form is set.
    DockSite *site = nullptr;
    Form *form = nullptr;
    QWidget *widget = nullptr;
    QRect part = {}; ///< of the widget; empty for all of it
};

// The site that the form is in already doesn't count. A site without an accepts function takes any
// form.
bool canDock(const Form &form, const DockSite &site)
{
    return &site != form.dockSite() && (!site.accepts || site.accepts(form));
}

/// An empty panel takes no room: it is met at the right edge of the splitter that it ends.
std::optional<Target> emptyPanelAt(const Form &form, QWidget &widget, QPoint position)
{
    constexpr int Reach = 40;
    if (!qobject_cast<QSplitter *>(&widget)
        || widget.mapFromGlobal(position).x() < widget.width() - Reach)
        return std::nullopt;
    for (PanelSite *panel : widget.findChildren<PanelSite *>(Qt::FindDirectChildrenOnly))
        if (panel->isHidden() && canDock(form, *panel)) {
            // In coordinates of the window, because the mark becomes a child of it: a splitter
            // would make a child widget one of its panes.
            QRect part(widget.mapTo(widget.window(), QPoint()), widget.size());
            // As wide as the form, but about half the splitter at most: over 800 pixels, a form of
            // 600 is marked with some 400.
            part.setLeft(part.right() - std::min(form.WindowPosition().width(), part.width() / 2));
            return Target{.site = panel, .widget = widget.window(), .part = part};
        }
    return std::nullopt;
}

/// Null: the form stays where it is.
std::optional<Target> targetAt(const Form &form, QPoint position)
{
    QWidget *const touched = QApplication::widgetAt(position);
    // Empty panels are looked for all the way up first. In a single pass, a site inside the
    // splitter would be met sooner and the panel could never be reached.
    for (QWidget *widget = touched; widget; widget = widget->parentWidget())
        if (const std::optional<Target> panel = emptyPanelAt(form, *widget, position))
            return panel;
    for (QWidget *widget = touched; widget; widget = widget->parentWidget()) {
        auto *site = dynamic_cast<DockSite *>(widget);
        if (site && site == form.dockSite())
            return std::nullopt;
        // A site that refuses the form is passed over, and the search goes on with its parents.
        if (site && canDock(form, *site))
            return Target{.site = site, .widget = widget};
        auto *other = qobject_cast<Form *>(widget);
        if (other && other != &form && other->receivesForms())
            return Target{.form = other, .widget = widget};
    }
    // Nothing on the way up takes the form, or no widget of the program is there: it floats.
    return Target{};
}

/// Dots on a quiet ground.
class DockStrip : public QWidget
{
public:
    explicit DockStrip(Form &form) : QWidget(&form)
    {
        resize(form.width(), fontMetrics().height() * 2 / 3);
        setCursor(Qt::OpenHandCursor);
        setToolTip(
            u"Drag this onto tabs or another window to dock. Right-click for all places."_qs);
        // The strip owns the handle. It stands for one form, so the position doesn't matter.
        new DockHandle(this, [&form](QPoint) { return &form; });
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), toQColor(themeColors().fixed));
        const int dot = std::max(2, height() / 5);
        // Nine dots around the middle, three dot widths apart: a strip 15 pixels high has dots of
        // 3 at steps of 9.
        for (int i = -4; i <= 4; ++i)
            painter.fillRect(width() / 2 + i * 3 * dot, (height() - dot) / 2, dot, dot,
                             toQColor(themeColors().faintText));
    }
};

} // namespace

QWidget *makeDockStrip(Form &form)
{
    return new DockStrip(form);
}

DockHandle::DockHandle(QWidget *handle, std::function<Form *(QPoint)> formAt)
    : QObject(handle), m_handle(handle), m_formAt(std::move(formAt))
{
    handle->installEventFilter(this);
}

// Defined here because the header only declares Menu, and unique_ptr needs the complete type to
// delete it.
DockHandle::~DockHandle() = default;

bool DockHandle::eventFilter(QObject *, QEvent *event)
{
    // Null for events that don't come from the mouse; only the mouse cases below use it.
    const auto *mouse = dynamic_cast<QMouseEvent *>(event);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        // Pressing another button during a drag gives the drag up.
        endDrag();
        if (mouse->button() == Qt::LeftButton && !isDockingLocked()) {
            m_form = m_formAt(mouse->position().toPoint());
            m_start = mouse->globalPosition().toPoint();
        }
        // The handle still gets the press, so a tab bar can select the tab.
        return false;
    case QEvent::MouseMove:
        dragTo(mouse->globalPosition().toPoint());
        return m_dragging;
    case QEvent::MouseButtonRelease:
        if (!m_dragging)
            break;
        drop(mouse->globalPosition().toPoint());
        return true;
    // During a drag the keyboard is grabbed, so keys arrive here. They are swallowed, and Esc also
    // ends the drag.
    case QEvent::KeyPress:
        if (!m_dragging)
            return false;
        if (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            endDrag();
        return true;
    case QEvent::ContextMenu: {
        const auto *click = static_cast<QContextMenuEvent *>(event);
        if (Form *form = m_formAt(click->pos())) {
            m_menu = std::make_unique<Menu>();
            fillDockMenu(m_menu->root, *form);
            m_menu->popup(*m_handle, click->globalPos());
        }
        return true;
    }
    default:
        return false;
    }
    // Only a release without a drag gets here: the noted form is forgotten, and the handle sees an
    // ordinary click.
    endDrag();
    return false;
}

void DockHandle::dragTo(QPoint position)
{
    if (!m_form)
        return;
    if (!m_dragging) {
        // Keeps a click with an unsteady hand from becoming a drag. With a distance of 10, a move
        // by (6, 3) is too short and one by (6, 4) starts it.
        if ((position - m_start).manhattanLength() < QApplication::startDragDistance())
            return;
        m_dragging = true;
        m_handle->grabKeyboard(); // Esc ends the drag
        QApplication::setOverrideCursor(Qt::ClosedHandCursor);
    }
    const std::optional<Target> target = targetAt(*m_form, position);
    QWidget *widget = target ? target->widget : nullptr;
    // A mark that is already on this widget stays, instead of being made anew with each move.
    if (m_mark && m_mark->parentWidget() == widget)
        return;
    delete m_mark;
    if (widget) {
        m_mark = new QRubberBand(QRubberBand::Rectangle, widget);
        m_mark->setGeometry(target->part.isEmpty() ? widget->rect() : target->part);
        m_mark->show();
    }
}

void DockHandle::drop(QPoint position)
{
    // endDrag() clears m_form, so the form is kept here first. It also takes the mark, the cursor
    // and the keyboard grab away before any window changes, but leaves m_start, which the floating
    // case needs.
    const QPointer<Form> dragged = m_form;
    endDrag();
    const std::optional<Target> target = dragged ? targetAt(*dragged, position) : std::nullopt;
    if (!target)
        return;
    Form &form = *dragged;
    if (target->site) {
        form.dockInto(*target->site);
        form.bringUp();
    } else if (target->form) {
        TfrmDockHost::instance().receive(*target->form, form);
    } else {
        const QRect place = form.WindowPosition();
        // A docked form comes out with its corner just above and left of the pointer. A floating
        // one moves as far as the mouse did: from (100, 100), dragged from (150, 110) to (350,
        // 210), it goes to (300, 200).
        const QPoint corner =
            form.isDocked() ? position - QPoint(40, 10) : place.topLeft() + position - m_start;
        form.setWindowPosition({corner, place.size()});
        form.Undock();
    }
}

// Can be called at any time. The keyboard and the cursor are given back only if a drag had begun,
// since override cursors are stacked and each restore has to match one that was set.
void DockHandle::endDrag()
{
    m_form = nullptr;
    delete m_mark;
    if (!std::exchange(m_dragging, false))
        return;
    m_handle->releaseKeyboard();
    QApplication::restoreOverrideCursor();
}

void fillDockMenu(MenuItem &submenu, Form &form)
{
    for (MenuItem *item : submenu.newItems())
        delete item;
    // While docking is locked the places are still listed, but disabled, below this hint.
    if (isDockingLocked())
        submenu.addCommand(u"Ctrl+D unlocks docking"_qs, {}).setEnabled(false);
    const auto add = [&](const QString &caption, auto move) {
        const auto run = [form = QPointer(&form), move] {
            if (form) // it may go while the menu is open
                move(*form);
        };
        submenu.addCommand(caption, run).setEnabled(!isDockingLocked());
    };
    if (form.isDocked())
        add(u"Undock"_qs, [](Form &form) { form.Undock(); });
    for (DockSite *site : DockSite::all()) {
        if (canDock(form, *site))
            add(u"Dock to "_qs + site->title(), [site](Form &form) {
                form.dockInto(*site);
                form.bringUp();
            });
    }
    for (Form *other : Form::all()) {
        if (other != &form && other->isVisible() && other->receivesForms())
            add(u"Dock with "_qs + other->windowTitle(), [other = QPointer(other)](Form &form) {
                // The other window, too, may be gone by the time the command runs.
                if (other)
                    TfrmDockHost::instance().receive(*other, form);
            });
    }
}
