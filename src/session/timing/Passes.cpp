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
        // Who was at the end first has only come to the start of the next lap since.
        const auto cameFrom = [&](const Passage &other) {
            return other.car == passage.car && other.time < passage.time;
        };
        if (!passage.underYellow && std::any_of(atStart.begin(), atStart.end(), cameFrom))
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

void forgetPasses(TCompetitorInfo &car)
{
    for (TLapTimes &lap : car.LapList) {
        lap.Passes = lap.TimesPassed = 0;
        for (TSectionTimes &section : lap.SectionTimes)
            section.Passes = section.TimesPassed = 0;
    }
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

/// All cars at a time line, the first one first.
struct PassCount::Line
{
    std::vector<Passage> passages;
    std::vector<std::vector<int>> places; ///< among them, by car and lap

    void add(const TCompetitorInfo &car, int index, int line)
    {
        places.emplace_back(size_t(car.LapList.size()), -1);
        for (int lap = 0; lap < car.LapList.size(); ++lap)
            if (const TCrossingInfo *crossing = crossingOfLap(car, lap, line))
                passages.push_back(
                    {crossing->ElapsedTime, index, lap, isFlag(crossing->TrackStatus, u"Y")});
    }
    void putInOrder()
    {
        std::ranges::sort(passages, {}, &Passage::time);
        for (int place = 0; const Passage &passage : passages)
            places[size_t(passage.car)][size_t(passage.lap)] = place++;
    }
    /// Those behind the car on that lap until a time.
    std::span<const Passage> behind(int car, int lap, qint64 until) const
    {
        const auto own = placeOf(car, lap);
        auto first = own;
        while (first != passages.end() && first->time == own->time)
            ++first;
        auto last = first;
        while (last != passages.end() && last->time < until)
            ++last;
        return {first, last};
    }
    /// Those ahead of it since a time.
    std::span<const Passage> ahead(int car, int lap, qint64 since) const
    {
        const auto own = placeOf(car, lap);
        if (own == passages.end())
            return {};
        auto last = own;
        while (last != passages.begin() && (last - 1)->time == own->time)
            --last;
        auto first = last;
        while (first != passages.begin() && (first - 1)->time > since)
            --first;
        return {first, last};
    }

private:
    /// The end when it wasn't there, or when the line is in the pit lane.
    std::vector<Passage>::const_iterator placeOf(int car, int lap) const
    {
        const bool isThere =
            size_t(car) < places.size() && size_t(lap) < places[size_t(car)].size();
        const int place = isThere ? places[size_t(car)][size_t(lap)] : -1;
        return place < 0 ? passages.end() : passages.begin() + place;
    }
};

PassCount::PassCount() : m_start(now()), m_cars(CompetitorList)
{
    m_lines.resize(size_t(TrackRecord.TimeLines.size()));
}

PassCount::~PassCount() = default;

bool PassCount::step()
{
    if (!m_cars.sharesWith(CompetitorList)) // another session
        return false;
    const int cars = m_cars.size(), lines = int(m_lines.size());
    const int step = m_step++;
    if (step < cars)
        collect(step);
    else if (step < cars + lines)
        m_lines[size_t(step - cars)].putInOrder();
    else if (step < cars + lines + cars)
        count(step - cars - lines);
    else
        host().announce(u"Recalculate Passes (%1 iterations) took %2 s."_qs.arg(
            QString::number(m_stretches),
            FormatSeconds((now() - m_start) * SecondsPerDay, true, 3)));
    return step < cars + lines + cars;
}

void PassCount::collect(int car)
{
    forgetPasses(m_cars[car]);
    for (int line = 0; line < int(m_lines.size()); ++line)
        if (isOnTrack(line))
            m_lines[size_t(line)].add(m_cars[car], car, line);
}

/// Who overtook the car in the whole session.
void PassCount::count(int index)
{
    TCompetitorInfo &car = m_cars[index];
    struct
    {
        int line = -1, lap = 0;
        qint64 time = 0;
    } before;
    for (int lap = 1; lap < car.LapList.size(); ++lap) {
        const bool isOver = isWayHome(car, lap);
        const DynArray<TCrossingInfo> &crossings = car.LapList[lap].Crossings;
        for (int line = 0; line < std::min(crossings.size(), int(m_lines.size())); ++line) {
            const qint64 time = crossings[line].ElapsedTime;
            if (time < 1)
                continue;
            const auto start = std::exchange(before, {line, lap, time});
            if (start.line < 0 || isOver || isFlag(crossings[line].TrackStatus, u"UCR"))
                continue;
            ++m_stretches;
            if (const auto atEnd = m_lines[size_t(line)].ahead(index, lap, start.time);
                !atEnd.empty())
                countPasses(car, lap, line,
                            m_lines[size_t(start.line)].behind(index, start.lap, time), atEnd);
        }
    }
}

void RecalculatePasses()
{
    for (PassCount count; count.step();) {
    }
}
