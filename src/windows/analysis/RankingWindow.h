#pragma once

#include "AnalysisWindow.h"
#include "Participants.h"
#include "RowOrder.h"

#include <QTimer>

/// A column of splits, trap speeds or best laps.
struct AnalysisColumn
{
    enum Kind {
        Figure,
        Label, ///< in the middle of its cell
        Identity, ///< a label in the colour of class or team
        Driver, ///< likewise, at the left
        SectionTime, ///< a figure that the heat map colours
    };

    QString title;
    QString sample; ///< the column is at least as wide
    std::function<QString(const AnalysisRow &)> text;
    SortField sortField = {};
    Kind kind = Figure;
    int section = -1; ///< whose group it belongs to; empty in a row without a time there
};

/// The columns of one section, which all sort by its time.
class SectionGroup
{
public:
    SectionGroup(std::vector<AnalysisColumn> &columns, int section);

    void addValue(bool asSpeed);
    void addDelta(const QString &title, std::function<QString(qint64 time)> text);
    void addRank(const QString &title);
    void addCarNumber();
    void addPass(bool lap, bool elapsed, bool timeOfDay); ///< when the time was set

    const TSectionData &data() const;

private:
    void add(const QString &title, const QString &sample, AnalysisColumn::Kind kind,
             std::function<QString(const SectionValue &)> text);

    std::vector<AnalysisColumn> &m_columns;
    int m_section;
};

/// An analysis with a row per car or driver and a group of columns per section. A window says how
/// its table is worked out and which columns it has; this sorts, colours and shows them.
class RankingWindow : public AnalysisWindow
{
public:
    MenuItem mnuShowByDrivers, mnuEngine, mnuHeatMap, mnuShowAllColumns;
    bool isFilling() const override { return m_nextStep.isActive(); }

protected:
    RankingWindow(const QString &name, const QString &caption, const QString &hint);

    virtual QString title() const = 0;
    virtual bool isAlwaysStamped() const { return false; } ///< its title, also while docked
    virtual bool readsDatabase() const { return false; }
    virtual AnalysisTable makeTable(const Participants &who, DriverBests &bests) = 0;
    virtual std::vector<AnalysisColumn> makeColumns() const = 0; ///< those that are shown
    virtual bool fitsItself() const { return true; }
    virtual RowOrder order() const { return m_order; }
    virtual void sortBy(const SortField &field);
    /// Each group of columns lists the rows by their ranks in its section.
    virtual bool sortsEachSection() const { return false; }
    /// The colours of a cell before those of a best section.
    virtual CellLook carLook(const RowLook &row, bool isIdentity) const;
    /// What the heat map compares with when that car leads.
    virtual qint64 leadersTime(const TCompetitorInfo & /*leader*/, int /*section*/) const
    {
        return 0;
    }
    virtual QString hintOf(const AnalysisRow &, int /*section*/) const { return {}; }

    const AnalysisTable &table() const { return m_table; }
    const AnalysisRow *rowAt(int column, int row) const; ///< null for titles and outside
    /// Place, number, class and driver.
    static std::vector<AnalysisColumn> identityColumns(const QString &place, const QString &number);
    static AnalysisColumn textColumn(const QString &title, QString AnalysisRow::*text);

    void showCaption() override;
    void fillGrid() override;
    void forget() override;
    void saveCsv() override;
    void copyToClipboard() override;
    void resetColumns() override;

private:
    bool updateTable();
    void arrangeRows();
    bool showTitles();
    void writeRows(int first, int last);
    void writeAllRows() { writeRows(1, int(m_rows.size())); }
    void writeRow(int row);
    void writeCell(int column, int row, const CellView &cell);
    RowLook lookOfRow(const AnalysisRow *data, int row) const;
    CellView cellOf(int column, const AnalysisRow *data, const RowLook &look) const;
    Color heatColor(const TCompetitorInfo &car, qint64 time, int section) const;
    void doubleClicked(int column, int row);
    QString hintAt(int column, int row) const;

    AnalysisTable m_table;
    DriverBests m_bests;
    RowOrder m_order;
    std::vector<AnalysisColumn> m_columns;
    std::vector<int> m_rows; ///< indexes into the table, from the top
    std::vector<std::vector<int>> m_sectionRows; ///< the same for each section in its own order
    /// What each column needs for the longest text that it has had. Empty: set the widths anew.
    std::vector<int> m_needed;
    /// The first and last row whose cells the grid holds. Others are worked out when asked for.
    std::pair<int, int> m_written;
    QString m_hint;
    QTimer m_nextStep; ///< of a table that takes several
};
