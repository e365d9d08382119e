#pragma once

#include "Flags.h"

/// A message may tell that the pits are open or closed.
void followPitLane(QStringView message);

/// While a replay jumps to a time, the decoders take only what the clocks and entries need.
extern bool SkipRecords;
/// A track record that replaces the feed's.
extern QByteArray TrackDefinitionOverride;
/// Session codes that the TimeGear decoder takes, in upper case; empty = all. "*" stands for any
/// text.
extern QString SessionFilter;
bool passesSessionFilter(QStringView sessionCode, const QString &filter = SessionFilter);
