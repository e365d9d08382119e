#pragma once

#include "RankingWindow.h"

/// F2: the top speed of each car or driver through every speed trap.
class TF2 : public RankingWindow
{
public:
    TF2();

    MenuItem mnuShowPitTraps, mnuIncludeLap, mnuIncludeElapsedTime, mnuIncludeTOD, mnuSortByTime,
        mnuIncludeInvalidatedLaps;

protected:
    QString feedNote() const override { return missingLinesNote(); }
    QString title() const override;
    AnalysisTable makeTable(const Participants &who, DriverBests &bests) override;
    std::vector<AnalysisColumn> makeColumns() const override;
    RowOrder order() const override;
    void sortBy(const SortField &field) override;

private:
    void addTrapColumns(std::vector<AnalysisColumn> &columns, int trap) const;
};
