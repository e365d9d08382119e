/*
 * Puts a grid's cells together as text or as a picture, for the clipboard or a CSV file. A TextAt
 * gives each field, rowText() joins the fields of a row, and joinRows() gathers the rows and hands
 * the whole to a Take, which copies or writes it. Long work is cut into steps for workOnShown(),
 * one row at a time; each step returns the share that is done, and 1.0 at the end. The grid or its
 * records are held by reference, so they must outlive the work.
 */
#include "GridOutput.h"

#include "Csv.h"
#include "DataGrid.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "FileWriting.h"
#include "Form.h"
#include "Shell.h"
#include "ShownWork.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPainter>

#include <future>

namespace {

const QString Copying = u"Copying"_qs, Saving = u"Saving"_qs;

/// A picture stands for its name.
QString shownText(const Grid &grid, int column, int row)
{
    const CellView cell = grid.cell(column, row);
    const auto *texts = qobject_cast<const TStringGrid *>(&grid);
    return texts && cell.text.isEmpty() && cell.look.picture ? texts->text(column, row) : cell.text;
}

using TextAt = std::function<QString(int column, int row)>;

/// What the grid shows, as fields between such separators.
TextAt shownTexts(const Grid &grid, const QString &separator)
{
    // An empty separator means plain text, which doesn't go through csvField().
    return [&grid, separator](int column, int row) {
        const QString text = shownText(grid, column, row);
        return separator.isEmpty() ? text : csvField(text, separator);
    };
}

/// What becomes of a whole text, which it may keep; false while it is being written.
using Take = std::function<bool(QString &text)>;

constexpr int FirstRows = 100; ///< from which the length of all is estimated

/// Puts the rows together, and hands them on.
void joinRows(Grid &grid, const QString &doing, int rows,
              const std::function<QString(int row)> &rowText, const Take &take)
{
    // Each call adds one row. The divisor is one more than the rows, so that the share stays below
    // 1.0 until take() is through: 3 rows give 0.25 and 0.5, then 0.75 for as long as take()
    // returns false. With no rows, take() gets an empty text at once.
    workOnShown(grid, doing, [=, next = 0, text = QString()]() mutable {
        // Twice the estimate: 8,000 characters in the first 100 rows of 50,000 reserve 8,000,000.
        if (next == FirstRows) // a long text that grows is moved as a whole
            text.reserve(2 * text.size() / FirstRows * rows);
        if (next > 0 && next < rows)
            text += u"\r\n";
        if (next < rows)
            text += rowText(next++);
        return next < rows || !take(text) ? next / (rows + 1.0) : 1.0;
    });
}

/// Hidden columns stay out.
QString rowText(const Grid &grid, int row, const QString &separator, const TextAt &textAt)
{
    QStringList fields;
    for (int column = 0; column < grid.columnCount(); ++column)
        if (grid.columnWidth(column))
            fields += textAt(column, row);
    return fields.join(separator);
}

void joinFields(Grid &grid, const QString &doing, const QString &separator, const TextAt &textAt,
                const Take &take)
{
    // Copies all but the grid, so that the steps don't lean on the caller's variables.
    const auto textOf = [=, &grid](int row) { return rowText(grid, row, separator, textAt); };
    joinRows(grid, doing, grid.rowCount(), textOf, take);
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
    // Such a column holds seconds, while the formatting takes parts of a day: 43200 becomes 0.5.
    // Null values and columns that hold a text or a time already keep their own text.
    const bool isSecondOfDay = column.name == u"TOD" && !column.isNull(row)
        && column.type != ColumnType::DateTime && column.type != ColumnType::Text;
    return isSecondOfDay ? formatDateTime(u"hh:mm:ss.zzz"_qs, column.real(row) / SecondsPerDay)
                         : column.text(row);
}

/// Another thread writes it, as a long one takes a while.
Take writerTo(const QString &fileName)
{
    const QString path = QFileInfo(fileName).suffix().isEmpty() ? fileName + u".csv"_qs : fileName;
    // A shared_future, because std::function needs a callable that can be copied, and a plain
    // future can't be.
    return [path, written = std::shared_future<Outcome>()](QString &text) mutable {
        using namespace std::chrono_literals;
        // The first call adds the last line break and moves the text into the thread, so the
        // caller must not use it afterwards. Later calls only ask whether the thread is done.
        if (!written.valid()) {
            text += u"\r\n";
            written = std::async(std::launch::async, writeTextFile, path, std::move(text));
        }
        // A short wait keeps the step short; false has the next step ask again.
        if (written.wait_for(5ms) != std::future_status::ready)
            return false;
        // A failure is told once and ends the work as well, since true is returned either way.
        if (const Outcome &outcome = written.get(); !outcome)
            dialogs().message(outcome.reason);
        return true;
    };
}

bool copyText(QString &text)
{
    QGuiApplication::clipboard()->setText(text);
    return true;
}

constexpr int TitleMargin = 3;

int titleHeight()
{
    return QFontMetrics(QFont()).height() + 2 * TitleMargin;
}

/// What the picture is, and of which session; empty when that has no name.
QString pictureTitle(const QString &title)
{
    const QString session = shell().sessionTitle();
    return session.isEmpty() ? QString() : (title + u"  "_qs + session).trimmed();
}

void drawTitle(QPixmap &picture, const QString &title)
{
    QPainter painter(&picture);
    // The painter counts in device-independent pixels, so the picture's width is needed in the
    // same unit.
    const int width = picture.deviceIndependentSize().toSize().width() - 2 * TitleMargin;
    // Cut at the left, so that a long title still ends with the session.
    painter.drawText(QRect(TitleMargin, 0, width, titleHeight()),
                     Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(title, Qt::ElideLeft, width));
}

/// The whole grid, with its title.
void copyPicture(Grid &grid)
{
    constexpr int MostPixels = 50'000'000; // about 200 MB; what is longer loses its end
    const QString title = pictureTitle(titleOf(&grid));
    const int top = title.isEmpty() ? 0 : titleHeight();
    // At least 1 in both directions, as an empty grid would otherwise divide by zero in the next
    // line. A width of 1000 allows a height of 50,000 below the title.
    const int width = std::clamp(grid.wholeSize().width(), 1, 20'000);
    const int height = top + std::clamp(grid.wholeSize().height(), 1, MostPixels / width);
    QPixmap picture(width, height);
    // A new QPixmap has undefined pixels, so the strip needs its white before the title is drawn
    // on it.
    QPainter(&picture).fillRect(0, 0, width, top, Qt::white);
    drawTitle(picture, title);
    workOnShown(grid, Copying,
                [=, &grid, picture = std::move(picture), row = 0, y = top]() mutable {
                    // The painter lives for one row only, so none is active on the picture when it
                    // goes to the clipboard. Rows that begin below the end of the picture are left
                    // out.
                    if (row < grid.rowCount() && y < height) {
                        QPainter painter(&picture);
                        y = grid.drawRow(painter, y, row++);
                        return std::min(y, height) / (height + 1.0);
                    }
                    QGuiApplication::clipboard()->setPixmap(picture);
                    return 1.0;
                });
}

} // namespace

QString gridText(const Grid &grid)
{
    QStringList rows;
    for (int row = 0; row < grid.rowCount(); ++row)
        rows += rowText(grid, row, u"\t"_qs, shownTexts(grid, {}));
    return rows.join(u"\r\n");
}

void CopyGridToClipboard(Grid &grid, const QString &separator)
{
    // The TAB is only the separator between the fields. shownTexts() gets the argument as it came,
    // so that without one the texts stay unquoted.
    joinFields(grid, Copying, separator.isEmpty() ? u"\t"_qs : separator,
               shownTexts(grid, separator), copyText);
}

void CopyTextsToClipboard(TStringGrid &grid)
{
    joinFields(
        grid, Copying, u"\t"_qs, [&grid](int column, int row) { return grid.text(column, row); },
        copyText);
}

void CopyImageToClipboard(QWidget *source)
{
    // A grid is copied whole, also what is scrolled out of view. A form must be visible to be
    // copied, and for another kind of widget only its object name is shown.
    if (auto *grid = qobject_cast<Grid *>(source))
        copyPicture(*grid);
    else if (auto *form = qobject_cast<Form *>(source); form && form->isVisible())
        CopyImageToClipboard(form->grab(), titleOf(source));
    else if (source && !form)
        dialogs().message(source->objectName());
}

void CopyImageToClipboard(const QPixmap &picture, const QString &title)
{
    const QString text = pictureTitle(title);
    if (text.isEmpty())
        return QGuiApplication::clipboard()->setPixmap(picture);
    const QSize size = picture.deviceIndependentSize().toSize();
    // The size is in device-independent pixels and the pixmap wants real ones: 400 x 300 at a
    // ratio of 2 with a title of 22 makes 800 x 644. The ratio is set before painting, so that the
    // drawing below can use the smaller unit.
    QPixmap titled((size + QSize(0, titleHeight())) * picture.devicePixelRatio());
    titled.setDevicePixelRatio(picture.devicePixelRatio());
    titled.fill(Qt::white);
    QPainter(&titled).drawPixmap(0, titleHeight(), picture);
    drawTitle(titled, text);
    QGuiApplication::clipboard()->setPixmap(titled);
}

void SaveGridToCSV(Grid &grid, const QString &fileName)
{
    joinFields(grid, Saving, u","_qs, shownTexts(grid, u","_qs), writerTo(fileName));
}

void SaveTextsToCSV(TStringGrid &grid, const QString &fileName)
{
    const auto textAt = [&grid](int column, int row) { return csvField(grid.text(column, row)); };
    joinFields(grid, Saving, u","_qs, textAt, writerTo(fileName));
}

void SaveDataSetToCSV(TDBGrid &grid, const QString &fileName)
{
    const RecordSet &records = *grid.records();
    // Place 0 is the row of titles, so record n is at rows[n - 1], and n is also what valueText()
    // shows as its place.
    const auto rowText = [&records, rows = records.rows()](int place) {
        QString text;
        for (const RecordColumn &column : records.columns()) {
            const QString &title = column.label.isEmpty() ? column.name : column.label;
            // A comma follows every field, the last one too.
            text += csvField(place > 0 ? valueText(column, rows[place - 1], place) : title) + u',';
        }
        return text;
    };
    // One more for the titles.
    joinRows(grid, Saving, int(records.rows().size()) + 1, rowText, writerTo(fileName));
}

void AutoSizeStringGridColumns(TStringGrid &grid, int spareWidth, bool ignoreCurrentWidths,
                               bool includeTitleRow)
{
    for (int column = 0; column < grid.columnCount(); ++column) {
        // A hidden column stays hidden, whatever it contains.
        if (!grid.columnWidth(column))
            continue;
        // The spare width is taken off here and added again below, or each call would widen the
        // column. With 70 and 6 to spare, texts of 50 leave it at 70, and one of 80 makes it 86.
        int width = ignoreCurrentWidths ? 0 : grid.columnWidth(column) - spareWidth;
        for (int row = includeTitleRow ? 0 : 1; row < grid.rowCount(); ++row)
            width = std::max(width, grid.contentWidth(column, row));
        // Without any content and with the current width ignored, the column gets 0, which hides
        // it; later calls then skip it.
        grid.setColumnWidth(column, width > 0 ? width + spareWidth : 0);
    }
}

void ClearStringGrid(TStringGrid &grid)
{
    grid.clearBelowTitles();
}
