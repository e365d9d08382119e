#include "GraphAnalysis.h"

#include "ChartBuilders.h"
#include "CheckMarks.h"
#include "Guarded.h"
#include "Numbers.h"
#include "SettingsSection.h"
#include "StartUp.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <map>

namespace {

/// One for all graph windows.
QString sharedTemplate()
{
    return DataFolder + u"PopupGraph.tee"_qs;
}

/// Limits fit one chart only. An end that has none is kept as an empty text.
void keepLimits(const SettingsSection &section, ChartLook &look)
{
    const std::pair<QString, std::optional<double> &> ends[] = {
        {u"LeftMinimum"_qs, look.left.min},
        {u"LeftMaximum"_qs, look.left.max},
        {u"BottomMinimum"_qs, look.bottom.min},
        {u"BottomMaximum"_qs, look.bottom.max}};
    for (const auto &[key, limit] : ends) {
        QString text = limit ? QString::number(*limit, 'f', 9) : QString();
        double value = 0;
        if (section.keep(key, text))
            limit = feedNumber(text, value) ? std::optional(value) : std::nullopt;
    }
}

/// Empty where a kind has none of its own.
QString captionOf(ChartKind kind)
{
    using enum ChartKind;
    static const std::map<ChartKind, QString> captions = {
        {AverageLapTimes, u"Average Laptimes Chart"_qs},
        {Gap, u"Gap Analysis"_qs},
        {GapOnTrack, u"Gap On Track Analysis"_qs},
        {GapToLeader, u"Gap On Track Analysis"_qs},
        {GapToClassLeader, u"Gap On Track Analysis"_qs},
        {LapTimes, u"Laptime Chart"_qs},
        {LapDiff, u"Lap Analysis"_qs},
        {LapSections, u"Lap Analysis"_qs},
        {Section, u"Section Time Chart"_qs},
        {Tow, u"Tow Analysis"_qs}};
    const auto found = captions.find(kind);
    return found == captions.end() ? QString() : found->second;
}

/// Checks the item when no other one of its radio group is.
void checkIfNoOther(MenuItem &item)
{
    const bool isAny = std::ranges::any_of(item.parentItem()->items(), [&](const MenuItem *other) {
        return other->radioGroup == item.radioGroup && other->isChecked();
    });
    if (!isAny)
        item.setChecked(true);
}

} // namespace

TfrmGraphAnalysis::TfrmGraphAnalysis(bool isExtra)
    : ChartWindow(u"frmGraphAnalysis"_qs, u"Graphing Analysis"_qs),
      ppmChart([this](MenuItem *sender) { toggleChartMenuItem(sender); }),
      m_isExtra(isExtra),
      m_caption(windowTitle())
{
    resize(760, 521);
    menus = {&ppmChart};
    setPopupMenu(view(), &ppmChart);
    ppmChart.onPopup = [this] { ppmChartPopup(); };
    view().onClick = [this](const ChartClick &click) { clicked(click); };
    view().onDoubleClick = [this] { showChartEditor(); };
    tmrUpdate.setInterval(30000);
    tmrUpdate.onTimer = [this] { refreshSoon(); };
    connectCommands();
}

