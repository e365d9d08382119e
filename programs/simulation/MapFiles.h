#pragma once

#include "Track.h"

namespace feed {

/// Writes the outline of the track, a point per metre, and "<name>_Pit.csv" beside it. False when
/// that fails.
bool writeMapFiles(const Track &track, const QString &fileName);

} // namespace feed
