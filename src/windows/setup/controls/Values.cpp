/*
 * Makes the pairs of functions through which controls read and change options. A typed value is
 * parsed and checked against its limits first; the setter returns false before the value is
 * touched, or else writes it and returns true. The pairs hold references or copies of other pairs,
 * so the menu item or path behind them has to live as long as they do.
 */
#include "Values.h"

#include "Menu.h"
#include "Numbers.h"
#include "Paths.h"
#include "ReportTable.h"
#include "TimeText.h"
#include "TypedTime.h"

#include <QDir>
#include <QFileInfo>

namespace {

constexpr double LargestNumber = 100'000;

// Whole seconds get no decimals, others three: 45 against 45.5. From 60 on it is a clock.
QString durationText(double seconds)
{
    const int digits = seconds == std::round(seconds) ? 0 : 3;
    return seconds < 60 ? fixedText(seconds, 7, digits) : FormatSeconds(seconds, true, digits);
}

TypedValue timeValue(Value<Milliseconds> value, QString (*shown)(double seconds),
                     std::optional<double> (*typed)(const QString &text))
{
    return {[=] { return shown(inSeconds(value.get())); },
            [=](const QString &text) {
                const std::optional<double> seconds = typed(text);
                const Milliseconds longest(std::numeric_limits<qint32>::max());
                // The limit is what 32 bits hold in milliseconds, about 2,147,483 seconds or 596
                // hours. The negated comparison also refuses a NaN.
                if (!seconds || !(*seconds <= inSeconds(longest)))
                    return false;
                value.set(durationOf(*seconds));
                return true;
            }};
}

} // namespace

Value<bool> checkOf(MenuItem &item)
{
    return {[&item] { return item.isChecked(); },
            [&item](bool checked) {
                // Clicks only on a difference, since a click on an item that is already right
                // would turn it over.
                if (item.isChecked() != checked)
                    item.click();
            }};
}

TypedValue anyText(Value<QString> value)
{
    return {value.get, [value](const QString &text) {
                value.set(text);
                return true;
            }};
}

// Both limits are allowed: with 1 and 20, "20" is taken and "21" is refused.
TypedValue wholeNumber(Value<int> value, int least, int most)
{
    return {[value] { return QString::number(value.get()); },
            [=](const QString &text) {
                int number = 0;
                if (!toInteger(text, number) || number < least || number > most)
                    return false;
                value.set(number);
                return true;
            }};
}

TypedValue positiveNumber(Value<double> value, int decimals)
{
    return {[=] { return value.get() > 0 ? fixedText(value.get(), 9, decimals) : QString(); },
            [=](const QString &text) {
                double number = 0;
                // The smallest number that the decimals can show: 0.01 for two of them. A typed 0
                // is refused.
                const double least = std::pow(10.0, -decimals);
                if (!userNumber(text, number) || !(number >= least && number <= LargestNumber))
                    return false;
                value.set(number);
                return true;
            }};
}

TypedValue duration(Value<Milliseconds> value)
{
    return timeValue(value, durationText, typedSeconds);
}

TypedValue hours(Value<Milliseconds> value)
{
    return timeValue(value, hoursText, typedHours);
}

TypedValue folder(QString &path)
{
    return {[&path] { return path; },
            [&path](const QString &text) {
                const QString chosen = folderPath(text);
                // The check for an absolute path comes first, so that relative text makes no
                // folder under the current one.
                if (!QDir::isAbsolutePath(chosen) || !QDir().mkpath(chosen)
                    || !QFileInfo(chosen).isWritable())
                    return false;
                path = chosen;
                return true;
            }};
}
