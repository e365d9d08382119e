#pragma once

#include "SessionRecords.h"

/// The flag periods, and what laps and crossings bear of them.

/// A letter, or the text of a rarer flag.
QString FlagOfPeriod(const TFlagInfo &Period);
/// When the last period under one of these flags had ended, 0 = there was none until that time.
qint64 endOfLastPeriod(QStringView flags, qint64 until);
/// Stamps the flag periods onto laps, crossings and sections, and fills leader laps and gaps, in
/// short steps.
class FlagStamping
{
public:
    bool step(); ///< false when it is done

private:
    size_t m_phase = 0;
    int m_next = 0;
};
void ApplyFlagPeriodsToCrossings(); ///< at once
/// Leader laps and gaps of a lap, by the lap chart. False when nobody has been on it.
bool fillLeaderLaps(int number);