void TfrmGraphAnalysis::connectCommands()
{
    GraphMenu &menu = ppmChart;
    menu.mnuBaseLapColor.onClick = [this] { setBaseLapColor(); };
    menu.mnuAddVirtualCar.onClick = [this] { AddVirtualCar(); };
    menu.mnuPause.onClick = [this] { RefreshChart(nullptr); };
    menu.mnuLineWidth.onClick = [this](MenuItem *sender) { setLineWidth(sender); };
    menu.mnuPointSize.onClick = [this](MenuItem *sender) { setPointSize(sender); };
    menu.mnuChartEditor.onClick = [this] { showChartEditor(); };
    menu.mnuSetMinMax.onClick = [this] { SetMinMax(); };
    menu.mnuPrint.onClick = [this] { print(); };
    menu.mnuSaveChartSettings.onClick = [this] { SaveChartSettings(); };
    menu.mnuLoadChartSettings.onClick = [this] { LoadChartSettings(); };
    menu.mnuCopyDataToClipboard.onClick = [this] { copyData(); };
    menu.mnuCopyImageToClipboard.onClick = [this] { copyImage(); };
    menu.mnuSaveCSV.onClick = [this] { saveCsv(); };
    menu.mnuStayOnTop.onClick = menu.mnuHideBorders.onClick = [this] { applyWindowStyle(); };
    menu.mnuDarkMode.onClick = [this](MenuItem *sender) {
        using enum ChartLook::Background;
        chart().look.background = sender->isChecked() ? Black : White;
        RefreshChart(sender);
    };

    const auto edit = [this](qint32 TCompetitorInfo::*value, QString title, QString name) {
        return [=, this] { editCarValue(value, title, name); };
    };
    ppmEditCar.build({
        {ITEM(mnuEditCarColor), u"Color", [this] { editCarColor(); }},
        {ITEM(mnuEditCarLineWidth), u"Line Width",
         edit(&TCompetitorInfo::GraphWidth, u"line width"_qs, u"Line Width"_qs)},
        {ITEM(mnuEditCarShape), u"Shape",
         edit(&TCompetitorInfo::GraphShape, u"Point Shape"_qs, u"Point Shape"_qs)},
        {ITEM(mnuEditCarShapeSize), u"Shape Size",
         edit(&TCompetitorInfo::GraphSize, u"Point Size"_qs, u"Point Size"_qs)},
    });
}

// Settings

QString extraGraphFile(int tag)
{
    return DataFolder + u"Graph_%1.ini"_qs.arg(tag);
}

void TfrmGraphAnalysis::keepOptions(const SettingsSection &section)
{
    section.keep(u"GraphLineWidth"_qs, GraphLineWidth);
    section.keep(u"GraphPointSize"_qs, GraphPointSize);
    section.keep(u"MaxLapsToGraph"_qs, MaxLapsToGraph);
    section.keep(u"Section"_qs, m_section);
    section.other(u"BaseLap"_qs).keep(u"Color"_qs, BaseLapColor);
}

void TfrmGraphAnalysis::LoadSettings(const SettingsFile &settings)
{
    ChartWindow::LoadSettings(settings);

    // The template is that of the window that was saved last.
    ChartLook &look = chart().look;
    look = loadChartTemplate(sharedTemplate()).value_or(look);
    keepLimits(SettingsSection::loading(settings, section()), look);
    if (ppmChart.mnuDarkMode.isChecked())
        look.background = ChartLook::Background::Black;
    else if (look.background == ChartLook::Background::Black)
        look.background = ChartLook::Background::OfTheme;
    if (!ppmChart.mnuLockScale.isChecked())
        look.right = {};
    resetScale();

    ppmChart.mnuStayOnTop.setChecked(staysOnTop());
    ppmChart.mnuHideBorders.setChecked(!isDocked() && borderStyle() == BorderStyle::None);
    toggleChartMenuItem(nullptr);
}

void TfrmGraphAnalysis::SaveSettings(SettingsFile &settings)
{
    ChartWindow::SaveSettings(settings);
    keepLimits(SettingsSection::saving(settings, section()), chart().look);
    if (!saveChartTemplate(chart().look, sharedTemplate()))
        reportFailure("Save settings", u"Could not write "_qs + sharedTemplate());
}

void TfrmGraphAnalysis::applyWindowStyle()
{
    setStaysOnTop(ppmChart.mnuStayOnTop.isChecked());
    setBorderStyle(ppmChart.mnuHideBorders.isChecked() ? BorderStyle::None : BorderStyle::Sizeable);
}

// Refreshing

