#include "GapMapPainter.h"

#include "DisplaySettings.h"
#include "Model.h"
#include "Numbers.h"
#include "ShownTimes.h"
#include "Theme.h"

#include <QPainter>

namespace {

QColor translucent(Color color, int alpha)
{
    QColor result = toQColor(color);
    result.setAlpha(std::clamp(alpha, 0, 255));
    return result;
}

/// The map's own ways of drawing, whichever way round it lies.
struct Canvas
{
    QPainter &painter;
    const GapScale &scale;
    int breadth;

    bool isHorizontal() const { return scale.options.horizontal; }

    void fill(int from, int to, int acrossFrom, int acrossTo, const QColor &color) const
    {
        const QPoint size = scale.point(to - from, acrossTo - acrossFrom);
        painter.fillRect(QRect(scale.point(from, acrossFrom), QSize(size.x(), size.y())), color);
    }
    void lineAcross(int along, int from, int to, const QColor &color) const
    {
        fill(along, along + 1, from, to, color);
    }
    /// From its top left corner on, but never beyond the window.
    void write(int x, int y, const QString &text, Color color) const
    {
        const QFontMetrics metrics = painter.fontMetrics();
        const QPoint size = scale.point(scale.length, breadth);
        painter.setPen(toQColor(color));
        painter.drawText(std::max(0, std::min(x, size.x() - widthOf(text))),
                         std::max(0, std::min(y, size.y() - metrics.height())) + metrics.ascent(),
                         text);
    }
    int widthOf(const QString &text) const { return painter.fontMetrics().horizontalAdvance(text); }
};

void drawScale(const Canvas &canvas, const GapMapLook &look)
{
    const GapScale &scale = canvas.scale;
    const QColor color = toQColor(look.fgcolor);
    const Color text = ContrastingTextColor(look.bgcolor, Black);
    const auto [low, high] = std::minmax(scale.ScaleStart, scale.ScaleEnd);
    canvas.fill(low, high, scale.AxisPos, scale.AxisPos + 1, color);
    canvas.fill(scale.CentrePos - 1, scale.CentrePos + 2, 0, canvas.breadth,
                toQColor(TeamCarColor));
    for (const int end : {low, high}) {
        const QString label = scale.endLabel(end == scale.ScaleStart);
        canvas.lineAcross(end, scale.LaneStart, scale.LaneEnd, color);
        if (canvas.isHorizontal())
            canvas.write(end == low ? end : end - canvas.widthOf(label), scale.LaneEnd, label,
                         text);
        else
            canvas.write(5, end == low ? end : end - canvas.painter.fontMetrics().height(), label,
                         text);
    }
}

void drawTicks(const Canvas &canvas, const QColor &color)
{
    const GapScale &scale = canvas.scale;
    const double second = unitsPerSecond();
    const double pixelsPerSecond = std::abs(scale.PixelsPerUnit) * second;
    const int step = pixelsPerSecond > 10 ? 1 : 5, longStep = step == 1 ? 5 : 10;
    if (pixelsPerSecond * step < 2) // they would be one smear
        return;
    const double last = std::min(scale.Range / second, scale.length / pixelsPerSecond);
    for (int seconds = step; seconds <= last; seconds += step) {
        const int offset = int(seconds * pixelsPerSecond);
        const int reach = seconds % longStep == 0 ? scale.LabelSize : scale.LabelSize / 2;
        for (const int along : {scale.CentrePos - offset, scale.CentrePos + offset})
            canvas.lineAcross(along, scale.AxisPos - reach, scale.AxisPos + reach, color);
    }
}

void drawRange(const Canvas &canvas, const TTimeRange &range, Color background)
{
    constexpr int Alpha = 0x40;
    const GapScale &scale = canvas.scale;
    const auto stretches = scale.stretches(range);
    for (const auto &[from, to] : stretches)
        canvas.fill(from, to, canvas.isHorizontal() ? 0 : scale.AxisPos,
                    canvas.isHorizontal() ? scale.AxisPos : canvas.breadth,
                    translucent(range.color, Alpha));
    if (stretches.empty())
        return;
    // The band is mostly background.
    const Color text = ContrastingTextColor(background, Black);
    const int from = stretches.back().first;
    if (canvas.isHorizontal())
        canvas.write(from + 2, 0, range.Description, text);
    else
        canvas.write(scale.LaneEnd - canvas.widthOf(range.Description), from, range.Description,
                     text);
}

void drawPostPit(const Canvas &canvas, const GapMap::PostPit &mark)
{
    const GapScale &scale = canvas.scale;
    if (mark.along < 0 || mark.along >= scale.length)
        return;
    const int width = canvas.widthOf(mark.text);
    canvas.lineAcross(mark.along, 0, canvas.breadth,
                      translucent(mark.color, mark.isOurs ? 255 : 128));
    if (canvas.isHorizontal())
        canvas.write(mark.along - width / 2, scale.LaneStart + (mark.isOurs ? 0 : scale.LabelSize),
                     mark.text, mark.color);
    else
        canvas.write(scale.LaneEnd - width, mark.along, mark.text, mark.color);
}

/// Leaders are never translucent.
int alphaOf(const GapMarker &marker, const GapMapLook &look)
{
    return marker.shape >= GapMarker::Diamond ? 255 : std::clamp(look.CarAlpha, 0, 255);
}

/// The background shines through.
Color colorOnMap(const GapMarker &marker, const GapMapLook &look)
{
    const QColor own = toQColor(marker.fill), ground = toQColor(look.bgcolor);
    const int alpha = alphaOf(marker, look);
    const auto mixed = [alpha](int above, int below) {
        return (above * alpha + below * (255 - alpha)) / 255;
    };
    return toColor({mixed(own.red(), ground.red()), mixed(own.green(), ground.green()),
                    mixed(own.blue(), ground.blue())});
}

/// They would show through the markers and cross their numbers out.
void eraseLinesUnder(QPainter &painter, const GapMap &map, Color background)
{
    const int radius = GapMapPainter::markerRadius(painter.fontMetrics()) - 1;
    painter.setPen(Qt::NoPen);
    painter.setBrush(toQColor(background));
    for (const GapMap::Car &car : map.cars)
        painter.drawEllipse(car.centre, radius, radius);
}

/// Around the origin.
void drawMarker(QPainter &painter, const GapMarker &marker, int radius, int alpha)
{
    const bool isDiamond = marker.shape >= GapMarker::Diamond;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(translucent(marker.outline, alpha), isDiamond ? 2 : 1));
    painter.setBrush(translucent(marker.fill, alpha));
    if (isDiamond) {
        const qreal reach = (radius + (marker.shape == GapMarker::LargeDiamond)) * M_SQRT2;
        const QPointF corners[] = {{0, -reach}, {reach, 0}, {0, reach}, {-reach, 0}};
        painter.drawPolygon(corners, std::size(corners));
    } else if (marker.shape == GapMarker::Square) {
        painter.drawRect(-radius, -radius, 2 * radius, 2 * radius);
    } else {
        painter.drawEllipse(QPoint(), radius, radius);
    }
}

} // namespace

