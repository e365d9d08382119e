#pragma once

#include "ChartLook.h"

#include <QColor>

/// The colours around the series, for a background.
struct ChartColors
{
    explicit ChartColors(ChartLook::Background wanted = ChartLook::Background::OfTheme);

    QColor background, text;

    bool isDark() const { return background.lightness() < 128; }
    QColor faint() const { return mixed(text, 0.55); }
    QColor grid() const { return mixed(text, 0.14); }
    QColor caution() const;
    /// The colour, made darker or lighter where it would get lost on the background.
    QColor readable(Color color) const;

private:
    QColor mixed(const QColor &color, double share) const;
};
