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

/// The user knows better than the feed who drives the car now.
inline void nameDriver(TCompetitorInfo &car, const QString &name)
{
    const QString told = car.OverruledDriver.isEmpty() ? car.Driver : car.OverruledDriver;
    setDriver(car, name);
    car.OverruledDriver = name == told ? QString() : told;
}

/// To be asked when a feed tells who drives. It goes on telling the name that the user has
/// corrected; any other one is a change of driver and ends that.
inline bool isOverruled(TCompetitorInfo &car, QStringView told)
{
    if (!told.isEmpty() && told == car.OverruledDriver)
        return true;
    car.OverruledDriver.clear();
    return false;
}
