#pragma once

#include "Durations.h"
#include "StintEditing.h"
#include "TableReport.h"

/// The stints of our cars, or of all, and the commands that correct them. A double-click edits what
/// it hits; with Shift held it inserts a stint.
class TfrmStintReport : public TableReport
{
public:
    TfrmStintReport();

    MenuItem mnuIncludeFollowCars, mnuIncludeAllCars, mnuExcludeemptyPITLANEstops;
    MenuItem mnuDeleteStint, mnuEditStint, mnuInsertStint;

    void RefreshStintTimes();

protected:
    void fillTable() override { RefreshStintTimes(); }
    bool hidesColumn(const QString &field) const override;
    void FormatCell(int record, const QString &field, CellView &cell) const override;
    void updateItems() override;

private:
    std::vector<const TCompetitorInfo *> listedCars(bool all) const;
    void changeCurrent(const std::function<bool(const ShownStint &)> &change);
    void doubleClicked(int column, int row);

    // Of the drive-times report, 0 without one
    Milliseconds m_driveWindow{};
    Milliseconds m_mostInWindow{};
};
