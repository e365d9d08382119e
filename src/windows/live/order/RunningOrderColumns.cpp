#include "RunningOrderColumns.h"

#include "ColumnTitles.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <map>
#include <set>

namespace {

/// What has to be shown for a column to have a width.
enum Needs { Always = 0, Frozen = 1, Details = 2, ToUs = 4, Names = 8 };

constexpr struct
{
    QStringView title, sample;
    int needs;
} Columns[] = {
    {u"#", u"00", Always},
    {u"P-", u"00", Frozen},
    {u"Lap-", u"000", Frozen | Details},
    {u"Line-", u"XXXX", Frozen | Details},
    {u"Elapsed-", u"00:00:00.0000", Frozen | Details},
    {u"Gap-", u"00.0000", Frozen | Details},
    {u"Nr-", u"000", Frozen},
    {u"Nr", u"000", Always},
    {u"Driver", u"XXXXXXXXXXXXXXX", Names},
    {u"±", u"000", Frozen},
    {u"Gap", u"00.0000", Always},
    {u"Lap", u"000", Always},
    {u"Line", u"XXXX", Details},
    {u"Elapsed", u"0:00:00.0000", Details},
    {u"P", u"00", Always},
    {u"PIC", u"00", Details},
    {u"CLS", u"XXXX", Details},
    {u"LSP", u"000", Details},
    {u"LD", u"-00", Details},
    {u"Gap2Us", u"000.0000", ToUs},
    {u"BehindUs", u"000.0000", ToUs},
    {u"LastLap", u"0:00.0000", Details},
};
constexpr int ColumnCount = int(OrderColumn::Count);
static_assert(std::size(Columns) == ColumnCount);

QString titlesFile()
{
    return DataFolder + u"RunningOrder.fields"_qs;
}

int usualWidth(const TStringGrid &grid, const QString &title)
{
    const QString sample = Columns[int(orderColumn(title))].sample.toString();
    return std::max(orderColumnWidth(grid, sample), grid.textWidth(title) + 6);
}

} // namespace

QStringList defaultOrderTitles()
{
    QStringList titles;
    for (const auto &column : Columns)
        titles += column.title.toString();
    return titles;
}

QStringList loadOrderTitles()
{
    return storedColumnTitles(titlesFile(), defaultOrderTitles());
}

void saveOrderTitles(const QStringList &titles)
{
    saveColumnTitles(titlesFile(), titles);
}

OrderColumn orderColumn(const QString &title)
{
    int column = 0;
    while (column < ColumnCount && Columns[column].title != title)
        ++column;
    return OrderColumn(column);
}

OrderColumnWidths orderColumnWidths(const TStringGrid &grid)
{
    std::map<int, OrderColumnWidths> widths; // by what they need
    std::set<int> shown{Always};
    for (int column = 0; column < grid.columnCount(); ++column) {
        const QString title = grid.text(column, 0);
        const int kind = int(orderColumn(title));
        if (kind == ColumnCount)
            continue;
        widths[Columns[kind].needs].insert(title, grid.columnWidth(column));
        if (grid.columnWidth(column) > 0)
            shown.insert(Columns[kind].needs);
    }
    OrderColumnWidths ofShown;
    for (const int needs : shown)
        ofShown.insert(widths[needs]);
    return ofShown;
}

void layOutOrderColumns(TStringGrid &grid, QStringList titles, const ShownOrderColumns &shown,
                        const OrderColumnWidths &kept)
{
    titles.resize(ColumnCount);
    for (const QString &title : defaultOrderTitles().mid(int(OrderColumn::GapToUs))) {
        const auto free =
            std::ranges::find_if(titles, [](const QString &t) { return t.trimmed().isEmpty(); });
        if (shown.details && !shown.frozen && free != titles.end() && !titles.contains(title))
            *free = title;
    }
    grid.setColumnCount(ColumnCount);
    grid.setRowTexts(0, titles);

    const int has = (shown.frozen ? Frozen : 0) | (shown.details ? Details : 0)
        | (shown.toUs ? ToUs : 0) | (shown.driver ? Names : 0);
    for (int column = 0; column < ColumnCount; ++column) {
        const int kind = int(orderColumn(titles[column]));
        int width = 0;
        if (kind < ColumnCount && (Columns[kind].needs & ~has) == 0)
            width = kept.value(titles[column], usualWidth(grid, titles[column]));
        grid.setColumnWidth(column, width);
    }
}

int orderColumnWidth(const TStringGrid &grid, const QString &text)
{
    QFont ours = grid.font(); // our car's row is bold
    ours.setBold(true);
    return QFontMetrics(ours).horizontalAdvance(text) + 7;
}

bool isNarrowed(const TStringGrid &grid, int column)
{
    const QString title = grid.text(column, 0);
    return orderColumn(title) != OrderColumn::Count
        && grid.columnWidth(column) < usualWidth(grid, title);
}
