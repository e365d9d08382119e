#pragma once

#include "PooledText.h"

#include <QString>

#include <concepts>

/// A value on its way into the database. It does not own its text: use it within the call.
class SqlValue
{
public:
    enum class Kind { Null, Integer, Real, Text };

    SqlValue() = default;
    SqlValue(std::nullptr_t) {}
    template <std::integral Number>
    SqlValue(Number value) : m_kind(Kind::Integer), m_integer(qint64(value))
    {
    }
    SqlValue(double value) : m_kind(Kind::Real), m_real(value) {}
    SqlValue(const QString &text) : m_kind(Kind::Text), m_text(text) {}
    SqlValue(QStringView text) : m_kind(Kind::Text), m_text(text) {}
    SqlValue(PooledText text) : SqlValue(text.text()) {}
    SqlValue(const char16_t *text) : SqlValue(QStringView(text)) {}

    Kind kind() const { return m_kind; }
    qint64 integer() const { return m_integer; }
    double real() const { return m_real; }
    QStringView text() const { return m_text; }

private:
    Kind m_kind = Kind::Null;
    qint64 m_integer = 0;
    double m_real = 0;
    QStringView m_text;
};
