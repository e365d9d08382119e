/*
 * Turns a chart look into a JSON file and back. Both directions use the same keys, so a setting
 * that is to be kept has to go into both functions. A file that can be opened counts as a template
 * by its format text; after that, what is missing or of the wrong type falls back to a default or
 * to no value.
 */
#include "ChartLook.h"

#include "FileWriting.h"
#include "TextLiterals.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

const QString Format = u"Velorin chart template"_qs;

template <class Value>
QJsonValue toJson(const std::optional<Value> &value)
{
    // No value becomes JSON null, which number() and integer() read back as no value, since it is
    // not a number.
    return value ? QJsonValue(*value) : QJsonValue();
}

QJsonObject toJson(const AxisLimits &limits)
{
    return {{u"min"_qs, toJson(limits.min)}, {u"max"_qs, toJson(limits.max)}};
}

std::optional<double> number(const QJsonValue &value)
{
    return value.isDouble() ? std::optional(value.toDouble()) : std::nullopt;
}

std::optional<int> integer(const QJsonValue &value)
{
    return value.isDouble() ? std::optional(value.toInt()) : std::nullopt;
}

AxisLimits limits(const QJsonValue &axis)
{
    return {number(axis[u"min"]), number(axis[u"max"])};
}

} // namespace

std::optional<ChartLook> loadChartTemplate(const QString &file)
{
    // 1 << 20 bytes are 1 MiB. A longer file is cut off there, and JSON that breaks off does not
    // parse.
    constexpr qint64 LongestTemplate = 1 << 20;
    QFile source(file);
    if (!source.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QJsonDocument stored = QJsonDocument::fromJson(source.read(LongestTemplate));
    // JSON that does not parse ends here too, since its document is empty and gives no format
    // text.
    if (stored[u"format"].toString() != Format)
        return std::nullopt;

    using Background = ChartLook::Background;
    // The clamp keeps the number within the enumeration: 7 becomes Black and -1 OfTheme.
    ChartLook look{.background = Background(
                       std::clamp(stored[u"background"].toInt(), 0, int(Background::Black))),
                   .legend = stored[u"legend"].toBool(true),
                   .grid = stored[u"grid"].toBool(true),
                   .bottom = limits(stored[u"bottom"]),
                   .left = limits(stored[u"left"]),
                   .right = limits(stored[u"right"])};
    const QJsonObject titles = stored[u"titles"].toObject(), series = stored[u"series"].toObject();
    for (const QString &built : titles.keys())
        look.titles[built] = titles[built].toString();
    for (const QString &title : series.keys())
        look.series[title] = {integer(series[title][u"color"]), integer(series[title][u"width"])};
    return look;
}

bool saveChartTemplate(const ChartLook &look, const QString &file)
{
    QJsonObject titles, series;
    for (const auto &[built, own] : look.titles.asKeyValueRange())
        titles[built] = own;
    for (const auto &[title, own] : look.series.asKeyValueRange())
        series[title] =
            QJsonObject{{u"color"_qs, toJson(own.color)}, {u"width"_qs, toJson(own.lineWidth)}};
    const QJsonObject stored{{u"format"_qs, Format},
                             {u"background"_qs, int(look.background)},
                             {u"legend"_qs, look.legend},
                             {u"grid"_qs, look.grid},
                             {u"bottom"_qs, toJson(look.bottom)},
                             {u"left"_qs, toJson(look.left)},
                             {u"right"_qs, toJson(look.right)},
                             {u"titles"_qs, titles},
                             {u"series"_qs, series}};
    return bool(writeFile(file, QJsonDocument(stored).toJson()));
}
