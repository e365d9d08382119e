#include "ShownCars.h"

#include "Moments.h"
#include "Numbers.h"
#include "Registry.h"
#include "ReplayedView.h"
#include "SectionTimes.h"
#include "Vocabulary.h"

#include <QStringTokenizer>

namespace {

/// From 0; -1 for a car of another team.
int placeInTeam(QStringView number)
{
    int place = 0;
    for (const QStringView listed : qTokenize(TeamCarList, u',', Qt::SkipEmptyParts)) {
        if (listed.trimmed() == number)
            return place;
        ++place;
    }
    return -1;
}

} // namespace

const TCompetitorInfo *shownCar(int index)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    return cars.has(index) ? &cars[index] : nullptr;
}

const TCompetitorInfo *shownCar(const QString &number)
{
    if (number.isEmpty())
        return nullptr;
    const TCompetitorInfo *car = shownCar(FindOrAddCompetitor(number));
    if (!ReplayState.Active || (car && car->Number == number))
        return car;
    // The live cars may have changed places since the replayed ones were taken.
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const auto found = std::ranges::find(cars, number, &TCompetitorInfo::Number);
    return found == cars.end() ? nullptr : &*found;
}

const TLapTimes &lapOrNone(const TCompetitorInfo &car, int lap)
{
    static const TLapTimes none;
    const bool isAhead = ReplayState.Active && lap > car.Laps;
    return car.LapList.has(lap) && !isAhead ? car.LapList[lap] : none;
}

const TSectionTimes *shownSection(const TCompetitorInfo &car, int lap, int section)
{
    const TSectionTimes *found = sectionOfLap(car, lap, section);
    const bool isToCome =
        found && ReplayState.Active && found->ElapsedTime >= elapsedNow(ShownSession());
    return found && !isToCome && HasTime(found->SectionTime) ? found : nullptr;
}

QString driverOfLap(const TCompetitorInfo &car, int lap)
{
    const QString &driver = lapOrNone(car, lap).Driver;
    const bool isFirstTold = lap > 1 && lap <= car.Laps && lapOrNone(car, lap - 1).ElapsedTime < 1;
    return driver.isEmpty() && !isFirstTold ? car.Driver : driver;
}

TCompetitorInfo *liveCar(const QString &number)
{
    const int index = FindOrAddCompetitor(number);
    return CompetitorList.has(index) ? &CompetitorList[index] : nullptr;
}

void changeLiveSession(const std::function<void()> &change)
{
    {
        const LiveScope live;
        change();
    }
    if (const TSessionInfo &moment = ReplayState.Session; ReplayState.Active)
        ShowReplayedMoment(roundToInt(moment.ElapsedSeconds * unitsPerSecond(moment)));
}

const TCompetitorInfo *carAtPlace(const TArrayOfScoreboard &order, int place)
{
    return order.has(place) ? shownCar(order[place].Index) : nullptr;
}

const TCompetitorInfo *leaderOf(const TArrayOfScoreboard &order)
{
    return carAtPlace(order, 1);
}

QStringList teamCarNumbers()
{
    return QString(TeamCarList).remove(u' ').split(u',', Qt::SkipEmptyParts);
}

bool isTeamCar(QStringView number)
{
    return placeInTeam(number) >= 0;
}

bool isFirstTeamCar(QStringView number)
{
    return placeInTeam(number) == 0;
}
