#include "LiveColumn.h"

#include "Model.h"
#include "Registry.h"
#include "TextLiterals.h"

#include <QHash>

namespace {

bool isTrap(int section)
{
    return TrackRecord.Sections[section].SectionType.contains(u'T');
}

} // namespace

LiveColumn LiveColumn::of(const QString &title)
{
    static const QHash<QString, Kind> kinds = {{u"P"_qs, Position},
                                               {u"Nr"_qs, Number},
                                               {u"Name"_qs, Name},
                                               {u"Time"_qs, LastLap},
                                               {u"LapSpeed"_qs, LastLap},
                                               {u"Proj."_qs, Projected},
                                               {u"P+"_qs, ProjectedPosition},
                                               {u"± FLT"_qs, ToOwnBest},
                                               {u"Gap"_qs, Gap},
                                               {u"FL"_qs, BestLapNumber},
                                               {u"FastTime"_qs, BestLap},
                                               {u"FastSpeed"_qs, BestLap},
                                               {u"Lap"_qs, Lap},
                                               {u"± P1"_qs, ToP1},
                                               {u"± P6"_qs, ToP6},
                                               {u"QTotal+"_qs, QualifyingTotal}};
    QString name = title;
    const bool hasStar = name.endsWith(u'*');
    if (hasStar)
        name.chop(1);
    const bool asSpeed = hasStar || name == u"LapSpeed" || name == u"FastSpeed";
    if (const auto kind = kinds.find(name); kind != kinds.end())
        return {title, *kind, asSpeed};
    if (const int section = GetSectionIndex(name); TrackRecord.Sections.has(section))
        return {title, Section, asSpeed || isTrap(section), section};
    const int section = name.startsWith(u'D') ? GetSectionIndex(name.mid(1)) : -1;
    return TrackRecord.Sections.has(section)
        ? LiveColumn{title, SectionDelta, isTrap(section), section}
        : LiveColumn{title};
}

QString LiveColumn::titleAs(bool speeds) const
{
    switch (kind) {
    case LastLap:
        return speeds ? u"LapSpeed"_qs : u"Time"_qs;
    case BestLap:
        return speeds ? u"FastSpeed"_qs : u"FastTime"_qs;
    case Section:
        if (isTrap(section))
            return title;
        [[fallthrough]];
    case Projected:
    case QualifyingTotal:
        if (title.endsWith(u'*') != speeds)
            return speeds ? title + u'*' : title.chopped(1);
        return title;
    default:
        return title;
    }
}
