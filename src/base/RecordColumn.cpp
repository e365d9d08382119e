/*
 * Keeps one column's values as 64-bit numbers or, in a text column, as texts. A value that comes
 * in goes through toCell, which brings it into the column's form, and set then stores it. The
 * reading methods convert it back on demand, and sortKeys maps it to unsigned numbers in the order
 * of the values.
 */
#include "RecordColumn.h"

#include "DateTimes.h"
#include "Numbers.h"
#include "SortKey.h"
#include "TextLiterals.h"

#include <QHash>

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

QString numberText(double number)
{
    return QString::number(number, 'g', 15).replace(u'.', decimalSeparator());
}

QString momentText(DateTime moment)
{
    // A time of day has no date, also when it runs on past midnight.
    return formatDateTime(moment < 10 ? u"hh:mm:ss"_qs : u"yyyy-MM-dd hh:mm:ss"_qs, moment);
}

} // namespace

RecordColumn::RecordColumn(const QString &name, ColumnType type, int width)
    : name(name), type(type), width(width), label(name)
{
}

// Null stays null, and in a column of numbers a text that can't be read as a number becomes null
// too.
RecordColumn::Cell RecordColumn::toCell(const SqlValue &value) const
{
    using Kind = SqlValue::Kind;
    if (value.kind() == Kind::Null)
        return {};
    if (isText()) {
        if (value.kind() == Kind::Text)
            return {0, value.text().toString()};
        return {0,
                value.kind() == Kind::Integer ? QString::number(value.integer())
                                              : numberText(value.real())};
    }
    if (value.kind() == Kind::Integer && !isReal())
        return {value.integer()};
    double number = value.kind() == Kind::Integer ? double(value.integer()) : value.real();
    if (value.kind() == Kind::Text && !feedNumber(value.text(), number))
        return {};
    if (std::isnan(number))
        return {};
    // Adding 0.0 turns -0 into +0. Without it a negative zero would have the bits of Cell::Null
    // and be lost as null.
    return {isReal() ? std::bit_cast<qint64>(number + 0.0) : roundToInt(number)};
}

RecordColumn::Cell RecordColumn::cell(int row) const
{
    if (!isText())
        return {m_numbers[row]};
    const QString &text = m_texts[row];
    return {text.isNull() ? Cell::Null : 0, text};
}

// An empty text is stored as a text that is not null, because in the list only a null QString
// means null.
void RecordColumn::set(int row, const Cell &cell)
{
    if (!isText())
        m_numbers.set(row, cell.number);
    else if (cell.number == Cell::Null)
        m_texts.set(row, {});
    else if (cell.text.isEmpty())
        m_texts.set(row, u""_qs);
    else // a long table has many alike in a row, which share one text
        m_texts.set(row, row > 0 && m_texts[row - 1] == cell.text ? m_texts[row - 1] : cell.text);
}

void RecordColumn::resize(int rows)
{
    if (isText())
        m_texts.resize(rows);
    else
        m_numbers.resize(rows, Cell::Null);
}

void RecordColumn::convert(ColumnType newType)
{
    RecordColumn converted(name, newType, width);
    converted.label = label;
    // Only one of the two lists is in use, so the longer one gives the number of rows.
    const int rows = std::max(m_numbers.size(), m_texts.size());
    converted.resize(rows);
    for (int row = 0; row < rows; ++row)
        converted.set(row, converted.toCell(value(row)));
    *this = std::move(converted);
}

SqlValue RecordColumn::value(int row) const
{
    if (isNull(row))
        return {};
    if (isText())
        return m_texts[row];
    return isReal() ? SqlValue(real(row)) : SqlValue(integer(row));
}

bool RecordColumn::isNull(int row) const
{
    return isText() ? m_texts[row].isNull() : m_numbers[row] == Cell::Null;
}

qint64 RecordColumn::integer(int row) const
{
    // A whole number is returned directly, as a detour through double would round large ones
    // beyond 2^53. Null gives 0.
    return isText() || isReal() || isNull(row) ? roundToInt(real(row)) : m_numbers[row];
}

double RecordColumn::real(int row) const
{
    double number = 0;
    if (isText())
        feedNumber(m_texts[row], number);
    else if (!isNull(row))
        number = isReal() ? std::bit_cast<double>(m_numbers[row]) : double(m_numbers[row]);
    return number;
}

QString RecordColumn::text(int row) const
{
    if (isText())
        return m_texts[row];
    if (isNull(row))
        return {};
    if (type == ColumnType::DateTime)
        return momentText(real(row));
    if (type == ColumnType::Boolean)
        return integer(row) ? u"True"_qs : u"False"_qs;
    return isReal() ? numberText(real(row)) : QString::number(integer(row));
}

std::vector<quint64> RecordColumn::sortKeys(const QList<int> &rows) const
{
    constexpr quint64 sign = quint64(1) << 63;
    std::vector<quint64> keys(size_t(rows.size()));
    if (!isText()) {
        std::ranges::transform(rows, keys.begin(), [&](int row) {
            const qint64 number = m_numbers[row];
            if (number == Cell::Null)
                return quint64(0);
            // Flipping the sign bit puts negative numbers below the others. In a negative real all
            // bits are flipped, since its bits grow with the distance from zero: -2.0 gives
            // 0x3FFF..., -1.0 gives 0x400F... and 1.0 gives 0xBFF0..., which is the right order.
            return isReal() && number < 0 ? ~quint64(number) : quint64(number) ^ sign;
        });
        return keys;
    }
    // A text's key is its place among the different texts.
    using Text = std::pair<QString, size_t>;
    std::vector<Text> texts;
    for (size_t i = 0; i < keys.size(); ++i) {
        if (const int row = rows[qsizetype(i)]; !isNull(row))
            texts.emplace_back(sortKey(m_texts[row]), i);
    }
    std::ranges::sort(texts, {}, &Text::first);
    // Places begin at 1, as 0 is left to null: the rows "b", null, "a", "b" get 2, 0, 1, 2. They
    // can be compared only within one call.
    quint64 place = 1;
    for (size_t i = 0; i < texts.size(); ++i) {
        if (i > 0 && texts[i].first != texts[i - 1].first)
            ++place;
        keys[texts[i].second] = place;
    }
    return keys;
}
