#include "LapTimesFile.h"
#include "AnsiText.h"
#include "Printing.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

#include <QStringEncoder>
#include <QTemporaryFile>

namespace {

const QString Titles = uR"("Car","Driver Name","Lap","LapTime","MPH","S1")"_qs + u"\r\n"_qs;

TEST(LapTimesFile, isReadInEveryEncodingAndInAnyOrder)
{
    const QString text = Titles + uR"("7","Löb, ""Seb"" €",2,61.5001,"n/a",20.25)"_qs
        + u"\r\n\r\n7,Ash,1,62.000,90.0,0.000"_qs;
    const auto encoded = [&text](QStringConverter::Encoding encoding, bool withMark) {
        using Flag = QStringConverter::Flag;
        return QByteArray(
            QStringEncoder(encoding, withMark ? Flag::WriteBom : Flag::Default)(text));
    };
    using enum QStringConverter::Encoding;
    for (const QByteArray &bytes :
         {toAnsi(text), encoded(Utf8, false), encoded(Utf8, true), encoded(Utf16LE, false),
          encoded(Utf16LE, true), encoded(Utf16BE, true)}) {
        QTemporaryFile file;
        ASSERT_TRUE(file.open() && file.write(bytes) > 0 && file.flush());
        const auto [outcome, table] = readLapTimesFile(file.fileName());
        ASSERT_EQ(table.laps.size(), 2u) << outcome.reason.toStdString();
        EXPECT_EQ(table.laps[1].driver, uR"(Löb, "Seb" €)"_qs);
        EXPECT_EQ(table.laps[1].seconds, 61.5001);
        EXPECT_EQ(table.timeDecimals, 4);
        EXPECT_EQ(table.sectionSeconds(1, 0), 20.25);
    }
}

TEST(LapTimesFile, takesWhatOtherProgramsWrite)
{
    for (const char16_t *text : {
             u"Lap;Nr;Lap Time;Gap;Name;S1\n2;7;1:23,456;+1;Ash, B.;20,25",
             u"Car\tDriver\tLap\tTime\tSector 1\n7\tAsh, B.\t2\t83.456\t20.25",
             u"No.,Lap,LapTime,Driver,S1\r\n7,2,\"83,456\",\"Ash, B.\",\"0:20,25\"\r\n",
             u"Car;Driver Name;Lap;LapTime;MPH;Esses\n7;Ash, B.;2;83,456;90,5;20,25",
             u"Car;No;Name;Lap;Time;Lap Time;S1\nM4;7;Ash, B.;2;14:05:10;1:23,456;20,25",
         }) {
        const auto [outcome, table] = parseLapTimes(QString::fromUtf16(text));
        ASSERT_EQ(table.laps.size(), 1U) << outcome.reason.toStdString();
        const LapTimesTable::Lap &lap = table.laps.front();
        EXPECT_EQ((std::tuple{lap.car, lap.driver, lap.number, lap.seconds}),
                  (std::tuple{u"7"_qs, u"Ash, B."_qs, 2, 83.456}));
        EXPECT_EQ(table.sectionSeconds(0, 0), 20.25);
    }
}

TEST(LapTimesFile, aClassificationGivesResultsByPlace)
{
    const auto [outcome, table] = parseLapTimes(
        u"Pos;Nr;Name;Class;Laps;Total Time;Best Lap\n"
        "DNF;5;Elm;GT;3;;1:25,1\n2;7;Ash;GT;50;1:10:01,5;1:24\n1;9;Oak;P2;50;1:10:00,25;1:23,9"_qs);
    ASSERT_EQ(table.results.size(), 3U) << outcome.reason.toStdString();
    const LapTimesTable::Result &winner = table.results.front();
    EXPECT_EQ(
        (std::tuple{winner.car, winner.className, winner.laps, winner.seconds, winner.bestSeconds}),
        (std::tuple{u"9"_qs, u"P2"_qs, 50, 4200.25, 83.9}));
    EXPECT_EQ(table.results.back().car, u"5"_qs);
}

TEST(LapTimesFile, aBadLineIsNamed)
{
    const QString good = Titles + u"7,Ash,1,62,90,20\r\n"_qs;
    const std::pair<QString, QString> cases[] = {
        {{}, u"The file holds no laps"_qs},
        {Titles, u"The file holds no laps"_qs},
        {u"Pos,Driver\n"_qs, u"Line 1: no title names the cars"_qs},
        {u"Car,Lap,Gap\n"_qs, u"Line 1: the titles name neither"_qs},
        {Titles.trimmed() + u",s1"_qs, u"Line 1: the section \"s1\""_qs},
        {good + u"7,Ash,2,62,90"_qs, u"Line 3: it has 5 fields, not 6"_qs},
        {good + u","_qs.repeated(50), u"Line 3: it has more than 6 fields"_qs},
        {good + u"7,\"Ash,2,62,90,20"_qs, u"Line 3: a quote"_qs},
        {good + u"7,Ash,1,62,90,20"_qs, u"Line 3: car 7 has lap 1 twice"_qs},
        {good + u" ,Ash,2,62,90,20"_qs, u"Line 3: \"\" is not valid as Car"_qs},
        {good + u"7,Ash,20001,62,90,20"_qs, u"Line 3: \"20001\""_qs},
        {good + u"7,Ash,2,0,90,20"_qs, u"Line 3: \"0\" is not valid as LapTime"_qs},
        {good + u"7,Ash,2,nan,90,20"_qs, u"Line 3: \"nan\""_qs},
        {good + u"7,Ash,2,62,90,-1"_qs, u"Line 3: \"-1\" is not valid as S1"_qs},
        {good + u"7,Ash,2,214700,90,1"_qs, u"Line 3: the laps of car 7"_qs},
    };
    for (const auto &[text, reason] : cases) {
        const LapTimesFile file = parseLapTimes(text);
        EXPECT_FALSE(file.outcome);
        EXPECT_EQ(file.outcome.reason.left(reason.size()), reason);
    }
}

} // namespace
