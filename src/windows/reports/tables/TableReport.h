#pragma once

#include "RecordSet.h"
#include "ReportWindow.h"
#include "TextLiterals.h"

/// A report over a work table with a column "Car". The table is built anew at each refresh; the
/// user's columns, order and current row stay.
class TableReport : public ReportWindow
{
public:
    struct Kind
    {
        QString name;
        QString caption;
        QString columnFile;
        QString rowKey; ///< the field that tells a car's rows apart
        QString order; ///< until the user sorts
        /// Rows come in the order of time: the view follows the newest. New laps wait until the
        /// user asks, so that nothing moves while he works on the rows.
        bool isLog = false;
        QStringList classFields{u"Car"_qs, u"Class"_qs, u"Driver"_qs}; ///< in the class's colour
        bool carColorsOverClass = false; ///< also in those
    };
    explicit TableReport(Kind kind);

    RecordSet WorkTable;
    TDBGrid &dbgResults;

    void FormCreate() override;
    void onChange(Changes changes, int car) override;

protected:
    virtual void fillTable() = 0;
    virtual bool hidesColumn(const QString & /*field*/) const { return false; } ///< by an option
    /// The cell has the colours of its row, and the text that its type and the options give.
    virtual void FormatCell(int /*record*/, const QString & /*field*/, CellView & /*cell*/) const {}

    void toggleMenuItem(const MenuItem &sender) override;
    void keepOptions(const SettingsSection &section) override;
    QString columnFile() const override { return m_kind.columnFile; }
    QString carAt(int row) const override;
    void resetColumns() override;
    void loadLayout() override;

    /// The cars of a report on drivers: ours, the marked ones, and with "Show All Cars" those of
    /// our class or of the chosen classes.
    QStringList BuildCarList();
    bool includesRating(const QString &rating);

private:
    void fillGrid() final;
    void followTable();
    bool columnsFollowTable() const;
    void showCell(int record, const QString &field, CellView &cell) const;

    Kind m_kind;
    bool m_showsPast = false;
    QStringList m_hiddenByOption; ///< fields; those that the user hid don't come back by themselves
};

/// A time as the reports show it, with minutes when that is asked for; empty for 0.
QString reportTime(double seconds, bool withMinutes = false);
