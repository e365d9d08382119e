#pragma once

#include "AnalysisTable.h"

#include <functional>
#include <variant>

/// A number, a text, or nothing, which comes last in either direction.
using SortValue = std::variant<std::monostate, double, QString>;
SortValue positiveOrNothing(double value);

struct SortField
{
    QString name; ///< empty: nothing to sort by
    std::function<SortValue(const AnalysisRow &)> value;

    static SortField rank();
    static SortField carNumber();
    static SortField text(const QString &name, QString AnalysisRow::*text);
    static SortField time(const QString &name, qint64 AnalysisRow::*time);
    static SortField lapTime();
    static SortField section(const QString &name);
};

/// The order that the user chooses by the titles: a field, then the one chosen before, then rank.
class RowOrder
{
public:
    struct Key
    {
        SortField field;
        bool descending = false;
    };

    /// A new field ascends; the same one again turns round.
    void choose(const SortField &field);
    const Key &first() const { return m_first; }
    /// With another field above the user's.
    RowOrder under(const Key &key) const;
    /// The indexes of the rows.
    std::vector<int> sort(const std::vector<AnalysisRow> &rows) const;

private:
    Key m_first{SortField::rank()};
    Key m_second{SortField::rank()};
};
