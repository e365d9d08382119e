#include "ChartRefreshContext.h"

#include "DateTimes.h"
#include "Flags.h"
#include "Moments.h"
#include "NamedColors.h"
#include "Rivals.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Theme.h"

#include <cmath>

namespace {

bool isWanted(const TCompetitorInfo &car, CarSource source)
{
    if (source == CarSource::All)
        return !car.ClassName.isEmpty() && isRaceCar(car);
    if (source == CarSource::MyClass && teamClass() >= 0)
        return car.ClassIndex == teamClass();
    return source == CarSource::OnTrack ? isActive(car) : car.Selected;
}

std::vector<const TCompetitorInfo *> carsToChart(const GraphOptions &options)
{
    std::vector<const TCompetitorInfo *> cars;
    if (options.cars != CarSource::Custom) {
        for (const TCompetitorInfo &car : DisplayCompetitors()) {
            if (isWanted(car, options.cars))
                cars.push_back(&car);
        }
        return cars;
    }
    for (const QString &number : options.SelectedCars) {
        const TCompetitorInfo *car = shownCar(number);
        if (car && std::ranges::find(cars, car) == cars.end())
            cars.push_back(car);
    }
    return cars;
}

/// -1 for a car with a colour of its own.
qint64 paletteColorOf(const TCompetitorInfo &car)
{
    if (car.GraphColor >= 0 || car.CarColor != DefaultCarColor || Palette.isEmpty())
        return -1;
    const size_t key = car.TransponderID >= 0 ? size_t(car.TransponderID) : qHash(car.Number, 0);
    return qint64(key % size_t(Palette.size()));
}

/// The colour that a car has in every chart where no other one looks like it.
Color graphColorOf(const TCompetitorInfo &car)
{
    if (const qint64 place = paletteColorOf(car); place >= 0)
        return Palette[place];
    return car.GraphColor >= 0 ? car.GraphColor : car.CarColor;
}

/// Whether two lines can be told apart. The eye sees green best, and blue beside red the less.
bool areDistinct(Color one, Color other)
{
    constexpr double LeastDistance = 140; // of 765
    const QColor a = toQColor(one), b = toQColor(other);
    const double red = (a.red() + b.red()) / 512.0;
    const auto square = [](double difference) { return difference * difference; };
    return (2 + red) * square(a.red() - b.red()) + 4 * square(a.green() - b.green())
        + (3 - red) * square(a.blue() - b.blue())
        >= square(LeastDistance);
}

using Cars = std::vector<const TCompetitorInfo *>;

/// Each car without a colour takes the next one of the palette that looks like none of the others'.
void shareOutPalette(CarColors &colors, const Cars &cars)
{
    std::vector<Color> taken;
    for (const TCompetitorInfo *car : cars)
        if (colors.contains(car))
            taken.push_back(colors[car]);
    for (const TCompetitorInfo *car : cars) {
        if (colors.contains(car))
            continue;
        const qint64 own = paletteColorOf(*car);
        for (qint64 step = 0; step < Palette.size(); ++step) {
            const Color color = Palette[(own + step) % Palette.size()];
            if (std::ranges::all_of(taken, [&](Color it) { return areDistinct(it, color); })) {
                taken.push_back(colors[car] = color);
                break;
            }
        }
    }
}

/// Those that come and go on the track are told apart from all cars: each keeps its colour.
Cars carsToTellApart(const Cars &charted, CarSource source)
{
    if (source != CarSource::OnTrack)
        return charted;
    Cars all;
    for (const TCompetitorInfo &car : DisplayCompetitors())
        all.push_back(&car);
    return all;
}

/// A server that tells no crossings tells no gaps either.
bool hasKnownGap(const TCompetitorInfo &car)
{
    return std::ranges::any_of(car.LapList,
                               [](const TLapTimes &lap) { return lap.GapOnTrack > 0; });
}

} // namespace

std::span<const TLapTimes> lapsOf(const TCompetitorInfo &car)
{
    return {car.LapList.begin(), size_t(std::clamp(car.Laps + 1, 0, car.LapList.size()))};
}

const TLapTimes *lapOf(const TCompetitorInfo &car, qint64 number)
{
    return number <= car.Laps && car.LapList.has(number) ? &car.LapList[number] : nullptr;
}

