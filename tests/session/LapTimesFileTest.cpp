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

TEST(LapTimesFile, aBadLineIsNamed)
{
    const QString good = Titles + u"7,Ash,1,62,90,20\r\n"_qs;
    const std::pair<QString, QString> cases[] = {
        {{}, u"The file holds no laps"_qs},
        {Titles, u"The file holds no laps"_qs},
        {u"Pos,Car\n"_qs, u"Line 1: the titles"_qs},
        {Titles.trimmed() + u",s1"_qs, u"Line 1: the section \"s1\""_qs},
        {good + u"7,Ash,2,62,90"_qs, u"Line 3: it has 5 fields, not 6"_qs},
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
