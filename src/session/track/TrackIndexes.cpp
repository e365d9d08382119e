#include "TrackIndexes.h"

#include "LinePassages.h"
#include "Model.h"
#include "Registry.h"

#include <QHash>

#include <vector>

namespace {

/// Finds the index that an element of a lap's list has now: by its former index while the laps
/// kept to the former list of the track, else by its name, and by the index when it has none.
class Indexes
{
public:
    template <class Entry, class Find>
    Indexes(const DynArray<Entry> &former, const DynArray<Entry> &now, Find find,
            bool inFormerOrder)
        : m_count(now.size()), m_find(find), m_inFormerOrder(inFormerOrder)
    {
        for (const Entry &entry : former)
            m_moved.push_back(find(entry.Name));
        while (m_firstMoved < former.size() && m_moved[size_t(m_firstMoved)] == m_firstMoved)
            ++m_firstMoved;
    }

    int count() const { return m_count; }
    int of(int former) const
    {
        return former >= 0 && former < int(m_moved.size()) ? m_moved[size_t(former)] : -1;
    }
    int of(PooledText name, int former)
    {
        if (m_inFormerOrder || name.isEmpty())
            return of(former);
        const auto known = m_byName.constFind(name);
        return known != m_byName.cend() ? *known : *m_byName.insert(name, m_find(name));
    }

