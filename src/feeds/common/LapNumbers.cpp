#include "LapNumbers.h"

#include "CorrectedRows.h"
#include "Derived.h"
#include "EarlierRows.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "Limits.h"
#include "LinePassages.h"
#include "SectionBests.h"
#include "SessionStore.h"
#include "StintRows.h"
#include "TextLiterals.h"

#include <limits>

namespace {

constexpr qint64 Never = std::numeric_limits<qint64>::max();

/// The laps that move.
struct Move
{
    int from;
    int last;
    int by;
    qint64 since; ///< the first time that is booked on them

    void apply(auto &lap, qint64 elapsed) const
    {
        if (lap >= from && lap <= last && elapsed >= since)
            lap += by;
    }
};

/// What happens before the first flag is on lap 0 for good.
bool isInRun(const TCrossingInfo &crossing)
{
    return crossing.ElapsedTime > 0 && !isFlag(crossing.TrackStatus, u"U");
}

qint64 firstCrossing(const TLapTimes &lap)
{
    qint64 first = Never;
    for (const TCrossingInfo &crossing : lap.Crossings)
        if (isInRun(crossing))
            first = std::min(first, crossing.ElapsedTime);
    return first;
}

/// Lap 0 keeps all but the way that the car has gone in the run.
TLapTimes takeWay(TLapTimes &start)
{
    TLapTimes lap;
    lap.SectionTimes = std::exchange(start.SectionTimes, {});
    lap.Crossings.growTo(start.Crossings.size());
    for (int line = 0; line < start.Crossings.size(); ++line)
        if (isInRun(start.Crossings[line]))
            std::swap(lap.Crossings[line], start.Crossings[line]);
    return lap;
}

void setNumber(TLapTimes &lap, int number)
{
    if (lap.LapNumber > 0)
        lap.LapNumber = number;
    for (TCrossingInfo &crossing : lap.Crossings)
        if (!crossing.TimeLine.isEmpty())
            crossing.Lap = number;
    for (TSectionTimes &section : lap.SectionTimes)
        if (!section.Section.isEmpty())
            section.Lap = number;
}

void moveLaps(TLapTimesArray &laps, const Move &move)
{
    std::vector<TLapTimes> moved;
    for (int lap = move.from; lap <= move.last; ++lap) {
        moved.push_back(lap == 0 ? takeWay(laps[0]) : std::exchange(laps[lap], {}));
        LapChanged(lap);
    }
    int number = move.from + move.by;
    laps.resize(number + int(moved.size()));
    for (TLapTimes &lap : moved) {
        setNumber(lap, number);
        LapChanged(number);
        laps[number++] = lap;
    }
}

void moveAtLines(const TCompetitorInfo &car, const Move &move)
{
    const int index = int(&car - CompetitorList.begin());
    for (PassedLine &line : passedLines)
        for (int place = line.passages.size() - 1;
             place >= 0 && line.passages[place].elapsed >= move.since; --place)
            if (LinePassage &passage = line.passages[place]; passage.car == index)
                move.apply(passage.lap, passage.elapsed);
}

void moveStints(TCompetitorInfo &car, const Move &move)
{
    for (TStint &stint : car.StintList) {
        const std::pair former(stint.StartLap, stint.EndLap);
        move.apply(stint.StartLap, stint.StartTime);
        move.apply(stint.EndLap, stint.EndTime);
        if (move.by < 0) { // it may have begun or ended in a lap that is lost
            stint.StartLap = std::min(stint.StartLap, move.last + move.by);
            stint.EndLap = std::min(stint.EndLap, move.last + move.by);
        }
        if (former != std::pair(stint.StartLap, stint.EndLap))
            saveStintRow(car, stint);
    }
}

void moveRows(const TCompetitorInfo &car, const Move &move)
{
    if (!isWritten(SectionLogTable) || !isWritten(LineCrossingLogTable))
        return;
    const QString ofLaps = u" WHERE Number = ? AND SessionCode = ? AND +Lap BETWEEN ? AND ? "
                           "AND +IDX > ? AND +ElapsedTime >= ?"_qs;
    const auto change = [&](const QString &action, const Table &log, int first, int last,
                            qint64 since) {
        SessionDatabase
            .query(action + ofLaps,
                   {car.Number, SessionRecord.SessionCode, first, last, lastEarlierRow(log), since})
            .next();
    };
    SessionDatabase.begin();
    if (move.by < 0)
        change(u"DELETE FROM SectionLog"_qs, SectionLogTable, move.from + move.by, move.from - 1,
               0);
    const QString update = u"UPDATE %2 SET Lap = Lap + %1"_qs.arg(move.by);
    change(update.arg(u"SectionLog"), SectionLogTable, move.from, move.last, 0);
    change(update.arg(u"LineCrossingLog"), LineCrossingLogTable, move.from, move.last, move.since);
    RenumberedCars += car.Number;
}

} // namespace

void renumberLaps(TCompetitorInfo &car, int from, int to)
{
    TLapTimesArray &laps = car.LapList;
    Move move{from, std::max(from, laps.size() - 1), to - from, Never};
    if (move.by == 0 || !Limits::within(move.last + move.by, Limits::Laps))
        return;
    laps.growTo(from + 1);
    for (int lap = from; lap <= move.last; ++lap)
        move.since = std::min(move.since, firstCrossing(laps[lap]));
    const bool hasCrossings = move.since != Never;
    if (from > 0 && laps[from].ElapsedTime > 0)
        move.since = std::min(move.since, laps[from].ElapsedTime);

    moveLaps(laps, move);
    moveStints(car, move);
    if (car.CurrentLap >= from)
        car.CurrentLap = std::min(car.CurrentLap + move.by, laps.size());
    if (car.LastPitLap >= std::max(1, from))
        car.LastPitLap += move.by;
    for (TSectionTimes &stop : car.PitStopList)
        move.apply(stop.Lap, Never);
    BookFuelFrom(car, to);
    if (!hasCrossings)
        return;
    moveAtLines(car, move);
    moveRows(car, move);
    UpdateLapSectionTimes(car, -1);
    MarkChanged(Derived::SectionRanks);
}

void followFirstCount(TCompetitorInfo &car, int lap, qint64 elapsed)
{
    const TLapTimesArray &laps = car.LapList;
    std::optional<int> counted; // that lap, by the crossings
    for (int number = 0; number < laps.size(); ++number) {
        const qint64 first = firstCrossing(laps[number]);
        if (first < elapsed - samePassage())
            counted = number;
        else if (first != Never && !counted)
            counted = number - 1;
    }
    const bool hasLapZero = laps.has(0) && laps[0].ElapsedTime > 0; // the feed has told its end
    if (!counted || (*counted < 1 && hasLapZero))
        return;
    const int from = std::max(0, *counted);
    renumberLaps(car, from, from + lap - *counted);
}

int lapsByCrossings(const TCompetitorInfo &car, qint64 elapsed)
{
    return std::abs(car.LapStartTime - elapsed) < samePassage() ? car.CurrentLap - 1 : 0;
}

void joinUncountedLap(TCompetitorInfo &car, int lap, qint64 elapsed)
{
    if (const int ended = lapsByCrossings(car, elapsed); lap > 0 && ended > lap)
        renumberLaps(car, ended, lap);
}
