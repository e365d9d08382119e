#pragma once

#include "Grid.h"
#include "RecordSet.h"

/// Shows a record set: a column per field, a title click sorts, a second one descends, the former
/// order becomes the second key. The look of a cell is worked out from the row when it is painted.
class TDBGrid : public Grid
{
    Q_OBJECT

public:
    struct Column
    {
        QString field;
        QString title;
        int width = 64;
    };

    explicit TDBGrid(QWidget *parent = nullptr);

    void setRecords(RecordSet *records);
    RecordSet *records() const { return m_records; }
    /// Shows the rows as they are now; the current row stays current.
    void refresh();

    const std::vector<Column> &columns() const { return m_columns; }
    void setColumns(const std::vector<Column> &columns);
    void setDefaultColumns(); ///< one per field
    /// The column file; false when it is missing or damaged.
    bool saveColumns(const QString &file) const;
    bool loadColumns(const QString &file);

    int record(int gridRow) const; ///< the row of the record set, -1 for the titles
    int currentRecord() const;
    void setCurrentRecord(int record);

    /// Text and look of a cell from its record; without it the field's own text.
    struct CellView
    {
        QString text;
        CellLook look;
    };
    std::function<void(int record, const Column &column, CellView &cell)> onCell;
    bool sortsByTitle = true;

    QString cellText(int column, int row) const override;
    CellLook cellLook(int column, int row) const override;

protected:
    void moveColumn(int from, int to) override;

private:
    RecordSet *m_records = nullptr;
    std::vector<Column> m_columns;
    QList<int> m_rows;
    QString m_sortField;
    QString m_formerOrder;
    bool m_descending = false;
};
