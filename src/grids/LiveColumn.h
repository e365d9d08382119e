#pragma once

#include <QString>

/// A column of the live sections, known by its title: "Time", "S01", "S01*" for speeds, "DS01" for
/// the difference to the reference lap.
struct LiveColumn
{
    enum Kind {
        Unknown,
        Position,
        Number,
        Name,
        LastLap,
        Projected,
        ProjectedPosition,
        ToOwnBest, ///< "± FLT"
        Gap,
        BestLapNumber,
        BestLap,
        Lap,
        ToP1,
        ToP6,
        QualifyingTotal,
        Section,
        SectionDelta
    };

    static LiveColumn of(const QString &title);
    /// The title with which the column shows speeds, or times. Some show only one of them.
    QString titleAs(bool speeds) const;

    QString title;
    Kind kind = Unknown;
    bool asSpeed = false;
    int section = -1;
    bool isShown = true; ///< has a width
};
