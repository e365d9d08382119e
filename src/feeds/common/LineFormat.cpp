#include "FeedDecoder.h"

#include <algorithm>
#include <iterator>

namespace {

/// What the program writes into a log about its connection, in the form of a version record.
bool isConnectionNote(QByteArrayView record)
{
    static constexpr const char *notes[] = {"\xA6Start Log (",
                                            "\xA6"
                                            "Connected (",
                                            "\xA6"
                                            "Closed (",
                                            "\xA6Reset Input Connection (idle) ("};
    return record.startsWith("$V")
        && std::any_of(std::begin(notes), std::end(notes),
                       [record](const char *note) { return record.contains(note); });
}

} // namespace

LineFormat formatOf(QByteArrayView line)
{
    if (line.startsWith("*** "))
        return LineFormat::Own;
    qsizetype start = line.indexOf('$');
    if (start < 0)
        return LineFormat::Unknown;
    while (start + 1 < line.size() && line[start + 1] == '$')
        ++start;
    const QByteArrayView record = line.sliced(start);
    const auto isLetter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    if (record.size() < 3 || !isLetter(record[1]) || record[2] != '\xA6')
        return LineFormat::RMonitor;
    return isConnectionNote(record) ? LineFormat::Own : LineFormat::TimeGear;
}
