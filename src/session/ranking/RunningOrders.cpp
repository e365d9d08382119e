#include "RunningOrders.h"

#include "Derived.h"
#include "DisplayView.h"
#include "FlagStamps.h"
#include "Flags.h"
#include "InsertionOrder.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "RaceGap.h"
#include "Road.h"
#include "TimeText.h"

#include <tuple>

namespace {

/// What the running order ranks a car by.
struct Result
{
    int index;
    qint32 laps;
    qint64 elapsed; ///< below 0 = none yet
    qint64 best; ///< 0 = none
    qint64 place; ///< until now; 0 = none
    qint64 rank = 0; ///< in qualifying, as the series tells it; 0 = none
    qint64 toldPlace = 0; ///< in a race; 0 = none
    bool hasFinished = false;
    bool wasGivenLap = false; ///< under caution: its time is still that of the lap before
};

/// Where nothing else decides, the feed does.
bool isPlacedBefore(const Result &car, const Result &prev)
{
    return car.place > 0 && (prev.place < 1 || car.place < prev.place);
}

bool wasGivenLap(const TCompetitorInfo &car)
{
    const TLapTimesArray &laps = car.LapList;
    return car.Laps > 1 && laps.has(car.Laps) && laps[car.Laps].ElapsedTime > 0
        && laps[car.Laps].ElapsedTime == laps[car.Laps - 1].ElapsedTime;
}

bool isFurther(const Result &car, const Result &prev)
{
    if (car.laps != prev.laps)
        return car.laps > prev.laps;
    const bool isPlaceTold =
        car.toldPlace > 0 && prev.toldPlace > 0 && car.toldPlace != prev.toldPlace;
    const bool isOver = car.hasFinished && prev.hasFinished; // but for penalties
    if (isPlaceTold && (isOver || car.wasGivenLap || prev.wasGivenLap))
        return car.toldPlace < prev.toldPlace;
    return car.elapsed >= 0 && car.elapsed < prev.elapsed;
}

bool byRace(const Result &car, const Result &prev)
{
    if (car.laps < 1 && prev.laps < 1) // both come round for the first time
        return isPlacedBefore(car, prev);
    if (car.laps == prev.laps && car.elapsed == prev.elapsed && car.elapsed >= 0)
        return isPlacedBefore(car, prev);
    return prev.elapsed < 0 || isFurther(car, prev);
}

bool byBestLap(const Result &car, const Result &prev)
{
    if (car.best < 1)
        return prev.best < 1
            && (isFurther(car, prev) || (car.laps == prev.laps && prev.elapsed < 0));
    return prev.best < 1 || car.best < prev.best
        || (car.best == prev.best && isPlacedBefore(car, prev));
}

bool byRank(const Result &car, const Result &prev)
{
    if ((car.rank > 0) != (prev.rank > 0))
        return car.rank > 0;
    return std::tie(car.rank, car.place) < std::tie(prev.rank, prev.place);
}

/// Before the start the order is the grid. A car without a place of its own on it takes one that is
/// left, but only the feed gives start positions.
void showGrid(ArrayOfCompetitors &cars)
{
    TArrayOfScoreboard grid(cars.size() + 1);
    std::vector<int> others;
    for (int index = 0; index < cars.size(); ++index) {
        const qint64 place = cars[index].StartPosition;
        if (place >= 1 && place <= cars.size() && grid[place].Index < 0)
            grid[place].Index = index;
        else
            others.push_back(index);
    }
    auto next = others.begin();
    for (int place = 1; place < grid.size(); ++place) {
        if (grid[place].Index < 0)
            grid[place].Index = *next++;
        cars[grid[place].Index].Position = place;
    }
    ChangeableOrder() = grid;
}

/// The cars in running order; those that are not ranked at the end.
std::vector<Result> rankedCars(const ArrayOfCompetitors &cars,
                               bool (*goesAhead)(const Result &, const Result &))
{
    std::vector<Result> ranked, others;
    ranked.reserve(size_t(cars.size()));
    for (int index = 0; index < cars.size(); ++index) {
        const TCompetitorInfo &car = cars[index];
        const Result result{index,
                            car.Laps,
                            car.ElapsedTime,
                            car.BestLapTime,
                            car.Position > 0 ? car.Position : car.StartPosition,
                            car.QualifyingPosition,
                            car.ToldPosition,
                            hasFinished(car),
                            wasGivenLap(car)};
        const bool idle = car.ElapsedTime < 0 && isInPits(car) && goesAhead != byRank;
        if (car.DisplayNumber.isEmpty() || idle || hasNoPlace(car.Number))
            others.push_back(result);
        else
            place(ranked, result, goesAhead);
    }
    ranked.insert(ranked.end(), others.begin(), others.end());
    return ranked;
}

void writeRaceGaps(TCompetitorInfo &car, const TCompetitorInfo &leader,
                   const TCompetitorInfo *ahead, int decimals)
{
    const RaceGap toLeader = GapBehind(car, leader);
    car.LapsBehindLeader = toLeader.laps;
    car.TimeBehindLeader = toLeader.time.value_or(0);
    car.GapToLeader = raceGapText(toLeader, decimals);

    const RaceGap toAhead = ahead ? GapBehind(car, *ahead) : RaceGap();
    car.LapsBehindAhead = toAhead.laps;
    car.TimeBehindAhead = toAhead.time.value_or(0);
    car.GapToAhead = ahead ? raceGapText(toAhead, decimals) : u"---"_qs;
}

void writeTimeGaps(TCompetitorInfo &car, const TCompetitorInfo &leader,
                   const TCompetitorInfo *ahead, int decimals)
{
    const auto text = [decimals](qint64 time) {
        return time < 1 ? QString() : SessionTimeText(time, decimals, ShowMinutes);
    };
    const qint64 own = RankedTime(car);
    const auto gapTo = [own](const TCompetitorInfo *other) {
        const qint64 others = other && own > 0 ? RankedTime(*other) : 0;
        return others > 0 ? own - others : 0;
    };
    car.LapsBehindLeader = car.LapsBehindAhead = 0;
    car.TimeBehindLeader = gapTo(&leader);
    car.TimeBehindAhead = gapTo(ahead);
    if (IsRankedBySeries() && !car.GapToLeader.isEmpty()) // as told; no table keeps that
        return;
    car.GapToLeader = text(car.TimeBehindLeader);
    car.GapToAhead = text(car.TimeBehindAhead);
}

/// The same order over two kinds of best time.
void sortByTime(TArrayOfScoreboard &order, qint32 TCompetitorInfo::*rank,
                qint64 (*bestTime)(const TCompetitorInfo &))
{
    const auto test = [](const Result &car, const Result &prev) {
        if (car.best >= 1)
            return prev.best == 0 || prev.best > car.best;
        return prev.best == 0
            && (car.laps > prev.laps || (car.laps == prev.laps && car.elapsed < prev.elapsed));
    };
    ArrayOfCompetitors &cars = ChangeableCompetitors();
    std::vector<Result> ranked;
    ranked.reserve(size_t(cars.size()));
    for (int index = 0; index < cars.size(); ++index) {
        const TCompetitorInfo &car = cars[index];
        const qint64 best = bestTime(car);
        if (!car.DisplayNumber.isEmpty() && (best > 0 || car.ElapsedTime >= 0))
            place(ranked, {index, car.Laps, car.ElapsedTime, best, 0}, test);
    }
    fill(order, ranked);
    for (int position = 1; position < order.size(); ++position)
        cars[order[position].Index].*rank = position;
}

/// Outside races: the projection at the last line, or the best lap where that is better. A feed
/// without lines only tells the latter. 0 = none.
qint64 projectedBest(const TCompetitorInfo &car)
{
    const qint64 best = HasTime(car.BestLapTime) ? car.BestLapTime : 0;
    const bool isProjected = HasTime(car.TrackProgressKey);
    return isProjected && (best == 0 || car.TrackProgressKey < best) ? car.TrackProgressKey : best;
}

} // namespace

