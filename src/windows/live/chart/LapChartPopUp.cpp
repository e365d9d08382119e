#include "LapChartPopUp.h"

#include "CarFilter.h"
#include "Dialogs.h"
#include "FormSettings.h"
#include "GridOutput.h"
#include "LapCharts.h"
#include "Places.h"
#include "Rivals.h"
#include "RowColors.h"
#include "SettingsFile.h"
#include "Shell.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <QEvent>
#include <QGridLayout>
#include <QLabel>

namespace {

constexpr int FewestPositions = 5;
constexpr int ColumnsNearby = 5; ///< of the latest laps: from there the view follows them

} // namespace

TfrmLapChart::TfrmLapChart()
    : GridWindow(u"frmLapChart"_qs, u"Lap Chart"_qs), sgdResults(showTexts())
{
    buildMenu();
    static_cast<QBoxLayout *>(layout())->insertWidget(0, makeDetails());
    setStaysOnTop(true);
    resize(900, 560);
    sgdResults.setFixed(1, 1);
    sgdResults.movesColumns = false;
    sgdResults.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // it would cover the last lap
    sgdResults.onCell = [this](int column, int row, CellView &view) {
        if (column == 0 || row == 0) {
            view.look = titleLook();
            return;
        }
        const LapChartCell cell = cellAt(column, row);
        view = {cell.number, lapChartLook(cell, row, m_look)};
    };
    sgdResults.onSelect = [this](int column, int row) {
        const QString number = cellAt(column, row).number;
        showDetails(number.isEmpty() ? LapDetails()
                                     : lapDetails(number, column - 1, m_laps[size_t(column - 1)]));
    };
    sgdResults.onMouseOver = [this](int column, int row) {
        const QString number = cellAt(column, row).number;
        if (mnuDynamicHighlight.isChecked() && !number.isEmpty())
            highlight(number);
    };
    sgdResults.onDoubleClick = [this](int column, int row) {
        if (const TCompetitorInfo *car = shownCar(cellAt(column, row).number))
            shell().showTimeCard(car->Number);
    };
    clearChart();
}

void TfrmLapChart::buildMenu()
{
    using enum MenuRow::Kind;
    const auto show = [this] { refresh(); };
    const auto rebuild = [this] {
        RebuildLapChart(true);
        RebuildLapChart(false); // the positions in the classes follow
        refresh();
    };
    ppmMenu.build({
        {ITEM(mnuUseClassColors), u"Use Class Colors", Check, show},
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes", Check, show},
        {&mnuChartedClasses,
         "mnuClasses",
         u"Classes",
         {{ITEM(mnuAllClasses), u"All Classes", [this] { toggleAllClasses(); }}}},
        {ITEM(mnuCarColors), u"Car Colors", Check, show},
        {ITEM(mnuDynamicHighlight), u"Highlight MouseOver Car", Check},
        {ITEM(mnuHighlightTeamCars), u"Highlight Team Cars", Check, show},
        {ITEM(mnuTireType), u"Tire Type", Check | Hidden | Disabled},
        {ITEM(mnuHighlightP2PLaps), u"P2P Laps", Check | Hidden | Disabled},
        {},
        &mnuPrint,
        {&mnuCopyToClipboard, "mnuCopytoClipboard", u"Copy to Clipboard\tCtrl+C"},
        &mnuSaveCSV,
        &mnuCopyImageToClipboard,
        {ITEM(mnuRefresh), u"Refresh\tF5", rebuild},
        {ITEM(mnuAutoSize), u"Auto Size", Check, show},
        {ITEM(mnuClose), u"Close\tF8"},
        &mnuSetFont,
        &mnuDocking,
    });
}

QWidget *TfrmLapChart::makeDetails()
{
    auto *panel = new QWidget;
    auto *lines = new QGridLayout(panel);
    lines->setContentsMargins(10, 5, 10, 5);
    lines->setHorizontalSpacing(10);
    lines->setVerticalSpacing(5);
    lines->setSizeConstraint(QLayout::SetNoConstraint);
    const auto label = [lines](int line, int column, const QString &text = {}, int span = 1) {
        auto *made = new QLabel(text);
        made->setTextFormat(Qt::PlainText);
        made->setIndent(column > 0 && !text.isEmpty() ? 15 : 0);
        lines->addWidget(made, line, column, 1, span);
        return made;
    };
    label(0, 0, u"Car#"_qs);
    labNr = label(0, 1);
    labDriver = label(1, 0, {}, 3);
    label(0, 2, u"Lap"_qs);
    labLap = label(0, 3);
    labLapTime = label(0, 4);
    labElapsedTime = label(1, 3, {}, 2);
    label(0, 5, u"Gap"_qs);
    labLeader = label(0, 6);
    labBehindLeader = label(0, 7);
    labCarInFront = label(1, 6);
    labGapBehind = label(1, 7);
    lines->setColumnStretch(8, 1);
    return panel;
}