void TfrmGraphAnalysis::onChange(Changes changes, int)
{
    if (changes & Change::Cleared) {
        view().undoZoom();
        if (m_isExtra)
            SelectedCars.clear(); // marks and options stay, and choose the cars of the next run
    }
    const bool followsLines = ppmChart.mnuCompareCurrentLap.isChecked()
        && (ppmChart.mnuLapDiffAnalysis.isChecked() || ppmChart.mnuLapAnalysis.isChecked());
    if ((changes & Change::Selection) || (m_isExtra && (changes & Change::Cleared)))
        refreshSoon();
    else if (changes != Change::Lines || followsLines)
        takeNews();
}

void TfrmGraphAnalysis::refreshForFeed()
{
    if (!ppmChart.mnuPause.isChecked())
        refreshSoon();
}

void TfrmGraphAnalysis::RefreshChart(const QObject *sender)
{
    updateCaptions();
    if (sender || !ppmChart.mnuPause.isChecked())
        refresh();
}

void TfrmGraphAnalysis::buildChart()
{
    if (ppmChart.mnuCustomCarList.isChecked() && SelectedCars.isEmpty())
        ppmChart.mnuSynchronizeCarList.setChecked(true);
    checkIfNoOther(ppmChart.mnuSynchronizeCarList);
    if (!ppmChart.mnuLockScale.isChecked())
        chart().look.bottom = {};

    GraphOptions options = ppmChart.options(*this);
    options.section = m_section;
    ChartRefreshContext context(chart(), options, m_lineGaps);
    if (options.cars != CarSource::Custom) {
        SelectedCars.clear();
        for (const TCompetitorInfo *car : context.cars)
            SelectedCars += car->Number;
    }
    buildGraph(context);
    showHighlights();
    if (!m_lineGaps.isComplete())
        refreshSoon();
}

int TfrmGraphAnalysis::tableDecimals() const
{
    return SessionRecord.Decimals;
}

void TfrmGraphAnalysis::lookEdited()
{
    const ChartLook &look = chart().look;
    ppmChart.mnuDarkMode.setChecked(look.background == ChartLook::Background::Black);
    if (!look.bottom.isAutomatic())
        ppmChart.mnuLockScale.setChecked(true);
}

// Options

void TfrmGraphAnalysis::toggleChartMenuItem(MenuItem *sender)
{
    GraphMenu &menu = ppmChart;
    if (sender) {
        askFor(*sender);
        if (sender->radioGroup > 0) {
            sender->setChecked(true);
            resetScale();
        }
        if (sender == &menu.mnuGraphAsSpeed) { // limits in seconds mean nothing to speeds
            chart().look.left = chart().look.bottom = {};
            view().undoZoom();
        }
        if (sender == &menu.mnuLeaderOnTop && menu.mnuGapAnalysis.isChecked())
            turnLeftLimits();
        if (sender == &menu.mnuMaxLaps || sender == &menu.mnuSortByLapTimes
            || sender == &menu.mnuLeaderOnTop || sender == &menu.mnuTimeRange)
            view().undoZoom();
        if (sender->parentItem() == &menu.mnuSelectSection)
            m_section = sender->caption();
        if (menu.mnuGapAnalysis.isChecked() && !isRace())
            menu.mnuLapTimeAnalysis.setChecked(true);
    }
    settleChecks();
    menu.showOptionsOfKind();
    offerSections();
    applyCarList(sender);
    tmrUpdate.setEnabled(menu.mnuWeather.isChecked());
    view().setToolTip({});
    RefreshChart(sender);
}

