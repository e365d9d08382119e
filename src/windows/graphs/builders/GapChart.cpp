// "Gap Analysis": lap by lap how far cars, real and virtual, are behind a reference.

#include "ChartBuilders.h"
#include "ChartColors.h"
#include "LapLeaders.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Rivals.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

namespace {

using Car = TCompetitorInfo;

/// When the car completes a lap, if it keeps its green pace from its last one on.
std::optional<ChartMoment> extrapolated(const Car &car, int number)
{
    // The prediction starts from the end of the last completed lap, so without an elapsed time for
    // it there is none.
    const TLapTimes *last = lapOf(car, car.Laps);
    if (!last || last->ElapsedTime <= 0)
        return std::nullopt;
    // A car with 20 laps and an average of 90 s reaches lap 23 270 s after its lap 20. Both clocks
    // move on by the same amount, and for the car's last lap itself nothing is added.
    const qint64 ahead = qint64(number - car.Laps) * car.RollingAverageTime;
    return ChartMoment{last->TOD + ahead, last->ElapsedTime + ahead};
}

/// Lap by lap, the time that the leaders have lost under caution against a base lap.
std::vector<qint64> cautionOffsets(const LapLeaders &leaders, qint64 baseLap, const RedFlags &reds)
{
    // Starts with a zero for lap 0, so that the entry at an index is the sum up to and including
    // that lap. Each lap begins with its predecessor's sum, and laps skipped below just carry it
    // on.
    std::vector<qint64> offsets(1);
    for (int number = 1; number <= leaders.lastLap(); ++number) {
        qint64 &offset = offsets.emplace_back(offsets.back());
        const Car *leader = leaders.car(number);
        if (!leader)
            continue;
        const TLapTimes &lap = leader->LapList[number], &before = leader->LapList[number - 1];
        const qint64 pace = leader->RollingAverageTime;
        // A lap counts if it or the one before was under caution and it took more than 1.25 times
        // the leader's pace: at 80 s, more than 100 s. Multiplying both sides keeps the comparison
        // in whole numbers.
        if (lap.LapTime <= 0 || !(isCautionLap(lap) || isCautionLap(before))
            || 4 * lap.LapTime <= 5 * pace)
            continue;
        // Under a red flag the lap time may leave out what the clock counted, or the reverse.
        const bool byClock = number > 1 && lap.LapTime > 2 * pace && before.ElapsedTime > 0;
        // Only the excess over the base lap is added: 130 s against a base of 80 s adds 50 s. Laps
        // of over twice the pace are measured by the elapsed times instead, if the lap before has
        // one.
        offset += (byClock ? reds.leftOut(lap.ElapsedTime) - reds.leftOut(before.ElapsedTime)
                           : lap.LapTime)
            - baseLap;
    }
    return offsets;
}

/// Of those of the leaders' laps that fit; 0 without any.
template <class Fits>
double averageLap(const LapLeaders &leaders, Fits fits)
{
    qint64 sum = 0, count = 0;
    for (int number = 1; number <= leaders.lastLap(); ++number) {
        const TLapTimes *lap = leaders.lap(number);
        // `fits` is asked last, when the lap is known to exist and to have a time.
        if (lap && lap->LapTime > 0 && fits(*leaders.car(number), number)) {
            sum += lap->LapTime;
            ++count;
        }
    }
    return count > 0 ? double(sum) / double(count) : 0;
}

/// The pace of the leaders. Until somebody has shown it, laps like the first one have to do.
double greenLapAverage(const LapLeaders &leaders)
{
    // Zero means that no lap passed the first test. The second may find none either, so callers
    // have to expect a zero.
    const double pace = averageLap(leaders, wasAtSpeed);
    return pace > 0 ? pace : averageLap(leaders, [](const Car &car, int number) {
        const TLapTimes &lap = car.LapList[number];
        return !isPitLap(lap) && strikeOf(lap) == Strike::None && isGreenLap(car.LapList, number);
    });
}

// Draws the chart in one pass through build(). Real cars come first and leave behind the highest
// lap, the most laps down and the largest gap; the virtual lines and the axis limits are then
// derived from these. Every point goes through addPoint(), which compares a time with that of the
// reference at the same lap.
class GapChart
{
public:
    explicit GapChart(ChartRefreshContext &context)
        : m_context(context),
          m_options(context.options),
          m_chart(context.chart),
          m_leaders(m_classLeaders.of(comparedClass(TeamCarRecord()))),
          m_reference(leaderFor(TeamCarRecord()))
    {
    }

