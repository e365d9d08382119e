#pragma once

#include "TrackRecords.h"

#include <vector>

/// The track's sections and time lines, from the feed, the track definition file or the database.

/// Derives distances, types, pit and control lines and reference laps from the sections, and books
/// every car's section times under the new section indexes. With positions, the distances of time
/// lines are taken from the sections anew.
void RebuildSections(bool RebuildPositions);
/// Adds the custom sections of the track definition file.
void LoadCustomSections();
void SaveTrackToDatabase();
/// Reads the track of the session code in SessionRecord.
void LoadTrackFromDatabase();
/// Keeps the reference lap for the next session at this track.
void SaveDefaultLap();
QString TrackDefinitionFile();

/// The sections that start and end at a time line, by section index.
struct LineSections
{
    std::vector<int> starts;
    std::vector<int> ends;
};
const LineSections &SectionsAtLine(PooledText TimeLine);
/// To be called when names or lines of sections changed without RebuildSections.
void TrackLinesChanged();

/// "S" sections count in the lap.
bool CountsInLap(int SectionIndex);
