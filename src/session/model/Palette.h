#pragma once

/// The colours that tell cars apart. A hue or lightness of 0 takes all of them in turn.
void BuildColorPalette(int Count, float Hue, float Lightness, float Saturation);
