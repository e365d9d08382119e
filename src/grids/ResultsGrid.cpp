#include "ResultsGrid.h"

#include "ClassRanks.h"
#include "DisplaySettings.h"
#include "Form.h"
#include "Guarded.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RunningOrders.h"
#include "StringGrid.h"
#include "TextLiterals.h"

DynArray<qint32> PositionsGainedList;

namespace {

constexpr int FewestRows = 5; ///< with the titles

/// The car at a place of an order, null for none.
const TCompetitorInfo *carAtPlace(const TScoreboard &place)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    return cars.has(place.Index) ? &cars[place.Index] : nullptr;
}

void rebuildPositionsGained()
{
    const ArrayOfCompetitors &cars = std::as_const(DisplayCompetitors());
    PositionsGainedList.clear();
    PositionsGainedList.resize(cars.size());
    for (int car = 0; car < cars.size(); ++car)
        PositionsGainedList[car] = qint32(cars[car].StartPosition - cars[car].Position);
    std::sort(PositionsGainedList.begin(), PositionsGainedList.end());
}

} // namespace

void ResultsGrid::UpdateScoreboard()
{
    TStringGrid &grid = *sgdSessionResults;
    DisplaySession = ShownSession();
    options.heatMap = mnuHeatMap.isChecked();
    grid.setGridLineWidth(options.borders ? 1 : 0);
    followTitles();
    m_activeCars = 0;
    PositionsGainedList.clear();
    if (grid.columnTitled(u"Imp"_qs) >= 0)
        rebuildPositionsGained();

    const int last = mnuSortByNTR.isChecked()
        ? fillRanked(BestValidLapOrder, &TCompetitorInfo::NonTowRank)
        : mnuSortbyQRank.isChecked()
        ? fillRanked(BestTimeOrder, &TCompetitorInfo::QualifyingPosition)
        : fillPlain();
    grid.setRowCount(std::max(FewestRows, last + 1));
    for (int row = last + 1; row < grid.rowCount(); ++row)
        clearRow(row);
}

bool ResultsGrid::passesFilter(const TCompetitorInfo &car)
{
    m_activeCars += car.Status == u"Active";
    return ClassList.size() < 2 || mnuClasses.passes(car.ClassName);
}

/// In running order. Entries like "PPS" leave their place empty.
int ResultsGrid::fillPlain()
{
    int row = 0;
    const TArrayOfScoreboard order = DisplayOrder();
    for (int place = 1; place < order.size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(order[place]);
        if (!car || !passesFilter(*car))
            continue;
        if (car->Number.startsWith(u'P'))
            clearRow(++row);
        else
            writeRow(++row, *car);
    }
    return row;
}

/// By a rank of its own; behind them the others in running order.
int ResultsGrid::fillRanked(const TArrayOfScoreboard &order, qint32 TCompetitorInfo::*rank)
{
    int row = 0;
    for (int place = 1; place < order.size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(order[place]);
        if (car && car->*rank > 0 && passesFilter(*car))
            writeRow(++row, *car);
    }
    const TArrayOfScoreboard others = DisplayOrder();
    for (int place = 1; place < others.size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(others[place]);
        if (car && car->*rank <= 0 && car->Position > 0 && passesFilter(*car))
            writeRow(++row, *car);
    }
    return row;
}

void ResultsGrid::writeRow(int row, const TCompetitorInfo &car)
{
    TStringGrid &grid = *sgdSessionResults;
    if (row >= grid.rowCount())
        grid.setRowCount(row + 1);
    const MenuItem *modes[] = {&mnuLTR_AverageLap,   &mnuLTR_BestLap,   &mnuLTR_LastLap,
                               &mnuLTR_P1AverageLap, &mnuLTR_P1BestLap, &mnuLTR_P1LastLap};
    const auto mode = std::find_if(std::begin(modes), std::end(modes),
                                   [](const MenuItem *item) { return item->isChecked(); });
    const ResultsOptions texts{mnuFullName.isChecked(),
                               mnuResultsShowAsSpeed.isChecked(),
                               mnuIncludeTowCar.isChecked(),
                               liveGapOnTrack,
                               DiffThreshold,
                               LTRThreshold,
                               mode == std::end(modes) ? 0 : int(mode - std::begin(modes))};
    const RowLook look = rowLook(&car, row, options);
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const ResultsColumn &shown = m_columns[size_t(column)];
        ResultsCell cell;
        if (shown.field)
            guarded("UpdateResultLine", [&] {
                cell =
                    shown.field->write(car, {DisplaySession, texts, shown.section, shown.number});
            });
        ShownCell painted = resultsCellLook(shown.code, cell.text, look, options);
        painted.look.picture = cell.picture;
        grid.setCell(column, row, cell.text, painted.look, painted.text);
    }
}

void ResultsGrid::clearRow(int row)
{
    const CellLook look = rowLook(nullptr, row, options).look;
    for (int column = 0; column < sgdSessionResults->columnCount(); ++column)
        sgdSessionResults->setCell(column, row, {}, look);
}