QString SessionTimeText(qint64 Time, int Decimals, bool Compact)
{
    const double seconds = double(Time) / unitsPerSecond();
    return Compact ? FormatSeconds(seconds, true, Decimals) : fixedText(seconds, 7, Decimals);
}

bool PutIntoOrder(TArrayOfScoreboard &Order, int Position, int CarIndex, int Lap)
{
    if (Position < 1 || Position > Limits::OrderPlaces)
        return false;
    Order.growTo(Position + 1);
    Order[Position] = {CarIndex, Lap};
    return true;
}

bool MoveInOrder(TArrayOfScoreboard &Order, int FormerPosition, int Position, int CarIndex, int Lap)
{
    if (Order.has(FormerPosition) && Order[FormerPosition].Index == CarIndex)
        Order[FormerPosition] = {};
    return PutIntoOrder(Order, Position, CarIndex, Lap);
}

void NotePosition(TCompetitorInfo &Car, qint32 Position)
{
    if (Car.HighestPosition == 0 || Position < Car.HighestPosition)
        Car.HighestPosition = Position;
    Car.LowestPosition = std::max(Car.LowestPosition, Position);
}

void UpdateGaps(TCompetitorInfo &Car, int Decimals)
{
    const auto update = isRace() ? writeRaceGaps : writeTimeGaps;
    if (const TCompetitorInfo *leader = liveLeader())
        update(Car, *leader, liveCarAt(LiveOrder, Car.Position - 1), Decimals);
}

