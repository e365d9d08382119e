/*
 * Shows the crossings of chosen time lines side by side, one monitor per line. A refresh runs
 * through FormShow, where each monitor renews its buttons and filter and its CrossingTable copies
 * what is new into the rows that its grid shows. Choosing a line by button or dialog makes the
 * monitor watch it. A double-click on a crossing lines up all monitors at that elapsed time and
 * marks the car in them. The list of monitors is never left empty after a deletion, and at most
 * one is added without a line.
 */
#include "TimeLineAudit.h"

#include "CellMarks.h"
#include "ClickLabel.h"
#include "DataGrid.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "DockDrag.h"
#include "FormSettings.h"
#include "GridOutput.h"
#include "NamedColors.h"
#include "PitLane.h"
#include "Places.h"
#include "Registry.h"
#include "ReportTable.h"
#include "SectionTimes.h"
#include "SettingsSection.h"
#include "ShownWork.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QBoxLayout>
#include <QPointer>
#include <QScrollBar>
#include <QToolButton>

namespace {

const QString Caption = u"Time Line Audit"_qs;
// Stands for no line wherever a name is shown or saved; watch turns it back into an empty name.
const QString Unassigned = u"Tn"_qs;
const QString LayoutSection = u"TimeLineAudit"_qs;

} // namespace

// A monitor

TTimeLineMonitor::TTimeLineMonitor()
    : grid(new TDBGrid), LineLabel(new ClickLabel(Unassigned)), m_buttons(new QGridLayout)
{
    setFrameShape(StyledPanel);
    QFont large = font();
    large.setPointSize(20);
    LineLabel->setFont(large);
    LineLabel->setTextFormat(Qt::PlainText);
    m_buttons->setSpacing(1);
    auto *head = new QHBoxLayout;
    head->addLayout(m_buttons);
    head->addStretch();
    head->addWidget(LineLabel);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->addLayout(head);
    layout->addWidget(grid, 1);

    grid->sortsByTitle = false;
    // The grid reads the rows in place. Table and grid belong to the same monitor, so the pointer
    // holds as long as they are in use.
    grid->setRecords(&table.rows);
    if (!grid->loadColumns(DataFolder + u"TimeLineAudit.dbg"_qs))
        grid->setDefaultColumns();
    grid->onMouseDown = [this](int, int, Qt::MouseButton) { onPressed(); };
}

QString TTimeLineMonitor::LineName() const
{
    return isAssigned() ? table.LineName() : Unassigned;
}

// Also restarts a line: watching the same name again begins with its first crossing. Work on the
// grid is finished before the rows change beneath it.
void TTimeLineMonitor::watch(const QString &line)
{
    finishWorkOn(*grid);
    table.watch(line == Unassigned ? QString() : line);
    LineLabel->setText(LineName());
    grid->refresh();
}

void TTimeLineMonitor::RebuildLineButtons()
{
    constexpr int PerRow = 7;
    QStringList lines;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        lines += line.Name;
    // This runs at every refresh. With the same names in the same order the buttons stay, so that
    // one isn't replaced while it is being clicked.
    if (std::exchange(m_lines, lines) == lines)
        return;
    // takeAt hands over the layout item but not its button, which has to be deleted separately.
    // That is put off, as a click on the button may have led here; hiding it removes it from view
    // meanwhile.
    while (const std::unique_ptr<QLayoutItem> item{m_buttons->takeAt(0)}) {
        item->widget()->hide();
        item->widget()->deleteLater();
    }
    for (int index = 0; index < lines.size(); ++index) {
        auto *button = new QToolButton;
        // A single ampersand would become a keyboard shortcut and vanish from the text.
        button->setText(QString(lines[index]).replace(u'&', u"&&"_qs));
        button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
        connect(button, &QToolButton::clicked, [this, line = lines[index]] { onLineChosen(line); });
        // Seven to a row: index 9 goes to row 1, column 2.
        m_buttons->addWidget(button, index / PerRow, index % PerRow);
    }
}

