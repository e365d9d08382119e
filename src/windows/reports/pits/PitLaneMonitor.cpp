#include "PitLaneMonitor.h"

#include "CellMarks.h"
#include "ColumnTitles.h"
#include "Derived.h"
#include "Dialogs.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitLaneRows.h"
#include "ReportTable.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "Vocabulary.h"

namespace {

QString titlesFile()
{
    return DataFolder + u"PitLaneMonitor.fields"_qs;
}

const QHash<QString, QString> Samples{{u"#"_qs, u"00"_qs},
                                      {u"Nr"_qs, u"000"_qs},
                                      {u"Gap"_qs, u"0:00:00.000"_qs},
                                      {u"P"_qs, u"00"_qs},
                                      {u"Lap"_qs, u"0000"_qs},
                                      {u"Line"_qs, u"XXX0"_qs},
                                      {u"PIC"_qs, u"PIC"_qs},
                                      {u"Elapsed"_qs, u"00:00:00.0000"_qs},
                                      {u"CLS"_qs, u"XXXXX"_qs},
                                      {u"PitIn"_qs, u"00:00:00.0000"_qs},
                                      {u"PitLane"_qs, u"00:00.0000"_qs},
                                      {u"Driver"_qs, QString(15, u'X')},
                                      {u"CountDown"_qs, u"CountDown"_qs}};

bool isInactive(const TCompetitorInfo &car)
{
    return !isActive(car) && !hasComeIn(car);
}

} // namespace

TfrmPitLaneMonitor::TfrmPitLaneMonitor()
    : ReportWindow(u"frmPitLaneMonitor"_qs, u"Pit Lane Monitor"_qs), sgdResults(showTexts())
{
    buildMenu();
    mnuSetPitBoxtoPitOutTime.hint = u"Launch time"_qs;
    sgdResults.setFixed(0, 1);
    sgdResults.setRowCount(1);
    sgdResults.onColumnMoved = [this](int from, int to) {
        m_moves.emplace_back(from, to);
        mnuUndo.setEnabled(true);
        saveTitles();
    };
    tmrUpdate.onTimer = [this] { refreshSoon(); };
    tmrUpdate.setInterval(500);
    tmrUpdate.setEnabled(true);
    resize(720, 360);
}

void TfrmPitLaneMonitor::buildMenu()
{
    using enum MenuRow::Kind;
    ppmMenu.build({
        {ITEM(mnuUndo), u"Undo\tCtrl+Z", Disabled, [this] { undoMove(); }},
        {ITEM(mnuPause), u"Pause\tP", Check, option},
        {ITEM(mnuShowDetails), u"Show Details\tD", Check | On, option},
        {ITEM(mnuShowDriver), u"Driver Name\tN", Check, option},
        {ITEM(mnuShadedRows), u"Shaded  Rows", Check | On, option},
        {ITEM(mnuHideInactive), u"Hide Inactive", Check, option},
        {ITEM(mnuSortbyPitInTime), u"Sort by Pit In Time", Check, option},
        {},
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes\tX", Check, option},
        &mnuClasses,
        {ITEM(mnuShowAllCars), u"Show All Cars", Check | On, option},
        {ITEM(mnuShowLastStop), u"Show Last Stops", Check | On, option},
        {},
        {&mnuSetFont, "mnuFont", u"Font"},
        {ITEM(mnuTimedRefreshes), u"Refresh Rate", [this] { askForRefreshRate(); }},
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        &mnuCopyImageToClipboard,
        &mnuPrint,
        &mnuDocking,
        {ITEM(mnuClose), u"Close\tF9"},
        &mnuRefresh,
        &mnuResetColumns,
        {},
        {ITEM(mnuSetMinimumPitStopTime), u"Minimum Required Pit Stop Time",
         [this] { askForPitTime(mnuSetMinimumPitStopTime, MinimumRequiredPitTime); }},
        {ITEM(mnuSetPitBoxtoPitOutTime), u"PitBox to Pit Out Time",
         [this] { askForPitTime(mnuSetPitBoxtoPitOutTime, PitBoxToPitOutTime); }},
    });
}

// Settings

void TfrmPitLaneMonitor::FormCreate()
{
    ReportWindow::FormCreate();
    mnuShowDetails.setChecked(true);
    SetupColumns(false);
}

void TfrmPitLaneMonitor::keepOptions(const SettingsSection &section)
{
    if (!section.isSaving())
        mnuPause.setChecked(false); // nothing would be shown
    // The program keeps it at once. Files of before may have it only here.
    for (const SettingsSection &home : {section, section.other(u"PitStops"_qs)})
        home.keep(u"PitBoxToPitOutTime"_qs, PitBoxToPitOutTime);
    section.keep(u"GapThreshold"_qs, GapThreshold);
    section.keep(u"PassAroundColor"_qs, PassAroundColor);
    if (int interval = tmrUpdate.interval(); section.keep(u"RefreshRate"_qs, interval))
        tmrUpdate.setInterval(std::max(100, interval));
    if (!section.isSaving())
        setWidths();
}

