/*
 * Checks the text helpers on tables of input and expected output: padding, splitting of lines,
 * UTF-16 loading, file names, point rotation and CSV quoting. Most cases are limits, such as an
 * unclosed quote, a name made of dots or a negative width, and they fix what the helpers return
 * there.
 */
#include "TextTools.h"
#include "Csv.h"
#include "Printing.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <numbers>

TEST(TextTools, padsAndCuts)
{
    EXPECT_EQ(PadLeft("7", 3, "0"), "007");
    // A filler longer than the gap is cut to fit. A text longer than the width keeps its first
    // characters, whichever side is padded.
    EXPECT_EQ(PadRight("5", 3, "000"), "500");
    EXPECT_EQ(PadLeft("12345", 3, "0"), "123");
    EXPECT_EQ(PadRight("12345", 3, "0"), "123");
    EXPECT_EQ(PadLeft("12", -1, "0"), "");
}

TEST(TextTools, cutsFieldsOffALine)
{
    struct Case
    {
        const char *separator;
        const char *line;
        QStringList fields;
    };
    // Quotes count only at the start of a field, and doubled quotes inside stay doubled. A
    // separator at the end of the line does not produce one more empty field.
    const Case cases[] = {
        {",", "$F,14,\"00:12:45\",\"Green \"", {"$F", "14", "00:12:45", "Green "}},
        {",", "\"Doe, Jo\",,\"\",x,", {"Doe, Jo", "", "", "x"}},
        {",", "\",\",a", {",", "a"}},
        {",", "\"he said \"\"go\"\"\",5", {"he said \"\"go\"\"", "5"}},
        {",", "\"never closed,5", {"never closed,5"}},
        {",", "a\",b", {"a\"", "b"}},
        {"||", "a|b||c", {"a|b", "c"}},
        {"\",", "a\",b\"", {"a", "b"}},
        {"", "a,b", {"a,b"}},
        {",", "\"", {""}},
    };
    for (const Case &c : cases) {
        QString line = c.line;
        // ExtractField removes the field and its separator from the line, so repeated calls walk
        // through it and must leave it empty.
        for (const QString &field : c.fields)
            EXPECT_EQ(ExtractField(c.separator, line), field) << c.line;
        EXPECT_EQ(line, "") << c.line;
    }
}

TEST(TextTools, readsUtf16Files)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("laps.csv");
    const QStringList expected{"Zoë", "", "b"};
    // The length is given because the text contains zero bytes. CR LF ends one line, the lone CR
    // ends an empty one, and the zero character ends the text, so x is not loaded.
    const QByteArray littleEndian("Z\0o\0\xEB\0\r\0\n\0\r\0b\0\n\0\0\0x\0", 20);
    QByteArray bigEndian;
    for (qsizetype i = 0; i < littleEndian.size(); i += 2)
        bigEndian.append(littleEndian[i + 1]).append(littleEndian[i]);

    for (const QByteArray &bytes :
         {littleEndian, "\xFF\xFE" + littleEndian, "\xFE\xFF" + bigEndian}) {
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        QStringList lines;
        EXPECT_TRUE(LoadUnicodeTextFile(name, lines));
        EXPECT_EQ(lines, expected);
    }
    QStringList lines = expected;
    // A failed load must leave the caller's list as it was.
    EXPECT_FALSE(LoadUnicodeTextFile(folder.filePath("missing.csv"), lines));
    EXPECT_FALSE(LoadUnicodeTextFile(folder.path(), lines));
    EXPECT_EQ(lines, expected);
}

TEST(TextTools, makesNamesSafe)
{
    const std::pair<QString, const char *> cases[] = {
        {" \tGT 3/Am: \"A\"\n", "GT 3_Am_ _A_"},
        {"../../etc\\x", ".._.._etc_x"},
        {"..", "__"},
        {" . ", "_"},
        {"v1.2...", "v1.2..."},
        {QString("a") + QChar(0) + "b", "a_b"},
        {"", ""},
        {" ", ""},
    };
    for (const auto &[text, name] : cases)
        EXPECT_EQ(MakeSafeName(text), name);
    // The limit is in bytes: 300 letters of two bytes each far exceed 200. The cut must spare the
    // ending, which tells such names apart.
    const QString longName = MakeSafeName(QString(300, u'é') + "_R1.abs");
    EXPECT_LE(longName.toUtf8().size(), 200);
    EXPECT_TRUE(longName.startsWith(u'é') && longName.endsWith("é_R1.abs"));
    EXPECT_EQ(MakeReportFileName("GT 3/Am: a\\b"), "GT-3_Am--a-b");
}

TEST(TextTools, rotatesPoints)
{
    // With y growing downwards, a quarter turn takes the point from the right of the centre to
    // above it.
    EXPECT_EQ(RotatePoint(15, 10, std::numbers::pi / 2, 10, 10), QPoint(10, 5));
    EXPECT_EQ(RotatePointAbout({15, 12}, std::numbers::pi, {10, 10}), QPoint(5, 8));
}

TEST(Csv, noTextIsAFormula)
{
    for (const QString &text :
         {u"=cmd|'/C calc'!A1"_qs, u"@SUM(A1)"_qs, u"+A1"_qs, u"-2+cmd"_qs, u"\t=1"_qs}) {
        EXPECT_EQ(csvField(text), u'\'' + text);
        EXPECT_EQ(textOfCsv(csvField(text)), text);
    }
    // Signed numbers, also with a unit, and placeholders of dashes stay unmarked. An apostrophe
    // that belongs to the text must survive reading.
    for (const QString &text :
         {u"-1"_qs, u"+0.123"_qs, u"-1:23.4"_qs, u"-7.1e-15"_qs, u"-2 L"_qs, u"+1 Lap"_qs, u"-"_qs,
          u"--:--"_qs, u"O'Neil"_qs, u"'t Hart"_qs, QString()}) {
        EXPECT_EQ(csvField(text), text);
        EXPECT_EQ(textOfCsv(text), text);
    }
}