// No car means all rows. The filter is set again just when the car changes; the exchange stores
// the car first, because the filter reads it from the member.
void TTimeLineMonitor::showOnly(const std::optional<QString> &car)
{
    if (std::exchange(m_onlyCar, car) == car)
        return;
    const auto isCar = [this, field = table.rows.column("Car")](int row) {
        return table.rows.text(row, field) == *m_onlyCar;
    };
    table.rows.setFilter(car ? RecordSet::Filter(isCar) : nullptr);
}

// Whether the view is at the end must be settled before new rows arrive. With 100 rows and top row
// 80 the end is in view at 20 rows, but no longer when the grid shrinks to 10; the unchanged top
// row then tells that nobody has scrolled.
bool TTimeLineMonitor::copy()
{
    // The end may also have left the view because the grid has become lower.
    const bool followsEnd = grid->topRow() == m_topAtEnd
        || grid->topRow() + grid->visibleRowCount() >= grid->rowCount();
    const bool hasMore = table.copy();
    grid->refresh();
    if (followsEnd)
        grid->setTopRow(grid->rowCount());
    // Read back from the grid, which decides what top row the end really gives.
    m_topAtEnd = followsEnd ? grid->topRow() : -1;
    return hasMore;
}

void TTimeLineMonitor::moveTo(qint64 elapsed)
{
    // Forgets the remembered end, so that the next copy doesn't take this position for it and
    // scroll away. The record found is then placed in the middle of the view.
    m_topAtEnd = -1;
    grid->setCurrentRecord(table.nearest(elapsed));
    grid->setTopRow(grid->selectedRow() - grid->visibleRowCount() / 2);
}

// The window

TfrmTimeLineAudit::TfrmTimeLineAudit() : Form(u"frmTimeLineAudit"_qs), m_row(new QHBoxLayout(this))
{
    setWindowTitle(Caption);
    setDockable(true);
    setStaysOnTop(true);
    canDetach = true;
    m_row->setContentsMargins(0, 0, 0, 0);
    m_row->setSpacing(2);
    buildMenu();
    resize(693, 480);
}

void TfrmTimeLineAudit::buildMenu()
{
    using enum MenuRow::Kind;
    const auto copyData = [this] {
        // Without a selected monitor the first one is copied.
        if (!Monitors.empty())
            CopyGridToClipboard(*(m_selected ? m_selected : Monitors[0])->grid);
    };
    const auto saveLayout = [this] {
        SettingsFile settings(OwnSettingsFile());
        keepLayout(SettingsSection::saving(settings, LayoutSection));
        keepPlace(SettingsSection::saving(settings, LayoutSection), *this);
        settings.save();
    };
    // The layout comes before the place, since adding and deleting monitors resizes the window.
    const auto loadLayout = [this] {
        const SettingsFile settings(MainSettingsFile());
        keepLayout(SettingsSection::loading(settings, LayoutSection));
        keepPlace(SettingsSection::loading(settings, LayoutSection), *this);
        refresh();
    };
    ppmMenu.build({
        {ITEM(mnuAddMonitor), u"Add Monitor", [this] { AddMonitor(); }},
        {ITEM(mnuDeleteMonitor), u"Delete Monitor", [this] { DeleteMonitor(m_selected); }},
        {ITEM(SaveLayout1), u"Save Layout", saveLayout},
        {ITEM(LoadLayout1), u"Load Layout", loadLayout},
        {},
        {ITEM(mnuTeamCarOnly), u"Team Car Only", Check, [this] { refresh(); }},
        {ITEM(mnuCopyDataToClipboard), u"Copy Data To Clipboard\tCtrl+C", copyData},
        {ITEM(mnuCopyImagetoClipboard), u"Copy Image to Clipboard\tCtrl+Shift+C",
         [this] { CopyImageToClipboard(this); }},
        {ITEM(mnuClearData), u"Clear Data", [this] { ClearData(); }},
        {ITEM(mnuStayOnTop), u"Stay On Top", Check | On,
         [this] { setStaysOnTop(mnuStayOnTop.isChecked()); }},
        {ITEM(mnuDocking), u"Docking"},
    });
    ppmMenu.onPopup = [this] { fillDockMenu(mnuDocking, *this); };
    menus = {&ppmMenu};
    setPopupMenu(*this, &ppmMenu);
}

