#pragma once

#include "DateTimes.h"

#include <optional>

/// While another session is shown, what the feed tells of a run lies in its log only. The run's
/// file says so, for the next start of a program that has died meanwhile.
struct UnstoredTime
{
    DateTime start = 0;
    QString log;
};

void noteUnstoredTime(const UnstoredTime &time); ///< in the open session database
std::optional<UnstoredTime> takeUnstoredTime(); ///< the note is gone then
