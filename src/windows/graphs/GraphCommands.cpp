// What a graph window asks its user, and what it does for the mouse. Cancel changes nothing.

#include "GraphAnalysis.h"

#include "ChartRefreshContext.h"
#include "ChartTexts.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "Numbers.h"
#include "Registry.h"
#include "SettingsFile.h"
#include "ShownCars.h"
#include "StartUp.h"
#include "TimeText.h"
#include "ToolTips.h"
#include "TypedTime.h"

#include <QToolTip>

namespace {

const QString TemplateFiles = u"Chart Template|*.tee|All Files|*.*"_qs;

QString askText(const QString &title, const QString &prompt, const QString &proposed)
{
    return dialogs().inputBox(title, prompt, proposed).trimmed();
}

/// False when the answer is no integer; the value then stays.
bool askInteger(const QString &title, const QString &prompt, qint32 &value)
{
    return toInteger(askText(title, prompt, QString::number(value)), value);
}

/// The same, and the user is told.
bool insistOnInteger(const QString &title, const QString &prompt, qint32 &value)
{
    const QString answer = askText(title, prompt, QString::number(value));
    if (toInteger(answer, value))
        return true;
    dialogs().message(u"Invalid integer:%1. Please try again."_qs.arg(answer));
    return false;
}

std::optional<double> askNumber(const QString &title, const QString &prompt, double proposed)
{
    double value = 0;
    return userNumber(askText(title, prompt, plainNumber(proposed)), value) ? std::optional(value)
                                                                            : std::nullopt;
}

QString timeText(double seconds)
{
    return FormatSeconds(seconds, false, 3);
}

/// A time of day, in seconds; an empty answer is 0.
std::optional<double> askTime(const QString &title, const QString &prompt, double proposed)
{
    const QString answer = askText(title, prompt, timeText(proposed));
    return answer.isEmpty() ? std::optional(0.0) : typedHours(answer);
}

} // namespace

// Values that options need

void TfrmGraphAnalysis::askFor(const MenuItem &option)
{
    const GraphMenu &menu = ppmChart;
    if (&option == &menu.mnuvsAverageLap) {
        askAverageLap();
    } else if (&option == &menu.mnuvsSpecificCar) {
        CompareCar = askText(u"Compare Car"_qs, u"Compare Car"_qs, CompareCar);
    } else if (&option == &menu.mnuBaseLapSpecificLap) {
        const QString car = askText(u"Base Lap Car Number"_qs,
                                    u"Base Lap Car Number: "_qs + BaseLapCar, BaseLapCar);
        askInteger(u"Base Lap Lap Number"_qs, u"Base Lap Lap Number: %1"_qs.arg(BaseLapNumber),
                   BaseLapNumber);
        BaseLapCar = car;
    } else if (&option == &menu.mnuCompareSpecificLap) {
        askInteger(u"Compare Lap Lap Number"_qs,
                   u"Compare Lap Lap Number: %1"_qs.arg(CompareLapNumber), CompareLapNumber);
    } else if (&option == &menu.mnuMaxLaps && option.isChecked()) {
        insistOnInteger(u"Laps to Graph"_qs, u"Number of Laps to Graph"_qs, MaxLapsToGraph);
    } else if (&option == &menu.mnuExtrapolateLaps) {
        askInteger(u"Extrapolate laps"_qs,
                   u"Enter number of laps to extrapolate (zero to disable)"_qs, ExtrapolateLaps);
    } else if (&option == &menu.mnuTimeRange) {
        askTimeRange();
    } else if (&option == &menu.mnuCustomCarList) {
        EditCarList();
    }
}

/// False for an answer that is no number.
bool TfrmGraphAnalysis::askAverageLap()
{
    const QString answer =
        askText(u"Set Average Laptime"_qs, u"Average Laptime to use. Enter 0 to reset."_qs,
                fixedText(inSeconds(UserAverageLap), 15, SessionRecord.Decimals));
    double seconds = 0;
    if (!userNumber(answer, seconds))
        return false;
    UserAverageLap = std::max(0ms, durationOf(seconds));
    return true;
}

