#pragma once

#include "Colors.h"

#include <QPalette>

/// Light and dark look of the whole program, switched at run time.
enum class Theme { Light, Dark };

void setTheme(Theme theme);
Theme theme();

/// The colours that grids and own painting use.
struct ThemeColors
{
    Color window, cell, cellText, fixed, fixedText, line, selection, accent;
};
const ThemeColors &themeColors();
