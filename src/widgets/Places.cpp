/*
 * Finds places for windows on one or more monitors: it brings lost ones back, limits their growth,
 * and keeps them off the header of the main window and off each other. The functions share one
 * convention: WindowPosition() has the corner of the frame but the size without it. So they add
 * frameOf() before comparing with screens or other windows, and hand setWindowPosition() a size
 * without the frame again.
 */
#include "Places.h"

#include "Form.h"
#include "Shell.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QScreen>
#include <QStyle>

namespace {

int areaOf(const QRect &rect)
{
    // An invalid rectangle can have two negative sides, whose product would pass for an area.
    return rect.isValid() ? rect.width() * rect.height() : 0;
}

/// The one that shows most of it, else the main one.
const QScreen &screenOf(const QRect &window)
{
    const QScreen *best = QGuiApplication::primaryScreen();
    for (const QScreen *screen : QGuiApplication::screens())
        if (areaOf(screen->geometry() & window) > areaOf(best->geometry() & window))
            best = screen;
    return *best;
}

/// Of the main window, above the results: flag and clocks.
QRect headerPlace()
{
    const Form *main = shell().mainForm();
    const TStringGrid *results = shell().resultsGrid();
    // The empty result does no harm to the callers' sums: it intersects nothing, and its bottom is
    // -1, so the place below it starts at 0.
    if (!main || !results)
        return {};
    QRect place = main->frameGeometry();
    place.setBottom(results->mapToGlobal(QPoint()).y() - 1);
    return place;
}

/// One that hangs over the edge was put there by its user, unless it is by less than a frame: that
/// was a guess when the window found its place.
int stepBack(int start, int size, int wanted, int roomStart, int roomEnd)
{
    // roomEnd is the first pixel outside. In a room from 0 to 1920, a window at 1500 that grows
    // from 300 to 600 would end at 2100, so it steps back by 180, at most to roomStart. The inner
    // max keeps the clamp limits in order when the window starts before the room.
    if (wanted <= size || start + size > roomEnd + titleBarHeight())
        return 0;
    return std::clamp(start + wanted - roomEnd, 0, std::max(0, start - roomStart));
}

bool isWholeOnDesktop(const QRect &window)
{
    // Subtracting all screens lets a window lie across two adjacent monitors and still count as
    // whole.
    QRegion hidden = window;
    for (const QScreen *screen : QGuiApplication::screens())
        hidden -= screen->geometry();
    return hidden.isEmpty();
}

} // namespace

QRect desktopRect()
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    return screen ? screen->virtualGeometry() : QRect();
}

QString desktopText()
{
    QStringList screens;
    for (const QScreen *screen : QGuiApplication::screens()) {
        // Two monitors side by side give "1920x1080+0+0 1280x1024+1920+0".
        const QRect place = screen->geometry();
        screens += u"%1x%2+%3+%4"_qs.arg(place.width())
                       .arg(place.height())
                       .arg(place.left())
                       .arg(place.top());
    }
    return screens.join(u' ');
}

QSize frameOf(const Form &form)
{
    const QSize frame = form.frameSize() - form.size();
    // A frame of zero is real for a borderless form; otherwise it is not known yet, and a title
    // bar is the estimate.
    const bool isKnown = !frame.isNull() || form.borderStyle() == BorderStyle::None;
    return isKnown ? frame : QSize(0, titleBarHeight());
}

int titleBarHeight()
{
    const Form *main = shell().mainForm();
    const int shown = main ? main->geometry().top() - main->y() : 0;
    return shown > 0 ? shown : QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight);
}

void fitOntoDesktop(Form &form)
{
    const QRect place = form.WindowPosition();
    const QSize frame = frameOf(form);
    const QRect whole(place.topLeft(), place.size() + frame);
    const bool floats = form.isWindow() || form.isDocked(); // a clock may lie on the track map
    if (!floats || !form.hasPlace() || form.isMaximized() || isWholeOnDesktop(whole))
        return;
    const QRect room = screenOf(whole).availableGeometry();
    // The size is cut first, so that the moves can satisfy all four edges. With a room up to pixel
    // 1919, a window 400 wide at 1800 has its right edge at 2199 and moves to 1520.
    QRect fitting(whole.topLeft(), whole.size().boundedTo(room.size()));
    fitting.moveRight(std::min(fitting.right(), room.right()));
    fitting.moveBottom(std::min(fitting.bottom(), room.bottom()));
    fitting.moveLeft(std::max(fitting.left(), room.left()));
    fitting.moveTop(std::max(fitting.top(), room.top()));
    form.setWindowPosition({fitting.topLeft(), fitting.size() - frame});
}

void KeepFormOnScreen(Form &form)
{
    // Less strict than fitOntoDesktop(): a window may hang over an edge as long as its top left
    // corner is on a screen.
    if (!QGuiApplication::screenAt(form.WindowPosition().topLeft()))
        fitOntoDesktop(form);
}

bool fillsScreen(const Form &form)
{
    return form.isWindow() && form.borderStyle() == BorderStyle::None
        && (form.isMaximized() || form.geometry().contains(form.screen()->geometry()));
}

