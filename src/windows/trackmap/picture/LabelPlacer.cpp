#include "LabelPlacer.h"

#include <QLineF>

#include <limits>

namespace {

constexpr int Step = 6; ///< pixels between the points of the track, and between tries
constexpr int Rings = 30, Directions = 16;

/// The label touches a point so far from the anchor, and lies beyond it.
QRect placed(QSize size, QPointF anchor, int distance, int direction)
{
    const QPointF way = QLineF::fromPolar(1, 360.0 * direction / Directions).p2();
    const QPointF toEdge = way / std::max(std::abs(way.x()), std::abs(way.y()));
    const QPointF corner((toEdge.x() - 1) * size.width() / 2, (toEdge.y() - 1) * size.height() / 2);
    return {(anchor + way * distance + corner).toPoint(), size};
}

} // namespace

LabelPlacer::LabelPlacer(QSize area, const QPolygonF &track) : m_area(area)
{
    for (const QPointF &point : track)
        if (m_track.empty() || (point - m_track.back()).manhattanLength() >= Step)
            m_track.push_back(point.toPoint());
}

QRect LabelPlacer::inside(QRect label) const
{
    label.moveTo(std::max(0, std::min(label.left(), m_area.width() - label.width() - 1)),
                 std::max(0, std::min(label.top(), m_area.height() - label.height() - 1)));
    return label;
}

int LabelPlacer::covered(const QRect &label) const
{
    int pixels = 0;
    for (const QRect &other : m_taken) {
        const QRect both = label & other;
        pixels += both.width() * both.height();
    }
    return pixels;
}

QRect LabelPlacer::take(const QRect &label)
{
    m_taken.push_back(inside(label).adjusted(-2, -1, 2, 1));
    return inside(label);
}

QRect LabelPlacer::prefer(const QRect &wanted, QPointF anchor)
{
    const QRect label = inside(wanted);
    const bool isFree = covered(label) == 0
        && std::ranges::none_of(m_track,
                                [&](const QPoint &point) { return label.contains(point); });
    return isFree ? take(wanted) : beside(wanted.size(), anchor);
}

QRect LabelPlacer::beside(QSize size, QPointF anchor)
{
    // All costs are in pixels of distance.
    constexpr int PerTrackPoint = 15;
    QRect best;
    double least = std::numeric_limits<double>::max();
    for (int distance = Clearance + 1; distance <= Rings * Step && distance < least;
         distance += Step) {
        for (int direction = 0; direction < Directions; ++direction) {
            const QRect label = inside(placed(size, anchor, distance, direction));
            double cost = distance + covered(label);
            if (cost >= least)
                continue;
            const QRect around = label.adjusted(-Clearance, -Clearance, Clearance, Clearance);
            for (const QPoint &point : m_track)
                cost += around.contains(point) ? PerTrackPoint : 0;
            if (cost < least) {
                least = cost;
                best = label;
            }
        }
    }
    return take(best);
}