/// Options that depend on others follow them.
void TfrmGraphAnalysis::settleChecks()
{
    GraphMenu &menu = ppmChart;
    checkIfNoOther(menu.mnuLapTimeAnalysis);
    checkIfNoOther(menu.mnuVsLap);
    const ChartKind kind = menu.kind();
    if (kind == ChartKind::Gap)
        checkIfNoOther(menu.mnuvsAverageLap);
    if (kind == ChartKind::Weather)
        menu.mnuvsTimeOfDay.setChecked(true);
    if (kind == ChartKind::LapDiff || kind == ChartKind::LapSections)
        menu.mnuvsLapDistance.setChecked(true);
    menu.mnuExtrapolateLaps.setChecked(ExtrapolateLaps > 0);
    menu.mnuTimeRange.setChecked(TimeRangeStart > 0 || TimeRangeEnd > 0);

    VirtualCars.removeAll(u"L"_qs);
    if (menu.mnuLapBehindLeader.isChecked())
        VirtualCars += u"L"_qs;
    VirtualCars.sort();
}

void TfrmGraphAnalysis::resetScale()
{
    if (ppmChart.mnuLockScale.isChecked())
        return;
    chart().look.left = chart().look.bottom = {};
    view().undoZoom();
}

/// The same gaps, upside down.
void TfrmGraphAnalysis::turnLeftLimits()
{
    AxisLimits &limits = chart().look.left;
    std::swap(limits.min, limits.max);
    for (std::optional<double> *limit : {&limits.min, &limits.max}) {
        if (*limit)
            **limit *= -1;
    }
}

void TfrmGraphAnalysis::offerSections()
{
    if (!ppmChart.needsSection())
        return;
    MenuItem &submenu = ppmChart.mnuSelectSection;
    for (const TSectionData &section : TrackRecord.Sections) {
        const QString &caption = captionOf(section);
        if (!submenu.findByCaption(caption))
            submenu.addChoice(caption, [this](MenuItem *item) { toggleChartMenuItem(item); });
    }
    for (MenuItem *item : submenu.items())
        item->setChecked(item->caption() == m_section);
}

void TfrmGraphAnalysis::ppmChartPopup()
{
    offerSections();
    const QString &ourClass = TeamCarRecord().ClassName;
    ppmChart.mnuMyClass.setCaption(ClassList.size() > 1 && !ourClass.isEmpty()
                                       ? u"My Class (%1)"_qs.arg(ourClass)
                                       : u"My Class"_qs);
}

void TfrmGraphAnalysis::updateCaptions()
{
    if (const QString own = captionOf(ppmChart.kind()); !own.isEmpty())
        m_caption = own;
    setWindowTitle(ppmChart.mnuPause.isChecked() ? m_caption + u" (PAUSED)"_qs : m_caption);
    if (MaxLapsToGraph != 0 || ppmChart.mnuMaxLaps.isChecked())
        ppmChart.mnuMaxLaps.setCaption(u"Max Laps [%1]"_qs.arg(MaxLapsToGraph));
    else
        ppmChart.mnuMaxLaps.setCaption(u"Max Laps"_qs);
    ppmChart.mnuvsSpecificCar.setCaption(CompareCar.isEmpty() ? u"vs Specific Car"_qs
                                                              : u"vs Car #"_qs + CompareCar);
}

/// "My Class" and "Clear All Cars" also set the cars' check marks.
void TfrmGraphAnalysis::applyCarList(const MenuItem *sender)
{
    GraphMenu &menu = ppmChart;
    const auto mark = [](auto isMeant, bool marked) {
        std::vector<TCompetitorInfo *> cars;
        for (TCompetitorInfo &car : CompetitorList)
            if (isMeant(car))
                cars.push_back(&car);
        return setCheckMarks(cars, marked);
    };
    bool isChanged = false;
    if (sender == &menu.mnuClearAllCars) {
        isChanged =
            mark([this](const auto &car) { return SelectedCars.contains(car.Number); }, false);
        SelectedCars.clear();
        menu.mnuSynchronizeCarList.setChecked(true); // another source would bring them back at once
    } else if (menu.mnuMyClass.isChecked() && teamClass() >= 0
               && (sender == &menu.mnuMyClass || SelectedCars.isEmpty())) {
        isChanged = mark([](const auto &car) { return car.ClassIndex == teamClass(); }, true);
    }
    if (isChanged)
        announceInTurn(Change::Selection);
}
