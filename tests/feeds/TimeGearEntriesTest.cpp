/*
 * Checks how entry records fill a car in CompetitorList and its row in the Competitors table, and
 * how laps, the user and driver readings change that car afterwards. Most tests send a series of
 * records for one car number and look at the car after each, so a step depends on the ones before
 * it. feed() is used where the table is read, decode() mostly where the car in memory is enough.
 */
#include "Drivers.h"
#include "Registry.h"
#include "TimeGearTest.h"

class TimeGearEntries : public TimeGearTest
{
protected:
    static const TCompetitorInfo &car(const QString &number)
    {
        return CompetitorList[FindOrAddCompetitor(number)];
    }
};

TEST_F(TimeGearEntries, keepAnEntryInTheCarAndItsRow)
{
    const auto stored = [](const QString &columns) {
        return rows(u"SELECT "_qs + columns + u" FROM Competitors"_qs);
    };
    // The transponder is hexadecimal, A1 being 161. A name is split at its first blank, so "Ann
    // van Dijk" gets the last name "van Dijk".
    decode("$E|N|1|TST1|12|A1|Ann Lee|1|1|GT|");
    EXPECT_EQ(stored(u"SessionCode, Number, TransponderID, FirstName, LastName, Class"_qs),
              u"TST1|12|161|Ann|Lee|GT");
    EXPECT_EQ(GetClassName(car(u"12"_qs).ClassIndex), u"GT");

    // The next one changes the row. One more field is sent than counted.
    feed({"$E|N|1|TST1|12|A1|Ann van Dijk|2|8|GT|Oils|V8|Ghent|Swift|M6|Round|17|3"});
    // The count of 8 covers GT up to 17, so the final 3 is left out and Group stays empty.
    EXPECT_EQ(stored(u"FirstName, LastName, ShortName, FullName, StartPosition, HomeTown, Nation, "
                     "Sponsor, Chassis, Engine, Tires, Points, \"Group\""_qs),
              u"Ann|van Dijk|van Dijk|Ann van Dijk|2|Oils|V8|Ghent|Swift|M6|Round|17|");
    // The car puts the same fields under other names than the row: "Oils" is HomeTown there and
    // Sponsor here.
    EXPECT_EQ(car(u"12"_qs).Sponsor, u"Oils");
    EXPECT_EQ(car(u"12"_qs).Engine, u"V8");
    EXPECT_EQ(car(u"12"_qs).HomeTown, u"Ghent");
    EXPECT_EQ(car(u"12"_qs).TeamName, u"Swift");
    EXPECT_EQ(car(u"12"_qs).Chassis, u"M6");
    EXPECT_EQ(car(u"12"_qs).DriverIDs.size(), 9);
}

TEST_F(TimeGearEntries, followTheCarToAnotherTransponder)
{
    SessionRecord.SessionCode = u"TST1"_qs;
    // A lap gives a transponder only to a car that has none; later only an entry changes it, here
    // to A2, which is 162. The same number with another transponder and another class makes a
    // second car.
    struct
    {
        const char *record;
        const char *cars; ///< with their transponders
    } const steps[] = {
        {"$E|N|1|TST1|12|0|Ann Lee|1|1|GT|", "12:-1"}, // it has none yet
        {"$L|N|1|TST1|12|A1|SF|A|0|G|T", "12:161"},
        {"$L|N|1|TST1|12|A2|SF|A|0|G|T", "12:161"},
        {"$E|N|1|TST1|12|A2|Ann Lee|1|1|GT|", "12:162"},
        {"$E|N|1|TST1|12|B1|Tom Ray|2|1|GTD|", "12:162 12:177"}, // of another class
        {"$L|N|1|TST1|12|A2|SF|A|0|G|T", "12:162 12:177"},
    };
    for (const auto &[record, cars] : steps) {
        decode(record);
        QStringList found;
        for (const TCompetitorInfo &car : CompetitorList)
            found += u"%1:%2"_qs.arg(car.Number).arg(car.TransponderID);
        EXPECT_EQ(found.join(u' '), QString::fromLatin1(cars)) << record;
    }
    EXPECT_EQ(rows(u"SELECT TransponderID, Class FROM Competitors"_qs), u"162|GT, 177|GTD"_qs);
}

