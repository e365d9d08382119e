#include "RunDescription.h"

#include "Model.h"
#include "Numbers.h"
#include "TextLiterals.h"

namespace {

/// What follows the first blank.
QStringView behindBlank(QStringView text)
{
    const qsizetype blank = text.indexOf(u' ');
    return blank < 0 ? QStringView() : text.mid(blank + 1).trimmed();
}

/// "Q2", "P1": the letter in front of a number, if there is one.
QString typeOfLetter(QStringView word)
{
    switch (word.front().unicode()) {
    case u'P':
        return u"Practice"_qs;
    case u'Q':
        return u"Qualifying"_qs;
    case u'R':
        return word.contains(u"RECON", Qt::CaseInsensitive) ? u"Unknown"_qs : u"Race"_qs;
    default:
        return u"Test"_qs;
    }
}

} // namespace

RunDescription::RunDescription(const QString &text) : type(u"Unknown"_qs)
{
    static const struct
    {
        QStringView keyword;
        QStringView type;
    } known[] = {{u"TEST", u"Test"},      {u"GRID", u"Race"},     {u"WARMUP", u"Warmup"},
                 {u"WARM-UP", u"Warmup"}, {u"PRAC", u"Practice"}, {u"QUAL", u"Qualifying"},
                 {u"RACE", u"Race"},      {u"STARTRANK", u"Race"}};
    QStringView numberText;
    qsizetype last = -1;
    for (const auto &[keyword, name] : known) { // "Race Practice" is none, "Qualifying Race" is one
        const qsizetype found = text.lastIndexOf(keyword, -1, Qt::CaseInsensitive);
        if (found <= last)
            continue;
        last = found;
        type = name.toString();
        numberText = behindBlank(QStringView(text).mid(found));
        isClear = keyword != u"GRID"; // "Grid 1" may be qualifying
    }
    if (type == u"Unknown") {
        const QStringView trimmed = QStringView(text).trimmed();
        const QStringView word = trimmed.mid(trimmed.lastIndexOf(u' ') + 1);
        if (!word.isEmpty()) {
            type = typeOfLetter(word);
            numberText = word.mid(word.front().isDigit() ? 0 : 1);
            // "Q2" tells it, "Grand Prix" doesn't.
            isClear = type != u"Test" && (numberText.isEmpty() || numberText.front().isDigit());
        }
    }
    toInteger(numberText.left(numberText.indexOf(u' ')), number);
}
