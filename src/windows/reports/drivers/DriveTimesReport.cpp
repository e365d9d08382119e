#include "DriveTimesReport.h"

#include "CellMarks.h"
#include "DataGrid.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "DriverRatings.h"
#include "LapStatistics.h"
#include "Moments.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Registry.h"
#include "ReportTable.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "StintEditing.h"
#include "Stints.h"
#include "TimeText.h"
#include "TypedTime.h"

#include <map>

namespace {

const QString Name = u"frmDriveTimesReport"_qs;
const QString Caption = u"Drive Times Report"_qs;
constexpr int FirstStintField = 9;
constexpr double Near = 0.9; ///< of a limit

ReportColumns columns(size_t stints)
{
    using enum ColumnType;
    ReportColumns all = {
        {u"Car"_qs, Text, 3},        {u"Driver"_qs, Text, 20},       {u"Class"_qs, Text, 6},
        {u"Rating"_qs, Text, 9},     {u"TotalTime"_qs, Float, 11},   {u"TimeToMax"_qs, Float, 8},
        {u"TimeToMin"_qs, Float, 8}, {u"TimeInWindow"_qs, Float, 8}, {u"LastStint"_qs, Float, 8}};
    for (size_t stint = 1; stint <= stints; ++stint) {
        all.push_back({u"Stint_%1_In"_qs.arg(stint), Float, 12});
        all.push_back({u"Stint_%1_Out"_qs.arg(stint), Float, 12});
    }
    all.push_back({u"Status"_qs, Text, 12});
    return all;
}

/// As the entry list has it, or else as the user has assigned it.
QString ratingOf(const QString &driver, const TCompetitorInfo *car, const DriverRatings &ratings)
{
    const QString listed = car ? GetTeamDriverInfo(driver, *car) : QString();
    return listed.isEmpty() ? ratings.of(driver) : listed;
}

} // namespace

TfrmDriveTimesReport::TfrmDriveTimesReport()
    : TableReport({.name = Name,
                   .caption = Caption,
                   .columnFile = u"StintReport.dbg"_qs,
                   .rowKey = u"Driver"_qs,
                   .order = u"Driver"_qs})
{
    buildMenu();
    mnuExcludeOtherClasses.setChecked(true);
    mnuShowHours.hint = u"Show Times as Hours"_qs;
    for (const Limit &limit : limits())
        limit.item.onClick = [this, limit] { askForLimit(limit); };
    tmrUpdateDisplay.onTimer = [this] { refreshSoon(); };
    tmrUpdateDisplay.setEnabled(true);
    resize(1000, 400);
}

TfrmDriveTimesReport *TfrmDriveTimesReport::existing()
{
    return dynamic_cast<TfrmDriveTimesReport *>(byName(Name));
}

void TfrmDriveTimesReport::buildMenu()
{
    using enum MenuRow::Kind;
    ppmMenu.build({
        &mnuHideColumn,
        &mnuResetColumns,
        &mnuShowAll,
        {ITEM(mnuFreezeCarList), u"Freeze Car List", Check, option},
        &mnuRatings,
        {ITEM(mnuByCar), u"By Driver and Car", Check, option},
        &mnuExcludeOtherClasses,
        &mnuClasses,
        {ITEM(mnuReverseStints), u"Reverse Stints", Check | On, option},
        {ITEM(mnuHidePreviousStints), u"Hide Previous Stints", Check, option},
        {ITEM(mnuShowHours), u"Show Hours", Check, option},
        {ITEM(mnuTOD), u"Times in TOD", Check, option},
        {ITEM(mnuWindowFuture), u"Project Time in Window", Check | On, option},
        {ITEM(mnuLastWindow), u"Last Window", Check, option},
        {ITEM(mnuExpandTotalTime), u"TotalTime w/ms", Check, option},
        {},
        &mnuCarColorRows,
        &mnuSetFont,
        {ITEM(mnuSetMaximumTime), u"Set Maximum Time"},
        {ITEM(mnuSetMinimumTime), u"Set Minimum Time"},
        {ITEM(mnuSetDriveWindow), u"Set Drive Window"},
        {ITEM(mnuSetMaxInWindow), u"Set Max in Window"},
        {},
        &mnuRefresh,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        &mnuSavelayout,
        &mnuLoadLayout,
        &mnuPrint,
        {ITEM(mnuSaveDriverClassifications), u"Save Driver Classifications",
         [this] { SaveDriverClassifications(); }},
        &mnuDocking,
        {ITEM(mnuClose), u"Close\tCtrl+F2"},
        {},
        {ITEM(mnuCleanDuplicates), u"Clean Duplicates", [this] { cleanDuplicates(); }},
        {ITEM(mnuExcludeRedTimes), u"Exclude Red Times", Check, option},
        {ITEM(mnuFilter90percent), u"Filter < 90%", Check, option},
        {ITEM(mnuResetStints), u"Reset Stints", [this] { askAndResetStints(); }},
    });
}

