/*
 * Turns the outlines about the track's first point, scales them and moves them into a drawing
 * area, and converts single points both ways. FitMapToWindow settles the scale and offsets that
 * both conversions use, and fills the screen lines along which pointAt and pointsBetween measure.
 * Y is flipped on the way, which is why OffsetY enters with a minus sign.
 */
#include "MapGeometry.h"

#include "Numbers.h"
#include "TextTools.h"

#include <QTransform>

#include <cmath>

namespace {

constexpr double RadiansPerDegree = 0.0174532; ///< as the places in definition files were made

QTransform turning(double angle, QPointF centre)
{
    QTransform transform = QTransform::fromTranslate(centre.x(), centre.y());
    // The call written last acts first on a point: centre to zero, turn, centre back.
    return transform.rotateRadians(-angle).translate(-centre.x(), -centre.y());
}

} // namespace

QPoint MapGeometry::origin() const
{
    return track().empty() ? QPoint()
                           : QPoint(roundToInt32(track()[0].X), roundToInt32(track()[0].Y));
}

QPolygonF MapGeometry::turned(const Outline &outline) const
{
    QPolygonF points;
    points.reserve(qsizetype(outline.size()));
    for (const TTrackArray &point : outline)
        points += QPointF(point.X, point.Y);
    // The circle has the same shape either way; reversing its points makes distances along it run
    // the other way.
    if (isCircle && isCounterClockwise)
        std::reverse(points.begin(), points.end());
    return turning(Angle * RadiansPerDegree, origin()).map(points);
}

void MapGeometry::chooseScale(const QRect &box, QSize area, int pageLine)
{
    const double width = box.width(), height = box.height();
    const double scale = pageLine > 0
        ? std::min(area.width() * 0.9 / width, (area.height() - 2 * pageLine) * 0.9 / height)
        : std::min((area.width() - 50) * 0.9 / width, (area.height() - 50) * 0.85 / height);
    // A box without width or height, or an area too small for the margins, leaves scale and
    // offsets as they were.
    if (box.isEmpty() || scale <= 0)
        return;
    Scale = scale;
    // Centred, then moved left by 2.5 % of the width: a map 800 pixels wide in an area of 1000
    // starts at 100 - 25 = 75.
    OffsetX = roundToInt32(area.width() - width * Scale) / 2 - roundToInt32(box.x() * Scale)
        - int(area.width() * 0.025);
    OffsetY = -roundToInt32((box.y() + height) * Scale)
        - roundToInt32(area.height() - height * Scale) / 2 - int(area.height() * 0.025);
}

void MapGeometry::FitMapToWindow(QSize area, int pageLine)
{
    const QPolygonF onTrack = turned(track()), inPit = turned(pitLane());
    if (resizes || Scale <= 0) {
        const QRectF box = QPolygonF(onTrack + inPit).boundingRect();
        const QPoint corner = box.topLeft().toPoint();
        const QPoint size = box.bottomRight().toPoint() - corner;
        chooseScale(QRect(corner, QSize(size.x(), size.y())), area, pageLine);
    }
    const QTransform toScreen(Scale, 0, 0, -Scale, OffsetX, -OffsetY);
    ScreenPoints = toScreen.map(onTrack);
    PitScreenPoints = toScreen.map(inPit);
}

QPoint MapGeometry::TrackPointToScreen(QPoint metres) const
{
    const QPoint point = RotatePointAbout(metres, Angle * RadiansPerDegree, origin());
    return {roundToInt32(OffsetX + point.x() * Scale), roundToInt32(-OffsetY - point.y() * Scale)};
}

QPoint MapGeometry::ScreenToTrack(QPoint pixels) const
{
    if (Scale <= 0)
        return {};
    const QPoint point(roundToInt32((double(pixels.x()) - OffsetX) / Scale),
                       roundToInt32(-(double(pixels.y()) + OffsetY) / Scale));
    return RotatePointAbout(point, -Angle * RadiansPerDegree, origin());
}

QPointF pointAt(const QPolygonF &line, double metres)
{
    if (line.isEmpty())
        return {};
    // Written this way round so that a NaN ends here too and never becomes an index.
    if (!(metres > 0))
        return line.first();
    if (metres >= double(line.size() - 1))
        return line.last();
    // At 12.25 the result is a quarter of the way from point 12 to point 13.
    const auto index = qsizetype(metres);
    return line[index] + (line[index + 1] - line[index]) * (metres - double(index));
}

QPolygonF pointsBetween(const QPolygonF &line, double from, double to, int step)
{
    const auto lap = double(line.size() - 1);
    if (lap < 1)
        return {};
    from = std::clamp(from, 0.0, lap);
    to = std::clamp(to, 0.0, lap);
    // Over the control line the way wraps: from 90 to 10 on a lap of 100 it is 10 - 90 + 100 = 20.
    const double length = to >= from ? to - from : to - from + lap;
    QPolygonF points;
    for (double way = 0; way < length; way += std::max(1, step))
        points += pointAt(line, std::fmod(from + way, lap));
    // The end is added by itself, as the steps stop short of it.
    return points << pointAt(line, to);
}

QPointF turnedAbout(QPointF point, double angle, QPointF centre)
{
    return turning(angle, centre).map(point);
}
