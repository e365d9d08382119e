/*
 * Prints grids onto a printer or another paged device, from top to bottom at a running height that
 * pictures painted between them share. A begin() opens the painter and writes the header; print()
 * finishes the grid before, turns the new one into a table for that device and leaves its rows to
 * step(). The steps first look through the rows so that the table can be fitted, then print one
 * row at a time. end() writes the footer on the last page but prints no rows that are still
 * waiting, so step() must have reached 1 before.
 */
#include "PrintJob.h"

#include "CellFont.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "Guarded.h"
#include "Numbers.h"
#include "PrintedTable.h"
#include "Shell.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Theme.h"

double PrintMarginTop = 0, PrintMarginLeft = 0, PrintMarginBottom = 0, PrintMarginRight = 0;
qint32 PrintOrientation = QPageLayout::Portrait;

namespace {

QFont headerFont()
{
    QFont font;
    font.setPointSize(10);
    return font;
}

} // namespace

void EditPrintMargins()
{
    const std::pair<double *, const char16_t *> margins[] = {
        {&PrintMarginTop, u"Top Margin (inches)"},
        {&PrintMarginLeft, u"Left Margin (inches)"},
        {&PrintMarginBottom, u"Bottom Margin (inches)"},
        {&PrintMarginRight, u"Right Margin (inches)"},
    };
    std::vector<double> inches;
    for (const auto &[margin, prompt] : margins) {
        const QString shown = QString::number(*margin).replace(u'.', decimalSeparator());
        const QString answer =
            dialogs().inputBox(u"Set Print Margins"_qs, QString::fromUtf16(prompt), shown);
        double typed = 0;
        // The first answer that is no number ends the questions, but those before it still count:
        // if the third is none, the top and left margins change and the other two stay.
        if (!userNumber(answer, typed))
            break;
        inches.push_back(typed);
    }
    for (size_t i = 0; i < inches.size(); ++i)
        *margins[i].first = inches[i];
}

QString printTitle(const QString &caption)
{
    return (caption + u' ' + shell().sessionTitle()).trimmed() + u" (Printed at:"_qs
        + formatDateTime(u"yyyy-MM-dd hh:mm:ss"_qs, now()) + u')';
}

/// Of the grid that is being printed.
struct PrintJob::Rest
{
    // The cells are read from the grid while printing, so step() drops the rest once this has
    // become null.
    QPointer<const QWidget> grid;
    FittedTable table;
    std::vector<PrintedTable> parts = {}; ///< once its rows have been looked at
    size_t part = 0;
    int row = 0; ///< the next one of that part
    std::optional<CellFont> font = {}; ///< of its texts
};

PrintJob::PrintJob() = default;

PrintJob::~PrintJob()
{
    end();
}

bool PrintJob::begin(const QString &name)
{
    m_printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
    // It is proposed as the name of a file, which has to fit onto any USB stick and ends at a dot.
    m_printer->setDocName(
        MakeSafeName((name + u' ' + shell().sessionTitle()).trimmed()).replace(u'.', u'_'));
    m_printer->setPageOrientation(PrintOrientation == QPageLayout::Landscape
                                      ? QPageLayout::Landscape
                                      : QPageLayout::Portrait);
    if (!dialogs().printer(*m_printer))
        return false;
    PrintOrientation = m_printer->pageLayout().orientation();
    return begin(*m_printer);
}

bool PrintJob::begin(QPagedPaintDevice &device)
{
    constexpr double Edge = 0.2; // a PDF file may be printed later
    QPageLayout layout = device.pageLayout();
    // The units come first: the least margins are then read, and the new ones taken, in inches.
    layout.setUnits(QPageLayout::Inch);
    const QMarginsF least = layout.minimumMargins();
    layout.setMargins({std::max(least.left(), Edge), std::max(least.top(), Edge),
                       std::max(least.right(), Edge), std::max(least.bottom(), Edge)});
    device.setPageLayout(layout);

    m_device = &device;
    if (!m_painter.begin(&device)) {
        dialogs().message(u"Error Printing!"_qs);
        return false;
    }
    m_header = shell().printHeader();
    m_painter.setFont(headerFont());
    m_y = page().top();
    m_painter.drawText(page().left(), m_y + m_painter.fontMetrics().ascent(), m_header);
    m_y += m_painter.fontMetrics().height();
    return true;
}

