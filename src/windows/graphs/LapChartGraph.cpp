#include "LapChartGraph.h"

#include "ChartRefreshContext.h"
#include "Dialogs.h"
#include "SettingsFile.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <QScopedValueRollback>

TfrmLapChartGraph::TfrmLapChartGraph()
    : ChartWindow(u"frmLapChartGraph"_qs, u"Graph"_qs),
      mnuClasses(u"mnuClasses"_qs, u"Classes"_qs, u"ClassMenus.ini"_qs)
{
    using enum MenuRow::Kind;
    resize(760, 420);
    editorTitle = u"Lap Chart Editor"_qs;
    mnuClasses.all.name = u"mnuAllClasses"_qs;
    mnuClasses.all.setCaption(u"All Classes"_qs);
    mnuClasses.section = name();
    mnuClasses.otherSection = u"frmMain"_qs;
    mnuClasses.onFilter = [this] { followFilter(); };
    // A chart of a few chosen cars stays one.
    mnuClasses.all.onClick = [this, checkAll = mnuClasses.all.onClick](MenuItem *item) {
        const QScopedValueRollback addsNone(mnuClasses.onFilter, {});
        checkAll(item);
    };
    ppmMenu.build({
        {ITEM(mnuChartEditor), u"Chart Editor", [this] { showChartEditor(); }},
        {ITEM(mnuAddCar), u"Add Car", [this] { AddCar(); }},
        {ITEM(mnuAllCars), u"Add All Cars", [this] { AddAllCars(); }},
        {ITEM(mnuClearAll), u"Clear All", [this] { ClearAllCars(); }},
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes", Check, [this] { followFilter(); }},
        &mnuClasses,
        {ITEM(mnuRefresh), u"Refresh", [this] { refresh(); }},
        {ITEM(mnuPrint), u"Print", [this] { print(); }},
        {},
        {ITEM(mnuCopyImageToClipboard), u"Copy Image To Clipboard\tCtrl+Shift+C",
         [this] { copyImage(); }},
        {ITEM(mnuCopyToClipboard), u"Copy To Clipboard\tCtrl+C", [this] { copyData(); }},
    });
    menus = {&ppmMenu};
    ppmMenu.onPopup = [this] { offerClasses(mnuClasses); };
    setPopupMenu(view(), &ppmMenu);
    view().onClick = [this](const ChartClick &click) {
        if (click.part == ChartClick::Legend && click.button == Qt::LeftButton)
            showChartEditor();
    };
}

void TfrmLapChartGraph::onChange(Changes changes, int)
{
    if (changes & Change::Closing) { // whether or not the user has the other settings saved
        SettingsFile settings(OwnSettingsFile());
        return SaveSettings(settings);
    }
    const bool isOfFeed = !(changes & ~(Change::Laps | Change::Positions));
    if (!isOfFeed || isRace())
        takeNews();
}

void TfrmLapChartGraph::AddToLapChart(const QString &number)
{
    const QString trimmed = number.trimmed();
    if (!m_cars.contains(trimmed))
        m_cars += trimmed;
    chart().look.left = {};
}

void TfrmLapChartGraph::AddCar()
{
    QString answer =
        dialogs().inputBox(u"Car to add to Lap Chart"_qs, u"Car to Add to Lap Chart"_qs, {});
    for (const QString &number : answer.replace(u' ', u',').split(u',', Qt::SkipEmptyParts))
        AddToLapChart(number);
    refresh();
}

CarFilter TfrmLapChartGraph::filter()
{
    offerClasses(mnuClasses);
    return {.excludeOtherClasses = mnuExcludeOtherClasses.isChecked(), .classes = &mnuClasses};
}

/// Whom it leaves out goes, the others come.
void TfrmLapChartGraph::followFilter()
{
    const CarFilter filter = this->filter();
    m_cars.removeIf([&filter](const QString &number) {
        const TCompetitorInfo *car = shownCar(number);
        return car && !filter.passes(*car);
    });
    AddAllCars();
}

void TfrmLapChartGraph::AddAllCars()
{
    const CarFilter filter = this->filter();
    for (int place = 1; place < DisplayOrder().size(); ++place) {
        if (const TCompetitorInfo *car = carAtPlace(DisplayOrder(), place);
            car && filter.passes(*car))
            AddToLapChart(car->Number);
    }
    refresh();
}

void TfrmLapChartGraph::ClearAllCars()
{
    m_cars.clear();
    view().undoZoom();
    refresh();
}

void TfrmLapChartGraph::buildChart()
{
    Chart &chart = this->chart();
    chart.clear();
    chart.title = u"Lap Chart"_qs;
    if (m_cars.isEmpty())
        chart.subtitle = u"Right-click > Add All Cars"_qs;
    chart.bottom = {u"Lap"_qs, ChartAxis::WholeNumber};
    chart.left = {.title = u"Position"_qs, .scale = ChartAxis::WholeNumber, .inverted = true};
    std::vector<const TCompetitorInfo *> cars; // in the order that colours the other graphs, too
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (m_cars.contains(car.Number))
            cars.push_back(&car);
    }
    const CarColors colors = distinctColors(cars, cars);
    const CarFilter filter = this->filter();
    for (const QString &number : m_cars) {
        const TCompetitorInfo *car = shownCar(number);
        // Here the car's colour on the map holds over the one chosen for graphs.
        const bool hasMapColor = car && car->CarColor != DefaultCarColor;
        ChartSeries &series = chart.series.emplace_back(
            ChartSeries{.title = u"Car_"_qs + number,
                        .owner = number,
                        .color = hasMapColor ? car->CarColor : colors.value(car, Black),
                        .lineWidth = 3,
                        .standsOut = isFirstTeamCar(number)});
        if (!car)
            continue;
        for (int lap = 0; const TLapTimes &times : lapsOf(*car)) {
            if (const qint32 place = filter.placeOf(times); place > 0)
                series.points.push_back({double(lap), double(place)});
            ++lap;
        }
    }
}

int TfrmLapChartGraph::tableDecimals() const
{
    return SessionRecord.Decimals;
}
