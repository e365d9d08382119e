#include "Imports.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "Replaying.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "Vocabulary.h"

#include <cmath>
#include <vector>

namespace {

struct LineTemperature
{
    QString line;
    double celsius;
};

/// A value that can't be read is left out.
std::vector<LineTemperature> readTemperatures(TimeGearFields &fields)
{
    qint32 count = 0;
    fields.nextInteger(count);
    std::vector<LineTemperature> temperatures;
    for (int line = 0; line < count && !fields.atEnd(); ++line) {
        const QString name = fields.next().trimmed().toString();
        if (qint32 value = 0; toHexInteger(fields.next().trimmed(), value))
            temperatures.push_back({name, value / 100.0});
    }
    return temperatures;
}

void readValue(TimeGearFields &fields, double &value, int unit = 1)
{
    if (qint32 number = 0; toHexInteger(fields.next().trimmed(), number))
        value = double(number) / unit;
}

/// Circles have 256 parts here.
void setWindDirection(qint32 direction)
{
    static constexpr QStringView points[] = {u"N",  u"NNE", u"NE", u"ENE", u"E",  u"ESE",
                                             u"SE", u"SSE", u"S",  u"SSW", u"SW", u"WSW",
                                             u"W",  u"WNW", u"NW", u"NNW"};
    if (direction >= 0 && direction < 256)
        SessionRecord.WindDirection = points[direction / 16].toString();
}

void setTrackTemperatures(const std::vector<LineTemperature> &temperatures, DateTime time)
{
    for (TTimeLine &line : TrackRecord.TimeLines)
        line.TrackTemperature = line.TemperatureTime = 0;
    double sum = 0;
    for (const LineTemperature &measured : temperatures) {
        sum += measured.celsius;
        const int index = FindOrAddTimeLine(measured.line, true);
        if (index < 0)
            continue;
        TTimeLine &line = TrackRecord.TimeLines[index];
        line.TrackTemperature = measured.celsius;
        line.TemperatureTime = time;
    }
    if (temperatures.empty())
        return;
    SessionRecord.TrackTemp = sum / double(temperatures.size()) * 9 / 5 + 32;
}

void storeWeather()
{
    const TSessionInfo &session = SessionRecord;
    if (!WeatherTable.isOpen())
        return;
    const double timeOfDay = double(session.FeedTimeOfDay) / unitsPerSecond() / SecondsPerDay;
    WeatherTable.insert({{"TrackStatus", session.TrackStatus},
                         {"TOD", session.CurrentDateTime > 0 ? session.CurrentDateTime : timeOfDay},
                         {"ElapsedTime", qint64(session.ElapsedSeconds)},
                         {"TrackTemp", session.TrackTemp},
                         {"AmbientTemp", session.AmbientTemp},
                         {"Pressure", session.Pressure},
                         {"Humidity", session.Humidity},
                         {"WindSpeed", roundToInt32(std::trunc(session.WindSpeed))},
                         {"WindDirection", session.WindDirection},
                         {"DewPoint", session.DewPoint},
                         {"HeatIndex", session.HeatIndex}});
}

} // namespace

void TTimeGear::DecodeWeather(const QString &packet)
{
    TSessionInfo &session = SessionRecord;
    TimeGearFields fields(packet);
    fields.skip(4);
    DateTime time = 0;
    if (qint32 timeOfDay = 0; toHexInteger(fields.next().trimmed(), timeOfDay))
        time = int(now()) + timeOfDay / unitsPerSecond() / SecondsPerDay;
    else
        News.status = u"Error processing Timestamp"_qs;
    readValue(fields, session.AmbientTemp);
    readValue(fields, session.Humidity, 100);
    readValue(fields, session.Pressure, 100);
    readValue(fields, session.WindSpeed);
    setWindDirection(fields.nextHex(-1));
    setTrackTemperatures(readTemperatures(fields), time);
    readValue(fields, session.HeatIndex);
    readValue(fields, session.DewPoint);
    if (FeedIsReplayed)
        return;
    WriteWeatherLog(false);
    storeWeather();
}
