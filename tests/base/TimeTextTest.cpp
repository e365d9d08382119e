/*
 * Checks how times are read from text and written back, in clock form such as 1:23.456 and in unit
 * form such as 1H30M. The decimal separator is a setting shared by the whole program, so tests
 * that change it restore it through a guard. The lenient readers turn unreadable text into 0,
 * while typedSeconds and typedHours return no value for it.
 */
#include "TimeText.h"
#include "Numbers.h"
#include "Printing.h"
#include "TypedTime.h"

#include <QScopeGuard>

#include <gtest/gtest.h>

namespace {

struct ParseCase
{
    const char *text;
    double seconds;
    qint32 milliseconds;
};

} // namespace

TEST(TimeText, readsClockTexts)
{
    const auto restore = qScopeGuard([] { setDecimalSeparator(u'.'); });
    // The readers differ on purpose here: ".5" is half a second but 0 milliseconds, and 1.23456 is
    // cut to 1234, not rounded to 1235. A minus negates the whole time wherever it stands, so
    // "1:-23" is -(60 + 23) = -83.
    for (const ParseCase &c : {
             ParseCase{"1:23.456", 83.456, 83456},
             {"83.4", 83.4, 83400},
             {"1:02:03", 3723, 3723000},
             {"1:02:03.5", 3723.5, 3723500},
             {"-0:05.5", -5.5, -5500},
             {"1:-23", -83, -83000},
             {"1'23.456", 83.456, 83456},
             {" 1: 23.4 ", 83.4, 83400},
             {"1.23456", 1.23456, 1234},
             {".5", 0.5, 0},
             {"1d01:00:00.250", 90000.25, 90000250},
             {"", 0, 0},
             {".", 0, 0},
             {"-", 0, 0},
             {"N/A", 0, 0},
             {"1:2:3:4", 0, 0},
             {"1:2:3.456:7", 0, 0},
             {"1.234.5", 0, 0},
             {"1::3", 0, 0},
             {"99999999999999999999:00", 0, 0},
         }) {
        QString text = c.text;
        setDecimalSeparator(u'.');
        EXPECT_DOUBLE_EQ(TimeTextToSeconds(text), c.seconds) << c.text;
        EXPECT_EQ(TimeTextToMilliseconds(text), c.milliseconds) << c.text;
        // feeds and stored settings have the point whatever the user writes
        setDecimalSeparator(u',');
        EXPECT_EQ(TimeTextToMilliseconds(text), c.milliseconds) << c.text;
        text.replace(u'.', u',');
        EXPECT_DOUBLE_EQ(TimeTextToSeconds(text), c.seconds) << qPrintable(text);
        EXPECT_EQ(TimeTextToMilliseconds(text), c.milliseconds) << qPrintable(text);
    }
    // 2000 hours are 7,200,000,000 milliseconds, but a signed 32-bit number ends at 2,147,483,647.
    EXPECT_EQ(TimeTextToMilliseconds(u"2000:00:00"), 0) << "more than 32 bits hold";
}

TEST(TimeText, readsUnitTexts)
{
    // A bare number counts as seconds after minutes, but is dropped after hours: "1H30M15" is
    // 5415, "1H30" is 3600. After a fraction of an hour the minutes are ignored, so "1.5H30M"
    // stays at 5400.
    const std::pair<const char *, double> cases[] = {
        {"1h30m", 5400}, {"1H30M15S", 5415}, {"1H30M15", 5415},  {"1H30M15X", 5400},
        {"1.5H", 5400},  {"1.5H30M", 5400},  {"1H30.5M", 5430},  {"1H30", 3600},
        {"2M30S", 150},  {"1.5M", 90},       {"1M 2.5 S", 62.5}, {"-2M", 120},
        {"30S", 0},      {"H30M", 0},        {"1H30MXS", 0},     {"<1:00.000", 0},
        {"<5M", 0},      {"5M<", 0},         {"10M1:00", 600},
    };
    for (const auto &[text, seconds] : cases)
        EXPECT_DOUBLE_EQ(TimeTextToSeconds(text), seconds) << text;
}

TEST(TimeText, formatsSeconds)
{
    struct Case
    {
        double seconds;
        bool compact;
        int digits;
        const char *text;
    };
    // Rounding comes before the split into parts: 59.9996 carries over to 1:00.000. Days appear
    // from 25 hours on, so 89999 is still 24:59:59. Past 365 days whole years fall away: 31536061
    // - 31536000 = 61 seconds, or 1:01. A value that rounds to zero loses its minus.
    for (const Case &c : {
             Case{83.456, true, 3, "1:23.456"},
             {83.456, false, 3, "00:01:23.456"},
             {0, true, 0, "0"},
             {5.5, true, 1, "5.5"},
             {0.05, true, 3, "0.050"},
             {3723.25, true, 2, "1:02:03.25"},
             {59.9996, true, 3, "1:00.000"},
             {2.5, true, 0, "2"},
             {86400, true, 0, "24:00:00"},
             {89999, true, 0, "24:59:59"},
             {90000, true, 0, "1d01:00:00"},
             {31536000, true, 0, "365d00:00:00"},
             {31536061, true, 0, "1:01"},
             {-83.456, true, 3, "-1:23.456"},
             {-0.0004, true, 3, "0.000"},
         })
        EXPECT_EQ(FormatSeconds(c.seconds, c.compact, c.digits), c.text);
}

TEST(TimeText, writesTheUsersDecimalSeparator)
{
    const auto restore = qScopeGuard([] { setDecimalSeparator(u'.'); });
    setDecimalSeparator(u',');
    EXPECT_EQ(FormatSeconds(83.456, true, 3), "1:23,456");
    EXPECT_EQ(TimeTextToSeconds("00:01:23,456"), 83.456);
    EXPECT_EQ(IntegerPartText("1:23,456"), "1:23");
    // A text that begins with the separator has no integer part and comes back whole.
    EXPECT_EQ(IntegerPartText(",5"), ",5");
    EXPECT_EQ(IntegerPartText("14:03:22"), "14:03:22");
}

TEST(TypedTime, isReadOrRefused)
{
    // typedHours takes a bare number as hours, so 90.5 gives 90.5 * 3600 = 325800, and "1:30,5" as
    // 1 hour and 30.5 minutes, 5430 seconds. "45:00" is nevertheless 45 minutes, while "24:00" is
    // a full day.
    const std::tuple<const char *, std::optional<double>, std::optional<double>> cases[] = {
        {"1:30,5", 90.5, 5430}, {" 90.5 ", 90.5, 325800}, {"0", 0, 0},      {"1:02:03", 3723, 3723},
        {"-5", {}, {}},         {"-1:30", {}, {}},        {"1:3o", {}, {}}, {"", {}, {}},
        {"1H30M", 5400, 5400},  {"2,5h", 9000, 9000},     {"1H30", {}, {}}, {"45:00", 2700, 2700},
        {"24:00", 1440, 86400},
    };
    for (const auto &[text, seconds, hours] : cases) {
        EXPECT_EQ(typedSeconds(text), seconds) << text;
        EXPECT_EQ(typedHours(text), hours) << text;
    }
}