void PrintJob::end()
{
    // Nothing was begun, or it has ended already, as when the destructor comes after the caller's
    // own end().
    if (!m_painter.isActive())
        return;
    m_painter.setFont(headerFont());
    m_painter.setPen(Qt::black);
    m_painter.drawText(page().left(), m_device->height() - m_painter.fontMetrics().descent(),
                       m_header);
    if (!m_painter.end())
        dialogs().message(u"Error Printing!"_qs);
}

QRect PrintJob::page() const
{
    // A margin that leaves nothing of the page is a slip.
    const auto pixels = [](double inches, int dotsPerInch, int length) {
        // At 600 dots per inch, 0.5 inches are 300 pixels. On a page 4800 pixels wide, 10 inches
        // give 1600, a third of it; a negative margin gives 0.
        return std::clamp(roundToInt32(inches * dotsPerInch), 0, length / 3);
    };
    const int dots = m_device->logicalDpiX(), width = m_device->width(),
              height = m_device->height();
    // The bottom margin is never less than one and a half lines of the header's font, since end()
    // writes the footer there, below page().
    const int footer = QFontMetrics(headerFont(), m_device).height() * 3 / 2;
    return QRect(0, 0, width, height)
        .adjusted(pixels(PrintMarginLeft, dots, width), pixels(PrintMarginTop, dots, height),
                  -pixels(PrintMarginRight, dots, width),
                  -std::max(pixels(PrintMarginBottom, dots, height), footer));
}

QRect PrintJob::room() const
{
    QRect room = page();
    room.setTop(m_y);
    return room;
}

void PrintJob::newPage()
{
    m_device->newPage();
    m_y = page().top();
}

void PrintJob::makeRoomForPicture()
{
    if (room().height() < page().height() / 2)
        newPage();
    m_painter.setFont(headerFont());
    m_painter.setPen(Qt::black);
}

void PrintJob::print(const TStringGrid &grid, const QString &title, const GridPrintOptions &options)
{
    PrintedTable table = printedTable(grid, options, *m_device);
    table.title = title;
    print(table);
}

void PrintJob::print(const TDBGrid &grid, const QString &title, const GridPrintOptions &options)
{
    PrintedTable table = printedTable(grid, options, *m_device);
    table.title = title;
    print(table);
}

void PrintJob::print(const PrintedTable &table)
{
    finishRows(); // of the last one
    m_rest.reset(new Rest{table.grid, {table, page().width()}});
    if (!printsInSteps)
        finishRows();
}

double PrintJob::step()
{
    if (m_rest && !m_rest->grid) // its window is gone
        m_rest = nullptr;
    if (m_rest)
        tryTo([this] { printNextRow(); });
    // Also after an error, as tryTo() drops the rest; otherwise finishRows() would not come to its
    // end.
    if (!m_rest)
        return 1;
    const auto &[grid, whole, parts, part, row, font] = *m_rest;
    // 0 while the table is still being looked through. With two parts of 10 rows, row 5 of the
    // second gives (1 + 5 / 10) / 2 = 0.75.
    return parts.empty() ? 0 : (part + double(row) / parts[part].rowCount) / double(parts.size());
}

void PrintJob::finishRows()
{
    while (step() < 1) {
    }
}

void PrintJob::tryTo(const std::function<void()> &print)
{
    if (guarded("Print", print))
        return;
    m_rest = nullptr;
    dialogs().message(u"Error Printing!"_qs);
}