void TfrmGraphAnalysis::askTimeRange()
{
    const QString title = u"Time Range to Graph"_qs, prompt = u"Enter %1 Time Of Day to graph"_qs;
    const std::optional<double> start = askTime(title, prompt.arg(u"minimum"_qs), TimeRangeStart);
    TimeRangeEnd = askTime(title, prompt.arg(u"maximum"_qs), TimeRangeEnd).value_or(TimeRangeEnd);
    TimeRangeStart = start.value_or(TimeRangeStart);
}

void TfrmGraphAnalysis::EditCarList()
{
    QString answer = dialogs().inputBox(u"Edit List of Cars to Graph"_qs,
                                        u"Enter comma delimited list of cars to graph"_qs,
                                        SelectedCars.join(u','));
    SelectedCars = answer.simplified().replace(u' ', u',').split(u',', Qt::SkipEmptyParts);
}

// Commands

void TfrmGraphAnalysis::AddVirtualCar()
{
    const QString car = HighlightedSeries.isEmpty()
        ? askText(u"Virtual Car Offset, Select Car"_qs, u"Enter # of Car to Offset."_qs, {})
        : highlightedCar();
    if (car.isEmpty() || car.contains(u'-'))
        return;
    const QString answer =
        askText(u"Virtual Car Offset to #"_qs + car,
                u"Offset in seconds (0 or blank to clear), L=lap down:"_qs, u"0"_qs);
    if (answer.compare(u"L", Qt::CaseInsensitive) == 0)
        VirtualCars += car + u'L';
    else if (answer.isEmpty() || answer == u"0")
        VirtualCars.removeIf([&](const QString &entry) {
            return entry.startsWith(car + u'G') || entry.startsWith(car + u'L');
        });
    else if (double seconds = 0; userNumber(answer, seconds))
        VirtualCars += car + u'G' + answer;
    VirtualCars.sort();
    RefreshChart(this);
}

void TfrmGraphAnalysis::setLineWidth(MenuItem *sender)
{
    if (!sender
        || insistOnInteger(u"Set Graph Line Width"_qs, u"Graph Line Width"_qs, GraphLineWidth))
        RefreshChart(this);
}

void TfrmGraphAnalysis::setPointSize(MenuItem *sender)
{
    if (!sender || askInteger(u"Graph Point Size"_qs, u"Graph Point Size"_qs, GraphPointSize))
        RefreshChart(this);
}

void TfrmGraphAnalysis::setBaseLapColor()
{
    const std::optional<Color> color = dialogs().color(BaseLapColor);
    if (!color)
        return;
    BaseLapColor = *color;
    SettingsFile settings(OwnSettingsFile());
    settings.setInteger(u"BaseLap"_qs, u"Color"_qs, BaseLapColor);
    settings.save();
    RefreshChart(this);
}

void TfrmGraphAnalysis::LoadChartSettings()
{
    const QString file = dialogs().openFile({.filter = TemplateFiles, .extension = u"tee"_qs});
    if (file.isEmpty())
        return;
    const std::optional<ChartLook> look = loadChartTemplate(file);
    if (!look)
        return dialogs().message(file + u" is no chart template."_qs);
    chart().look = *look;
    chart().look.bottom = chart().look.left = {};
    view().undoZoom();
    lookEdited();
    RefreshChart(this);
}

void TfrmGraphAnalysis::SaveChartSettings()
{
    const QString file = dialogs().saveFile({.filter = TemplateFiles, .extension = u"tee"_qs});
    if (!file.isEmpty() && !saveChartTemplate(chart().look, file))
        dialogs().message(u"Can't write "_qs + file);
}

// Limits of the axes

