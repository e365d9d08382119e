/*
 * Turns the blocks of the line chart into grid columns and paints them. After column 0 with the
 * row numbers, each block takes one column per line in m_lines, and blockAt and firstColumnOf
 * convert between the two. showBlocks must run whenever the blocks or time lines have changed,
 * since it renews that list and the counts. Painting then asks cell for text and look, which it
 * reads through crossingsAt, and paintEvent draws the block titles on top.
 */
#include "LineChartGrid.h"

#include "CellMarks.h"
#include "DateTimes.h"
#include "Flags.h"
#include "LineBlocks.h"
#include "NamedColors.h"
#include "PitLane.h"
#include "ReportTable.h"
#include "RowColors.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <QPainter>

namespace {

QString blockTitle(int block)
{
    const TCrossingInfo *first = blockOpening(block);
    return first ? u"%1 L (%2)"_qs.arg(first->Lap).arg(timeOfDayText(*first, true, 4)) : QString();
}

/// The pit lane's lines count for those beside them on the track, and have no column of their own.
bool hasLineColumn(int line)
{
    const TTimeLine &known = TrackRecord.TimeLines[line];
    // A negative distance or a blank name also rules a line out.
    return known.Distance >= 0 && known.Name == known.TrackLine && !known.Name.trimmed().isEmpty();
}

} // namespace

// Car 12 in the pit lane under K, with fewer laps than the first car in the cell, gives "12KP-" in
// a race. The minus compares with the first to cross here, and is left out in other sessions.
QString lineCellText(const DynArray<TCrossingInfo> &cell, int place)
{
    if (!cell.has(place))
        return {};
    const TCrossingInfo &crossing = cell[place];
    QString text = crossing.Number;
    if (isFlag(crossing.TrackStatus, u"UYR"))
        text += flagLetter(crossing.TrackStatus.text());
    else if (isFlag(crossing.TrackStatus, u"KC"))
        text += u'K';
    if (wasInPitLane(crossing))
        text += u'P';
    if (isRace() && crossing.Lap < cell.first().Lap)
        text += u'-';
    return text;
}

// The pointer leads into the blocks themselves, so it should not be kept while they may change.
const TCrossingInfo *blockOpening(int block)
{
    const DynArray<TCrossingInfo> &cell = lineCell(block, 0);
    return cell.isEmpty() ? nullptr : &cell.first();
}

QString timeOfDayText(const TCrossingInfo &crossing, bool compact, int digits)
{
    // The remainder brings a time past midnight back into the day: 24:10 shows as 0:10.
    return FormatSeconds(inSeconds(double(crossing.TOD % timeUnits(MillisecondsPerDay))), compact,
                         digits);
}

LineChartGrid::LineChartGrid()
{
    movesColumns = false;
    setCounts(1, TitleRows);
    setFixed(1, TitleRows);
}

void LineChartGrid::showBlocks(int longestCell)
{
    m_lines.clear();
    for (int line = 0; line < TrackRecord.TimeLines.size(); ++line) {
        if (hasLineColumn(line))
            m_lines += line;
    }
    if (const int width = textWidth(u"000YP-"_qs) + 4; width != defaultColumnWidth())
        setDefaultColumnWidth(width);
    // The first column of the block after the last equals the number of columns: 3 blocks of 10
    // lines give 31, with column 0 included.
    setCounts(firstColumnOf(LapLineCrossings.size()), TitleRows + longestCell);
    viewport()->update();
}

// The last block is mostly still filling, so the search goes back over its empty columns, but not
// past its first.
void LineChartGrid::showNewest()
{
    int column = columnCount() - 1;
    while (column > firstColumnOf(LapLineCrossings.size() - 1) && crossingsAt(column).isEmpty())
        --column;
    // Going to the end first means that the visible columns are counted there. With column 45 the
    // newest and 20 in view, the left column becomes 26.
    setLeftColumn(columnCount());
    setLeftColumn(column - visibleColumnCount() + 1);
}

const DynArray<TCrossingInfo> &LineChartGrid::crossingsAt(int column) const
{
    // Column 0 finds nothing: with several lines its block is 0 and its place -1, for which
    // value() gives line -1; with one line the block itself is -1.
    return lineCell(blockAt(column), m_lines.value(column - firstColumnOf(blockAt(column)), -1));
}

const TCrossingInfo *LineChartGrid::crossingAt(int column, int row) const
{
    const DynArray<TCrossingInfo> &crossings = crossingsAt(column);
    return crossings.has(row - TitleRows) ? &crossings[row - TitleRows] : nullptr;
}

CellView LineChartGrid::cell(int column, int row) const
{
    // Row 2 is the first below the titles and shows 1.
    if (column == 0)
        return {row < TitleRows ? QString() : QString::number(row - 1), titleLook()};
    const int place = column - firstColumnOf(blockAt(column));
    if (row == 0)
        return {place == 0 ? blockTitle(blockAt(column)) : QString(), titleLook()};
    if (row == 1) {
        const int line = m_lines.value(place, -1);
        const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
        return {lines.has(line) ? lines[line].Name : QString(), titleLook()};
    }
    const TCrossingInfo *crossing = crossingAt(column, row);
    CellView view;
    if (crossing)
        view = {lineCellText(crossingsAt(column), row - TitleRows), lookOf(*crossing, row)};
    // The edge marks where a block begins, in empty cells as well.
    if (place == 0) {
        view.look.frame = themeColors().faintText;
        view.look.frameEdges = Qt::LeftEdge;
    }
    return view;
}

CellLook LineChartGrid::lookOf(const TCrossingInfo &crossing, int row) const
{
    const RowLook colors = rowLook(shownCar(crossing.Number), row, {.shadeRows = false});
    CellLook look = usesClassColors ? colors.identityLook() : colors.look;
    look.alignment = Qt::AlignHCenter;
    // The highlight goes before all other colors. The flag colors a cell just where the car's own
    // look has left the background unset.
    if (crossing.Number == highlightedCar)
        mark(look, Aqua);
    else if (look.background == CellLook::Unset && isFlag(crossing.TrackStatus, u"YR"))
        look.background = flagRowColor(crossing.TrackStatus);
    look.bold = wasInPitLane(crossing);
    return look;
}

/// The title of a block is wider than a column, and stays in view with the block.
void LineChartGrid::paintEvent(QPaintEvent *event)
{
    Grid::paintEvent(event);
    QPainter painter(viewport());
    const CellLook look = titleLook();
    painter.setPen(toQColor(ContrastingTextColor(look.background, Black)));
    // Goes from block to block, beginning at the left column, so a block that is partly scrolled
    // out still shows its title. An empty rectangle means that the view has ended.
    for (int column = leftColumn(); column < columnCount();) {
        QRect strip = cellRect(column, 0);
        if (strip.isEmpty())
            break;
        const int block = blockAt(column);
        column = firstColumnOf(block + 1);
        const QRect last = cellRect(column - 1, 0);
        // When the block's last column is out of view the strip runs to the edge of the window.
        strip.setRight(last.isEmpty() ? viewport()->width() : last.right());
        painter.fillRect(strip, toQColor(look.background));
        painter.drawText(strip.adjusted(4, 0, 0, 0), Qt::AlignVCenter, blockTitle(block));
    }
}
