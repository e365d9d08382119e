#pragma once

#include "Derived.h"
#include "Model.h"

/// Adds a car that is out on the track. It stays where it is when more are added.
inline TCompetitorInfo &addCar(const QString &number, const QString &className = {})
{
    CompetitorList.reserve(50);
    TCompetitorInfo &car = CompetitorList.append();
    car.Number = car.DisplayNumber = number;
    car.LastName = number;
    car.Status = u"Active"_qs;
    car.ClassName = className;
    car.ClassIndex = -1;
    car.CarColor = DefaultCarColor;
    for (int index = 0; index < ClassList.size(); ++index)
        if (ClassList[index].Name == className)
            car.ClassIndex = index;
    return car;
}

/// The car was at the time line then.
inline void pass(TCompetitorInfo &car, int lap, int line, qint64 time)
{
    car.CurrentLap = lap;
    car.LapList.growTo(lap + 1);
    car.LapList[lap].Crossings.growTo(line + 1);
    car.LapList[lap].Crossings[line].ElapsedTime = car.LastLineTime = time;
    car.Location.LastTimeLineIndex = line;
    MarkChanged(Derived::Ways);
}

/// The numbers of the cars in an order, "7 12 3".
inline QString numbers(const TArrayOfScoreboard &order)
{
    QStringList texts;
    for (int place = 1; place < order.size(); ++place)
        texts += CompetitorList.has(order[place].Index) ? CompetitorList[order[place].Index].Number
                                                        : u"-"_qs;
    return texts.join(u' ');
}
