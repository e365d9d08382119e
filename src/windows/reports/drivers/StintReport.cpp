#include "StintReport.h"

#include "CellMarks.h"
#include "DataGrid.h"
#include "DriveTimesReport.h"
#include "NamedColors.h"
#include "PitStops.h"
#include "ReportTable.h"
#include "Shell.h"
#include "ShownCars.h"
#include "StintTable.h"
#include "Vocabulary.h"

#include <QGuiApplication>

namespace {

const QString Caption = u"Stint Times"_qs;

} // namespace

TfrmStintReport::TfrmStintReport()
    : TableReport({.name = u"frmStintReport"_qs,
                   .caption = Caption,
                   .columnFile = u"DO2_DriveTimesReport.dbg"_qs,
                   .rowKey = u"Lap_IN"_qs,
                   .order = u"Lap_IN"_qs,
                   .isLog = true})
{
    using enum MenuRow::Kind;
    const auto edit = [](const ShownStint &stint) { return EditStintField(stint); };
    ppmMenu.build({
        &mnuRefresh,
        &mnuPrint,
        &mnuSaveCSV,
        {ITEM(mnuCopyImageToClipboard), u"Copy Image to Clipboard\tCtrl+Shift+C"},
        &mnuCopyToClipboard,
        {ITEM(mnuClose), u"Close\tShift+F2"},
        {},
        &mnuHideColumn,
        &mnuResetColumns,
        &mnuSavelayout,
        &mnuLoadLayout,
        &mnuSetFont,
        &mnuDocking,
        {},
        {ITEM(mnuIncludeFollowCars), u"Include Follow Cars", Check, option},
        {ITEM(mnuIncludeAllCars), u"Include All Cars", Check, option},
        {ITEM(mnuExcludeemptyPITLANEstops), u"Exclude empty PITLANE stops",
         [this] {
             DeleteEmptyPitStops();
             refresh();
         }},
        {},
        {ITEM(mnuDeleteStint), u"Delete Stint", [this] { changeCurrent(DeleteStint); }},
        {ITEM(mnuEditStint), u"Edit Stint", [this, edit] { changeCurrent(edit); }},
        {ITEM(mnuInsertStint), u"Insert Stint", [this] { changeCurrent(InsertStint); }},
    });
    mnuExcludeemptyPITLANEstops.hint = u"Delete Empty PitStops"_qs;
    dbgResults.onDoubleClick = [this](int column, int row) { doubleClicked(column, row); };
    resize(1100, 480);
}

void TfrmStintReport::updateItems()
{
    // The stints of the past are copies.
    for (MenuItem *item : {&mnuDeleteStint, &mnuEditStint, &mnuInsertStint})
        item->setEnabled(dbgResults.currentRecord() >= 0 && !ReplayState.Active);
}

/// Without a team car they are all there is to see.
std::vector<const TCompetitorInfo *> TfrmStintReport::listedCars(bool all) const
{
    const auto hasClass = [](const TCompetitorInfo &car) { return !car.ClassName.isEmpty(); };
    const bool hasClasses = std::ranges::any_of(DisplayCompetitors(), hasClass);
    const auto isListed = [&](const TCompetitorInfo &car) {
        if (all)
            return !isOfficialCar(car) && (hasClass(car) || !hasClasses);
        return mnuIncludeFollowCars.isChecked() ? isTeamCar(car.Number)
                                                : isFirstTeamCar(car.Number);
    };
    std::vector<const TCompetitorInfo *> cars;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (isListed(car))
            cars.push_back(&car);
    }
    return cars.empty() && !all ? listedCars(true) : cars;
}

void TfrmStintReport::RefreshStintTimes()
{
    m_driveWindow = m_mostInWindow = 0ms;
    if (TfrmDriveTimesReport *report = TfrmDriveTimesReport::existing()) {
        m_driveWindow = report->DriveTimeWindow;
        m_mostInWindow = report->DriveTimeMax;
    }
    fillStints(WorkTable, listedCars(mnuIncludeAllCars.isChecked()),
               qint32(timeUnits(m_driveWindow)));
    // Later stints wait for a refresh.
    setWindowTitle(hasSessionStamp() ? Caption + sessionStamp() : Caption);
}

bool TfrmStintReport::hidesColumn(const QString &field) const
{
    return field == u"TimeInWindow" && m_driveWindow <= 0ms;
}

void TfrmStintReport::FormatCell(int record, const QString &field, CellView &cell) const
{
    if (field == u"TimeInWindow" && m_mostInWindow > 0ms
        && WorkTable.real(record, field) > inSeconds(m_mostInWindow))
        mark(cell.look, Red);
    if (field == u"Lap_IN" && cell.text == u"0") // not known after a late join
        cell.text.clear();
}

void TfrmStintReport::changeCurrent(const std::function<bool(const ShownStint &)> &change)
{
    const int record = dbgResults.currentRecord();
    if (record < 0 || ReplayState.Active)
        return;
    change({WorkTable.text(record, "Car"), WorkTable.text(record, "Driver"),
            int(WorkTable.integer(record, "Lap_IN")), int(WorkTable.integer(record, "Lap_OUT"))});
    refresh();
}

void TfrmStintReport::doubleClicked(int column, int row)
{
    if (column < 0 || dbgResults.record(row) < 0)
        return;
    const QString field = dbgResults.field(column);
    if (field == u"Car")
        shell().showTimeCard(carAt(row));
    else if (QGuiApplication::keyboardModifiers() & Qt::ShiftModifier)
        changeCurrent(InsertStint);
    else
        changeCurrent([&field](const ShownStint &stint) {
            return EditStintField(stint, field == u"Driver" ? QString() : field);
        });
}
