#pragma once

#include "LinePassages.h"
#include "RecordSet.h"

/// The crossings of one time line as rows, in the order of time. It follows the line as it grows.
class CrossingTable
{
public:
    CrossingTable();

    RecordSet rows; ///< times in time units

    const QString &LineName() const { return m_line; }
    void watch(const QString &line); ///< from its first crossing on
    void clear(); ///< what follows begins with the last crossing that was copied
    /// Copies what is new, as much as takes a few milliseconds. True while more waits.
    bool copy();
    int nearest(qint64 elapsed) const; ///< of the rows that the filter shows; -1 without any

private:
    void write(int row, const LinePassage &passage, const QString &flag, const LinePassage *before,
               int section);

    QString m_line;
    qint32 m_start = 0; ///< time of day of the session
    int m_first = 0; ///< the crossing that the rows begin with
    int m_last = 0; ///< that was copied
    /// Up to here nothing is expected to change. Later crossings are copied again each time: one
    /// may come late, and so may its section time.
    struct
    {
        int crossing = 0;
        int row = 0;
        qint64 time = 0; ///< of that crossing
    } m_settled;
};
