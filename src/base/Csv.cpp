#include "Csv.h"

#include "TextLiterals.h"

QString csvField(const QString &text, QStringView separator)
{
    const bool isPlain = !text.contains(separator) && !text.contains(u'"') && !text.contains(u'\n')
        && !text.contains(u'\r');
    return isPlain ? text : u'"' + QString(text).replace(u'"', u"\"\""_qs) + u'"';
}
