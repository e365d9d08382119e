/*
 * Calculates with colours: makes them from hue, saturation and lightness, shifts their channels by
 * percentages and picks a text colour that can be read on a background. New colours are put
 * together in fromChannels(), which rounds and limits each channel. ContrastingTextColor()
 * resolves desktop colours through ColorToRGB(), then tries the text colour, shades of it and at
 * last black or white. The function that setDesktopColors() stores is the only state that changes.
 */
#include "Colors.h"

#include "Numbers.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

Color (*desktopColor)(Color) = nullptr;

constexpr int channel(Color color, int index)
{
    return color >> (8 * index) & 0xFF;
}

// Values outside 0 to 255 are cut off, so callers may overshoot. Red 255, green 128 and blue 0
// give 255 + 128 * 256 = 33023.
Color fromChannels(double red, double green, double blue)
{
    const auto byte = [](double value) { return std::clamp(roundToInt32(value), 0, 255); };
    return byte(red) | byte(green) << 8 | byte(blue) << 16;
}

template <class Change>
Color eachChannel(Color color, Change change)
{
    return fromChannels(change(channel(color, 0)), change(channel(color, 1)),
                        change(channel(color, 2)));
}

/// As the eye sees it, from 0 (black) to 1 (white): green counts most, and mean values are dark.
double luminance(Color color)
{
    static const auto linear = [] {
        std::array<double, 256> values;
        for (size_t value = 0; value < values.size(); ++value)
            values[value] = std::pow(double(value) / 255, 2.2);
        return values;
    }();
    return 0.2126 * linear[size_t(channel(color, 0))] + 0.7152 * linear[size_t(channel(color, 1))]
        + 0.0722 * linear[size_t(channel(color, 2))];
}

/// Nearly black or white: such a text may as well be the other.
bool isPlain(Color color)
{
    const auto [least, most] =
        std::minmax({channel(color, 0), channel(color, 1), channel(color, 2)});
    return most - least < 64 && (most < 64 || least > 190);
}

} // namespace

Color HSLToColor(float hue, float saturation, float lightness)
{
    if (saturation == 0)
        return fromChannels(lightness * 255.0, lightness * 255.0, lightness * 255.0);

    const double s = saturation;
    const double l = lightness;
    const double q = l <= 0.5 ? l * (1 + s) : l + s - l * s;
    const double p = 2 * l - q;
    // Only the fraction of a position counts, so hue + 1/3 and hue - 1/3 may leave the range from
    // 0 to 1. Hue 0 with saturation 1 and lightness 0.5 has q = 1 and p = 0: red becomes 255,
    // green and blue 0.
    const auto value = [p, q](float position) {
        const double u = position - std::floor(position);
        if (6 * u < 1)
            return 255 * (p + (q - p) * 6 * u);
        if (2 * u < 1)
            return 255 * q;
        if (3 * u < 2)
            return 255 * (p + (q - p) * (2.0 / 3 - u) * 6);
        return 255 * p;
    };
    return fromChannels(value(hue + 1.0F / 3), value(hue), value(hue - 1.0F / 3));
}

// In proportion to each channel: 20 percent turns 100 into 120 and leaves black as it is.
Color LightenColorByPercent(Color color, int percent)
{
    return eachChannel(color, [percent](int c) { return c + percent * c / 100.0; });
}

// By a share of the full range: 20 percent turns 100 into 151 and makes black lighter, too.
Color BrightenColorByPercent(Color color, int percent)
{
    return eachChannel(color, [percent](int c) { return c + percent / 100.0 * 255; });
}

Color DarkenColorByPercent(Color color, int percent)
{
    return LightenColorByPercent(color, -percent);
}

double ColorBrightness(Color color)
{
    return (channel(color, 0) + 2 * channel(color, 1) + channel(color, 2)) / 4.0 * 100 / 255;
}

Color ContrastingTextColor(Color background, Color text)
{
    constexpr double Readable = 4.5;
    const double ground = luminance(ColorToRGB(background));
    const auto isReadable = [ground](Color color) {
        const double ink = luminance(color);
        // A contrast of at least 4.5 to 1 between the lighter and the darker, with 0.05 added to
        // both.
        return std::max(ground, ink) + 0.05 >= Readable * (std::min(ground, ink) + 0.05);
    };
    const Color plainText = ColorToRGB(text);
    if (isReadable(plainText))
        return text;
    const bool isLight = isReadable(Black);
    if (!isPlain(plainText)) {
        for (const int percent : {10, 25, 50, 75}) {
            const Color shade = isLight ? DarkenColorByPercent(plainText, percent)
                                        : BrightenColorByPercent(plainText, percent);
            if (isReadable(shade))
                return shade;
        }
    }
    // One of the two can be read on any ground: black from a luminance of 0.175 up (0.225 / 0.05 =
    // 4.5), white below that (more than 1.05 / 0.225 = 4.67).
    return isLight ? Black : White;
}

Color ColorToRGB(Color color)
{
    if (color >= 0)
        return color;
    return desktopColor ? desktopColor(color) : color & White;
}

void setDesktopColors(Color (*resolve)(Color))
{
    desktopColor = resolve;
}
