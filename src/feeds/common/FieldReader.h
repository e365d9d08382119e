#pragma once

#include <QStringView>

/// Cuts the fields of a text record one after the other, without copying them. A field that begins
/// with a double quote ends at the next quote in front of a separator. Beyond the end fields are
/// empty, and an absurdly long one is cut. The record must outlive the reader.
class FieldReader
{
public:
    FieldReader(QStringView record, QChar separator) : m_rest(record), m_separator(separator) {}

    QStringView next();
    void skip(int fields);
    /// The next field as an integer; a text that is none leaves the value alone and gives false.
    bool nextInteger(qint32 &value);
    QStringView rest() const { return m_rest; }
    bool atEnd() const { return m_rest.isEmpty(); }

private:
    QStringView m_rest;
    QChar m_separator;
};
