#pragma once

/// Gives every section and time line of the track its reference times: the shortest plausible one,
/// the one under yellow, and those kept from an earlier session, of the track and of each class.
void rebuildReferenceLaps();
/// A feed may count in other units than the program did when the track's map was loaded. The
/// reference times follow, as long as there is no car.
void followTimeUnits();
