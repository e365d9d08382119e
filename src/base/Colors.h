#pragma once

#include <QtGlobal>

/// A colour with red in the low byte, green in the second and blue in the third. A negative value
/// names a colour of the desktop.
using Color = qint32;

inline constexpr Color White = 16777215;
inline constexpr Color Black = 0;

Color HSLToColor(float hue, float saturation, float lightness);
Color LightenColorByPercent(Color color, int percent);
Color BrightenColorByPercent(Color color, int percent);
Color DarkenColorByPercent(Color color, int percent);
/// From 0 (black) to 100 (white).
double ColorBrightness(Color color);
/// The text colour where it can be read on the background, else a shade of it that can, or black or
/// white.
Color ContrastingTextColor(Color background, Color text);

/// The plain colour behind a desktop colour; the windows put the desktop's own colours here.
Color ColorToRGB(Color color);
void setDesktopColors(Color (*resolve)(Color));
