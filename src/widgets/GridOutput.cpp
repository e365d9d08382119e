#include "GridOutput.h"

#include "Csv.h"
#include "DataGrid.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "FileWriting.h"
#include "Form.h"
#include "Shell.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPainter>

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

/// The title of the window that it stands in, which may be docked into another one.
QString titleOf(const QWidget *widget)
{
    while (widget && !qobject_cast<const Form *>(widget))
        widget = widget->parentWidget();
    return widget ? widget->windowTitle() : QString();
}

/// As the reports show it: a "P" that is no number of a record is the row's place in the list.
QString valueText(const RecordColumn &column, int row, int place)
{
    if (column.name == u"P" && column.type == ColumnType::Text)
        return QString::number(place);
    const bool isSecondOfDay = column.name == u"TOD" && !column.isNull(row)
        && column.type != ColumnType::DateTime && column.type != ColumnType::Text;
    return isSecondOfDay ? formatDateTime(u"hh:mm:ss.zzz"_qs, column.real(row) / SecondsPerDay)
                         : column.text(row);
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
        CopyImageToClipboard(grid->picture(), titleOf(source));
    else if (auto *form = qobject_cast<Form *>(source); form && form->isVisible())
        CopyImageToClipboard(form->grab(), titleOf(source));
    else if (source && !form)
        dialogs().message(source->objectName());
}

void CopyImageToClipboard(const QPixmap &picture, const QString &title)
{
    const QString session = shell().sessionTitle();
    if (session.isEmpty())
        return QGuiApplication::clipboard()->setPixmap(picture);
    constexpr int Margin = 3;
    const QSize size = picture.deviceIndependentSize().toSize();
    const int height = QFontMetrics(QFont()).height() + 2 * Margin;
    QPixmap titled((size + QSize(0, height)) * picture.devicePixelRatio());
    titled.setDevicePixelRatio(picture.devicePixelRatio());
    titled.fill(Qt::white);
    QPainter painter(&titled);
    painter.drawPixmap(0, height, picture);
    const QRect line(Margin, 0, size.width() - 2 * Margin, height);
    const QString text = (title + u"  "_qs + session).trimmed();
    painter.drawText(line, Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(text, Qt::ElideLeft, line.width()));
    painter.end();
    QGuiApplication::clipboard()->setPixmap(titled);
}

bool SaveGridToCSV(const Grid &grid, const QString &fileName)
{
    return writeCsv(fileName, gridText(grid, u","_qs) + u"\r\n"_qs);
}

bool SaveTextsToCSV(const TStringGrid &grid, const QString &fileName)
{
    const QString text = joinedFields(
        grid, u","_qs, [&grid](int column, int row) { return csvField(grid.text(column, row)); });
    return writeCsv(fileName, text + u"\r\n"_qs);
}

bool SaveDataSetToCSV(const RecordSet &records, const QString &fileName)
{
    QString text;
    for (const RecordColumn &column : records.columns())
        text += csvField(column.label.isEmpty() ? column.name : column.label) + u',';
    text += u"\r\n"_qs;
    int place = 0;
    for (const int row : records.rows()) {
        ++place;
        for (const RecordColumn &column : records.columns())
            text += csvField(valueText(column, row, place)) + u',';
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
