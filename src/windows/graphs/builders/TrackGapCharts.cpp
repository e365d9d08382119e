// How far cars run behind another one on the road: the car ahead, or the leader.

#include "ChartBuilders.h"
#include "LapLeaders.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

/// False when the session has no such chart.
bool beginChart(ChartRefreshContext &context, const QString &title, const QString &leftTitle)
{
    context.chart.title = title;
    if (!context.isRace()) {
        context.chart.title += u" - Not available for non-Race sessions"_qs;
        return false;
    }
    context.chart.left.title = leftTitle;
    context.useLapOrTimeAxis();
    return true;
}

/// The lines of a lap are spread from its number to the next: "12-T1".
void labelLines(ChartAxis &axis)
{
    QStringList names;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        names += line.Name;
    axis.scale = ChartAxis::Number;
    axis.labelAngle = 45;
    axis.label = [names](double x) {
        const double lap = std::floor(x + 1e-9);
        return u"%1-%2"_qs.arg(lap).arg(names.value(qRound((x - lap) * double(names.size() - 1))));
    };
}

} // namespace

void BuildGapOnTrackChart(ChartRefreshContext &context)
{
    if (!beginChart(context, u"Gap On Track Analysis"_qs, u"Gap On Track (s)"_qs))
        return;
    const int lines = TrackRecord.TimeLines.size();
    const bool atEachLine = context.options.atEachLine && lines > 3;
    if (atEachLine && !context.hasTimeAxis())
        labelLines(context.chart.bottom);
    int lastLap = 0;
    for (const TCompetitorInfo *car : context.cars) {
        ChartSeries &series = context.SetupCarLineSeries(*car);
        const std::span<const TLapTimes> laps = lapsOf(*car);
        if (laps.size() > 1)
            lastLap = std::max({lastLap, int(laps.size()) - 1, laps.back().LeaderLap});
        if (atEachLine) {
            context.lineGaps.fill(context, *car, series);
            continue;
        }
        for (int number = 1; number < int(laps.size()); ++number) {
            const TLapTimes &lap = laps[size_t(number)];
            series.isInterrupted |= followsUnseenLap(laps, number);
            if (lap.LapTime > 0 && lap.GapOnTrack > 0 && isGapOnRoad(lap.GapOnTrack, lap))
                series.add({context.x(lap.LeaderLap, lap), context.seconds(lap.GapOnTrack),
                            context.pointColor(lap)});
        }
    }
    context.limitToLastLaps(lastLap, atEachLine);
}

void BuildGapToLeaderChart(ChartRefreshContext &context)
{
    const bool inClass = context.options.kind == ChartKind::GapToClassLeader;
    if (!beginChart(context,
                    inClass ? u"Gap (on track) To Class Leader Analysis"_qs
                            : u"Gap (on track) To Leader Analysis"_qs,
                    u"Gap To Leader (s)"_qs))
        return;
    const TCompetitorInfo &ours = TeamCarRecord();
    ClassLapLeaders classLeaders;
    for (const TCompetitorInfo *car : context.cars) {
        const int classIndex = (ours.Number.isEmpty() ? *car : ours).ClassIndex;
        const LapLeaders &leaders = classLeaders.of(inClass ? classIndex : -1);
        ChartSeries &series = context.SetupCarLineSeries(*car);
        const std::span<const TLapTimes> laps = lapsOf(*car);
        int lapsDown = 0;
        for (int number = 1; number < int(laps.size()); ++number) {
            // By the times: what a lap says of the leaders' laps is about its own class, if at all.
            const TLapTimes &lap = laps[size_t(number)];
            series.isInterrupted |= followsUnseenLap(laps, number);
            const int leadersLap = leaders.lapAt(lap.ElapsedTime, 0);
            const TLapTimes *leading = leaders.lap(leadersLap);
            if (!leading || lap.LapTime <= 0)
                continue;
            // The gap of a car that is lapped begins at 0 again: it has not caught up.
            const int down = leadersLap - number;
            series.isInterrupted |= std::exchange(lapsDown, down) != down;
            series.add({context.x(leadersLap, lap),
                        context.seconds(context.gap(leading->ElapsedTime, lap.ElapsedTime)),
                        context.pointColor(lap)});
        }
    }
    context.limitToLastLaps(inClass && !ours.Number.isEmpty()
                                ? classLeaders.of(ours.ClassIndex).lastLap() + 1
                                : context.session.LeaderLaps);
}