void sizeWithinScreen(Form &form, const QSize &wanted)
{
    QRect room = form.screen()->availableGeometry();
    if (form.hasPlace())
        room.setTopLeft(form.pos());
    // The present size counts as room in any case, so lack of space does not shrink the form. With
    // 420x310 left, a form of 200x200 that wants 600x300 gets 420x300.
    form.resize(wanted.boundedTo((room.size() - frameOf(form)).expandedTo(form.size())));
}

void makeRoomToGrow(Form &form, const QSize &wanted)
{
    if (!form.hasPlace())
        return;
    QRect room = form.screen()->availableGeometry();
    if (const QRect header = headerPlace(); header.intersects(room)) // not on another monitor
        room.setTop(header.bottom() + 1);
    const QRect place = form.WindowPosition();
    const QSize frame = frameOf(form), now = place.size() + frame, then = wanted + frame;
    const QPoint back(
        stepBack(place.left(), now.width(), then.width(), room.left(), room.right() + 1),
        stepBack(place.top(), now.height(), then.height(), room.top(), room.bottom() + 1));
    // Moves without resizing. Call it before the form grows, as stepBack() does nothing once the
    // wanted size is reached.
    form.setWindowPosition(place.translated(-back));
}

void moveBesideOthers(Form &form)
{
    const QSize frame = frameOf(form);
    QRect place = form.WindowPosition();
    // With the room ending at 1039, the header at 299 and a frame of 30, 710 are left below the
    // header. That is more than half of a room of 1040, so the height is limited to 710.
    const QRect room = screenOf(place).availableGeometry(), header = headerPlace();
    // On a small screen a high one gives way to flag and clocks.
    if (const int below = room.bottom() - header.bottom() - frame.height();
        2 * below > room.height())
        place.setHeight(std::min(place.height(), std::max(below, form.minimumHeight())));
    const QRect whole(place.topLeft(), place.size() + frame);
    std::vector<QRect> others;
    for (const Form *other : Form::all()) {
        if (other != &form && other != shell().mainForm() && other->isWindow() && other->isVisible()
            && !other->isMinimized())
            others.push_back(other->frameGeometry());
    }

    // Where it hides least, it lies next to the edge of something.
    std::vector<int> lefts{whole.left(), room.left(), room.right() + 1 - whole.width()};
    std::vector<int> tops{whole.top(), header.bottom() + 1, room.top(),
                          room.bottom() + 1 - whole.height()};
    for (const QRect &other : others) {
        lefts.insert(lefts.end(), {other.right() + 1, other.left() - whole.width()});
        tops.insert(tops.end(), {other.bottom() + 1, other.top() - whole.height()});
    }
    const auto cost = [&](QPoint corner) {
        const QRect there(corner, whole.size());
        int hidden = 0;
        bool isOnCorner = false; // it would have to step aside
        for (const QRect &other : others) {
            hidden += areaOf(other & there);
            isOnCorner |= (corner - other.topLeft()).manhattanLength() <= Rounding;
        }
        // Compared from left to right: one pixel less of the header covered outweighs any overlap
        // with other windows, and the distance to the lower right corner of the room decides
        // between equals.
        return std::tuple(areaOf(header & there), isOnCorner, hidden,
                          (room.bottomRight() - there.bottomRight()).manhattanLength());
    };
    // The present place competes even if it is outside the room, and stays if no candidate inside
    // is cheaper.
    QPoint best = whole.topLeft();
    for (const int left : lefts) {
        for (const int top : tops) {
            const QPoint corner(left, top);
            if (room.contains(QRect(corner, whole.size())) && cost(corner) < cost(best))
                best = corner;
        }
    }
    form.setWindowPosition({best, place.size()});
}

void stepAside(Form &form)
{
    // Also from one that is closed and comes back there. Closed ones of its own kind may not.
    const auto isCovered = [&](const Form *other) {
        const QPoint corner = other->WindowPosition().topLeft();
        return other != &form && other != shell().mainForm() && other->isWindow()
            && (other->isVisible() || other->kindName != form.kindName)
            && (corner - form.WindowPosition().topLeft()).manhattanLength() <= Rounding;
    };
    const int titleBar = titleBarHeight();
    const QRect desktop = desktopRect();
    // Each step goes down and right by a title bar. At the right edge the window stays flush and
    // goes on downwards; at the bottom it starts again from the top, but just once. After that it
    // may run over the bottom edge, so that corners do not repeat and the loop ends.
    for (bool fromTop = false; std::ranges::any_of(Form::all(), isCovered);) {
        const QRect place = form.WindowPosition();
        QRect next(place.topLeft() + QPoint(titleBar, titleBar), place.size() + frameOf(form));
        if (next.right() > desktop.right())
            next.moveLeft(std::max(desktop.left(), desktop.right() + 1 - next.width()));
        if (next.bottom() > desktop.bottom() && !std::exchange(fromTop, true))
            next.moveTop(desktop.top());
        form.setWindowPosition({next.topLeft(), place.size()});
    }
}
