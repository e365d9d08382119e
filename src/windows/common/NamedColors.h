#pragma once

#include "Colors.h"

/// The fixed colours that mark cells and cars, beside Black and White.

inline constexpr Color Aqua = 0xFFFF00;
inline constexpr Color Blue = 0xFF0000;
inline constexpr Color Fuchsia = 0xFF00FF;
inline constexpr Color Gray = 0x808080;
inline constexpr Color Green = 0x008000;
inline constexpr Color Lime = 0x00FF00;
inline constexpr Color Orange = 0x00A5FF;
inline constexpr Color Purple = 0x800080;
inline constexpr Color Red = 0x0000FF;
inline constexpr Color Silver = 0xC0C0C0;
inline constexpr Color Yellow = 0x00FFFF;
