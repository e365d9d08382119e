#include "Passes.h"

#include "DateTimes.h"
#include "Host.h"
#include "Laps.h"
#include "LinePassages.h"
#include "PitLane.h"
#include "Registry.h"
#include "SectionTimes.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Track.h"

#include <span>
#include <vector>

namespace {

/// A car at a time line.
struct Passage
{
    qint64 time;
    int car;
    int lap;
    bool underYellow;
};
using Passages = std::vector<Passage>;

constexpr auto isEarlier = [](const Passage &a, const Passage &b) { return a.time < b.time; };

/// All cars at a time line, the first one first.
Passages passagesOf(int line)
{
    Passages passages;
    const ArrayOfCompetitors &cars = CompetitorList;
    for (int car = 0; car < cars.size(); ++car) {
        const TLapTimesArray &laps = cars[car].LapList;
        for (int lap = 0; lap < laps.size(); ++lap) {
            const DynArray<TCrossingInfo> &crossings = laps[lap].Crossings;
            if (!crossings.has(line))
                continue;
            const TCrossingInfo &crossing = crossings[line];
            if (crossing.ElapsedTime > 0)
                passages.push_back(
                    {crossing.ElapsedTime, car, lap, isFlag(crossing.TrackStatus, u"Y")});
        }
    }
    std::sort(passages.begin(), passages.end(), isEarlier);
    return passages;
}

std::span<const Passage> between(const Passages &passages, qint64 after, qint64 before)
{
    const auto first =
        std::upper_bound(passages.begin(), passages.end(), Passage{after}, isEarlier);
    return {first, std::lower_bound(first, passages.end(), Passage{before}, isEarlier)};
}

/// Counts a pass in the lap and in the sections that end at the line.
void count(TLapTimes &lap, int line, qint32 TLapTimes::*ofLap, qint32 TSectionTimes::*ofSection)
{
    ++(lap.*ofLap);
    for (const int section : SectionsAtLine(PooledText(TrackRecord.TimeLines[line].Name)).ends) {
        lap.SectionTimes.growTo(TrackRecord.Sections.size());
        ++(lap.SectionTimes[section].*ofSection);
    }
}

void countPass(TCompetitorInfo &car, int lap, TCompetitorInfo &overtaken, int overtakenLap,
               int line)
{
    if (car.LapList.has(lap))
        count(car.LapList[lap], line, &TLapTimes::Passes, &TSectionTimes::Passes);
    if (overtaken.LapList.has(overtakenLap))
        count(overtaken.LapList[overtakenLap], line, &TLapTimes::TimesPassed,
              &TSectionTimes::TimesPassed);
}

/// Who crossed both lines while the car was on its way from one to the other has overtaken it.
void countPasses(TCompetitorInfo &overtaken, int overtakenLap, int line,
                 std::span<const Passage> atStart, std::span<const Passage> atEnd)
{
    for (const Passage &passage : atEnd) {
        const auto isSameCar = [&](const Passage &other) { return other.car == passage.car; };
        if (!passage.underYellow && std::any_of(atStart.begin(), atStart.end(), isSameCar))
            countPass(CompetitorList[passage.car], passage.lap, overtaken, overtakenLap, line);
    }
}

bool isOnTrack(int line)
{
    return TrackRecord.TimeLines.has(line) && !isPitLine(line);
}

/// When the car was at a line before that time of its lap, 0 = not known, or before its first lap.
qint64 timeBefore(const TCompetitorInfo &car, int ofLap, qint64 time, int line)
{
    for (const int lap : {ofLap, ofLap - 1}) {
        const TCrossingInfo *before = lap < 1 ? nullptr : crossingOfLap(car, lap, line);
        if (before && before->ElapsedTime < time)
            return before->ElapsedTime;
    }
    return 0;
}

void forgetPasses()
{
    for (TCompetitorInfo &car : CompetitorList) {
        for (TLapTimes &lap : car.LapList) {
            lap.Passes = lap.TimesPassed = 0;
            for (TSectionTimes &section : lap.SectionTimes)
                section.Passes = section.TimesPassed = 0;
        }
    }
}

/// Counts who overtook the car in the whole session; the number of stretches looked at.
int countPasses(TCompetitorInfo &car, const std::vector<Passages> &passages)
{
    int stretches = 0;
    int previousLine = -1;
    qint64 previousTime = 0;
    for (int lap = 1; lap < car.LapList.size(); ++lap) {
        const bool isOver = isWayHome(car, lap);
        const DynArray<TCrossingInfo> &crossings = car.LapList[lap].Crossings;
        for (int line = 0; line < std::min(crossings.size(), int(passages.size())); ++line) {
            const qint64 time = crossings[line].ElapsedTime;
            if (time < 1)
                continue;
            const int from = std::exchange(previousLine, line);
            const qint64 start = std::exchange(previousTime, time);
            if (from < 0 || isOver || isFlag(crossings[line].TrackStatus, u"UCR"))
                continue;
            countPasses(car, lap, line, between(passages[size_t(from)], start, time),
                        between(passages[size_t(line)], start, time));
            ++stretches;
        }
    }
    return stretches;
}

} // namespace

void CountNewPasses(TCompetitorInfo &Competitor, int FromLine, int Line,
                    const TCrossingInfo &Crossing)
{
    const auto counts = [](const TCompetitorInfo &overtaken, int lap, const QString &flag) {
        return !isFlag(flag, u"UCR") && !isWayHome(overtaken, lap);
    };
    const int lap = Crossing.Lap;
    const qint64 time = Crossing.ElapsedTime;
    const qint64 start = timeBefore(Competitor, lap, time, FromLine);
    if (start < 1 || !isOnTrack(FromLine) || !isOnTrack(Line) || !passedLines.has(Line))
        return;
    const DynArray<LinePassage> &passages = passedLines[Line].passages;
    for (int place = passages.size() - 1; place >= 0 && passages[place].elapsed > start; --place) {
        const LinePassage other = passages[place];
        TCompetitorInfo &car = CompetitorList[other.car];
        if (&car == &Competitor)
            continue;
        const qint64 before = timeBefore(car, other.lap, other.elapsed, FromLine);
        if (before > start && other.elapsed < time) {
            if (!isFlag(flagOf(other, Line), u"Y") && counts(Competitor, lap, Crossing.TrackStatus))
                countPass(car, other.lap, Competitor, lap, Line);
        } else if (before > 0 && before < start && other.elapsed > time) {
            if (!isFlag(Crossing.TrackStatus, u"Y") && counts(car, other.lap, flagOf(other, Line)))
                countPass(Competitor, lap, car, other.lap, Line);
        }
    }
}

void RecalculatePasses()
{
    const DateTime start = now();
    forgetPasses();
    std::vector<Passages> passages;
    for (int line = 0; line < TrackRecord.TimeLines.size(); ++line)
        passages.push_back(isOnTrack(line) ? passagesOf(line) : Passages());
    int stretches = 0;
    for (TCompetitorInfo &car : CompetitorList)
        stretches += countPasses(car, passages);
    host().announce(u"Recalculate Passes (%1 iterations) took %2 s."_qs.arg(
        QString::number(stretches), FormatSeconds((now() - start) * SecondsPerDay, true, 3)));
}
