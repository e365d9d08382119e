/*
 * Turns grids and lap tables into sheets of typed cells, and writes such sheets to an .xlsx file
 * with libxlsxwriter. The sheetOf functions decide what each cell is: a text has an empty
 * numberFormat, a number or time has a format that shows it as the program does. writeWorkbook()
 * passes the sheets through write() and Writer into a draft, and moves that to its place only when
 * it is complete. Errors come back as an lxw_error up to there, and as an Outcome with a reason
 * from there on.
 */
#include "Workbook.h"

#include "DateTimes.h"
#include "Grid.h"
#include "LapTimesCsv.h"
#include "TextLiterals.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <xlsxwriter.h>

#include <filesystem>
#include <map>
#include <ranges>

namespace {

QString decimalsFormat(qsizetype decimals)
{
    // 3 gives ".000"; 0 gives nothing, not even the point.
    return decimals > 0 ? u'.' + QString(decimals, u'0') : QString();
}

Sheet::Cell numberCell(double number, int decimals)
{
    return {{}, number, u'0' + decimalsFormat(decimals)};
}

/// A spreadsheet counts times in days, and shows no more than milliseconds of them.
Sheet::Cell timeCell(double seconds, qsizetype decimals, bool hasHours = false)
{
    // 83.456 seconds become about 0.00096593 days, shown by "[m]:ss.000" as 1:23.456. The brackets
    // keep the leading unit from wrapping: 75 minutes stay 75 and don't become 15.
    return {{},
            seconds / SecondsPerDay,
            (hasHours ? u"[h]:mm:ss"_qs : u"[m]:ss"_qs)
                + decimalsFormat(std::min<qsizetype>(decimals, 3))};
}

class Writer
{
public:
    Writer(lxw_workbook &book, QString session)
        : m_book(book),
          m_title(workbook_add_format(&book)),
          m_header("&L" + session.replace(u'&', u"&&"_qs).left(LongestHeader).toUtf8())
    {
        format_set_bold(m_title);
    }
    lxw_error add(const Sheet &sheet);

private:
    static constexpr qsizetype LongestHeader = 100;

    lxw_worksheet *addPage(QString name);
    lxw_format *formatOf(const QString &numberFormat);

