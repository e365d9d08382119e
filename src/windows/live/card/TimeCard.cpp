/*
 * Shows the laps of chosen cars in a grid and brings them up to date as the session runs. A change
 * or a request of the user marks the rows old and asks for a refresh; fillGrid() then works on
 * CardTable in short steps until it is complete, and after that runs the wanted query over it. The
 * grid stands on CardTable.records or, while m_result is set, on the rows of that query. The
 * checks of the menu are the options that choose columns, cells and rows. A card with a negative
 * Tag takes no rows: it keeps the look and options for new cards.
 */
#include "TimeCard.h"

#include "ControlSettings.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "Docking.h"
#include "FormSettings.h"
#include "GridOutput.h"
#include "Guarded.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "ShownWork.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "TimeCards.h"
#include "TimeText.h"

namespace {

/// Of a refresh: the card of a whole field fills in steps.
constexpr int MillisecondsPerStep = 15;

// The condition goes into the query as it stands, and filterName() knows a filter again by it, so
// both must stay the same text. buildMenu() takes the names by index: the order counts, too. The
// coalesce() lets laps without a value in OT_Used pass as laps with 0.
constexpr struct
{
    const char16_t *name, *condition;
} Filters[] = {{u"P2P Laps", u"OT_Used>0"},
               {u"Non-P2P Laps", u"coalesce(OT_Used,0)=0"},
               {u"Green Laps", u"(Car,Lap) IN GreenLaps"},
               {u"Non-Green Laps", u"(Car,Lap) IN NonGreenLaps"}};

// One layout for all cards, kept beside the data file: the same path with the extension .dbg.
QString layoutFile()
{
    return changeExtension(DataFilePath, u".dbg"_qs);
}

// Sorted, so that two layouts with the same fields in another order compare equal: Lap, Car and
// Car, Lap both give Car, Lap.
QStringList sortedFields(const std::vector<TDBGrid::Column> &columns)
{
    QStringList fields;
    for (const TDBGrid::Column &column : columns)
        fields += column.field;
    fields.sort();
    return fields;
}

} // namespace

// The name is also the section of the card in the settings: Tag 3 gives frmTimeCard_3, a negative
// one plain frmTimeCard, by which the model for new cards is found. CardTable must stay declared
// before dbgResults, as its records are handed to the grid here.
TfrmTimeCard::TfrmTimeCard(int tag)
    : GridWindow(tag < 0 ? u"frmTimeCard"_qs : u"frmTimeCard_%1"_qs.arg(tag), u"Time Card"_qs),
      dbgResults(showRecords(CardTable.records))
{
    Tag = tag;
    buildMenu();
    setStaysOnTop(true);
    resize(1100, 480);
    dbgResults.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // it would cover the last lap
    // Asks the grid for its records instead of taking CardTable, since the rows can be those of a
    // query.
    dbgResults.onCell = [this](int record, const QString &field, CellView &cell) {
        showCardCell(*dbgResults.records(), record, dbgResults.rowOf(record), field, cellOptions(),
                     cell);
    };
}

