#pragma once

#include "Flags.h"
#include "ModelSettings.h"
#include "Replaying.h"

/// A message may tell that the pits are open or closed.
void followPitLane(QStringView message);

/// Seconds of the run: a program that hears of it later has joined it in progress.
inline constexpr double LateStart = 10;

/// Whether the TimeGear decoder takes records with this code.
bool passesSessionFilter(QStringView sessionCode, const QString &filter = SessionFilter);
