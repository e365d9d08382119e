/*
 * Mixes the colours around the series from two anchors, background and text, so that a shade such
 * as the grid's follows from whichever background was chosen.
 */
#include "ChartColors.h"

#include "Theme.h"

namespace {

QColor between(const QColor &from, const QColor &to, double share)
{
    const auto channel = [share](int a, int b) { return a + int((b - a) * share); };
    return {channel(from.red(), to.red()), channel(from.green(), to.green()),
            channel(from.blue(), to.blue())};
}

} // namespace

ChartColors::ChartColors(ChartLook::Background wanted)
    : background(toQColor(themeColors().cell)), text(toQColor(themeColors().cellText))
{
    if (wanted == ChartLook::Background::OfTheme)
        return;
    const bool isBlack = wanted == ChartLook::Background::Black;
    background = isBlack ? Qt::black : Qt::white;
    text = isBlack ? Qt::white : Qt::black;
}

QColor ChartColors::caution() const
{
    return mixed(QColor(255, 225, 0), isDark() ? 0.22 : 0.3);
}

// Grey values decide. A colour fewer than 75 levels from the background is blended towards the
// text colour by what is missing: grey 235 on white lacks 55, so 55 / 235 of the way to black
// brings it to about 180.
QColor ChartColors::readable(Color color) const
{
    constexpr int LeastContrast = 75;
    const QColor plain = toQColor(color);
    const int ground = qGray(background.rgb()), own = qGray(plain.rgb());
    const int missing = LeastContrast - std::abs(own - ground);
    if (missing <= 0)
        return plain;
    return between(plain, text, double(missing) / std::abs(qGray(text.rgb()) - own));
}

QColor ChartColors::mixed(const QColor &color, double share) const
{
    return between(background, color, share);
}
