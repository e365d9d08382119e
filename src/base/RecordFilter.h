#pragma once

#include "RecordSet.h"

/// The filter that a user typed: comparisons (=, <>, <, >, <=, >=) of columns, numbers and texts in
/// single or double quotes, joined by AND, OR, NOT and parentheses. Column names are taken in any
/// case, in brackets when they hold a blank; "PitLane <> NULL" means that there is a value.
/// A text that is empty or does not parse gives no function, so it hides nothing.
RecordSet::Filter parseFilter(const QString &text, const RecordSet &table);
