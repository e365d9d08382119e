/*
 * Shows the line chart in three grids side by side: an index with a row per block, the chart
 * itself, and the cars around the chosen one. A refresh runs through FormShow, which lets
 * LineBlocks place more of the log, sizes the chart to the result and then fills the index; while
 * rows wait it asks for another refresh. The chart's selection and mouse callbacks lead to
 * showDetails and highlight. The check marks of the menu and the text of the pause button are the
 * state that the next fill reads.
 */
#include "LineChart.h"

#include "CheckMarks.h"
#include "ClickLabel.h"
#include "Dialogs.h"
#include "DockDrag.h"
#include "FlagStamps.h"
#include "GridOutput.h"
#include "Host.h"
#include "LineBlocks.h"
#include "LineChartGrid.h"
#include "PrintJob.h"
#include "ReportTable.h"
#include "ReportWindow.h"
#include "RowColors.h"
#include "SettingsFile.h"
#include "Shell.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Turn.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QScrollBar>

namespace {

const QString Pause = u"Pause"_qs;
constexpr int Neighbours = 4; ///< rows of the details, with the selected car in the second

bool followsFeed()
{
    return shell().isChecked(u"mnuUpdateLineChart"_qs);
}

// The gap is measured to the first crossing in the cell, so the first car shows a gap to itself.
// The place must exist in the cell, which the caller checks.
QString describe(const DynArray<TCrossingInfo> &cell, int place)
{
    const TCrossingInfo &crossing = cell[place];
    const TCompetitorInfo *car = liveCar(crossing.Number);
    QString driver = car ? lapOrNone(*car, crossing.Lap).Driver.text() : QString();
    // The lap's own driver goes first, since drivers change during a race; the car's present
    // driver stands in when the lap names none. Without a live car the driver stays blank.
    if (car && driver.isEmpty())
        driver = car->Driver;
    // One call of arg with all the texts replaces them in a single pass, so a percent sign in a
    // driver's name is not taken for a place marker.
    return u"Car# %1  %2     Lap %3     at %4     Gap %5 to #%6"_qs.arg(
        crossing.Number.text(), driver, QString::number(crossing.Lap),
        timeText(crossing.ElapsedTime), timeText(crossing.ElapsedTime - cell.first().ElapsedTime),
        cell.first().Number.text());
}

// Sizes a side table by sample texts rather than by its contents, so that the columns keep their
// width while the values change.
void setUpTable(TStringGrid &grid, std::initializer_list<std::pair<QString, QString>> columns)
{
    grid.movesColumns = false;
    grid.setFixed(0, 1);
    grid.setColumnCount(int(columns.size()));
    int column = 0;
    for (const auto &[title, sample] : columns) {
        grid.setCell(column, 0, title, titleLook());
        grid.setColumnWidth(column++, grid.textWidth(sample) + 10);
    }
    // The fixed width leaves the rest of the row to the chart. Room for a scroll bar is added
    // unless the policy rules it out, so the policy has to be set before this runs.
    grid.setFixedWidth(grid.contentSize().width() + 2 * grid.frameWidth()
                       + (grid.verticalScrollBarPolicy() == Qt::ScrollBarAlwaysOff
                              ? 0
                              : grid.verticalScrollBar()->sizeHint().width()));
}

} // namespace

TfrmLineChart::TfrmLineChart()
    : Form(u"frmLineChart"_qs),
      sgdResults(new LineChartGrid),
      sgdIndex(new TStringGrid),
      sgdDetails(new TStringGrid)
{
    setWindowTitle(u"Line Chart"_qs);
    setDockable(true);
    setStaysOnTop(true);
    canDetach = true;
    buildMenu();
    setUpGrids();
    auto *grids = new QHBoxLayout;
    grids->addWidget(sgdIndex);
    grids->addWidget(sgdResults, 1);
    grids->addWidget(sgdDetails);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 2, 0, 0);
    layout->setSpacing(2);
    layout->addLayout(makeDetailsPanel());
    layout->addLayout(grids, 1);
    setFocusProxy(sgdResults);
    resize(1280, 520);
}

