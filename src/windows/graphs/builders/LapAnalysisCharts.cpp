// One lap of each car against a base lap, point by point around the track.

#include "ChartBuilders.h"
#include "LapStatistics.h"
#include "ReportWindow.h"
#include "Rivals.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TrackDistances.h"

namespace {

using Car = TCompetitorInfo;

/// A place on the lap, and the stretch that ends there.
struct Place
{
    QString name;
    double distance; ///< into the lap, in miles or kilometres
    double miles; ///< of the stretch
    std::function<std::optional<qint64>(const TLapTimes &)> time; ///< that a lap took for it
    bool isEndOfLap = false;
};

QString lapName(LapChoice::Which which, int number)
{
    switch (which) {
    case LapChoice::Best:
        return u" Best Lap"_qs;
    case LapChoice::Optimal:
        return u" Optimal Lap"_qs;
    case LapChoice::Rolling:
        return u" Best Rolling Lap"_qs;
    case LapChoice::Current:
        return u" Current Lap"_qs;
    default:
        return u" Lap %1"_qs.arg(number);
    }
}

/// In a replayed past, the lap under way holds what the car did later.
TLapTimes lapSoFar(TLapTimes lap)
{
    if (!ReplayState.Active)
        return lap;
    const double now = ShownSession().ElapsedSeconds * unitsPerSecond();
    lap.LapTime = 0;
    lap.Crossings = lap.Crossings.clone();
    lap.SectionTimes = lap.SectionTimes.clone();
    for (TCrossingInfo &crossing : lap.Crossings)
        crossing.ElapsedTime = double(crossing.ElapsedTime) > now ? 0 : crossing.ElapsedTime;
    for (TSectionTimes &section : lap.SectionTimes)
        section.SectionTime = section.ElapsedTime > now ? 0 : section.SectionTime;
    return lap;
}

/// An empty lap when the car has no such one.
TLapTimes chosenLap(const Car &car, LapChoice::Which which, int number)
{
    switch (which) {
    case LapChoice::Best:
        return car.BestLap;
    case LapChoice::Optimal:
        return car.OptimalLap;
    case LapChoice::Rolling:
        return car.BestRollingLapRecord;
    case LapChoice::Current:
        number = car.CurrentLap;
        [[fallthrough]];
    default:
        if (const TLapTimes *completed = lapOf(car, number))
            return *completed;
        return number <= car.CurrentLap && car.LapList.has(number) ? lapSoFar(car.LapList[number])
                                                                   : TLapTimes();
    }
}

TLapTimes baseLap(const ChartRefreshContext &context)
{
    const GraphOptions &options = context.options;
    const auto [which, ofTeamCar] = options.baseLap;
    const Car *car = fastestFor(TeamCarRecord()); // "P1"
    if (which == LapChoice::Specific)
        car = options.BaseLapNumber > 0 ? shownCar(options.BaseLapCar) : nullptr;
    else if (ofTeamCar)
        car = &TeamCarRecord();
    return car ? chosenLap(*car, which, options.BaseLapNumber) : TLapTimes();
}

QString subtitle(const GraphOptions &options)
{
    const auto [base, ofTeamCar] = options.baseLap;
    QString text;
    if (base != LapChoice::Zero) {
        const QString owner = base == LapChoice::Specific ? u'#' + options.BaseLapCar
            : ofTeamCar                                   ? u"Team"_qs
                                                          : u"P1"_qs;
        text = owner + lapName(base, options.BaseLapNumber) + u" vs. "_qs;
    }
    text += lapName(options.compareLap.which, options.CompareLapNumber);
    return options.asSpeed ? text + u" (speed)"_qs : text;
}

/// "Zero" is no base lap.
std::optional<double> valueAt(const ChartRefreshContext &context, const Place &place,
                              const TLapTimes &lap, const std::optional<TLapTimes> &base)
{
    const std::optional<qint64> own = place.time(lap), other = base ? place.time(*base) : 0;
    if (!own || !other)
        return std::nullopt;
    // A difference as long as the lap comes from a line that was booked to another lap.
    if (base && !place.isEndOfLap && lap.LapTime != 0 && *own - *other >= lap.LapTime)
        return std::nullopt;
    if (!context.options.asSpeed)
        return context.seconds(*own - *other);
    if (*own <= 0 || (base && *other <= 0))
        return std::nullopt;
    const double speed = context.speed(place.miles, double(*own));
    return base ? context.speed(place.miles, double(*other)) - speed : speed;
}

/// The titles are those of the left axis: of times and of speeds, each plain and as a difference.
void compareLaps(ChartRefreshContext &context, std::vector<Place> places,
                 const std::array<const char16_t *, 4> &leftTitles)
{
    const GraphOptions &options = context.options;
    Chart &chart = context.chart;
    if (places.empty()) {
        const QString note = missingLinesNote();
        chart.subtitle = note.isEmpty() ? u"This track has no sections"_qs : note;
        return;
    }
    if (options.baseLap.which == LapChoice::None || options.compareLap.which == LapChoice::None) {
        chart.subtitle = options.baseLap.which == LapChoice::None
            ? u"Base Lap not selected. Right-click > Select Base Lap"_qs
            : u"Compare Lap not selected. Right-click > Select Lap"_qs;
        return;
    }
    const bool isZero = options.baseLap.which == LapChoice::Zero;
    const std::optional<TLapTimes> base = isZero ? std::nullopt : std::optional(baseLap(context));
    if (base ? base->SectionTimes.isEmpty() : TrackRecord.Sections.isEmpty()) {
        chart.title = u"Lap Analysis - Base Lap invalid."_qs;
        return;
    }
    chart.subtitle = subtitle(options);
    chart.left.title = QString::fromUtf16(leftTitles[2 * options.asSpeed + !isZero])
        + (options.asSpeed ? context.speedUnit() : u" (s)"_qs);
    if (base)
        chart.zeroLine = options.BaseLapColor;

    std::ranges::stable_sort(places, {}, &Place::distance);
    std::vector<bool> isUsed(places.size());
    for (const Car *car : context.cars) {
        ChartSeries &series = context.SetupCarLineSeries(*car);
        const TLapTimes lap = chosenLap(*car, options.compareLap.which, options.CompareLapNumber);
        for (size_t index = 0; index < places.size(); ++index) {
            if (const std::optional<double> value = valueAt(context, places[index], lap, base)) {
                series.points.push_back({places[index].distance, *value});
                isUsed[index] = true;
            }
        }
    }
    for (size_t index = 0; index < places.size(); ++index) {
        if (isUsed[index])
            chart.bottom.marks.push_back({places[index].distance, places[index].name});
    }
}

qint64 crossingTime(const TLapTimes &lap, int line)
{
    return lap.Crossings.has(line) ? lap.Crossings[line].ElapsedTime : 0;
}

/// The distances count from the control line, so the times do. A lap may begin in the pit lane.
std::optional<qint64> timeToLine(const TLapTimes &lap, int line)
{
    qint64 start = crossingTime(lap, std::max(0, TrackRecord.ControlLineIndex));
    if (start <= 0 && !TrackRecord.PitControlLine.isEmpty())
        start = crossingTime(lap, TrackRecord.PitControlLineIndex);
    const qint64 time = crossingTime(lap, line);
    return start > 0 && time >= start ? std::optional(time - start) : std::nullopt;
}

} // namespace

