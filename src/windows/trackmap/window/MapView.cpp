/*
 * Draws the map in two layers and turns mouse actions into changes of it. The map with its labels
 * goes into a pixmap, which is rebuilt only when a fingerprint of its sources changes or a redraw
 * is requested; the flag and the cars are painted over it, so moving cars cost little. A press
 * records what was picked up, moves shift the flag, a label or the projection, and the release
 * ends the drag. Changes are passed on through callbacks such as onChanged, rather than by
 * rebuilding the pixmap in the handlers.
 */
#include "MapView.h"

#include "CarTracker.h"
#include "Dialogs.h"
#include "Flags.h"
#include "GpsCalibration.h"
#include "Guarded.h"
#include "MapComparison.h"
#include "Numbers.h"
#include "Pictures.h"
#include "TextLiterals.h"
#include "TrackDefinition.h"
#include "TrackDistances.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

/// Of all that the session contributes to a plain map. It is cheaper to look than to be told.
size_t sessionFingerprint()
{
    const TSessionInfo &session = ShownSession();
    size_t hash = qHashMulti(0, session.TrackStatus, session.PreviousTrackStatus,
                             session.PitLaneStatus, TrackRecord.TrackLength, int(theme()));
    for (const TTimeLine &line : TrackRecord.TimeLines)
        hash = qHashMulti(hash, line.Distance, line.Enabled, line.TrackTemperature);
    for (const TSectionData &section : TrackRecord.Sections)
        hash = qHashMulti(hash, section.EndDistance, section.Alias);
    return hash;
}

// Zero in both coordinates means that a label has no place of its own. Custom labels are left
// alone.
void resetLabels()
{
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.TempLocationX = line.TempLocationY = 0;
    for (TSectionData &section : TrackRecord.Sections)
        section.LabelX = section.LabelY = 0;
}

void tellGpsPlace(const MapGeometry &projection, QPointF point)
{
    const std::optional<QPointF> place = screenToGps(projection, point);
    dialogs().message(place ? u"Longitude:%1 Latitude:%2"_qs.arg(fixedText(place->x(), 12, 10),
                                                                 fixedText(place->y(), 12, 10))
                            : u"The map has no GPS calibration."_qs);
}

} // namespace

MapView::MapView(MapMenu &menu, MapLook &look, MapGeometry &projection,
                 const ComparedCars &compared)
    : m_menu(menu),
      m_look(look),
      m_projection(projection),
      m_compared(compared),
      m_carFont(look.CarFont.font)
{
    // Qt no longer clears the widget before painting, so paintEvent has to cover the whole area
    // itself.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::ClickFocus);
    setPopupMenu(*this, &menu.ppmMenu);
}

// Drawing

void MapView::refreshmap()
{
    if ((std::exchange(lapsChanged, false) || RedrawMap) && m_menu.comparesLaps())
        m_comparedLaps = comparisonFingerprint(m_menu, m_compared);
    // The pixel ratio counts too, because the pixmap is made in device pixels and must be rebuilt
    // on a screen with another scale.
    const size_t fingerprint = qHashMulti(sessionFingerprint(), m_comparedLaps, devicePixelRatio());
    // The single | is needed: both exchanges must run. With ||, a requested redraw would leave the
    // old fingerprint in place, and the next call could draw everything again.
    if (std::exchange(RedrawMap, false) | (std::exchange(m_drawnFor, fingerprint) != fingerprint)) {
        drawStatic();
        update();
    }
    m_cars = DrawCars(scene(), m_carFont);
    // The former region is repainted along with the new one, else the cars would leave traces
    // where they were.
    const QRegion former = std::exchange(m_carRegion, m_cars.region(m_carFont));
    update(former + m_carRegion);
}

void MapView::applyOptions()
{
    // Without a map all run on the circle that the first map has taken.
    m_projection.isCircle = m_menu.mnuCircleTrack.isChecked()
        || (TrackOutline.empty() && PrimaryMap && PrimaryMap->menu.mnuCircleTrack.isChecked());
    m_projection.isCounterClockwise = m_menu.mnuCounterClockwise.isChecked();
    m_projection.resizes = m_menu.mnuAutoresize.isChecked();
    // The number of circle points is compared with the lap length in metres. With 4000 points and
    // a lap of 4200 metres the circles are made anew; if both agree, they are kept.
    if (m_projection.isCircle && qint64(CircleOutline.size()) != roundToInt(lapMetres()))
        makeCircles(TrackRecord.TrackLength);
}

