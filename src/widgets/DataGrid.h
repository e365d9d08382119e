#pragma once

#include "Grid.h"
#include "RecordSet.h"

#include <QStringList>

/// Shows a record set, a column per field. A title click sorts, a second one descends, and the
/// former order becomes the second key. What a cell shows is worked out when it is painted.
class TDBGrid : public Grid
{
    Q_OBJECT

public:
    struct Column
    {
        QString field;
        QString title;
        int width = 64; ///< 0 hides it
    };

    explicit TDBGrid(QWidget *parent = nullptr);

    void setRecords(RecordSet *records);
    RecordSet *records() const { return m_records; }
    /// Shows the rows as they are now; the current one stays current, and the view where it is.
    void refresh();

    std::vector<Column> columns() const;
    void setColumns(const std::vector<Column> &columns);
    void setDefaultColumns(); ///< one per field, wide enough for its title
    QString field(int column) const { return m_fields.value(column); }
    /// The column file; false when it can't be written, is missing or is damaged.
    bool saveColumns(const QString &file) const;
    bool loadColumns(const QString &file);

    int record(int row) const { return m_rows.value(row - 1, -1); } ///< -1 for the titles
    int rowOf(int record) const; ///< 0 when it is not shown; no search from within onCell
    int currentRecord() const { return record(selectedRow()); }
    void setCurrentRecord(int record);

    /// Changes text and look, which are the field's own before.
    std::function<void(int record, const QString &field, CellView &cell)> onCell;
    bool sortsByTitle = true;
    struct SortKey
    {
        QString field;
        bool descending;
    };
    SortKey sortKey() const; ///< the first one of the records' order

    void moveColumn(int from, int to) override;
    CellView cell(int column, int row) const override;

protected:
    void titleClicked(int column) override;

private:
    void sortBy(const QString &field);

    RecordSet *m_records = nullptr;
    QStringList m_fields;
    QStringList m_titles;
    QList<int> m_rows; ///< the record of each row below the titles
    mutable int m_askedRow = 0; ///< of the last cell
};