    lxw_workbook &m_book;
    lxw_format *m_title;
    QByteArray m_header; ///< of printed pages
    // One format for each number format, shared by all sheets. The workbook owns them and frees
    // them when it is closed.
    std::map<QString, lxw_format *> m_formats;
};

/// A name that a spreadsheet doesn't take even so gives way to "Sheet2".
lxw_worksheet *Writer::addPage(QString name)
{
    static const QRegularExpression forbidden(uR"([\[\]:*?/\\'\x00-\x1f])"_qs);
    // "Car 1/2" becomes "Car 1_2". Cutting comes before the check, since two long names may be
    // equal only once they are cut, and a name already in use is refused.
    const QByteArray bytes = name.replace(forbidden, u"_"_qs).left(LXW_SHEETNAME_MAX).toUtf8();
    const bool isValid = workbook_validate_sheet_name(&m_book, bytes.constData()) == LXW_NO_ERROR;
    return workbook_add_worksheet(&m_book, isValid ? bytes.constData() : nullptr);
}

lxw_format *Writer::formatOf(const QString &numberFormat)
{
    // A reference to the slot in the map: a new key starts as null, and the assignment below fills
    // it for the next call.
    lxw_format *&format = m_formats[numberFormat];
    if (!format) {
        format = workbook_add_format(&m_book);
        format_set_num_format(format, numberFormat.toUtf8().constData());
    }
    return format;
}

lxw_error Writer::add(const Sheet &sheet)
{
    constexpr qsizetype NumberWidth = 10, WidestText = 40; // in digits
    constexpr qsizetype LongestText = 32'767; // that a cell can hold
    lxw_worksheet *page = addPage(sheet.name);
    if (!page)
        return LXW_ERROR_MEMORY_MALLOC_FAILED;
    worksheet_freeze_panes(page, 1, 0);
    worksheet_set_header(page, m_header.constData());
    std::map<lxw_col_t, qsizetype> widths;
    for (lxw_row_t row = 0; row < sheet.rows.size(); ++row) {
        for (lxw_col_t column = 0; column < sheet.rows[row].size(); ++column) {
            const Sheet::Cell &cell = sheet.rows[row][column];
            const bool isText = cell.numberFormat.isEmpty();
            // A longer text would be refused with an error and end the whole export, so it is cut.
            // An empty text without a format writes nothing, and the cell stays blank.
            const lxw_error error = isText
                ? worksheet_write_string(page, row, column,
                                         cell.text.left(LongestText).toUtf8().constData(),
                                         row == 0 ? m_title : nullptr)
                : worksheet_write_number(page, row, column, cell.number,
                                         formatOf(cell.numberFormat));
            if (error != LXW_NO_ERROR)
                return error;
            widths[column] = std::max(widths[column], isText ? cell.text.size() : NumberWidth);
        }
    }
    // Two more than the widest cell: a column of numbers gets 12, and one with a text of 100
    // characters gets 42.
    for (const auto &[column, width] : widths)
        worksheet_set_column(page, column, column, double(std::min(width, WidestText) + 2),
                             nullptr);
    return LXW_NO_ERROR;
}

lxw_error write(const QString &path, const std::vector<Sheet> &sheets, const QString &session)
{
    lxw_workbook *book = workbook_new(QFile::encodeName(path).constData());
    if (!book)
        return LXW_ERROR_MEMORY_MALLOC_FAILED;
    Writer writer(*book, session);
    lxw_error error = LXW_NO_ERROR;
    for (const Sheet &sheet : sheets)
        if (error == LXW_NO_ERROR)
            error = writer.add(sheet);
    // Closing writes the file and also frees the book, so it happens after a failed sheet too. The
    // earlier error is the one that is reported.
    const lxw_error closed = workbook_close(book);
    return error == LXW_NO_ERROR ? closed : error;
}

/// A text as a grid shows it. "12.50" and "1:23.456" become numbers that look the same, and a time
/// becomes plain seconds where it is asked for.
Sheet::Cell cellOf(const QString &shownText, bool inSeconds = false)
{
    // "07" is the name of a car, and not the one of "7".
    static const QRegularExpression number(uR"(^[-+]?(?:0|[1-9]\d{0,14})(?:[.,](\d{1,9}))?$)"_qs);
    // Hours are optional, and seconds need two digits below 60. Group 4 holds the decimals, whose
    // count sets the format.
    static const QRegularExpression time(
        uR"(^[-+]?(?:(\d{1,3}):)?(\d{1,3}):([0-5]\d(?:[.,](\d{1,9}))?)$)"_qs);
    const auto valueOf = [](QString text) { return text.replace(u',', u'.').toDouble(); };
    const QString text = shownText.trimmed();
    // "12,50" gives 12.5 with the format "0.00", so the last zero is still shown.
    if (const auto parts = number.match(text); parts.hasMatch())
        return numberCell(valueOf(text), int(parts.capturedLength(1)));
    const auto parts = time.match(text);
    if (!parts.hasMatch())
        return {text};
    // "1:02:03.4" gives 3600 + 120 + 3.4 = 3723.4. Without hours group 1 is empty and counts as 0.
    double seconds = valueOf(parts.captured(1)) * 3600 + valueOf(parts.captured(2)) * 60
        + valueOf(parts.captured(3));
    // The sign stands outside the groups and is applied to the sum; taken from the minutes, it
    // would be lost in "-0:30".
    if (text.startsWith(u'-'))
        seconds = -seconds;
    return inSeconds ? numberCell(seconds, int(parts.capturedLength(4)))
                     : timeCell(seconds, parts.capturedLength(4), parts.capturedLength(1) > 0);
}

bool isTime(const Sheet::Cell &cell)
{
    return cell.numberFormat.contains(u":ss");
}

/// One column of a grid, without its title, in cells of one kind, so that it can be sorted and
/// summed.
std::vector<Sheet::Cell> cellsOf(const QStringList &shownTexts)
{
    std::vector<Sheet::Cell> cells;
    for (const QString &text : shownTexts)
        cells.push_back(cellOf(text));
    // Whether a number is a time below a minute shows only from the rest of its column, so the
    // column is converted as a whole.
    if (std::ranges::none_of(cells, isTime))
        return cells;
    // A spreadsheet shows no time below 0, as gaps to our car are.
    const bool inSeconds =
        std::ranges::any_of(cells, [](const Sheet::Cell &cell) { return cell.number < 0; });
    for (size_t row = 0; row < cells.size(); ++row) {
        Sheet::Cell &cell = cells[row];
        if (inSeconds)
            cell = cellOf(shownTexts[qsizetype(row)], true);
        else if (!cell.numberFormat.isEmpty() && !isTime(cell)) // below a minute
            cell = timeCell(cell.number, std::max<qsizetype>(0, cell.numberFormat.size() - 2));
    }
    return cells;
}

} // namespace

