#include "RunningOrder.h"

#include "CarFilter.h"
#include "Docking.h"
#include "FormSettings.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "RowColors.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "WindowFont.h"

#include <QEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

TfrmRunningOrder::TfrmRunningOrder()
    : GridWindow(u"frmRunningOrder"_qs, u"Running Order"_qs),
      tmrUpdate(u"tmrUpdate"_qs),
      sgdResults(showTexts()),
      m_caption(windowTitle())
{
    buildMenu();
    resize(349, 640);
    sgdResults.setFixed(0, 1);
    sgdResults.onColumnMoved = [this](int from, int to) {
        moveElement(m_longestTexts, from, to);
        saveOrderTitles(sgdResults.rowTexts(0));
    };
    sgdResults.onMouseDown = [this, pressed = sgdResults.onMouseDown](int column, int row,
                                                                      Qt::MouseButton button) {
        m_mouseCell = {column, row};
        pressed(column, row, button);
    };
    sgdResults.onMouseUp = [this](int column, int row, Qt::MouseButton button) {
        if (button == Qt::LeftButton)
            chooseClassColor(column, row);
    };
    sgdResults.onDoubleClick = [this, openCard = sgdResults.onDoubleClick](int column, int row) {
        if (sgdResults.text(column, 0).startsWith(u"Nr"))
            hideCar(numberAt(column, row));
        else
            openCard(column, row);
    };
    tmrUpdate.setInterval(0);
    tmrUpdate.setEnabled(true);
    tmrUpdate.onTimer = [this] {
        followFreeze();
        refreshSoon();
    };
}

// Settings

void TfrmRunningOrder::FormCreate()
{
    GridWindow::FormCreate();
    mnuShowDetails.setChecked(true);
    UpdateTitles();
}

void TfrmRunningOrder::LoadSettings(const SettingsFile &settings)
{
    const QScopedValueRollback loading(m_isLoading, true);
    const bool wasPaused = mnuPause.isChecked(); // a stored pause would show nothing
    GridWindow::LoadSettings(settings);
    mnuPause.setChecked(wasPaused);
    m_caption = withOptions();
    setWindowTitle(m_caption); // also on a tab that nobody has opened yet
    if (mnuDocktoMain.isChecked() || mnuDocktoResults.isChecked())
        DocktoMain(nullptr);
    mnuHighlightGap.setChecked(GapThreshold > 0ms || CautionGapThreshold > 0ms);
    sgdResults.setColumnCount(int(OrderColumn::Count));
    LoadGridColumns(sgdResults, settings);
    m_widths = orderColumnWidths(sgdResults);
    if (isFormerFont(SettingsSection::loading(settings, section())))
        forgetShownWidths();
    m_columns.reset();
    refreshSoon(); // the settings may lie in another folder than the titles
}

void TfrmRunningOrder::SaveSettings(SettingsFile &settings)
{
    checkDockItems();
    SaveGridColumns(sgdResults, settings);
    GridWindow::SaveSettings(settings);
}

void TfrmRunningOrder::keepOptions(const SettingsSection &section)
{
    section.keep(u"GapThreshold"_qs, GapThreshold);
    section.keep(u"CautionGapThreshold"_qs, CautionGapThreshold);
    section.keep(u"PassAroundColor"_qs, PassAroundColor);
    section.keep(u"DisplayPrecision"_qs, DisplayPrecision);
    DisplayPrecision = std::clamp(DisplayPrecision, 0, MostDecimals);
}

void TfrmRunningOrder::FormHide()
{
    m_tint = CellLook::Unset;
    checkDockItems();
    SettingsFile settings(OwnSettingsFile());
    keepOptions(SettingsSection::saving(settings, section()));
    SaveFormSettingsIni(*this, settings);
    GridWindow::FormHide();
}

// Following the session

