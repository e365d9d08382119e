#pragma once

#include <QHashFunctions>
#include <QString>

/// A text kept once for all its users: 8 bytes in the record, and equal texts compare as fast as
/// numbers. The pool lives as long as the program and belongs to the UI thread.
class PooledText
{
public:
    PooledText() = default;
    explicit PooledText(const QString &text) : m_text(pooled(text)) {}
    PooledText &operator=(const QString &text)
    {
        m_text = pooled(text);
        return *this;
    }

    const QString &text() const { return m_text ? *m_text : s_empty; }
    operator const QString &() const { return text(); }
    bool isEmpty() const { return !m_text; }

    friend bool operator==(PooledText a, PooledText b) { return a.m_text == b.m_text; }
    friend bool operator==(PooledText a, const QString &b) { return a.text() == b; }
    friend bool operator==(PooledText a, QStringView b) { return a.text() == b; }
    friend bool operator==(PooledText a, QLatin1String b) { return a.text() == b; }
    friend bool operator==(PooledText a, const char16_t *b) { return a.text() == QStringView(b); }
    friend size_t qHash(PooledText text, size_t seed = 0)
    {
        return QT_PREPEND_NAMESPACE(qHash)(quintptr(text.m_text), seed);
    }

private:
    static const QString *pooled(const QString &text);

    static const QString s_empty;
    const QString *m_text = nullptr;
};
