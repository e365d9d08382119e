#pragma once

#include <QtGlobal>

/// Takes the start of the session, in milliseconds since day 0. One at midnight counts to the day
/// before, since a StartTimeOfDay of 0 stands for none. False when it is known: the clocks of a
/// feed are cut off at the millisecond.
bool setSessionStart(qint64 start);
