#include "ResultsGrid.h"

#include "CarFilter.h"
#include "DisplaySettings.h"
#include "Form.h"
#include "Guarded.h"
#include "Model.h"
#include "ModelSettings.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

constexpr int FewestRows = 5; ///< with the titles

/// The car at a place of the running order, null for none. A feed may have told a car's new place,
/// but not yet those of the cars that it passed: then the place belongs to the car that claims it.
const TCompetitorInfo *carOfPlace(int place)
{
    const TCompetitorInfo *car = carAtPlace(DisplayOrder(), place);
    if (!car || car->Position == place)
        return car;
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const auto claimant = std::ranges::find(cars, place, &TCompetitorInfo::Position);
    return claimant == cars.end() ? nullptr : claimant;
}

void rebuildPositionsGained()
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    PositionsGainedList.resize(cars.size());
    for (int car = 0; car < cars.size(); ++car)
        PositionsGainedList[car] = qint32(cars[car].StartPosition - cars[car].Position);
    std::sort(PositionsGainedList.begin(), PositionsGainedList.end());
}

} // namespace

void ResultsGrid::UpdateScoreboard()
{
    TStringGrid &grid = *sgdSessionResults;
    grid.setGridLineWidth(options.borders ? 1 : 0);
    followSession();
    followTitles();
    followTextOptions();
    m_activeCars = 0;
    m_numbers = {QString()};
    PositionsGainedList.clear();
    m_listed = ListedCars(filter());

    if (mnuSortByNTR.isChecked())
        fillRanked(BestValidLapOrder);
    else if (mnuSortbyQRank.isChecked())
        fillRanked(BestTimeOrder);
    else
        fillPlain();
    const int last = int(m_numbers.size());
    grid.setRowCount(std::max(FewestRows, last));
    for (int row = last; row < grid.rowCount(); ++row)
        clearRow(row);
    fitNames();
}

void ResultsGrid::followTextOptions()
{
    const MenuItem *modes[] = {&mnuLTR_AverageLap,   &mnuLTR_BestLap,   &mnuLTR_LastLap,
                               &mnuLTR_P1AverageLap, &mnuLTR_P1BestLap, &mnuLTR_P1LastLap};
    const auto mode = std::ranges::find_if(modes, &MenuItem::isChecked);
    m_textOptions = {mnuFullName.isChecked(),
                     mnuResultsShowAsSpeed.isChecked(),
                     mnuIncludeTowCar.isChecked(),
                     liveGapOnTrack,
                     mnuHeatMap.isChecked(),
                     LTRThreshold,
                     mode == std::end(modes) ? 0 : int(mode - std::begin(modes))};
}

CarFilter ResultsGrid::filter()
{
    return {.classes = &mnuClasses};
}

bool ResultsGrid::passesFilter(const TCompetitorInfo &car)
{
    m_activeCars += isActive(car);
    return filter().passes(car);
}

/// In running order. Entries like "PPS" leave their place empty.
void ResultsGrid::fillPlain()
{
    if (sgdSessionResults->columnTitled(u"Imp"_qs) >= 0)
        rebuildPositionsGained();
    for (int place = 1; place < DisplayOrder().size(); ++place) {
        const TCompetitorInfo *car = carOfPlace(place);
        if (!car || !passesFilter(*car))
            continue;
        if (hasNoPlace(car->Number))
            addEmptyRow();
        else
            addRow(*car);
    }
}

/// In an order of its own; behind it the cars that are not in that one, in running order.
void ResultsGrid::fillRanked(const TArrayOfScoreboard &ranked)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    std::vector<bool> isMet(size_t(cars.size()));
    const auto add = [&](const TArrayOfScoreboard &order, qint32 firstPosition) {
        for (int place = 1; place < order.size(); ++place) {
            const int index = order[place].Index;
            if (!cars.has(index) || isMet[size_t(index)] || cars[index].Position < firstPosition)
                continue;
            isMet[size_t(index)] = true;
            if (passesFilter(cars[index]))
                addRow(cars[index]);
        }
    };
    add(ranked, std::numeric_limits<qint32>::min());
    add(DisplayOrder(), 1);
}

void ResultsGrid::addRow(const TCompetitorInfo &car)
{
    TStringGrid &grid = *sgdSessionResults;
    const int row = int(m_numbers.size());
    m_numbers += car.Number;
    if (row >= grid.rowCount())
        grid.setRowCount(row + 1);
    const RowLook look = resultsRowLook(car, row, options);
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const ResultsColumn &shown = m_columns[size_t(column)];
        const ResultsContext context{ShownSession(), m_textOptions, shown.section, shown.number,
                                     m_listed};
        ResultsCell cell;
        if (shown.field)
            guarded("UpdateResultLine", [&] { cell = shown.field->write(car, context); });
        if (cell.picture)
            fitPicture(column, *cell.picture);
        grid.setCell(column, row, cell.text, resultsCellLook(shown, cell, look, context),
                     cell.picture ? QString() : cell.text);
    }
}

/// A column is at least as wide as its pictures.
void ResultsGrid::fitPicture(int column, const QPixmap &picture)
{
    TStringGrid &grid = *sgdSessionResults;
    const int width = Grid::pictureSize(picture, grid.defaultRowHeight()).width();
    if (grid.columnWidth(column) > 0 && grid.columnWidth(column) < width)
        grid.setColumnWidth(column, width);
}

void ResultsGrid::addEmptyRow()
{
    const int row = int(m_numbers.size());
    m_numbers += QString();
    if (row >= sgdSessionResults->rowCount())
        sgdSessionResults->setRowCount(row + 1);
    clearRow(row);
}

void ResultsGrid::clearRow(int row)
{
    const CellLook look = rowLook(nullptr, row, options).look;
    for (int column = 0; column < sgdSessionResults->columnCount(); ++column)
        sgdSessionResults->setCell(column, row, {}, look);
}