Sheet sheetOf(const QString &name, const Grid &grid)
{
    // Row 0 holds the titles and is taken whatever its height; other rows, like the columns below,
    // are left out when they have no size.
    std::vector<int> rows = {0};
    for (int row = 1; row < grid.rowCount(); ++row)
        if (grid.rowHeight(row) > 0)
            rows.push_back(row);
    Sheet sheet{name, std::vector<std::vector<Sheet::Cell>>(rows.size())};
    for (int column = 0; column < grid.columnCount(); ++column) {
        if (grid.columnWidth(column) <= 0)
            continue;
        // Titles stay text, even one that looks like a number, and have no part in choosing the
        // column's kind.
        sheet.rows[0].push_back({grid.cell(column, 0).text});
        QStringList texts;
        for (const int row : rows | std::views::drop(1))
            texts += grid.cell(column, row).text;
        size_t row = 1;
        // cellsOf() returns one cell for each text in the same order, so counting up from row 1
        // meets the right rows.
        for (Sheet::Cell &cell : cellsOf(texts))
            sheet.rows[row++].push_back(std::move(cell));
    }
    return sheet;
}

Sheet sheetOf(const QString &name, const LapTimesTable &table)
{
    Sheet sheet{name, {{}}};
    for (const QString &title : LapTimesTable::LapTitles + table.sections)
        sheet.rows[0].push_back({title});
    for (size_t index = 0; index < table.laps.size(); ++index) {
        const LapTimesTable::Lap &lap = table.laps[index];
        // The car goes through cellOf(), so "7" can be sorted as a number while "07" stays a text.
        // The driver is a text in any case.
        std::vector<Sheet::Cell> cells = {cellOf(lap.car),
                                          {lap.driver},
                                          numberCell(lap.number, 0),
                                          numberCell(lap.seconds, table.timeDecimals),
                                          numberCell(lap.speed, table.speedDecimals)};
        for (qsizetype section = 0; section < table.sections.size(); ++section) {
            const double seconds = table.sectionSeconds(index, section);
            // A 0 for a time that there is not would spoil every minimum and average.
            cells.push_back(seconds > 0 ? numberCell(seconds, table.timeDecimals) : Sheet::Cell());
        }
        sheet.rows.push_back(std::move(cells));
    }
    return sheet;
}

Outcome writeWorkbook(const QString &path, const std::vector<Sheet> &sheets, const QString &session)
{
    const auto failure = [&path](const QString &reason) {
        return Outcome{false, u"Can't write %1: %2"_qs.arg(path, reason)};
    };
    // The draft lies in a folder beside the target, so that the rename stays on one file system
    // and needs no copying. The folder is removed on every return, along with a draft that failed.
    const QTemporaryDir beside(QFileInfo(path).absolutePath() + u"/.export-XXXXXX"_qs);
    if (!beside.isValid())
        return failure(beside.errorString());
    const QString draft = beside.filePath(u"draft.xlsx"_qs);
    if (const lxw_error error = write(draft, sheets, session); error != LXW_NO_ERROR)
        return failure(QString::fromUtf8(lxw_strerror(error)));
    std::error_code error;
    // Replaces an existing file in one step. Until then the earlier workbook is untouched, so a
    // failed export leaves it as it was. With the error argument a failure is returned and not
    // thrown.
    std::filesystem::rename(draft.toStdU16String(), path.toStdU16String(), error);
    return error ? failure(QString::fromStdString(error.message())) : Outcome{true, {}};
}
