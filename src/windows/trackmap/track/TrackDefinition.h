#pragma once

#include "MapLook.h"
#include "Outcome.h"

#include <vector>

class MapGeometry;

/// The settings file beside a map: its sections, time lines, control lines and labels.

/// A text of the user's on the map.
struct TLabelLocations
{
    QPoint Position; ///< of its centre, in track coordinates
    QString Caption;
    ColoredFont Font;
};
/// Every map shows them, since they are kept with the track.
extern std::vector<TLabelLocations> CustomLabels;

/// Keys that it doesn't know stay as they are. Nothing happens without a map file.
void SaveTrackDefinition(const MapGeometry &geometry);
/// Sections and time lines are taken when the track has none, or when the file says that they
/// replace those of the feed. Otherwise the result is the track record that the file offers, if
/// any.
QString LoadTrackDefinition(MapGeometry &geometry);
/// Anything else would reach the decoders as if the timing system had sent it.
bool isTrackRecord(const QString &text);

/// Reads the outlines and the definition, which become those of TrackMapFile.
Outcome readMap(const QString &fileName, MapGeometry &geometry, QString &offeredRecord);

/// Makes two time lines the control lines and lets the outlines begin there.
Outcome SetControlLines(const QString &trackLine, const QString &pitLine);
/// The feed may name the former control lines again: the outlines then begin where they did in
/// their files. True when one has turned back.
bool followControlLines();
/// The usual lines take the place of control lines that the track doesn't have; the warning, if
/// any.
QString checkControlLines(const MapGeometry &geometry);
/// A map for practice and qualifying, whose control lines hold against those of the feed.
bool mapKeepsControlLines();
