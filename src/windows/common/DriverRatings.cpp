#include "DriverRatings.h"

#include "DataFiles.h"
#include "StartUp.h"
#include "TextLiterals.h"

namespace {

const QString File = u"Drivers.txt"_qs;
const QString Section = u"Driver Classification"_qs;

} // namespace

DriverRatings::DriverRatings() : m_file(dataFile(File)) {}

QString DriverRatings::of(const QString &driver) const
{
    return m_file.text(Section, driver.trimmed());
}

void setDriverRating(const QString &driver, const QString &rating)
{
    setDriverRatings({{driver, rating}});
}

void setDriverRatings(const QHash<QString, QString> &ratingsByDriver)
{
    SettingsFile file(DataFolder + File);
    for (auto rated = ratingsByDriver.begin(); rated != ratingsByDriver.end(); ++rated)
        if (const QString driver = rated.key().trimmed(); !driver.isEmpty())
            file.setText(Section, driver, rated.value().trimmed());
    updateDataFile(file);
}
