#include "PrintedTable.h"

#include "DataGrid.h"
#include "Numbers.h"
#include "PrintJob.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "TimeText.h"

#include <QFontInfo>
#include <QFontMetricsF>
#include <QSet>

#include <ranges>

namespace {

/// Paper is white: neither black cells nor a dark theme belong on it.
Color paperColor(const CellLook &look)
{
    constexpr Color LightStripe = 0xE0E0E0;
    if (look.background <= Black)
        return White;
    const QColor color = toQColor(look.background);
    return color.saturation() == 0 && color.value() < 51 ? LightStripe : look.background;
}

/// A text that stood out on a dark screen may be too pale for paper.
Color inkColor(const CellLook &look, Color paper)
{
    return ContrastingTextColor(paper,
                                look.text == CellLook::Unset ? Black : ColorToRGB(look.text));
}

QFont printFont(const Grid &grid, const GridPrintOptions &options)
{
    QFont font = grid.font();
    font.setPointSizeF(options.fontSize > 0 ? options.fontSize
                                            : QFontInfo(grid.font()).pointSizeF());
    return font;
}

PrintedCell printedCell(const TStringGrid &grid, int column, int row,
                        const GridPrintOptions &options)
{
    const auto [text, look] = grid.cell(column, row);
    PrintedCell printed{text, paperColor(look), Black, look.alignment};
    if (row == 0) {
        printed.color = ContrastingTextColor(printed.background, Black);
        printed.alignment = Qt::AlignHCenter;
        return printed;
    }
    printed.color = inkColor(look, printed.background);
    int first = 0; // the column that names the rows
    while (!grid.columnWidth(first))
        ++first;
    if (double number = 0; column > first && userNumber(text, number)) {
        if (options.blankMinusOne && number == -1)
            printed.text.clear();
        else if (options.numbersAsTimes)
            printed.text = FormatSeconds(number, true, options.digits);
    }
    return printed;
}

/// True also when the window's text happens to be that of the plain value.
bool hasOwnText(const TDBGrid &grid, int record, const QString &field)
{
    const QString untouched(u'\1');
    CellView cell{untouched, {}};
    if (grid.onCell)
        grid.onCell(record, field, cell);
    return cell.text != untouched;
}

PrintedCell printedCell(const TDBGrid &grid, int column, int row, const GridPrintOptions &options)
{
    constexpr Color yellow = 65535;
    const QString name = grid.field(column);
    const RecordSet &records = *grid.records();
    const int field = records.column(name);
    const ColumnType type = field < 0 ? ColumnType::Text : records.columns()[size_t(field)].type;
    const CellView view = grid.cell(column, row);

    PrintedCell printed{view.text, yellow, Black, view.look.alignment};
    if (row == 0 || field < 0)
        return printed;
    const int record = grid.record(row);
    printed.background = paperColor(view.look);
    printed.color = ContrastingTextColor(printed.background, Black);
    const bool isLetter = type == ColumnType::Text && printed.text.size() == 1;
    if ((!isLetter && type != ColumnType::Float) || hasOwnText(grid, record, name))
        return printed;
    if (isLetter) {
        printed.alignment = Qt::AlignHCenter;
    } else {
        const double value = records.real(record, field);
        const bool isTime = name == u"ElapsedTime" || name == u"TOD"
            || (options.numbersAsTimes && !name.contains(u"Speed"));
        if (value == 0 || (options.blankMinusOne && value == -1))
            printed.text.clear();
        else
            printed.text =
                isTime ? FormatSeconds(value, true, options.digits) : fixedText(value, 15, 3);
    }
    return printed;
}

double widthOf(const std::vector<PrintedTable::Column> &columns)
{
    double width = 0;
    for (const PrintedTable::Column &column : columns)
        width += column.width;
    return width;
}

void leaveOutEmptyColumns(PrintedTable &table)
{
    std::vector<PrintedTable::Column> filled = table.columns;
    std::erase_if(filled, [&table](const PrintedTable::Column &column) {
        for (int row = 1; row < table.rowCount; ++row)
            if (!table.cell(column.index, row).text.isEmpty())
                return false;
        return true;
    });
    if (!filled.empty())
        table.columns = std::move(filled);
}

/// Everything as on screen, in the size that the font has on paper.
template <class AnyGrid>
PrintedTable asOnScreen(const AnyGrid &grid, const GridPrintOptions &options,
                        const QPaintDevice &paper)
{
    const QString sample(80, u'0');
    PrintedTable table;
    table.font = printFont(grid, options);
    const double scale = QFontMetricsF(table.font, &paper).horizontalAdvance(sample)
        / QFontMetricsF(grid.font()).horizontalAdvance(sample);
    for (int column = 0; column < grid.columnCount(); ++column) {
        if (const int width = grid.columnWidth(column))
            table.columns.push_back({column, (width + grid.gridLineWidth()) * scale});
    }
    table.rowCount = grid.rowCount();
    table.rowHeight = roundToInt32(grid.textHeight() * scale);
    table.padding = roundToInt32(3 * scale);
    table.cell = [&grid, options](int column, int row) {
        const PaperColors paper;
        return printedCell(grid, column, row, options);
    };
    leaveOutEmptyColumns(table);
    return table;
}

} // namespace

