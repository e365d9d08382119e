#pragma once

#include "MapScene.h"

#include <QRect>

#include <vector>

class QPainter;

/// The part of a map that stands still: track, pit lane, time lines, labels, compared laps.

/// A label that the user can move.
struct MapLabel
{
    enum Kind { Section, Custom, Temperature };

    Kind kind;
    int index; ///< of the section, the custom label or the time line
    QRect place;
};

/// What a drawing has made of the map.
struct MapPicture
{
    QString caption; ///< empty: it is just the track map
    QString shortCaption; ///< for a tab; empty: the same
    QString pageTitle;
    std::vector<MapLabel> labels; ///< the last one on top
};

enum class Medium {
    PrimaryMap,
    FurtherMap, ///< also without compared laps, section labels stand where the user puts them
    Paper
};
/// Over the background, in pixels of the screen: for a page the painter is scaled.
MapPicture drawStaticMap(QPainter &painter, QSize area, const MapScene &scene, Medium medium);

/// Of the track under the present flag.
Color trackColor(const MapScene &scene, Color background);
/// Of a track that shows the green flag.
Color greenFlagColor(Color background);
