/*
 * Pins down how numbers are rounded, written and read at the edges of their ranges. The decimal
 * separator is one setting for the whole program: fixedText() and userNumber() follow it, while
 * feedNumber() keeps to the point. The readers report failure by their result and leave the target
 * value alone.
 */
#include "Numbers.h"
#include "Printing.h"

#include <QScopeGuard>

#include <gtest/gtest.h>

#include <limits>

TEST(Numbers, roundTiesToEvenWithinTheirBits)
{
    EXPECT_EQ(roundToInt(2.5), 2);
    EXPECT_EQ(roundToInt(-3.5), -4);
    // Values out of range stop at the nearest limit and NaN becomes 0, where a plain cast would be
    // undefined.
    EXPECT_EQ(roundToInt(1e300), std::numeric_limits<qint64>::max());
    EXPECT_EQ(roundToInt32(-1e10), std::numeric_limits<qint32>::min());
    EXPECT_EQ(roundToInt32(std::numeric_limits<double>::quiet_NaN()), 0);
}

TEST(Numbers, writesFixedTextWithSignificantDigits)
{
    const auto restore = qScopeGuard([] { setDecimalSeparator(u'.'); });
    struct Case
    {
        double value;
        int precision;
        int decimals;
        const char *text;
    };
    // Precision rounds first, then decimals pad: 1234.5678 is 1234.57 in 6 digits and gets a zero
    // as third decimal. The exponent form comes when the rounded whole part needs more digits than
    // the precision: 999.6 becomes 1000, four digits against 3, while 999.9996 has 6 to spend.
    for (const Case &c : {
             Case{1234.5678, 6, 3, "1234.570"},
             {12.345, 3, 2, "12.30"},
             {0.456, 3, 2, "0.46"},
             {0.00123, 2, 4, "0.0012"},
             {83.456, 7, 3, "83.456"},
             {-5, 7, 1, "-5.0"},
             {-0.0004, 7, 3, "0.000"},
             {100, 3, 0, "100"},
             {999.9996, 6, 3, "1000.000"},
             {999.6, 3, 2, "1.00E+03"},
             {-1234.5, 3, 2, "-1.23E+03"},
         })
        EXPECT_EQ(fixedText(c.value, c.precision, c.decimals), c.text);

    setDecimalSeparator(u',');
    EXPECT_EQ(fixedText(83.456, 7, 3), "83,456");
    EXPECT_EQ(fixedText(1234.5, 3, 2), "1,23E+03");
}

TEST(Numbers, readsIntegersWhole)
{
    const std::pair<const char *, qint64> numbers[] = {
        {"12", 12},
        {"+007", 7},
        {"-5", -5},
        {"9223372036854775807", std::numeric_limits<qint64>::max()},
        {"-9223372036854775808", std::numeric_limits<qint64>::min()},
    };
    for (const auto &[text, number] : numbers) {
        qint64 value = 1;
        EXPECT_TRUE(toInteger(QString(text), value)) << text;
        EXPECT_EQ(value, number);
    }
    for (const char *text : {"", "-", "+-1", "1.5", "1 ", "12a", "9223372036854775808"}) {
        // Set beforehand to show that a refused text changes nothing.
        qint64 value = 1;
        EXPECT_FALSE(toInteger(QString(text), value)) << text;
        EXPECT_EQ(value, 1);
    }
    qint32 small = 1;
    // One above the largest qint32, while its negative is just the smallest.
    EXPECT_FALSE(toInteger(u"2147483648", small));
    EXPECT_TRUE(toInteger(u"-2147483648", small));
}

TEST(Numbers, readsDecimalsOfFeedsAndUsers)
{
    const auto restore = qScopeGuard([] { setDecimalSeparator(u'.'); });
    setDecimalSeparator(u',');
    double value = 1;
    EXPECT_TRUE(feedNumber(u" -86.2389 ", value));
    EXPECT_EQ(value, -86.2389);
    EXPECT_TRUE(userNumber(u"+2,5", value));
    EXPECT_EQ(value, 2.5);
    for (const char *text :
         {"", ".", "2,5", "1.2.3", "nan", "inf", "0x10", "12 5", "+-1", "1e999"}) {
        EXPECT_FALSE(feedNumber(QString(text), value)) << text;
        EXPECT_EQ(value, 2.5);
    }
    EXPECT_FALSE(userNumber(u"2.5", value));
}
