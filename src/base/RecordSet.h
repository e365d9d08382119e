#pragma once

#include "RecordColumn.h"

#include <QHash>
#include <QList>

#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

/// The work table of a report window: rows in memory, with columns made at run time. A row keeps
/// its number until the table is cleared, whatever the order and the filter, so the number is also
/// its bookmark. A value holds as soon as it is set; the row takes its new place with the next
/// rows(), so a loop may change what it is sorted by:
///     table.setOrder(u"LapTime"_qs);
///     int rank = 0;
///     for (int row : table.rows())
///         table.set(row, {{"Rank", ++rank}, {"Delta", table.integer(row, "LapTime") - best}});
class RecordSet
{
public:
    /// A column by its name in any case or, in long loops, by its number.
    struct Field
    {
        Field(int number) : number(number) {}
        Field(const char *name) : name(QString::fromUtf8(name)) {}
        Field(const QString &name) : name(name) {}

        int number = -1;
        QString name;
    };
    struct FieldValue
    {
        Field field;
        SqlValue value;
    };
    using Values = std::initializer_list<FieldValue>;
    using Filter = std::function<bool(int row)>;

    RecordSet() = default;
    RecordSet(const RecordSet &) = delete; // filters refer to their table

    /// Columns and rows for another thread, without order and filter. Takes no time.
    std::shared_ptr<RecordSet> clone() const;

    /// The number of the column of that name, which is added when there is none.
    int addColumn(const QString &name, ColumnType type, int width = 10);
    const std::vector<RecordColumn> &columns() const { return m_columns; }
    int column(const Field &field) const; ///< -1 when there is none
    bool hasColumn(const Field &field) const { return column(field) >= 0; }
    void setLabel(const Field &field, const QString &label);
    void setType(const Field &field, ColumnType type); ///< converts the values

    /// Adds a row, null where no value is given, and returns its number.
    int insert(Values values = {});
    void set(int row, const Field &field, const SqlValue &value);
    void set(int row, Values values);
    /// The first row with exactly these values, hidden or not, or -1. Null matches null.
    int locate(Values keys) const;
    /// Edits the row with these keys, or inserts one that holds keys and values.
    int put(Values keys, Values values);
    int rowCount() const { return m_rowCount; } ///< with those that the filter hides
    /// Removes the rows; columns, order and filter stay.
    void clear();
    /// Removes everything, to begin anew with other columns.
    void reset();

    /// In the column's own type; the text in it holds until the table changes.
    SqlValue value(int row, const Field &field) const { return at(field).value(row); }
    /// A null reads as 0 or as an empty text.
    bool isNull(int row, const Field &field) const { return at(field).isNull(row); }
    qint64 integer(int row, const Field &field) const { return at(field).integer(row); }
    double real(int row, const Field &field) const { return at(field).real(row); }
    QString text(int row, const Field &field) const { return at(field).text(row); }

    /// The rows that the filter shows, in their order: rows()[i] is record number i + 1.
    QList<int> rows() const;
    /// Sorts by one field or by what SetTableSortIndex returned; an empty order is that of
    /// insertion. Texts sort in any case, null is below every value, and equal rows stay as
    /// inserted. " DESC" behind a field begins with the largest, " ASC" leaves null at the end,
    /// too. Throws when a column is missing; the former order then stays.
    void setOrder(const QString &order);
    const QString &order() const { return m_order; }
    static QString fieldOf(const QString &key); ///< a line of an order without " DESC" or " ASC"
    /// Shows only the rows that the function accepts; an empty function shows all.
    void setFilter(Filter filter);
    bool isFiltered() const { return bool(m_filter); }

private:
    using Cells = std::vector<RecordColumn::Cell>;
    /// The first row with each combination of values in some columns.
    struct LookUp
    {
        std::vector<int> columns;
        QHash<size_t, int> rows; ///< by the hash of the values; -1 where there is none
        int covered = 0; ///< the rows from here on are still missing
    };
    struct OrderField
    {
        int column;
        bool descending;
        bool nullAtEnd;

        quint64 place(quint64 key) const;
    };
    friend QString SetTableSortIndex(const QString &, const QString &, const RecordSet &);

    int found(const Field &field) const; ///< throws when there is none
    const RecordColumn &at(const Field &field) const { return m_columns[size_t(found(field))]; }
    std::vector<OrderField> orderFields(const QString &order) const;
    int &firstRow(LookUp &known, const Cells &cells) const;
    void sort(QList<int> &rows) const;
    void sortIn(int row) const;

    std::vector<RecordColumn> m_columns;
    QHash<QString, int> m_numbers; ///< of the columns, by name as written and in lower case
    int m_rowCount = 0;
    QString m_order;
    std::vector<OrderField> m_orderFields;
    Filter m_filter;
    mutable QList<int> m_rows;
    mutable int m_placed = 0; ///< the rows from here on are newer than m_rows
    mutable bool m_changed = false; ///< the older ones may belong elsewhere
    mutable std::vector<LookUp> m_lookUps;
};

/// The name of the order by one or two fields, each "Name" or "Name DESC"; the second may be
/// empty. Throws when the table lacks a column.
QString SetTableSortIndex(const QString &field1, const QString &field2, const RecordSet &table);