void TfrmLapChart::LoadSettings(const SettingsFile &settings)
{
    GridWindow::LoadSettings(settings);
    mnuTireType.setChecked(false);
    mnuHighlightP2PLaps.setChecked(false);
    refresh();
}

void TfrmLapChart::saveCsv()
{
    const QString file = dialogs().saveFile(
        {.title = u"Save CSV"_qs, .filter = u"CSV|*.csv|All Files|*.*"_qs, .extension = u"csv"_qs});
    if (!file.isEmpty())
        SaveTextsToCSV(sgdResults, file);
}

void TfrmLapChart::copyToClipboard()
{
    CopyTextsToClipboard(sgdResults);
}

void TfrmLapChart::FormHide()
{
    SettingsFile settings(OwnSettingsFile());
    SaveFormSettingsIni(*this, settings);
    GridWindow::FormHide();
}

void TfrmLapChart::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange)
        m_revision = 0; // the columns begin anew
    GridWindow::changeEvent(event);
}

// Classes

void TfrmLapChart::ppmMenuPopup()
{
    GridWindow::ppmMenuPopup();
    offerChartedClasses();
}

void TfrmLapChart::offerChartedClasses()
{
    const QStringList names = classNames();
    for (MenuItem *item : {&mnuUseClassColors, &mnuExcludeOtherClasses, &mnuChartedClasses})
        item->setVisible(names.size() > 1);
    for (MenuItem *item : mnuChartedClasses.newItems())
        item->setVisible(names.contains(item->caption(), Qt::CaseInsensitive));
    for (const QString &name : names) {
        if (!name.isEmpty() && !mnuChartedClasses.findByCaption(name))
            mnuChartedClasses.addOption(
                name, [this] { refresh(); }, true);
    }
}

void TfrmLapChart::toggleAllClasses()
{
    const bool checks = mnuAllClasses.caption() == u"All Classes";
    for (MenuItem *item : mnuChartedClasses.newItems())
        item->setChecked(checks);
    mnuAllClasses.setCaption(checks ? u"Clear Classes"_qs : u"All Classes"_qs);
    refresh();
}

ChartedLaps TfrmLapChart::chartedLaps() const
{
    const auto isCharted = [this](const TCompetitorInfo &car) {
        if (!mnuChartedClasses.isVisible())
            return true;
        if (const QString &ours = TeamCarRecord().ClassName;
            mnuExcludeOtherClasses.isChecked() && !ours.isEmpty())
            return car.ClassName == ours;
        const MenuItem *item = mnuChartedClasses.findByCaption(car.ClassName);
        return !item || item->isChecked(); // some cars have no class
    };
    ChartedLaps charted;
    for (const TCompetitorInfo &car : DisplayCompetitors())
        charted.push_back(!isCharted(car) ? NoLaps : ReplayState.Active ? car.Laps : AllLaps);
    return charted;
}

// The grid

void TfrmLapChart::fillGrid()
{
    const TSessionInfo &session = ShownSession();
    if (isDocked())
        setWindowTitle(u"Lap Chart"_qs);
    else if (!isRace(session))
        setWindowTitle(u"Lap Chart only valid for Race Sessions"_qs);
    else
        setWindowTitle(u"Lap Chart [%1 at %2]"_qs.arg(
            session.SessionCode, FormatSeconds(session.ElapsedSeconds, true, 3)));

    offerChartedClasses();
    m_look.classColors = mnuUseClassColors.isChecked() && mnuUseClassColors.isVisible();
    m_look.carColors = mnuCarColors.isChecked();
    m_look.teamCars = mnuHighlightTeamCars.isChecked();
    if (LapChangedSince(-1, m_revision))
        clearChart();
    if (isRace(session))
        FillLapChart();
    m_revision = LapRevision();
    if (mnuAutoSize.isChecked())
        fitToGrid();
    sgdResults.viewport()->update();
}

void TfrmLapChart::clearChart()
{
    m_laps.clear();
    m_charted.clear();
    sgdResults.clearBelowTitles();
    sgdResults.setColumnCount(1);
    sgdResults.setRowCount(FewestPositions + 1);
    sgdResults.setDefaultColumnWidth(sgdResults.textWidth(u"XXX"_qs) + 10);
    sgdResults.setText(0, 0, u"P"_qs);
    for (int row = 1; row <= FewestPositions; ++row)
        sgdResults.setText(0, row, QString::number(row));
    showDetails({});
}

