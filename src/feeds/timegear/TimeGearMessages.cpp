#include "Limits.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeText.h"

namespace {

QString timeText(qint32 secondsSince1970)
{
    return formatDateTime(u"h:mm:ss"_qs, UnixSecondsToDateTime(secondsSince1970));
}

bool isOfRaceControl(QStringView kind)
{
    return kind == u"N" || kind == u"U";
}

void readNumber(QStringView text, double &value)
{
    feedNumber(text.trimmed(), value);
}

/// "TEMP:75.5,98.1,14:30:00,45,29.92,12 NNE,60,77"; a value may be missing.
void readWeather(const QString &message)
{
    TSessionInfo &session = SessionRecord;
    FieldReader values(message, u',');
    readNumber(values.next().mid(message.indexOf(u':') + 1), session.AmbientTemp);
    readNumber(values.next(), session.TrackTemp);
    if (const QString time = values.next().trimmed().toString(); !time.isEmpty())
        session.WeatherTime = int(now()) + TimeTextToSeconds(time) / SecondsPerDay;
    if (double humidity = 0; feedNumber(values.next().trimmed(), humidity))
        session.Humidity = humidity > 1 ? humidity / 100 : humidity;
    readNumber(values.next(), session.Pressure);
    FieldReader wind(values.next().trimmed(), u' ');
    readNumber(wind.next(), session.WindSpeed);
    if (const QStringView direction = wind.rest().trimmed(); !direction.isEmpty())
        session.WindDirection = direction.toString();
    readNumber(values.next(), session.DewPoint);
    readNumber(values.next(), session.HeatIndex);
}

/// "Honda 1234, Chevrolet 1180"
void readPoints(QStringView text)
{
    DynArray<TValuePair> &points = SessionRecord.ValuePairs;
    FieldReader pairs(text, u',');
    while (!pairs.atEnd()) {
        FieldReader pair(pairs.next().trimmed(), u' ');
        const QString name = pair.next().toString();
        if (name.isEmpty())
            continue;
        const auto known = std::find_if(points.begin(), points.end(), [&](const TValuePair &other) {
            return other.Name == name;
        });
        TValuePair &entry = known == points.end() ? points.append() : *known;
        entry.Name = name;
        entry.Value = pair.rest().trimmed().toString();
    }
}

} // namespace

void TTimeGear::DecodeAnnouncement(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const QStringView kind = fields.next();
    fields.skip(2);
    const qint32 index = fields.nextHex(-1);
    const bool isDeleted = fields.next().trimmed() == u"D";
    const QString tag = fields.next().toString();
    const qint32 time = fields.nextHex(0);
    const QString message = fields.next().toString();
    if (isOfRaceControl(kind))
        followPitLane(message);

    // Without a usable index it replaces no other one. What it says counts all the same.
    const bool hasIndex = Limits::within(index, Limits::Announcements);
    if (hasIndex)
        AnnouncementList.growTo(index + 1);
    TAnnouncements unlisted;
    TAnnouncements &announcement = hasIndex ? AnnouncementList[index] : unlisted;
    const bool isRepeated = !isDeleted && message == announcement.Message;
    const QString title =
        u"[%1]%2-> "_qs.arg(hasIndex ? QString::number(index) : u"?"_qs, timeText(time));
    News.announcement =
        isRepeated ? QString() : title + (isDeleted ? u"DELETE "_qs : QString()) + message;
    if (!isRepeated && !isDeleted && message.startsWith(u"TEMP:"))
        readWeather(message);
    announcement.Message = isDeleted ? QString() : message;
    announcement.Tag = tag;
    announcement.Time = UnixSecondsToDateTime(time);
}

void TTimeGear::DecodeRaceControlMessage(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const QStringView kind = fields.next().trimmed();
    fields.skip(2);
    qint32 time = 0;
    toFeedInt(fields.next().trimmed(), time);
    fields.skip(1);
    const QStringView category = fields.next().trimmed();
    const QStringView text = fields.next().trimmed();
    const QString message = (text.isEmpty() ? category : text).toString();

    if (message.startsWith(u"Manufacturer Points:")) {
        readPoints(QStringView(message).mid(message.indexOf(u':') + 1));
        return;
    }
    const bool hasCategory = category == u"P" || category == u"T" || category == u"I";
    if (hasCategory || !isOfRaceControl(kind)) {
        (hasCategory ? News.announcement : News.status) = timeText(time) + u" - "_qs + message;
        return;
    }
    News.announcement = u"[%1] - %2"_qs.arg(SessionRecord.TimeOfDayText, message);
    followPitLane(message);
}

void TTimeGear::DecodeCarValue(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(4);
    const int index = FindOrAddCompetitor(fields.next().toString());
    if (index >= 0)
        CompetitorList[index].LastLapClassRank = fields.nextHex();
}
