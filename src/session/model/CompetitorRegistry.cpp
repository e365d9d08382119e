#include "CarSettings.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "Vocabulary.h"

#include <QHash>

namespace {

/// The cars by number. The stamp on the car list tells whether it is still the list known here.
struct CarsByNumber
{
    QHash<QString, int> last; ///< the last car with that number
    std::vector<int> previous; ///< per car the one before it with the same number, -1 = none
    int stamp = 0;
};

const CarsByNumber &carsByNumber()
{
    static CarsByNumber cars;
    if (cars.stamp != 0 && cars.stamp == CompetitorList.stamp())
        return cars;
    cars.last.clear();
    cars.previous.clear();
    for (const TCompetitorInfo &car : CompetitorList) {
        const int index = int(cars.previous.size());
        cars.previous.push_back(cars.last.value(car.Number, -1));
        cars.last.insert(car.Number, index);
    }
    CompetitorList.setStamp(++cars.stamp);
    return cars;
}

struct Keys
{
    int classIndex;
    int transponder;
    int entry;

    /// A car without a key of its own fits any.
    bool fit(const TCompetitorInfo &car) const
    {
        return (classIndex < 0 || car.ClassIndex == -1 || car.ClassIndex == classIndex)
            && (transponder < 0 || car.TransponderID < 0 || car.TransponderID == transponder)
            && (entry < 0 || car.EntryKey < 1 || car.EntryKey == entry);
    }
};

/// That car, or the nearest one before it with the same number, whose keys fit; -1 = none.
int fitting(int index, const Keys &keys)
{
    const CarsByNumber &cars = carsByNumber();
    while (index >= 0 && !keys.fit(CompetitorList[index]))
        index = cars.previous[index];
    return index;
}

int addCar(const QString &number, int transponder)
{
    if (CompetitorList.size() >= Limits::Cars)
        return -1;
    TCompetitorInfo car;
    car.Number = car.DisplayNumber = number;
    car.TransponderID = transponder;
    car.ClassIndex = -1;
    car.Marker = -1;
    car.ElapsedTime = -1;
    car.StintStartTime = -1;
    car.DriverID = -1;
    car.Status = CarStatus::NotBeenOut;
    car.Location.LastTimeLineIndex = std::max(0, FindOrAddTimeLine(PitInLine, false));
    car.Location.CurrentSectionIndex = GetSectionIndex(PitSectionName);
    CompetitorList.reserve(Limits::Cars); // cars stay where they are when another one comes
    CompetitorList.append(std::move(car));
    return CompetitorList.size() - 1;
}

} // namespace

int FindOrAddCompetitor(const QString &Number, int ClassKey, bool AddIfMissing, int TransponderKey,
                        int EntryKey, bool ReloadSettings)
{
    if (QStringView(Number).trimmed().isEmpty())
        return -1;
    int found =
        fitting(carsByNumber().last.value(Number, -1), {ClassKey, TransponderKey, EntryKey});
    const bool add = found < 0 && AddIfMissing;
    if (add)
        found = addCar(Number, TransponderKey);
    if (found >= 0 && (add || ReloadSettings) && !isSensor(CompetitorList[found].Number))
        loadCarSettings(CompetitorList[found]);
    return found;
}

std::vector<int> FindCompetitorsByNumber(const QString &Number, int ClassKey, int TransponderKey,
                                         int EntryKey)
{
    const CarsByNumber &cars = carsByNumber();
    const Keys keys{ClassKey, TransponderKey, EntryKey};
    std::vector<int> found;
    for (int index = fitting(cars.last.value(Number, -1), keys); index >= 0;
         index = fitting(cars.previous[index], keys))
        found.push_back(index);
    std::reverse(found.begin(), found.end());
    return found;
}

void CompetitorNumbersChanged()
{
    CompetitorList.setStamp(0);
}

int FindOrAddTeamDriver(const QString &DriverName, TCompetitorInfo &Competitor)
{
    DynArray<TTeamDriver> &drivers = Competitor.TeamDrivers;
    for (int index = 0; index < drivers.size(); ++index)
        if (drivers[index].Name == DriverName)
            return index;
    TTeamDriver driver;
    driver.Name = DriverName;
    drivers.append(std::move(driver));
    return drivers.size() - 1;
}
