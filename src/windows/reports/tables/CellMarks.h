#pragma once

#include "CellLook.h"

/// Colours by which a cell of a report stands out.

void mark(CellLook &look, Color background); ///< with a text that reads well on it
void markFlag(CellView &cell); ///< that holds a flag's letter
/// A time in the pit lane below the required one is yellow; red when it was too short even without
/// the way from the box to the exit.
void markShortStop(CellLook &look, qint64 time);
