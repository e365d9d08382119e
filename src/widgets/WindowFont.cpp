#include "WindowFont.h"

#include "Grid.h"

void setFontOfWindow(QWidget &window, const QFont &font)
{
    const QString sample(20, u'0');
    std::vector<std::pair<Grid *, int>> grids;
    for (Grid *grid : window.findChildren<Grid *>())
        grids.emplace_back(grid, grid->textWidth(sample));
    window.setFont(font);
    for (QAbstractScrollArea *list : window.findChildren<QAbstractScrollArea *>())
        list->setFont({}); // the window's, also when that changes again
    for (const auto &[grid, former] : grids)
        for (int column = 0; column < grid->columnCount(); ++column)
            grid->setColumnWidth(column,
                                 grid->columnWidth(column) * grid->textWidth(sample) / former);
}
