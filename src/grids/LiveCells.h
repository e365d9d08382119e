#pragma once

#include "CompetitorRecords.h"
#include "GridColors.h"
#include "ListedCars.h"
#include "LiveColumn.h"

#include <vector>

/// With the decimals of the live sections.
QString liveTime(qint64 time);
QString liveSpeed(double speed);

/// What the menu says about the live sections.
struct LiveOptions
{
    enum Reference { OwnBestLap, BestSplits, P1Lap, OwnBestSplits } reference = OwnBestLap;
    bool clearsOnNewLap = true;
    bool hidesSections = false;
    bool toP1Lap = true; ///< "± P1" against the best lap of P1
    bool withProjectedTimes = true; ///< in "P+"
    ListedCars listed;
};

/// The cells of the live sections: made for a refresh, with what all rows have in common.
class LiveCells
{
public:
    explicit LiveCells(const LiveOptions &options);

    /// A cell for every column; those of hidden columns are empty.
    std::vector<CellView> row(const RowLook &row, const std::vector<LiveColumn> &columns) const;

private:
    /// How a time compares with bests.
    enum class Mark { None, Better, PerhapsBest, Best };
    /// What is known of the lap in progress.
    struct NextLap
    {
        qint64 time = 0;
        QString note; ///< in place of the time
        bool isMeasured = false; ///< against the best laps
        Mark mark = Mark::None;
    };
    struct SectionTime;

    NextLap nextLap(const TCompetitorInfo &car) const;
    Mark projectionMark(const TCompetitorInfo &car) const;
    Mark lapMark(const TCompetitorInfo &car) const;
    CellView cell(const LiveColumn &column, const RowLook &row, const NextLap &next) const;
    CellView comparison(const LiveColumn &column, const RowLook &row, const NextLap &next) const;
    CellView section(const LiveColumn &column, const RowLook &row) const;
    QString sectionText(const LiveColumn &column, qint64 own, qint64 reference) const;
    SectionTime findSection(const TCompetitorInfo &car, int index) const;
    qint64 p1Time(const TCompetitorInfo &car, int section) const;
    qint64 referenceTime(const TCompetitorInfo &car, int section) const;
    CellView projectedPlace(const RowLook &row) const;

    static CellView shown(const QString &text, const RowLook &row, Mark mark = Mark::None);

    const LiveOptions &m_options;
    const TCompetitorInfo *m_p6 = nullptr;
    qint64 m_elapsed; ///< of the session
    bool m_isRace;
    bool m_isStopped; ///< by a red flag: no lap in progress counts
};