void MapView::drawStatic()
{
    // The options go into the projection before it is fitted to the window, and the drawing below
    // uses the fitted result.
    applyOptions();
    m_projection.FitMapToWindow(size());
    m_carFont = CellFont(m_look.CarFont.font);
    m_flag = m_menu.mnuEnableTrackStatusFlag.isChecked()
        ? flagPicture(flagPictureName(ShownSession().TrackStatus))
        : nullptr;

    // A widget of 400 x 300 at a ratio of 1.5 needs 600 x 450 dots. The pixmap is reused while
    // that size stays the same.
    if (const QSize dots = size() * devicePixelRatio(); m_map.size() != dots)
        m_map = QPixmap(dots);
    // An empty widget gives a null pixmap, on which no painter can work.
    if (m_map.isNull())
        return;
    m_map.setDevicePixelRatio(devicePixelRatio());
    m_map.fill(toQColor(m_look.BGColor));
    QPainter painter(&m_map);
    painter.drawPixmap(rect().center() - BackgroundImage.rect().center(), BackgroundImage);
    if (m_projection.ScreenPoints.isEmpty()) {
        painter.setPen(toQColor(ContrastingTextColor(m_look.BGColor, White)));
        painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap,
                         m_projection.isCircle
                             ? u"The feed tells no track length.\nRight-click for Circle Track to "
                               "enter it, or for Load Map."_qs
                             : u"No track map.\nRight-click for Load Map or Circle Track."_qs);
    }
    m_picture = drawStaticMap(painter, size(), scene(), medium);
}

QPoint MapView::centredFlag() const
{
    // In a 400 x 300 widget the centre is (199, 149); a 40 x 20 flag has its own at (19, 9), so
    // its corner goes to (180, 140).
    return rect().center() - (m_flag ? m_flag->rect().center() : QPoint());
}

QRect MapView::flagPlace() const
{
    return {m_menu.mnuCenterTrackStatusFlag.isChecked() ? centredFlag() : m_look.FlagPosition,
            m_flag ? m_flag->size() : QSize()};
}

void MapView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    // After a resize the pixmap still has its old size until the next drawStatic, so the
    // background is filled in first.
    if (m_map.size() != size() * devicePixelRatio())
        painter.fillRect(rect(), toQColor(m_look.BGColor));
    painter.drawPixmap(0, 0, m_map);
    if (m_flag) {
        painter.setOpacity(flagOpacity);
        painter.drawPixmap(flagPlace(), *m_flag);
        painter.setOpacity(1);
    }
    m_cars.paint(painter, m_carFont);
}

void MapView::resizeEvent(QResizeEvent *)
{
    onChanged();
}

// The mouse

/// A little beside a small label is on it.
std::optional<MapLabel> MapView::labelAt(QPoint point) const
{
    // All labels are tried for an exact hit before any is tried with 5 pixels around it, so a near
    // miss cannot beat a true hit. Going backwards, the later of two overlapping labels wins.
    for (const int reach : {0, 5})
        for (auto label = m_picture.labels.rbegin(); label != m_picture.labels.rend(); ++label)
            if (label->place.adjusted(-reach, -reach, reach, reach).contains(point))
                return *label;
    return std::nullopt;
}

void MapView::mousePressEvent(QMouseEvent *event)
{
    const QPoint point = event->position().toPoint();
    // With a modifier key held no label is picked up, which leaves those drags to moveMap.
    const std::optional<MapLabel> label = event->modifiers() ? std::nullopt : labelAt(point);
    const bool isCustom = label && label->kind == MapLabel::Custom;
    SelectedLabel = isCustom ? label->index : -1;
    const bool opensLabelMenu = isCustom && event->button() == Qt::RightButton;
    // Set at every press, so that the label menu does not stay behind after a right click on a
    // custom label.
    setPopupMenu(*this, opensLabelMenu ? &m_menu.mnuCustomLabel : &m_menu.ppmMenu);
    m_drag.reset();
    if (event->button() == Qt::LeftButton)
        m_drag = {point, !event->modifiers() && flagPlace().contains(point), label};
}

