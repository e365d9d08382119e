/*
 * Fills a grid of 40 by 70 cells 200 times and prints the fastest round, also as a share of the 3
 * ms limit. The contents of a round are made by cell before the timer starts, so only setCell and
 * the repaint are measured.
 */
#include "Help.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QElapsedTimer>

#include <algorithm>
#include <cstdio>

namespace {

constexpr char Use[] =
    R"(A refresh of a large results grid: every cell is set again, one in ten has changed, and the grid
repaints. The best of many rounds, as a part of what a refresh may take.
)";

constexpr int Columns = 40;
constexpr int Rows = 70;
constexpr double LimitMs = 3;

struct Cell
{
    QString text;
    CellLook look;
};

Cell cell(int column, int row, int round)
{
    const int number = row * Columns + column;
    // Cell 1 has 0 changes up to round 2 and 1 from round 3 on, then another every ten rounds.
    const int changes = (round + number * 7) / 10; // each round another tenth of the cells
    CellLook look;
    look.alignment = column % 4 ? Qt::AlignRight : Qt::AlignLeft;
    if ((number + changes) % 9 == 0)
        look.background = 65280;
    // Each change moves the time by 44,729 modulo a minute, so the text does differ. Cell 1 after
    // one change: 112,648 % 60,000 = 52,648, shown as 1:52.648.
    const int time = (number * 7919 + changes * 104'729) % 60'000;
    return {QString::asprintf("1:%02d.%03d", time / 1000, time % 1000), look};
}

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    TStringGrid grid;
    grid.setColumnCount(Columns);
    grid.setRowCount(Rows);
    grid.resize(Columns * (grid.defaultColumnWidth() + 1), Rows * (grid.defaultRowHeight() + 1));
    grid.show();

    double best = 1e9;
    for (int round = 0; round < 200; ++round) {
        std::vector<Cell> cells;
        for (int row = 0; row < Rows; ++row) {
            for (int column = 0; column < Columns; ++column)
                cells.push_back(cell(column, row, round));
        }
        QElapsedTimer timer;
        timer.start();
        // Follows the order in which the cells were pushed, row by row.
        const Cell *next = cells.data();
        for (int row = 0; row < Rows; ++row) {
            for (int column = 0; column < Columns; ++column, ++next)
                grid.setCell(column, row, next->text, next->look);
        }
        // The repaint that setCell asked for happens here, inside the measured time.
        QApplication::processEvents();
        best = std::min(best, double(timer.nsecsElapsed()) / 1e6);
    }
    std::printf("%.2f ms, %.2f of the limit\n", best, best / LimitMs);
}