void TfrmRunningOrder::onChange(Changes changes, int car)
{
    if (const TCompetitorInfo *crossed = changes & Change::CarCrossed && CompetitorList.has(car)
            ? &CompetitorList[car]
            : nullptr) {
        if (crossed->Location.LastTimeLine == PitInLine)
            AddCrossingToFrozenOrder(*crossed);
        if (crossed->Location.LastTimeLine == BlendLine)
            ApplyBlendLineCrossing(*crossed);
    }
    if (changes & Change::Cleared) { // another session's cars have the same numbers
        HiddenCars.clear();
        FrozenOrder = BlendOrder = {};
        m_freeze = m_lineView = {};
    }
    if (tmrUpdate.interval() > 0)
        changes &= ~(Change::Lines | Change::Laps | Change::Positions);
    GridWindow::onChange(changes, car);
}

void TfrmRunningOrder::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange) {
        keepWidths();
        forgetShownWidths();
    }
    GridWindow::changeEvent(event);
}

void TfrmRunningOrder::fillGrid()
{
    if (mnuPause.isChecked()) {
        if (!windowTitle().startsWith(u"PAUSED - "))
            setWindowTitle(u"PAUSED - "_qs + windowTitle());
        for (int column = 0; column < sgdResults.columnCount(); ++column)
            sgdResults.setLook(column, 0, {.background = Red, .text = White}); // docked, too
        return;
    }
    BuildStartGridOrder();
    BuildRestartOrder();
    if (m_lineView.lap < 0)
        DisplayList =
            buildRunningOrder(orderOptions(), mnuBlendLine.isChecked() ? BlendOrder : FrozenOrder);
    DisplayRunningOrder();
    setWindowTitle(mnuShowLastCaronLap.isChecked() ? lastCarCaption() : m_caption);
}

OrderOptions TfrmRunningOrder::orderOptions()
{
    return {.hideInactive = mnuHideInactive.isChecked(),
            .excludeEmergencyCars = mnuExcludeEmergencyCars.isChecked(),
            .excludeOtherClasses = mnuExcludeOtherClasses.isChecked(),
            .includeClassLeaders = mnuIncludeClassLeaders.isChecked(),
            .liveRank = mnuLiveRank.isChecked(),
            .lastNameOnly = mnuShowLastName.isChecked(),
            .showSpeed = mnuShowSpeed.isChecked(),
            .hiddenCars = HiddenCars,
            .showsClass =
                std::bind_front(&CarFilter::passesClass, CarFilter{.classes = &mnuClasses})};
}

OrderLookOptions TfrmRunningOrder::lookOptions() const
{
    return {.shadedRows = mnuShadedRows.isChecked(),
            .teamCars = mnuHighlightTeamCars.isChecked(),
            .leadLap = mnuHighlightLeadLap.isChecked(),
            .leadLapCautionOnly = mnuHighlightLDCautionOnly.isChecked(),
            .leadLapTeamClassOnly = mnuHighlightLDTeamClassOnly.isChecked(),
            .lapsSincePit = mnuHighlightLSP.isChecked(),
            .teamClassLeaderOnly = mnuHighlightTeamClassLeaderOnly.isChecked(),
            .window = m_tint};
}

bool TfrmRunningOrder::showsBlendOrder() const
{
    return mnuBlendLine.isChecked() && !BlendOrder.isEmpty();
}

QString TfrmRunningOrder::carAt(int row) const
{
    return DisplayList.value(row).Number;
}

// The grid

/// Only when other columns are wanted than there are.
void TfrmRunningOrder::UpdateTitles()
{
    const ShownOrderColumns wanted{.frozen = !FrozenOrder.isEmpty() || showsBlendOrder(),
                                   .details = mnuShowDetails.isChecked(),
                                   .toUs =
                                       mnuGap2Us.isChecked() && !TeamCarRecord().Number.isEmpty(),
                                   .driver = mnuShowDriver.isChecked()};
    if (m_columns == wanted)
        return;
    keepWidths();
    m_columns = wanted;
    const QStringList titles = sgdResults.rowTexts(0);
    const bool hasTitles = !titles.join(QString()).isEmpty();
    const int formerWidth = sgdResults.contentSize().width();
    layOutOrderColumns(sgdResults, hasTitles ? titles : loadOrderTitles(), wanted, m_widths);
    saveOrderTitles(sgdResults.rowTexts(0));
    m_longestTexts.clear();
    for (int column = 0; column < sgdResults.columnCount(); ++column)
        m_longestTexts.push_back(
            isNarrowed(sgdResults, column) ? std::numeric_limits<qsizetype>::max() : 0);
    fitWidth(hasTitles ? sgdResults.contentSize().width() - formerWidth : 0);
}