int GapMapPainter::markerRadius(const QFontMetrics &metrics)
{
    return roundToInt32(0.75 * metrics.height());
}

const QPixmap &GapMapPainter::picture(const GapMap::Car &car, const QPainter &target,
                                      const GapMapLook &look)
{
    QPixmap &picture = m_pictures[{car.number, car.marker}];
    if (!picture.isNull())
        return picture;
    const QFontMetrics metrics = target.fontMetrics();
    const int radius = markerRadius(metrics);
    const int half = std::max(3 * radius, metrics.horizontalAdvance(car.number)) / 2 + 3;
    const QRect box(-half, -half, 2 * half, 2 * half);
    const qreal ratio = target.device()->devicePixelRatioF();
    picture = QPixmap(box.size() * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.translate(half, half);
    drawMarker(painter, car.marker, radius, alphaOf(car.marker, look));
    painter.setFont(target.font());
    painter.setPen(toQColor(ContrastingTextColor(colorOnMap(car.marker, look), car.marker.text)));
    painter.drawText(box, Qt::AlignCenter, car.number);
    return picture;
}

void GapMapPainter::paint(QPainter &painter, QSize size, const GapMap &map, const GapMapLook &look)
{
    constexpr size_t MostPictures = 2000;
    painter.fillRect(QRect({}, size), toQColor(look.bgcolor));
    if (map.scale.PixelsPerUnit == 0)
        return;
    const Canvas canvas{painter, map.scale,
                        map.scale.options.horizontal ? size.height() : size.width()};
    for (const TTimeRange &range : look.CustomTimeRanges)
        drawRange(canvas, range, look.bgcolor);
    drawScale(canvas, look);
    if (look.ticks)
        drawTicks(canvas, toQColor(look.fgcolor));
    eraseLinesUnder(painter, map, look.bgcolor);

    const std::tuple drawnWith(painter.font(), look.CarAlpha, look.bgcolor,
                               painter.device()->devicePixelRatioF());
    if (std::exchange(m_drawnWith, drawnWith) != drawnWith || m_pictures.size() > MostPictures)
        m_pictures.clear();
    // Our car is never covered by another one.
    for (const bool isOurs : {false, true})
        for (const GapMap::Car &car : map.cars) {
            if ((car.number == TeamCarRecord().Number) != isOurs)
                continue;
            const QPixmap &marker = picture(car, painter, look);
            const int half = int(marker.deviceIndependentSize().width()) / 2;
            painter.drawPixmap(car.centre - QPoint(half, half), marker);
        }
    for (const GapMap::PostPit &mark : map.postPits)
        drawPostPit(canvas, mark);
}
