#include "LapTimesCsv.h"
#include "Cars.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Printing.h"

#include <gtest/gtest.h>

TEST(LapTimesCsv, hasEveryTimedLapWithItsSections)
{
    ResetModel();
    setDecimalSeparator(u',');
    SessionRecord.TimeUnitFactor = 10;
    SessionRecord.Decimals = LiveSectionsDigits = 4;
    SessionRecord.TrackLength = 2.5;
    TrackRecord.Sections = {{.Name = u"S1"_qs, .SectionType = u"S"_qs},
                            {.Name = u"LAP"_qs, .SectionType = u"S"_qs},
                            {.Name = u"Trap"_qs, .SectionType = u"T"_qs}};
    TCompetitorInfo &car = addCar(u"7"_qs, u"GT"_qs);
    car.FirstName = u"Pat"_qs;
    car.LastName = u"O\"Neil, Jr"_qs;
    car.LapList = {{.LapTime = 5}, {.LapTime = 900'000}, {.LapTime = 0}, {.LapTime = 1'000'001}};
    car.LapList[3].Driver = u"Bea van Dijk"_qs; // who has left the car since
    car.LapList[1].SectionTimes = {{.SectionTime = 36'000'000}, {}, {.SectionTime = 12'345}};

    EXPECT_EQ(lapTimesCsv(lapTimesTable(false)),
              u"\"Car\",\"Driver Name\",\"Lap\",\"LapTime\",\"MPH\",\"S1\",\"Trap\"\r\n"
              "\"7\",\"O\"\"Neil, Jr\",1,90.0000,100.000,0.0000,1.2345\r\n"
              "\"7\",\"van Dijk\",3,100.0001,90.000,0.0000,0.0000\r\n"_qs);
    EXPECT_TRUE(car.LapList[3].SectionTimes.isEmpty());

    SessionRecord.MetricUnits = true;
    EXPECT_TRUE(lapTimesCsv(lapTimesTable(true)).contains(u",1,90.0000,160.934,0.0000\r\n"));
    setDecimalSeparator({});
    ResetModel();
}
