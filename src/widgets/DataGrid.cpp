#include "DataGrid.h"

#include "FileWriting.h"
#include "ShownWork.h"
#include "TextLiterals.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

TDBGrid::TDBGrid(QWidget *parent) : Grid(parent)
{
    setCounts(0, 1);
    setSelectsRows(true);
}

void TDBGrid::setRecords(RecordSet *records)
{
    if (records != m_records)
        finishWorkOn(*this);
    m_records = records;
    refresh();
}

void TDBGrid::refresh()
{
    const int current = currentRecord();
    m_rows = m_records ? m_records->rows() : QList<int>();
    setCounts(int(m_fields.size()), int(m_rows.size()) + 1);
    setCurrentRecord(current);
    const SortKey key = sortKey();
    const auto isKey = [&key](const QString &field) {
        return field.compare(key.field, Qt::CaseInsensitive) == 0;
    };
    const auto column = std::ranges::find_if(m_fields, isKey);
    setSortMark(column == m_fields.end() ? -1 : int(column - m_fields.begin()), key.descending);
    viewport()->update();
}

int TDBGrid::rowOf(int record) const
{
    if (record < 0)
        return 0;
    return this->record(m_askedRow) == record ? m_askedRow : int(m_rows.indexOf(record)) + 1;
}

void TDBGrid::setCurrentRecord(int record)
{
    const int row = rowOf(record);
    select(std::max(selectedColumn(), 0), row > 0 ? row : -1);
}

// Columns

std::vector<TDBGrid::Column> TDBGrid::columns() const
{
    std::vector<Column> columns;
    for (int column = 0; column < columnCount(); ++column)
        columns.push_back({m_fields[column], m_titles[column], columnWidth(column)});
    return columns;
}

void TDBGrid::setColumns(const std::vector<Column> &columns)
{
    finishWorkOn(*this);
    m_fields.clear();
    m_titles.clear();
    for (const Column &column : columns) {
        setColumnWidth(int(m_fields.size()), column.width);
        m_fields += column.field;
        m_titles += column.title;
    }
    refresh();
}

void TDBGrid::setDefaultColumns()
{
    std::vector<Column> columns;
    if (m_records) {
        for (const RecordColumn &column : m_records->columns()) {
            const QString title = column.label.isEmpty() ? column.name : column.label;
            const int sortMark = textHeight() / 2;
            const int width =
                std::max(column.width * textWidth(u"0"_qs), textWidth(title) + sortMark);
            columns.push_back({column.name, title, column.width ? width + 10 : 0});
        }
    }
    setColumns(columns);
}

bool TDBGrid::saveColumns(const QString &fileName) const
{
    QJsonArray columns;
    for (const auto &[field, title, width] : this->columns())
        columns.append(QJsonObject{{u"field"_qs, field},
                                   {u"title"_qs, title},
                                   {u"width"_qs, width},
                                   {u"letterWidth"_qs, letterWidth()}});
    return bool(writeFile(fileName, QJsonDocument(columns).toJson()));
}

bool TDBGrid::loadColumns(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    std::vector<Column> columns;
    for (const QJsonValue &value : QJsonDocument::fromJson(file.readAll()).array()) {
        const QString field = value[u"field"].toString();
        const int width = value[u"width"].toInt(-1);
        if (field.isEmpty() || width < 0)
            return false;
        columns.push_back({field, value[u"title"].toString(),
                           adaptedWidth(width, value[u"letterWidth"].toInt())});
    }
    if (columns.empty())
        return false;
    setColumns(columns);
    return true;
}

void TDBGrid::moveColumn(int from, int to)
{
    m_fields.move(from, to);
    m_titles.move(from, to);
    Grid::moveColumn(from, to);
}

// Sorting

void TDBGrid::titleClicked(int column)
{
    if (sortsByTitle && m_records && m_records->hasColumn(m_fields[column])) {
        sortBy(m_fields[column]);
        setTopRow(1);
    }
    Grid::titleClicked(column);
}

TDBGrid::SortKey TDBGrid::sortKey() const
{
    const QString first = m_records ? m_records->order().section(u'\n', 0, 0) : QString();
    return {RecordSet::fieldOf(first), first.endsWith(u" DESC")};
}

void TDBGrid::sortBy(const QString &field)
{
    const SortKey key = sortKey();
    const bool again = field.compare(key.field, Qt::CaseInsensitive) == 0;
    const QString first = field + (again && !key.descending ? u" DESC"_qs : u" ASC"_qs);
    const int formerKey = again ? 1 : 0; // the second one stays, or the first one becomes it
    const QString second = m_records->order().section(u'\n', formerKey, formerKey);
    m_records->setOrder(SetTableSortIndex(first, second, *m_records));
    refresh();
}

// Cells

CellView TDBGrid::cell(int column, int row) const
{
    const QString field = m_fields.value(column);
    const int number = m_records ? m_records->column(field) : -1;
    const bool isText =
        number >= 0 && m_records->columns()[size_t(number)].type == ColumnType::Text;

    CellView cell;
    if (!isText)
        cell.look.alignment = Qt::AlignRight;
    if (row == 0) {
        cell.text = m_titles.value(column);
        cell.look.alignment = Qt::AlignHCenter;
        return cell;
    }
    // The table may have been emptied since the last refresh.
    const int record = this->record(row);
    if (number < 0 || record < 0 || record >= m_records->rowCount())
        return cell;
    cell.text = m_records->text(record, number);
    m_askedRow = row;
    if (onCell)
        onCell(record, field, cell);
    return cell;
}
