/*
 * Holds the light and the dark colour table and the theme that selects one of them. setTheme()
 * passes the choice on to the application as style and palette and registers the lookup for
 * desktop colours. PaperColors changes the selection alone, so code that asks themeColors() gets
 * light colours while the windows keep their palette.
 */
#include "Theme.h"

#include "ThemeStyle.h"

#include <QApplication>
#include <QPalette>

namespace {

// Turns the usual red-green-blue notation into a Color, which has red in its lowest byte: 0xF0F2F4
// becomes 0xF4F2F0.
constexpr Color rgb(int hex)
{
    return (hex & 0xFF) << 16 | (hex & 0xFF00) | hex >> 16;
}

constexpr ThemeColors lightColors{
    .window = rgb(0xF0F2F4),
    .cell = rgb(0xFFFFFF),
    .cellText = rgb(0x15191E),
    .faintText = rgb(0x656D76),
    .fixed = rgb(0xDFE3E8),
    .fixedText = rgb(0x15191E),
    .line = rgb(0xC6CCD3),
    .selection = rgb(0xBFD9F5),
    .accent = rgb(0x1F6FC5),
    .greenFlag = rgb(0xA8E0A8),
    .yellowFlag = rgb(0xFFE86B),
    .redFlag = rgb(0xDB4A42),
};

// Not quite black and white: easier on eyes that have been up all night.
constexpr ThemeColors darkColors{
    .window = rgb(0x22262B),
    .cell = rgb(0x16191D),
    .cellText = rgb(0xE3E6EA),
    .faintText = rgb(0x8B949E),
    .fixed = rgb(0x30363D),
    .fixedText = rgb(0xE3E6EA),
    .line = rgb(0x3E464F),
    .selection = rgb(0x24486E),
    .accent = rgb(0x5AA2EC),
    .greenFlag = rgb(0x1E5B34),
    .yellowFlag = rgb(0x786200),
    .redFlag = rgb(0x8E2A2A),
};

Theme currentTheme = Theme::Light;

QPalette palette(const ThemeColors &colors)
{
    const QColor window = toQColor(colors.window);
    const QColor text = toQColor(colors.cellText);
    // This constructor derives shades and remaining roles from the button and window colours; the
    // lines below replace those that must match the table.
    QPalette palette(toQColor(colors.fixed), window);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText,
                            QPalette::ToolTipText, QPalette::HighlightedText})
        palette.setColor(role, text);
    palette.setColor(QPalette::Base, toQColor(colors.cell));
    palette.setColor(QPalette::AlternateBase, window);
    palette.setColor(QPalette::ToolTipBase, toQColor(colors.fixed));
    palette.setColor(QPalette::Highlight, toQColor(colors.selection));
    palette.setColor(QPalette::Link, toQColor(colors.accent));
    palette.setColor(QPalette::Mid, toQColor(colors.line));

    const QColor faint = toQColor(colors.faintText);
    palette.setColor(QPalette::PlaceholderText, faint);
    // Must follow the calls without a group, because those set the disabled colours too.
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, faint);
    palette.setColor(QPalette::Disabled, QPalette::Base, window); // also an empty field shows it
    return palette;
}

/// A settings file names a desktop colour by its number.
Color desktopColor(Color color)
{
    const ThemeColors &colors = themeColors();
    // The number is in the low byte: WindowColor, -16777211, is 0xFF000005 in 32 bits, which gives
    // 5 and so the cell colour. FormColor gives 15 and falls to the default.
    switch (color & 0xFF) {
    case 5: // window
    case 24: // tool tip
        return colors.cell;
    case 7: // texts of menus, windows, titles, buttons, tool tips
    case 8:
    case 9:
    case 18:
    case 23:
        return colors.cellText;
    case 13: // selection
    case 29:
        return colors.selection;
    case 14:
        return colors.cellText;
    case 17: // disabled text
    case 19:
        return colors.faintText;
    case 6: // frames and shadows
    case 10:
    case 11:
    case 16:
    case 21:
        return colors.line;
    case 26: // link
        return colors.accent;
    default:
        return colors.window;
    }
}

} // namespace

void setTheme(Theme theme)
{
    // Comes first, since themeColors() below already reads it.
    currentTheme = theme;
    setDesktopColors(desktopColor);
    // One style serves both themes, because it asks for the colours while it paints; the
    // application owns it.
    if (!dynamic_cast<ThemeStyle *>(QApplication::style()))
        QApplication::setStyle(new ThemeStyle);
    QApplication::setPalette(palette(themeColors()));
}

Theme theme()
{
    return currentTheme;
}

const ThemeColors &themeColors()
{
    // Refers to a constant table: a reference kept across a change of theme still shows the former
    // colours.
    return currentTheme == Theme::Dark ? darkColors : lightColors;
}

// Each object restores the theme it found, so nested ones must end in the reverse order, as they
// do in nested scopes.
PaperColors::PaperColors() : m_former(std::exchange(currentTheme, Theme::Light)) {}

PaperColors::~PaperColors()
{
    currentTheme = m_former;
}

Color paperFlagColor(Color background)
{
    // Only exact matches count, and the shade is carried over: the dark green darkened by 25
    // percent becomes the light green darkened by 25 percent. Other backgrounds come back
    // unchanged.
    for (const auto flag :
         {&ThemeColors::greenFlag, &ThemeColors::yellowFlag, &ThemeColors::redFlag})
        for (const int shade : {0, 25}) // every other row may be darker
            if (background == DarkenColorByPercent(darkColors.*flag, shade))
                return DarkenColorByPercent(lightColors.*flag, shade);
    return background;
}

QColor toQColor(Color color)
{
    const Color plain = ColorToRGB(color);
    // Red is the lowest byte, so a plain 0xFF0000 is pure blue here.
    return {plain & 0xFF, plain >> 8 & 0xFF, plain >> 16 & 0xFF};
}

Color toColor(const QColor &color)
{
    // Three bytes have no room for transparency, so it is dropped.
    return color.red() | color.green() << 8 | color.blue() << 16;
}
