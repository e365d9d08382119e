#pragma once

#include "CompetitorRecords.h"

#include <QStringList>

class FilterMenu;

/// Which cars a window shows, as its menu says. Made anew for each refresh:
///     const CarFilter filter{.showAll = mnuShowAll.isChecked(), .classes = &mnuClasses};
struct CarFilter
{
    bool showAll = true; ///< otherwise only the cars with a check mark
    bool withTeamCars = false; ///< those count as checked
    bool excludeOtherClasses = false; ///< than the team car's; no effect while that has none
    FilterMenu *classes = nullptr; ///< no effect below two classes

    bool passes(const TCompetitorInfo &car) const;
    bool passesClass(const QString &name) const;
    bool keepsToOurClass() const;
    /// "P" in scoreboards, analyses and the lap chart graph: with "Exclude Other Classes" the place
    /// in the class, else the one in the race.
    qint32 placeOf(const auto &carOrLap) const
    {
        return keepsToOurClass() ? carOrLap.ClassPosition : carOrLap.Position;
    }
    QString contradiction() const; ///< why no car can pass, if that is so
};

QStringList classNames(); ///< of the session
/// Brings a "Classes" submenu up to date, and hides it below two classes.
void offerClasses(FilterMenu &classes);
/// "My Class". Does nothing while the team car has none.
void showTeamClassOnly(FilterMenu &classes);
