#pragma once

#include <QProxyStyle>

/// Flat tabs with a line of colour at the chosen one, and menus that stand out from what is below
/// them, in both themes. The rest is Qt's own.
class ThemeStyle : public QProxyStyle
{
public:
    ThemeStyle();

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                       const QWidget *widget) const override;
    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override;
};
