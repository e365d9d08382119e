#pragma once

#include "Outcome.h"

#include <QString>

/// The user's changes to the track. Each is kept beside the map, if there is one, and the session
/// and the windows follow.

void trackEdited(); ///< after one of the names or figures was set
void saveTrackConfiguration();

void setTrackLength(double miles);
/// False: another section goes by that name.
bool setAlias(const QString &section, const QString &alias);
/// The sections that begin or end there get their new lengths. False: it isn't on the lap.
bool moveTimeLine(const QString &line, double metres);

Outcome addSection(const QString &name, const QString &startLine, const QString &endLine);
bool canDeleteSection(const QString &name); ///< the feed would bring its own back
void deleteSection(const QString &name);

/// Every section time anew from the crossings, a car at a time.
void regenerateSectionTimes();
