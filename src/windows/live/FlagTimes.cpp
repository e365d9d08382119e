#include "FlagTimes.h"

#include "DataGrid.h"
#include "DisplaySettings.h"
#include "FlagSeconds.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "RowColors.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

/// In characters; keys of the database are not for reading.
int columnWidth(const QString &field)
{
    static const QHash<QString, int> widths{{u"IDX"_qs, 0},
                                            {u"SessionCode"_qs, 0},
                                            {u"TOD"_qs, 19},
                                            {u"ElapsedTime"_qs, 12},
                                            {u"Comment"_qs, 25}};
    return widths.value(field, 8);
}

/// RMonitor dates a flag a second back, and so the first one before the session.
QString secondsText(double seconds)
{
    return FormatSeconds(std::max(0.0, seconds), true, 0);
}

QString realText(const QString &field, double value)
{
    if (value == 0)
        return {};
    const bool isTime = field == u"Duration" || field.contains(u"Time");
    return isTime ? secondsText(value) : fixedText(value, 7, 3);
}

/// Where the feed tells the totals, a row is stored with the times before its period, otherwise
/// with those at its end.
void addOwnTime(RecordSet &records, int row)
{
    if (!tellsTotals())
        return;
    constexpr std::pair<QStringView, const char *> Totals[] = {
        {u"G", "GreenTime"}, {u"Y", "YellowTime"}, {u"R", "RedTime"}};
    for (const auto &[flag, total] : Totals) {
        if (isFlag(records.text(row, "TrackStatus"), flag) && !records.isNull(row, total))
            records.set(row, total,
                        records.integer(row, total)
                            + roundToInt(records.real(row, "Duration") * unitsPerSecond()));
    }
}

/// Where the feed tells no totals, a row gets them when its period ends. Until then they are those
/// of now.
void fillRunningPeriod(RecordSet &records)
{
    const TSessionInfo &session = SessionRecord;
    const int row = records.rowCount() - 1;
    if (row < 0 || tellsTotals() || !isRunOn(session.TrackStatus)
        || !records.isNull(row, "Duration"))
        return;
    if (isFlagStartKnown(session.FlagStartSeconds))
        records.set(row, "Duration", secondsOfFlag(session));
    records.set(row, "AverageSpeed", session.AverageSpeed);
    if (!AreFlagTimesKnown(session))
        return;
    const auto total = [&session](QChar flag) {
        return roundToInt(secondsUnder(flag, session) * unitsPerSecond());
    };
    records.set(row,
                {{"GreenTime", total(u'G')},
                 {"GreenLaps", session.GreenLaps},
                 {"YellowTime", total(u'Y')},
                 {"YellowLaps", session.YellowLaps},
                 {"RedTime", total(u'R')},
                 {"NumYellows", session.NumYellows},
                 {"LeadChanges", session.LeadChanges}});
}

} // namespace

void ReadFlagTimes(RecordSet &records)
{
    const TableSchema &schema = FlagTimesTable.schema();
    for (const ColumnSchema &column : schema.columns) {
        const QString name = QString::fromLatin1(column.name);
        records.addColumn(name, column.type, columnWidth(name));
    }
    records.clear();
    if (!FlagTimesTable.isOpen())
        return;
    for (Query periods = FlagTimesTable.select(); periods.next();) {
        const int row = records.insert();
        for (const ColumnSchema &column : schema.columns)
            records.set(row, column.name, periods.value(periods.column(column.name)));
        addOwnTime(records, row);
    }
    fillRunningPeriod(records);
}

void ShowFlagTime(const RecordSet &records, int row, const QString &field, CellView &cell)
{
    cell.look.background = flagRowColor(records.text(row, "TrackStatus"));
    switch (records.columns()[size_t(records.column(field))].type) {
    case ColumnType::AutoIncrement:
        break;
    case ColumnType::Float:
        cell.text = realText(field, records.real(row, field));
        break;
    case ColumnType::Int32:
        if (field.contains(u"Time") && !records.isNull(row, field)) {
            const double second = unitsPerSecond();
            cell.text = secondsText(double(records.integer(row, field)) / second);
        }
        [[fallthrough]];
    default:
        cell.look.alignment = Qt::AlignHCenter;
    }
}

TfrmFlagTimes::TfrmFlagTimes() : GridWindow(u"frmFlagTimes"_qs, u"Flag Times"_qs)
{
    setDockable(true, false);
    canDetach = false;
    ppmMenu.build({&mnuRefresh,
                   &mnuPrint,
                   &mnuSaveCSV,
                   &mnuCopyToClipboard,
                   &mnuCopyImageToClipboard,
                   {ITEM(mnuClose), u"Close\tShift+F2"},
                   {},
                   &mnuHideColumn,
                   &mnuResetColumns,
                   &mnuSavelayout,
                   &mnuLoadLayout,
                   &mnuSetFont,
                   &mnuDocking});
    ReadFlagTimes(m_records);
    showRecords(m_records).onCell = [this](int row, const QString &field, CellView &cell) {
        ShowFlagTime(m_records, row, field, cell);
    };
    resize(1320, 320);
}

void TfrmFlagTimes::fillGrid()
{
    grid().setFixedColor(ColorTitle);
    ReadFlagTimes(m_records);
}

QString TfrmFlagTimes::columnFile() const
{
    return u"FlagTimes.dbg"_qs;
}
