#include "Palette.h"

#include "Colors.h"
#include "Model.h"

#include <cmath>

void BuildColorPalette(int Count, float Hue, float Lightness, float Saturation)
{
    constexpr float GoldenRatio = 0.618033988749895F;
    constexpr float bands[] = {0.3F, 0.4F, 0.5F, 0.6F, 0.7F, 0.8F, 0.55F, 0.45F, 0.65F, 0.35F};
    constexpr int ColorsPerBand = 13;
    Palette = DynArray<qint32>(std::max(0, Count));
    for (int index = 0; index < Palette.size(); ++index) {
        const float turns = float(index + 1) * GoldenRatio;
        const size_t band = size_t(index / ColorsPerBand);
        const float lightness = band < std::size(bands) ? bands[band] : 0.5F;
        Palette[index] = HSLToColor(Hue == 0 ? turns - std::floor(turns) : Hue, Saturation,
                                    Lightness == 0 ? lightness : Lightness);
    }
}
