#include "PitWindows.h"

#include "DataFiles.h"
#include "Derived.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "Docking.h"
#include "Flags.h"
#include "Fuel.h"
#include "GridOutput.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "PitStops.h"
#include "PitWindowsChart.h"
#include "ReportTable.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "Vocabulary.h"

#include <QLayout>
#include <QSplitter>

namespace {

constexpr int Margin = 10;

Color markerColor(const TCompetitorInfo &car)
{
    return car.Status.isEmpty() ? Silver : isActive(car) ? Green : hasComeIn(car) ? Red : Black;
}

std::vector<int> cautionLaps()
{
    std::vector<int> laps;
    const TSessionInfo &session = ShownSession();
    const int count = isRace(session) ? std::min(LapChart.size(), session.LeaderLaps + 1) : 0;
    for (int lap = 1; lap < count; ++lap) {
        if (LapChart[lap].size() > 1 && isFlag(LapChart[lap][1].TrackStatus, u"Y"))
            laps.push_back(lap);
    }
    return laps;
}

void changeFuel(const std::function<void()> &change)
{
    changeLiveSession([&] {
        change();
        MarkChanged(Derived::FuelWindows);
    });
    announceChange(Change::Laps);
}

} // namespace

TfrmPitWindows::TfrmPitWindows()
    : ReportWindow(u"frmPitWindows"_qs, u"Pit Windows"_qs),
      sgdPitStops(showTexts()),
      imgPitWindows(*new PitWindowsChart(sgdPitStops))
{
    buildMenu();
    sgdPitStops.setObjectName(u"sgdPitStops"_qs);
    sgdPitStops.setMinimumWidth(200);
    sgdPitStops.setGridLineWidth(0);
    sgdPitStops.setRowCount(1);
    sgdPitStops.movesColumns = false;
    FormatColumns(PitTime + 1);
    sgdPitStops.setFixed(PitFuel, 1);
    sgdPitStops.onMouseDown = [this](int column, int row, Qt::MouseButton) {
        if (row > 0)
            sgdPitStops.select(std::max<int>(column, PitFuel), row);
    };
    sgdPitStops.onDoubleClick = [this](int, int row) {
        if (row > 0)
            SetFuelEconomy(sgdPitStops.text(PitNumber, row));
    };
    setPopupMenu(imgPitWindows, &ppmMenu);

    auto *splitter = add(u"splPitStops"_qs, new QSplitter);
    splitter->setHandleWidth(5);
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(&sgdPitStops);
    splitter->addWidget(&imgPitWindows);
    splitter->setStretchFactor(1, 1);
    layout()->addWidget(splitter);
    resize(1280, 560);
    splitter->resize(size());
    splitter->setSizes({660, 620});

    tmrDisplay.onTimer = [this] { refreshSoon(); };
    tmrDisplay.setInterval(500);
    tmrDisplay.setEnabled(true);
}

