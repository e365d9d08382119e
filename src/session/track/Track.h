#pragma once

#include "TrackRecords.h"

#include <vector>

/// The track's sections and time lines, from the feed, the track definition file or the database.

/// Derives distances, types, pit and control lines and reference laps from the sections, and books
/// every car's section times under the new section indexes. With positions, the distances of time
/// lines are taken from the sections anew.
void RebuildSections(bool RebuildPositions);
/// Looks up the control lines, the pit lane and the ways there and from there by their names.
void FindSpecialLines();
/// Adds the user's own sections from the track definition file, if there is one, and rebuilds.
/// After new sections from the feed it comes before RebuildSections: sections that are missing
/// there lose their times.
void LoadCustomSections();
void SaveTrackToDatabase();
/// Reads the track of the session code in SessionRecord.
void LoadTrackFromDatabase();
/// Keeps the reference lap for the next session at this track.
void SaveDefaultLap();
/// Beside the track outline file; empty when there is none.
QString TrackDefinitionFile();
bool IsOvalVenue(const QString &Venue);
/// It may be another track than before.
void setVenue(const QString &venue);
/// Beside the pit lane the track has one section, the lap: it stands in until somebody describes
/// the track.
bool hasStandInSection();
/// Cars have driven laps, and none was seen anywhere but at the control line. A map may know more
/// lines than the feed.
bool areOnlyLapsTold();
/// A feed has told the venue. Without a track record the track's name only stands in for it.
bool isTrackKindKnown();

/// The sections that start and end at a time line, by section index.
struct LineSections
{
    std::vector<int> starts;
    std::vector<int> ends;
};
const LineSections &SectionsAtLine(PooledText TimeLine);
/// To be called when sections or time lines were changed or moved without RebuildSections. What
/// laps and cars hold follows.
void TrackLinesChanged();

/// "S" sections count in the lap.
bool CountsInLap(int SectionIndex);

/// What a section is by its type letters and its name.
struct SectionKind
{
    PooledText name;
    bool counts; ///< in the lap
    bool isCustom; ///< added by the user
    bool hasParts; ///< "S1" beside "S1A" or "S1B"
    bool mayEndInNextLap; ///< it ends at the control line, behind it or in the pit lane
};
/// By section index; known until the track changes.
const std::vector<SectionKind> &SectionKinds();