void TfrmLineChart::buildMenu()
{
    using enum MenuRow::Kind;
    const auto option = [this] { refresh(); };
    // An empty answer ends the highlight, because no car is then named.
    const auto askForCar = [this] {
        highlight(dialogs()
                      .inputBox(mnuHighlightCar.caption(), u"Car#"_qs, sgdResults->highlightedCar)
                      .trimmed());
    };
    ppmMenu.build({
        {ITEM(mnuUseClassColors), u"Use Class Colors", Check, option},
        {ITEM(mnuDynamicHighlight), u"Highlight MouseOver Car", Check, [this] { highlight({}); }},
        {ITEM(mnuHighlightCar), u"Highlight Car\tCtrl+F", askForCar},
        {ITEM(mnuLockTop), u"Lock Top", Check | On, option},
        {},
        {ITEM(mnuAddToLapTimeChart), u"Add To LapTime Chart", [this] { addToLapTimeChart(); }},
        {ITEM(mnuPrint), u"Print\tCtrl+P", [this] { print(); }},
        {ITEM(mnuSaveCSV), u"Save CSV\tCtrl+S", [this] { saveCsv(); }},
        {ITEM(mnuDocking), u"Docking"},
        {ITEM(mnuClose), u"Close\tF3",
         [this] {
             if (!isDocked())
                 close();
         }},
        {ITEM(mnuRefresh), u"Refresh\tF5",
         [this] {
             // The blocks have to start over before the refresh: FormShow alone goes on from the
             // log rows that were already placed.
             LineBlocks::ofSession().startOver();
             refresh();
         }},
    });
    // Both depend on the moment: where the window is docked, and whether the selected cell holds a
    // crossing.
    ppmMenu.onPopup = [this] {
        fillDockMenu(mnuDocking, *this);
        mnuAddToLapTimeChart.setEnabled(!selectedCar().isEmpty());
    };
    menus = {&ppmMenu};
    setPopupMenu(*this, &ppmMenu);
    setPopupMenu(*sgdResults, &ppmMenu);
}

void TfrmLineChart::setUpGrids()
{
    // Selecting an empty cell clears the details and the highlight, as selectedCar is then empty.
    sgdResults->onSelect = [this](int column, int row) {
        showDetails(column, row);
        highlight(selectedCar());
    };
    // Over an empty cell nothing changes, so the details of the last car stay while the mouse
    // crosses a gap.
    sgdResults->onMouseOver = [this](int column, int row) {
        const TCrossingInfo *crossing = sgdResults->crossingAt(column, row);
        if (!crossing || !mnuDynamicHighlight.isChecked())
            return;
        showDetails(column, row);
        highlight(crossing->Number);
    };
    sgdResults->onDoubleClick = [this](int column, int row) {
        if (const TCrossingInfo *crossing = sgdResults->crossingAt(column, row))
            shell().showTimeCard(crossing->Number);
    };
    sgdIndex->setSelectsRows(true);
    sgdIndex->onSelect = [this](int, int row) {
        sgdResults->setLeftColumn(sgdResults->firstColumnOf(row - 1));
    };
    // The index stores no text below its titles and asks here when it paints. A block in which
    // nobody has crossed the first line yet leaves its row blank.
    sgdIndex->onCell = [](int column, int row, CellView &cell) {
        const TCrossingInfo *first = row > 0 ? blockOpening(row - 1) : nullptr;
        if (!first)
            return;
        cell.text = column == 0 ? PadLeft(QString::number(first->Lap), 3, u" "_qs)
                                : timeOfDayText(*first, false, 0);
        cell.look.alignment = Qt::AlignRight;
        cell.look.background = flagRowColor(first->TrackStatus);
    };
    sgdDetails->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    sgdDetails->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    sgdDetails->setRowCount(Neighbours + 1);
}