const TSectionTimes *sectionOf(const TLapTimes &lap, int index)
{
    const bool isTimed = lap.SectionTimes.has(index) && lap.SectionTimes[index].SectionTime > 0;
    return isTimed ? &lap.SectionTimes[index] : nullptr;
}

const QString &captionOf(const TSectionData &section)
{
    return section.Alias.isEmpty() ? section.Name : section.Alias;
}

int teamClass()
{
    return comparedClass(TeamCarRecord(), true);
}

bool isGapOnRoad(qint64 gap, const TLapTimes &lap)
{
    return lap.LapTime <= 0 || gap <= lap.LapTime;
}

bool isCautionLap(const TLapTimes &lap)
{
    static const PooledText green(u"G"_qs); // nearly all are, and this is the quick comparison
    return lap.TrackStatus != green && flagLetter(lap.TrackStatus.text()) == u'Y';
}

bool followsUnseenLap(std::span<const TLapTimes> laps, int number)
{
    // One without a time has no point, though standings may have told when it ended.
    while (--number > 0 && laps[size_t(number)].LapTime <= 0)
        if (laps[size_t(number)].ElapsedTime <= 0)
            return true;
    return false;
}

CarColors distinctColors(const Cars &charted, const Cars &all)
{
    CarColors colors;
    for (const TCompetitorInfo *car : all)
        if (paletteColorOf(*car) < 0)
            colors[car] = graphColorOf(*car);
    shareOutPalette(colors, all);
    shareOutPalette(colors, charted);
    for (const TCompetitorInfo *car : charted)
        if (!colors.contains(car))
            colors[car] = graphColorOf(*car);
    return colors;
}

ChartRefreshContext::ChartRefreshContext(Chart &chart, const GraphOptions &options,
                                         LineGaps &lineGaps)
    : chart(chart),
      options(options),
      lineGaps(lineGaps),
      session(ShownSession()),
      cars(carsToChart(options)),
      m_unitsPerSecond(unitsPerSecond(session)),
      m_leavesOutTow(options.excludeTow && std::ranges::any_of(DisplayCompetitors(), hasKnownGap)),
      m_colors(distinctColors(cars, carsToTellApart(cars, options.cars)))
{
    lineGaps.beginRefresh(std::move(chart.series));
    chart.clear();
}

bool ChartRefreshContext::isRace() const
{
    return ::isRace(session);
}

// Series

QString ChartRefreshContext::titleOf(const TCompetitorInfo &car, const QString &driver) const
{
    QStringList parts{car.Number, driver};
    if (options.withMake)
        parts += car.Engine.isEmpty() ? car.Make : car.Engine;
    parts.removeAll(QString());
    return parts.join(u'-');
}

/// All shapes in turn. A car that comes and goes on the track keeps its own.
int ChartRefreshContext::nextShape(const TCompetitorInfo &car) const
{
    if (options.cars != CarSource::OnTrack)
        return int(chart.series.size());
    const auto drivers = std::ranges::count(chart.series, car.Number, &ChartSeries::owner);
    return int(&car - DisplayCompetitors().begin() + drivers);
}

ChartSeries &ChartRefreshContext::addLine(const TCompetitorInfo &car, const QString &title)
{
    const bool hasPicture = options.numberImages && car.Picture;
    const int width =
        options.GraphLineWidth * (title.contains(u'-') && !title.contains(u"-Lap") ? 2 : 1);
    return chart.series.emplace_back(ChartSeries{
        .title = title,
        .owner = car.Number,
        .color = m_colors.value(&car, graphColorOf(car)),
        .lineWidth = car.GraphWidth >= 0 ? car.GraphWidth : width,
        .pointSize = car.GraphSize >= 0 ? car.GraphSize : options.GraphPointSize,
        .shape = GetPointerStyle(car.GraphShape >= 0 ? car.GraphShape : nextShape(car) + 1),
        .picture = hasPicture ? car.Picture->bytes : QByteArray(),
        .transparent = options.GraphLineWidth <= 0,
    });
}

ChartSeries &ChartRefreshContext::addDriverSeries(const TCompetitorInfo &car, const QString &driver)
{
    ChartSeries &series = addLine(car, titleOf(car, driver));
    series.standsOut = isFirstTeamCar(car.Number);
    series.points.reserve(lapsOf(car).size());
    return series;
}

ChartSeries &ChartRefreshContext::SetupCarLineSeries(const TCompetitorInfo &car)
{
    ChartSeries &series = addDriverSeries(car, options.withDriver ? car.LastName : QString());
    series.lastingName = car.Number;
    return series;
}

