#include "FeedDecoder.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr const char *Connected = "\xA6"
                                  "Connected (";

/// What the program writes into a log about its connection, in the form of a version record.
bool isConnectionNote(QByteArrayView record)
{
    static constexpr const char *notes[] = {"\xA6Start Log (", Connected,
                                            "\xA6"
                                            "Closed (",
                                            "\xA6Reset Input Connection (idle) ("};
    return record.startsWith("$V")
        && std::any_of(std::begin(notes), std::end(notes),
                       [record](const char *note) { return record.contains(note); });
}

/// "$", its letter, and the separator that no other feed has.
bool isTimeGearRecord(QByteArrayView text)
{
    const auto isLetter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    return text.size() > 2 && isLetter(text[1]) && text[2] == '\xA6';
}

} // namespace

bool beginsConnection(QByteArrayView line)
{
    return line.startsWith(RelayBanner) || (line.startsWith("$V") && line.contains(Connected));
}

LineFormat formatOf(QByteArrayView line)
{
    if (line.startsWith("*** "))
        return LineFormat::Own;
    const qsizetype first = line.indexOf('$');
    if (first < 0)
        return LineFormat::Unknown;
    // The rest of a damaged record may stand in front.
    qsizetype start = first;
    while (start >= 0 && !isTimeGearRecord(line.sliced(start)))
        start = line.indexOf('$', start + 1);
    if (start < 0)
        return LineFormat::RMonitor;
    return isConnectionNote(line.sliced(start)) ? LineFormat::Own : LineFormat::TimeGear;
}
