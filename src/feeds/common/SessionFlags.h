#pragma once

#include "Flags.h"
#include "ModelSettings.h"
#include "Replaying.h"

/// A message may tell that the pits are open or closed.
void followPitLane(QStringView message);

/// Whether the TimeGear decoder takes records with this code.
bool passesSessionFilter(QStringView sessionCode, const QString &filter = SessionFilter);
