#pragma once

#include "Database.h"

#include <type_traits>

/// The row that a query stands on. A column that is empty, or missing in an older file, tells
/// nothing: the field stays as it is.
class StoredRow
{
public:
    explicit StoredRow(const Query &query) : m_query(query) {}

    bool has(const char *column) const
    {
        const int index = m_query.column(column);
        return index >= 0 && !m_query.isNull(index);
    }
    /// False when the column tells nothing.
    template <class Field>
    bool read(const char *column, Field &field) const
    {
        const int index = m_query.column(column);
        if (index < 0 || m_query.isNull(index))
            return false;
        if constexpr (std::is_integral_v<Field>)
            field = Field(m_query.integer(index));
        else if constexpr (std::is_floating_point_v<Field>)
            field = m_query.real(index);
        else
            field = m_query.text(index);
        return true;
    }
    /// A number that becomes an index, or counts what lies in an array. One beyond the limit tells
    /// nothing either.
    template <class Field>
    bool readIndex(const char *column, Field &field, int limit) const
    {
        qint64 number = -1;
        if (!read(column, number) || number < 0 || number > limit)
            return false;
        field = Field(number);
        return true;
    }

private:
    const Query &m_query;
};
