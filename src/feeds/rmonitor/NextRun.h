#pragma once

#include <QStringList>

/// What a server tells of a run before that has its number: entries, classes, track and grid. They
/// are kept as records, of each thing the latest one, and are decoded when the run begins.
class NextRun
{
public:
    /// Any record; false for one that doesn't prepare a run, which is left out.
    bool keep(const QString &record, QChar delimiter, bool withGrid);
    /// Without entries of its own it has those of the former run, which is driven anew.
    void completeFrom(const NextRun &former);
    bool hasResultOf(const QString &car) const;
    QStringList take();
    void clear() { m_records.clear(); }

private:
    struct Record
    {
        QString subject;
        QString text;
    };
    QList<Record> m_records;
};