void TfrmTimeLineAudit::FormCreate()
{
    LoadSettings(SettingsFile(MainSettingsFile()));
}

void TfrmTimeLineAudit::FormShow()
{
    if (Monitors.empty())
        AddMonitor();
    bool hasMore = false;
    for (TTimeLineMonitor *monitor : Monitors) {
        monitor->grid->setFixedColor(ColorTitle);
        monitor->RebuildLineButtons();
        monitor->showOnly(mnuTeamCarOnly.isChecked() ? std::optional(TeamCarRecord().Number)
                                                     : std::nullopt);
        // As soon as one monitor has more, those after it are not copied in this pass. Their turn
        // comes with the refreshes that follow, once the earlier line has caught up.
        hasMore = hasMore || monitor->copy(); // one long line at a time
    }
    if (hasMore)
        refreshSoon();
}

void TfrmTimeLineAudit::onChange(Changes changes, int car)
{
    if (changes & Change::Cleared) {
        // Watching its own line again makes each table start anew in the cleared session. A
        // monitor without a line passes its placeholder and stays unassigned.
        for (TTimeLineMonitor *monitor : Monitors)
            monitor->watch(monitor->LineName());
        DeleteMonitor(m_selected);
        setWindowTitle(Caption);
    }
    Form::onChange(changes, car);
}

// Monitors

void TfrmTimeLineAudit::AddMonitor()
{
    // A monitor that still lacks a line is to be used first, so nothing is added beside it. With
    // no monitors at all the test holds, and the first one is added.
    if (!std::ranges::all_of(Monitors, &TTimeLineMonitor::isAssigned))
        return;
    // The list merely refers to the monitor. The window becomes its parent when it joins the row,
    // and DeleteMonitor has to take it out of both.
    auto *monitor = Monitors.emplace_back(new TTimeLineMonitor);
    monitor->onPressed = [this, monitor] { m_selected = monitor; };
    monitor->onLineChosen = [this, monitor](const QString &line) {
        monitor->watch(line);
        refresh();
    };
    monitor->LineLabel->onDoubleClick = [this, monitor] { askForLine(*monitor); };
    monitor->grid->onCell = [this, monitor](int record, const QString &field, CellView &cell) {
        showCell(monitor->table.rows, record, field, cell);
    };
    monitor->grid->onDoubleClick = [this, monitor](int, int row) {
        lineUp(*monitor, monitor->grid->record(row));
    };
    setPopupMenu(*monitor->grid, &ppmMenu);
    monitor->grid->setFixedColor(ColorTitle);
    monitor->RebuildLineButtons();
    m_row->addWidget(monitor, 1);
    fitMonitors();
}

// Accepts null, as nothing may be selected. The monitor leaves the list before the check for an
// empty one, so that a replacement is added when it was the last.
void TfrmTimeLineAudit::DeleteMonitor(TTimeLineMonitor *monitor)
{
    if (!monitor)
        return;
    finishWorkOn(*monitor->grid);
    std::erase(Monitors, monitor);
    if (m_selected == monitor)
        m_selected = nullptr;
    m_row->removeWidget(monitor);
    monitor->hide();
    monitor->deleteLater(); // the menu was opened on it
    if (Monitors.empty())
        AddMonitor();
    fitMonitors();
}

void TfrmTimeLineAudit::fitMonitors()
{
    int width = 0;
    for (const TTimeLineMonitor *monitor : Monitors)
        width += monitor->grid->contentSize().width()
            + monitor->grid->verticalScrollBar()->sizeHint().width() + 12;
    // Brings the layout up to date before the window is resized. A docked or maximized window
    // keeps its size, as it is not the monitors that decide it there.
    m_row->activate();
    if (!isDocked() && !isMaximized())
        sizeWithinScreen(*this, {width, height()});
}

