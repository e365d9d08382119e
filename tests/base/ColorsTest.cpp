/*
 * Checks colour arithmetic on plain integers: conversion from hue, saturation and lightness,
 * changes by percent, and the choice of a text colour that can be read on its background.
 */
#include "Colors.h"

#include <QScopeGuard>

#include <gtest/gtest.h>

namespace {

// Red is in the lowest byte, so rgb(0, 45, 153) is 45 * 256 + 153 * 65536 = 10038528.
constexpr Color rgb(int red, int green, int blue)
{
    return red | green << 8 | blue << 16;
}

constexpr Color Grey = 12632256;

} // namespace

TEST(Colors, fromHueSaturationLightness)
{
    EXPECT_EQ(HSLToColor(0, 1, 0.5F), rgb(255, 0, 0));
    // The hue is a circle, so 1 is the same red as 0.
    EXPECT_EQ(HSLToColor(1, 1, 0.5F), rgb(255, 0, 0));
    EXPECT_EQ(HSLToColor(1.0F / 3, 1, 0.5F), rgb(0, 255, 0));
    // Without saturation the hue has no effect: each part is 0.4 * 255 = 102.
    EXPECT_EQ(HSLToColor(0.7F, 0, 0.4F), rgb(102, 102, 102));
    // the first colours of the palette of cars
    EXPECT_EQ(HSLToColor(0.618034F, 1, 0.3F), rgb(0, 45, 153));
    EXPECT_EQ(HSLToColor(0.236068F, 1, 0.3F), rgb(89, 153, 0));
}

TEST(Colors, changeByPercent)
{
    EXPECT_EQ(LightenColorByPercent(rgb(200, 200, 200), 50), White);
    // Lightening multiplies: 100 becomes 125, 2.5 is cut to 2, and 0 stays 0.
    EXPECT_EQ(LightenColorByPercent(rgb(100, 2, 0), 25), rgb(125, 2, 0));
    // Brightening adds half of 255 to each part, here 128, and stops at 255.
    EXPECT_EQ(BrightenColorByPercent(rgb(0, 100, 250), 50), rgb(128, 228, 255));
    EXPECT_EQ(DarkenColorByPercent(rgb(10, 200, 255), 100), Black);
}

TEST(Colors, keepTextReadable)
{
    struct Case
    {
        Color background, text, result;
    };
    for (const Case &c : {
             Case{Black, Black, White},
             {Black, White, White},
             {White, White, Black},
             {rgb(255, 255, 0), White, Black},
             {rgb(255, 69, 0), White, Black},
             {rgb(0, 191, 0), White, Black},
             {rgb(0, 0, 255), Black, White},
             {rgb(255, 128, 0), rgb(139, 0, 0), rgb(104, 0, 0)}, // still red
             {rgb(32, 32, 32), rgb(0, 0, 255), rgb(128, 128, 255)},
             {rgb(255, 0, 0), Grey, Black},
             {White, rgb(128, 128, 128), rgb(115, 115, 115)}, // still grey
         })
        EXPECT_EQ(ContrastingTextColor(c.background, c.text), c.result);
}

TEST(Colors, compareDesktopColorsByTheirValues)
{
    // The conversion is global and would otherwise reach later tests.
    const auto restore = qScopeGuard([] { setDesktopColors(nullptr); });
    setDesktopColors([](Color color) { return color == -5 ? White : Black; });
    // -8 counts as black on white and comes back unchanged, not as the value it stands for.
    EXPECT_EQ(ContrastingTextColor(-5, -8), -8);
    EXPECT_EQ(ContrastingTextColor(-5, White), Black);
}
