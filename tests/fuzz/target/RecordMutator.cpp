/*
 * Changes a feed by whole lines and by single fields. mutateRecords() splits it into lines and
 * makes one to eight changes, most of them through mutateField(), which works on one field of one
 * line. All draws come from one Chance, so the same feed and seed give the same result, and adding
 * or moving a draw changes what a seed leads to.
 */
#include "RecordMutator.h"

#include <random>

namespace {

class Chance
{
public:
    explicit Chance(unsigned seed) : m_engine(seed) {}

    // From 0 to bound - 1. The bound must be above zero, which holds for lists from split(), as
    // they have at least one element.
    qsizetype below(qsizetype bound) { return qsizetype(m_engine() % quint64(bound)); }
    template <class List>
    auto &oneOf(List &list)
    {
        return list[below(std::ssize(list))];
    }

private:
    std::mt19937 m_engine;
};

constexpr const char *Values[] = {"",
                                  "0",
                                  "1",
                                  "-1",
                                  "7",
                                  "3E8", // a thousand positions, and twenty thousand laps
                                  "1000",
                                  "4E20",
                                  "20000",
                                  "FFFF",
                                  "FFFFFFFF",
                                  "99999999999999999999",
                                  "\"\"",
                                  "\"00:00:00\"",
                                  "\"00:00:00.001\"",
                                  "\"99:59:59.999\"",
                                  "\"99999999999999:00\"",
                                  "\"Green \"",
                                  "\"Yellow\"",
                                  "\"Finish\"",
                                  "\"      \"",
                                  "U",
                                  "G",
                                  "Y",
                                  "K",
                                  "C",
                                  "In Pit",
                                  "IN PIT",
                                  "Active"};

/// The ends of the number types, in both notations.
constexpr const char *Extremes[] = {"0",        "99999999", "2147483647", "-2147483648", "7FFFFFFF",
                                    "80000000", "1e308",    "-1e308",     "1e-308"};

/// One number of a field that may hold several, as dates, clocks and messages do.
void mutateNumber(QByteArray &field, Chance &chance)
{
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    // A position may also be behind the last character, so an empty field works too. From position
    // 4 in "12:34:56" the range grows to "34", giving for example "12:2147483647:56". Where no
    // digit is next to the position, the number is inserted.
    qsizetype start = chance.below(field.size() + 1);
    qsizetype end = start;
    while (start > 0 && isDigit(field[start - 1]))
        --start;
    while (end < field.size() && isDigit(field[end]))
        ++end;
    field.replace(start, end - start, chance.oneOf(Extremes));
}

QByteArray mutateField(const QByteArray &record, Chance &chance)
{
    // A record with the byte A6 is split there, and its commas stay part of the fields.
    const char separator = record.contains('\xA6') ? '\xA6' : ',';
    QByteArrayList fields = record.split(separator);
    QByteArray &field = chance.oneOf(fields);
    switch (chance.below(8)) {
    case 0:
        // Keeps the first field at least. The reference to the chosen field may be gone after this
        // and must not be used.
        fields.resize(1 + chance.below(fields.size()));
        break;
    case 1:
    case 2:
        field = QByteArray(chance.oneOf(fields));
        break;
    case 3:
        mutateNumber(field, chance);
        break;
    case 4:
        field = chance.oneOf(Extremes);
        break;
    // Three draws of eight end here.
    default:
        field = chance.oneOf(Values);
    }
    return fields.join(separator);
}

} // namespace

QByteArray mutateRecords(const QByteArray &feed, unsigned seed)
{
    Chance chance(seed);
    QByteArrayList lines = feed.split('\n');
    for (qsizetype changes = 1 + chance.below(8); changes > 0; --changes) {
        // Drawn anew for each change, since the number of lines may have changed.
        const qsizetype line = chance.below(lines.size());
        const qsizetype other = chance.below(lines.size());
        switch (chance.below(8)) {
        case 0:
            // The last line stays, or the next draw would have nothing to choose from.
            if (lines.size() > 1)
                lines.removeAt(line);
            break;
        case 1:
            lines.insert(other, QByteArray(lines[line]));
            break;
        case 2:
            lines.swapItemsAt(line, other);
            break;
        // Five draws of eight change a field and leave the order of lines alone.
        default:
            lines[line] = mutateField(lines[line], chance);
        }
    }
    return lines.join('\n');
}