void TfrmTimeLineAudit::ClearData()
{
    for (TTimeLineMonitor *monitor : Monitors) {
        monitor->table.clear();
        monitor->grid->refresh();
    }
}

void TfrmTimeLineAudit::askForLine(TTimeLineMonitor &monitor)
{
    // The window goes on working while the dialog is open, and the monitor may be deleted
    // meanwhile. The pointer is therefore tested before the monitor is used again.
    const QPointer stillThere(&monitor);
    const QString line =
        dialogs()
            .inputBox(u"Select Timeline"_qs, u"Enter Timeline"_qs, monitor.LineName())
            .trimmed();
    if (!stillThere || line.isEmpty() || line == Unassigned)
        return;
    // A name that isn't known yet becomes a time line before the monitor watches it.
    FindOrAddTimeLine(line, true);
    monitor.onLineChosen(line);
}

// Takes the time from the clicked row, while the other monitors go to their own nearest crossing,
// which may be another car's. A negative record means that the click met no row.
void TfrmTimeLineAudit::lineUp(const TTimeLineMonitor &monitor, int record)
{
    if (record < 0)
        return;
    const qint64 elapsed = monitor.table.rows.integer(record, "ElapsedTime");
    m_selectedCar = monitor.table.rows.text(record, "Car");
    const qint64 timeOfDay = monitor.table.rows.integer(record, "TOD");
    setWindowTitle(u"%1: #%2 at %3 [TOD: %4]"_qs.arg(Caption, m_selectedCar, timeText(elapsed),
                                                     timeText(timeOfDay)));
    for (TTimeLineMonitor *each : Monitors) {
        each->moveTo(elapsed);
        each->grid->viewport()->update();
    }
}

void TfrmTimeLineAudit::showCell(const RecordSet &rows, int record, const QString &field,
                                 CellView &cell) const
{
    // Marks the car of the last double-click in all monitors, which makes it easy to follow from
    // line to line.
    if (rows.text(record, "Car") == m_selectedCar)
        mark(cell.look, TeamCarColor);
    const bool isTime = field == u"TOD" || field == u"Delta" || field.endsWith(u"Time");
    cell.look.alignment = isTime ? Qt::AlignRight : Qt::AlignHCenter;
    // A time that is null keeps the text it came with, instead of being shown as zero.
    if (isTime && !rows.isNull(record, field))
        cell.text = timeText(rows.integer(record, field));
    else if (field == u"Flag")
        markFlag(cell);
    else if (field == u"Line" && isPitLine(cell.text))
        mark(cell.look, Red);
}

// Settings

void TfrmTimeLineAudit::keepOptions(const SettingsSection &section)
{
    // Taken before keepLayout, because the monitors that it adds or deletes fit the window to
    // their width.
    const QRect place = WindowPosition();
    keepLayout(section.other(LayoutSection));
    if (!section.isSaving() && !isDocked())
        setWindowPosition(place); // as it was loaded, whatever the monitors need
}

// Works both ways: keep writes the value when saving and fills it in when loading. The count
// begins at 1 for settings that don't hold one.
void TfrmTimeLineAudit::keepLayout(const SettingsSection &section)
{
    int count = section.isSaving() ? int(Monitors.size()) : 1;
    section.keep(u"Monitors"_qs, count);
    // At least one has to remain here: DeleteMonitor replaces the last monitor, so with a bound of
    // 0 the loop would never end.
    while (int(Monitors.size()) > std::max(1, count))
        DeleteMonitor(Monitors.back());
    for (size_t index = 0; int(index) < std::min(count, Limits::TimeLines); ++index) {
        if (index == Monitors.size())
            AddMonitor();
        // AddMonitor refuses while a monitor lacks a line. If the second of three was saved
        // without one, the third is not added and the loop ends here.
        if (index == Monitors.size())
            break;
        // Starts from the present name, which is what gets saved. The monitor watches the line
        // when keep returns true.
        if (QString line = Monitors[index]->LineName();
            section.keep(u"Line_%1"_qs.arg(index), line))
            Monitors[index]->watch(line);
    }
}
