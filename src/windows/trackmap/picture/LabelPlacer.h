#pragma once

#include <QPolygonF>
#include <QRect>

#include <vector>

/// Finds room for the labels of a map, first come, first served.
class LabelPlacer
{
public:
    static constexpr int Clearance = 10; ///< pixels beside the track, where the cars drive

    LabelPlacer(QSize area, const QPolygonF &track);

    /// A label that has its place; it is only kept inside the picture.
    QRect take(const QRect &label);
    /// The wanted place when that is free, else one beside the anchor.
    QRect prefer(const QRect &wanted, QPointF anchor);
    /// As near to the anchor as it gets without covering other labels or the track.
    QRect beside(QSize size, QPointF anchor);

private:
    QRect inside(QRect label) const;
    int covered(const QRect &label) const; ///< pixels of other labels

    QSize m_area;
    std::vector<QPoint> m_track;
    std::vector<QRect> m_taken;
};