void TfrmGraphAnalysis::SetMinMax()
{
    const ChartCanvas::Zoom &zoom = view().canvas().zoom;
    const AxisRange now = zoom.left.value_or(
        chart().verticalRange(false, zoom.bottom.value_or(chart().bottomRange())));
    const bool isGap = ppmChart.mnuGapAnalysis.isChecked();
    const bool isSpeed =
        ppmChart.mnuLapTimeAnalysis.isChecked() && ppmChart.mnuGraphAsSpeed.isChecked();
    const bool isFlipped = isGap && ppmChart.mnuLeaderOnTop.isChecked(); // large gaps lie below
    const QString what = isGap ? u"Gap"_qs : isSpeed ? u"Speed"_qs : u"LapTime"_qs;
    const auto ask = [&](const char16_t *end, QChar sign, double bound, double proposed) {
        const QString title = u"%1 %2 to Display"_qs.arg(QStringView(end), what);
        return askNumber(title, u"%1 (%2%3), 0 to reset."_qs.arg(title, sign, plainNumber(bound)),
                         proposed);
    };
    std::optional<double> max = ask(u"Maximum", isGap ? u'<' : u'>', isGap ? now.max : now.min,
                                    isFlipped ? now.min : now.max);
    std::optional<double> min = !max
        ? max
        : ask(u"Minimum", isGap ? u'>' : u'<', isGap ? now.min : now.max,
              isFlipped ? now.max : now.min);
    if (!min)
        return;
    if (isFlipped)
        std::swap(min, max);
    if (*max == 0)
        max.reset();
    if (*min == 0 || (max && *min >= *max))
        min.reset();
    chart().look.left = {min, max};
    view().canvas().zoom.left.reset();
    RefreshChart(this);
}

void TfrmGraphAnalysis::askBottomLimits()
{
    AxisLimits &limits = chart().look.bottom, &ofChart = chart().bottom.limits;
    const AxisLimits former = std::exchange(limits, {}), formerOfChart = std::exchange(ofChart, {});
    const AxisRange whole = chart().bottomRange();
    limits = former;
    ofChart = formerOfChart;

    const bool isTime = chart().bottom.isTime();
    const auto ask = [isTime](const char16_t *end, QChar sign, double bound, double proposed) {
        const QString title =
            u"%1 %2 to Display"_qs.arg(QStringView(end), isTime ? u"Time"_qs : u"Lap"_qs);
        const QString prompt = u"%1 (%2%3)"_qs.arg(
            title, sign, isTime ? timeText(bound * SecondsPerDay) : plainNumber(bound));
        if (!isTime)
            return askNumber(title, prompt, proposed);
        const std::optional<double> seconds = askTime(title, prompt, proposed * SecondsPerDay);
        return seconds ? std::optional(*seconds / SecondsPerDay) : std::nullopt;
    };
    const std::optional<double> min = ask(u"Minimum", u'<', whole.max, whole.min);
    const std::optional<double> max = min ? ask(u"Maximum", u'>', *min, whole.max) : min;
    if (!max)
        return;
    // The proposed maximum is rounded, and may have grown by that.
    const double highest = whole.max + (isTime ? 0.001 / SecondsPerDay : 0.001);
    const auto isLimit = [highest](double value) { return value != 0 && value <= highest; };
    limits = ofChart = {}; // the chart's own would hold over the user's
    if (isLimit(*max))
        limits = {isLimit(*min) && *min < *max ? min : std::nullopt, max};
    ppmChart.mnuLockScale.setChecked(!limits.isAutomatic());
    view().undoZoom();
    view().chartChanged();
}

// The mouse