void TfrmTimeCard::buildMenu()
{
    using enum MenuRow::Kind;
    const auto columns = [this] { resetColumns(); };
    const auto option = [this] { UpdateMenuItem(); };
    const auto summary = [this](MenuItem *sender) {
        UpdateMenuItem();
        if (sender->isChecked() && CarList.size() == 1)
            dbgResults.setTopRow(1); // it stands above the laps
    };
    // The items have their captions from Filters, so the caption is enough to find the condition.
    const auto filter = [this](MenuItem *sender) {
        for (const auto &[name, condition] : Filters)
            if (sender->caption() == name)
                filterBy(QString::fromUtf16(condition));
    };
    // Custom sections keep their check. The columns are built once, after the last item is set.
    const auto allSections = [this] {
        for (MenuItem *item : {&mnuTrackSections, &mnuTrackTrapSections, &mnuPitSections,
                               &mnuLogicalSections, &mnuIntermediateSections})
            item->setChecked(true);
        resetColumns();
    };
    ppmMenu.build({
        {ITEM(mnuRefresh), u"Refresh\tF6", [this] { refreshRows(); }},
        {ITEM(mnuUpdateCarList), u"Update Car List", [this] { UpdateCarList(); }},
        &mnuPrint,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        &mnuCopyImageToClipboard,
        {ITEM(mnuClose), u"Close\tEsc"},
        &mnuHideColumn,
        &mnuResetColumns,
        {ITEM(mnuCompare2Laps), u"Compare 2 Laps\tShift+F6",
         [this] { Compare2Laps(askForComparedLaps(CarList)); }},
        {},
        {ITEM(mnuAllSections), u"All Sections", allSections},
        {ITEM(mnuTrackSections), u"Track Sections (Snn)", Check | On, columns},
        {ITEM(mnuTrackTrapSections), u"Track Trap Sections (Tnn)", Check, columns},
        {ITEM(mnuPitSections), u"Pit Sections (Pnn)", Check, columns},
        {ITEM(mnuLogicalSections), u"Logical Sections (Ln)", Check, columns},
        {ITEM(mnuIntermediateSections), u"Intermediate Sections (In)", Check, columns},
        {ITEM(mnuCustomSections), u"Custom Sections", Check, columns},
        {ITEM(mnuWeather), u"Weather (Temp/Humidity)", Check, columns},
        {ITEM(mnuEngine), u"Engine", Check, columns},
        {ITEM(mnuTeam), u"Team", Check, columns},
        {},
        {ITEM(mnuLiveUpdate), u"Live Update", Check | On, option},
        {ITEM(mnuShowSpeed), u"Show as Speed", Check, option},
        {ITEM(mnuExcludeTowLaps), u"Exclude Tow Laps", Check | Hidden},
        {ITEM(mnuIncludeInvalid), u"Include Invalidated Laps", Check, option},
        {ITEM(mnuShowAll), u"Show All Cars", Check, option},
        {ITEM(mnuCarColorRows), u"Car Color Row", Check, option},
        {ITEM(mnuMPG), u"MPG", Check | Hidden, [this] { refresh(); }},
        {ITEM(mnuStintFuel), u"Stint Fuel", Check | On | Hidden},
        {ITEM(mnuIncludeSessionSummary), u"Include Session Summary", Check, summary},
        {},
        {ITEM(mnuCustomQuery), u"Custom Query", [this] { setCustomQuery(m_sql); }},
        {ITEM(mnuTopLapsFilter), u"Top Laps Filter", [this] { TopLapsFilter(); }},
        {ITEM(mnuP2PLaps), Filters[0].name, filter},
        {ITEM(mnuNonP2PLaps), Filters[1].name, filter},
        {ITEM(mnuGreenLaps), Filters[2].name, filter},
        {ITEM(mnuNonGreenLaps), Filters[3].name, filter},
        {},
        {&mnuSavelayout, "Savelayout1", u"Save layout"},
        {&mnuLoadLayout, "LoadLayout1", u"Load Layout"},
        &mnuSetFont,
        &mnuDocking,
    });
}

// The units can have changed since the menu was built, so the caption is chosen each time it
// opens.
void TfrmTimeCard::ppmMenuPopup()
{
    GridWindow::ppmMenuPopup();
    mnuMPG.setCaption(ShownSession().MetricUnits ? u"L/100Km"_qs : u"MPG"_qs);
}

// Settings

/// All cards have one place and one font in the settings.
void TfrmTimeCard::keepLook(const SettingsSection &section)
{
    if (section.isSaving() || isHidden()) // open ones would lie on each other
        keepPlace(section, *this);
    QFont own = font();
    if (QString family = own.family(); section.keep(u"Font"_qs, family)) {
        own.setFamily(family);
        setFont(own);
    }
    keepFont(section, *this);
}

// A hidden card, or the model, gets its look and checks but neither docking, columns nor rows.
// newCard() relies on this and docks the card itself when its place is settled.
void TfrmTimeCard::LoadSettings(const SettingsFile &settings)
{
    keepLook(SettingsSection::loading(settings, u"F6"_qs));
    LoadMenuChecks(ppmMenu.root, settings, name());
    // Follows what is shown, whatever was saved: the text of a query isn't kept in the settings.
    mnuCustomQuery.setChecked(m_result != nullptr);
    if (Tag < 0 || isHidden())
        return;
    LoadDocking(*this, settings);
    resetColumns();
    refreshRows();
}

