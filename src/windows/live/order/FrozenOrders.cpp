#include "FrozenOrders.h"

#include "Derived.h"
#include "Flags.h"
#include "Road.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

TRunningOrderDetail carRow(const TCompetitorInfo &car)
{
    TRunningOrderDetail row;
    takeCrossing(row, car);
    row.Laps = car.Laps;
    row.Position = car.Position;
    return row;
}

/// Most laps, then furthest round the lap, then first there.
QString furthestCar()
{
    const auto progress = [](const TCompetitorInfo &car) {
        const auto [line, time] = lastSeen(car);
        return std::tuple(car.Laps, line, -time);
    };
    const TCompetitorInfo *furthest = nullptr;
    for (int place = 1; place < OnTrackOrder.size(); ++place) {
        const TCompetitorInfo *car = carAtPlace(OnTrackOrder, place);
        if (car && (!furthest || progress(*car) > progress(*furthest)))
            furthest = car;
    }
    return furthest ? furthest->Number : QString();
}

/// The line is there in that lap, and nobody has crossed it or the first car did under this flag.
bool isEmptyOrUnder(int lap, int line, QStringView flag)
{
    const TLineCrossings *at = crossingsAt(lap, line);
    return at && (at->Crossings.isEmpty() || at->Crossings.first().TrackStatus == flag);
}

bool isLeftOut(const QString &number, const OrderOptions &options)
{
    const TCompetitorInfo *car = options.hideInactive ? shownCar(number) : nullptr;
    return options.hiddenCars.contains(number) || (car && !isActive(*car) && !isInPits(*car));
}

} // namespace

void sendToBack(TRunningOrderArray &order, const TCompetitorInfo &car)
{
    if (order.isEmpty())
        return;
    Ensure(Derived::TrackAndPitOrders);
    const bool led = IndexOfCar(car.Number, order) == 1;
    removeCar(order, car.Number);
    if (led)
        turnToLeader(order, furthestCar());
    order.append(carRow(car));
}

bool blendIn(TRunningOrderArray &order, const TCompetitorInfo &car)
{
    if (order.isEmpty())
        return true;
    Ensure(Derived::TrackAndPitOrders);
    const TCompetitorInfo *first = leaderOf(TrackPositionOrder);
    const bool leads = car.TrackPosition < 2 || (first && first->Number == car.Number);
    const TCompetitorInfo *prior = carAtPlace(TrackPositionOrder, car.TrackPosition - 1);
    if (!leads && (!prior || IndexOfCar(prior->Number, order) < 0))
        return false;
    removeCar(order, car.Number);
    order.insert(leads ? 1 : std::max(IndexOfCar(prior->Number, order), 0) + 1, carRow(car));
    return true;
}

void turnToLeader(TRunningOrderArray &order, const QString &number)
{
    if (const int row = IndexOfCar(number, order); row > 1)
        std::rotate(order.begin() + 1, order.begin() + row, order.end());
}

void removeCar(TRunningOrderArray &order, const QString &number)
{
    if (const int row = IndexOfCar(number, order); row > 0)
        order.remove(row);
}

const TLineCrossings *crossingsAt(int lap, int line)
{
    if (!LapLineCrossings.has(lap) || !LapLineCrossings[lap].Lines.has(line))
        return nullptr;
    return &LapLineCrossings[lap].Lines[line];
}

int findStartLap(int line)
{
    int lap = 0;
    while (isEmptyOrUnder(lap, line, u"U"))
        ++lap;
    return LapLineCrossings.has(lap) ? lap : -1;
}

int findRestartLap(int line)
{
    int lap = LapLineCrossings.size() - 1;
    while (lap > 0 && isEmptyOrUnder(lap, line, u"G"))
        --lap;
    return lap > 0 ? lap + 1 : -1;
}

TRunningOrderArray orderAtLine(const TLineCrossings &line, LineView view,
                               const OrderOptions &options, const TRunningOrderArray &frozen)
{
    TRunningOrderArray order(1);
    if (view != LineView::Freeze && !isFlag(ShownSession().TrackStatus, u"Y"))
        return order;
    int position = 0;
    for (const TCrossingInfo &crossing : line.Crossings) {
        ++position;
        if (isLeftOut(crossing.Number, options))
            continue;
        TRunningOrderDetail &row = order.emplace_back();
        row.Number = crossing.Number;
        row.Gap = view == LineView::StartGrid
            ? qint32(crossing.ElapsedTime - line.Crossings.first().ElapsedTime)
            : qint32(crossing.GapOnTrack);
        row.State = crossing.CrossingStatus;
        row.LineName = line.TimeLine;
        row.LineElapsed = crossing.ElapsedTime;
        row.TrackStatus = crossing.TrackStatus;
        row.Laps = crossing.Lap;
        row.Position = position;
        if (const int former = IndexOfCar(row.Number, frozen); former > 0)
            row.PositionChange = int(order.size()) - 1 - former;
    }
    return order;
}