/// The feed may have brought another track since the label was picked up.
void MapView::moveLabel(const MapLabel &label)
{
    const auto store = [this](QPoint point, int &x, int &y) {
        const QPoint metres = m_projection.ScreenToTrack(point);
        x = metres.x() != 0 ? metres.x() : 1; // 0 is no place
        y = metres.y() != 0 ? metres.y() : 1;
    };
    // The stored point differs by kind: the top left corner for a section, the middle of the left
    // edge for a temperature, the centre for a custom label.
    const QRect &place = label.place;
    if (label.kind == MapLabel::Section && TrackRecord.Sections.has(label.index)) {
        TSectionData &section = TrackRecord.Sections[label.index];
        store(place.topLeft(), section.LabelX, section.LabelY);
    } else if (label.kind == MapLabel::Temperature && TrackRecord.TimeLines.has(label.index)) {
        TTimeLine &line = TrackRecord.TimeLines[label.index];
        store({place.left(), place.center().y()}, line.TempLocationX, line.TempLocationY);
    } else if (label.kind == MapLabel::Custom && size_t(label.index) < CustomLabels.size()) {
        QPoint &position = CustomLabels[size_t(label.index)].Position;
        store(place.center(), position.rx(), position.ry());
    }
}

void MapView::moveMap(QPoint way, Qt::KeyboardModifiers keys)
{
    // Turning works even with automatic resizing; scale and offset do not. Dragging 30 right and
    // 10 up gives -40, so the angle falls by 4 and, with Shift, the scale by 0.04. The lower limit
    // keeps the scale above zero.
    if (keys & Qt::ControlModifier)
        m_projection.Angle += (way.y() - way.x()) / 10.0;
    if (m_menu.mnuAutoresize.isChecked())
        return;
    if (keys & Qt::ShiftModifier)
        m_projection.Scale = std::max(0.001, m_projection.Scale + (way.y() - way.x()) / 1000.0);
    if (keys & Qt::AltModifier) {
        m_projection.OffsetX += way.x();
        m_projection.OffsetY -= way.y();
    }
}

void MapView::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint point = event->position().toPoint();
    constexpr int Tremble = 3;
    // A shift of (1, 1) is still a click, (2, 1) starts a drag. Until then the starting point
    // stays, so the first step includes the whole way from the press.
    if (!m_drag || (!m_drag->hasMoved && (point - m_drag->last).manhattanLength() < Tremble))
        return;
    const QPoint way = point - std::exchange(m_drag->last, point);
    m_drag->hasMoved = true;
    if (m_drag->ofFlag) {
        m_look.FlagPosition = flagPlace().topLeft() + way;
        // The flag is not part of the pixmap, so a repaint is enough.
        return update();
    }
    if (m_drag->label) {
        m_drag->label->place.translate(way);
        moveLabel(*m_drag->label);
    } else if (event->modifiers()) {
        moveMap(way, event->modifiers());
    } else {
        return;
    }
    onChanged();
}

void MapView::mouseReleaseEvent(QMouseEvent *event)
{
    onClick();
    // Emptied before the work below, which may open a dialog, so that no drag is left over for
    // mouse moves arriving meanwhile.
    const std::optional<Drag> drag = std::exchange(m_drag, std::nullopt);
    if (!drag)
        return;
    guarded("MouseUp", [&] {
        if (drag->hasMoved && drag->label && !drag->ofFlag) {
            // A moved label is reported, a Shift click puts the labels back, and Shift with Ctrl
            // tells the GPS place. The Shift test is for that key alone, so the combination gets
            // past it.
            onLabelsChanged(true);
        } else if (!drag->hasMoved && event->modifiers() == Qt::ShiftModifier) {
            resetLabels();
            onLabelsChanged(false);
        } else if (event->modifiers() == (Qt::ShiftModifier | Qt::ControlModifier)) {
            tellGpsPlace(m_projection, event->position());
        }
    });
}

void MapView::mouseDoubleClickEvent(QMouseEvent *event)
{
    // Qt sends no second press for a double click, so other buttons are handled here as one, which
    // also selects the menu.
    if (event->button() != Qt::LeftButton)
        return mousePressEvent(event);
    // Goes on to the next multiple of 45: 100 / 45 is 2, so the angle becomes 135; 350 gives 8 % 8
    // and thus 0.
    m_projection.Angle = (roundToInt32(std::trunc(m_projection.Angle)) / 45 + 1) % 8 * 45;
    onChanged();
}
