#include "FieldReader.h"

#include "Numbers.h"

namespace {

constexpr qsizetype MostLetters = 1000; // windows would take seconds to show a longer one

} // namespace

QStringView FieldReader::next()
{
    const bool quoted = m_rest.startsWith(u'"');
    qsizetype end = m_rest.indexOf(m_separator, quoted ? 2 : 0);
    while (quoted && end >= 0 && m_rest[end - 1] != u'"')
        end = m_rest.indexOf(m_separator, end + 1);

    QStringView field = end < 0 ? m_rest : m_rest.left(end);
    m_rest = end < 0 ? QStringView() : m_rest.mid(end + 1);
    if (quoted) {
        field = field.mid(1);
        if (field.endsWith(u'"'))
            field.chop(1);
    }
    return field.left(MostLetters);
}

void FieldReader::skip(int fields)
{
    while (fields-- > 0)
        next();
}

bool FieldReader::nextInteger(qint32 &value)
{
    return toInteger(next().trimmed(), value);
}