/// Where the view of the latest laps begins. Half of it is of our class, which may be many laps
/// behind the leader.
int TfrmLapChart::latestLaps() const
{
    const int visible = sgdResults.visibleColumnCount(), columns = sgdResults.columnCount();
    const TCompetitorInfo *leader = leaderFor(TeamCarRecord(), true);
    const int behindOurs = leader ? leader->Laps + 2 : columns;
    return std::max(1, std::min(columns, behindOurs + visible / 2) - visible);
}

/// Only the laps that have changed, or of which other cars are shown than before.
void TfrmLapChart::FillLapChart()
{
    const ChartedLaps former = std::exchange(m_charted, chartedLaps());
    int otherFrom = AllLaps, otherTo = NoLaps;
    for (size_t car = 0; car < m_charted.size(); ++car) {
        const auto [least, most] =
            std::minmax({m_charted[car], car < former.size() ? former[car] : NoLaps});
        if (least != most) {
            otherFrom = std::min(otherFrom, least + 1);
            otherTo = std::max(otherTo, most);
        }
    }

    const int columns = sgdResults.columnCount();
    const bool follows = std::abs(latestLaps() - sgdResults.leftColumn()) <= ColumnsNearby;
    for (int lap = 0; lap < std::max(LapChart.size(), columns - 1); ++lap) {
        if (LapChangedSince(lap, m_revision) || (lap >= otherFrom && lap <= otherTo))
            fillLap(lap);
    }
    while (!m_laps.empty() && m_laps.back().empty())
        m_laps.pop_back();
    sgdResults.setColumnCount(int(m_laps.size()) + 1);
    if (otherTo != NoLaps) { // there may be fewer cars
        size_t positions = FewestPositions;
        for (const std::vector<LapChartCell> &cells : m_laps)
            positions = std::max(positions, cells.size());
        sgdResults.setRowCount(int(positions) + 1);
    }
    if (follows && sgdResults.columnCount() > columns)
        sgdResults.setLeftColumn(latestLaps());
}

void TfrmLapChart::fillLap(int lap)
{
    std::vector<LapChartCell> cells = lapChartColumn(lap, m_charted);
    if (cells.empty() && lap >= int(m_laps.size()))
        return;
    m_laps.resize(std::max(m_laps.size(), size_t(lap) + 1));
    const int rows = int(std::max(cells.size(), m_laps[size_t(lap)].size()));
    m_laps[size_t(lap)] = std::move(cells);

    for (int column = sgdResults.columnCount(); column <= lap + 1; ++column) {
        sgdResults.setColumnCount(column + 1);
        sgdResults.setText(column, 0, QString::number(column - 1));
    }
    for (int row = sgdResults.rowCount(); row <= rows; ++row) {
        sgdResults.setRowCount(row + 1);
        sgdResults.setText(0, row, QString::number(row));
    }
    // Exports get the letters; what is painted comes from m_laps.
    for (int row = 1; row <= rows; ++row) {
        const LapChartCell cell = cellAt(lap + 1, row);
        sgdResults.setCell(lap + 1, row, cell.number + cell.letters, {}, {});
    }
}

LapChartCell TfrmLapChart::cellAt(int column, int row) const
{
    const size_t lap = size_t(column - 1), position = size_t(row - 1);
    return lap < m_laps.size() && position < m_laps[lap].size() ? m_laps[lap][position]
                                                                : LapChartCell();
}

void TfrmLapChart::fitToGrid()
{
    if (isDocked() || isMaximized())
        return;
    sizeWithinScreen(*this,
                     sgdResults.contentSize() + (size() - sgdResults.size()) + QSize(50, 50));
}

// The selection

void TfrmLapChart::showDetails(const LapDetails &details)
{
    labNr->setText(details.number);
    labDriver->setText(details.driver);
    labLap->setText(details.lap);
    labLapTime->setText(details.lapTime);
    labElapsedTime->setText(details.elapsedTime);
    labLeader->setText(details.leader);
    labBehindLeader->setText(details.behindLeader);
    labCarInFront->setText(details.carInFront);
    labGapBehind->setText(details.behindCarInFront);
    highlight(details.number);
}

void TfrmLapChart::highlight(const QString &number)
{
    if (std::exchange(m_look.highlightedCar, number) != number)
        sgdResults.viewport()->update();
}
