#pragma once

#include <QHash>
#include <QString>

class SettingsFile;

/// The ratings that the user gave to drivers, kept in "Drivers.txt". Names match in any case; an
/// empty rating is "not rated". Which ratings a window shows, its FilterMenu keeps in the same
/// file:
///     mnuRatings.passes(ratings.of(name))

/// It looks at the file only when it is made: make one for each refresh.
class DriverRatings
{
public:
    DriverRatings();
    QString of(const QString &driver) const;

private:
    const SettingsFile &m_file;
};
/// On disk at once.
void setDriverRating(const QString &driver, const QString &rating);
void setDriverRatings(const QHash<QString, QString> &ratingsByDriver);
