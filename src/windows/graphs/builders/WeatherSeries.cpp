#include "ChartBuilders.h"
#include "DateTimes.h"
#include "SessionStore.h"
#include "TextLiterals.h"

#include <cmath>

namespace {

struct Channel
{
    const char *column;
    double factor;
    const char16_t *title, *axisMark;
    bool onRightAxis;
};

/// In the order of WeatherChannel
constexpr Channel Channels[] = {
    {"AmbientTemp", 1, u"Ambient Temp", u"(Ambient Temperature)", false},
    {"TrackTemp", 1, u"Track Temp", u"(Track Temperature)", false},
    {"Pressure", 1, u"Barometric Pressure", u"(Atmospheric Pressure)", true},
    {"WindSpeed", 1, u"Wind Speed", u"(Wind Speed)", true},
    {"Humidity", 100, u"Humidity", u"(Humidity %)", true},
};

void addSeries(ChartRefreshContext &context, WeatherChannel which)
{
    Chart &chart = context.chart;
    const Channel &channel = Channels[int(which)];
    QString &axisTitle = (channel.onRightAxis ? chart.right : chart.left).title;
    axisTitle = (axisTitle + u' ' + QString::fromUtf16(channel.axisMark)).trimmed();
    if (which == WeatherChannel::TrackTemp)
        chart.right.title = u"Weather"_qs;
    chart.series.push_back(
        {.title = QString::fromUtf16(channel.title),
         .color = Palette.isEmpty() ? Black : Palette[int(which) % Palette.size()],
         .lineWidth = context.options.GraphLineWidth,
         .onRightAxis = channel.onRightAxis,
         .transparent = context.options.GraphLineWidth <= 0});
}

} // namespace

void BuildWeatherSeries(ChartRefreshContext &context)
{
    const std::vector<WeatherChannel> &channels = context.options.weather;
    Chart &chart = context.chart;
    if (channels.empty() || !WeatherTable.isOpen())
        return;
    if (chart.series.empty())
        chart.bottom = {{}, ChartAxis::TimeOfDay, 45};
    const size_t first = chart.series.size();
    for (const WeatherChannel channel : channels)
        addSeries(context, channel);

    // The laps count from the midnight before the start. The table outlives sessions, and what it
    // has of other days is no part of this one.
    const TSessionInfo &session = context.session;
    const DateTime present = session.CurrentDateTime > 0 ? session.CurrentDateTime : now();
    const double midnight = session.StartDate > 0 ? session.StartDate : std::floor(present);
    for (Query sample = WeatherTable.select(u"WHERE TOD BETWEEN ? AND ? ORDER BY TOD"_qs,
                                            {midnight, present + 60 / SecondsPerDay});
         sample.next();) {
        const double x = sample.real("TOD") - midnight;
        for (size_t index = 0; index < channels.size(); ++index) {
            const Channel &channel = Channels[int(channels[index])];
            chart.series[first + index].points.push_back(
                {x, sample.real(channel.column) * channel.factor});
        }
    }
}
