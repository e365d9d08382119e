#include "ClockWindow.h"

#include "Docking.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "Places.h"
#include "PrimaryMap.h"
#include "TargetClocks.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QWindow>

namespace {

constexpr int Margin = 5;

} // namespace

TfrmCustomWindow::TfrmCustomWindow() : Form(u"frmCustomWindow"_qs), tmrDisplay(u"Clock"_qs)
{
    setWindowTitle(m_clock.caption);
    setBorderStyle(BorderStyle::SizeToolWindow);
    setStaysOnTop(true);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::ClickFocus);
    QFont large = font();
    large.setPointSize(48);
    setFont(large);
    resize(668, 180);
    buildMenu();
    tmrDisplay.setInterval(100);
    tmrDisplay.onTimer = [this] { tmrDisplayTimer(); };
}

const ClockType &TfrmCustomWindow::type() const
{
    const std::vector<MenuItem *> &items = mnuType.items();
    const auto checked = std::ranges::find_if(items, &MenuItem::isChecked);
    return clockTypes()[checked == items.end() ? 0 : size_t(checked - items.begin())];
}

// The tick

void TfrmCustomWindow::tmrDisplayTimer()
{
    followTrackMap();
    stayOnDesktop();
    if (!isVisible())
        type().read(m_clock); // a penalty begins with the green flag, seen or not
    refreshSoon();
}

/// Only once it has come to rest: while the desktop gives a window its frame, the place that it
/// tells is a wrong one.
void TfrmCustomWindow::stayOnDesktop()
{
    const bool rests = std::exchange(m_lastPlace, frameGeometry()) == frameGeometry() && !m_grip;
    if (rests && isWindow() && windowState() == Qt::WindowNoState && windowHandle()
        && windowHandle()->isExposed())
        fitOntoDesktop(*this);
}

void TfrmCustomWindow::FormShow()
{
    if (!tmrDisplay.isEnabled())
        tmrDisplay.setEnabled(true);
    m_clock.showsCaption = !mnuHideBorders.isChecked();
    type().read(m_clock);
    const QString &title = m_clock.ownTitle.isEmpty() ? m_clock.caption : m_clock.ownTitle;
    if (windowTitle() != title)
        setWindowTitle(title);
    const Face face{m_clock.text, m_clock.background, m_clock.textColor, &type()};
    if (face == m_face)
        return;
    const QRect changed = changedPart(face);
    m_face = face;
    if (changed == rect())
        fitFont();
    else
        update(changed);
}

void TfrmCustomWindow::FormHide()
{
    if (m_hiddenWithMap)
        return;
    tmrDisplay.setEnabled(false);
    Form::FormHide();
}

void TfrmCustomWindow::onChange(Changes changes, int)
{
    if (changes & Change::Cleared && !type().is(ClockType::Fleeting))
        m_clock.text.clear(); // some readouts keep their text until they know better
    if (changes & Change::MapInFront)
        raise();
}

// The face

void TfrmCustomWindow::FormResize()
{
    fitFont();
}

QString TfrmCustomWindow::sampleText() const
{
    return type().is(ClockType::Short) ? u"0:00"_qs : u"00:00:00"_qs;
}

/// Mostly only the last digit is another one.
QRect TfrmCustomWindow::changedPart(Face face) const
{
    const QString text = std::exchange(face.text, m_face.text);
    const QFontMetrics metrics(m_fittedFont);
    if (face != m_face || type().is(ClockType::Lines) || text.contains(u'\n')
        || metrics.horizontalAdvance(text) != metrics.horizontalAdvance(m_face.text))
        return rect();
    const auto same = std::ranges::mismatch(text, m_face.text).in1 - text.begin();
    const int overhang = metrics.height() / 8;
    return rect().adjusted(width() - Margin - metrics.horizontalAdvance(text.mid(same)) - overhang,
                           0, 0, 0);
}

/// Texts grow in proportion to their font, so one measure tells the size that fills the window.
void TfrmCustomWindow::fitFont()
{
    constexpr int Measured = 200;
    m_fittedFont = font();
    update();
    if (type().is(ClockType::Lines))
        return;
    m_fittedFont.setPixelSize(Measured);
    m_fittedFont.setHintingPreference(QFont::PreferVerticalHinting);
    const QFontMetricsF metrics(m_fittedFont);
    const QSizeF needed = metrics.size(0, m_face.text).expandedTo(metrics.size(0, sampleText()));
    const qreal scale =
        std::min((width() - 2 * Margin) / needed.width(), height() / needed.height());
    m_fittedFont.setPixelSize(std::max(1, int(Measured * scale)));
}