    template <class Element>
    bool isInOrder(const DynArray<Element> &list, PooledText Element::*name)
    {
        if (m_inFormerOrder)
            return list.size() <= m_firstMoved;
        for (int index = 0; index < list.size(); ++index)
            if (of(list.begin()[index].*name, index) != index)
                return false;
        return true;
    }

private:
    int m_count;
    int m_firstMoved = 0;
    std::vector<int> m_moved;
    QHash<PooledText, int> m_byName;
    int (*m_find)(const QString &name);
    bool m_inFormerOrder;
};

template <class Element>
using Name = PooledText Element::*;

template <class Element>
DynArray<Element> inOrder(const DynArray<Element> &list, Name<Element> name, Indexes &indexes)
{
    DynArray<Element> ordered(indexes.count());
    Element *const places = ordered.begin();
    int former = 0;
    for (const Element &element : list) {
        const int index = indexes.of(element.*name, former);
        // Of two elements for one place, the one that says so counts, and the one that is there.
        if (index >= 0
            && ((places[index].*name).isEmpty() || (index == former && !(element.*name).isEmpty())))
            places[index] = element;
        ++former;
    }
    return ordered;
}

template <class Element>
void putInOrder(DynArray<Element> &list, Name<Element> name, Indexes &indexes)
{
    if (!indexes.isInOrder(list, name))
        list = inOrder(list, name, indexes);
}

template <class Action>
void forEachCar(Action action)
{
    std::for_each(CompetitorList.begin(), CompetitorList.end(), action);
    ArrayOfCompetitors &replayed = ReplayState.Competitors;
    if (!replayed.sharesWith(CompetitorList))
        std::for_each(replayed.begin(), replayed.end(), action);
    action(ReplayState.TeamCar);
}

/// The lists of one kind in all laps there are, with the elements that they hold.
template <class Element>
using Lists = std::vector<std::pair<const Element *, DynArray<Element> *>>;

template <class Element>
Lists<Element> listsOfLaps(DynArray<Element> TLapTimes::*member)
{
    Lists<Element> lists;
    const auto add = [&](TLapTimes &lap) {
        if (!(lap.*member).isEmpty())
            lists.emplace_back((lap.*member).begin(), &(lap.*member));
    };
    const auto addField = [&](auto &field) {
        using Field = std::remove_reference_t<decltype(field)>;
        if constexpr (std::is_same_v<Field, TLapTimes>)
            add(field);
        else if constexpr (std::is_same_v<Field, TLapTimesArray>)
            std::for_each(field.begin(), field.end(), add);
    };
    forEachCar([&](TCompetitorInfo &car) { TCompetitorInfo::visit(car, addField, [](auto) {}); });
    addField(LeaderLapList);
    return lists;
}

/// Laps that share a list go on sharing it.
template <class Element>
void putLapsInOrder(DynArray<Element> TLapTimes::*member, Name<Element> name, Indexes &indexes)
{
    Lists<Element> lists = listsOfLaps(member);
    std::sort(lists.begin(), lists.end());
    lists.erase(std::unique(lists.begin(), lists.end()), lists.end());
    for (auto first = lists.begin(); first != lists.end();) {
        const auto last = std::find_if(
            first, lists.end(), [&](const auto &list) { return list.first != first->first; });
        if (!indexes.isInOrder(*first->second, name)) {
            const DynArray<Element> ordered = inOrder(*first->second, name, indexes);
            std::for_each(first, last, [&](const auto &list) { *list.second = ordered; });
        }
        first = last;
    }
}

void moveSections(bool inFormerOrder)
{
    Indexes indexes(LapIndexes.Sections, TrackRecord.Sections, GetSectionIndex, inFormerOrder);
    putLapsInOrder(&TLapTimes::SectionTimes, &TSectionTimes::Section, indexes);
    forEachCar([&](TCompetitorInfo &car) {
        for (TTelemetryData *location : {&car.Location, &car.PreviousLocation})
            location->CurrentSectionIndex = indexes.of(location->CurrentSectionIndex);
    });
}

void moveTimeLines(bool inFormerOrder)
{
    const auto find = [](const QString &name) { return FindOrAddTimeLine(name, false); };
    Indexes indexes(LapIndexes.TimeLines, TrackRecord.TimeLines, find, inFormerOrder);
    putLapsInOrder(&TLapTimes::Crossings, &TCrossingInfo::TimeLine, indexes);
    putInOrder(passedLines, &PassedLine::name, indexes);
    for (TLapDetails &lap : LapLineCrossings)
        putInOrder(lap.Lines, &TLineCrossings::TimeLine, indexes);
    forEachCar([&](TCompetitorInfo &car) {
        for (TTelemetryData *location : {&car.Location, &car.PreviousLocation}) {
            location->LastTimeLineIndex =
                indexes.of(location->LastTimeLine, location->LastTimeLineIndex);
            location->LastTrackLineIndex = indexes.of(location->LastTrackLineIndex);
        }
    });
}

template <class Entry>
bool beginsWith(const DynArray<Entry> &list, const DynArray<Entry> &start)
{
    return list.size() >= start.size()
        && std::equal(start.begin(), start.end(), list.begin(),
                      [](const Entry &a, const Entry &b) { return a.Name == b.Name; });
}

/// Between two changes entries are appended, and laps use them at once. False when there is
/// another list altogether: then only the elements themselves tell where they belong.
template <class Entry>
bool takeAppended(DynArray<Entry> &former, const DynArray<Entry> &now)
{
    const bool known = !former.isEmpty();
    const bool appended = beginsWith(now, former);
    for (int index = former.size(); appended && index < now.size(); ++index)
        former.append(now[index]);
    return known && appended;
}

/// True when the laps had to follow. While the track has no such list they keep to the former one.
template <class Entry>
bool followList(DynArray<Entry> &former, const DynArray<Entry> &now, bool known, void (*move)(bool))
{
    if (now.isEmpty())
        return false;
    const bool moved = !known || !beginsWith(now, former);
    if (moved)
        move(known);
    former = now.clone();
    return moved;
}

bool haveSameBests(const DynArray<TSectionData> &a, const DynArray<TSectionData> &b)
{
    return std::equal(
        a.begin(), a.end(), b.begin(), b.end(), [](const TSectionData &x, const TSectionData &y) {
            return x.Name == y.Name && x.SectionType == y.SectionType && x.Length == y.Length;
        });
}

} // namespace

TrackIndexes::TrackIndexes()
    : m_sectionsKnown(takeAppended(LapIndexes.Sections, TrackRecord.Sections)),
      m_linesKnown(takeAppended(LapIndexes.TimeLines, TrackRecord.TimeLines))
{
}

TrackIndexes::Change TrackIndexes::follow()
{
    const bool sameBests = haveSameBests(LapIndexes.Sections, TrackRecord.Sections);
    Change change;
    change.sections =
        followList(LapIndexes.Sections, TrackRecord.Sections, m_sectionsKnown, moveSections)
        || !sameBests;
    change.timeLines =
        followList(LapIndexes.TimeLines, TrackRecord.TimeLines, m_linesKnown, moveTimeLines);
    return change;
}
