/*
 * Passes plain text through and escapes what Qt might take for rich text, keeping blanks and line
 * breaks.
 */
#include "ToolTips.h"

#include "TextLiterals.h"

#include <QTextDocument>

QString forToolTip(const QString &text)
{
    if (!Qt::mightBeRichText(text))
        return text;
    return u"<p style='white-space:pre'>"_qs + text.toHtmlEscaped() + u"</p>"_qs;
}