bool IsRankedBySeries()
{
    return isOvalQualifying(ShownSession())
        && std::ranges::any_of(DisplayCompetitors(), &TCompetitorInfo::QualifyingDay);
}

void NoteLapsOfRun(const TCompetitorInfo &Car)
{
    constexpr qint32 MostLaps = 4; // whose times are told
    qint32 &laps = SessionRecord.QualifyingLaps;
    if (isOvalQualifying() && Car.QualifyingLaps <= MostLaps)
        laps = std::max(laps, Car.QualifyingLaps);
}

qint64 RankedTime(const TCompetitorInfo &Car)
{
    if (IsRankedBySeries())
        return Car.QualifyingLaps == ShownSession().QualifyingLaps ? Car.QualifyingTime : 0;
    return HasTime(Car.BestLapTime) ? Car.BestLapTime : 0;
}

void SortRunningOrder()
{
    ArrayOfCompetitors &cars = ChangeableCompetitors();
    TSessionInfo &session = ShownSession();
    const bool race = isRace(session);
    if (race && isFlag(session.TrackStatus, u"U") && session.SessionStatus.startsWith(u'W'))
        return showGrid(cars);

    TArrayOfScoreboard &order = ChangeableOrder();
    if (race && order.size() > 1 && cars.has(order[1].Index) && cars[order[1].Index].Laps < 1)
        return; // the grid stays until the leader has completed a lap
    if (cars.isEmpty())
        return;

    fill(order, rankedCars(cars, race ? byRace : IsRankedBySeries() ? byRank : byBestLap));
    TCompetitorInfo &leader = cars[order[1].Index];
    for (int position = 1; position < order.size(); ++position) {
        TCompetitorInfo &car = cars[order[position].Index];
        const TCompetitorInfo *ahead = position > 1 ? &cars[order[position - 1].Index] : nullptr;
        car.Position = position;
        if (race) // also one that it loses in the pits
            NotePosition(car, position);
        (race ? writeRaceGaps : writeTimeGaps)(car, leader, ahead, session.Decimals);
        order[position].Lap = car.Laps;
    }
    MarkChanged(Derived::TrackAndPitOrders); // they begin with the leader

    session.LeaderNumber = leader.Number;
    if (race)
        session.LeaderLaps = leader.CurrentLap;
}

bool IsOverdue(const TCompetitorInfo &Car)
{
    const TSessionInfo &session = ShownSession();
    if (isFlag(session.TrackStatus, u"R"))
        return false;
    const qint64 now = roundToInt(session.ElapsedSeconds * unitsPerSecond(session));
    const qint64 seen = std::max<qint64>(timeLastSeen(Car), endOfLastPeriod(u"R", now));
    const int laps = isFlag(session.TrackStatus, u"Y") ? 3 : 2;
    // Of a car that has stood since before a late join only the best lap is told.
    const qint64 lapTime = Car.LastLapTime > 0 ? Car.LastLapTime : Car.BestLapTime;
    return HasTime(lapTime) && now - seen > laps * lapTime;
}

void SortByLastLap()
{
    struct Car
    {
        int index;
        bool stands; ///< or should have come round twice since: its place counts
        qint64 key;
    };
    const TSessionInfo &session = ShownSession();
    const double now = session.ElapsedSeconds * unitsPerSecond(session);
    ArrayOfCompetitors &cars = ChangeableCompetitors();
    std::vector<Car> ranked;
    ranked.reserve(size_t(cars.size()));
    for (int index = 0; index < cars.size(); ++index) {
        const TCompetitorInfo &car = cars[index];
        const bool runs = isActive(car) && HasTime(car.LastLapTime)
            && double(car.ElapsedTime + 2 * car.LastLapTime) > now;
        if (!car.DisplayNumber.isEmpty())
            ranked.push_back({index, !runs, runs ? car.LastLapTime : car.Position});
    }
    std::ranges::stable_sort(ranked, {},
                             [](const Car &car) { return std::pair(car.stands, car.key); });
    fill(LastLapOrder, ranked);
    for (int position = 1; position < LastLapOrder.size(); ++position)
        cars[LastLapOrder[position].Index].LastLapRank = position;
}

