/*
 * Puts single questions to the user through dialogs, with the present value as the proposal, and
 * hands the answer back through the reference argument. A text that is no number is silently
 * refused, unless the caller asks for a message.
 */
#include "MapPrompts.h"

#include "Dialogs.h"
#include "Numbers.h"
#include "TextLiterals.h"

#include <QFont>

QString numberText(double value)
{
    // Twelve significant digits hide binary rounding, so 0.1 + 0.2 shows as 0.3. QString::number
    // writes a point whatever the locale, hence the replacement.
    return QString::number(value, 'g', 12).replace(u'.', decimalSeparator());
}

bool readNumber(const QString &text, double &value, BadNumber bad)
{
    const bool isNumber = userNumber(text.trimmed(), value);
    if (!isNumber && bad == BadNumber::Told)
        dialogs().message(u"'%1' is not a valid floating point value"_qs.arg(text));
    return isNumber;
}

bool askNumber(QStringView title, QStringView prompt, int &value, BadNumber bad)
{
    const QString answer =
        dialogs().inputBox(title.toString(), prompt.toString(), QString::number(value));
    const bool isNumber = toInteger(answer.trimmed(), value);
    if (!isNumber && bad == BadNumber::Told)
        dialogs().message(u"'%1' is not a valid integer value"_qs.arg(answer));
    return isNumber;
}

bool askNumber(QStringView title, QStringView prompt, double &value, BadNumber bad)
{
    return readNumber(dialogs().inputBox(title.toString(), prompt.toString(), numberText(value)),
                      value, bad);
}

bool askColor(Color &color, const QString &title)
{
    const std::optional<Color> chosen = dialogs().color(color, title);
    if (chosen)
        color = *chosen;
    return chosen.has_value();
}

bool askFont(QFont &font)
{
    const std::optional<QFont> chosen = dialogs().font(font);
    if (chosen)
        font = *chosen;
    return chosen.has_value();
}

double askOpacity(double opacity)
{
    int percent = roundToInt32(opacity * 100);
    askNumber(u"Set Transparency", u"Transparency (0..100%)", percent);
    // Rounded to a step of 1/255: 33 percent gives 84.15, so 84 / 255. Whatever lies outside 1 to
    // 99 becomes opaque.
    return percent > 0 && percent < 100 ? double(roundToInt(percent * 255 / 100.0)) / 255 : 1;
}
