#pragma once

#include "CompetitorRecords.h"

/// A name as the feeds tell it, parted at its first blank.
struct NameParts
{
    QString first, last;

    explicit NameParts(const QString &name)
        : first(name.section(u' ', 0, 0)), last(name.section(u' ', 1).trimmed())
    {
    }
};

/// Who drives the car now: the name and its parts always tell the same driver.
inline void setDriver(TCompetitorInfo &car, const QString &name)
{
    const NameParts parts(name);
    car.Driver = name;
    car.FirstName = parts.first;
    car.LastName = parts.last;
}
