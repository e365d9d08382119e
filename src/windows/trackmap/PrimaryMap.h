#pragma once

#include "MapLook.h"

class QWidget;

/// What other windows and the program need of the track map.

/// Its colours and fonts; the initial ones while there is no map.
const MapLook &primaryMapLook();
/// The widget that shows its picture, wherever that is; null while there is no map.
QWidget *primaryMapImage();

/// Once, when the program has started: asks for a map if the settings name none that can be read.
/// The circle needs none: it is taken where there never was a map, and when the user cancels.
void askForMissingMap();
/// It has told the track, and another session has taken its place.
void readTrackMapAgain();
/// The feed has named its control lines.
void takeControlLines(const QString &track, const QString &pit);
/// The feed has described its track: the warning, if that lacks one of the control lines.
QString checkControlLines();
/// The maps that compare best splits follow the main window's choice of the reference.
void compareSplitsWithLeader(bool withLeader);