void TfrmTimeCard::SaveSettings(SettingsFile &settings)
{
    if (Tag >= 0 && isHidden()) // it is closed for good
        return;
    keepLook(SettingsSection::saving(settings, u"F6"_qs));
    settings.setBoolean(name(), u"Docked"_qs, isDocked());
    if (isDocked())
        settings.setText(name(), u"DockSite"_qs, dockSite()->name());
    // The shared section F6 ends up with the state of the card that was saved last, the other one
    // has the card's own.
    for (const QString &section : {u"F6"_qs, name()})
        settings.setBoolean(section, u"Visible"_qs, !isHidden());
    SaveMenuChecks(ppmMenu.root, settings, name());
    settings.save();
}

// The place is taken over if no third card is open, else just the size. With cards 1 and 2 open,
// the model gets the size of card 1 but not its place, so a new card wouldn't cover one of them.
void TfrmTimeCard::takeLookOf(const TfrmTimeCard &other)
{
    const std::vector<TfrmTimeCard *> cards = TimeCards();
    const bool isAlone = std::ranges::none_of(cards, [&](const TfrmTimeCard *card) {
        return card != this && card != &other && !card->isHidden();
    });
    if (isAlone && other.hasPlace())
        setWindowPosition(other.WindowPosition());
    else
        setWindowSize(other.WindowPosition().size());
    setFont(other.font());
    setTextColor(other.textColor());
}

// Both cards have built the same menu, so each item is expected to be found in the other by its
// name.
void TfrmTimeCard::takeOptionsOf(TfrmTimeCard &other)
{
    for (MenuItem *item : ppmMenu.root.items()) {
        if (item->autoCheck)
            item->setChecked(other.ppmMenu.root.findByName(item->name)->isChecked());
    }
}

// The model may not exist, and may be this card itself; there is nothing to pass on then.
void TfrmTimeCard::passOnToNewCards()
{
    if (TfrmTimeCard *model = frmTimeCard(); model && model != this) {
        model->takeLookOf(*this);
        model->takeOptionsOf(*this);
    }
}

void TfrmTimeCard::saveLayout()
{
    passOnToNewCards();
    SettingsFile settings(OwnSettingsFile());
    SaveSettings(settings);
    // The columns of a query aren't written, as the file is read for whole cards. The count keeps
    // a nearly empty grid from replacing a good layout.
    if (!m_result && dbgResults.columnCount() > 2 && !dbgResults.saveColumns(layoutFile()))
        reportFailure("Save settings", u"Could not write "_qs + layoutFile());
}

/// A layout of another track, or of a query, would hide fields for good.
void TfrmTimeCard::loadLayout()
{
    resetColumns();
    // These default columns are the measure for the file and the way back from it. loadColumns()
    // changes the grid, so they are copied first. If the file has the same fields, in whatever
    // order, its columns are taken with the present options applied; if it can't be read or has
    // one field more or less, the defaults return.
    std::vector<TDBGrid::Column> columns = dbgResults.columns();
    if (dbgResults.loadColumns(layoutFile())
        && sortedFields(dbgResults.columns()) == sortedFields(columns))
        columns = withChosenColumns(dbgResults, columnOptions());
    dbgResults.setColumns(columns);
    showTitles();
}

// The order matters: the options are passed on while the card still has them, and endQuery() puts
// the grid back on CardTable before that is emptied. It may also load a layout, so the columns are
// cleared after it. With m_rowsAreOld reset, the card no longer asks for further steps.
void TfrmTimeCard::FormHide()
{
    passOnToNewCards();
    CarList.clear();
    CardCar.clear();
    endQuery();
    CardTable.free();
    dbgResults.setColumns({});
    m_rowsAreOld = false;
    GridWindow::FormHide();
}

// The rows

