#pragma once

#include "Form.h"
#include "GapMapPainter.h"
#include "Menu.h"
#include "TickTimer.h"

/// Who is how many seconds ahead of our car on the road, who is behind, and where a stop would put
/// it.
class TfrmLinearMap : public Form
{
public:
    TfrmLinearMap();

    void FormCreate() override;
    void LoadSettings(const SettingsFile &settings) override;
    /// Applies the options.
    void toggleMenuItem();
    const GapMap &map() const { return m_map; }

    Menu ppmMenu;
    MenuItem mnuUndock, mnuHorizontal, mnuVertical, mnuTimeGap, mnuDistanceGap, mnu1Lap, mnuHalfLap,
        mnuCustomScale;
    MenuItem mnuStayOnTop, mnuHideBorders, mnuFast6Colors, mnuHighlightSlowCars,
        mnuSlowCarIgnoreClass, mnuHighlightSlowCarsInSection, mnuHighlightTeamCars,
        mnuFlashLeaderunderCaution, mnuPostPitforMyClass, mnuPostPitforSelected, mnuShowOverTake,
        mnuTireType, mnuTicks, mnuLeaderOnTop, mnuReverseScale;
    MenuItem mnuAddTimeRange, mnuClearCustomRanges, mnuSetBackgroundColor, mnuSetFont,
        mnuSetLineColor, mnuSetLeaderColor, mnuSetTeamCarColor, mnuSetCarTransparency;
    TSVATimer tmrRefreshDisplay;

    GapMapLook look;
    MarkerOptions markers; ///< its switches follow the menu
    bool hasOwnLeaderColor = false; ///< else that of the track map
    double customscale = 0; ///< seconds
    int EdgeWidth = 2;

protected:
    void FormShow() override;
    void FormResize() override;
    void keepOptions(const SettingsSection &section) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    void buildMenu();
    GapMapOptions options() const;
    void setCustomScale();
    void AddTimeRange();
    bool chooseColor(Color &color); ///< false when the user cancels
    void SetFont();
    void setCarTransparency();

    GapMap m_map;
    GapMapPainter m_painter;
    bool m_hasAnnouncedStop = false;
};
