#include "DisplaySettings.h"
#include "MapCanvas.h"
#include "MapComparison.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <QPainter>

namespace {

/// The track's own colour where one of the laps has no time: no time is no gain.
Color colorOf(const MapCanvas &canvas, const ShownSection &section, const TLapTimes &delta,
              bool areTimed)
{
    if (!areTimed || !delta.SectionTimes.has(section.index))
        return canvas.scene.look.TrackColor;
    const bool loses = delta.SectionTimes[section.index].SectionTime > 0;
    return section.isTrap && loses ? ColorDeltaR : deltaColor(delta, section.index);
}

/// The labels that the user has placed come first, so that the others keep clear of them.
std::vector<ShownSection> inOrderOfPlacing(const MapCanvas &canvas)
{
    std::vector<ShownSection> sections = canvas.sections();
    std::ranges::stable_partition(sections, [&](const ShownSection &section) {
        return canvas.labelCorner(section).has_value();
    });
    return sections;
}

/// Bands first, pointers over them, and boxes over both.
struct Label
{
    ShownSection section;
    QRect place;
};
template <class ColorOf, class SizeOf>
std::vector<Label> layOut(MapCanvas &canvas, ColorOf colorOf, SizeOf sizeOf)
{
    for (const ShownSection &section : canvas.sections())
        canvas.band(section, colorOf(section));
    std::vector<Label> labels;
    QRegion free(QRect({}, canvas.area));
    for (const ShownSection &section : inOrderOfPlacing(canvas)) {
        labels.push_back({section, canvas.placeLabel(section, sizeOf(section))});
        free -= labels.back().place;
    }
    canvas.painter.save();
    canvas.painter.setClipRegion(free); // they would strike out the figures that they pass under
    for (const auto &[section, place] : labels)
        canvas.pointer(place, section.middle);
    canvas.painter.restore();
    return labels;
}

/// The table under a section's name.
struct Table
{
    std::vector<QStringList> rows;
    int nameWidth = 0, rankWidth = 0, figureWidth = 0;

    Table(const MapCanvas &canvas, const LapSummary &summary, const ShownSection &section)
    {
        for (size_t row = 0; row < summary.rows.size(); ++row) {
            const QStringList &cells = rows.emplace_back(
                summaryCells(summary, row, section.index, section.isTrap, canvas.scene.menu));
            nameWidth = std::max(nameWidth, canvas.sizeOf({cells[0]}).width());
            rankWidth = std::max(rankWidth, canvas.sizeOf({cells[1]}).width());
            figureWidth = std::max(figureWidth, canvas.sizeOf({u' ' + cells[2]}).width());
        }
    }
    int width() const { return nameWidth + rankWidth + figureWidth; }
};

} // namespace

void DrawSectionDeltas(MapCanvas &canvas, const LapComparison &laps)
{
    const auto color = [&](const ShownSection &section) {
        return colorOf(canvas, section, laps.delta,
                       sectionTime(laps.lapA, section.index) > 0
                           && sectionTime(laps.lapB, section.index) > 0);
    };
    const auto lines = [&](const ShownSection &section) {
        return deltaLabel(laps, section.index, section.isTrap, canvas.scene.menu);
    };
    const auto size = [&](const ShownSection &section) { return canvas.sizeOf(lines(section)); };
    for (const auto &[section, place] : layOut(canvas, color, size))
        canvas.write(place, lines(section).join(u'\n'),
                     canvas.fill(place, section.isTrap ? Purple : color(section), true));
}

void DrawSummaryTables(MapCanvas &canvas, const LapSummary &summary)
{
    const int height = canvas.lineHeight();
    const auto color = [&](const ShownSection &section) {
        return colorOf(canvas, section, summary.delta, true);
    };
    const auto size = [&](const ShownSection &section) {
        const int name = canvas.sizeOf({sectionCaption(section.index)}).width();
        return QSize(std::max(name, Table(canvas, summary, section).width()),
                     height * int(summary.rows.size() + 1));
    };
    for (const auto &[section, place] : layOut(canvas, color, size)) {
        QRect box(place.topLeft(), QSize(place.width(), height));
        canvas.write(box, sectionCaption(section.index),
                     canvas.fill(box, section.isTrap ? Purple : color(section)));
        const Table table(canvas, summary, section);
        const std::vector<TLapTimes> &deltas = section.isTrap ? summary.trapDeltas : summary.deltas;
        for (size_t row = 0; row < table.rows.size(); ++row) {
            box.translate(0, height);
            const bool isTimed = sectionTime(summary.rows[row], section.index) > 0;
            const Color rowColor = row == 0 ? canvas.scene.look.LeaderColor
                : isTimed                   ? deltaColor(deltas[row], section.index)
                                            : canvas.scene.look.TrackColor;
            const Color ground = canvas.fill(box, rowColor, true);
            const QStringList &cells = table.rows[row];
            canvas.write(box, cells[0], ground);
            canvas.write(box.adjusted(0, 0, -table.figureWidth, 0), cells[1], ground,
                         Qt::AlignRight);
            canvas.write(box, cells[2], ground, Qt::AlignRight);
        }
    }
}
