#include "CompetitorIndexes.h"

#include "Derived.h"
#include "LinePassages.h"
#include "Model.h"
#include "Registry.h"

namespace {

/// The elements lie in the order of the car list.
template <class T>
void rearrange(DynArray<T> &elements, const std::vector<int> &newIndexes)
{
    const DynArray<T> old = elements.clone();
    int kept = 0;
    for (int index = 0; index < old.size(); ++index) {
        if (newIndexes[index] < 0)
            continue;
        elements[newIndexes[index]] = old[index];
        ++kept;
    }
    elements.resize(kept);
}

void movePassages(DynArray<LinePassage> &passages, const std::vector<int> &newIndexes)
{
    const auto isGone = [&](const LinePassage &passage) { return newIndexes[passage.car] < 0; };
    const auto end = std::remove_if(passages.begin(), passages.end(), isGone);
    passages.resize(int(end - passages.begin()));
    for (LinePassage &passage : passages)
        passage.car = quint16(newIndexes[passage.car]);
}

bool hasLaps(const TCompetitorInfo &car)
{
    return car.Laps > 0 || car.LapList.size() > 1; // lap 0 is the grid
}

} // namespace

void MoveCompetitors(const std::vector<int> &newIndexes)
{
    bool moved = false;
    for (size_t index = 0; index < newIndexes.size(); ++index)
        moved |= newIndexes[index] != int(index);
    if (!moved)
        return;

    rearrange(CompetitorList, newIndexes);
    CompetitorNumbersChanged();
    if (!TelemetryLog.isEmpty()) {
        TelemetryLog.resize(int(newIndexes.size()));
        rearrange(TelemetryLog, newIndexes);
    }
    for (PassedLine &line : passedLines)
        movePassages(line.passages, newIndexes);

    const auto follow = [&](qint32 &index) {
        if (index >= 0 && index < int(newIndexes.size()))
            index = newIndexes[index];
    };
    for (TArrayOfScoreboard *order :
         {&LiveOrder, &BestTimeOrder, &QualifyingOrder, &BestValidLapOrder, &TrackProgressOrder,
          &LastLapOrder, &OnTrackOrder, &PitLaneOrder, &TrackPositionOrder}) {
        *order = order->clone(); // two names of one order would follow twice
        for (TScoreboard &place : *order)
            follow(place.Index);
    }
    for (ArrayOfLeaders *classes : {&ClassList, &TrackProgressClassList})
        for (TClassLeader &entry : *classes)
            follow(entry.LeaderIndex);
    follow(SessionRecord.FirstFinisher);
    follow(SessionRecord.BestValidLapCompetitor);
    follow(SessionRecord.LastRunningCar);
    follow(TeamCarIndex);
    follow(CurrentQualifier);

    // A removed car leaves a gap in the orders.
    for (Derived order : {Derived::TrackAndPitOrders, Derived::TrackProgress,
                          Derived::BestValidLaps, Derived::LastLaps})
        MarkChanged(order);
}

void RemoveCompetitors(const std::function<bool(const TCompetitorInfo &)> &isNoCar)
{
    std::vector<int> newIndexes;
    int kept = 0;
    for (const TCompetitorInfo &car : CompetitorList)
        newIndexes.push_back(isNoCar(car) && !hasLaps(car) ? -1 : kept++);
    MoveCompetitors(newIndexes);
}

std::vector<int> CarsInNumberOrder()
{
    std::vector<std::pair<QString, int>> keys;
    for (const TCompetitorInfo &car : CompetitorList) {
        QString number = car.DisplayNumber.toUpper();
        number.remove(u'X').remove(u'T');
        keys.emplace_back(number.rightJustified(3), int(keys.size()));
    }
    std::sort(keys.begin(), keys.end());
    std::vector<int> indexes;
    for (const auto &[number, index] : keys)
        indexes.push_back(index);
    return indexes;
}