QLayout *TfrmLineChart::makeDetailsPanel()
{
    auto *panel = new QHBoxLayout;
    // Without a focus policy the buttons leave the keyboard with the chart.
    const auto addButton = [panel](const QString &text, auto onClick) {
        auto *button = new QPushButton(text);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QPushButton::clicked, onClick);
        panel->addWidget(button);
        return button;
    };
    // Pages by the columns in view: from left column 41 with 20 in view, forward leads to 61 and
    // back to 21.
    const auto page = [this](int way) {
        sgdResults->setLeftColumn(sgdResults->leftColumn()
                                  + way * sgdResults->visibleColumnCount());
    };
    addButton(u"<<<"_qs, [page] { page(-1); });
    btnPause = addButton(Pause, [this] {
        // The text names what a click will do and is also the state: while it reads "Pause" the
        // chart follows the race. Resuming goes to the newest column at once, since FormShow
        // follows just when the view is already at the end.
        btnPause->setText(btnPause->text() == Pause ? u"Resume"_qs : Pause);
        if (btnPause->text() == Pause)
            sgdResults->showNewest();
    });
    addButton(u">>>"_qs, [page] { page(1); });

    m_details = new QLabel;
    m_details->setTextFormat(Qt::PlainText);
    // With the width ignored, a long driver's name is cut off instead of widening the window.
    m_details->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    panel->addSpacing(10);
    panel->addWidget(m_details, 1);
    auto *timeOfDay = new ClickLabel(u"TOD"_qs);
    timeOfDay->setToolTip(u"A double-click takes the crossings' flags from the flag periods"_qs);
    timeOfDay->onDoubleClick = [this] {
        // The stamping is done in turns, with its progress kept in the mutable lambda. The window
        // may be gone before the last turn, hence the QPointer; the stamping itself goes on
        // without it.
        host().byAndBy([chart = QPointer(this), flags = FlagStamping()]() mutable {
            if (takeTurn([&flags] { return flags.step(); }))
                return true;
            if (chart)
                chart->refresh();
            return false;
        });
    };
    panel->addWidget(timeOfDay);
    panel->addSpacing(6);
    panel->addWidget(m_timeOfDay = new QLabel);
    // Reserves the room for a time, so the panel doesn't shift when the text comes and goes.
    m_timeOfDay->setMinimumWidth(sgdResults->textWidth(u"00:00:00.00000"_qs));
    return panel;
}

void TfrmLineChart::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

// The fill

void TfrmLineChart::onChange(Changes changes, int car)
{
    if (changes & Change::Cleared)
        showDetails(-1, -1);
    // With a single section or no time lines there is nothing to chart. The test holds back a
    // change that consists of Lines alone; one that brings anything else as well is passed on.
    const bool hasLines = TrackRecord.Sections.size() > 1 && !TrackRecord.TimeLines.isEmpty();
    if (changes != Change::Lines || (followsFeed() && hasLines))
        Form::onChange(changes, car);
}

// Where the view stands has to be read before the blocks grow: afterwards the old end is no longer
// the end, and the chart would stop following.
void TfrmLineChart::FormShow()
{
    LineChartGrid &chart = *sgdResults;
    const int lastInView = chart.leftColumn() + chart.visibleColumnCount();
    // Blocks are compared, not columns, so the view follows while it reaches into the last lap.
    // With 10 lines and 5 blocks the last column is 50, in block 4; left column 25 with 16 in view
    // gives 41, which is in block 4 too.
    const bool followsEnd = btnPause->text() == Pause
        && chart.blockAt(lastInView) >= chart.blockAt(chart.columnCount() - 1);
    // One row short of the bottom still counts: 40 rows with 20 in view are followed from top row
    // 19 on.
    const bool followsBottom =
        !mnuLockTop.isChecked() && chart.topRow() + chart.visibleRowCount() + 1 >= chart.rowCount();

    LineBlocks &blocks = LineBlocks::ofSession();
    const bool hasMore = blocks.ReadLineCrossings();
    chart.usesClassColors = mnuUseClassColors.isChecked();
    chart.showBlocks(blocks.longestCell());
    chart.setNote(missingLinesNote());
    // The selected cell may have lost its crossing, for instance after starting over, and its
    // details would then be out of date.
    if (!chart.crossingAt(chart.selectedColumn(), chart.selectedRow()))
        showDetails(-1, -1);
    fillIndex();
    if (followsEnd) {
        chart.showNewest();
        sgdIndex->setTopRow(sgdIndex->rowCount());
    }
    if (followsBottom)
        chart.setTopRow(chart.rowCount());
    if (hasMore)
        refreshSoon();
}

void TfrmLineChart::fillIndex()
{
    const QString clock = u"00:00:00"_qs;
    setUpTable(*sgdIndex, {{u"LAP"_qs, u"XXX"_qs}, {u"TOD"_qs, clock}});
    setUpTable(*sgdDetails,
               {{u"P"_qs, u"00"_qs},
                {u"Car#"_qs, u"Car#"_qs},
                {u"Lap"_qs, u"000"_qs},
                {u"Gap"_qs, u"-0:00.000"_qs},
                {u"TOD"_qs, clock + u".000"_qs}});
    // One more for the titles. The repaint is needed even with the same count, since the texts
    // come from the blocks and may have changed there.
    sgdIndex->setRowCount(LapLineCrossings.size() + 1);
    sgdIndex->viewport()->update();
}

