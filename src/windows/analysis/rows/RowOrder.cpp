#include "RowOrder.h"

#include "Registry.h"
#include "SortKey.h"
#include "TextLiterals.h"

#include <numeric>

namespace {

int compare(const SortValue &one, const SortValue &other, bool descending)
{
    if (one.index() != other.index())
        return one.index() > other.index() ? -1 : 1;
    int order = 0;
    if (const double *number = std::get_if<double>(&one))
        order = (*number > std::get<double>(other)) - (*number < std::get<double>(other));
    else if (const QString *text = std::get_if<QString>(&one))
        order = text->compare(std::get<QString>(other), Qt::CaseInsensitive);
    return descending ? -order : order;
}

} // namespace

SortValue positiveOrNothing(double value)
{
    return value > 0 ? SortValue(value) : SortValue();
}

SortField SortField::rank()
{
    return {u"Rank"_qs, [](const AnalysisRow &row) { return positiveOrNothing(row.rank); }};
}

SortField SortField::carNumber()
{
    return {u"No"_qs, [](const AnalysisRow &row) { return sortKey(row.number); }};
}

SortField SortField::text(const QString &name, QString AnalysisRow::*text)
{
    return {name, [text](const AnalysisRow &row) { return row.*text; }};
}

SortField SortField::time(const QString &name, qint64 AnalysisRow::*time)
{
    return {name, [time](const AnalysisRow &row) { return positiveOrNothing(double(row.*time)); }};
}

SortField SortField::lapTime()
{
    return time(u"LapTime"_qs, &AnalysisRow::lapTime);
}

/// By its name, since the order outlives the track.
SortField SortField::section(const QString &name)
{
    return {u"Section "_qs + name, [name](const AnalysisRow &row) {
                const auto index = size_t(GetSectionIndex(name));
                const qint64 time = index < row.sections.size() ? row.sections[index].time : 0;
                return positiveOrNothing(double(time));
            }};
}

void RowOrder::choose(const SortField &field)
{
    if (field.name == m_first.field.name)
        m_first.descending = !m_first.descending;
    else
        *this = under({field});
}

RowOrder RowOrder::under(const Key &key) const
{
    RowOrder order;
    order.m_first = key;
    order.m_second = m_first;
    return order;
}

std::vector<int> RowOrder::sort(const std::vector<AnalysisRow> &rows) const
{
    std::vector<int> order(rows.size());
    std::iota(order.begin(), order.end(), 0);
    for (const Key &key : {Key{SortField::rank()}, m_second, m_first}) {
        std::vector<SortValue> values;
        std::ranges::transform(rows, std::back_inserter(values), key.field.value);
        std::ranges::stable_sort(order, [&](int one, int other) {
            return compare(values[size_t(one)], values[size_t(other)], key.descending) < 0;
        });
    }
    return order;
}
