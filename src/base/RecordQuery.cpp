/*
 * Moves rows between queries and record sets in both directions. The fill function reads a result
 * into a record set and finds the column types as the values arrive; copyToTable writes a record
 * set into a temporary table. To filter, filterRows copies the records to a database of its own,
 * lets SQL judge the condition there and keeps the numbers of the matching rows.
 */
#include "RecordQuery.h"

#include "TextLiterals.h"

#include <QRegularExpression>
#include <QSet>

void fill(RecordSet &records, Query rows, int mostRows)
{
    records.reset();
    for (int column = 0; column < rows.columnCount(); ++column) {
        QString name = rows.columnName(column);
        // The suffix is added until the name is free: three columns "Id" become "Id", "Id_1" and
        // "Id_1_1".
        while (records.hasColumn(name)) // as in a join
            name += u"_1"_qs;
        const QString declaration = rows.columnDeclaration(column);
        ColumnType type = ColumnType::Int64;
        if (declaration == u"DATETIME")
            type = ColumnType::DateTime;
        else if (declaration == u"BOOLEAN")
            type = ColumnType::Boolean;
        records.addColumn(name, type);
    }
    while (rows.next()) {
        // The limit is checked before the insertion, so the rows read up to then are still in the
        // record set when this throws.
        if (records.rowCount() == mostRows)
            throw DatabaseError("the result has more than " + std::to_string(mostRows) + " rows");
        const int row = records.insert();
        for (int column = 0; column < rows.columnCount(); ++column) {
            // An expression has no type of its own: its column takes one that holds all values.
            const SqlValue value = rows.value(column);
            // The type is read anew for every value, as an earlier row may have changed it. With
            // 1, 2.5 and "x" a column goes from Int64 to Float to Text, and setType converts the
            // rows before.
            const ColumnType type = records.columns()[size_t(column)].type;
            if (value.kind() == SqlValue::Kind::Text && type != ColumnType::Text)
                records.setType(column, ColumnType::Text);
            else if (value.kind() == SqlValue::Kind::Real && type == ColumnType::Int64)
                records.setType(column, ColumnType::Float);
            records.set(row, column, value);
        }
    }
}

void copyToTable(const RecordSet &records, Database &database, const QString &name,
                 const std::vector<IndexSchema> &indexes)
{
    const std::vector<RecordColumn> &columns = records.columns();
    std::vector<QByteArray> names; // a schema only points to them
    names.reserve(columns.size());
    for (const RecordColumn &column : columns)
        names.push_back(column.name.toUtf8());
    const QByteArray tableName = name.toUtf8();
    TableSchema schema{tableName, {}, indexes};
    for (size_t i = 0; i < columns.size(); ++i)
        schema.columns.push_back({names[i], columns[i].type});
    Table(database, schema).open(true);

    const QString sql = u"INSERT INTO temp.%1 VALUES (?%2)"_qs.arg(
        quoted(name), u", ?"_qs.repeated(qsizetype(columns.size()) - 1));
    std::vector<SqlValue> values(columns.size());
    // One transaction around all insertions saves a commit for every row.
    database.begin();
    for (int row = 0; row < records.rowCount(); ++row) {
        for (size_t i = 0; i < columns.size(); ++i)
            values[i] = columns[i].value(row);
        database.query(sql, values).next();
    }
    database.commit();
}

bool filterRows(RecordSet &records, const QString &condition)
{
    // The old filter goes first, so that every failure below leaves all rows shown.
    records.setFilter({});
    if (condition.trimmed().isEmpty())
        return true;
    // A query in it might read for ever.
    static const QRegularExpression query(u"\\bSELECT\\b"_qs,
                                          QRegularExpression::CaseInsensitiveOption);
    // The word is refused wherever it stands, also inside a quoted text.
    if (condition.contains(query))
        return false;
    try {
        Database database;
        database.openForReading({});
        copyToTable(records, database, u"Records"_qs);
        QSet<int> shown;
        // The line break before the parenthesis ends a "--" comment in the condition, which would
        // swallow the parenthesis otherwise. The rows went in one by one from the first, so rowid
        // 1 is row 0.
        for (Query rows = database.readOnlyQuery(
                 u"SELECT rowid FROM Records WHERE (%1\n)"_qs.arg(condition));
             rows.next();)
            shown.insert(int(rows.integer(0)) - 1);
        // The filter holds the result of this moment: a row inserted later stays hidden, and a
        // changed one is not judged again.
        records.setFilter([shown](int row) { return shown.contains(row); });
        return true;
    } catch (const DatabaseError &) {
        return false;
    }
}
