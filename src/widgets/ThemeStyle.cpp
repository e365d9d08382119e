#include "ThemeStyle.h"

#include "Theme.h"

#include <QPainter>
#include <QStyleFactory>
#include <QStyleOptionTab>

namespace {

/// The edge of a tab at the page that it belongs to.
QRect pageEdge(const QStyleOptionTab &tab, int width)
{
    QRect edge = tab.rect;
    switch (tab.shape) {
    case QTabBar::RoundedSouth:
    case QTabBar::TriangularSouth:
        edge.setHeight(width);
        break;
    case QTabBar::RoundedWest:
    case QTabBar::TriangularWest:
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
    painter.fillRect(tab.rect,
                     toQColor(chosen        ? colors.cell
                                  : hovered ? colors.fixed
                                            : colors.window));
    if (chosen)
        painter.fillRect(pageEdge(tab, std::max(2, tab.fontMetrics.height() / 6)),
                         toQColor(colors.accent));
}

} // namespace

ThemeStyle::ThemeStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("fusion"))) {}

void ThemeStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option,
                               QPainter *painter, const QWidget *widget) const
{
    if (element != PE_PanelMenu) {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        return;
    }
    painter->setPen(toQColor(themeColors().faintText));
    painter->setBrush(toQColor(themeColors().window));
    painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
}

void ThemeStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                             const QWidget *widget) const
{
    const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
    const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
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
