#pragma once

#include <QString>

#include <algorithm>

/// Flags come as letters or as words, from either feed: ask here, and never compare their texts.

/// "G"reen, "Y"ellow, "R"ed, "W"hite, chec"K"ered or finish, "C"old, "U"nflagged; a null character
/// for none.
inline QChar flagLetter(QStringView flag)
{
    if (flag.isEmpty())
        return {};
    const bool isCheckered = flag.size() > 1
        && (flag.startsWith(u"CH", Qt::CaseInsensitive)
            || flag.startsWith(u"FIN", Qt::CaseInsensitive));
    return isCheckered ? QChar(u'K') : flag.front().toUpper();
}

/// The flag has one of these letters.
inline bool isFlag(QStringView flag, QStringView letters)
{
    return !flag.isEmpty() && std::ranges::find(letters, flagLetter(flag)) != letters.end();
}
inline bool isFlag(const QString &flag, QStringView letters)
{
    return isFlag(QStringView(flag), letters);
}

/// A run is under way. Who comes into the pits then makes a stop.
template <class Text>
bool isRunOn(const Text &flag)
{
    return isFlag(flag, u"GYRW");
}

/// "C" or "COLD": the session is over.
inline bool isCold(QStringView flag)
{
    return flag == u"C" || flag.compare(u"COLD", Qt::CaseInsensitive) == 0;
}
