#pragma once

#include "ColumnType.h"
#include "SharedList.h"
#include "SqlValue.h"

#include <QList>
#include <QString>

#include <limits>
#include <vector>

/// A column of a work table: what it is, and the value that each row has in it.
class RecordColumn
{
public:
    RecordColumn(const QString &name, ColumnType type, int width);

    QString name;
    ColumnType type;
    int width; ///< in characters; 0 = not shown unless somebody asks for it
    QString label; ///< the title in a grid

    /// A value in the form in which the column keeps it: equal values have equal cells.
    struct Cell
    {
        // As a real number this is -0, which no cell holds.
        static constexpr qint64 Null = std::numeric_limits<qint64>::min();

        qint64 number = Null; ///< the bits of a real number; 0 for a text
        QString text;

        bool operator==(const Cell &) const = default;
    };
    Cell toCell(const SqlValue &value) const;
    Cell cell(int row) const;
    void set(int row, const Cell &cell);
    void resize(int rows); ///< new rows are null
    void convert(ColumnType newType);

    SqlValue value(int row) const; ///< its text is that of the column: use it before a change
    bool isNull(int row) const;
    qint64 integer(int row) const;
    double real(int row) const;
    QString text(int row) const;

    /// Numbers that sort like the values of these rows; that of null is 0.
    std::vector<quint64> sortKeys(const QList<int> &rows) const;

private:
    bool isText() const { return type == ColumnType::Text; }
    bool isReal() const { return type == ColumnType::Float || type == ColumnType::DateTime; }

    SharedList<qint64> m_numbers;
    SharedList<QString> m_texts; ///< used instead in a text column
};
