#pragma once

#include "CompetitorRecords.h"

#include <QStringList>

#include <functional>
#include <optional>

/// A car in a running order. Times are in time units.
struct TRunningOrderDetail
{
    QString Number;
    QString Driver;
    QString TrackStatus; ///< at its last crossing
    QString LineName; ///< of that crossing
    qint64 LineElapsed = 0;
    qint32 Gap = 0; ///< to the car ahead on the road
    qint32 Laps = 0;
    qint32 Position = 0;
    qint32 PositionChange = 0; ///< rows lost since the field was frozen
    QString State; ///< "T" on the track, else "P"
    qint32 ClassPosition = 0;
    QString ClassName;
    std::optional<qint32> LapsSincePit; ///< none where the feed doesn't tell stops
    qint32 LapsDown = 0; ///< in its class
    qint32 LapsDownAtFreeze = 0;
    bool PassAround = false; ///< between the safety car and the leader of its class
    bool LappedAtFreeze = false;
    double LastLap = 0; ///< seconds, or the speed; 0 for none
};
/// Element r is row r; element 0 is not used.
using TRunningOrderArray = QList<TRunningOrderDetail>;

/// The row of a car, -1 when it has none.
int IndexOfCar(const QString &number, const TRunningOrderArray &order);
/// 1 while the safety car leads the list, which the frozen order lacks; else 0.
int safetyOffset(const TRunningOrderArray &order);
/// Sets what the car's last crossing tells.
void takeCrossing(TRunningOrderDetail &row, const TCompetitorInfo &car);

struct OrderOptions
{
    bool hideInactive = false;
    bool excludeEmergencyCars = false;
    bool excludeOtherClasses = false;
    bool includeClassLeaders = false;
    bool liveRank = false;
    bool lastNameOnly = false;
    bool showSpeed = false;
    QStringList hiddenCars;
    std::function<bool(const QString &)> showsClass; ///< unset: every class
};

/// The shown cars as they follow each other on the road. Under a race's caution the list begins at
/// the safety car, and those that don't run come last. Changes of position are counted against the
/// reference.
TRunningOrderArray buildRunningOrder(const OrderOptions &options,
                                     const TRunningOrderArray &reference = {});
/// Who took the checkered flag first, and who is last on the road.
QString lastCarCaption();