void TfrmPitWindows::buildMenu()
{
    using enum MenuRow::Kind;
    mnuClasses.name = u"mnuPitStopClasses"_qs;
    mnuClasses.all.name = u"mnuPitStopsAllClasses"_qs;
    describe({{ITEM(mnuPitStopsMyClass), u"My Class", [this] { showTeamClassOnly(mnuClasses); }}});
    mnuClasses.add(mnuPitStopsMyClass);
    ppmMenu.build({
        {ITEM(mnuDrawAllPitStops), u"Draw All PitStops", Check | On, option},
        {ITEM(mnuDrawTireType), u"Draw Tire Type", Check | On, option},
        {ITEM(mnuDrawDriver), u"Draw Driver", Check, option},
        {ITEM(mnuDrawPitLap), u"Pit Lap #", Check, option},
        {ITEM(mnuIncludeStintlength), u"Include Stint length", Check | On, option},
        {ITEM(mnuShowAllPitWindows), u"Show All Cars", Check | On, option},
        {ITEM(mnuUseIndividualMaxLaps), u"Individual Max Laps", Check | On, option},
        {ITEM(mnuShadeRows), u"Shade Rows", Check | On, option},
        {ITEM(mnuFullName), u"Full Name", Check | On, option},
        &mnuCarColorRows,
        {ITEM(mnuPitWindowsExcludeOtherClasses), u"Exclude Other Classes", Check | On, option},
        &mnuClasses,
        {ITEM(mnuZoomInPitWindows), u"Zoom In", Check, option},
        {},
        &mnuSetFont,
        {ITEM(mnuCopyCharttoClipboard), u"Copy Chart to Clipboard",
         [this] { CopyImageToClipboard(this); }},
        {&mnuCopyToClipboard, "mnuCopyTabletoClipboard", u"Copy Table to Clipboard\tCtrl+C"},
        &mnuDocking,
        {},
        {ITEM(mnuDeletePitStop), u"Delete Pit Stop", [this] { DeletePitStop(); }},
        {ITEM(mnuDeleteLastPitStops), u"Delete Last PitStops", [this] { deleteLastPitStops(); }},
        {ITEM(mnuSetMinimumPitStopTime), u"Set Minimum Pit Stop Time",
         [this] { SetMinimumPitStopTime(); }},
        {ITEM(mnuRecalculate), u"Recalculate Current Stint", [this] { RecalculatePitWindows(); }},
    });
}

void TfrmPitWindows::LoadSettings(const SettingsFile &settings)
{
    // The font may be another one: titles and texts are measured anew.
    m_widths.clear();
    ClearStringGrid(sgdPitStops);
    ReportWindow::LoadSettings(settings);
    DockSite *site = DockSite::byName(u"pgMaster"_qs, *this);
    if (site && !settings.hasKey(section(), u"Docked"_qs) && !isVisible() && !isDocked())
        dockInto(*site);
}

void TfrmPitWindows::updateItems()
{
    // The rows go on moving behind the menu: what it is for is told now.
    const TCompetitorInfo *car = shownCar(sgdPitStops.text(PitNumber, sgdPitStops.selectedRow()));
    const int older = std::max(0, sgdPitStops.selectedColumn() - PitStop) / 2;
    const bool hasStop = car && older < car->PitStopList.size();
    m_chosenStop = {};
    if (hasStop)
        m_chosenStop = {car->Number, car->PitStopList[car->PitStopList.size() - 1 - older].Lap};
    mnuDeletePitStop.setEnabled(hasStop && !ReplayState.Active);
}

// The fill

std::vector<const TCompetitorInfo *> TfrmPitWindows::listedCars(const CarFilter &filter)
{
    if (!(ShownSession().TrackLength > 0))
        return {};
    const TArrayOfScoreboard &order = DisplayOrder();
    std::vector<const TCompetitorInfo *> cars;
    for (int place = 1; place < order.size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(order, place);
        if (car && filter.passes(*car))
            cars.push_back(car->Position == place && !hasNoPlace(car->Number) ? car : nullptr);
    }
    if (cars.empty() && order.size() > 1)
        mnuShowAllPitWindows.setChecked(true);
    return cars;
}

void TfrmPitWindows::fillGrid()
{
    const CarFilter filter{.showAll = mnuShowAllPitWindows.isChecked(),
                           .withTeamCars = true,
                           .excludeOtherClasses = mnuPitWindowsExcludeOtherClasses.isChecked(),
                           .classes = &mnuClasses};
    explain(filter);
    const std::vector<const TCompetitorInfo *> cars = listedCars(filter);
    int stops = 1;
    for (const TCompetitorInfo *car : cars)
        stops = std::max(stops, car ? car->PitStopList.size() : 0);
    sgdPitStops.setRowCount(int(cars.size()) + 1);
    FormatColumns(PitStop + 2 * stops);
    setRowHeight();

    const RowOptions options{mnuShadeRows.isChecked(), mnuCarColorRows.isChecked()};
    std::vector<CarBars> bars;
    for (const TCompetitorInfo *car : cars) {
        const int row = int(bars.size()) + 1;
        const RowLook colors = rowLook(car, row, options);
        const Color background = isShadedRow(row) ? ColorToRGB(ColorShaded) : themeColors().cell;
        if (!car) {
            fillRow(row, {}, colors);
            bars.push_back({.background = background, .lap = -Limits::Laps});
            continue;
        }
        const FuelPlan plan =
            isRace() ? fuelPlan(*car, mnuUseIndividualMaxLaps.isChecked()) : FuelPlan();
        fillRow(row,
                pitRow(*car, plan, {mnuFullName.isChecked(), mnuIncludeStintlength.isChecked()}),
                colors);
        bars.push_back(barsOf(*car, plan, colors));
        bars.back().background = background;
    }
    showChart(std::move(bars));
}