    // The order matters. The axis has to be chosen before any x is computed, and the reference
    // before any gap. Virtual cars need the extremes that addCar() collects, and the limit on laps
    // needs the highest lap.
    void build()
    {
        m_chart.left.title = u"Gap"_qs;
        m_context.useLapOrTimeAxis();
        chooseReference();
        for (const Car *car : m_context.cars)
            addCar(*car);
        if (const Car *leader = leaderOf(DisplayOrder()); leader && leader->Laps > 0) {
            for (const QString &entry : m_options.VirtualCars)
                addVirtualCar(entry, *leader);
        }
        m_context.limitToLastLaps(m_highestLap, lapsAhead());
        m_context.limitToTimeRange();
        if (lapsAhead() > 0)
            m_chart.marker = present();
    }

private:
    // The reference

    bool isAverage() const { return m_options.reference == GapReference::AverageLap; }
    // Zero switches extrapolation off, and a negative option counts as zero.
    int lapsAhead() const { return std::clamp(m_options.ExtrapolateLaps, 0, Limits::Laps); }

    // For the current leader, `m_reference` stays as the constructor set it. The lap leader
    // changes the name only, since referenceAt() looks up the car lap by lap. If the chosen car is
    // not shown, the leader of the display order takes its place and the title keeps saying
    // "Current Leader".
    void chooseReference()
    {
        QString name = u"Current Leader"_qs;
        if (m_options.reference == GapReference::LapLeader) {
            name = u"Lap Leader"_qs;
        } else if (m_options.reference == GapReference::SpecificCar) {
            const Car *chosen = shownCar(m_options.CompareCar);
            m_reference = chosen ? chosen : leaderOf(DisplayOrder());
            if (chosen)
                name = u'#' + m_options.CompareCar;
        } else if (isAverage()) {
            name = u"Average Lap"_qs;
            chooseAverageLap();
        }
        m_chart.title = u"Gap Analysis vs. "_qs + name;
    }

    void chooseAverageLap()
    {
        const double green = greenLapAverage(m_leaders);
        const auto users = qint32(timeUnits(m_options.UserAverageLap));
        // Has to come before the average is computed, which subtracts the last offset. The user's
        // lap, if given, is the base here too; otherwise it is the green average.
        if (m_options.cautionOffset)
            m_offsets =
                cautionOffsets(m_leaders, users > 0 ? users : roundToInt(green), m_context.reds);
        const auto text = [this](double time, int precision) {
            const TSessionInfo &session = m_context.session;
            return fixedText(time / unitsPerSecond(session), precision, session.Decimals);
        };
        // A user's lap takes precedence. The other conditions also protect the division by the
        // reference's laps below.
        if (users > 0 || !m_reference || m_reference->Laps < 1) {
            m_averageLap = users;
            m_chart.subtitle = u"(User:%1 s)"_qs.arg(text(users, 6));
            return;
        }
        // The caution time is taken out here because averageTime() adds it back lap by lap. With
        // 1900 s on the clock, 100 s of offset and 20 laps, the average lap is 90 s.
        m_averageLap = (m_context.reds.leftOut(endOfLatestLap(*m_reference)) - m_offsets.back())
            / m_reference->Laps;
        // A race may begin behind the safety car.
        const QString pace =
            green > 0 ? u", Green Lap Average=%1 s"_qs.arg(text(green, 7)) : QString();
        m_chart.subtitle = u"(Car %1:%2 s%3)"_qs.arg(m_reference->DisplayNumber,
                                                     text(double(m_averageLap), 6), pace);
    }

    // With an average of 90 s and an offset of 50 s, lap 10 is due at 950 s. Without caution
    // offsets the list holds a single zero, which then applies to all laps.
    qint64 averageTime(int number, int offsetLap) const
    {
        return m_averageLap * number + m_offsets[std::min(size_t(offsetLap), m_offsets.size() - 1)];
    }