void TfrmTimeCard::RefreshTimeCard(const QString &cars)
{
    if (cars.isEmpty())
        mnuShowAll.setChecked(true);
    // The first mention of a car keeps its place: 5, 7 and then "7,9" give 5, 7, 9.
    CarList += splitCars(cars);
    CarList.removeDuplicates();
    refreshRows();
}

void TfrmTimeCard::AddCarToTimeCard(const QString &car)
{
    RefreshTimeCard(car);
    show();
}

// Also ends a comparison, by dropping its filter. The rows and the result are just marked here;
// the work is done by fillGrid().
void TfrmTimeCard::refreshRows()
{
    if (Tag < 0)
        return;
    if (CarList.isEmpty())
        mnuShowAll.setChecked(true);
    CardTable.records.setFilter({});
    m_rowsAreOld = m_resultIsOld = true;
    refresh();
}

// Saves first, so that the next new card begins with the changed option.
void TfrmTimeCard::UpdateMenuItem()
{
    saveLayout();
    refreshRows();
}

// The mark is added to and not replaced, or a later change would forget rows that are still
// unfinished. A cleared session makes them old even without Live Update. Options and the team car
// need a repaint but no new rows: with Live Update off, a tick alone does nothing.
void TfrmTimeCard::onChange(Changes changes, int)
{
    if (isHidden())
        return;
    // Compared laps stay until the user refreshes them.
    m_rowsAreOld |= (mnuLiveUpdate.isChecked() && (m_result || !CardTable.records.isFiltered()))
        || changes.testFlag(Change::Cleared);
    if (m_rowsAreOld || changes & (Change::Options | Change::TeamCar))
        refreshSoon();
}

void TfrmTimeCard::fillGrid()
{
    dbgResults.setFixedColor(ColorTitle);
    if (m_rowsAreOld)
        updateRows(QDeadlineTimer(MillisecondsPerStep));
    // Tested again, since updateRows() clears the mark when it got to the end. An update of 40 ms
    // thus takes about three rounds of 15 ms, and a query isn't started on half a table. While one
    // is running, m_resultIsOld stays set and a later round starts the next.
    if (m_rowsAreOld)
        refreshSoon();
    else if (m_resultIsOld && !m_wantedSql.isEmpty() && !m_query.isRunning())
        runQuery();
    showTitles();
    showCaption();
}

void TfrmTimeCard::updateRows(QDeadlineTimer deadline)
{
    const TCardTable::Result result =
        CardTable.update(mnuShowAll.isChecked() ? allCarNumbers() : CarList,
                         {.asSpeeds = mnuShowSpeed.isChecked(),
                          .withInvalid = mnuIncludeInvalid.isChecked(),
                          .withSummary = mnuIncludeSessionSummary.isChecked()},
                         deadline);
    m_rowsAreOld = !result.isComplete;
    // Gathered over all steps of an update; runQuery() resets it.
    m_resultIsOld |= result.hasOtherLaps;
    const TSessionInfo &session = ShownSession();
    m_rowsAsOf =
        u"[%1-%2 %3 at %4]"_qs.arg(session.EventName, TrackRecord.TrackName, session.SessionCode,
                                   FormatSeconds(session.ElapsedSeconds, true, 3));
    // Row filters of a comparison were made for the former laps.
    if (result.hasOtherLaps)
        CardTable.records.setFilter({});
    // The grid stays on the rows of the query until showResult() brings newer ones.
    if (m_result)
        return;
    // The columns must fit the new fields before the rows are shown.
    if (result.hasOtherFields)
        loadLayout();
    showRows(CardTable.records);
}

/// For what needs all of them at once.
void TfrmTimeCard::completeRows()
{
    // Leaves the rows as they are while the card is being worked on, as an update would change the
    // table under that work.
    if (m_rowsAreOld && !isWorkedOn(*this))
        updateRows(QDeadlineTimer::Forever);
}

