#pragma once

#include "CellLook.h"
#include "CompetitorRecords.h"
#include "GridColors.h"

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

    QString title;
    Kind kind = Unknown;
    bool asSpeed = false;
    int section = -1;
};

/// What the menu says about the live sections.
struct LiveOptions
{
    enum Reference { OwnBestLap, BestSplits, P1Lap } reference = OwnBestLap;
    bool clearsOnNewLap = true;
    bool hidesSections = false;
    bool toP1Lap = true; ///< "± P1" against the best lap of P1
    bool withProjectedTimes = true; ///< in "P+"
    bool holdsLastSpeed = false; ///< in "Proj." after the line
};

/// One refresh: what all rows have in common.
class LiveCells
{
public:
    explicit LiveCells(const LiveOptions &options);

    /// The texts of a car's row, with the marks that the colours come from.
    QStringList row(const TCompetitorInfo &car, const std::vector<LiveColumn> &columns) const;

private:
    struct Projection
    {
        QString lap, toOwnBest, toP1, toP6;
    };
    struct SectionTexts
    {
        QString time, delta;
    };
    struct SectionTime;

    Projection project(const TCompetitorInfo &car, bool asSpeed) const;
    QString betterMark(const TCompetitorInfo &car) const;
    QString heldOrProjected(const TCompetitorInfo &car, bool asSpeed) const;
    SectionTexts section(const TCompetitorInfo &car, int index, bool asSpeed,
                         const TLapTimes &reference) const;
    SectionTime findSection(const TCompetitorInfo &car, int index) const;
    const TLapTimes &referenceOf(const TCompetitorInfo &car) const;
    QString placeText(const TCompetitorInfo &car) const;

    QString time(qint64 units) const;
    QString speed(qint64 units, double miles) const;

    const LiveOptions &m_options;
    const TCompetitorInfo *m_p1 = nullptr;
    const TCompetitorInfo *m_p6 = nullptr;
    const TLapTimes *m_p1Lap = nullptr; ///< the reference of "Delta vs P1 Lap"
    qint64 m_elapsed; ///< of the session
};

/// The look of a cell, and its text without marks.
ShownCell liveCellLook(const LiveColumn &column, const QString &text, const RowLook &row);