    // May be null, in which case referenceTime() has no value and the point is dropped.
    const Car *referenceAt(int number) const
    {
        return m_options.reference == GapReference::LapLeader ? m_leaders.car(number) : m_reference;
    }

    /// When the reference completed a lap. The average car has by then lost under caution what the
    /// leaders had lost by `offsetLap`.
    std::optional<qint64> referenceTime(int number, int offsetLap) const
    {
        if (isAverage())
            return averageTime(number, offsetLap);
        const Car *reference = referenceAt(number);
        const TLapTimes *lap = reference ? lapOf(*reference, number) : nullptr;
        return lap && lap->ElapsedTime > 0 ? std::optional(lap->ElapsedTime) : std::nullopt;
    }

    std::optional<qint64> expectedReferenceTime(int number) const
    {
        if (isAverage())
            return averageTime(number, number);
        // A lapped car's next laps are ones that the reference has really run.
        if (const std::optional<qint64> known = referenceTime(number, number))
            return known;
        // Beyond the known laps `m_reference` is projected at its own pace. That goes for the lap
        // leader mode too, where laps still to come have no leader to look up.
        const std::optional<ChartMoment> moment =
            m_reference ? extrapolated(*m_reference, number) : std::nullopt;
        return moment ? std::optional(moment->elapsed) : std::nullopt;
    }

    // Points

    void addPoint(ChartSeries &series, double x, qint64 time, std::optional<qint64> reference,
                  Color color = SeriesColor) const
    {
        if (!reference || time <= 0)
            return;
        // The average car's time is already free of red flags, so only the car's own time has to
        // be reduced. Two real times are compared by gap(), which takes out the red flags between
        // them.
        const qint64 gap = isAverage() ? m_context.reds.leftOut(time) - *reference
                                       : m_context.gap(*reference, time);
        // A car behind the reference has a positive gap. With the leader on top the sign is
        // turned, so 12 s behind becomes -12.
        series.add({x, m_context.seconds(m_options.leaderOnTop ? -gap : gap), color});
    }

    /// From a lap on, for somebody who runs so many laps and so much time behind the car.
    void extrapolate(ChartSeries &series, const Car &car, int first, int lapsDown = 0,
                     qint64 delay = 0) const
    {
        // Only an active car with a last lap time and an average is carried on. Without an average
        // each further lap would fall on the same moment.
        if (lapsAhead() == 0 || car.LastLapTime <= 0 || car.RollingAverageTime <= 0
            || !isActive(car))
            return;
        const Color color = BrightenColorByPercent(series.color, 50);
        // `number` is the lap on the axis, while `lapsDown` picks a later lap for the time. With 2
        // laps down, the point at lap 31 takes the moment predicted for lap 33.
        for (int number = first; number <= car.Laps + lapsAhead(); ++number) {
            if (const std::optional<ChartMoment> moment = extrapolated(car, number + lapsDown))
                addPoint(series, m_context.xAt(number, *moment), moment->elapsed + delay,
                         expectedReferenceTime(number), color);
        }
    }

    // The marker stands at the team car's last completed lap. Without a team car, the session's
    // elapsed seconds are converted to time units and used with the leader's lap count less one.
    double present() const
    {
        const Car &ours = TeamCarRecord();
        if (!ours.Number.isEmpty())
            return m_context.xAt(ours.Laps, {ours.TOD, endOfLatestLap(ours)});
        const TSessionInfo &session = m_context.session;
        return m_context.xAt(session.LeaderLaps - 1,
                             {0, roundToInt(session.ElapsedSeconds * unitsPerSecond(session))});
    }

    // Lines

    /// Not every format tells it.
    int classLeadersLap(const TLapTimes &lap, int number, const LapLeaders &ofClass) const
    {
        // Never below the car's own lap. If the class leader had done 20 laps when the car ended
        // its 18th, the result is 20. Where the lap doesn't carry the number, it is looked up by
        // elapsed time.
        return std::max(number,
                        lap.ClassLeaderLap > 0 ? lap.ClassLeaderLap
                                               : ofClass.lapAt(lap.ElapsedTime, number));
    }