void TfrmPitLaneMonitor::askForRefreshRate()
{
    const QString answer = dialogs().inputBox(mnuTimedRefreshes.caption(), u"Milliseconds"_qs,
                                              QString::number(tmrUpdate.interval()));
    if (qint32 interval = 0; toInteger(answer.trimmed(), interval))
        tmrUpdate.setInterval(std::max(100, interval));
}

void TfrmPitLaneMonitor::askForPitTime(const MenuItem &item, Milliseconds &time)
{
    if (askForTime(item.caption(), u"Seconds"_qs, time, fixedText(inSeconds(time), 7, 3)))
        announceChange(Change::Options);
    refresh();
}

// Columns

void TfrmPitLaneMonitor::SetupColumns(bool reset)
{
    QStringList titles =
        reset ? pitLaneTitles() : storedColumnTitles(titlesFile(), pitLaneTitles());
    titles.resize(pitLaneTitles().size());
    sgdResults.setColumnCount(int(titles.size()));
    for (int column = 0; column < titles.size(); ++column)
        sgdResults.setCell(column, 0, titles[column], titleLook());
    m_moves.clear();
    mnuUndo.setEnabled(false);
    setWidths();
    saveTitles();
}

void TfrmPitLaneMonitor::resetColumns()
{
    SetupColumns(true);
    refresh();
}

void TfrmPitLaneMonitor::setWidths()
{
    for (int column = 0; column < sgdResults.columnCount(); ++column) {
        const QString &title = sgdResults.text(column, 0);
        if (Samples.contains(title))
            sgdResults.setColumnWidth(
                column, m_hidden.contains(title) ? 0 : sgdResults.textWidth(Samples[title]) + 10);
    }
}

void TfrmPitLaneMonitor::updateItems()
{
    QStringList hidden;
    if (!mnuShowDetails.isChecked())
        hidden = {u"Line"_qs, u"Elapsed"_qs, u"PIC"_qs, u"CLS"_qs};
    if (!mnuShowDriver.isChecked())
        hidden += u"Driver"_qs;
    if (MinimumRequiredPitTime < 1ms)
        hidden += u"CountDown"_qs;
    if (std::exchange(m_hidden, hidden) != hidden)
        setWidths();
}

void TfrmPitLaneMonitor::saveTitles() const
{
    saveColumnTitles(titlesFile(), sgdResults.rowTexts(0));
}

void TfrmPitLaneMonitor::undoMove()
{
    sgdResults.moveColumn(m_moves.back().second, m_moves.back().first);
    m_moves.pop_back();
    mnuUndo.setEnabled(!m_moves.empty());
    saveTitles();
}

// Rows

void TfrmPitLaneMonitor::forget()
{
    m_cars.clear();
    sgdResults.setRowCount(1);
}

void TfrmPitLaneMonitor::fillGrid()
{
    updateItems();
    setWindowTitle(mnuPause.isChecked() ? u"Pit Lane Monitor (paused)"_qs : u"Pit Lane Monitor"_qs);
    if (mnuPause.isChecked())
        return;
    Ensure(Derived::ClassPositions);
    CarFilter filter = carFilter();
    filter.showAll = mnuShowAllCars.isChecked();
    filter.withTeamCars = true;
    const std::vector<PitLaneRow> rows = pitLaneRows(
        {mnuShowLastStop.isChecked(), mnuSortbyPitInTime.isChecked(),
         [&](const TCompetitorInfo &car) {
             return filter.passes(car) && !(mnuHideInactive.isChecked() && isInactive(car));
         }});
    sgdResults.setRowCount(int(rows.size()) + 1);
    for (int column = 0; column < sgdResults.columnCount(); ++column)
        sgdResults.setLook(column, 0, titleLook());
    m_cars.clear();
    for (const PitLaneRow &row : rows) {
        m_cars += row.car->Number;
        fillRow(int(m_cars.size()), row);
    }
}

void TfrmPitLaneMonitor::fillRow(int number, const PitLaneRow &row)
{
    const RowLook colors = rowLook(row.car, number, {.shadeRows = mnuShadedRows.isChecked()});
    for (int column = 0; column < sgdResults.columnCount(); ++column) {
        const QString &title = sgdResults.text(column, 0);
        CellLook look = title == u"Nr" || title == u"CLS" ? colors.identityLook() : colors.look;
        const bool isTime = Samples.value(title).contains(u'.');
        look.alignment = isTime ? Qt::AlignRight : Qt::AlignHCenter;
        if (title == u"CountDown" && row.countDown)
            mark(look, *row.countDown > 0 ? Red : Lime);
        else if (title == u"Gap" && row.gap && *row.gap < timeUnits(GapThreshold))
            mark(look, PassAroundColor);
        else if (title == u"PitLane" && !row.isInLane)
            markShortStop(look, row.time.value_or(0));
        else if ((title == u"PitLane" || title == u"#") && row.isInLane)
            mark(look, Aqua);
        sgdResults.setCell(column, number, pitLaneText(title, row, number), look);
    }
}
