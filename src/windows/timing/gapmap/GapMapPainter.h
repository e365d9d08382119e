#pragma once

#include "GapMap.h"

#include <QFont>
#include <QPixmap>

#include <map>

class QPainter;

struct GapMapLook
{
    Color bgcolor = Black;
    Color fgcolor = White;
    int CarAlpha = 200;
    bool ticks = true;
    std::vector<TTimeRange> CustomTimeRanges;
};

/// Draws a map. A marker is drawn once and then only copied, wherever its car goes.
class GapMapPainter
{
public:
    void paint(QPainter &painter, QSize size, const GapMap &map, const GapMapLook &look);

    static int markerRadius(const QFontMetrics &metrics);

private:
    const QPixmap &picture(const GapMap::Car &car, const QPainter &painter, const GapMapLook &look);

    std::map<std::pair<QString, GapMarker>, QPixmap> m_pictures;
    std::tuple<QFont, int, Color, qreal> m_drawnWith; ///< what else those depend on
};
