#include "PitStopAnalysis.h"

#include "CellMarks.h"
#include "DataGrid.h"
#include "Dialogs.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitStopTable.h"
#include "PitStops.h"
#include "RecordQuery.h"
#include "ReportTable.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "TypedTime.h"
#include "Vocabulary.h"

namespace {

const QString Caption = u"Pit Stops "_qs;

} // namespace

TfrmPitStopAnalysis::TfrmPitStopAnalysis()
    : TableReport({.name = u"frmPitStopAnalysis"_qs,
                   .caption = Caption,
                   .columnFile = u"RO2_PitStops.dbg"_qs,
                   .rowKey = u"Lap"_qs,
                   .order = u"ElapsedTime"_qs,
                   .isLog = true,
                   .classFields = {u"P"_qs, u"Car"_qs, u"Class"_qs, u"Driver"_qs, u"InDriver"_qs,
                                   u"ClsInRank"_qs, u"ClsOutRank"_qs},
                   .carColorsOverClass = true})
{
    using enum MenuRow::Kind;
    ppmMenu.build({
        {ITEM(mnuSetBaseLaptime), u"Set Base Laptime", [this] { SetBaseLaptime(); }},
        &mnuRefresh,
        &mnuPrint,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        &mnuCopyImageToClipboard,
        {ITEM(mnuClose), u"Close\tShift+F2"},
        {},
        {ITEM(mnuTimelostvsLeader), u"Timelost vs. Leader", Check, option},
        {},
        &mnuHideColumn,
        &mnuResetColumns,
        {ITEM(mnuShowLn), u"Show All Logical Sections", Check, option},
        {ITEM(mnuShowSn), u"Show Physical Sections", Check, option},
        {ITEM(mnuShowIn), u"Show Intermediate Sections", Check, option},
        {ITEM(mnuShowCustomSections), u"Show Custom Sections", Check, option},
        {ITEM(mnuShowPrePitLaptimes), u"Show Pre Pit Laptimes", Check | On, option},
        {ITEM(mnuShowPostPitLaptimes), u"Show Post Pit Laptimes", Check | On, option},
        &mnuShowAll,
        {ITEM(mnuAddPitStopAtChecker), u"Add Pit Stop At Checker", Check | On, option},
        {ITEM(mnuEngine), u"Engine", Check | On, option},
        &mnuExcludeOtherClasses,
        &mnuClasses,
        &mnuCarColorRows,
        &mnuSavelayout,
        &mnuLoadLayout,
        &mnuSetFont,
        &mnuDocking,
        {},
        {ITEM(mnuExcludenonGreenStops), u"Exclude non-Green Stops", Check, option},
        {ITEM(mnuCustomFilter), u"Custom Filter", Check, option},
        {ITEM(mnuDeleteEmptyPITLANEstops), u"Delete Empty PITLANE stops",
         [this] {
             DeleteEmptyPitStops();
             refresh();
         }},
    });
    mnuDeleteEmptyPITLANEstops.hint = u"Delete Empty PitStops"_qs;
    resize(1100, 480);
}

void TfrmPitStopAnalysis::keepOptions(const SettingsSection &section)
{
    TableReport::keepOptions(section);
    section.keep(u"CustomFilter"_qs, CustomFilter);
}

void TfrmPitStopAnalysis::updateItems()
{
    mnuExcludeOtherClasses.setVisible(ClassList.size() > 1);
    mnuSetBaseLaptime.setEnabled(WorkTable.rowCount() > 0);
}

void TfrmPitStopAnalysis::toggleMenuItem(const MenuItem &sender)
{
    if (&sender == &mnuCustomFilter && sender.isChecked()) {
        CustomFilter = dialogs().inputBox(
            u"Set Custom Filter"_qs, u"Enter Filter. Times in seconds. (%1)"_qs.arg(CustomFilter),
            CustomFilter);
    }
    TableReport::toggleMenuItem(sender);
}

std::vector<const TCompetitorInfo *> TfrmPitStopAnalysis::listedCars()
{
    const CarFilter filter = carFilter();
    std::vector<const TCompetitorInfo *> cars;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (car.Selected || isTeamCar(car.Number) || (filter.passes(car) && !isOfficialCar(car)))
            cars.push_back(&car);
    }
    return cars.empty() && fallBackToAllCars() ? listedCars() : cars;
}