/// A view of the last row follows the laps that come.
void TfrmTimeCard::showRows(RecordSet &records)
{
    // Must be read before the grid gets the new records. With 20 rows shown before and 10 visible,
    // a top row of 9 follows (9 + 10 >= 19), one of 8 doesn't.
    const bool follows = dbgResults.topRow() + dbgResults.visibleRowCount() >= m_rowsShown - 1;
    dbgResults.setRecords(&records);
    const bool hasGrown = std::exchange(m_rowsShown, dbgResults.rowCount()) < dbgResults.rowCount();
    // Who has sorted by something else looks at the top.
    const auto [field, descending] = dbgResults.sortKey();
    // In these orders, ascending, new laps come at the end.
    if (follows && hasGrown && !descending
        && (field == u"ElapsedTime" || field == u"Lap" || field == u"TOD"))
        dbgResults.setTopRow(m_rowsShown);
}

void TfrmTimeCard::showCaption()
{
    const bool showsAll = mnuShowAll.isChecked();
    QString caption;
    if (isDocked())
        caption = u"Time Card "_qs + (showsAll ? u"for all cars"_qs : CarList.join(u' '));
    else if (showsAll)
        caption = u"Time Card for all cars "_qs + m_rowsAsOf;
    else
        caption = u"Time Card for: %1 %2"_qs.arg(CarList.join(u' '), m_rowsAsOf);
    if (const QString filter = filterName(); !filter.isEmpty())
        caption += u" - "_qs + filter;
    // A query that is run again for new laps isn't mentioned, or the caption would flicker with
    // them.
    if (m_query.isRunning() && m_wantedSql != m_resultSql)
        caption += u" - query running"_qs;
    setWindowTitle(caption);
}

QString TfrmTimeCard::filterName() const
{
    if (!m_result)
        return CardTable.records.isFiltered() ? u"Compared Laps"_qs : QString();
    // A query from filterBy() ends in its condition: "... T1 WHERE OT_Used>0" is told as P2P Laps.
    // One that the user has changed at the end falls through to the names below.
    for (const auto &[name, condition] : Filters)
        if (m_resultSql.endsWith(u" WHERE "_qs + QString::fromUtf16(condition)))
            return QString::fromUtf16(name);
    return m_resultSql.contains(u"SELECT TOP ") ? u"Top Laps"_qs : mnuCustomQuery.caption();
}

// The columns

CardCellOptions TfrmTimeCard::cellOptions() const
{
    // All cars count as several, even if CarList has just one.
    return {.severalCars = CarList.size() > 1 || mnuShowAll.isChecked(),
            .carColorRows = mnuCarColorRows.isChecked(),
            .asSpeeds = mnuShowSpeed.isChecked(),
            .economy = mnuMPG.isChecked()};
}

CardColumnOptions TfrmTimeCard::columnOptions() const
{
    return {.trackSections = mnuTrackSections.isChecked(),
            .trapSections = mnuTrackTrapSections.isChecked(),
            .pitSections = mnuPitSections.isChecked(),
            .logicalSections = mnuLogicalSections.isChecked(),
            .intermediateSections = mnuIntermediateSections.isChecked(),
            .customSections = mnuCustomSections.isChecked(),
            .weather = mnuWeather.isChecked(),
            .engine = mnuEngine.isChecked(),
            .team = mnuTeam.isChecked()};
}

// Built from the records in the grid, so a query gets columns for its own fields.
void TfrmTimeCard::resetColumns()
{
    dbgResults.setColumns(cardColumns(*dbgResults.records(), dbgResults, columnOptions()));
    showTitles();
}

// Titles depend on the options, and each fillGrid() comes by here. The columns are set anew if a
// title differs, which spares the grid the work otherwise.
void TfrmTimeCard::showTitles()
{
    std::vector<TDBGrid::Column> columns = dbgResults.columns();
    bool differs = false;
    for (TDBGrid::Column &column : columns) {
        const QString title = cardTitle(column.field, cellOptions());
        differs |= std::exchange(column.title, title) != title;
    }
    if (differs)
        dbgResults.setColumns(columns);
}

void TfrmTimeCard::saveCsv()
{
    const QString file = dialogs().saveFile({.title = u"Save CSV File"_qs,
                                             .filter = u"CSV files|*.csv|All Files|*.*"_qs,
                                             .extension = u"csv"_qs});
    if (file.isEmpty())
        return;
    // After the dialog, since laps can come while it is open, and a cancelled one costs no update.
    completeRows();
    SaveDataSetToCSV(dbgResults, file);
}
