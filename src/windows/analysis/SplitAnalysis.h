#pragma once

#include "RankingWindow.h"
#include "SplitRows.h"

/// F1: the best or average time of each car or driver in every section, and the lap that they
/// would make.
class TF1 : public RankingWindow
{
public:
    TF1();

    MenuItem mnuHideDeltas, mnuHideSectionRank, mnuHideSectionTimes, mnuIncludeLap,
        mnuIncludeElapsedTime, mnuIncludeTOD, mnuStandardSections, mnuIntermediateSections,
        mnuLogicalSections, mnuSpeedTraps, mnuPitSections, mnuCustomSections,
        mnuSortbyIndividualSections, mnuVsOptimal, mnuVsP1, mnuVsCar, mnuAverageTimes,
        mnuBestRollingLap, mnuShowSpeed, mnuIgnoreInLapSectionTimes, mnuUseDatabase, mnuRecalculate;
    double AverageCount = 0; ///< of the best times; below 1 a share of them, 0 = as usual
    QString CompareCar;

    void FormCreate() override;
    void LoadSettings(const SettingsFile &settings) override;

protected:
    void keepOptions(const SettingsSection &section) override;
    QString feedNote() const override { return missingLinesNote(); }
    void toggleMenuItem(const MenuItem &sender) override;
    void updateItems() override;
    void resetColumns() override;

    QString title() const override;
    bool isAlwaysStamped() const override;
    bool readsDatabase() const override;
    AnalysisTable makeTable(const Participants &who, DriverBests &bests) override;
    std::vector<AnalysisColumn> makeColumns() const override;
    bool sortsEachSection() const override { return mnuSortbyIndividualSections.isChecked(); }
    CellLook carLook(const RowLook &row, bool isIdentity) const override;
    qint64 leadersTime(const TCompetitorInfo &leader, int section) const override;
    QString hintOf(const AnalysisRow &row, int section) const override;

private:
    void chooseBests();
    SplitOptions options() const;
    bool showsSection(const TSectionData &section) const;
    void addLapColumns(std::vector<AnalysisColumn> &columns) const;
    void addSectionColumns(std::vector<AnalysisColumn> &columns, int section) const;
    void askForCompareCar();
    void askForAverageCount();
    double averageCount() const;
};
