#pragma once

#include "MapLook.h"

class QWidget;

/// What other windows need of the primary track map.

/// Its colours and fonts; the initial ones while there is no map.
const MapLook &primaryMapLook();
/// The widget that shows its picture, wherever that is; null while there is no map.
QWidget *primaryMapImage();