void TfrmCustomWindow::paintEvent(QPaintEvent *)
{
    // The theme's text suits only the theme's background.
    const bool isThemed = m_face.textColor == WindowTextColor && m_face.background != WindowColor;
    QPainter painter(this);
    painter.fillRect(rect(), toQColor(m_face.background));
    painter.setPen(
        toQColor(ContrastingTextColor(m_face.background, isThemed ? Black : m_face.textColor)));
    painter.setFont(m_fittedFont);
    painter.drawText(rect().adjusted(0, 0, -Margin, 0),
                     type().is(ClockType::Lines) ? Qt::AlignCenter | Qt::TextWordWrap
                                                 : Qt::AlignRight | Qt::AlignVCenter,
                     m_face.text);
}

// The track map

void TfrmCustomWindow::followTrackMap()
{
    const QWidget *map = primaryMapImage();
    const bool isLinked = map && mnuLinktoTrackMap.isChecked();
    if (const bool hides = isLinked && !map->isVisible(); hides != m_hiddenWithMap) {
        m_hiddenWithMap = hides;
        setAttribute(Qt::WA_ShowWithoutActivating); // the focus stays where the user works
        setVisible(!hides);
        setAttribute(Qt::WA_ShowWithoutActivating, false);
        return m_mapOrigin.reset(); // it is put right when the desktop has given it its frame
    }
    if (!map || isHidden())
        return;
    if (const QPoint origin = map->mapToGlobal(QPoint());
        origin != std::exchange(m_mapOrigin, origin))
        AlignClockToTrackMap();
}

void TfrmCustomWindow::AlignClockToTrackMap()
{
    const QWidget *map = primaryMapImage();
    if (map && mnuLinktoTrackMap.isChecked())
        setWindowPosition(WindowPosition().translated(map->mapToGlobal(QPoint())
                                                      - mapToGlobal(QPoint()) - m_offset));
}

void AlignClocksToTrackMap()
{
    for (Form *form : Form::all())
        if (auto *clock = dynamic_cast<TfrmCustomWindow *>(form); clock && clock->isVisible())
            clock->AlignClockToTrackMap();
}

void TfrmCustomWindow::takeOffset()
{
    if (const QWidget *map = primaryMapImage(); map && map->isVisible() && isVisible())
        m_offset = map->mapToGlobal(QPoint()) - mapToGlobal(QPoint());
}

/// Only the user's moves count: a map that has moved is followed at the next tick.
void TfrmCustomWindow::moveEvent(QMoveEvent *)
{
    const QWidget *map = primaryMapImage();
    if (map && m_mapOrigin == map->mapToGlobal(QPoint())
        && (m_grip || (isWindow() && isActiveWindow())))
        takeOffset();
}

void TfrmCustomWindow::placeOn(QWidget *map)
{
    if (map == parentWidget())
        return;
    const bool isShown = !isHidden();
    if (map) {
        const QPoint corner = mapToGlobal(QPoint());
        setBorderStyle(BorderStyle::None);
        setParent(map, Qt::Widget);
        move(map->mapFromGlobal(corner));
    } else {
        setBorderStyle(BorderStyle::SizeToolWindow);
    }
    mnuHideBorders.setChecked(map);
    mnuUnDock.setVisible(map);
    if (isShown)
        show();
}

void TfrmCustomWindow::toggleBorders()
{
    if (!isWindow())
        return mnuHideBorders.setChecked(true);
    setBorderStyle(mnuHideBorders.isChecked() ? BorderStyle::None : BorderStyle::SizeToolWindow);
    bringUp();
}

// The mouse: a clock without borders has nothing else to be held by

void TfrmCustomWindow::mousePressEvent(QMouseEvent *event)
{
    m_wasDragged = false;
    if (event->button() == Qt::LeftButton)
        m_grip = event->globalPosition().toPoint() - pos();
}

void TfrmCustomWindow::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_grip)
        return;
    const QPoint corner = event->globalPosition().toPoint() - *m_grip;
    m_wasDragged |= (corner - pos()).manhattanLength() >= QApplication::startDragDistance();
    if (m_wasDragged)
        move(corner);
}

void TfrmCustomWindow::mouseReleaseEvent(QMouseEvent *event)
{
    m_grip.reset();
    QWidget *map = primaryMapImage();
    if (m_wasDragged) {
        const bool isOnMap = map && map->isVisible()
            && map->rect().contains(QRect(map->mapFromGlobal(mapToGlobal(QPoint())), size()));
        if (isOnMap && !isDockingLocked())
            placeOn(map);
        else if (!isWindow() && !parentWidget()->rect().intersects(geometry()))
            placeOn(nullptr);
        takeOffset();
    } else if (event->button() == Qt::LeftButton && event->modifiers() & Qt::ShiftModifier) {
        guarded("Clock", [this] {
            if (type().is(ClockType::Fleeting))
                SetClockType(type(), true);
            else if (type().is(ClockType::NeedsDuration))
                SetDuration();
        });
    }
}

void TfrmCustomWindow::mouseDoubleClickEvent(QMouseEvent *)
{
    mnuHideBorders.click();
}
