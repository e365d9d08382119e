#include "ScoreboardRows.h"

#include "Model.h"
#include "SortKey.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

constexpr QStringView Descending(u" DESC");

QString codeOf(const QString &sortField)
{
    return sortField.endsWith(Descending) ? sortField.chopped(Descending.size()) : sortField;
}

/// Pace cars and unknown transponders have none.
bool hasPlace(const TCompetitorInfo &car)
{
    return car.Position > 0 && !car.Number.isEmpty() && isRaceCar(car);
}

/// Each attempt of a qualifying has a row of its own; in the last rounds a car has only one.
bool isSameEntry(const TCompetitorInfo &car, const TCompetitorInfo &listed,
                 const TSessionInfo &session)
{
    if (car.Number != listed.Number)
        return false;
    if (car.EntryKey > 0)
        return car.TransponderID == listed.TransponderID && car.EntryKey == listed.EntryKey;
    return session.SessionCode == u"IQ03" || session.SessionCode == u"IQ04"
        || car.TransponderID == listed.TransponderID;
}

bool isNone(const ScoreboardValue &value)
{
    const QString *text = std::get_if<QString>(&value);
    return text ? text->isEmpty() : std::holds_alternative<std::monostate>(value);
}

/// Cars without a value are at the end, whichever way round the others are.
void sortBy(const QString &sortField, ScoreboardRows &rows, const ScoreboardContext &context)
{
    const ScoreboardField *field = scoreboardField(codeOf(sortField));
    if (!field)
        return;
    std::vector<std::pair<ScoreboardValue, const TCompetitorInfo *>> keyed;
    for (const TCompetitorInfo *car : rows) {
        ScoreboardValue key = field->value(*car, context);
        if (QString *text = std::get_if<QString>(&key))
            *text = sortKey(car->Position == 1 && *text == u"---" ? u"0"_qs : *text);
        keyed.emplace_back(std::move(key), car);
    }
    const bool descends = sortField.endsWith(Descending);
    std::ranges::stable_sort(keyed, [descends](const auto &a, const auto &b) {
        if (isNone(a.first) || isNone(b.first))
            return isNone(a.first) < isNone(b.first);
        return descends ? b.first < a.first : a.first < b.first;
    });
    std::ranges::transform(keyed, rows.begin(), [](const auto &row) { return row.second; });
}

} // namespace

void ScoreboardSort::choose(const QString &title)
{
    const ScoreboardField *field = scoreboardField(title);
    if (!field)
        return;
    const QString code = QString::fromUtf16(field->code);
    if (isBy(title))
        SortField = descends() ? code : code + Descending.toString();
    else
        PreviousSortField = std::exchange(SortField, code);
}

bool ScoreboardSort::isBy(const QString &title) const
{
    return scoreboardField(title) == scoreboardField(codeOf(SortField));
}

bool ScoreboardSort::descends() const
{
    return SortField.endsWith(Descending);
}

ScoreboardRows scoreboardEntries(const CarFilter &filter, const TSessionInfo &session)
{
    ScoreboardRows rows;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (!hasPlace(car) || !filter.passes(car))
            continue;
        const auto listed = std::ranges::find_if(
            rows, [&](const TCompetitorInfo *other) { return isSameEntry(car, *other, session); });
        if (listed == rows.end())
            rows.push_back(&car);
        else
            *listed = &car;
    }
    return rows;
}

ScoreboardRows sortedRows(ScoreboardRows rows, int topRow, const ScoreboardSort &sort,
                          const ScoreboardContext &context)
{
    std::erase_if(
        rows, [&](const TCompetitorInfo *car) { return context.filter.placeOf(*car) < topRow; });
    sortBy(sort.PreviousSortField, rows, context);
    sortBy(sort.SortField, rows, context);
    return rows;
}

const TCompetitorInfo *lastToCross(const ScoreboardRows &rows)
{
    const auto last = std::ranges::max_element(rows, {}, &TCompetitorInfo::ElapsedTime);
    return last != rows.end() && (*last)->ElapsedTime > 0 ? *last : nullptr;
}
