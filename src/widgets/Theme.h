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
    Color greenFlag, yellowFlag, redFlag; ///< behind whole rows: calmer than a single mark
};
const ThemeColors &themeColors();

/// While one lives, these are the light ones, whatever the windows look like.
class PaperColors
{
public:
    PaperColors();
    ~PaperColors();

private:
    Q_DISABLE_COPY(PaperColors)
    Theme m_former;
};

/// Of a cell that was filled in the dark look: its flag colours become those of the light one.
Color paperFlagColor(Color background);

/// Colours of the desktop as settings files name them. They follow the theme.
inline constexpr Color WindowColor = -16777211;
inline constexpr Color WindowTextColor = -16777208;
inline constexpr Color FormColor = -16777201;

QColor toQColor(Color color);
Color toColor(const QColor &color);