    // Besides drawing the car this widens `m_highestLap`, `m_lapsBehind` and `m_largestGap`, which
    // is why it must have run for all cars before a virtual one is added.
    void addCar(const Car &car)
    {
        ChartSeries &series = m_context.SetupCarLineSeries(car);
        const LapLeaders &ofClass = m_classLeaders.of(car.ClassIndex);
        const std::span<const TLapTimes> laps = lapsOf(car);
        const int last = int(laps.size()) - 1;
        const bool isLimited = m_options.maxLaps && m_options.MaxLapsToGraph > 0;
        // With 50 laps and a limit of 10 the line starts at lap 40, which gives ten intervals
        // between eleven laps. It never starts before lap 1.
        for (int number = std::max(1, isLimited ? last - m_options.MaxLapsToGraph : 1);
             number <= last; ++number) {
            const TLapTimes &lap = laps[size_t(number)];
            if (lap.LapTime <= 0)
                continue;
            const int leadersLap = classLeadersLap(lap, number, ofClass);
            // The one added means that a car on its leader's lap yields 1, and one on lap 18
            // against 20 yields 3. lineCount() thus has a line beyond the largest deficit.
            m_lapsBehind = std::max(m_lapsBehind, leadersLap - number + 1);
            m_highestLap = std::max(m_highestLap, number);
            // Once set it stays set: a single such lap marks the whole series.
            series.isInterrupted |= followsUnseenLap(laps, number);
            // The leader's lap affects only the average reference. A lapped car is then measured
            // with the caution time that the leaders had lost by that moment, not by its own lap
            // count.
            addPoint(series, m_context.x(number, lap), lap.ElapsedTime,
                     referenceTime(number, leadersLap), m_context.pointColor(lap));
        }
        extrapolate(series, car, car.Laps + 1);
        // Runs after the extrapolation, so predicted gaps count as well. The absolute value is
        // needed as gaps can have either sign.
        for (const ChartPoint &point : series.points)
            m_largestGap = std::max(m_largestGap, std::abs(point.y));
    }

    // "L" draws lines for laps behind the leaders, "12L" the same for car 12, and "12G5.5" car 12
    // shifted by 5.5 s. The plain "L" must be tested first, since it also ends with an L. Entries
    // that match no form, or name a car that is not shown, add nothing.
    void addVirtualCar(const QString &entry, const Car &leader)
    {
        if (entry == u"L") {
            for (int down = 1; down <= lineCount(leader); ++down)
                addLeaderLine(leader, down);
        } else if (entry.endsWith(u'L')) {
            const Car *car = shownCar(entry.chopped(1).trimmed());
            for (int down = 1; car && down <= lineCount(*car); ++down)
                addLapDownLine(*car, down);
        } else if (const qsizetype mark = entry.lastIndexOf(u'G'); mark > 0) {
            if (const Car *car = shownCar(entry.left(mark).trimmed()))
                addOffsetLine(*car, entry.mid(mark + 1).trimmed());
        }
    }

    /// As many as cover the chart's gaps, in laps at the car's pace.
    int lineCount(const Car &car) const
    {
        // Ensures that the average lap is at least one time unit, so the pace used as a divisor
        // below is not zero.
        if (car.Laps < 1 || car.ElapsedTime < car.Laps)
            return 0;
        const double pace = m_context.seconds(roundToInt(double(car.ElapsedTime) / car.Laps));
        // A largest gap of 200 s at a pace of 90 s gives 2 lines. The car's lap count caps this
        // number, but `m_lapsBehind` prevails if it is higher.
        return std::max(m_lapsBehind, int(std::min<double>(m_largestGap / pace, car.Laps)));
    }

    Color neutralColor() const
    {
        return ChartColors(m_chart.look.background).isDark() ? Silver : Black;
    }

    // The line keeps the car's colour if that car is charted itself, and is neutral otherwise. The
    // search compares addresses, so `car` has to be the same object as in the list.
    ChartSeries &addVirtualLine(const Car &car, const QString &name)
    {
        ChartSeries &series = m_context.addLine(car, car.Number + u'-' + name);
        if (std::ranges::find(m_context.cars, &car) == m_context.cars.end())
            series.color = neutralColor();
        return series;
    }

