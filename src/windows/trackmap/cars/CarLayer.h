#pragma once

#include "CarMarker.h"

#include <QPolygonF>
#include <QRegion>

#include <vector>

class QLabel;

/// What moves on a map, as it is at one moment.
struct CarLayer
{
    /// Where a car would rejoin: a band along the track, or a disc at a single point.
    struct Shadow
    {
        QPolygonF points;
        Color color;
        int size;
    };

    std::vector<CarMarker> markers; ///< the last one on top
    std::vector<Shadow> shadows;
    QString heldBack; ///< a followed car that was taken out of the order to lie on top

    QRegion region(const CellFont &font) const;
    void paint(QPainter &painter, const CellFont &font) const;
};

/// The cars where the estimate has them now, with numbers in this font.
CarLayer DrawCars(const MapScene &scene, const CellFont &font);
int carsOnTrack(); ///< without safety cars
/// "IN PIT: 12,7 [18 cars on track]". Where not all numbers have room, the tool tip tells them.
void showCarsInPit(QLabel &strip, int onTrack);
