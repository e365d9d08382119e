#pragma once

#include "ChartWindow.h"
#include "GraphMenu.h"
#include "LineGaps.h"
#include "TickTimer.h"

inline constexpr Changes GraphChanges = Change::Laps | Change::Lines | Change::Selection
    | Change::TeamCar | Change::Track | Change::Options | Change::Cleared;

/// For "Add Graph": a file that the user may have written for it.
QString extraGraphFile(int tag);

/// A window with one chart of the session: lap times, gaps, sections and the other kinds of its
/// menu. There is one from the start, and "Add Graph" opens more.
class TfrmGraphAnalysis : public ChartWindow, public GraphValues
{
public:
    explicit TfrmGraphAnalysis(bool isExtra = false);

    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void onChange(Changes changes, int car) override;

    GraphMenu ppmChart;
    Menu ppmEditCar;
    MenuItem mnuEditCarColor, mnuEditCarLineWidth, mnuEditCarShape, mnuEditCarShapeSize;
    QString HighlightedSeries; ///< the name of the one highlighted last

    /// Without a sender, "Pause" holds the chart as it is.
    void RefreshChart(const QObject *sender);
    /// Applies the options after a click on one, or after a change from outside (no sender).
    void toggleChartMenuItem(MenuItem *sender);
    void ppmChartPopup();
    // Without a sender, these apply the value as it stands.
    void setLineWidth(MenuItem *sender);
    void setPointSize(MenuItem *sender);
    void SetMinMax();

private:
    void buildChart() override;
    int tableDecimals() const override;
    void lookEdited() override;
    void refreshForFeed() override;
    void keepOptions(const SettingsSection &section) override;

    // GraphAnalysis.cpp: options
    void connectCommands();
    void settleChecks();
    void offerSections();
    void updateCaptions();
    void applyCarList(const MenuItem *sender);
    void applyWindowStyle();
    void resetScale();
    void turnLeftLimits();

    // GraphCommands.cpp: questions to the user, and the mouse
    void askFor(const MenuItem &option);
    bool askAverageLap();
    void askTimeRange();
    void askBottomLimits();
    void EditCarList();
    void AddVirtualCar();
    void setBaseLapColor();
    void LoadChartSettings();
    void SaveChartSettings();
    void clicked(const ChartClick &click);
    void HighlightSeries(const ChartClick &click);
    void showHighlights();
    QString highlightedCar() const;
    void editCarColor();
    void editCarValue(qint32 TCompetitorInfo::*field, const QString &title, const QString &name);
    void setCarLook(const QString &number, qint32 TCompetitorInfo::*field, qint32 value);

    const bool m_isExtra;
    QString m_caption;
    QString m_section; ///< of the track; its item exists only once there is a track
    QStringList m_highlighted;
    LineGaps m_lineGaps;
    TSVATimer tmrUpdate;
};