// A position without a crossing, such as -1 and -1, clears the panel and the neighbours.
void TfrmLineChart::showDetails(int column, int row)
{
    const TCrossingInfo *chosen = sgdResults->crossingAt(column, row);
    const DynArray<TCrossingInfo> &cell = sgdResults->crossingsAt(column);
    const int place = row - LineChartGrid::TitleRows;
    m_details->setText(chosen ? describe(cell, place)
                           : followsFeed()
                           ? QString()
                           : u"Doesn't follow the race: Options > Update LineChart"_qs);
    m_timeOfDay->setText(chosen ? timeOfDayText(*chosen, false, 3) : QString());
    for (int line = 1; line <= Neighbours; ++line) {
        // The second row is the selected car: for place 5 the rows show places 4, 5, 6 and 7. For
        // place 0 the first row asks for -1 and stays blank.
        const int other = place + line - 2;
        QStringList texts;
        // Places are shown from 1 on. The gap is relative to the chosen car, negative for those
        // that crossed before it and blank for itself.
        if (chosen && cell.has(other))
            texts = {QString::number(other + 1), cell[other].Number,
                     QString::number(cell[other].Lap),
                     other == place ? QString()
                                    : timeText(cell[other].ElapsedTime - chosen->ElapsedTime),
                     timeOfDayText(cell[other], false, 3)};
        // A row without a neighbour has an empty list, and value() then yields empty texts that
        // wipe what stood there.
        for (int field = 0; field < sgdDetails->columnCount(); ++field)
            sgdDetails->setCell(
                field, line, texts.value(field),
                {.bold = other == place && field == 1, .alignment = Qt::AlignRight});
    }
}

// Commands

void TfrmLineChart::highlight(const QString &car)
{
    // The chart looks up the highlighted car as it paints, so a repaint is enough, and it is
    // skipped when the car stays the same.
    if (std::exchange(sgdResults->highlightedCar, car) != car)
        sgdResults->viewport()->update();
}

QString TfrmLineChart::selectedCar() const
{
    const TCrossingInfo *crossing =
        sgdResults->crossingAt(sgdResults->selectedColumn(), sgdResults->selectedRow());
    return crossing ? crossing->Number.text() : QString();
}

/// The graphs show the cars with a check mark.
void TfrmLineChart::addToLapTimeChart()
{
    if (TCompetitorInfo *car = liveCar(selectedCar()); car && setCheckMarks({car}, true))
        announceChange(Change::Selection);
}

void TfrmLineChart::print()
{
    PrintJob job;
    if (job.begin(windowTitle()))
        printInto(job, 0);
}

/// The columns in view: a page would not hold all.
void TfrmLineChart::printInto(PrintJob &job, int fontSize)
{
    // The chart keeps no cells, so the part in view is copied into a grid that does. Column 0
    // stays the row numbers; with left column 41, page column 1 takes 41 and column 2 takes 42. A
    // block's title belongs to its first column and is missing when the view begins further on.
    const LineChartGrid &chart = *sgdResults;
    TStringGrid page;
    page.setFont(chart.font());
    page.setColumnCount(chart.visibleColumnCount() + 1);
    page.setRowCount(chart.rowCount());
    for (int column = 0; column < page.columnCount(); ++column) {
        for (int row = 0; row < page.rowCount(); ++row) {
            const CellView cell = chart.cell(column ? chart.leftColumn() + column - 1 : 0, row);
            page.setCell(column, row, cell.text, cell.look);
        }
    }
    // Has to follow the copying, as the widths are taken from the texts.
    AutoSizeStringGridColumns(page, 10, true, true);
    job.print(page, printTitle(windowTitle()), {.fontSize = fontSize});
    job.finishRows();
}

void TfrmLineChart::saveCsv()
{
    const QString file = dialogs().saveFile(
        {.title = u"Save CSV"_qs, .filter = u"CSV|*.csv|All Files|*.*"_qs, .extension = u"csv"_qs});
    if (!file.isEmpty())
        SaveGridToCSV(*sgdResults, file);
}