TEST_F(TimeGearEntries, leaveEmptyWhatARecordLacks)
{
    // A name of one word leaves LastName empty, and "many" is no number of points.
    feed({"$E|N|1|TST1|7|B2|Tom||8|GT|||||||many|"});
    EXPECT_EQ(rows(u"SELECT Number, FullName, LastName, StartPosition, Points FROM Competitors"_qs),
              u"7|Tom|||");
    feed({"$E|N|1|TST1|7|B2|Tom|5|7FFFFFFF|GTD"}); // counts more fields than it has
    EXPECT_EQ(car(u"7"_qs).ClassName, u"GTD");
    decode("$E|N|1|TST1|7|B2|Ian|5"); // no more is known
    EXPECT_EQ(car(u"7"_qs).Driver, u"Ian");
    decode("$E|N|1|TST1|7|B2|Eva|5|x");
    EXPECT_EQ(car(u"7"_qs).Driver, u"Eva");
    // Without a number there is no car to add or change.
    decode("$E|N|1|TST1||B2|Eva|5|0|");
    EXPECT_EQ(CompetitorList.size(), 1);
}

TEST_F(TimeGearEntries, keepTheDrivers)
{
    const auto name = [this](const char *driver) {
        feed({("$E|N|1|TST1|7|B2|" + QByteArray(driver) + "|1|0|").constData()});
        return car(u"7"_qs).Driver;
    };
    EXPECT_EQ(name("Ann Lee/Tom Ray"), u"Ann Lee/Tom Ray");
    // The same two drivers in another order are no news, so the first spelling stays.
    EXPECT_EQ(name("Tom Ray/Ann Lee"), u"Ann Lee/Tom Ray");
    EXPECT_EQ(name("Tom Ray"), u"Tom Ray");
    EXPECT_EQ(name(""), u"Tom Ray");
    EXPECT_EQ(name("Eva Sol"), u"Eva Sol");
    EXPECT_EQ(name("Tom Ray"), u"Tom Ray");
    EXPECT_EQ(car(u"7"_qs).TeamDrivers.size(), 3);
    // Laps write it in another way, or tell who drives now.
    for (const QByteArray driver : {"T. Ray", "Ann Lee"}) {
        decode("$C|N|1|TST1|1|7|B2|1|F4240|F4240|T|F4240|1|0|0|0|0|||Active|G|0|0|1|1|" + driver);
        // The entry only repeats what it said before, so the name from the lap is kept.
        EXPECT_EQ(name("Tom Ray"), QString::fromLatin1(driver));
        EXPECT_EQ(car(u"7"_qs).LastName, QString::fromLatin1(driver).section(u' ', 1));
    }
    // Even now the repeated entry must not replace the driver whom the last lap told.
    m_timegear.followFeed(); // as after a restart
    EXPECT_EQ(name("Tom Ray"), u"Ann Lee");
    // The user knows better, until the feed tells the same and then another one.
    nameDriver(CompetitorList[0], u"Eva Sol"_qs);
    EXPECT_EQ(name("Ann Lee"), u"Eva Sol");
    EXPECT_EQ(name("Eva Sol"), u"Eva Sol");
    EXPECT_EQ(name("Ann Lee"), u"Ann Lee");
}

TEST_F(TimeGearEntries, takeReadingsUpToTheFirstBadOne)
{
    decode("$B|12|x|70|16.5|1|36.4");
    // Readings don't add a car.
    EXPECT_EQ(CompetitorList.size(), 0);
    FindOrAddCompetitor(u"12"_qs, -1, true);
    decode("$B|12||70|16.5|1|36.4|2|3|4");
    EXPECT_EQ(car(u"12"_qs).Location.Biometric1, 0);
    decode("$B| 12|x|70|16.5|1|36.4|2|3|4");
    // Reading stops at the "?": the first two values are new, while the fourth and the seventh
    // remain from the record before, 36.4 and 4 instead of 37 and 5.
    decode("$B|12|x|71|17|?|37|3|4|5");
    const TTelemetryData &driver = car(u"12"_qs).Location;
    EXPECT_EQ(driver.Biometric1, 71);
    EXPECT_EQ(driver.Biometric2, 17);
    EXPECT_EQ(driver.Biometric4, 36.4);
    EXPECT_EQ(driver.Biometric7, 4);
    EXPECT_EQ(m_timegear.errorcount, 1);
}
