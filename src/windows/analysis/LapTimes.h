#pragma once

#include "AnalysisWindow.h"
#include "LapTimesChart.h"

/// F3: every lap of the chosen cars, or their times in one section, with averages.
class TF3 : public AnalysisWindow
{
public:
    TF3();

    MenuItem mnuSectionAnalysis, mnuSelectSection, mnuMyClass, mnuSortByLapTimes, mnuVsLaps, mnuTOD,
        mnuShowSpeed, mnuShowAverages, mnuLapsToAverage, mnuTowFilter, mnuHighlightTow,
        mnuHighlightP2PLaps, mnuSetHighlightColor, mnuStintAverages, mnusnn, mnuInvalidateLap,
        mnuResetInvalidatedLaps, mnuAutoSize, mnuExcludeSlowLaps, mnuExcludeShortStint,
        mnuManualUpdate, mnuCopyRAWToClipboard;
    double LapsToAverage = 1; ///< a share of the leader's laps; with 0 the count holds
    int LapsToAverageCount = 0;
    int ShortStintLimit = 0;
    Color TowLapColor;

    /// A count of laps, or with "%" a share of them. False, and no change, for anything else.
    bool setLapsToAverage(const QString &text);
    QString lapsToAverageText() const; ///< as setLapsToAverage() reads it
    void onChange(Changes changes, int car) override;

protected:
    void toggleMenuItem(const MenuItem &sender) override;
    void updateItems() override;
    void keepOptions(const SettingsSection &section) override;
    void forget() override;
    void showCaption() override;
    void fillGrid() override;
    void cellPressed(int column, int row) override;
    void FormHide() override;
    void saveCsv() override;

private:
    void offerSections();
    void askForSlowLaps();
    void askForShortStint();
    void askForLapsToAverage();
    void chooseTowColor();
    LapTimesOptions options();
    void updateChart();
    int endOfLatestLaps() const;
    bool followsLatestLaps() const;
    void showLatestLaps();
    void showChart();
    void setWidths();
    CellLook headerLook(int row) const;
    CellLook lapLook(int column, int row) const;
    QString hintAt(int column, int row) const;
    void writeTexts();

    LapTimesChart m_chart;
    QString m_selectedSection;
    LapTimesChart::Subject m_pressed;
    int m_usualWidth = 0; ///< that the columns were given last
    bool m_isSavedForGood = false; ///< as it was before the closing program hid it
    bool m_isOutdated = false; ///< all that the chart has kept
};
