#pragma once

#include "Colors.h"

#include <QPointF>
#include <QRect>
#include <QStringList>

class CellFont;
class QPainter;
struct MapMenu;
struct MapScene;
struct TCompetitorInfo;

/// One car on the map.
struct CarMarker
{
    enum Shape { Round, Square, Diamond };

    QPointF centre;
    QString number;
    Shape shape = Round;
    int size = 0; ///< from the centre to the edge
    Color fill = Black, outline = White, text = White;
    int alpha = 255;
    int ringWidth = 0;
    Color ring = Black;

    QRect bounds(const CellFont &font) const;
    /// With anti-aliasing, as the painter has it.
    void paint(QPainter &painter, const CellFont &font) const;
};

/// Of markers whose numbers are so high.
int markerSize(int textHeight);
/// The numbers that the user has hidden, on all maps.
extern QStringList HiddenOnMaps;
/// Cars have the colours of their classes.
bool showsClassColors(const MapMenu &menu);
/// Whether a map shows the car at all.
bool isOnMap(const TCompetitorInfo &car, const MapScene &scene);
/// How the car looks at this moment, wherever it is.
CarMarker markerOf(const TCompetitorInfo &car, const MapScene &scene, int size);
