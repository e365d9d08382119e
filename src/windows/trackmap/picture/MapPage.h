#pragma once

#include "MapScene.h"

class QPainter;
class QRect;

/// A map on paper: its title, a line on the session, and the map fitted into what is left of the
/// room. The window's own picture is not touched. The result is the first y below it.
int printMapBlock(QPainter &painter, const QRect &room, const MapScene &scene);
/// Of the print job, and at the foot of its page.
QString mapJobTitle(const MapScene &scene);
