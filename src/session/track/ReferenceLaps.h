#pragma once

/// Gives every section and time line of the track its reference times: the shortest plausible one,
/// the one under yellow, and those kept from an earlier session, of the track and of each class.
void rebuildReferenceLaps();