/// Fuel counts in miles.
QString TfrmPitWindows::feedNote() const
{
    return DisplayOrder().size() > 1 && !(ShownSession().TrackLength > 0)
        ? u"The feed tells no track length: set it in Configuration > Pit Stops and Fuel"_qs
        : missingLinesNote();
}

void TfrmPitWindows::fillRow(int row, const PitRow &cells, const RowLook &colors)
{
    for (int column = 0; column < sgdPitStops.columnCount(); ++column) {
        const QString text = cells.texts.value(column);
        CellLook look = column == PitNumber ? colors.identityLook() : colors.look;
        if (look.background == CellLook::Unset)
            look.background = WindowColor; // also in the fixed columns
        look.alignment = column < PitName ? Qt::AlignHCenter
            : column == PitName           ? Qt::AlignLeft
                                          : Qt::AlignRight;
        const bool isPlan = column == PitFuel || column == PitNext;
        const bool isStop = column == PitStop || column == PitTime;
        look.italic = isPlan;
        if ((isPlan && cells.isOutOfFuel) || (isStop && cells.isStopping))
            look.text = Red;
        else if (isPlan)
            look.text = Blue;
        // In plain and shaded rows alike: another shade would seem to mean something.
        const bool isPlain = look.background == WindowColor || look.background == ColorShaded;
        look.text = readableText(
            {.background = isPlain ? ColorShaded : look.background, .text = look.text});
        const bool isNew = text != sgdPitStops.text(column, row);
        sgdPitStops.setCell(column, row, text, look);
        const int width = isNew ? sgdPitStops.contentWidth(column, row) + Margin : 0;
        int &given = m_widths[size_t(column)];
        if (width > given && sgdPitStops.columnWidth(column) == given)
            sgdPitStops.setColumnWidth(column, given = width);
    }
}

void TfrmPitWindows::FormatColumns(int count)
{
    sgdPitStops.setColumnCount(count);
    for (int column = 0; column < count; ++column) {
        const QString title = pitColumnTitle(column);
        sgdPitStops.setCell(column, 0, title, titleLook());
        if (column < int(m_widths.size()))
            continue;
        const QString sample = column < PitName ? u"XX"_qs : title;
        m_widths.push_back(sgdPitStops.textWidth(sample) + Margin);
        sgdPitStops.setColumnWidth(column, m_widths.back());
    }
}

void TfrmPitWindows::setRowHeight()
{
    const int text = sgdPitStops.textHeight();
    const bool isDouble =
        mnuDrawDriver.isChecked() && sgdPitStops.height() >= 2 * text * sgdPitStops.rowCount();
    sgdPitStops.setDefaultRowHeight(isDouble ? 2 * text : text + 4);
}

CarBars TfrmPitWindows::barsOf(const TCompetitorInfo &car, const FuelPlan &plan,
                               const RowLook &colors) const
{
    const QString &flag = ShownSession().TrackStatus;
    const bool showsLastLap = !flag.isEmpty() && !isCold(flag)
        && mnuUseIndividualMaxLaps.isChecked() && car.ProjectedLapsToGo > 0;
    const Color teamColor = colors.isFirstTeamCar ? TeamCarColor : HighlightColor;
    return {.number = car.Number,
            .windowColor = colors.isTeamCar ? teamColor : themeColors().fixed,
            .stintColor = hasOwnColors(car) ? car.CarColor : themeColors().cell,
            .stints = stintBars(car, mnuDrawAllPitStops.isChecked()),
            .windows = plan.windows,
            .lap = hasNotBeenOut(car) ? 0 : car.CurrentLap,
            .markerColor = markerColor(car),
            .lastLap = showsLastLap ? car.Laps + car.ProjectedLapsToGo : 0};
}

