#include "TableReport.h"

#include "DataGrid.h"
#include "DateTimes.h"
#include "DisplaySettings.h"
#include "Numbers.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "StartUp.h"
#include "TimeText.h"

TableReport::TableReport(Kind kind)
    : ReportWindow(kind.name, kind.caption),
      dbgResults(showRecords(WorkTable)),
      m_kind(std::move(kind))
{
    dbgResults.onCell = [this](int record, const QString &field, CellView &cell) {
        showCell(record, field, cell);
    };
}

// The table

void TableReport::onChange(Changes changes, int car)
{
    if (m_kind.isLog && !ReplayState.Active && !m_showsPast)
        changes.setFlag(Change::Laps, false);
    ReportWindow::onChange(changes, car);
}

void TableReport::fillGrid()
{
    const int current = dbgResults.currentRecord();
    const bool hasCurrent = current >= 0 && current < WorkTable.rowCount();
    const QString car = hasCurrent ? WorkTable.text(current, "Car") : QString();
    const QString key = hasCurrent ? WorkTable.text(current, m_kind.rowKey) : QString();
    const int rows = dbgResults.rowCount();
    const bool isAtEnd = rows == 1 || dbgResults.topRow() + dbgResults.visibleRowCount() >= rows;

    m_showsPast = ReplayState.Active;
    dbgResults.setFixedColor(ColorTitle);
    fillTable();
    if (WorkTable.order().isEmpty())
        WorkTable.setOrder(m_kind.order);
    followTable();
    dbgResults.refresh();

    const auto [field, descending] = dbgResults.sortKey();
    const bool isInOrder = field == m_kind.order && !descending;
    if (m_kind.isLog && isAtEnd && isInOrder)
        dbgResults.setTopRow(dbgResults.rowCount());
    if (hasCurrent)
        dbgResults.setCurrentRecord(WorkTable.locate({{"Car", car}, {m_kind.rowKey, key}}));
}

QStringList TableReport::BuildCarList()
{
    QStringList numbers;
    const TCompetitorInfo &ours = TeamCarRecord();
    const auto isOfChosenClass = [&](const TCompetitorInfo &car) {
        const bool hasClass = !ours.ClassName.isEmpty() && ours.ClassIndex >= 0;
        return hasClass && mnuExcludeOtherClasses.isChecked() ? car.ClassIndex == ours.ClassIndex
                                                              : showsClass(car.ClassName);
    };
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (isTeamCar(car.Number) || car.Selected
            || (mnuShowAll.isChecked() && isOfChosenClass(car)))
            numbers += car.Number;
    }
    const bool findsMore =
        numbers.isEmpty() && !DisplayCompetitors().isEmpty() && fallBackToAllCars();
    return findsMore ? BuildCarList() : numbers;
}

bool TableReport::includesRating(const QString &rating)
{
    return showsRating(rating) || mnuShowAll.isChecked(); // a new rating gets its item either way
}

void TableReport::toggleMenuItem(const MenuItem &)
{
    saveLayout();
}

// Columns

bool TableReport::columnsFollowTable() const
{
    const auto follows = [this](const TDBGrid::Column &column) {
        const int field = WorkTable.column(column.field);
        if (field < 0)
            return false;
        const QString &label = WorkTable.columns()[size_t(field)].label;
        return (label.isEmpty() || label == column.title)
            && (hidesColumn(column.field) ? column.width == 0
                                          : !m_hiddenByOption.contains(column.field));
    };
    return dbgResults.columnCount() == int(WorkTable.columns().size())
        && std::ranges::all_of(dbgResults.columns(), follows);
}

/// Fields come and go, and options hide them. The order and the widths that the user chose stay.
void TableReport::followTable()
{
    if (columnsFollowTable())
        return;
    std::vector<TDBGrid::Column> columns = dbgResults.columns();
    std::erase_if(columns, [this](const TDBGrid::Column &column) {
        return !WorkTable.hasColumn(column.field);
    });
    dbgResults.setDefaultColumns();
    qsizetype place = -1;
    for (const TDBGrid::Column &standard : dbgResults.columns()) {
        auto column = std::ranges::find(columns, standard.field, &TDBGrid::Column::field);
        if (column == columns.end()) // behind the field before it
            column = columns.insert(columns.begin() + (place + 1), standard);
        place = column - columns.begin();
        column->title = standard.title;
        if (m_hiddenByOption.removeAll(standard.field) > 0)
            column->width = standard.width;
        if (hidesColumn(standard.field) && std::exchange(column->width, 0) > 0)
            m_hiddenByOption += standard.field;
    }
    dbgResults.setColumns(columns);
}

void TableReport::resetColumns()
{
    dbgResults.setColumns({});
    refresh();
    saveLayout();
}

void TableReport::loadLayout()
{
    ReportWindow::loadLayout();
    refresh();
}

void TableReport::FormCreate()
{
    ReportWindow::FormCreate();
    loadLayout();
}

void TableReport::keepOptions(const SettingsSection &section)
{
    QString fields = m_hiddenByOption.join(u',');
    if (section.keep(u"HiddenByOption"_qs, fields))
        m_hiddenByOption = fields.split(u',', Qt::SkipEmptyParts);
}

// Cells

QString TableReport::carAt(int row) const
{
    const int record = dbgResults.record(row);
    return record < 0 ? QString() : WorkTable.text(record, "Car").trimmed();
}

void TableReport::showCell(int record, const QString &field, CellView &cell) const
{
    const RowLook row = rowLook(
        shownCar(WorkTable.text(record, "Car")), 0,
        {.shadeRows = false, .carColorRows = mnuCarColorRows.isChecked(), .penIsOwnColor = true});
    cell.look = row.look;
    if (cell.look.background == CellLook::Unset && dbgResults.rowOf(record) % 2 == 0)
        cell.look.background = ColorShaded;
    cell.look.alignment = Qt::AlignHCenter;
    const bool hasCarColors =
        m_kind.carColorsOverClass && mnuCarColorRows.isChecked() && row.hasOwnColors;
    if (m_kind.classFields.contains(field) && row.classColor != CellLook::Unset && !hasCarColors) {
        cell.look.background = row.classColor;
        cell.look.text = CellLook::Unset;
    }

    const RecordColumn &column = WorkTable.columns()[size_t(WorkTable.column(field))];
    if (column.type == ColumnType::Float) {
        cell.text = reportTime(column.real(record));
        cell.look.alignment = Qt::AlignRight;
    } else if (column.type == ColumnType::DateTime) {
        const DateTime moment = column.real(record);
        cell.text = moment > 0 ? formatDateTime(u"hh:mm:ss.zzz"_qs, moment) : QString();
    }
    FormatCell(record, field, cell);
}

QString reportTime(double seconds, bool withMinutes)
{
    const int digits = SessionRecord.Decimals;
    if (seconds == 0)
        return {};
    return ShowMinutes || withMinutes ? FormatSeconds(seconds, true, digits)
                                      : fixedText(seconds, 15, digits);
}