// Limits and options

std::array<TfrmDriveTimesReport::Limit, 4> TfrmDriveTimesReport::limits()
{
    return {{{mnuSetMaximumTime, u"Set Maximum Time"_qs, u"MaxTime"_qs, MaxTime},
             {mnuSetMinimumTime, u"Set Minimum Time"_qs, u"MinTime"_qs, MinTime},
             {mnuSetDriveWindow, u"Set Drive Window"_qs, u"DriveTimeWindow"_qs, DriveTimeWindow},
             {mnuSetMaxInWindow, u"Set Max in Window"_qs, u"DriveTimeMax"_qs, DriveTimeMax}}};
}

void TfrmDriveTimesReport::keepOptions(const SettingsSection &section)
{
    TableReport::keepOptions(section);
    int factor = 1; // files of former versions may count tenths of milliseconds
    section.keep(u"TimeUnitFactor"_qs, factor);
    factor = std::max(1, factor);
    for (const Limit &limit : limits()) {
        limit.time *= factor;
        section.keep(limit.key, limit.time);
        limit.time /= factor;
    }
}

void TfrmDriveTimesReport::updateItems()
{
    for (const Limit &limit : limits())
        limit.item.setCaption(limitCaption(limit.command, limit.time));
}

void TfrmDriveTimesReport::askForLimit(const Limit &limit)
{
    const std::optional<double> seconds = typedHours(dialogs().inputBox(
        limit.command, u"Time (h:mm:ss), 0 for none"_qs, hoursText(inSeconds(limit.time))));
    if (!seconds)
        return;
    limit.time = durationOf(*seconds);
    limitsChanged();
}

void TfrmDriveTimesReport::toggleMenuItem(const MenuItem &sender)
{
    if (&sender == &mnuShowAll)
        mnuFreezeCarList.setChecked(false);
    if (mnuHidePreviousStints.isChecked())
        mnuReverseStints.setChecked(true);
    TableReport::toggleMenuItem(sender);
}

void TfrmDriveTimesReport::onChange(Changes changes, int car)
{
    if (changes & Change::Closing)
        tmrUpdateDisplay.setEnabled(false);
    TableReport::onChange(changes, car);
}

// Rows

void TfrmDriveTimesReport::fillTable()
{
    readDriveTimes();
    if (m_cars.isEmpty() || !mnuFreezeCarList.isChecked() || !isRace())
        m_cars = BuildCarList();
    const QSet<QString> cars(m_cars.begin(), m_cars.end());
    const std::vector<DrivenStint> stints = readStints();
    std::map<std::pair<QString, QString>, Stints> drivers;
    size_t most = 1;
    for (const DrivenStint &stint : stints) {
        if (!cars.contains(stint.number))
            continue;
        Stints &own = drivers[{stint.driver, mnuByCar.isChecked() ? stint.number : QString()}];
        own.push_back(&stint);
        most = std::max(most, own.size());
    }

    beginRows(WorkTable, columns(most));
    m_filled.clear();
    setWindowTitle(Caption);
    const DriveClock clock = driveClock(mnuExcludeRedTimes.isChecked());
    const DriverRatings ratings;
    for (const auto &[driver, own] : drivers)
        addDriver(own, clock, ratings);
    const auto isNear = [this](int row) {
        return isNearLimit(row, u"TimeToMax"_qs) || isNearLimit(row, u"TimeInWindow"_qs);
    };
    WorkTable.setFilter(mnuFilter90percent.isChecked() ? RecordSet::Filter(isNear) : nullptr);
}

void TfrmDriveTimesReport::addDriver(const Stints &stints, const DriveClock &clock,
                                     const DriverRatings &ratings)
{
    const bool isReversed = mnuReverseStints.isChecked();
    const DrivenStint &first = isReversed ? *stints.back() : *stints.front();
    const TCompetitorInfo *car = shownCar(first.number);
    const QString rating = ratingOf(first.driver, car, ratings);
    if (!includesRating(rating))
        return;
    const DriveTime time = driveTime(
        stints, clock,
        {timeUnits(DriveTimeWindow), timeUnits(DriveTimeMax), mnuWindowFuture.isChecked()});
    const int row = WorkTable.insert({{"Car", first.number},
                                      {"Driver", first.driver},
                                      {"Class", first.className},
                                      {"Rating", rating},
                                      {"Status", time.status}});
    if (time.total)
        WorkTable.set(row, "TotalTime", inSeconds(double(*time.total)));
    if (!rating.isEmpty())
        m_filled += u"Rating"_qs;
    writeLimits(row, car, time);
    const int pairs = (WorkTable.column("Status") - FirstStintField) / 2;
    const int count = int(stints.size());
    for (int pair = 0, field = FirstStintField; pair < pairs; ++pair) {
        static const DrivenStint none;
        const DrivenStint &stint =
            pair < count ? *stints[size_t(isReversed ? count - 1 - pair : pair)] : none;
        for (const std::optional<qint64> &moment : {stint.start, stint.end})
            WorkTable.set(row, field++, moment ? SqlValue(inSeconds(double(*moment))) : SqlValue());
    }
    if (time.lacksEnd && !isDocked())
        setWindowTitle(u"Stint has No End Time, Should be RUNNING"_qs);
}

