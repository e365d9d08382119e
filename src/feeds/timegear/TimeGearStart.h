#pragma once

#include <QtGlobal>

/// A car was at a time line at this time of day, and at this time of the session. So the start of
/// the session is known, and after a red flag how long its clock stood still.
void settleStart(qint64 timeOfDay, qint64 elapsed);