void PrintJob::printNextRow()
{
    auto &[grid, whole, parts, part, row, font] = *m_rest;
    if (parts.empty()) {
        if (!whole.step())
            parts = whole.parts();
        return;
    }
    const PrintedTable &table = parts[part];
    if (row == 0) {
        if (part > 0)
            m_y += table.rowHeight / 2;
        // One row more than the table has, for the line of its title: 20 rows of 50 pixels count
        // as 1050.
        const int rowHeight = table.rowHeight, height = (table.rowCount + 1) * rowHeight;
        const bool fitsHere = height <= room().height();
        const bool begins = room().height() >= 3 * rowHeight; // with its titles and a row
        // A table that fits whole on a page but not here moves on; a longer one does so only when
        // fewer than three rows are left. On a page of 3000 pixels with 1000 left, one of 1050
        // moves on and one of 4000 begins here.
        if (!fitsHere && (height <= page().height() || !begins))
            newPage();
        font.emplace(QFont(table.font, m_device));
        printTitles(table, *font);
    } else {
        // bottom() is the last pixel inside, while the sum is the first one below the row.
        if (m_y + table.rowHeight > page().bottom() + 1) {
            newPage();
            printTitles(table, *font);
        }
        printRow(table, row, *font);
    }
    if (++row < table.rowCount)
        return;
    row = 0;
    // This destroys what the references above stand for, so nothing may use them afterwards.
    if (++part == parts.size())
        m_rest = nullptr;
}

void PrintJob::printTitles(const PrintedTable &table, const CellFont &font)
{
    // printRow() takes its baseline from the painter's font, which is set here and not for each
    // row: whoever paints between two steps has to put it back.
    m_painter.setFont(table.font);
    m_painter.setPen(Qt::black);
    QRect title;
    m_painter.drawText(room(), Qt::TextWordWrap, table.title, &title);
    m_y += title.height();
    printRow(table, 0, font);
}

/// First all boxes, then all texts: each change of the pen is an order to the printer.
void PrintJob::printRow(const PrintedTable &table, int row, const CellFont &font)
{
    struct Box
    {
        QRect place;
        PrintedCell cell;
    };
    std::vector<Box> boxes;
    double x = page().left();
    for (const PrintedTable::Column &column : table.columns) {
        // The edges are rounded, not the widths, so that boxes meet and errors don't add up: three
        // columns of 33.4 pixels from 0 on end at 33, 67 and 100.
        const int left = roundToInt32(x), right = roundToInt32(x += column.width);
        boxes.push_back(
            {{left, m_y, right - left, table.rowHeight}, table.cell(column.index, row)});
    }
    // Lines are 1/300 inch wide: 2 pixels at 600 dots per inch.
    m_painter.setPen(QPen(Qt::black, m_device->logicalDpiX() / 300.0));
    for (const auto &[place, cell] : boxes) {
        m_painter.setBrush(toQColor(cell.background));
        m_painter.drawRect(place);
    }
    const QFontMetrics metrics = m_painter.fontMetrics();
    const int baseline = m_y + (table.rowHeight - metrics.height()) / 2 + metrics.ascent();
    for (const auto &[place, cell] : boxes) {
        if (cell.text.isEmpty())
            continue;
        const bool fits = font.width(cell.text) <= place.width();
        const QString text = fits ? cell.text : font.elided(cell.text, place.width());
        // A text may fill the whole box before it is shortened, so less than the padding can be
        // spare: with 5 pixels and a padding of 8, a right-aligned text starts at 0 instead of -3.
        const int spare = std::max(0, place.width() - font.width(text));
        const int left = cell.alignment & Qt::AlignRight ? std::max(0, spare - table.padding)
            : cell.alignment & Qt::AlignHCenter          ? spare / 2
                                                         : table.padding;
        m_painter.setPen(toQColor(cell.color));
        m_painter.drawText(QPoint(place.left() + left, baseline), text);
    }
    m_y += table.rowHeight;
}
