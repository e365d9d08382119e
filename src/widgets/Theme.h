#pragma once

#include "Colors.h"

#include <QColor>

/// Light and dark look of the whole program, switched at run time.
enum class Theme { Light, Dark };

void setTheme(Theme theme);
Theme theme();

/// The colours that grids and own painting use.
struct ThemeColors
{
    Color window, cell, cellText, faintText, fixed, fixedText, line, selection, accent;
};
const ThemeColors &themeColors();

/// Colours of the desktop as settings files name them. They follow the theme.
inline constexpr Color WindowColor = -16777211;
inline constexpr Color WindowTextColor = -16777208;
inline constexpr Color FormColor = -16777201;

QColor toQColor(Color color);
Color toColor(const QColor &color);
