#pragma once

#include "LapRecords.h"

#include <QHash>

/// The lap chart per time line, in LapLineCrossings: a block per lap, and in it for every line the
/// cars in the order in which they crossed it. It is built from the log of the crossings, and only
/// when somebody reads it: a day's race has a million of them.
class LineBlocks
{
public:
    /// Those of the live session.
    static LineBlocks &ofSession();

    /// Places the next rows of the log, as many as take a few milliseconds. True while more wait.
    bool ReadLineCrossings();
    void startOver();
    /// With the leader's lap in progress, or -1.
    void PlaceCrossing(const TCrossingInfo &crossing, int leaderLap);

    int longestCell() const { return m_longestCell; }

private:
    void followFlag(const TCrossingInfo &crossing);

    int m_lines = 0;
    int m_generation = -1; ///< of the database that was read
    QString m_session; ///< of its rows; a file may hold several
    qint64 m_lastRow = 0;
    QHash<PooledText, int> m_slots; ///< by car where it was last placed: block x lines + line
    int m_firstSlot = 0; ///< of a car that was never placed
    bool m_wasRed = false;
    bool m_hasPlaced = false;
    int m_longestCell = 0;
};

/// The crossings of a line in a block; none for what the chart lacks.
const DynArray<TCrossingInfo> &lineCell(int block, int line);
