/*
 * Paints the series of a chart in four layers, and finds the point at a place by walking the same
 * layers. For each layer a Layer object estimates how many points are in view, chooses smooth or
 * fast drawing by that, and draws lines and bars before markers. Lines pass through ThinnedLine,
 * which limits what is stroked by pixel columns; markers are images that MarkerPainter keeps.
 * Layers hold pointers into chart.series, so the chart must not change during a call.
 */
#include "SeriesPainter.h"

#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <ranges>

namespace {

constexpr int LargestSize = 40; // of lines and points, whatever a file says
constexpr size_t MostSmoothPoints = 4000; // more are drawn the fast way
constexpr size_t ManySeries = 10;

using SeriesList = std::vector<const ChartSeries *>;

// Corners lie on a circle around the origin, with the radius stretched per shape; a shape that is
// not in the table becomes a circle. As y grows downwards, -90 degrees puts the first corner of
// Triangle at the top.
QPainterPath outlineOf(PointShape shape, double radius)
{
    struct Polygon
    {
        int corners, turn; ///< degrees of the first corner
        double stretch;
    };
    static const std::map<PointShape, Polygon> polygons = {
        {PointShape::Triangle, {3, -90, 1.3}},     {PointShape::DownTriangle, {3, 90, 1.3}},
        {PointShape::LeftTriangle, {3, 180, 1.3}}, {PointShape::RightTriangle, {3, 0, 1.3}},
        {PointShape::Diamond, {4, 0, 1.2}},        {PointShape::Rectangle, {4, 45, 1.25}},
        {PointShape::Hexagon, {6, 0, 1.1}}};
    QPainterPath path;
    const auto found = polygons.find(shape);
    if (found == polygons.end()) {
        path.addEllipse(QPointF(), radius, radius);
        // The path fills by the odd-even rule, so the inner circle is a hole.
        if (shape == PointShape::Donut)
            path.addEllipse(QPointF(), radius / 2, radius / 2);
        return path;
    }
    const auto [corners, turn, stretch] = found->second;
    QPolygonF polygon;
    for (int corner = 0; corner <= corners; ++corner) {
        const double angle = (turn + corner * 360.0 / corners) * std::numbers::pi / 180;
        polygon << QPointF(std::cos(angle), std::sin(angle)) * radius * stretch;
    }
    path.addPolygon(polygon);
    return path;
}

QImage makeMarker(const ChartSeries &series, int size, QColor color, double scale)
{
    QImage image;
    if (!series.picture.isEmpty() && image.loadFromData(series.picture)) {
        const int height = qRound(std::max(14, 2 * size) * scale); // a number has to be legible
        image = image.scaled(3 * height, height, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        image.convertTo(QImage::Format_ARGB32_Premultiplied);
        image.setDevicePixelRatio(scale);
        return image;
    }
    // 1.3 is the largest stretch in outlineOf, so no corner is cut off: size 5 at scale 1 gives 2
    // * 7 + 1 = 15 pixels.
    const int side = qRound((2 * std::ceil(size * 1.3) + 1) * scale);
    image = QImage(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    {
        // Drawn in raw pixels while the image's ratio is still 1, hence size * scale; with the
        // ratio set earlier the shape would be scaled twice.
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(side / 2.0, side / 2.0);
        painter.fillPath(outlineOf(series.shape, size * scale), color);
    }
    image.setDevicePixelRatio(scale);
    return image;
}

/// Far outside the area, where a deep zoom puts points, pixels still have to fit an integer.
double bounded(double pixel)
{
    return std::clamp(pixel, -1e6, 1e6);
}

/// A line of one colour. Of the points that share a pixel column it keeps four, and of a level
/// stretch its ends.
class ThinnedLine
{
public:
    // The first point of a column is appended at once; the others only move the extremes and the
    // last point until closeColumn. Heights 5, 9, 2, 6 in one column come out as 5, 2, 9, 6.
    void add(QPointF point)
    {
        const int column = int(point.x());
        if (m_open && column == m_column) {
            m_top = std::min(m_top, point.y());
            m_bottom = std::max(m_bottom, point.y());
            m_last = point;
            return;
        }
        closeColumn();
        append(point);
        m_open = true;
        m_column = column;
        m_top = m_bottom = point.y();
        m_last = point;
    }
    /// The line so far; the next point begins another.
    QPolygonF take()
    {
        closeColumn();
        return std::exchange(m_points, {});
    }

private:
    void closeColumn()
    {
        if (!std::exchange(m_open, false))
            return;
        // add() has left the column's first point at the end of m_points, appended or in place of
        // a level one, so it must be read before the extremes follow.
        const double first = m_points.constLast().y(), last = m_last.y();
        if (m_top < std::min(first, last))
            append({m_last.x(), m_top});
        if (m_bottom > std::max(first, last))
            append({m_last.x(), m_bottom});
        if (m_last != m_points.constLast())
            append(m_last);
    }
    void append(QPointF point)
    {
        const qsizetype count = m_points.size();
        // (1,4), (2,4), (3,4) becomes (1,4), (3,4). A point further left is appended instead, as
        // replacing would lose the end already reached.
        if (count > 1 && m_points.at(count - 1).y() == point.y()
            && m_points.at(count - 2).y() == point.y() && m_points.at(count - 1).x() <= point.x())
            m_points.last() = point;
        else
            m_points.append(point);
    }

    QPolygonF m_points;
    bool m_open = false;
    int m_column = 0;
    double m_top = 0, m_bottom = 0;
    QPointF m_last;
};

/// Where the bars of a series stand: all series share the room around each X value.
struct BarPlace
{
    double offset, width;
};

// The series must be an element of chart.series and of kind Bars: its address tells how many bar
// series come before it, and their total divides the room. Hidden ones count too, so bars keep
// their places. With a step of 30 pixels and three such series the room is 24 and each bar 8 wide,
// at offsets -12, -4 and 4.
BarPlace barPlace(const Chart &chart, const PlotArea &area, const ChartSeries &series)
{
    const std::vector<ChartPoint> &points = series.points;
    const double step = chart.bottom.isTime() && points.size() > 1
        ? (points.back().x - points.front().x) / double(points.size() - 1)
        : chart.bottom.isTime() ? 1.0 / 1440
                                : 1;
    const auto isBars = [](const ChartSeries &one) { return one.kind == ChartSeries::Bars; };
    const double room = 0.8 * (area.bottom.pixel(step) - area.bottom.pixel(0));
    const double width = room / double(std::ranges::count_if(chart.series, isBars));
    return {double(std::count_if(chart.series.data(), &series, isBars)) * width - room / 2, width};
}

QRectF barOf(const ChartPoint &point, BarPlace place, const PlotArea &area)
{
    const double left = bounded(area.bottom.pixel(point.x) + place.offset);
    return QRectF(
               QPointF(left, bounded(area.left.pixel(0))),
               QPointF(left + std::clamp(place.width, 1.0, 1e6), bounded(area.left.pixel(point.y))))
        .normalized();
}

/// Draws some of the series: all their lines, then all their points.
class Layer
{
public:
    Layer(QPainter &painter, const Chart &chart, const PlotArea &area, const ChartColors &colors,
          MarkerPainter &markers)
        : m_painter(painter), m_chart(chart), m_area(area), m_colors(colors), m_markers(markers)
    {
    }

    // The list must not be empty, because a maximum is taken over it at the end. m_smooth is set
    // before anything is drawn, since stroke and paintMarkers go by it.
    void paint(const SeriesList &list)
    {
        std::vector<size_t> inView;
        for (const ChartSeries *series : list)
            inView.push_back(pointsInView(*series));
        m_smooth = std::reduce(inView.begin(), inView.end()) <= MostSmoothPoints;
        m_painter.setRenderHint(QPainter::Antialiasing, m_smooth);
        for (const ChartSeries *series : list) {
            if (series->kind == ChartSeries::Bars)
                paintBars(*series);
            if (series->kind != ChartSeries::Line)
                continue;
            const bool isBold = series->standsOut && !series->highlighted;
            const int width =
                std::clamp(m_chart.lineWidthOf(*series) + (isBold ? 2 : 0), 1, LargestSize);
            // Among many, a colour alone is not found: the line gets edges.
            if ((isBold || series->highlighted) && m_chart.series.size() > ManySeries)
                paintLine(*series, width + 2, m_colors.text);
            // Where there are edges, this covers them except for one pixel on each side.
            paintLine(*series, width);
        }
        m_painter.setRenderHint(QPainter::Antialiasing, false);
        paintMarkers(list, std::ranges::max(inView));
    }

private:
    /// Of a long series, as a sample tells it.
    size_t pointsInView(const ChartSeries &series) const
    {
        const AxisRange view{m_area.bottom.value(m_area.rect.left()),
                             m_area.bottom.value(m_area.rect.right())};
        // One point is read per stride and counts for all of it: 25,000 points go in steps of 26,
        // while below 1000 the count is exact.
        const size_t stride = series.points.size() / 1000 + 1;
        size_t count = 0;
        for (size_t index = 0; index < series.points.size(); index += stride)
            count += view.contains(series.points[index].x) ? stride : 0;
        return count;
    }

    QColor colorOf(const ChartSeries &series, Color pointColor) const
    {
        return m_colors.readable(pointColor == SeriesColor ? m_chart.colorOf(series) : pointColor);
    }

    void stroke(const QPolygonF &line, QColor color, int width)
    {
        if (line.size() < 2)
            return;
        if (m_smooth && width > 1) {
            // One long outline crosses itself again and again, which is slow to fill.
            m_painter.setPen(QPen(color, width, Qt::SolidLine, Qt::SquareCap));
            for (qsizetype i = 1; i < line.size(); ++i)
                m_painter.drawLine(line[i - 1], line[i]);
            return;
        }
        // Only lines of one pixel are fast: a wider one is several side by side.
        m_painter.setPen(QPen(color, 1));
        for (int pass = 0; pass < width; ++pass) {
            // Width 3 draws copies moved down by -1, 0 and 1; the middle one also goes a pixel to
            // the right, or a steep line would hardly widen.
            const int down = pass - width / 2;
            m_painter.drawPolyline(line.translated(pass % 2, down));
        }
    }

    // A segment takes the colour of the point that ends it, and each run of visible segments of
    // one colour is stroked as a piece. allOver replaces these colours.
    void paintLine(const ChartSeries &series, int width, std::optional<QColor> allOver = {})
    {
        const AxisMap &vertical = m_area.verticalOf(series);
        const double left = m_area.rect.left(), right = m_area.rect.right() + 1;
        ThinnedLine line;
        Color color = SeriesColor;
        bool isOpen = false;
        const auto finish = [&] {
            if (std::exchange(isOpen, false))
                stroke(line.take(), allOver.value_or(colorOf(series, color)), width);
        };
        QPointF from;
        for (const ChartPoint &point : series.points) {
            const QPointF to(bounded(m_area.bottom.pixel(point.x)),
                             bounded(vertical.pixel(point.y)));
            // Going by the extent of the segment, not by its ends, keeps one that crosses the
            // whole area with both points outside.
            const bool isInView = &point != series.points.data() && !point.startsAnew
                && std::max(from.x(), to.x()) >= left && std::min(from.x(), to.x()) <= right;
            // Has to come before color changes, because finish strokes the piece in the old one.
            if (!isInView || point.color != color)
                finish();
            color = point.color;
            // A piece starts at the previous point, so that no gap opens where only the colour
            // changes.
            if (isInView && !std::exchange(isOpen, true))
                line.add(from);
            if (isInView)
                line.add(to);
            from = to;
        }
        finish();
    }

    void paintBars(const ChartSeries &series)
    {
        const BarPlace place = barPlace(m_chart, m_area, series);
        const QColor color = colorOf(series, SeriesColor);
        for (const ChartPoint &point : series.points) {
            // Without height there is nothing to fill, yet drawRect would leave a line at zero.
            if (point.y == 0)
                continue;
            const QRect bar = barOf(point, place, m_area).toRect();
            m_painter.fillRect(bar, color);
            if (series.highlighted || (series.standsOut && bar.width() > 3)) {
                m_painter.setPen(QPen(m_colors.text, series.highlighted ? 2 : 1));
                m_painter.drawRect(bar);
            }
        }
    }

    /// From the top down, so that a place goes to the point that would be seen there.
    void paintMarkers(const SeriesList &list, size_t mostInView)
    {
        const int cell = m_smooth ? 1 : 3;
        const QRect rect = m_area.rect;
        // The extra column and row take places on the far edge, which contains() accepts: at width
        // 300 and cell 3, x = 300 falls in column 100 of 101.
        const int columns = rect.width() / cell + 1;
        std::vector<bool> taken(size_t(columns) * size_t(rect.height() / cell + 1));
        std::vector<std::pair<QPointF, QImage>> marks;
        for (const ChartSeries *each : std::views::reverse(list)) {
            const ChartSeries &series = *each;
            const int size = std::min(m_chart.pointSizeOf(series), LargestSize);
            if (size < 1 || series.kind == ChartSeries::Bars)
                continue;
            // Points that touch would only blur their line; those with a colour tell something.
            const bool isCrowded = series.kind == ChartSeries::Line
                && mostInView * size_t(2 * size) > size_t(rect.width());
            // At width 600 and size 4, lines are crowded from 76 points, as 76 * 8 exceeds 600;
            // above 1200 they lose the coloured markers too.
            if (isCrowded && mostInView > 2 * size_t(rect.width()))
                continue;
            // Empty at first, so that the first point drawn fetches a marker; later ones reuse it
            // until the colour changes.
            std::optional<Color> color;
            QImage marker;
            for (const ChartPoint &point : series.points) {
                if (isCrowded && point.color == SeriesColor)
                    continue;
                const QPointF place(m_area.bottom.pixel(point.x),
                                    m_area.verticalOf(series).pixel(point.y));
                if (!QRectF(rect).contains(place))
                    continue;
                const QPoint inside = place.toPoint() - rect.topLeft();
                // A proxy into the vector, not a copy: setting it below marks the cell.
                auto isTaken = taken[size_t(inside.y() / cell * columns + inside.x() / cell)];
                if (isTaken)
                    continue;
                isTaken = true;
                if (std::exchange(color, point.color) != point.color)
                    marker = m_markers.marker(series, isCrowded ? std::min(size, 2) : size,
                                              colorOf(series, point.color),
                                              MarkerPainter::scaleOf(m_painter));
                marks.emplace_back(place, marker);
            }
        }
        for (const auto &[place, marker] : std::views::reverse(marks))
            MarkerPainter::draw(m_painter, marker, place);
    }

    QPainter &m_painter;
    const Chart &m_chart;
    const PlotArea &m_area;
    const ChartColors &m_colors;
    MarkerPainter &m_markers;
    bool m_smooth = true;
};

/// From the bottom up: guide lines that are nobody's, the rest, what stands out, what is
/// highlighted.
std::array<SeriesList, 4> layersOf(const Chart &chart)
{
    std::array<SeriesList, 4> layers;
    for (const ChartSeries &series : chart.series) {
        const int layer = series.highlighted ? 3 : series.standsOut ? 2 : !series.owner.isEmpty();
        // What is hidden or transparent gets into no layer, so pointAt cannot find it either.
        if (chart.shows(series) && !series.transparent)
            layers[size_t(layer)].push_back(&series);
    }
    return layers;
}

// share tells how far along the segment the nearest place is; without length the segment counts as
// a point. From (0,0) to (10,0), the place (13,4) gives 1.3, clamped to 1, and so the distance 5
// to the end.
double distanceToLine(QPointF place, QPointF from, QPointF to)
{
    const QPointF way = to - from;
    const double length = QPointF::dotProduct(way, way);
    const double share = length > 0 ? QPointF::dotProduct(place - from, way) / length : 0;
    return QLineF(place, from + way * std::clamp(share, 0.0, 1.0)).length();
}

} // namespace

// The reference holds only until the next call, which may clear or regrow the hash; paintMarkers
// therefore copies the image.
const QImage &MarkerPainter::marker(const ChartSeries &series, int size, QColor color, double scale)
{
    constexpr int MostKept = 2000;
    if (m_markers.size() > MostKept)
        m_markers.clear();
    QImage &image =
        m_markers[qHashMulti(0, int(series.shape), size, color.rgb(), scale, series.picture)];
    if (image.isNull())
        image = makeMarker(series, size, color, scale);
    return image;
}

void MarkerPainter::draw(QPainter &painter, const QImage &marker, QPointF middle)
{
    const QSizeF half = marker.deviceIndependentSize() / 2;
    painter.drawImage((middle - QPointF(half.width(), half.height())).toPoint(), marker);
}

double MarkerPainter::scaleOf(const QPainter &painter)
{
    return painter.deviceTransform().m11();
}

void paintSeries(QPainter &painter, const Chart &chart, const PlotArea &area,
                 const ChartColors &colors, MarkerPainter &markers)
{
    painter.setBrush(Qt::NoBrush);
    for (const SeriesList &list : layersOf(chart)) {
        if (!list.empty())
            Layer(painter, chart, area, colors, markers).paint(list);
    }
}

// nearest starts at 6 pixels, so for anything further away both indexes stay -1. Layers come
// bottom first and <= lets a later hit win a tie, so the topmost is found.
PointIndex pointAt(const Chart &chart, const PlotArea &area, QPoint place)
{
    constexpr double Reach = 6;
    PointIndex found;
    double nearest = Reach;
    for (const SeriesList &list : layersOf(chart)) {
        for (const ChartSeries *series : list) {
            const bool isBars = series->kind == ChartSeries::Bars;
            const BarPlace bars = isBars ? barPlace(chart, area, *series) : BarPlace();
            QPointF from;
            for (int index = 0; index < int(series->points.size()); ++index) {
                const ChartPoint &point = series->points[size_t(index)];
                const QPointF to(area.bottom.pixel(point.x),
                                 area.verticalOf(*series).pixel(point.y));
                // With from equal to to, the segment shrinks to a point and isBefore stays false,
                // so index 0 cannot become -1.
                if (index == 0 || series->kind != ChartSeries::Line || point.startsAnew)
                    from = to;
                // A bar is either hit or missed: 0 inside, and 12 outside, which is beyond reach.
                const double distance = !isBars                ? distanceToLine(place, from, to)
                    : barOf(point, bars, area).contains(place) ? 0
                                                               : 2 * Reach;
                if (distance <= nearest) {
                    nearest = distance;
                    // On the segment between points 4 and 5, a place nearer to 4 gives 5 - 1 = 4.
                    const bool isBefore = QLineF(place, from).length() < QLineF(place, to).length();
                    found = {int(series - chart.series.data()), index - isBefore};
                }
                from = to;
            }
        }
    }
    return found;
}