/// The columns are to be laid out again, with the widths that they have now.
void TfrmRunningOrder::keepWidths()
{
    if (std::exchange(m_columns, {}))
        m_widths.insert(orderColumnWidths(sgdResults));
}

/// They were made for another font. Hidden columns stay hidden.
void TfrmRunningOrder::forgetShownWidths()
{
    m_widths.removeIf([](const auto &column) { return column.value() > 0; });
}

void TfrmRunningOrder::resetColumns()
{
    sgdResults.setRowTexts(0, defaultOrderTitles());
    m_columns.reset();
    m_widths.clear();
    forgetFit();
    refresh();
}

/// Floating, the window is as wide as its columns. A panel that it is docked in has the width that
/// the user gave it, and grows and shrinks with them.
void TfrmRunningOrder::fitWidth(int growth)
{
    if (!isDocked()) {
        if (!isMaximized())
            fitTo({sgdResults.contentSize().width()
                       + sgdResults.verticalScrollBar()->sizeHint().width() + 2 * borderWidth(),
                   height()});
    } else if (growth != 0 && !m_isLoading && !dockSite()->hasTabs() && dockSite()->onDocked) {
        setWindowSize(WindowPosition().size() + QSize(growth, 0));
        dockSite()->onDocked(*this);
    }
}

void TfrmRunningOrder::DisplayRunningOrder()
{
    UpdateTitles();
    const std::vector<OrderRow> rows =
        orderTexts(DisplayList, FrozenOrder,
                   {.precision = DisplayPrecision,
                    .gapThreshold = GapThreshold,
                    .cautionGapThreshold = CautionGapThreshold,
                    .showSpeed = mnuShowSpeed.isChecked(),
                    .gapToUs = mnuGap2Us.isChecked(),
                    .postPitCar = mnuPostPitCar.isChecked(),
                    .marksOverdue = !mnuStartGrid.isChecked() && !mnuRestart.isChecked(),
                    .blendOrder = showsBlendOrder() ? &BlendOrder : nullptr});
    const OrderLookOptions options = lookOptions();
    std::vector<OrderRowPainter> painters;
    for (int row = 1; row < DisplayList.size(); ++row)
        painters.emplace_back(DisplayList[row], row, options);

    CellLook title = titleLook();
    if (!FrozenOrder.isEmpty() && !m_freeze.crossings())
        title.background = mnuBlendLine.isChecked() ? Aqua : Yellow;
    sgdResults.setRowCount(int(rows.size()));
    for (int column = 0; column < sgdResults.columnCount(); ++column) {
        sgdResults.setLook(column, 0, title);
        const OrderColumn kind = orderColumn(sgdResults.text(column, 0));
        QString longest;
        for (size_t row = 1; row < rows.size(); ++row) {
            const OrderCell cell = kind == OrderColumn::Count ? OrderCell() : rows[row][kind];
            const CellView view = row <= painters.size()
                ? painters[row - 1].view(kind, cell)
                : CellView{cell.text(), {.alignment = Qt::AlignRight}};
            sgdResults.setCell(column, int(row), cell.text(), view.look, view.text);
            if (view.text.size() > longest.size())
                longest = view.text;
        }
        widenColumn(column, longest);
    }
}

/// The gaps of a long race and the names of classes outgrow the first widths.
void TfrmRunningOrder::widenColumn(int column, const QString &longest)
{
    qsizetype &known = m_longestTexts[size_t(column)];
    if (longest.size() <= known || sgdResults.columnWidth(column) == 0)
        return;
    known = longest.size();
    const int width = orderColumnWidth(sgdResults, longest);
    if (const int growth = width - sgdResults.columnWidth(column); growth > 0) {
        sgdResults.setColumnWidth(column, width);
        fitWidth(growth);
    }
}
