#include "GridOutput.h"

#include "Csv.h"
#include "DataGrid.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "FileWriting.h"
#include "Form.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TimeText.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>

namespace {

/// A picture stands for its name.
QString shownText(const Grid &grid, int column, int row)
{
    const CellView cell = grid.cell(column, row);
    const auto *texts = qobject_cast<const TStringGrid *>(&grid);
    return texts && cell.text.isEmpty() && cell.look.picture ? texts->text(column, row) : cell.text;
}

QString joinedFields(const Grid &grid, const QString &separator, const auto &textAt)
{
    QStringList rows;
    for (int row = 0; row < grid.rowCount(); ++row) {
        QStringList fields;
        for (int column = 0; column < grid.columnCount(); ++column)
            if (grid.columnWidth(column))
                fields += textAt(column, row);
        rows += fields.join(separator);
    }
    return rows.join(u"\r\n"_qs);
}

QString csvText(const Grid &grid, const auto &textAt)
{
    QString text;
    for (int row = 0; row < grid.rowCount(); ++row) {
        text += csvField(textAt(0, row));
        for (int column = 1; column < grid.columnCount(); ++column) {
            if (grid.columnWidth(column))
                text += u',' + csvField(textAt(column, row));
        }
        text += u"\r\n"_qs;
    }
    return text;
}

bool writeCsv(QString fileName, const QString &text)
{
    if (QFileInfo(fileName).suffix().isEmpty())
        fileName += u".csv"_qs;
    const Outcome written = writeTextFile(fileName, text);
    if (!written)
        dialogs().message(written.reason);
    return bool(written);
}

} // namespace

QString gridText(const Grid &grid, const QString &separator)
{
    return joinedFields(grid, separator.isEmpty() ? u"\t"_qs : separator, [&](int column, int row) {
        const QString text = shownText(grid, column, row);
        return separator.isEmpty() ? text : csvField(text, separator);
    });
}

void CopyGridToClipboard(const Grid &grid, const QString &separator)
{
    QGuiApplication::clipboard()->setText(gridText(grid, separator));
}

void CopyTextsToClipboard(const TStringGrid &grid)
{
    QGuiApplication::clipboard()->setText(joinedFields(
        grid, u"\t"_qs, [&grid](int column, int row) { return grid.text(column, row); }));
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
                : csvField(column.text(row));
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

void ClearStringGrid(TStringGrid &grid)
{
    grid.clearBelowTitles();
}