ChartSeries &ChartRefreshContext::SetupCarBarSeries(const TCompetitorInfo &car)
{
    ChartSeries &series = SetupCarLineSeries(car);
    series.kind = ChartSeries::Bars;
    return series;
}

ChartSeries &ChartRefreshContext::SetupCarPointSeries(const TCompetitorInfo &car)
{
    const int shape = nextShape(car);
    ChartSeries &series = SetupCarLineSeries(car);
    series.kind = ChartSeries::Points;
    if (car.GraphShape < 0)
        series.shape = GetPointerStyle(shape);
    return series;
}

Color ChartRefreshContext::pointColor(const TLapTimes &lap) const
{
    if (options.pitStops && isPitLap(lap))
        return Red;
    return options.yellowLaps && isCautionLap(lap) ? Yellow : SeriesColor;
}

// Values

double ChartRefreshContext::speed(double miles, double time) const
{
    return inShownUnits(miles, session) * 3600 * m_unitsPerSecond / time;
}

QString ChartRefreshContext::speedUnit() const
{
    return session.MetricUnits ? u" (Kph)"_qs : u" (mph)"_qs;
}

double ChartRefreshContext::timeOrSpeed(double time, double miles) const
{
    return options.asSpeed && session.TrackLength > 0 ? speed(miles, time)
                                                      : time / m_unitsPerSecond;
}

bool ChartRefreshContext::isInRange(double value) const
{
    return options.includeOutOfRange || chart.look.left.admits(value);
}

bool ChartRefreshContext::isLeftOutAsTow(qint64 gapOnTrack) const
{
    return m_leavesOutTow && gapOnTrack <= timeUnits(TowThreshold);
}

// The bottom axis

bool ChartRefreshContext::hasTimeAxis() const
{
    return options.xAxis == XAxis::TimeOfDay || options.xAxis == XAxis::ElapsedTime;
}

void ChartRefreshContext::useLapOrTimeAxis()
{
    if (options.xAxis == XAxis::TimeOfDay)
        chart.bottom = {u"Time Of Day"_qs, ChartAxis::TimeOfDay, 45};
    else if (options.xAxis == XAxis::ElapsedTime)
        chart.bottom = {u"Elapsed Time"_qs, ChartAxis::Duration, 45};
    else
        chart.bottom = {u"Lap"_qs, ChartAxis::WholeNumber};
}

double ChartRefreshContext::xAt(double lap, ChartMoment moment) const
{
    if (!hasTimeAxis())
        return lap;
    if (options.xAxis == XAxis::ElapsedTime)
        return days(moment.elapsed);
    // One format starts again at midnight, the other does not.
    const double expected = days(timeOfDayAt(moment.elapsed));
    const double told = days(moment.timeOfDay);
    if (moment.timeOfDay == 0)
        return expected;
    return expected - told > 0.5 && session.StartTimeOfDay > 0 ? told + std::round(expected - told)
                                                               : told;
}

void ChartRefreshContext::limitToLastLaps(int lastLap, int beyond)
{
    if (options.maxLaps && options.MaxLapsToGraph > 0 && !chart.bottom.isTime())
        chart.bottom.limits = {std::max(0, lastLap - options.MaxLapsToGraph), lastLap + beyond};
}

void ChartRefreshContext::limitToTimeRange()
{
    if (!hasTimeAxis())
        return;
    const double start = days(session.StartTimeOfDay);
    const double end = days(timeOfDayAt(elapsedNow(session)));
    const auto onAxis = [&](double time) {
        return options.xAxis == XAxis::ElapsedTime
            ? days(elapsedAt(roundToInt(time * SecondsPerDay * unitsPerSecond(session))))
            : time;
    };
    // A time of day is meant on the first day, unless that misses the session by more than the
    // next.
    const auto dayOf = [&](double time) { return time + 1 - end < start - time && time < start; };
    double from = options.TimeRangeStart / SecondsPerDay, to = options.TimeRangeEnd / SecondsPerDay;
    if (from > 0 && to > 0 && to < from)
        to += 1;
    const int day = dayOf(to > 0 ? to : from);
    if (from > 0)
        chart.bottom.limits.min = onAxis(from + day);
    if (to > 0)
        chart.bottom.limits.max = onAxis(to + day);
}
