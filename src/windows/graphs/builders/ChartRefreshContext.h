#pragma once

#include "Chart.h"
#include "GraphOptions.h"
#include "Laps.h"
#include "LineGaps.h"
#include "RedFlags.h"

#include <span>

/// The completed laps of a car by their number, with lap 0 in front. In a replayed past the list
/// holds more.
std::span<const TLapTimes> lapsOf(const TCompetitorInfo &car);
const TLapTimes *lapOf(const TCompetitorInfo &car, qint64 number); ///< one of those, or null
const TSectionTimes *sectionOf(const TLapTimes &lap, int index); ///< null without a time
const QString &captionOf(const TSectionData &section);
int teamClass(); ///< -1 without a team car

/// Nobody is more than a lap ahead on the road. At a line in the pit lane the feed's gap is the
/// time since the last car that stopped, and would flatten all the others.
bool isGapOnRoad(qint64 gap, const TLapTimes &lap);
bool isCautionLap(const TLapTimes &lap);
/// As for who joins late: a line from an earlier lap would show what never was.
bool followsUnseenLap(std::span<const TLapTimes> laps, int number);

using CarColors = QHash<const TCompetitorInfo *, Color>;
/// A car that would look like another one takes the next colour of the palette that is free. Where
/// all cars are too many for it, those left over are told apart from the charted ones only.
CarColors distinctColors(const std::vector<const TCompetitorInfo *> &charted,
                         const std::vector<const TCompetitorInfo *> &all);

/// Time of day and elapsed time of a moment, in time units.
struct ChartMoment
{
    qint64 timeOfDay = 0, elapsed = 0;
};

/// One refresh of a chart: what its builders work with, and what they share.
class ChartRefreshContext
{
public:
    /// Empties the chart. `lineGaps` lasts from one refresh of it to the next.
    ChartRefreshContext(Chart &chart, const GraphOptions &options, LineGaps &lineGaps);

    Chart &chart;
    const GraphOptions &options;
    LineGaps &lineGaps;
    const TSessionInfo &session;
    const RedFlags reds;
    const std::vector<const TCompetitorInfo *> cars; ///< to be charted

    bool isRace() const;

    // Series: each is appended to the chart, in the car's look and with its title.
    ChartSeries &SetupCarLineSeries(const TCompetitorInfo &car);
    ChartSeries &SetupCarBarSeries(const TCompetitorInfo &car);
    ChartSeries &SetupCarPointSeries(const TCompetitorInfo &car);
    ChartSeries &addDriverSeries(const TCompetitorInfo &car, const QString &driver);
    /// With any title.
    ChartSeries &addLine(const TCompetitorInfo &car, const QString &title);
    Color pointColor(const TLapTimes &lap) const;

    // Values
    /// From one elapsed time to another, without the red flags that came and went between them.
    qint64 gap(qint64 from, qint64 to) const
    {
        return from <= to ? to - from - reds.between(from, to) : -gap(to, from);
    }
    qint64 lapTimeWithoutReds(const TLapTimes &lap) const
    {
        return lap.LapTime - reds.between(lap.ElapsedTime - lap.LapTime, lap.ElapsedTime);
    }
    double seconds(qint64 time) const { return double(time) / m_unitsPerSecond; }
    double days(qint64 time) const { return seconds(time) / 86400; }
    double speed(double miles, double time) const; ///< mph or km/h
    QString speedUnit() const; ///< " (mph)"
    /// The time in seconds, or the speed where that is asked for and the track has a length.
    double timeOrSpeed(double time, double miles) const;
    bool isInRange(double value) const; ///< of the left axis, or wanted anyway
    bool isLeftOutAsTow(qint64 gapOnTrack) const;

    // The bottom axis
    bool hasTimeAxis() const;
    void useLapOrTimeAxis();
    /// Times of day go on counting past midnight.
    double xAt(double lap, ChartMoment moment) const;
    double x(int number, const TLapTimes &lap) const
    {
        return xAt(number, {lap.TOD, lap.ElapsedTime});
    }
    void limitToLastLaps(int lastLap, int beyond = 0);
    void limitToTimeRange();

private:
    QString titleOf(const TCompetitorInfo &car, const QString &driver) const;
    int nextShape(const TCompetitorInfo &car) const;

    double m_unitsPerSecond;
    bool m_leavesOutTow;
    CarColors m_colors;
};
