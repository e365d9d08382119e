#pragma once

#include "Grid.h"
#include "LapRecords.h"

/// Shows the blocks of the line chart. A long race has a million cells: it keeps none, and reads
/// each from the blocks when it is painted.
class LineChartGrid : public Grid
{
public:
    static constexpr int TitleRows = 2; ///< the lap, and the names of the lines

    LineChartGrid();

    QString highlightedCar;
    bool usesClassColors = false;

    void showBlocks(int longestCell);
    void showNewest(); ///< the line that the leader has reached, at the right edge
    int blockAt(int column) const { return (column - 1) / std::max<int>(1, m_lines.size()); }
    int firstColumnOf(int block) const { return block * int(m_lines.size()) + 1; }
    const DynArray<TCrossingInfo> &crossingsAt(int column) const;
    const TCrossingInfo *crossingAt(int column, int row) const;

    CellView cell(int column, int row) const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    CellLook lookOf(const TCrossingInfo &crossing, int row) const;

    QList<int> m_lines; ///< that have a column in each block
};

/// The car's number, then letters for the flag and the pit lane, and "-" when it is laps down.
QString lineCellText(const DynArray<TCrossingInfo> &cell, int place);
/// The first crossing of a block's first line, or null.
const TCrossingInfo *blockOpening(int block);
QString timeOfDayText(const TCrossingInfo &crossing, bool compact, int digits);