void TfrmGraphAnalysis::clicked(const ChartClick &click)
{
    const bool isRight = click.button == Qt::RightButton;
    const bool editsCar = isRight && click.part == ChartClick::Legend;
    setPopupMenu(view(), editsCar ? &ppmEditCar : &ppmChart);
    // The keys are those of the chart's menu again, once this one is open.
    QTimer::singleShot(0, this, [this] { setPopupMenu(view(), &ppmChart); });
    if (editsCar)
        HighlightSeries({ChartClick::Legend, click.series});
    if (isRight)
        return;

    switch (click.part) {
    case ChartClick::Legend:
        if (click.keys & Qt::ControlModifier)
            showChartEditor();
        else if (chart().series.size() > 1)
            HighlightSeries(click);
        break;
    case ChartClick::Series:
        HighlightSeries(click);
        break;
    case ChartClick::LeftAxis:
        SetMinMax();
        break;
    case ChartClick::BottomAxis:
        askBottomLimits();
        break;
    case ChartClick::Title:
        if (ppmChart.mnuGapAnalysis.isChecked() && ppmChart.mnuvsAverageLap.isChecked()) {
            if (!askAverageLap())
                dialogs().message(u"Invalid number. Please try again."_qs);
            RefreshChart(this);
        }
        break;
    case ChartClick::Nothing:
        break;
    }
}

/// With Shift, one more series is highlighted, or one fewer.
void TfrmGraphAnalysis::HighlightSeries(const ChartClick &click)
{
    const ChartSeries &series = chart().series[size_t(click.series)];
    if (!(click.keys & Qt::ShiftModifier))
        m_highlighted.clear();
    HighlightedSeries.clear();
    QString hint;
    if (!m_highlighted.removeAll(series.name())) {
        m_highlighted += HighlightedSeries = series.name();
        hint = u'#' + series.title;
    }
    if (click.point >= 0 && !hint.isEmpty()) {
        const ChartPoint &point = series.points[size_t(click.point)];
        hint += u" (%1,%2)"_qs.arg(axisText(chart().bottom, point.x),
                                   plainNumber(point.y, tableDecimals()));
        QToolTip::showText(QCursor::pos(), forToolTip(hint), &view());
    }
    view().setToolTip(forToolTip(hint));
    showHighlights();
    view().chartChanged();
}

void TfrmGraphAnalysis::showHighlights()
{
    for (ChartSeries &series : chart().series)
        series.highlighted = m_highlighted.contains(series.name());
    if (std::ranges::none_of(chart().series, &ChartSeries::highlighted))
        HighlightedSeries.clear();
}

// The look of one car

QString TfrmGraphAnalysis::highlightedCar() const
{
    const auto series = std::ranges::find(chart().series, HighlightedSeries, &ChartSeries::name);
    return series == chart().series.end() ? QString() : series->owner;
}

void TfrmGraphAnalysis::editCarColor()
{
    const QString number = highlightedCar();
    if (!liveCar(number))
        return;
    const auto series = std::ranges::find(chart().series, HighlightedSeries, &ChartSeries::name);
    if (const std::optional<Color> color = dialogs().color(chart().colorOf(*series)))
        setCarLook(number, &TCompetitorInfo::GraphColor, *color);
}

void TfrmGraphAnalysis::editCarValue(qint32 TCompetitorInfo::*field, const QString &title,
                                     const QString &name)
{
    const QString number = highlightedCar();
    const TCompetitorInfo *car = liveCar(number);
    if (!car)
        return;
    qint32 value = car->*field;
    if (askInteger(u"Set Car #%1 %2."_qs.arg(number, title),
                   u"Enter %1. Enter -1 to use default."_qs.arg(name), value))
        setCarLook(number, field, value);
}

/// The car is looked up anew: the feed ran on while the user was asked.
void TfrmGraphAnalysis::setCarLook(const QString &number, qint32 TCompetitorInfo::*field,
                                   qint32 value)
{
    changeLiveSession([&] {
        if (TCompetitorInfo *car = liveCar(number)) {
            car->*field = value;
            SaveCarColors(*car);
        }
    });
    // Neither the chart editor's choice nor the highlight is to hide what was just chosen.
    chart().look.series.remove(HighlightedSeries);
    m_highlighted.clear();
    RefreshChart(this);
}
