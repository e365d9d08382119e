#include "PitLane.h"

#include "Registry.h"

bool isPitLine(const QString &name)
{
    const int line = FindOrAddTimeLine(name, false);
    return line < 0 ? isPitName(name) : isPitLine(line);
}

bool isPitSection(const TSectionData &section)
{
    return section.SectionType.contains(u'P')
        || (isPitLine(section.StartLine) && isPitLine(section.EndLine));
}
