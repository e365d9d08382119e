#include "Imports.h"
#include "Cars.h"
#include "DateTimes.h"
#include "Numbers.h"
#include "Printing.h"
#include "RecordStream.h"
#include "Registry.h"
#include "StoreFixture.h"

#include <QBuffer>
#include <QCoreApplication>

namespace {

class ImportsTest : public StoreTest
{
protected:
    void SetUp() override
    {
        ResetModel();
        StoreTest::SetUp();
        LogFolder = DataFolder;
        setDecimalSeparator(u'.');
    }
    void TearDown() override
    {
        setClockForTests();
        setDecimalSeparator({});
        ResetModel();
        StoreTest::TearDown();
    }

    static void write(const QString &file, const QString &text)
    {
        QFile device(DataFolder + file);
        ASSERT_TRUE(device.open(QIODevice::WriteOnly));
        device.write(text.toUtf8());
    }
    static QString read(const QString &file)
    {
        QFile device(DataFolder + file);
        return device.open(QIODevice::ReadOnly) ? QString::fromUtf8(device.readAll()) : QString();
    }
};

/// Telemetry of one car with an empty sample, with counts in 8 bytes or in 4.
QByteArray telemetry(const QString &number, bool shortCounts)
{
    ArrayOfTelemetryData car;
    car.CarNumber = number;
    car.Samples.resize(1);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    EXPECT_TRUE(writePart(buffer, car));
    QByteArray bytes = buffer.data();
    if (shortCounts) {
        bytes[0] = 1;
        bytes[1] = 0x19;
        bytes.remove(bytes.size() - encodedSize(TTelemetryData()) - 4, 4);
    }
    return bytes;
}

TEST_F(ImportsTest, telemetryOfEveryCarInTheFile)
{
    addCar(u"7"_qs);
    addCar(u"12"_qs);
    addCar(u"3"_qs);
    for (const bool shortCounts : {false, true}) {
        TelemetryLog.clear();
        QByteArray log = telemetry(u"7"_qs, shortCounts) + telemetry(u"12"_qs, shortCounts);
        const int whole = int(log.size());
        for (const auto &[length, cars] : {std::pair(whole, 2), {whole - 1, 1}, {0, 0}}) {
            QBuffer stream(&log);
            log.truncate(length);
            stream.open(QIODevice::ReadOnly);
            EXPECT_EQ(LoadTelemetryLog(stream), cars);
            ASSERT_EQ(TelemetryLog.size(), 3);
            EXPECT_EQ(TelemetryLog[1].CarNumber, u"12"_qs) << "an entry that is not read stays";
            EXPECT_EQ(TelemetryLog[1].Samples.size(), 1);
        }
    }
}

TEST_F(ImportsTest, tablesHoldEachCarOnce)
{
    ASSERT_TRUE(OpenSessionDatabase(u"import.abs"_qs, true));
    ImportSessionTables();
    EXPECT_EQ(SessionInfoTable.count(), 0) << "there are no cars";

    SessionRecord.SessionCode = u"CSV"_qs;
    SessionRecord.TrackStatus = u"Green"_qs;
    NameClass(1, u"GT"_qs);
    const struct
    {
        QString number, gap;
        qint64 prevBest, best, overallBest;
        int timeBehind, lapsBehind;
    } cases[] = {{u"7"_qs, u""_qs, 0, 60000, 60000, 0, 0},
                 {u"12"_qs, u"1:02.345"_qs, 61000, 60500, 60500, 62345, 0},
                 {u"3"_qs, u"2L"_qs, 61000, 62000, 61000, 0, 2}};
    for (const auto &imported : cases) {
        TCompetitorInfo &car = addCar(imported.number, u"GT"_qs);
        car.Position = CompetitorList.size();
        car.Laps = 10 - imported.lapsBehind;
        car.GapToLeader = imported.gap;
        car.PrevBestTime = imported.prevBest;
        car.BestLapTime = imported.best;
    }
    addCar(u"99"_qs); // without a result
    LiveOrder = {{}, {0, 10}, {1, 10}, {2, 8}};

    for (int time = 0; time < 2; ++time) {
        ImportSessionTables();
        EXPECT_EQ(CompetitorsTable.count(), 4);
        EXPECT_EQ(SessionInfoTable.count(), 1);
        EXPECT_EQ(SessionTable.count(), 3);
    }
    for (const auto &expected : cases) {
        EXPECT_GT(SessionTable.find({{"SessionCode", u"CSV"},
                                     {"Number", expected.number},
                                     {"Class", u"GT"},
                                     {"OverallBestTime", expected.overallBest},
                                     {"TimeBLeader", expected.timeBehind},
                                     {"LapsBLeader", expected.lapsBehind},
                                     {"LapStatus", u"A"},
                                     {"TrackStatus", u"G"}}),
                  0)
            << expected.number.toStdString();
    }
}

TEST_F(ImportsTest, weatherGoesOnInTheLogOfTheDay)
{
    setClockForTests(45822.5);
    SessionRecord.TimeOfDayText = u"12:00:00"_qs;
    SessionRecord.AmbientTemp = 71.26;
    SessionRecord.Pressure = 29.921;
    SessionRecord.WindSpeed = 5;
    SessionRecord.WindDirection = u"NNE"_qs;
    SessionRecord.Humidity = 0.455;
    SessionRecord.TrackTemp = 98.6;
    SessionRecord.DewPoint = 50;
    SessionRecord.HeatIndex = 72.4;
    for (const bool measured : {true, false}) {
        TTimeLine &line = TrackRecord.TimeLines.append();
        line.Name = measured ? u"SF"_qs : u"T1"_qs;
        line.TrackTemperature = 30;
        line.TemperatureTime = measured;
    }
    WriteWeatherLog(true);
    SessionRecord.MetricUnits = true;
    SessionRecord.WindDirection = u"N,\"E\""_qs;
    setClockForTests(45823.5);
    setDecimalSeparator(u',');
    WriteWeatherLog(false);
    setDecimalSeparator({});
    const QString log =
        u"*** Weather Log generated by %1 on 2025-06-14 12:00:00 ***\r\n"
        "TOD,AmbTemp,Pressure,WindSpeed,WindDirection,Humidity,TrackTemp,SF,\r\n"
        "12:00:00,71.3,29.92,5.0,NNE,46,98.600,86.0°F,50°F,72°F,\r\n"
        "12:00:00,\"71,3\",\"29,92\",\"5,0\",\"N,\"\"E\"\"\",46,\"98,600\",\"30,0°C\",10°C,22°C,\r\n"_qs;
    EXPECT_EQ(read(u"WeatherLog_2025-06-14.csv"_qs), log.arg(QCoreApplication::applicationName()));
}

TEST_F(ImportsTest, entryListsWithEachSeparator)
{
    const QString fields =
        u"\"12\",x,x,x,x,x,x,x,\"BMW\",info,\"Team A\",Oil,Rome,M4,V8,Pirelli"_qs;
    write(u"GT.txt"_qs, u"\"7\",x\r\n\"12\" b,x\r\n"_qs);
    write(u"LMP.txt"_qs, u"any header\r\n"_qs + fields + u"\r\n"_qs);
    write(u"TCR.txt"_qs, u"\t\r\n"_qs + QString(fields).replace(u',', u'\t'));
    write(u"GT-Pro_Am.txt"_qs, // as the program itself saves the class "GT Pro/Am"
          u"12|GT|x|Team A||Oil|3|Ann Lee|A|B|Gold|Bob|||\r\n"_qs);
    const struct
    {
        QString className, make, team, drivers, message;
    } cases[] = {
        {u"GT/A"_qs, u"Audi"_qs, u"Team"_qs, u"Bob"_qs, u"12 not in %1GT.txt"_qs},
        {u"none"_qs, u"Audi"_qs, u"Team"_qs, u"Bob"_qs, u"Entry List %1none.txt not found."_qs},
        {u"../GT"_qs, u"Audi"_qs, u"Team"_qs, u"Bob"_qs, u"Entry List %1__.txt not found."_qs},
        {u"LMP"_qs, u"BMW"_qs, u"Team A"_qs, u"Bob"_qs, {}},
        {u"TCR"_qs, u"BMW"_qs, u"Team A"_qs, u"Bob"_qs, {}},
        {u"GT Pro/Am"_qs, u"Audi"_qs, u"Team A"_qs, u"Ann Lee,Bob"_qs, {}},
    };
    for (const auto &expected : cases) {
        SCOPED_TRACE(expected.className.toStdString());
        TCompetitorInfo car;
        car.DisplayNumber = u"12"_qs;
        car.ClassName = expected.className;
        car.Make = u"Audi"_qs;
        car.TeamName = u"Team"_qs;
        car.TeamDrivers.resize(1);
        car.TeamDrivers[0].Name = u"Bob"_qs;
        car.TeamDrivers[0].BestLapTime = 90000;
        QString message = u"-"_qs;
        EXPECT_EQ(LoadEntryList(message, car), expected.message.isEmpty());
        EXPECT_EQ(message,
                  expected.message.isEmpty() ? QString() : expected.message.arg(DataFolder));
        EXPECT_EQ(car.Make, expected.make);
        EXPECT_EQ(car.TeamName, expected.team);
        QStringList drivers;
        for (const TTeamDriver &driver : car.TeamDrivers)
            drivers += driver.Name;
        EXPECT_EQ(drivers.join(u','), expected.drivers);
        EXPECT_EQ(car.TeamDrivers.last().BestLapTime, 90000);
    }
}

} // namespace
