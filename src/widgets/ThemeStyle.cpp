/*
 * Sits on top of Qt's Fusion style and paints a few elements itself: tabs, check marks, some
 * frames, menu separators and scroll bars. The overrides choose by element and hand over to the
 * free functions above them; whatever they don't pick goes on to Fusion. Colours are fetched from
 * themeColors() at each painting, so a new theme takes effect with the next repaint.
 */
#include "ThemeStyle.h"

#include "Theme.h"

#include <QPainter>
#include <QStyleFactory>
#include <QStyleOptionTab>

namespace {

/// The edge of a tab at the page that it belongs to.
QRect pageEdge(const QStyleOptionTab &tab, int width)
{
    // The strip keeps the tab's full length and is cut to the given width on the side of the page:
    // tabs below a page have it on top, tabs on the left have it at their right.
    QRect edge = tab.rect;
    switch (tab.shape) {
    case QTabBar::RoundedSouth:
    case QTabBar::TriangularSouth:
        edge.setHeight(width);
        break;
    case QTabBar::RoundedWest:
    case QTabBar::TriangularWest:
        // QRect's right() is the last column inside, hence the 1. With left 0, a tab 100 wide and
        // a strip of 3, right() is 99, the new left is 97, and columns 97 to 99 remain.
        edge.setLeft(edge.right() + 1 - width);
        break;
    case QTabBar::RoundedEast:
    case QTabBar::TriangularEast:
        edge.setWidth(width);
        break;
    default:
        edge.setTop(edge.bottom() + 1 - width);
    }
    return edge;
}

void drawTab(const QStyleOptionTab &tab, QPainter &painter)
{
    const ThemeColors &colors = themeColors();
    const bool chosen = tab.state & QStyle::State_Selected;
    const bool hovered = tab.state & QStyle::State_MouseOver;
    // Being chosen is tested before hovering, so the chosen tab does not change under the pointer.
    painter.fillRect(tab.rect,
                     toQColor(chosen        ? colors.cell
                                  : hovered ? colors.fixed
                                            : colors.window));
    // The strip grows with the font but never gets thinner than 2 pixels: a text height of 18
    // gives 3, one of 10 would give 1 and gets 2. It is painted last, as the fill above covers the
    // whole tab.
    if (chosen)
        painter.fillRect(pageEdge(tab, std::max(2, tab.fontMetrics.height() / 6)),
                         toQColor(colors.accent));
}

/// A filled box with a tick, or a ring with a dot.
void drawIndicator(const QStyleOption &option, bool isRound, QPainter &painter)
{
    const ThemeColors &colors = themeColors();
    const bool enabled = option.state & QStyle::State_Enabled;
    const bool checked = option.state & QStyle::State_On;
    const QColor strong = toQColor(enabled ? colors.accent : colors.faintText);
    // Half a pixel inwards, the one-pixel outline runs through pixel centres; on the edges
    // antialiasing would spread it over two pixels.
    const QRectF box = QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5);

    // The painter belongs to the caller, who must get back its pen, brush and render hint.
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(checked ? strong : toQColor(colors.faintText));
    // A ring keeps the cell colour even when checked, because its dot has the strong colour and
    // would not show on it.
    painter.setBrush(checked && !isRound ? strong : toQColor(colors.cell));
    // Corners rounded by half the width turn a square box into a circle.
    const double radius = isRound ? box.width() / 2 : 2;
    painter.drawRoundedRect(box, radius, radius);
    if (checked && isRound) {
        painter.setBrush(strong);
        // These are radii, so the dot is half as wide as the ring.
        painter.drawEllipse(box.center(), box.width() / 4, box.width() / 4);
    } else if (checked) {
        // Takes fractions of the box, so that the tick scales with it: in a box of 10 by 10 its
        // first point lies 2.2 to the right and 5.2 down.
        const auto at = [&box](double x, double y) {
            return box.topLeft() + QPointF(x * box.width(), y * box.height());
        };
        painter.setPen(QPen(toQColor(colors.cell), box.width() / 7, Qt::SolidLine, Qt::RoundCap));
        painter.drawPolyline(QPolygonF{at(0.22, 0.52), at(0.42, 0.72), at(0.78, 0.28)});
    }
    painter.restore();
}

void drawFrame(const QStyleOption &option, const QColor &line, const QBrush &ground,
               QPainter &painter)
{
    painter.setPen(line);
    painter.setBrush(ground);
    // An outline drawn with a one-pixel pen reaches one pixel beyond the rectangle's width and
    // height; without the -1 its right and bottom lines would fall outside.
    painter.drawRect(option.rect.adjusted(0, 0, -1, -1));
}

