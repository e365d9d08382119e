/*
 * Converts between pixels of a map and degrees on the globe by way of metres from one shared
 * reference point of the outline; screenToGps undoes step by step what gpsToScreen does.
 */
#include "GpsCalibration.h"

#include "MapGeometry.h"

#include <QtMath>

namespace {

double turn(const MapGeometry &geometry)
{
    return GPSAngle - qDegreesToRadians(geometry.Angle);
}

} // namespace

std::optional<QPointF> screenToGps(const MapGeometry &geometry, QPointF pixels)
{
    // The three scales are divisors below, and the reference point has to exist in the outline.
    if (GPSLongitudeScale == 0 || GPSLatitudeScale == 0 || geometry.Scale <= 0
        || GPSRefPoint >= geometry.ScreenPoints.size())
        return std::nullopt;
    const QPointF reference = pointAt(geometry.ScreenPoints, GPSRefPoint);
    const QPointF metres = turnedAbout(pixels - reference, -turn(geometry), {}) / geometry.Scale;
    return QPointF(GPSRefLongitude + metres.x() / GPSLongitudeScale,
                   GPSRefLatitude - metres.y() / GPSLatitudeScale);
}

QPointF gpsToScreen(const MapGeometry &geometry, QPointF degrees)
{
    // Latitude is subtracted the other way round because Y grows downwards on the screen.
    const QPointF metres((degrees.x() - GPSRefLongitude) * GPSLongitudeScale,
                         (GPSRefLatitude - degrees.y()) * GPSLatitudeScale);
    return pointAt(geometry.ScreenPoints, GPSRefPoint)
        + turnedAbout(metres * geometry.Scale, turn(geometry), {});
}
