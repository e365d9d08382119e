/*
 * Turns a grid into a table for paper and fits it to the width of a page. printedTable() takes
 * over the visible columns, scaled from screen to printer, and a function that reads a cell from
 * the grid when asked, in colours and texts for paper. FittedTable then looks at one row per
 * step(), first for empty columns and, if the table is still too wide, for the columns that tell
 * rows apart. Once step() has returned false, parts() gives the table whole, smaller or split.
 */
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

namespace {

/// Paper is white: neither black cells nor a dark theme belong on it.
Color paperColor(const CellLook &look)
{
    constexpr Color LightStripe = 0xE0E0E0;
    if (look.background <= Black)
        return White;
    // A dark grey such as 0x202020, with a value of 32, becomes the light stripe; a colour or a
    // lighter grey goes through paperFlagColor().
    const QColor color = toQColor(look.background);
    return color.saturation() == 0 && color.value() < 51 ? LightStripe
                                                         : paperFlagColor(look.background);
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
    // QFontInfo gives points even for a font that was set in pixels, where QFont gives -1;
    // FittedTable divides by this size.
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
    // Ends at this column at the latest, as asOnScreen() lists only columns that have a width.
    while (!grid.columnWidth(first))
        ++first;
    // Numbers in the first visible column name the row and stay as they are, even when the others
    // become times.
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
    // Handed to onCell in place of the real text: if it comes back unchanged, the window has no
    // text of its own for this cell.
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
    // What the window has written itself stays; only plain floats and single letters are changed
    // below.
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

/// Everything as on screen, in the size that the font has on paper.
template <class AnyGrid>
PrintedTable asOnScreen(const AnyGrid &grid, const GridPrintOptions &options,
                        const QPaintDevice &paper)
{
    const QString sample(80, u'0');
    PrintedTable table;
    table.font = printFont(grid, options);
    // Eighty digits even out the rounding of a single one. If they take 560 pixels on screen and
    // 2800 on paper, the scale is 5, and a column of 60 with a line of 1 becomes 305 wide.
    const double scale = QFontMetricsF(table.font, &paper).horizontalAdvance(sample)
        / QFontMetricsF(grid.font()).horizontalAdvance(sample);
    for (int column = 0; column < grid.columnCount(); ++column) {
        if (const int width = grid.columnWidth(column))
            table.columns.push_back({column, (width + grid.gridLineWidth()) * scale});
    }
    table.rowCount = grid.rowCount();
    table.rowHeight = roundToInt32(grid.textHeight() * scale);
    table.padding = roundToInt32(3 * scale);
    table.grid = &grid;
    // Holds the grid by reference, so it may be called only while the grid lives; table.grid tells
    // whether it does.
    table.cell = [&grid, options](int column, int row) {
        const PaperColors paper;
        return printedCell(grid, column, row, options);
    };
    return table;
}

} // namespace

// Fitting it into the paper

FittedTable::FittedTable(PrintedTable table, int width)
    : m_table(std::move(table)), m_width(width), m_empty(m_table.columns)
{
}

bool FittedTable::step()
{
    // findEmptyColumns() sets the keys only when the table stays too wide, which sends the next
    // calls to findKeys().
    const bool isLooking = m_keys.empty() ? findEmptyColumns() : findKeys();
    if (isLooking)
        return true;
    m_seen.clear();
    return false;
}

bool FittedTable::findEmptyColumns()
{
    // Row 0 is left out, so a column with nothing but a title counts as empty.
    if (m_row < m_table.rowCount)
        std::erase_if(m_empty, [this](const Column &column) {
            return !m_table.cell(column.index, m_row).text.isEmpty();
        });
    if (!m_empty.empty() && ++m_row < m_table.rowCount)
        return true;
    // When all are empty, all stay, or the table would have no columns left.
    if (m_empty.size() < m_table.columns.size())
        std::erase_if(m_table.columns, [this](const Column &column) {
            return std::ranges::count(m_empty, column.index, &Column::index) > 0;
        });
    if (fits())
        return false;
    m_row = 1;
    m_keys = carsKeys();
    return true;
}

/// The columns up to the car's number, which mostly stands behind its place.
std::vector<FittedTable::Column> FittedTable::carsKeys() const
{
    constexpr size_t MostKeys = 4;
    static const QStringList numbers{u"nr"_qs, u"no"_qs, u"car"_qs, u"number"_qs, u"#"_qs};
    const std::vector<Column> &columns = m_table.columns;
    const auto end = columns.begin() + std::min(MostKeys, columns.size());
    const auto number = std::find_if(columns.begin(), end, [this](const Column &column) {
        return numbers.contains(m_table.cell(column.index, 0).text.trimmed().toLower());
    });
    // "Pos", "Nr", "Driver" gives the first two; without a known title among the first four, it is
    // the first column alone.
    return {columns.begin(), (number == end ? columns.begin() : number) + 1};
}

/// With the lap, the stop or the driver where a car has several rows: the first column that tells
/// them apart.
bool FittedTable::findKeys()
{
    if (m_row >= m_table.rowCount)
        return false;
    // The line breaks keep "1", "12" apart from "11", "2".
    QString texts;
    for (const Column &column : keys())
        texts += m_table.cell(column.index, m_row).text + u'\n';
    const qsizetype known = m_seen.size();
    m_seen.insert(texts);
    ++m_row;
    if (m_seen.size() > known)
        return true;
    // Two rows have the same keys: all are looked at again, with the next column in place of the
    // last one tried. With 2 keys and 5 columns, m_further goes from 1 to 3, then back to 0.
    m_seen.clear();
    m_row = 1;
    if (m_keys.size() + ++m_further <= m_table.columns.size())
        return true;
    m_further = 0; // none does
    return false;
}

std::vector<FittedTable::Column> FittedTable::keys() const
{
    std::vector<Column> keys = m_keys;
    if (m_further > 0)
        keys.push_back(m_table.columns[m_keys.size() + m_further - 1]);
    return keys;
}

bool FittedTable::fits() const
{
    return widthOf(m_table.columns) <= m_width;
}

std::vector<PrintedTable> FittedTable::parts() const
{
    constexpr double SmallestFont = 6; // points
    constexpr double Step = 1.04;
    if (fits())
        return {m_table};
    // Small enough for one part, but not below 6 points, and never larger than it was. With 10
    // points and 3000 pixels of paper, a table of 4000 is scaled by 0.75; one of 9000 would need
    // 0.33, gets 0.6 and is split.
    double scale = std::max(m_width / widthOf(m_table.columns),
                            std::min(1.0, SmallestFont / m_table.font.pointSizeF()));
    std::vector<PrintedTable> parts = split(scale);
    // As large as as many parts allow, so that none is left with a single column.
    while ((scale *= Step) < 1) {
        std::vector<PrintedTable> larger = split(scale);
        if (larger.size() > parts.size())
            break;
        parts = std::move(larger);
    }
    return parts;
}

std::vector<PrintedTable> FittedTable::split(double scale) const
{
    PrintedTable smaller = m_table;
    smaller.font.setPointSizeF(m_table.font.pointSizeF() * scale);
    smaller.rowHeight = std::max(1, roundToInt32(m_table.rowHeight * scale));
    smaller.padding = roundToInt32(m_table.padding * scale);
    const auto scaled = [&](std::vector<Column> some) {
        for (Column &column : some)
            column.width = std::min(column.width * scale, m_width / 2.0);
        return some;
    };
    smaller.columns = scaled(keys());
    // No column is wider than half the page, and now the keys together aren't either, so each
    // column finds room beside them in a new part.
    while (widthOf(smaller.columns) > m_width / 2.0)
        smaller.columns.pop_back();

    std::vector<PrintedTable> parts = {smaller};
    parts.front().columns.clear(); // they stand in their places there
    double left = m_width;
    const auto isThere = [&parts](const Column &column) {
        const std::vector<Column> &there = parts.back().columns;
        return std::ranges::find(there, column.index, &Column::index) != there.end();
    };
    for (const Column &column : scaled(m_table.columns)) {
        // With 3000 pixels, keys of 500 and further columns of 800, the first part takes three of
        // these and has 100 left; the fourth starts a part that repeats the keys and has 2500
        // left.
        if (column.width > left + 1 && !isThere(column)) { // not for a rounding
            parts.push_back(smaller);
            left = m_width - widthOf(smaller.columns);
        }
        if (!isThere(column)) {
            parts.back().columns.push_back(column);
            left -= column.width;
        }
    }
    return parts;
}

// The title is left for the caller to set; the type of the grid decides which printedCell() reads
// the cells.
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
