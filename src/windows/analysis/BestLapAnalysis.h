#pragma once

#include "RankingWindow.h"

/// F4: the best lap of each car or driver, section by section.
class TF4 : public RankingWindow
{
public:
    TF4();

    MenuItem mnuHideDeltas, mnuHideSectionTimes, mnuHideSectionRank, mnuShowSpeed,
        mnuStandardSections, mnuIntermediateSections, mnuTrapSpeedSections, mnuCustomSections,
        mnuAutosize, mnuDeltavsBestSectionTime, mnuInvalidateFastLap, mnuResetInvalidatedLaps,
        mnuExcludeP2PLaps, mnuUseDatabase;

    void FormCreate() override;

protected:
    void updateItems() override { mnuRatings.setVisible(mnuShowByDrivers.isChecked()); }
    void cellPressed(int column, int row) override;

    QString title() const override;
    bool readsDatabase() const override { return mnuUseDatabase.isChecked(); }
    AnalysisTable makeTable(const Participants &who, DriverBests &bests) override;
    std::vector<AnalysisColumn> makeColumns() const override;
    bool fitsItself() const override { return mnuAutosize.isChecked(); }
    CellLook carLook(const RowLook &row, bool isIdentity) const override;
    qint64 leadersTime(const TCompetitorInfo &leader, int section) const override;

private:
    bool showsSection(const TSectionData &section) const;
    std::function<QString(qint64)> lapTexts() const;
    void addLapColumns(std::vector<AnalysisColumn> &columns) const;
    void addSectionColumns(std::vector<AnalysisColumn> &columns, int section) const;
    void addCarColumns(std::vector<AnalysisColumn> &columns) const;
    void toggleFixedColumns(int column, int row);

    QString m_pressedCar;
};