void drawScrollBar(const QStyleOptionSlider &bar, const QStyle &style, QPainter &painter,
                   const QWidget *widget)
{
    const ThemeColors &colors = themeColors();
    const bool isHorizontal = bar.orientation == Qt::Horizontal;
    // ThemeStyle does not override subControlRect(), so the parts lie where Fusion puts them.
    const auto rectOf = [&](QStyle::SubControl part) {
        return style.subControlRect(QStyle::CC_ScrollBar, &bar, part, widget);
    };
    // The active part alone is not enough: the bar must also be under the pointer or held down.
    const auto isPointedAt = [&bar](QStyle::SubControl part) {
        return bar.activeSubControls & part
            && bar.state & (QStyle::State_MouseOver | QStyle::State_Sunken);
    };
    const auto drawButton = [&](QStyle::SubControl part, QStyle::PrimitiveElement arrow) {
        // Copies just the QStyleOption part, so the arrow gets its own rectangle while the bar's
        // option stays as it was.
        QStyleOption button = bar;
        button.rect = rectOf(part);
        if (isPointedAt(part))
            painter.fillRect(button.rect, toQColor(colors.line));
        // Comes back to ThemeStyle::drawPrimitive(), whose default case lets Fusion draw the
        // arrow.
        style.drawPrimitive(arrow, &button, &painter, widget);
    };
    painter.fillRect(bar.rect, toQColor(colors.window));
    // Drawn over the ground and one pixel smaller on each side, which leaves a margin around the
    // slider.
    painter.fillRect(
        rectOf(QStyle::SC_ScrollBarSlider).adjusted(1, 1, -1, -1),
        toQColor(isPointedAt(QStyle::SC_ScrollBarSlider) ? colors.faintText : colors.line));
    drawButton(QStyle::SC_ScrollBarSubLine,
               isHorizontal ? QStyle::PE_IndicatorArrowLeft : QStyle::PE_IndicatorArrowUp);
    drawButton(QStyle::SC_ScrollBarAddLine,
               isHorizontal ? QStyle::PE_IndicatorArrowRight : QStyle::PE_IndicatorArrowDown);
}

} // namespace

// QProxyStyle takes ownership of the style it is given.
ThemeStyle::ThemeStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("fusion"))) {}

void ThemeStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option,
                               QPainter *painter, const QWidget *widget) const
{
    const ThemeColors &colors = themeColors();
    switch (element) {
    case PE_IndicatorCheckBox:
    case PE_IndicatorRadioButton:
        drawIndicator(*option, element == PE_IndicatorRadioButton, *painter);
        break;
    case PE_FrameLineEdit: {
        const bool focused = option->state & State_HasFocus;
        // Without a brush only the outline is drawn, so the content of the field is not painted
        // over.
        drawFrame(*option, toQColor(focused ? colors.accent : colors.line), Qt::NoBrush, *painter);
        break;
    }
    case PE_PanelMenu:
        drawFrame(*option, toQColor(colors.faintText), toQColor(colors.window), *painter);
        break;
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

int ThemeStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                          QStyleHintReturn *result) const
{
    return hint == SH_DialogButtonBox_ButtonsHaveIcons
        ? 0
        : QProxyStyle::styleHint(hint, option, widget, result);
}

void ThemeStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                             const QWidget *widget) const
{
    // Either cast gives null for an option of another type, so the branches test the pointer
    // before they read from it.
    const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
    const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
    // A separator is recognised by its option alone, whichever control element is asked for.
    if (tab && element == CE_TabBarTabShape) {
        drawTab(*tab, *painter);
    } else if (item && item->menuItemType == QStyleOptionMenuItem::Separator) {
        const int y = item->rect.center().y();
        painter->setPen(toQColor(themeColors().line));
        painter->drawLine(item->rect.left() + 5, y, item->rect.right() - 5, y);
    } else {
        QProxyStyle::drawControl(element, option, painter, widget);
    }
}

/// Qt's own scroll bars are shaded, for which each of them wakes several threads.
void ThemeStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex *option,
                                    QPainter *painter, const QWidget *widget) const
{
    // Ordinary sliders bring the same option type, so the control has to be checked as well.
    const auto *slider = qstyleoption_cast<const QStyleOptionSlider *>(option);
    if (slider && control == CC_ScrollBar)
        drawScrollBar(*slider, *this, *painter, widget);
    else
        QProxyStyle::drawComplexControl(control, option, painter, widget);
}
