#include "Legend.h"

#include "CarTracker.h"
#include "DisplaySettings.h"
#include "Guarded.h"
#include "NamedColors.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <QPainter>

namespace {

/// Where the next entry stands: downwards, and in a new column when the window ends.
struct Pen
{
    int unit, height;
    QPoint place{2 * unit, 2 * unit};
    int right = 0;

    void wrote(int width) { right = std::max(right, place.x() + width); }
    void down(int way)
    {
        place.ry() += way;
        if (place.y() + unit > height)
            place = {right + 3 * unit, 2 * unit};
    }
};

void drawLegend(QPainter &painter, int height, const MapScene &scene)
{
    const MapLook &look = scene.look;
    const CellFont font(look.CarFont.font);
    const int unit = markerSize(font.height());
    Pen pen{unit, height};
    const auto write = [&](int indent, const QString &text) {
        painter.setPen(toQColor(ContrastingTextColor(look.BGColor, look.CarFont.color)));
        font.draw(painter, pen.place + QPoint(indent, -font.height() / 2), text);
        pen.wrote(indent + font.width(text));
    };
    for (auto &[marker, text] : legendCars(scene)) {
        marker.centre = pen.place;
        marker.size = unit;
        marker.paint(painter, font);
        write(2 * unit, text);
        pen.down(3 * unit);
    }
    const bool showsFlag = scene.menu.mnuTrackFlag.isChecked();
    const std::pair<QString, Color> bands[] = {
        {u"TRACK"_qs, showsFlag ? greenFlagColor(look.BGColor) : look.TrackColor},
        {u"YELLOW FLAG"_qs, look.CautionColor},
        {u"RED FLAG"_qs, Red},
        {u"PIT LANE"_qs, ColorInPits}};
    const int width = std::clamp(look.TrackWidth, 1, unit);
    for (const auto &[text, color] : bands) {
        painter.fillRect(QRect(pen.place - QPoint(unit, width / 2), QSize(2 * unit, width)),
                         toQColor(color));
        write(2 * unit, text);
        pen.down(unit * 3 / 2);
    }
}

} // namespace

std::vector<LegendEntry> legendCars(const MapScene &scene)
{
    std::vector<LegendEntry> entries;
    QString number;
    const auto add = [&](CarMarker::Shape shape, Color fill, int place, const QString &text) {
        if (const TCompetitorInfo *car = carAtPlace(DisplayOrder(), place))
            number = car->Number;
        const QColor color = toQColor(fill);
        const bool isDark =
            (61 * color.red() + 174 * color.green() + 21 * color.blue()) / 256 < 150;
        const Color ink = isDark ? White : Black;
        entries.push_back(
            {{.number = number, .shape = shape, .fill = fill, .outline = ink, .text = ink}, text});
    };
    if (isRace() || scene.menu.mnuHighlightLeaderinPQ.isChecked())
        add(CarMarker::Diamond, scene.look.LeaderColor, 1,
            isRace() ? u"Race Leader"_qs : u"Leader"_qs);
    add(CarMarker::Round, DefaultCarColor, 2, u"On Track"_qs);
    if (!scene.menu.mnuHidePitCars.isChecked())
        add(CarMarker::Round, ColorInPits, 2, u"In Pit Lane"_qs);
    add(CarMarker::Square, showsClassColors(scene.menu) ? DefaultCarColor : scene.look.SlowColor,
        DisplayOrder().size() - 1, isRace() ? u"Lapped Cars"_qs : u"Out Lap"_qs);
    return entries;
}

TfrmLegend::TfrmLegend() : Form(u"frmLegend"_qs)
{
    setWindowTitle(u"Legend"_qs);
    setStaysOnTop(true);
    resize(180, 220);
}

void TfrmLegend::paintEvent(QPaintEvent *)
{
    if (!PrimaryMap)
        return;
    QPainter painter(this);
    painter.fillRect(rect(), toQColor(PrimaryMap->look.BGColor));
    painter.setRenderHint(QPainter::Antialiasing);
    guarded("Legend", [&] { drawLegend(painter, height(), PrimaryMap->DisplayImage->scene()); });
}

void TfrmLegend::mouseDoubleClickEvent(QMouseEvent *)
{
    setBorderStyle(borderStyle() == BorderStyle::None ? BorderStyle::Sizeable : BorderStyle::None);
}
