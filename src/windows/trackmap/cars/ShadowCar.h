#pragma once

#include "Colors.h"
#include "Model.h"

#include <optional>

/// Where a car would come back onto the track if it stopped now: where it was that long ago.

/// Metres from the control line, in the direction of the race; the same without a range.
struct RejoinRange
{
    double from, to;
};
/// For a stop that costs from `time` to `time + range`, and what refuelling takes. Nothing when the
/// flag, the car or the reference times don't allow to tell.
std::optional<RejoinRange> rejoinRange(const TCompetitorInfo &car, qint64 time, qint64 range);

/// A shadow beside that of the team car, as the post-pit window has it.
struct SecondShadow
{
    QString car; ///< a number, "P1" or "CP1"; empty = none
    double seconds = 0, range = 0;
    Color color = White;

    const TCompetitorInfo *competitor() const;
};
extern SecondShadow SecondPostPitCar;
