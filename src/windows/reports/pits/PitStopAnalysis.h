#pragma once

#include "TableReport.h"

/// Every pit stop with what it cost. It is worked out when the user asks, so that a base lap that
/// he has set stays while he compares.
class TfrmPitStopAnalysis : public TableReport
{
public:
    TfrmPitStopAnalysis();

    MenuItem mnuSetBaseLaptime, mnuTimelostvsLeader;
    MenuItem mnuShowLn, mnuShowSn, mnuShowIn, mnuShowCustomSections;
    MenuItem mnuShowPrePitLaptimes, mnuShowPostPitLaptimes, mnuAddPitStopAtChecker, mnuEngine;
    MenuItem mnuExcludenonGreenStops, mnuCustomFilter, mnuDeleteEmptyPITLANEstops;
    QString CustomFilter; ///< "PitLane>30"

    void RefreshPitStops(); ///< also while the window is hidden

protected:
    QString feedNote() const override { return missingLinesNote(); }
    void fillTable() override { RefreshPitStops(); }
    bool hidesColumn(const QString &field) const override;
    void FormatCell(int record, const QString &field, CellView &cell) const override;
    void toggleMenuItem(const MenuItem &sender) override;
    void updateItems() override;
    void keepOptions(const SettingsSection &section) override;

private:
    std::vector<const TCompetitorInfo *> listedCars();
    std::vector<int> shownSections() const;
    void SetBaseLaptime();
};
