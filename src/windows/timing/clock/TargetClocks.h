#pragma once

#include "Clock.h"

/// Clocks that count towards something that the user or a pit stop sets: the questions that set
/// them, and their readouts.

void SetCountdownToClock(Clock &clock, bool byUser);
void SetCountDownFromClock(Clock &clock, bool byUser);
void readCountdown(Clock &clock);

void SetPenaltyClock(Clock &clock, bool byUser);
void readPenalty(Clock &clock);

void setGuaranteedGreenTime(Clock &clock, bool byUser);
void readGuaranteedGreen(Clock &clock);

void readPitTimer(Clock &clock);
void setPitLaunchTimer(Clock &clock, bool byUser);
void readPitLaunchTimer(Clock &clock);

void SetNumberofStages(Clock &clock);
/// Asks how long the live session lasts.
void SetDuration();

/// "1:15", and never "-0".
QString wholeSecondsText(double seconds);
