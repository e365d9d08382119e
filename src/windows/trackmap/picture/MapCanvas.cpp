#include "MapCanvas.h"

#include "Model.h"
#include "PitLane.h"
#include "Registry.h"
#include "TrackDistances.h"

#include <QFontInfo>
#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int Margin = 2; ///< left and right of a text

QChar chosenKind(const MapMenu &menu)
{
    return menu.mnuCustomSections.isChecked()      ? u'C'
        : menu.mnuIntermediateSections.isChecked() ? u'I'
                                                   : u'S';
}

} // namespace

MapCanvas::MapCanvas(QPainter &painter, QSize area, const MapScene &scene, Medium medium)
    : painter(painter),
      area(area),
      scene(scene),
      medium(medium),
      background(medium == Medium::Paper ? White : ColorToRGB(scene.look.BGColor)),
      placer(area, scene.geometry.ScreenPoints + scene.geometry.PitScreenPoints),
      m_metrics(scene.look.MapFont.font)
{
    painter.setRenderHint(QPainter::Antialiasing);
    setFont(scene.look.MapFont);
}

std::vector<ShownSection> MapCanvas::sections() const
{
    const DynArray<TSectionData> &all = TrackRecord.Sections;
    const double lap = lapMetres();
    std::vector<ShownSection> shown;
    const auto add = [&](int index, bool isTrap) {
        // The sections of imported lap times have no lines, and so no place.
        if (!all.has(index) || all[index].EndDistance < 0 || TrackRecord.TimeLines.isEmpty())
            return;
        const double end = all[index].EndDistance > 0 ? all[index].EndDistance : lap;
        const double length = all[index].Length * MetresPerMile;
        const auto before = [&](double metres) {
            return end - metres < -1 ? end - metres + lap : std::max(0.0, end - metres);
        };
        shown.push_back({index, isTrap, before(length), end,
                         pointAt(scene.geometry.ScreenPoints, before(length / 2))});
    };
    for (int index = 0; index < all.size(); ++index)
        if (all[index].SectionType.contains(chosenKind(scene.menu)))
            add(index, false);
    if (scene.menu.mnuHideSpeedTraps.isChecked())
        return shown;
    for (const TSectionData &trap : TrackRecord.TrapSections)
        if (!isPitSection(trap))
            add(GetSectionIndex(trap.Name), true);
    return shown;
}

/// Places that were chosen beside the circuit mean nothing on a circle, and are kept for the
/// circuit.
bool MapCanvas::keepsPlaces() const
{
    return !scene.geometry.isCircle || TrackOutline.empty();
}

std::optional<QPoint> MapCanvas::labelCorner(const ShownSection &section) const
{
    const TSectionData &data = TrackRecord.Sections[section.index];
    if (data.LabelX == 0 || data.LabelY == 0 || !keepsPlaces())
        return std::nullopt;
    return scene.geometry.TrackPointToScreen({data.LabelX, data.LabelY});
}

QRect MapCanvas::placeLabel(const ShownSection &section, QSize size)
{
    const std::optional<QPoint> corner = labelCorner(section);
    const QRect place = corner ? placer.take({*corner, size}) : placer.beside(size, section.middle);
    if (keepsPlaces())
        picture.labels.push_back({MapLabel::Section, section.index, place});
    return place;
}

void MapCanvas::setFont(const ColoredFont &font)
{
    QFont inPixels = font.font; // points would grow with the printer's resolution a second time
    inPixels.setPixelSize(std::max(1, QFontInfo(font.font).pixelSize()));
    painter.setFont(inPixels);
    m_metrics = QFontMetrics(inPixels);
    m_textColor = font.color;
}

QSize MapCanvas::sizeOf(const QStringList &lines) const
{
    int width = 0;
    for (const QString &line : lines)
        width = std::max(width, m_metrics.horizontalAdvance(line));
    return {width + 2 * Margin, int(lines.size()) * lineHeight()};
}

void MapCanvas::band(QPolygonF points, Color color, double width)
{
    if (points.isEmpty())
        return;
    if (medium == Medium::Paper && color == White)
        color = Black;
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(toQColor(color), std::clamp(width, 1.0, 200.0), Qt::SolidLine, Qt::FlatCap,
                        Qt::RoundJoin));
    if (medium != Medium::Paper)
        return painter.drawPolyline(points);
    points = bezierChain(points);
    QPainterPath path(points.first());
    for (qsizetype index = 1; index < points.size(); index += 3)
        path.cubicTo(points[index], points[index + 1], points[index + 2]);
    painter.drawPath(path);
}

void MapCanvas::band(const ShownSection &section, Color color)
{
    band(pointsBetween(scene.geometry.ScreenPoints, section.start, section.end,
                       scene.look.SmoothFactor),
         color, scene.look.TrackWidth);
}

void MapCanvas::line(QPointF from, QPointF to, Color color, double width)
{
    painter.setPen(QPen(toQColor(color), width, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(from, to);
}

/// A thin line needs more contrast than a label.
Color MapCanvas::markerColor() const
{
    const Color color = ColorToRGB(scene.look.LabelColor);
    const bool areDark = ColorBrightness(background) < 50 && ColorBrightness(color) < 50;
    return areDark ? BrightenColorByPercent(color, 50) : color;
}

void MapCanvas::pointer(const QRect &label, QPointF target)
{
    const QRectF box = label;
    const QPointF nearest(std::clamp(target.x(), box.left(), box.right()),
                          std::clamp(target.y(), box.top(), box.bottom()));
    line(nearest, target, markerColor());
}

Color MapCanvas::fill(const QRect &box, Color color, bool shinesThrough)
{
    const bool isHalf = shinesThrough && medium != Medium::Paper;
    QColor paint = toQColor(color);
    paint.setAlpha(isHalf ? 128 : 255);
    painter.fillRect(box, paint);
    const auto half = [](Color whole) { return (ColorToRGB(whole) & 0xFEFEFE) / 2; };
    return isHalf ? half(color) + half(background) : color;
}

void MapCanvas::write(const QRect &box, const QString &text, Color ground, Qt::Alignment alignment)
{
    painter.setPen(toQColor(ContrastingTextColor(ground, m_textColor)));
    painter.drawText(box.adjusted(Margin, 0, -Margin, 0), int(alignment) | Qt::TextDontClip, text);
}

QPolygonF bezierChain(QPolygonF points)
{
    while (!points.isEmpty() && points.size() % 3 != 1)
        points += QPointF(points.last());
    return points;
}
