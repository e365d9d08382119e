#pragma once

#include <QtGlobal>

/// Takes the start of the session, in milliseconds since day 0. False when it is known: the clocks
/// of a feed are cut off at the millisecond.
bool correctSessionStart(qint64 start);
