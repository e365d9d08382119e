#include "Limits.h"
#include "Model.h"
#include "PitLane.h"
#include "Registry.h"

namespace {

constexpr auto sameLetter = [](QChar a, QChar b) { return a == b; };
constexpr auto sameInAnyCase = [](QChar a, QChar b) {
    return a == b || a.toUpper() == b.toUpper();
};

/// The first record with that text, or -1. These lists are so short that comparing letters in place
/// takes no longer than a hash would, and it is right whatever happened to the track.
template <class Record, class Same>
int indexOf(const DynArray<Record> &list, QString Record::*field, const QString &wanted, Same same)
{
    if (wanted.isEmpty())
        return -1;
    for (int index = 0; index < list.size(); ++index) {
        const QString &text = list.begin()[index].*field;
        if (text.size() == wanted.size()
            && std::equal(text.begin(), text.end(), wanted.begin(), same))
            return index;
    }
    return -1;
}

} // namespace

int GetSectionIndex(const QString &SectionName)
{
    const int index =
        indexOf(TrackRecord.Sections, &TSectionData::Name, SectionName, sameInAnyCase);
    return index >= 0 ? index : GetSectionIndexByAlias(SectionName);
}

int GetSectionIndexByAlias(const QString &Alias)
{
    return indexOf(TrackRecord.Sections, &TSectionData::Alias, Alias, sameLetter);
}

int FindOrAddTimeLine(const QString &LineName, bool AddIfMissing)
{
    if (LineName.isEmpty())
        return -1;
    const int index = indexOf(TrackRecord.TimeLines, &TTimeLine::Name, LineName, sameLetter);
    if (index >= 0 || !AddIfMissing || TrackRecord.TimeLines.size() >= Limits::TimeLines)
        return index;
    TTimeLine line;
    line.Name = LineName;
    line.Distance = -1;
    line.IsPitLine = isPitName(LineName); // until somebody tells it
    TrackRecord.TimeLines.append(std::move(line));
    return TrackRecord.TimeLines.size() - 1;
}