std::vector<int> TfrmPitStopAnalysis::shownSections() const
{
    std::vector<int> sections;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const QString &type = TrackRecord.Sections[index].SectionType;
        const bool isPit = type.contains(u'P');
        const std::pair<bool, const MenuItem &> kinds[] = {
            {isPit || type.contains(u'L'), mnuShowLn},
            {type.contains(u'S') || (type.contains(u'T') && !isPit), mnuShowSn},
            {type.contains(u'I'), mnuShowIn},
            {type.contains(u'C'), mnuShowCustomSections}};
        const auto isOf = [](const auto &kind) { return kind.first; };
        const auto hides = [](const auto &kind) { return kind.first && !kind.second.isChecked(); };
        if (std::ranges::any_of(kinds, isOf) && std::ranges::none_of(kinds, hides))
            sections.push_back(index);
    }
    return sections;
}

void TfrmPitStopAnalysis::RefreshPitStops()
{
    const std::vector<const TCompetitorInfo *> cars = listedCars();
    const std::vector<int> sections = shownSections();
    fillPitStops(WorkTable, cars,
                 {.againstLeader = mnuTimelostvsLeader.isChecked(),
                  .listed = carFilter(),
                  .lapsBefore = mnuShowPrePitLaptimes.isChecked(),
                  .lapsAfter = mnuShowPostPitLaptimes.isChecked(),
                  .stopAtChecker = mnuAddPitStopAtChecker.isChecked(),
                  .sections = sections});
    for (const int section : sections) {
        const QString &name = TrackRecord.Sections[section].Name;
        for (const QString &way : SectionWays)
            WorkTable.setLabel(way + name, way + shownTitle(name));
    }
    QString caption = Caption;
    if (!mnuShowAll.isChecked() && !isDocked()) {
        for (const TCompetitorInfo *car : cars)
            caption += car->Number + u' ';
    }
    const QString filter = mnuExcludenonGreenStops.isChecked() ? u"Flag='G'"_qs
        : mnuCustomFilter.isChecked()                          ? CustomFilter
                                                               : QString();
    if (!filterRows(WorkTable, filter))
        caption += u"(filter not understood)"_qs;
    if (hasSessionStamp()) // later stops wait for a refresh
        caption += sessionStamp();
    setWindowTitle(caption);
    updateItems();
}

bool TfrmPitStopAnalysis::hidesColumn(const QString &field) const
{
    return (field.startsWith(u"Pit-") && !mnuShowPrePitLaptimes.isChecked())
        || (field.startsWith(u"Pit+") && !mnuShowPostPitLaptimes.isChecked())
        || (field == u"Engine" && !mnuEngine.isChecked());
}

void TfrmPitStopAnalysis::FormatCell(int record, const QString &field, CellView &cell) const
{
    if (field == u"Flag") {
        markFlag(cell);
    } else if (field == u"PitLane") {
        markShortStop(cell.look, inTimeUnits(WorkTable.real(record, field)));
    } else if (field.startsWith(u"Fuel") && !cell.text.isEmpty()) {
        cell.text = fixedText(WorkTable.real(record, field), 7, 2);
    } else if (field.endsWith(u"ElapsedTime") || field == u"TOD") {
        cell.text = reportTime(WorkTable.real(record, field), true);
    }
}

void TfrmPitStopAnalysis::SetBaseLaptime()
{
    int record = dbgResults.currentRecord();
    if (record < 0)
        record = dbgResults.record(dbgResults.rowCount() - 1);
    if (record < 0)
        return;
    const QString car = WorkTable.text(record, "Car");
    const qint64 lap = WorkTable.integer(record, "Lap");
    QString answer = reportTime(WorkTable.real(record, "BaseLap"));
    if (!dialogs().inputQuery(u"Set base laptime: Car #%1"_qs.arg(car), u"Lap %1"_qs.arg(lap),
                              answer))
        return;
    const std::optional<double> seconds = typedSeconds(answer);
    if (!seconds)
        return dialogs().message(u"invalid laptime"_qs);
    if ((record = WorkTable.locate({{"Car", car}, {"Lap", lap}})) >= 0)
        setBaseLap(WorkTable, record, *seconds);
    dbgResults.refresh();
}
