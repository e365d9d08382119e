#include "Host.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Passes.h"
#include "SessionStore.h"

#include <QHash>

namespace {

/// The rows of a car by time line and elapsed time.
using CrossingRows = QHash<std::pair<PooledText, qint64>, qint64>;

CrossingRows rowsOf(const TCompetitorInfo &car)
{
    CrossingRows rows;
    Query stored = LineCrossingLogTable.select(
        u"WHERE SessionCode = ? AND Number = ? AND TransponderID = ?"_qs,
        {SessionRecord.SessionCode, car.Number, car.TransponderID});
    const int row = stored.column("IDX");
    const int line = stored.column("TimeLine");
    const int time = stored.column("ElapsedTime");
    while (stored.next())
        rows.insert({PooledText(stored.text(line)), stored.integer(time)}, stored.integer(row));
    return rows;
}

/// A lap in progress has no number yet.
int numberOf(const TCompetitorInfo &car, int lap)
{
    if (const int number = car.LapList[lap].LapNumber; number != 0)
        return number;
    return lap == car.LapList.size() - 1 ? car.CurrentLap : lap;
}

void saveCrossings(const TCompetitorInfo &car)
{
    CrossingRows rows = rowsOf(car);
    for (int index = 0; index < car.LapList.size(); ++index) {
        const TLapTimes &lap = car.LapList[index];
        const int number = numberOf(car, index);
        for (const TCrossingInfo &crossing : lap.Crossings) {
            if (crossing.TimeLine.isEmpty()) // not crossed
                continue;
            const Cells cells = {{"SessionCode", SessionRecord.SessionCode},
                                 {"Number", car.Number},
                                 {"TransponderID", car.TransponderID},
                                 {"TimeLine", crossing.TimeLine},
                                 {"ElapsedTime", crossing.ElapsedTime},
                                 {"TOD", crossing.TOD},
                                 {"TrackStatus", crossing.TrackStatus},
                                 {"CrossingStatus", crossing.CrossingStatus},
                                 {"Driver", lap.Driver},
                                 {"Lap", number},
                                 {"LeaderLap", lap.LeaderLap},
                                 {"GapOnTrack", crossing.GapOnTrack},
                                 {"PriorCar", crossing.PriorCar}};
            qint64 &row = rows[{crossing.TimeLine, crossing.ElapsedTime}];
            if (row > 0)
                LineCrossingLogTable.update(row, cells);
            else
                row = LineCrossingLogTable.insert(cells);
        }
    }
}

} // namespace

void SaveLineCrossings()
{
    if (!DatabaseEnabled || !SessionDatabase.isOpen())
        return;
    if (!LineCrossingLogTable.isOpen())
        LineCrossingLogTable.open();
    const ArrayOfCompetitors &cars = CompetitorList;
    for (int index = 0; index < cars.size(); ++index) {
        const double percent = 100.0 * index / cars.size();
        host().caption(u"Saving Line Crossings for Car #%1 (%2%)"_qs.arg(cars[index].Number,
                                                                         fixedText(percent, 3, 1)));
        saveCrossings(cars[index]);
    }
    CommitSession();
}
