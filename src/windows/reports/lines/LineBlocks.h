#pragma once

#include "LapRecords.h"

/// The lap chart per time line, in LapLineCrossings: a block per lap, and in it for every line the
/// cars in the order in which they crossed it. It is built from the log of the crossings.
class LineBlocks
{
public:
    /// Places the next rows of the log, as many as take a few milliseconds. True while more wait.
    bool ReadLineCrossings();
    void startOver();
    /// With the leader's lap in progress, or -1.
    void PlaceCrossing(const TCrossingInfo &crossing, int leaderLap);

    int longestCell() const { return m_longestCell; }

private:
    void followSession();

    int m_lines = 0;
    int m_generation = -1; ///< of the database that was read
    bool m_wasRed = false;
    bool m_hasPlaced = false;
    int m_longestCell = 0;
};

/// The crossings of a line in a block; none for what the chart lacks.
const DynArray<TCrossingInfo> &lineCell(int block, int line);
/// The car's number, then letters for the flag and the pit lane, and "-" when it is laps down.
QString lineCellText(const DynArray<TCrossingInfo> &cell, int place);
/// The pit lane's lines count for those beside them on the track, and have no column of their own.
bool hasLineColumn(int line);
