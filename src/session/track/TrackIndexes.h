#pragma once

/// Laps hold their section times by section index and their crossings by time-line index. This
/// lets them, and whatever else holds such an index, follow when the lists of the track change:
///     TrackIndexes indexes;
///     ... change the track ...
///     indexes.follow();
class TrackIndexes
{
public:
    TrackIndexes();

    struct Change
    {
        bool sections = false; ///< other sections, or what counts as their best time is another
        bool timeLines = false; ///< time lines have other indexes
    };
    /// Touches no lap when the indexes are the same as before.
    Change follow();

private:
    bool m_sectionsKnown;
    bool m_linesKnown;
};
