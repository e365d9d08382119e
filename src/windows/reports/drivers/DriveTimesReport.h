#pragma once

#include "DriveTimes.h"
#include "Durations.h"
#include "TableReport.h"
#include "TextLiterals.h"
#include "TickTimer.h"

class DriverRatings;

/// How long each driver has driven, against the most and the least that his class allows, and
/// against the limit within a sliding window.
class TfrmDriveTimesReport : public TableReport
{
public:
    TfrmDriveTimesReport();
    static TfrmDriveTimesReport *existing(); ///< null until somebody has asked for it

    MenuItem mnuFreezeCarList, mnuByCar, mnuReverseStints, mnuHidePreviousStints;
    MenuItem mnuShowHours, mnuTOD, mnuWindowFuture, mnuLastWindow, mnuExpandTotalTime;
    MenuItem mnuSetMaximumTime, mnuSetMinimumTime, mnuSetDriveWindow, mnuSetMaxInWindow;
    MenuItem mnuSaveDriverClassifications, mnuCleanDuplicates, mnuExcludeRedTimes;
    MenuItem mnuFilter90percent, mnuResetStints;

    /// 0 = none. The first two hold for classes without limits of their own.
    Milliseconds MaxTime{};
    Milliseconds MinTime{};
    Milliseconds DriveTimeWindow = 6h;
    Milliseconds DriveTimeMax = 4h;
    void limitsChanged() { option(&mnuSetMaximumTime); }

    void onChange(Changes changes, int car) override;

protected:
    void fillTable() override;
    bool hidesColumn(const QString &field) const override;
    void FormatCell(int record, const QString &field, CellView &cell) const override;
    void toggleMenuItem(const MenuItem &sender) override;
    void updateItems() override;
    void forget() override { m_cars.clear(); }
    void keepOptions(const SettingsSection &section) override;

private:
    using Stints = std::vector<const DrivenStint *>;
    struct Limit
    {
        MenuItem &item;
        QString command;
        QString key;
        Milliseconds &time;
    };
    std::array<Limit, 4> limits();
    void buildMenu();
    void askForLimit(const Limit &limit);
    void addDriver(const Stints &stints, const DriveClock &clock, const DriverRatings &ratings);
    void writeLimits(int row, const TCompetitorInfo *car, const DriveTime &time);
    bool isNearLimit(int record, const QString &field) const;
    void SaveDriverClassifications();
    void cleanDuplicates();
    void askAndResetStints();

    TSVATimer tmrUpdateDisplay{u"tmrUpdateDisplay"_qs};
    QStringList m_cars;
    QSet<QString> m_filled; ///< the fields of limits and ratings that any row has
};
