#include "Derived.h"
#include "DisplayView.h"
#include "InsertionOrder.h"
#include "Model.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Road.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "Vocabulary.h"

namespace {

struct RoadCar
{
    int index;
    qint32 line;
    qint32 crossingTime;
    qint32 position;
};

bool byRoad(const RoadCar &car, const RoadCar &prev)
{
    if (car.line != prev.line)
        return car.line > prev.line;
    if (car.crossingTime < prev.crossingTime)
        return true;
    if (car.crossingTime <= 0 && prev.crossingTime <= 0 && car.position != prev.position)
        return car.position < prev.position;
    return car.crossingTime == prev.crossingTime && car.index < prev.index;
}

/// Few cars have moved since the last time: taken in that order, hardly one has to be exchanged.
/// The result is the same as in the order of the list as long as no time is negative, which alone
/// makes the test contradict itself.
std::vector<RoadCar> inRoadOrder(const std::vector<RoadCar> &cars, int listSize)
{
    std::vector<RoadCar> order;
    order.reserve(cars.size());
    std::vector<const RoadCar *> waiting(size_t(listSize), nullptr);
    bool contradicts = false;
    for (const RoadCar &car : cars) {
        waiting[size_t(car.index)] = &car;
        contradicts |= car.crossingTime < 0;
    }
    const auto take = [&](int index) {
        if (const RoadCar *car = std::exchange(waiting[size_t(index)], nullptr))
            place(order, *car, byRoad);
    };
    if (!contradicts)
        for (const TScoreboard &entry : OnTrackOrder)
            if (entry.Index >= 0 && entry.Index < listSize)
                take(entry.Index);
    for (const RoadCar &car : cars)
        take(car.index);
    return order;
}

struct PitCar
{
    int index;
    qint32 line;
    double crossingDateTime;
};

bool byPlaceInLane(const PitCar &car, const PitCar &prev)
{
    return car.line > prev.line
        || (car.line == prev.line && car.crossingDateTime < prev.crossingDateTime);
}

bool isOnTrack(const TCompetitorInfo &car)
{
    const PooledText line = car.Location.LastTimeLine;
    return isActive(car) || (!line.isEmpty() && line == BlendLine && isInPits(car));
}

/// The place in OnTrackOrder from which the road order starts; its end when nobody leads there.
int roadLeaderPlace(const ArrayOfCompetitors &cars, int leadLap)
{
    const bool started = !isFlag(ShownSession().TrackStatus, u"U") && leadLap >= 1;
    for (int place = 1; place < OnTrackOrder.size(); ++place) {
        const TCompetitorInfo &car = cars[OnTrackOrder[place].Index];
        if (started ? car.CurrentLap >= leadLap : car.Position == 1)
            return place;
    }
    return OnTrackOrder.size();
}

/// On track from the road leader on, then those just ahead of it on the road, then the pit lane.
void joinOrders(ArrayOfCompetitors &cars, int leadLap)
{
    const int first = isRace() && DisplayOrder().size() > 1 ? roadLeaderPlace(cars, leadLap) : 1;

    TrackPositionOrder.resize(OnTrackOrder.size() + PitLaneOrder.size() - 1);
    int position = 0;
    const auto append = [&](const TScoreboard &entry) {
        TrackPositionOrder[++position] = entry;
        cars[entry.Index].TrackPosition = position;
    };
    for (int place = first; place < OnTrackOrder.size(); ++place)
        append(OnTrackOrder[place]);
    for (int place = 1; place < first; ++place)
        append(OnTrackOrder[place]);
    for (int place = 1; place < PitLaneOrder.size(); ++place)
        append(PitLaneOrder[place]);
}

/// Walks OnTrackOrder towards the front to the first car that fits; its place, 0 = none.
template <class Test>
int lastPlace(int from, Test fits)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    for (int place = from; place > 0 && cars.has(OnTrackOrder[place].Index); --place)
        if (fits(cars[OnTrackOrder[place].Index]))
            return place;
    return 0;
}

/// It has been seen on the formation lap, and not since it passed the control line.
bool comesToStart(const TCompetitorInfo &car)
{
    if (car.LapList.isEmpty() || crossingOfLap(car, 1, car.Location.LastTimeLineIndex))
        return false;
    // Should the control line have missed it, a line behind that has seen it again since.
    for (const TCrossingInfo &crossing : car.LapList[0].Crossings)
        if (!crossing.TimeLine.isEmpty() && crossing.TimeLine != TrackRecord.ControlLine)
            return isFlag(crossing.TrackStatus, u"U");
    return false;
}

bool isRunning(const TCompetitorInfo &car)
{
    const PooledText line = car.Location.LastTimeLine;
    return isActive(car) && !line.isEmpty() && !isPitLine(line) && isRaceCar(car)
        && !car.TrackStatus.isEmpty() && !hasFinished(car);
}

} // namespace

void UpdateTrackAndPitOrders()
{
    ArrayOfCompetitors &cars = ChangeableCompetitors();
    if (cars.isEmpty())
        return;
    std::vector<RoadCar> onRoad;
    std::vector<PitCar> inPit;
    onRoad.reserve(size_t(cars.size()));
    int leadLap = 0;
    for (int index = 0; index < cars.size(); ++index) {
        TCompetitorInfo &car = cars[index];
        car.TrackPosition = 0;
        if (car.DisplayNumber.isEmpty())
            continue;
        if (isOnTrack(car)) {
            leadLap = std::max(leadLap, car.CurrentLap);
            const auto [line, time] = latestPassage(car);
            onRoad.push_back({index, line, qint32(time), car.Position});
        } else if (isInPits(car) && !isSensor(car.Number)) {
            place(inPit,
                  PitCar{index, car.Location.LastTrackLineIndex, car.Location.LastCrossingDateTime},
                  byPlaceInLane);
        }
    }
    fill(OnTrackOrder, inRoadOrder(onRoad, cars.size()));
    fill(PitLaneOrder, inPit);
    for (TScoreboard &entry : OnTrackOrder)
        if (entry.Index >= 0)
            UpdateFirstLap(cars[entry.Index]);
    for (TArrayOfScoreboard *order : {&OnTrackOrder, &PitLaneOrder})
        for (TScoreboard &entry : *order)
            if (entry.Index >= 0)
                entry.Lap = cars[entry.Index].CurrentLap;
    joinOrders(cars, leadLap);
}

void UpdateFirstLap(TCompetitorInfo &Car)
{
    if (Car.Laps >= 1 || !isOnTrack(Car))
        return;
    const double start = ShownSession().StartDateTime;
    const TTelemetryData &location = Car.Location;
    const bool hasBegun = location.LastCrossingDateTime > 0
        ? start > 0 && location.LastCrossingDateTime > start && !comesToStart(Car)
        : location.LastCrossingTime > 0; // only passings of the control line are told
    Car.CurrentLap = Car.ElapsedTime > 0 || hasBegun ? 1 : 0;
}

int FindLastRunningCar()
{
    Ensure(Derived::TrackAndPitOrders);
    const int last = OnTrackOrder.size() - 1;
    int from = last;
    if (isRace()) {
        Ensure(Derived::TrackProgress);
        // Cars behind the race leader on the road are at the end of the order.
        const int leader = lastPlace(
            last, [](const TCompetitorInfo &car) { return car.TrackProgressPosition == 1; });
        if (leader == 0)
            return -1;
        from = leader == 1 ? last : leader - 1;
    }
    int place = lastPlace(from, isRunning);
    if (place == 0)
        place = lastPlace(last, isRunning);
    return place > 0 ? OnTrackOrder[place].Index : -1;
}