std::vector<PrintedTable> PrintedTable::fittedInto(int width) const
{
    constexpr double SmallestFont = 6; // points
    constexpr double Step = 1.04;
    const double total = widthOf(columns);
    if (total <= width)
        return {*this};
    const std::vector<Column> repeated = keys();
    double scale = std::max(width / total, std::min(1.0, SmallestFont / font.pointSizeF()));
    std::vector<PrintedTable> parts = split(scale, width, repeated);
    // As large as as many parts allow, so that none is left with a single column.
    while ((scale *= Step) < 1) {
        std::vector<PrintedTable> larger = split(scale, width, repeated);
        if (larger.size() > parts.size())
            break;
        parts = std::move(larger);
    }
    return parts;
}

/// The columns up to the car's number, which mostly stands behind its place, and the lap, the stop
/// or the driver where a car has several rows.
std::vector<PrintedTable::Column> PrintedTable::keys() const
{
    constexpr size_t MostKeys = 4;
    static const QStringList numbers{u"nr"_qs, u"no"_qs, u"car"_qs, u"number"_qs, u"#"_qs};
    const auto end = columns.begin() + std::min(MostKeys, columns.size());
    const auto number = std::find_if(columns.begin(), end, [this](const Column &column) {
        return numbers.contains(cell(column.index, 0).text.trimmed().toLower());
    });
    std::vector<Column> keys(columns.begin(), (number == end ? columns.begin() : number) + 1);
    if (tellsRowsApart(keys))
        return keys;
    for (const Column &column : columns | std::views::drop(keys.size())) {
        keys.push_back(column);
        if (tellsRowsApart(keys))
            return keys;
        keys.pop_back();
    }
    return keys;
}

bool PrintedTable::tellsRowsApart(const std::vector<Column> &some) const
{
    QSet<QStringList> rows;
    for (int row = 1; row < rowCount; ++row) {
        QStringList texts;
        for (const Column &column : some)
            texts += cell(column.index, row).text;
        if (rows.contains(texts))
            return false;
        rows.insert(texts);
    }
    return true;
}

std::vector<PrintedTable> PrintedTable::split(double scale, int width,
                                              const std::vector<Column> &keys) const
{
    PrintedTable smaller = *this;
    smaller.font.setPointSizeF(font.pointSizeF() * scale);
    smaller.rowHeight = std::max(1, roundToInt32(rowHeight * scale));
    smaller.padding = roundToInt32(padding * scale);
    const auto scaled = [&](std::vector<Column> some) {
        for (Column &column : some)
            column.width = std::min(column.width * scale, width / 2.0);
        return some;
    };
    smaller.columns = scaled(keys);
    while (widthOf(smaller.columns) > width / 2.0)
        smaller.columns.pop_back();

    std::vector<PrintedTable> parts = {smaller};
    parts.front().columns.clear(); // they stand in their places there
    double left = width;
    const auto isThere = [&parts](const Column &column) {
        const std::vector<Column> &there = parts.back().columns;
        return std::ranges::find(there, column.index, &Column::index) != there.end();
    };
    for (const Column &column : scaled(columns)) {
        if (column.width > left + 1 && !isThere(column)) { // not for a rounding
            parts.push_back(smaller);
            left = width - widthOf(smaller.columns);
        }
        if (!isThere(column)) {
            parts.back().columns.push_back(column);
            left -= column.width;
        }
    }
    return parts;
}

PrintedTable printedTable(const TStringGrid &grid, const GridPrintOptions &options,
                          const QPaintDevice &paper)
{
    return asOnScreen(grid, options, paper);
}

PrintedTable printedTable(const TDBGrid &grid, const GridPrintOptions &options,
                          const QPaintDevice &paper)
{
    return asOnScreen(grid, options, paper);
}
