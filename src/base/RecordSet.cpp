/*
 * Holds a table by columns, where a row's number is its place of insertion and doesn't change with
 * order or filter. What is shown is a separate list of row numbers that rows() brings up to date
 * when it is asked for. Changes only note what has become stale: m_changed asks for a full
 * rebuild, m_placed counts the rows already considered for the list, and m_lookUps keeps the hash
 * tables of locate. Code that changes a cell must keep these three right, as set does.
 */
#include "RecordSet.h"

#include <algorithm>
#include <stdexcept>

// The copy has the columns and values but starts without the filter, order and look-ups.
std::shared_ptr<RecordSet> RecordSet::clone() const
{
    auto copy = std::make_shared<RecordSet>();
    copy->m_columns = m_columns;
    copy->m_numbers = m_numbers;
    copy->m_rowCount = m_rowCount;
    return copy;
}

int RecordSet::addColumn(const QString &name, ColumnType type, int width)
{
    const int existing = column(name);
    // A column that exists keeps its type and width, whatever the caller asks for.
    if (existing >= 0)
        return existing;
    const int number = int(m_columns.size());
    m_columns.emplace_back(name, type, width).resize(m_rowCount);
    // The folded name serves a search in any case, the exact one spares most searches the folding.
    m_numbers.insert(name.toCaseFolded(), number);
    m_numbers.insert(name, number);
    return number;
}

int RecordSet::column(const Field &field) const
{
    // A field without a name is meant by its number.
    if (field.name.isNull())
        return field.number < int(m_columns.size()) ? field.number : -1;
    const auto number = m_numbers.constFind(field.name);
    return number != m_numbers.cend() ? *number : m_numbers.value(field.name.toCaseFolded(), -1);
}

int RecordSet::found(const Field &field) const
{
    const int number = column(field);
    if (number < 0)
        throw std::out_of_range("no column \"" + field.name.toStdString() + '"');
    return number;
}

void RecordSet::setLabel(const Field &field, const QString &label)
{
    m_columns[size_t(found(field))].label = label;
}

void RecordSet::setType(const Field &field, ColumnType type)
{
    // The conversion can change values and their order, so the shown rows and the look-ups are
    // made anew.
    m_columns[size_t(found(field))].convert(type);
    m_changed = true;
    m_lookUps.clear();
}

int RecordSet::insert(Values values)
{
    const int row = m_rowCount++;
    for (RecordColumn &column : m_columns) {
        column.resize(m_rowCount);
        // The numbering begins at 1: row 0 gets 1. A value given by the caller is set afterwards
        // and replaces it.
        if (column.type == ColumnType::AutoIncrement)
            column.set(row, {m_rowCount});
    }
    m_changed |= bool(m_filter); // it may look at any row
    set(row, values);
    return row;
}

void RecordSet::set(int row, const Field &field, const SqlValue &value)
{
    const int number = found(field);
    RecordColumn &column = m_columns[size_t(number)];
    const RecordColumn::Cell cell = column.toCell(value);
    // Writing the same value again costs no new sorting and drops no look-up.
    if (cell == column.cell(row))
        return;
    column.set(row, cell);
    // Without a filter, only a row that is already placed can be in the wrong position, and only
    // through a field of the order.
    m_changed |= m_filter
        || (row < m_placed && std::ranges::count(m_orderFields, number, &OrderField::column) > 0);
    // A look-up that has not reached this row yet will read the new value when it does.
    std::erase_if(m_lookUps, [&](const LookUp &known) {
        return row < known.covered && std::ranges::count(known.columns, number) > 0;
    });
}

void RecordSet::set(int row, Values values)
{
    for (const auto &[field, value] : values)
        set(row, field, value);
}

// Finds the first row with these values, or -1. Each combination of columns gets a look-up at its
// first use, and later calls add only the rows that are new since then. The same columns in
// another sequence make a look-up of their own.
int RecordSet::locate(Values keys) const
{
    std::vector<int> columns;
    Cells wanted;
    for (const auto &[field, value] : keys) {
        columns.push_back(found(field));
        wanted.push_back(at(field).toCell(value));
    }
    auto known = std::ranges::find(m_lookUps, columns, &LookUp::columns);
    if (known == m_lookUps.end())
        known = m_lookUps.insert(known, {columns, {}});
    for (Cells cells(columns.size()); known->covered < m_rowCount; ++known->covered) {
        for (size_t i = 0; i < columns.size(); ++i)
            cells[i] = m_columns[size_t(columns[i])].cell(known->covered);
        // The first row with these values keeps the entry; later duplicates don't replace it.
        int &row = firstRow(*known, cells);
        if (row < 0)
            row = known->covered;
    }
    return firstRow(*known, wanted);
}