void SortByTrackProgress()
{
    struct Car
    {
        int index;
        qint32 lap;
        qint32 line;
        qint64 lineTime;
        qint64 timeOfDay;
        qint64 best; ///< outside races, 0 = none
        qint32 position;
    };
    const auto inRace = [](const Car &car, const Car &prev) {
        if (car.lap != prev.lap)
            return car.lap > prev.lap;
        if (car.lap == 0) // the grid holds until a car has passed the control line
            return car.position > 0 && (prev.position < 1 || car.position < prev.position);
        return car.line >= 0 && prev.line >= 0
            && std::tie(prev.line, car.lineTime, car.timeOfDay)
            < std::tie(car.line, prev.lineTime, prev.timeOfDay);
    };
    const auto byBest = [](const Car &car, const Car &prev) {
        return car.best >= 1 && (prev.best == 0 || prev.best > car.best);
    };

    const TSessionInfo &session = ShownSession();
    if (session.TrackStatus.isEmpty() || isFlag(session.TrackStatus, u"CU"))
        return;
    const bool race = isRace(session);
    ArrayOfCompetitors &cars = ChangeableCompetitors();
    std::vector<Car> ranked;
    ranked.reserve(size_t(cars.size()));
    for (int index = 0; index < cars.size(); ++index) {
        const TCompetitorInfo &car = cars[index];
        if (car.DisplayNumber.isEmpty())
            continue;
        // Who has finished begins no further lap, but is ahead of those who are still on the last.
        qint32 lap = car.Laps > 0 ? std::max(car.CurrentLap, car.Laps + 1) : car.CurrentLap;
        if (lap == 1 && car.Location.LastCrossingDateTime <= 0)
            lap = 0; // only passings of the control line are told: the grid holds for the lap
        const auto [line, lineTime] = latestPassage(car);
        Car entry{index, lap, line, lineTime, car.TOD, projectedBest(car), car.Position};
        if (hasFinished(car)) { // the way home wins no place
            entry.lap = car.Laps + 1;
            entry.line = TrackRecord.ControlLineIndex;
            entry.lineTime = car.ElapsedTime;
        }
        race ? place(ranked, entry, inRace) : place(ranked, entry, byBest);
    }
    fill(TrackProgressOrder, ranked);

    std::vector<int> inClass(size_t(ClassList.size()));
    for (int position = 1; position < TrackProgressOrder.size(); ++position) {
        const int index = TrackProgressOrder[position].Index;
        TCompetitorInfo &car = cars[index];
        car.LiveProjectedPosition = position;
        if (race)
            car.TrackProgressPosition = position;
        if (!ClassList.has(car.ClassIndex))
            continue;
        car.TrackProgressClassPosition = ++inClass[size_t(car.ClassIndex)];
        if (car.TrackProgressClassPosition > 1)
            continue;
        while (TrackProgressClassList.size() <= car.ClassIndex)
            TrackProgressClassList.append().LeaderIndex = -1;
        TrackProgressClassList[car.ClassIndex].Name = car.ClassName;
        TrackProgressClassList[car.ClassIndex].LeaderIndex = index;
    }
}

void SortByBestValidLap()
{
    sortByTime(BestValidLapOrder, &TCompetitorInfo::NonTowRank,
               [](const TCompetitorInfo &car) { return qint64(car.BestValidLapTime); });

    TSessionInfo &session = ShownSession();
    session.BestValidLapCompetitor = -1;
    session.BestValidLapTime = 0;
    if (BestValidLapOrder.size() < 2)
        return;
    const int best = BestValidLapOrder[1].Index;
    session.BestValidLapTime = DisplayCompetitors()[best].BestValidLapTime;
    if (session.BestValidLapTime > 0)
        session.BestValidLapCompetitor = best;
}

void SortByBestTime()
{
    sortByTime(BestTimeOrder, &TCompetitorInfo::OverallRank,
               [](const TCompetitorInfo &car) { return car.OverallBestTime; });
    for (TScoreboard &place : BestTimeOrder)
        if (place.Index >= 0)
            place.Lap = DisplayCompetitors()[place.Index].Laps;
}
