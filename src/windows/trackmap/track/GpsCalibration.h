#pragma once

#include <QPointF>

#include <optional>

class MapGeometry;

/// Where the outline lies on the globe; all 0 until the user has said so.

inline double GPSRefLongitude = 0, GPSRefLatitude = 0; ///< degrees, of the reference point
inline double GPSLongitudeScale = 0, GPSLatitudeScale = 0; ///< metres per degree
inline double GPSAngle = 0; ///< radians
inline int GPSRefPoint = 0; ///< an index of the outline

/// Longitude and latitude of a place in a map; nothing without a calibration.
std::optional<QPointF> screenToGps(const MapGeometry &geometry, QPointF pixels);
QPointF gpsToScreen(const MapGeometry &geometry, QPointF degrees);