void TfrmPitWindows::showChart(std::vector<CarBars> cars)
{
    const bool withPast = mnuDrawAllPitStops.isChecked() || mnuDrawTireType.isChecked();
    imgPitWindows.show({.axis = lapAxis(withPast, mnuZoomInPitWindows.isChecked()),
                        .cautionLaps = cautionLaps(),
                        .tires = mnuDrawTireType.isChecked(),
                        .drivers = mnuDrawDriver.isChecked(),
                        .stopLaps = mnuDrawPitLap.isChecked(),
                        .stintLengths = mnuIncludeStintlength.isChecked(),
                        .alternateTires = ColorAlternateTires},
                       std::move(cars));
}

// Commands

void TfrmPitWindows::SetFuelEconomy(const QString &number)
{
    const QString car = number; // the row may get another one while the user is asked
    const TCompetitorInfo *shown = shownCar(car);
    if (!shown)
        return;
    struct Figure
    {
        QString key, prompt;
        double value;
    };
    Figure figures[] = {
        {u"Green"_qs, u"Miles per gallon under green"_qs, shown->GreenFuelEconomy},
        {u"Yellow"_qs, u"Miles per gallon under yellow"_qs, shown->YellowFuelEconomy},
        {u"Capacity"_qs, u"Gallons in a full tank"_qs, shown->FuelCapacity}};
    for (Figure &figure : figures) {
        QString answer = fixedText(figure.value, 7, 3);
        if (!dialogs().inputQuery(u"Fuel Economy of Car #"_qs + car, figure.prompt, answer)
            || !userNumber(answer.trimmed(), figure.value) || !(figure.value > 0))
            return;
    }
    SettingsFile file(DataFolder + u"FuelEconomy.ini"_qs);
    for (const Figure &figure : figures)
        file.setNumber(u"Car_"_qs + car, figure.key, figure.value);
    updateDataFile(file);
    changeFuel([&] {
        if (TCompetitorInfo *live = liveCar(car))
            getFuelEconomy(*live);
    });
}

void TfrmPitWindows::DeletePitStop()
{
    const auto [number, lap] = m_chosenStop;
    if (!liveCar(number)
        || dialogs().ask({u"Delete Pit Stop of Car #%1 on Lap %2?"_qs.arg(number).arg(lap)})
            != Answer::Yes)
        return;
    changeFuel([&] {
        if (TCompetitorInfo *live = liveCar(number))
            dropPitStop(*live, lap);
    });
}

void TfrmPitWindows::deleteLastPitStops()
{
    if (dialogs().ask({u"Delete Last Non-Green Pit Stop for all active cars."_qs}) != Answer::Yes)
        return;
    changeFuel([] {
        for (TCompetitorInfo &car : CompetitorList) {
            const int lap = lastRefuelling(car);
            if (lap > 0 && (isActive(car) || isInPits(car))
                && !isFlag(car.LapList[lap].TrackStatus, u"G"))
                deleteRefuelling(car, lap);
        }
    });
}

void TfrmPitWindows::SetMinimumPitStopTime()
{
    if (!askForTime(
            u"Minimum Pit Lane Time for Pit Stop"_qs,
            u"Enter minimum Pit Lane Time for Pit Stop, stops less than this will not reset fuel"_qs,
            MinimumPitStopTime,
            fixedText(inSeconds(MinimumPitStopTime), 6, SessionRecord.Decimals)))
        return;
    changeFuel(bookFuelOfAllCars);
}

void TfrmPitWindows::RecalculatePitWindows()
{
    changeFuel([] {
        for (TCompetitorInfo &car : CompetitorList)
            getFuelEconomy(car);
    });
}
