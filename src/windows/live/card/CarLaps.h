#pragma once

#include "CardFields.h"
#include "PitStops.h"

#include <memory>

/// The rows of one car in a time card's table. It knows what it has written, so that one more lap
/// costs the same at the end of a race as at its start.
class CarLaps
{
public:
    enum class Update {
        Unchanged, ///< no lap has come
        Grown,
        Unfinished, ///< there is more to read than one step may take
        Shrunk, ///< rows of laps that the car has no more: the table has to begin anew
    };

    virtual ~CarLaps() = default;
    /// `changedLaps`: which laps of any car have changed since the last time, ascending.
    virtual Update update(const TCompetitorInfo &car, const std::vector<int> &changedLaps) = 0;
};

/// From the laps that the car holds. Table and fields outlive it.
std::unique_ptr<CarLaps> heldLaps(RecordSet &table, const CardFields &fields);
/// From the session's tables, which also have the laps that were invalidated.
std::unique_ptr<CarLaps> storedLaps(RecordSet &table, const CardFields &fields);

/// When the car ended the lap; null when nobody knows.
inline SqlValue lapsSinceStop(const TCompetitorInfo &car, int lap)
{
    const std::optional<int> stop = car.LapList.has(lap) ? lastStopBefore(car, lap) : std::nullopt;
    return stop ? SqlValue(lap - *stop) : SqlValue();
}
