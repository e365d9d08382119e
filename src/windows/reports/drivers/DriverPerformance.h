#pragma once

#include "DriverLaps.h"
#include "TableReport.h"

/// Drivers compared by their best lap and by the means of their best laps. A click on a rating,
/// with Ctrl held, assigns another.
class TfrmDriverPerformance : public TableReport
{
public:
    TfrmDriverPerformance();

    MenuItem mnuSetLapsToCompare, mnuUpdateCarList;
    /// How many laps the two means take, see DriverLaps.h
    double CountA = 3;
    double CountB = 10;

protected:
    void fillTable() override;
    bool hidesColumn(const QString &field) const override;
    void FormatCell(int record, const QString &field, CellView &cell) const override;
    void toggleMenuItem(const MenuItem &sender) override;
    void forget() override;
    void keepOptions(const SettingsSection &section) override;
    QString carAt(int) const override { return {}; }

private:
    void addDriver(const QString &driver, const QString &number, const QString &rating);
    void assignRating(int record);
    void SetLapsToCompare();
    void UpdateCarList();

    DriverComparison m_comparison;
    QStringList m_cars; ///< once listed, a car stays until an option changes
    bool m_areEntered = false; ///< the user has named them, and wants to see no others
};
