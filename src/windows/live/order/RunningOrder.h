#pragma once

#include "Durations.h"
#include "FrozenOrders.h"
#include "GridWindow.h"
#include "RunningOrderColumns.h"
#include "TextLiterals.h"
#include "TickTimer.h"

#include <optional>

/// The cars as they follow each other on the road, with the gaps to ours and the place where it
/// would rejoin after a stop. Under a caution the frozen order can stand beside them.
class TfrmRunningOrder : public GridWindow
{
public:
    TfrmRunningOrder();

    void FormCreate() override;
    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void onChange(Changes changes, int car) override;
    void ppmMenuPopup() override;

    void toggleMenuItem(MenuItem *sender = nullptr);

    void FreezeField();
    void FreezeAtTimeline(int lap, int line); ///< follows the line until ClearFreeze
    void ClearFreeze();
    void AddCrossingToFrozenOrder(const TCompetitorInfo &car); ///< at the pit-in line
    void ApplyBlendLineCrossing(const TCompetitorInfo &car);

    TRunningOrderArray DisplayList, FrozenOrder, BlendOrder, UndoOrder;
    QStringList HiddenCars;
    Milliseconds GapThreshold{}, CautionGapThreshold{}; ///< 0 = off
    qint32 DisplayPrecision = 3;
    Color PassAroundColor = 255;
    TSVATimer tmrUpdate; ///< with interval 0 the window follows the crossings
    TStringGrid &sgdResults;

    MenuItem mnuBlendLine, mnuPause, mnuRestart, mnuStartGrid, mnuShowDetails, mnuShowSpeed,
        mnuGap2Us, mnuShowDriver, mnuShowLastName, mnuHighlightGap, mnuHighlightLeadLap,
        mnuHighlightPassAround, mnuHighlightLDCautionOnly, mnuHighlightLDTeamClassOnly,
        mnuLapDownAFTERCaution, mnuLiveRank, mnuShadedRows, mnuHideInactive, mnuAutoFreezeField,
        mnuShowLastCaronLap, mnuPostPitCar, mnuHighlightLSP, mnuHighlightTeamCars,
        mnuExcludeOtherClasses, mnuIncludeClassLeaders, mnuHighlightTeamClassLeaderOnly,
        mnuExcludeEmergencyCars, mnuDocktoMain, mnuDocktoResults, mnuOpenOnCaution;
    MenuItem mnuClearFreeze, mnuFreezeField, mnuUndo, mnuSetLeader, mnuGapPrecision,
        mnuPassAroundColor, mnuHighlightLL, mnuLSPThresholds, mnuTimedRefreshes;

protected:
    void fillGrid() override;
    QString carAt(int row) const override;
    void resetColumns() override;
    void saveLayout() override;
    void keepOptions(const SettingsSection &section) override;
    void FormHide() override;
    void changeEvent(QEvent *event) override;

private:
    /// A time line in a lap; -1 for none.
    struct LineInLap
    {
        int lap = -1, line = -1;

        const TLineCrossings *crossings() const { return crossingsAt(lap, line); }
    };

    void buildMenu();
    OrderOptions orderOptions();
    OrderLookOptions lookOptions() const;
    bool showsBlendOrder() const;
    void UpdateTitles();
    void DisplayRunningOrder();
    void keepWidths();
    void forgetShownWidths();
    void widenColumn(int column, const QString &longest);
    void fitWidth(int growth);

    // Commands
    void refreshAll();
    void DocktoMain(MenuItem *sender);
    void checkDockItems();
    void SetHighlightGap();
    void SetLSPThreshold(const QString &className);
    void chooseClassColor(int column, int row);

    // The freeze
    void BuildStartGridOrder();
    void BuildRestartOrder();
    bool beginLineView();
    void followFreeze();
    void SetLeader();
    void hideCar(const QString &number);
    QString numberAt(int column, int row) const;
    void setFloatingCaption(const QString &caption);
    QString withOptions(const QString &order = u"Running Order"_qs) const;
    static QString captionTime(qint64 time);

    QString m_caption; ///< unless the last car or a pause is told
    Color m_tint = CellLook::Unset; ///< of the cells while a frozen order is in use
    std::optional<ShownOrderColumns> m_columns; ///< as laid out; none: to be done again
    bool m_isLoading = false; ///< the stored width is that for the stored columns
    OrderColumnWidths m_widths; ///< that the user may have changed
    std::vector<qsizetype> m_longestTexts; ///< by column
    LineInLap m_freeze, m_lineView;
    QPoint m_mouseCell{-1, -1};
};