void TfrmDriveTimesReport::writeLimits(int row, const TCompetitorInfo *car, const DriveTime &time)
{
    const auto write = [&](const QString &field, std::optional<qint64> value) {
        if (!value)
            return;
        WorkTable.set(row, field, inSeconds(double(*value)));
        m_filled += field;
    };
    const auto timeTo = [&](qint32 TClassLeader::*ofClass, Milliseconds own) {
        const bool hasClass = car && ClassList.has(car->ClassIndex);
        const qint64 classLimit = hasClass ? ClassList[car->ClassIndex].*ofClass : 0;
        const qint64 limit = classLimit > 0 ? classLimit : timeUnits(own);
        return limit > 0 && time.total ? std::optional(limit - *time.total) : std::nullopt;
    };
    write(u"TimeToMax"_qs, timeTo(&TClassLeader::MaximumDriveTime, MaxTime));
    write(u"TimeToMin"_qs, timeTo(&TClassLeader::MinimumDriveTime, MinTime));
    write(u"TimeInWindow"_qs, time.leftInWindow);
    write(u"LastStint"_qs, time.lastStintFrom);
}

// Cells

bool TfrmDriveTimesReport::hidesColumn(const QString &field) const
{
    if (field.startsWith(u"Stint_"))
        return mnuHidePreviousStints.isChecked() && !field.startsWith(u"Stint_1_");
    if (field == u"LastStint")
        return !mnuLastWindow.isChecked();
    return (field.startsWith(u"Time") || field == u"Rating") && !m_filled.contains(field);
}

bool TfrmDriveTimesReport::isNearLimit(int record, const QString &field) const
{
    if (WorkTable.isNull(record, field))
        return false;
    const double left = WorkTable.real(record, field);
    const double limit = field == u"TimeToMax" ? left + WorkTable.real(record, "TotalTime")
                                               : inSeconds(DriveTimeMax);
    return limit - left >= Near * limit;
}

void TfrmDriveTimesReport::FormatCell(int record, const QString &field, CellView &cell) const
{
    if (field == u"Status" && cell.text == u"RUNNING")
        mark(cell.look, Lime);
    if (field == u"TotalTime") // the status may be far to the right
        cell.look.bold = WorkTable.text(record, "Status") == u"RUNNING";
    const bool isMoment = field.contains(u"Stint");
    if (!isMoment && !field.contains(u"Time"))
        return;
    const double seconds = WorkTable.real(record, field);
    const bool isExact =
        field.startsWith(u"Stint_") || (field == u"TotalTime" && mnuExpandTotalTime.isChecked());
    if (WorkTable.isNull(record, field) || (isMoment && seconds < 0))
        cell.text.clear();
    else if (isMoment && mnuTOD.isChecked())
        cell.text = formatDateTime(isExact ? u"hh:mm:ss.zzz"_qs : u"hh:mm:ss"_qs,
                                   MomentOf(inTimeUnits(seconds)));
    else if (!isMoment && mnuShowHours.isChecked())
        cell.text = fixedText(seconds / 3600, 7, 3);
    else
        cell.text = FormatSeconds(seconds, false, isExact ? 3 : 0);

    if (field == u"TimeToMin" && !cell.text.isEmpty() && seconds <= 0)
        mark(cell.look, Lime);
    else if ((field == u"TimeToMax" || field == u"TimeInWindow") && isNearLimit(record, field))
        mark(cell.look, seconds < 0 ? Red : Yellow);
}

// Commands

/// The ratings of the entry list go into the file that the other reports read.
void TfrmDriveTimesReport::SaveDriverClassifications()
{
    QHash<QString, QString> ratings;
    for (const TCompetitorInfo &car : CompetitorList) {
        for (const TTeamDriver &driver : car.TeamDrivers) {
            if (!driver.DriverClassification.isEmpty())
                ratings.insert(driver.Name, driver.DriverClassification);
        }
    }
    setDriverRatings(ratings);
    announceChange(Change::Options);
    dialogs().message(u"%1 classifications of the entry list saved."_qs.arg(ratings.size()));
}

void TfrmDriveTimesReport::cleanDuplicates()
{
    const int count = cleanDuplicateStints();
    refresh();
    dialogs().message(u"%1 duplicate stints removed."_qs.arg(count));
}

void TfrmDriveTimesReport::askAndResetStints()
{
    const QString question =
        u"Work out the stints of all cars anew from their pit stops? Edits are lost."_qs;
    if (dialogs().ask({.text = question, .proposed = Answer::No}) != Answer::Yes)
        return;
    resetStints();
    refresh();
}