    // Puts the time of a later lap at an earlier one. With 2 laps down, lap 10 shows when the car
    // completed lap 12, against the reference's lap 10. A car that meets this line is thus exactly
    // two laps behind.
    void addLapDownLine(const Car &car, int down)
    {
        ChartSeries &series = addVirtualLine(car, u"%1 Lap"_qs.arg(down));
        const std::span<const TLapTimes> laps = lapsOf(car);
        for (int number = 1; number + down < int(laps.size()); ++number) {
            series.isInterrupted |= followsUnseenLap(laps, number);
            if (const TLapTimes &lap = laps[size_t(number)]; lap.LapTime > 0)
                addPoint(series, m_context.x(number, lap), laps[size_t(number + down)].ElapsedTime,
                         referenceTime(number, number + down));
        }
        extrapolate(series, car, car.Laps, down);
    }

    // Shifts only the time that is compared. The x stays that of the car's own lap, so the line
    // runs parallel to the car's at a constant distance in seconds.
    void addOffsetLine(const Car &car, const QString &text)
    {
        double seconds = 0;
        userNumber(text, seconds);
        const qint64 delay = roundToInt32(seconds * unitsPerSecond(m_context.session));
        ChartSeries &series = addVirtualLine(car, text + u's');
        const LapLeaders &ofClass = m_classLeaders.of(car.ClassIndex);
        const std::span<const TLapTimes> laps = lapsOf(car);
        for (int number = 1; number < int(laps.size()); ++number) {
            series.isInterrupted |= followsUnseenLap(laps, number);
            if (const TLapTimes &lap = laps[size_t(number)]; lap.LapTime > 0)
                addPoint(series, m_context.x(number, lap), lap.ElapsedTime + delay,
                         referenceTime(number, classLeadersLap(lap, number, ofClass)));
        }
        extrapolate(series, car, car.Laps + 1, 0, delay);
    }

    // Like addLapDownLine(), but each point may come from another car, the leader of lap `number +
    // down`. `leader` is needed only to create the series.
    void addLeaderLine(const Car &leader, int down)
    {
        ChartSeries &series = m_context.addLine(leader, u"%1-Lap"_qs.arg(down));
        // The line stands for no single car, so what addLine() took from the given one is removed.
        series.owner.clear();
        series.picture.clear();
        series.color = neutralColor();
        const Color markColor = series.color == Black ? Black : White;
        for (int number = 1; number + down <= m_leaders.lastLap(); ++number) {
            const Car *car = m_leaders.car(number + down);
            // The leader of the later lap needs a time for the earlier one too, as that lap
            // provides the x.
            if (!car || car->LapList[number].LapTime <= 0)
                continue;
            series.isInterrupted |= followsUnseenLap(lapsOf(*car), number);
            // The mark follows whoever led the lap shown on the axis, not the car that supplies
            // the time.
            const TLapTimes *leading = m_leaders.lap(number);
            const bool isMarked = m_options.lapStatus && leading && isCautionLap(*leading);
            addPoint(series, m_context.x(number, car->LapList[number]),
                     car->LapList[number + down].ElapsedTime, referenceTime(number, number),
                     isMarked ? markColor : SeriesColor);
        }
        if (const Car *last = m_leaders.car(m_leaders.lastLap()))
            extrapolate(series, *last, last->Laps + 1, down);
    }

    ChartRefreshContext &m_context;
    const GraphOptions &m_options;
    Chart &m_chart;
    // Has to stay declared before `m_leaders`, whose initializer calls it: members are initialized
    // in the order of their declaration.
    ClassLapLeaders m_classLeaders;
    const LapLeaders &m_leaders;
    const Car *m_reference; ///< the current leader, or the chosen car
    // In time units. Read only when the average lap is the reference.
    qint64 m_averageLap = 0;
    std::vector<qint64> m_offsets{0}; ///< by lap; later laps have the last one
    // Raised by real cars only; virtual lines do not extend the axis.
    int m_highestLap = 0;
    int m_lapsBehind = 0; ///< the most that a car was behind the leader of its class
    double m_largestGap = 0; ///< seconds, either way
};

} // namespace

// Outside a race only the title is set, and it tells the user why there are no lines.
void BuildGapChart(ChartRefreshContext &context)
{
    if (context.isRace())
        GapChart(context).build();
    else
        context.chart.title = u"Gap Analysis - Not available for non-Race sessions"_qs;
}
