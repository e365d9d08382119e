/*
 * Turns a typed condition into a function that tells for a row number whether the row matches. The
 * text is cut into tokens first, and a recursive descent then builds nested functions: sequence
 * for OR calls itself for AND, that calls condition, and condition calls comparison or, in
 * parentheses, starts again with OR. A part that can't be parsed gives an empty function, which
 * every level passes on. The values are read from the table when the function runs, not while
 * parsing.
 */
#include "RecordFilter.h"

#include "Numbers.h"
#include "TextLiterals.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

namespace {

using Kind = SqlValue::Kind;
using Filter = RecordSet::Filter;
using Operand = std::function<SqlValue(int row)>;

/// How two values compare. An operator is the set of outcomes that it accepts.
enum Outcome { Less = 1, Equal = 2, Greater = 4, Different = 8, AnyOutcome = 15 };

// Values that can't be compared, as a number and the text "abc", come out as Different, which of
// these signs only "<>" accepts.
constexpr struct
{
    const char16_t *sign;
    int accepted;
} Operators[] = {
    {u"=", Equal},         {u"<>", Less | Greater | Different},
    {u"<", Less},          {u">", Greater},
    {u"<=", Less | Equal}, {u">=", Greater | Equal},
};

bool readNumber(QStringView text, double &number)
{
    return feedNumber(text, number) || userNumber(text, number);
}

bool toNumber(const SqlValue &value, double &number)
{
    if (value.kind() == Kind::Text)
        return readNumber(value.text(), number);
    number = value.kind() == Kind::Integer ? double(value.integer()) : value.real();
    return true;
}

/// A text that is compared with a number counts as the number it holds.
Outcome compare(const SqlValue &a, const SqlValue &b)
{
    double first = 0, second = 0;
    if (a.kind() == Kind::Text && b.kind() == Kind::Text)
        first = a.text().compare(b.text());
    else if (!toNumber(a, first) || !toNumber(b, second))
        return Different;
    return first < second ? Less : first > second ? Greater : Equal;
}

class Parser
{
public:
    Parser(const QString &text, const RecordSet &table) : m_table(table)
    {
        // A doubled quote stays inside its text, so 'it''s' is one token. The signs of two
        // characters stand before the single ones, or "<=" would fall into two tokens. The last
        // choice takes a character that fits nowhere else, such as a quote that is never closed.
        static const QRegularExpression token(
            uR"('(?:[^']|'')*+'|"(?:[^"]|"")*+"|\[[^]]*]|<=|>=|<>|[=<>()]|[^][\s'"=<>()]+|\S)"_qs);
        for (auto match = token.globalMatch(text); match.hasNext();)
            m_tokens.append(match.next().captured());
    }

    Filter parse()
    {
        // Tokens left over mean that only the beginning was understood, so the whole text is
        // refused.
        const Filter filter = sequence(u"OR", false);
        return m_next == m_tokens.size() ? filter : nullptr;
    }

private:
    bool take(QStringView token)
    {
        if (m_tokens.value(m_next).compare(token, Qt::CaseInsensitive) != 0)
            return false;
        ++m_next;
        return true;
    }

    /// Conditions joined by AND or OR. A NOT before them is carried inwards to the comparisons,
    /// where a null field matches nothing, negated or not.
    Filter sequence(QStringView word, bool negated)
    {
        std::vector<Filter> parts;
        do {
            parts.push_back(word == u"OR" ? sequence(u"AND", negated) : condition(negated));
            if (!parts.back())
                return nullptr;
        } while (take(word));
        // A negation swaps the two words: NOT (a AND b) holds when any of the negated parts holds,
        // NOT (a OR b) when all of them do.
        const bool all = (word == u"AND") != negated;
        return [parts = std::move(parts), all](int row) {
            const auto holds = [row](const Filter &part) { return part(row); };
            return all ? std::ranges::all_of(parts, holds) : std::ranges::any_of(parts, holds);
        };
    }

    Filter condition(bool negated)
    {
        while (take(u"NOT"))
            negated = !negated;
        if (!take(u"("))
            return comparison(negated);
        constexpr int Deepest = 100; // a text must not be able to exhaust the stack
        // The depth counts the open parentheses, so it is taken back once the inner part is done.
        // The hundredth level is refused.
        const Filter inner = ++m_depth < Deepest ? sequence(u"OR", negated) : nullptr;
        --m_depth;
        return take(u")") ? inner : nullptr;
    }

    Filter comparison(bool negated)
    {
        const Operand left = operand();
        const auto sign =
            std::ranges::find_if(Operators, [this](const auto &o) { return take(o.sign); });
        if (!left || sign == std::end(Operators))
            return nullptr;
        // The outcomes are single bits, so subtracting leaves the ones not accepted: NOT "<=" is
        // 15 - 3 = 12, Greater or Different.
        const int accepted = negated ? AnyOutcome - sign->accepted : sign->accepted;
        // NULL is tested before the right operand is read, or it would be looked up as a column. A
        // null field counts as Equal here and any value as Different.
        if (take(u"NULL")) {
            return [=](int row) {
                return (accepted & (left(row).kind() == Kind::Null ? Equal : Different)) != 0;
            };
        }
        const Operand right = operand();
        if (!right)
            return nullptr;
        return [=](int row) {
            const SqlValue a = left(row), b = right(row);
            return a.kind() != Kind::Null && b.kind() != Kind::Null && (accepted & compare(a, b));
        };
    }

    /// A text, a number or a column.
    Operand operand()
    {
        // Past the last token this gives an empty text instead of failing, so a condition may
        // break off anywhere.
        const QString token = m_tokens.value(m_next++);
        QString inner = token.mid(1, token.size() - 2); // without its quotes or brackets
        if (token.size() > 1 && (token[0] == u'\'' || token[0] == u'"')) {
            const QString quote = token.first(1);
            inner.replace(quote + quote, quote);
            return [inner](int) { return SqlValue(inner); };
        }
        double number = 0;
        // Numbers come first: a column whose name reads as a number is not found by its bare name.
        if (readNumber(token, number))
            return [number](int) { return SqlValue(number); };
        const int column = m_table.column(token.startsWith(u'[') ? inner : token);
        if (column < 0)
            return nullptr;
        // The function refers to the table and doesn't copy it, so the table must live as long as
        // the filter.
        return [column, &table = m_table](int row) { return table.value(row, column); };
    }

    const RecordSet &m_table;
    QStringList m_tokens;
    qsizetype m_next = 0;
    int m_depth = 0;
};

} // namespace

RecordSet::Filter parseFilter(const QString &text, const RecordSet &table)
{
    return Parser(text, table).parse();
}
