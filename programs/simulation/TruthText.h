#pragma once

#include "RunRecord.h"

#include <QByteArray>

namespace feed {

/// The record of a run for a reader: standings, flags, and every car's stops, stints and laps.
QByteArray truthText(const RunRecord &run);

} // namespace feed
