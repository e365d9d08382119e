#include "DriverPerformance.h"

#include "DataGrid.h"
#include "Dialogs.h"
#include "DriverRatings.h"
#include "ModelSettings.h"
#include "ReportTable.h"
#include "SessionStore.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "TextLiterals.h"

#include <QGuiApplication>

namespace {

ReportColumns columns()
{
    using enum ColumnType;
    return {{u"P"_qs, Text, 3},      {u"Car"_qs, Text, 3},        {u"Driver"_qs, Text, 20},
            {u"Class"_qs, Text, 6},  {u"Rating"_qs, Text, 9},     {u"Laps"_qs, Int32, 3},
            {u"GL"_qs, Int32, 3},    {u"FastTime"_qs, Float, 10}, {u"Top_A"_qs, Float, 10},
            {u"Top_B"_qs, Float, 10}};
}

} // namespace

TfrmDriverPerformance::TfrmDriverPerformance()
    : TableReport({.name = u"frmDriverPerformance"_qs,
                   .caption = u"Driver Performance"_qs,
                   .columnFile = u"DriverPerformanceReport.dbg"_qs,
                   .rowKey = u"Driver"_qs,
                   .order = u"FastTime"_qs})
{
    ppmMenu.build({
        &mnuHideColumn,
        &mnuResetColumns,
        &mnuShowAll,
        &mnuRatings,
        &mnuExcludeOtherClasses,
        &mnuClasses,
        {},
        &mnuCarColorRows,
        {ITEM(mnuSetLapsToCompare), u"Set # Laps To Compare", [this] { SetLapsToCompare(); }},
        &mnuSetFont,
        {},
        {ITEM(mnuUpdateCarList), u"Update Car List\tF6", [this] { UpdateCarList(); }},
        &mnuRefresh,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        &mnuPrint,
        &mnuSavelayout,
        &mnuLoadLayout,
        &mnuDocking,
        {ITEM(mnuClose), u"Close\tCtrl+F4"},
    });
    mnuExcludeOtherClasses.setChecked(true);
    mnuRatings.otherSection = u"DriverPerformance"_qs;
    dbgResults.setSelectsRows(false);
    dbgResults.onMouseUp = [this](int column, int row, Qt::MouseButton button) {
        if (button == Qt::LeftButton && QGuiApplication::keyboardModifiers() & Qt::ControlModifier
            && dbgResults.field(column) == u"Rating" && dbgResults.record(row) >= 0)
            assignRating(dbgResults.record(row));
    };
    dbgResults.toolTip = [this](int column, int) {
        return dbgResults.field(column) == u"Rating" ? u"Ctrl+click assigns a rating"_qs
                                                     : QString();
    };
    resize(780, 480);
}

void TfrmDriverPerformance::keepOptions(const SettingsSection &section)
{
    TableReport::keepOptions(section);
    section.keep(u"CountA"_qs, CountA);
    section.keep(u"CountB"_qs, CountB);
}

void TfrmDriverPerformance::forget()
{
    m_cars.clear();
    m_areEntered = false;
}

void TfrmDriverPerformance::toggleMenuItem(const MenuItem &sender)
{
    forget();
    TableReport::toggleMenuItem(sender);
}

void TfrmDriverPerformance::fillTable()
{
    if (!m_areEntered)
        m_cars = BuildCarList();
    m_cars.removeDuplicates();
    beginRows(WorkTable, columns());
    WorkTable.setLabel("Top_A", u"Top "_qs + lapCountText(CountA));
    WorkTable.setLabel("Top_B", u"Top "_qs + lapCountText(CountB));
    if (m_cars.isEmpty() || !StintsTable.isOpen())
        return;
    Query drivers = SessionDatabase.query(
        u"SELECT DISTINCT DriverName, Number FROM Stints WHERE DriverName <> ''"_qs);
    const DriverRatings ratings;
    m_comparison.follow(CountA, CountB);
    while (drivers.next()) {
        if (const QString driver = drivers.text(0), number = drivers.text(1);
            m_cars.contains(number))
            addDriver(driver, number, ratings.of(driver));
    }
}

void TfrmDriverPerformance::addDriver(const QString &driver, const QString &number,
                                      const QString &rating)
{
    const TCompetitorInfo *car = shownCar(number);
    if (!includesRating(rating) || !car)
        return;
    if (const std::optional<DriverLaps> laps = m_comparison.of(number, driver))
        WorkTable.insert({{"Car", number},
                          {"Driver", driver},
                          {"Class", car->ClassName},
                          {"Rating", rating},
                          {"Laps", laps->laps},
                          {"GL", laps->greenLaps},
                          {"FastTime", laps->best},
                          {"Top_A", ifAny(laps->meanA)},
                          {"Top_B", ifAny(laps->meanB)}});
}

bool TfrmDriverPerformance::hidesColumn(const QString &field) const
{
    return field == u"Rating" && mnuRatings.items().size() < 2;
}

void TfrmDriverPerformance::FormatCell(int record, const QString &field, CellView &cell) const
{
    if (field == u"P")
        cell.text = QString::number(dbgResults.rowOf(record));
}

void TfrmDriverPerformance::assignRating(int record)
{
    const QString driver = WorkTable.text(record, "Driver");
    const QString rating =
        dialogs().inputBox(u"Assign Driver Classification"_qs, driver + u" Classification"_qs,
                           WorkTable.text(record, "Rating"));
    setDriverRating(driver, rating.trimmed());
    announceChange(Change::Options); // the analyses show ratings too
    refresh();
}

void TfrmDriverPerformance::SetLapsToCompare()
{
    double first = CountA, second = CountB;
    for (double *count : {&first, &second}) {
        const QString text = lapCountText(*count);
        const QString prompt = u"First top number or % of laps to compare ("_qs + text + u")."_qs;
        if (!readLapCount(dialogs().inputBox(u"Number of Best Laps to Compare"_qs, prompt, text),
                          *count))
            break;
    }
    CountA = first;
    CountB = second;
    refresh();
}

void TfrmDriverPerformance::UpdateCarList()
{
    QString answer = m_cars.join(u',');
    if (!dialogs().inputQuery(u"Driver Performance Report"_qs,
                              u"Cars to display (blank=all cars, CLASS=<ClassName> to include all "
                              "cars from <ClassName>)"_qs,
                              answer))
        return;
    mnuShowAll.setChecked(false);
    m_cars = enteredCars(answer);
    m_areEntered = !m_cars.isEmpty();
    refresh();
}
