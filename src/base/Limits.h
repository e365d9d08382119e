#pragma once

#include "DynArray.h"

/// How far an array may grow to a number that came from a feed or a file. A number beyond its
/// limit is a damaged record.
namespace Limits {

inline constexpr int Cars = 900;
inline constexpr int Laps = 20'000;
inline constexpr int Positions = 1'000;
inline constexpr int Classes = 1'000;
inline constexpr int Sections = 1'000;
inline constexpr int TimeLines = 1'000;
inline constexpr int OrderPlaces = 65'534;
inline constexpr int Announcements = 10'000;
inline constexpr int TextLength = 1 << 20;
inline constexpr qint64 InflatedBytes = qint64(2) << 30;

/// The most elements that a stream may give to an array of this type; a type with a limit of its
/// own has it beside its declaration. Arrays with the limit 0 are always carried empty.
template <class Element>
inline constexpr int Elements = 65'535;

/// A count or index from outside, valid from 0 up to and including the limit.
constexpr bool within(qint64 number, int limit)
{
    return number >= 0 && number <= limit;
}

} // namespace Limits