int &RecordSet::firstRow(LookUp &known, const Cells &cells) const
{
    const auto holds = [&](int row) {
        for (size_t i = 0; i < cells.size(); ++i) {
            if (m_columns[size_t(known.columns[i])].cell(row) != cells[i])
                return false;
        }
        return true;
    };
    size_t hash = 0;
    for (const RecordColumn::Cell &cell : cells)
        hash = qHashMulti(hash, cell.number, cell.text);
    // The search ends at the first free number, so a single entry must never be removed: that
    // would cut off those behind it. This is why set drops a look-up as a whole. A key that isn't
    // found leaves -1, which a later row can fill.
    for (;; ++hash) { // other values with the same hash take the next number
        auto row = known.rows.find(hash);
        if (row == known.rows.end())
            row = known.rows.insert(hash, -1);
        if (*row < 0 || holds(*row))
            return *row;
    }
}

// A new row gets its keys first, so that the next call with the same keys finds it.
int RecordSet::put(Values keys, Values values)
{
    int row = locate(keys);
    if (row < 0)
        row = insert(keys);
    set(row, values);
    return row;
}

// Columns, filter and order stay, and automatic numbers begin at 1 again.
void RecordSet::clear()
{
    for (RecordColumn &column : m_columns)
        column.resize(0);
    m_rowCount = m_placed = 0;
    m_rows.clear();
    m_lookUps.clear();
}

void RecordSet::reset()
{
    clear();
    m_columns.clear();
    m_numbers.clear();
    m_order.clear();
    m_orderFields.clear();
    m_filter = nullptr;
}

void RecordSet::setFilter(Filter filter)
{
    m_filter = std::move(filter);
    m_changed = true;
}

void RecordSet::setOrder(const QString &order)
{
    // An unknown field throws here, before anything has changed, so the former order stays in
    // force.
    m_orderFields = orderFields(order);
    m_order = order;
    m_changed = true;
}

// An order names its fields one a line: no line of a feed can bring a line break into a name.
QString SetTableSortIndex(const QString &field1, const QString &field2, const RecordSet &table)
{
    QString order = field2.isEmpty() ? field1 : field1 + u'\n' + field2;
    // Called only for its exception: an order with an unknown field is never returned.
    table.orderFields(order);
    return order;
}

std::vector<RecordSet::OrderField> RecordSet::orderFields(const QString &order) const
{
    std::vector<OrderField> fields;
    for (const QString &key : order.split(u'\n', Qt::SkipEmptyParts))
        fields.push_back({found(fieldOf(key)), key.endsWith(u" DESC"), key.endsWith(u" ASC")});
    return fields;
}

QString RecordSet::fieldOf(const QString &key)
{
    return key.chopped(key.endsWith(u" DESC") ? 5 : key.endsWith(u" ASC") ? 4 : 0);
}

quint64 RecordSet::OrderField::place(quint64 key) const
{
    // Null has the key 0 and comes first by default. Inverted it is the largest number, so null
    // comes last with " DESC" as well as with an explicit " ASC".
    const bool isNull = key == 0;
    return descending || (nullAtEnd && isNull) ? ~key : key;
}

void RecordSet::sort(QList<int> &rows) const
{
    // The last field goes first: every further sort keeps equal rows as it finds them.
    std::vector<OrderField> fields = m_orderFields;
    std::ranges::reverse(fields);
    for (const OrderField &field : fields) {
        // The keys belong to the rows in their present sequence, which the sort before has
        // changed, so they are fetched anew for each field.
        const std::vector<quint64> keys = m_columns[size_t(field.column)].sortKeys(rows);
        std::vector<std::pair<quint64, int>> sorted(keys.size());
        for (size_t i = 0; i < keys.size(); ++i)
            sorted[i] = {field.place(keys[i]), rows[qsizetype(i)]};
        std::ranges::stable_sort(sorted, {}, &std::pair<quint64, int>::first);
        std::ranges::transform(sorted, rows.begin(), &std::pair<quint64, int>::second);
    }
}

/// Behind the rows that are equal to it, as it is the newest.
void RecordSet::sortIn(int row) const
{
    const auto isBefore = [this](int one, int other) {
        for (const OrderField &field : m_orderFields) {
            const auto keys = m_columns[size_t(field.column)].sortKeys({one, other});
            if (keys[0] != keys[1])
                return field.place(keys[0]) < field.place(keys[1]);
        }
        return false;
    };
    // The search needs a list that is already sorted by the same fields.
    m_rows.insert(std::upper_bound(m_rows.cbegin(), m_rows.cend(), row, isBefore), row);
}

QList<int> RecordSet::rows() const
{
    constexpr int FewPer = 50; // more new rows than one in so many: sorting all is faster
    // With 1000 rows placed, up to 1 + 1000 / 50 = 21 new ones are sorted in singly, and 22 cause
    // a full sort.
    if (m_changed || m_rowCount - m_placed > 1 + m_placed / FewPer) {
        QList<int> rows;
        for (int row = 0; row < m_rowCount; ++row) {
            if (!m_filter || m_filter(row))
                rows.append(row);
        }
        sort(rows);
        m_rows = rows;
        m_changed = false;
        m_placed = m_rowCount;
    }
    // No filter is asked here, as an insertion under a filter sets m_changed and so takes the way
    // above.
    while (m_placed < m_rowCount)
        sortIn(m_placed++);
    return m_rows;
}
