#include "Csv.h"

#include "TextLiterals.h"

#include <QRegularExpression>

namespace {

/// A spreadsheet would calculate it, and may start programs for that. Numbers, times and gaps in
/// laps stay what they are.
bool isFormula(QStringView text)
{
    static const QRegularExpression value(uR"(^[-+][-\d\s:.,%]*(e[-+]?\d+|L|laps?)?$)"_qs,
                                          QRegularExpression::CaseInsensitiveOption);
    if (text.isEmpty() || !u"=@+-\t\r"_qs.contains(text.front()))
        return false;
    return !value.match(text.toString()).hasMatch();
}

} // namespace

QString plainCsvText(const QString &text)
{
    return isFormula(text) ? u'\'' + text : text;
}

QString textOfCsv(const QString &field)
{
    return field.startsWith(u'\'') && isFormula(QStringView(field).sliced(1)) ? field.sliced(1)
                                                                              : field;
}

QString csvField(const QString &value, QStringView separator)
{
    const QString text = plainCsvText(value);
    const bool isPlain = !text.contains(separator) && !text.contains(u'"') && !text.contains(u'\n')
        && !text.contains(u'\r');
    return isPlain ? text : u'"' + QString(text).replace(u'"', u"\"\""_qs) + u'"';
}