void BuildLapDiffChart(ChartRefreshContext &context)
{
    const TSessionInfo &session = context.session;
    context.chart.title = u"Lap Analysis -  Lap Diff at line vs. Distance into Lap"_qs;
    context.chart.left.title = u"Acculative Diff"_qs;
    context.chart.bottom.title = u"Lap Distance (Section/TimeLine)"_qs;

    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    std::vector<Place> places;
    for (int line = 0; line < lines.size(); ++line) {
        const double miles = lines[line].Distance / MetresPerMile;
        places.push_back({lines[line].Name, inShownUnits(miles, session), miles,
                          [line](const TLapTimes &lap) { return timeToLine(lap, line); }});
    }
    const int control = std::max(0, TrackRecord.ControlLineIndex);
    places.push_back({lines.has(control) ? lines[control].Name : QString(),
                      inShownUnits(session.TrackLength, session), session.TrackLength,
                      [](const TLapTimes &lap) {
                          return HasTime(lap.LapTime) ? std::optional(lap.LapTime) : std::nullopt;
                      },
                      true});
    compareLaps(context, std::move(places),
                {u"Time to timeline", u"Delta Time to timeline", u"Average Speed up to timeline",
                 u"Delta Average Speed to timeline"});
}

void BuildLapSectionChart(ChartRefreshContext &context)
{
    context.chart.title = u"Lap Analysis - Section Details"_qs;
    context.chart.left.title = u"Section Time/Speed"_qs;
    context.chart.bottom.title = u"Lap Distance (Section)"_qs;

    std::vector<Place> places;
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        if (!section.Name.startsWith(u'S') || section.SectionType.contains(u'T')) // a speed trap
            continue;
        // The last sector ends at the control line, which is at 0.
        const double miles = section.EndDistance == 0 ? context.session.TrackLength
                                                      : section.EndDistance / MetresPerMile;
        places.push_back({captionOf(section), inShownUnits(miles, context.session), section.Length,
                          [index](const TLapTimes &lap) -> std::optional<qint64> {
                              const TSectionTimes *time = sectionOf(lap, index);
                              return time ? std::optional(time->SectionTime) : std::nullopt;
                          }});
    }
    compareLaps(context, std::move(places),
                {u"Section Time", u"Delta Section Time", u"Section Speed", u"Delta Section Speed"});
}
