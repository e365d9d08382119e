#include "RecordFilter.h"

#include "Numbers.h"
#include "TextLiterals.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <optional>

namespace {

using Filter = RecordSet::Filter;

struct Value
{
    enum Kind { Null, Number, Text } kind = Null;
    double number = 0;
    QString text;
};

/// How two values compare. An operator is the set of outcomes that it accepts.
enum Outcome { Less = 1, Equal = 2, Greater = 4, Different = 8, AnyOutcome = 15 };

constexpr struct
{
    const char16_t *sign;
    int accepted;
} Operators[] = {
    {u"=", Equal},         {u"<>", Less | Greater | Different},
    {u"<", Less},          {u">", Greater},
    {u"<=", Less | Equal}, {u">=", Greater | Equal},
};

bool readNumber(const QString &text, double &number)
{
    return feedNumber(text, number) || userNumber(text, number);
}

/// A text that is compared with a number counts as the number it holds.
Outcome compare(Value a, Value b)
{
    double difference = 0;
    if (a.kind == Value::Text && b.kind == Value::Text) {
        difference = a.text.compare(b.text);
    } else {
        for (Value *value : {&a, &b}) {
            if (value->kind == Value::Text && !readNumber(value->text, value->number))
                return Different;
        }
        difference = a.number - b.number;
    }
    return difference < 0 ? Less : difference > 0 ? Greater : Equal;
}

/// One side of a comparison: a column, or a value where there is none.
struct Operand
{
    int column = -1;
    Value value;

    bool isNull() const { return column < 0 && value.kind == Value::Null; }
    Value in(int row, const RecordSet &table) const
    {
        if (column < 0)
            return value;
        if (table.isNull(row, column))
            return {};
        if (table.columns()[size_t(column)].type == ColumnType::Text)
            return {Value::Text, 0, table.text(row, column)};
        return {Value::Number, table.real(row, column), {}};
    }
};

class Parser
{
public:
    Parser(const QString &text, const RecordSet &table) : m_table(table)
    {
        static const QRegularExpression token(
            uR"('(?:[^']|'')*+'|"(?:[^"]|"")*+"|\[[^]]*]|<=|>=|<>|[=<>()]|[^][\s'"=<>()]+|\S)"_qs);
        for (auto match = token.globalMatch(text); match.hasNext();)
            m_tokens.append(match.next().captured());
    }

    Filter parse()
    {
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
        const Filter inner = ++m_depth < Deepest ? sequence(u"OR", negated) : nullptr;
        --m_depth;
        return take(u")") ? inner : nullptr;
    }

    Filter comparison(bool negated)
    {
        const std::optional<Operand> left = operand();
        const auto sign =
            std::ranges::find_if(Operators, [this](const auto &o) { return take(o.sign); });
        const std::optional<Operand> right = operand();
        if (!left || sign == std::end(Operators) || !right)
            return nullptr;
        const int accepted = negated ? AnyOutcome - sign->accepted : sign->accepted;
        const bool asksForNull = left->isNull() || right->isNull();
        return [=, &table = m_table](int row) {
            const Value a = left->in(row, table);
            const Value b = right->in(row, table);
            if (asksForNull)
                return (accepted & (a.kind == b.kind ? Equal : Different)) != 0;
            return a.kind != Value::Null && b.kind != Value::Null && (accepted & compare(a, b));
        };
    }

    std::optional<Operand> operand()
    {
        const QString token = m_tokens.value(m_next++);
        QString inner = token.mid(1, token.size() - 2); // of quotes or brackets
        if (token.size() > 1 && (token[0] == u'\'' || token[0] == u'"')) {
            const QString quote = token.first(1);
            return Operand{-1, {Value::Text, 0, inner.replace(quote + quote, quote)}};
        }
        double number = 0;
        if (readNumber(token, number))
            return Operand{-1, {Value::Number, number, {}}};
        if (token.compare(u"NULL", Qt::CaseInsensitive) == 0)
            return Operand{};
        const int column = m_table.column(token.startsWith(u'[') ? inner : token);
        return column < 0 ? std::nullopt : std::optional(Operand{column, {}});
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
