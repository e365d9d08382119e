#pragma once

#include "LabelPlacer.h"
#include "StaticMap.h"

#include <QFontMetrics>

struct LapComparison;
struct LapSummary;

/// A section that a map shows.
struct ShownSection
{
    int index;
    bool isTrap;
    double start, end; ///< metres; the end is the smaller one when the control line lies between
    QPointF middle;
};

/// What the display types draw with, the same on the screen and on paper.
class MapCanvas
{
public:
    MapCanvas(QPainter &painter, QSize area, const MapScene &scene, Medium medium);

    QPainter &painter;
    const QSize area;
    const MapScene &scene;
    const Medium medium;
    const Color background;
    LabelPlacer placer;
    MapPicture picture;

    /// Those of the chosen kind, then the speed traps.
    std::vector<ShownSection> sections() const;
    /// Where the user has put the section's label, if anywhere.
    std::optional<QPoint> labelCorner(const ShownSection &section) const;
    QRect placeLabel(const ShownSection &section, QSize size);

    void setFont(const ColoredFont &font);
    int lineHeight() const { return m_metrics.height(); }
    QSize sizeOf(const QStringList &lines) const; ///< with a margin

    void band(QPolygonF points, Color color, double width);
    void band(const ShownSection &section, Color color);
    void line(QPointF from, QPointF to, Color color, double width = 1);
    Color markerColor() const; ///< of time lines and pointers
    void pointer(const QRect &label, QPointF target);
    /// The colour that it comes out in. On the screen, one that shines through is half there.
    Color fill(const QRect &box, Color color, bool shinesThrough = false);
    /// In the font's colour, as far as that is readable on the ground.
    void write(const QRect &box, const QString &text, Color ground,
               Qt::Alignment alignment = Qt::AlignLeft);

private:
    bool keepsPlaces() const;

    QFontMetrics m_metrics;
    Color m_textColor = White;
};

/// Bands and labels of the display types that compare laps.
void DrawSectionDeltas(MapCanvas &canvas, const LapComparison &laps);
void DrawSummaryTables(MapCanvas &canvas, const LapSummary &summary);

/// With the last point repeated until they make a chain of cubic curves.
QPolygonF bezierChain(QPolygonF points);
