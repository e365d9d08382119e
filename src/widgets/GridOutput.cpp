#include "GridOutput.h"

#include "DataGrid.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "Form.h"
#include "StringGrid.h"
#include "TextFile.h"
#include "TextLiterals.h"
#include "TimeText.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>

namespace {

/// Letters that a fill puts beside a number to say more about it.
QString withoutMarkers(QString text)
{
    if (text.isEmpty() || (!text.front().isDigit() && !text.back().isDigit()))
        return text;
    for (const QChar marker : u"TWAXYR*PKC"_qs) {
        if (const qsizetype place = text.indexOf(marker); place >= 0)
            text.remove(place, 1);
    }
    return text;
}

bool hasMarkers(const QString &title)
{
    static const QStringList plain{u"NAME"_qs,   u"DRIVER"_qs,  u"DIFF"_qs, u"GAP"_qs,
                                   u"STATUS"_qs, u"QSTATUS"_qs, u"CLASS"_qs};
    return !plain.contains(title.toUpper());
}

QString clipboardText(const TDBGrid::Column &column, const RecordSet &records, int record,
                      bool formatTimes, int digits)
{
    const int number = records.column(column.field);
    if (number < 0 || records.isNull(record, number))
        return {};
    const QString &title = column.title;
    const ColumnType type = records.columns()[size_t(number)].type;
    if (type == ColumnType::DateTime)
        return formatDateTime(u"MM/dd/yyyy h:mm:ss.zzz"_qs, records.real(record, number));
    const bool isTime = title.contains(u"Elapsed") || title.contains(u"TOD")
        || (formatTimes && !title.startsWith(u'T') && !title.startsWith(u'P')
            && !title.contains(u"SPEED", Qt::CaseInsensitive));
    return type == ColumnType::Float && isTime
        ? FormatSeconds(records.real(record, number), true, digits)
        : records.text(record, number);
}

QString csvText(const Grid &grid, const auto &textAt)
{
    QString text;
    for (int row = 0; row < grid.rowCount(); ++row) {
        text += textAt(0, row);
        for (int column = 1; column < grid.columnCount(); ++column) {
            if (grid.columnWidth(column))
                text += u',' + textAt(column, row);
        }
        text += u"\r\n"_qs;
    }
    return text;
}

} // namespace

bool writeCsv(QString fileName, const QString &text)
{
    if (QFileInfo(fileName).suffix().isEmpty())
        fileName += u".csv"_qs;
    const Outcome written = writeTextFile(fileName, text);
    if (!written)
        dialogs().message(written.reason);
    return bool(written);
}

QString gridText(const TStringGrid &grid, bool stripMarkers, const QString &separator)
{
    const QString between = separator.isEmpty() ? u"\t"_qs : separator;
    QStringList rows;
    for (int row = 0; row < grid.rowCount(); ++row) {
        QString line;
        for (int column = 0; column < grid.columnCount(); ++column) {
            if (!grid.columnWidth(column))
                continue;
            const bool strip =
                stripMarkers && row > 0 && column > 0 && hasMarkers(grid.text(column, 0));
            const QString &text = grid.text(column, row);
            line += strip ? withoutMarkers(text) : text;
            if (column < grid.columnCount() - 1)
                line += between;
        }
        rows += line;
    }
    return rows.join(u'\r');
}

QString gridText(const TDBGrid &grid, bool formatTimes, int digits)
{
    std::vector<TDBGrid::Column> columns = grid.columns();
    std::erase_if(columns, [](const TDBGrid::Column &column) { return column.width == 0; });
    QStringList lines(QString{});
    for (const TDBGrid::Column &column : columns)
        lines[0] += column.title + u'\t';
    for (int row = 1; row < grid.rowCount(); ++row) {
        QString line;
        for (const TDBGrid::Column &column : columns) {
            const QString text =
                clipboardText(column, *grid.records(), grid.record(row), formatTimes, digits);
            line += (text.isEmpty() && column.title == u"P" ? QString::number(row) : text) + u'\t';
        }
        lines += line;
    }
    return lines.join(u"\r\n"_qs);
}

void CopyGridToClipboard(const TStringGrid &grid, bool stripMarkers, const QString &separator)
{
    QGuiApplication::clipboard()->setText(gridText(grid, stripMarkers, separator));
}

void CopyDBGridToClipboard(const TDBGrid &grid, bool formatTimes, int digits)
{
    QGuiApplication::clipboard()->setText(gridText(grid, formatTimes, digits));
}

void CopyImageToClipboard(QWidget *source)
{
    if (const auto *grid = qobject_cast<Grid *>(source))
        CopyImageToClipboard(grid->picture());
    else if (auto *form = qobject_cast<Form *>(source); form && form->isVisible())
        CopyImageToClipboard(form->grab());
    else if (source && !form)
        dialogs().message(source->objectName());
}

void CopyImageToClipboard(const QPixmap &picture)
{
    QGuiApplication::clipboard()->setPixmap(picture);
}

bool SaveStringGridToCSV(const TStringGrid &grid, const QString &fileName)
{
    return writeCsv(fileName,
                    csvText(grid, [&grid](int column, int row) { return grid.text(column, row); }));
}

bool SaveGridToCSV(const Grid &grid, const QString &fileName)
{
    return writeCsv(fileName, csvText(grid, [&grid](int column, int row) {
                        return grid.cell(column, row).text;
                    }));
}

bool SaveDataSetToCSV(const RecordSet &records, const QString &fileName)
{
    QString text;
    for (const RecordColumn &column : records.columns())
        text += column.name + u',';
    text += u"\r\n"_qs;
    for (const int row : records.rows()) {
        for (const RecordColumn &column : records.columns()) {
            // seconds since midnight
            const bool isTimeOfDay = column.name == u"TOD" && !column.isNull(row)
                && column.type != ColumnType::DateTime && column.type != ColumnType::Text;
            text += isTimeOfDay
                ? formatDateTime(u"hh:mm:ss.zzz"_qs, column.real(row) / SecondsPerDay)
                : column.text(row);
            text += u',';
        }
        text += u"\r\n"_qs;
    }
    return writeCsv(fileName, text);
}

void AutoSizeStringGridColumns(TStringGrid &grid, int spareWidth, bool ignoreCurrentWidths,
                               bool includeTitleRow)
{
    for (int column = 0; column < grid.columnCount(); ++column) {
        if (!grid.columnWidth(column))
            continue;
        int width = ignoreCurrentWidths ? 0 : grid.columnWidth(column) - spareWidth;
        for (int row = includeTitleRow ? 0 : 1; row < grid.rowCount(); ++row)
            width = std::max(width, grid.contentWidth(column, row));
        grid.setColumnWidth(column, width > 0 ? width + spareWidth : 0);
    }
}

void AutoSizeDBGridColumns(TDBGrid &grid, int spareWidth, bool startFromZero, bool countTitles)
{
    constexpr int Border = 5;
    for (int column = 0; column < grid.columnCount(); ++column) {
        if (!grid.columnWidth(column))
            continue;
        int width = startFromZero ? 0 : grid.columnWidth(column) - spareWidth - Border;
        if (countTitles || !startFromZero)
            width = std::max(width, grid.contentWidth(column, 0));
        for (int row = 1; row < grid.rowCount(); ++row)
            width = std::max(width, grid.contentWidth(column, row));
        grid.setColumnWidth(column, width > 0 ? spareWidth + width + Border : 0);
    }
}

void ClearStringGrid(TStringGrid &grid)
{
    grid.clearBelowTitles();
}
