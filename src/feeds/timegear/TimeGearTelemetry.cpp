#include "Limits.h"
#include "LineBuffer.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "SessionFlags.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "Vocabulary.h"

#include <QVarLengthArray>

#include <stdexcept>

namespace {

/// With so much waiting, telemetry is left out: it can come faster than it is decoded.
constexpr qsizetype TelemetryBacklog = 100000;

using Fields = QVarLengthArray<QStringView, 48>;

Fields fieldsOf(const QString &packet)
{
    Fields fields;
    for (TimeGearFields reader(packet); !reader.atEnd();)
        fields.append(reader.next());
    if (packet.endsWith(TimeGearSeparator))
        fields.append(QStringView());
    return fields;
}

/// Where the tyres stand; behind them follow seconds, count and flag of the push to pass. The
/// layouts differ in their length; the shortest one has nothing of it.
int firstValue(qsizetype fieldCount)
{
    return fieldCount >= 37 ? 29 : fieldCount >= 22 ? 14 : fieldCount >= 6 ? 2 : -1;
}

/// False leaves the value alone.
bool takeShortNumber(QStringView text, double &value)
{
    return text.size() <= 4 && feedNumber(text, value);
}

/// "P12": type and lap of the change. A type of more letters ends with an "X".
void takeTires(TCompetitorInfo &car, QStringView text)
{
    if (SessionRecord.Series != u"INDY" || !isActive(car) || text.isEmpty()
        || !isFlag(SessionRecord.TrackStatus, u"GRUY"))
        return;
    const qsizetype end = text.indexOf(u'X');
    const QString type = text.left(end < 0 ? 1 : end).toString();
    if (car.TireType != type)
        car.TireType = type;
    const QStringView lapText = text.mid(end < 0 ? 1 : end + 1, 6).trimmed();
    qint32 lap = car.TireChangeLap;
    if (!lapText.isEmpty() && !(toInteger(lapText, lap) && Limits::within(lap, Limits::Laps)))
        throw std::invalid_argument("no lap: " + text.toString().toStdString());
    car.TireChangeLap = lap;
}

/// Without a count of its own, that of other records stays.
void takePushToPass(TCompetitorInfo &car, bool hasCount)
{
    const TTelemetryData &sample = car.Location;
    if (sample.PushToPassLeft >= 0) {
        if (hasCount)
            car.PushToPassCount = roundToInt32(sample.PushToPassLeft);
        car.PushToPassRemaining = roundToInt32(sample.PushToPassSeconds);
        car.PushToPassActive = sample.PushToPassActive;
    }
    if (!car.PushToPassActive && car.PushToPassRemaining <= 0)
        return;
    if (!car.LapList.has(car.CurrentLap))
        return;
    DynArray<TSectionTimes> &sections = car.LapList[car.CurrentLap].SectionTimes;
    if (sections.has(sample.CurrentSectionIndex))
        sections[sample.CurrentSectionIndex].OTActive = true;
}

} // namespace

void TTimeGear::DecodeTelemetry(const QString &packet)
{
    if (InputBuffer.unread() >= TelemetryBacklog)
        return;
    HasTelemetry = true;
    const Fields fields = fieldsOf(packet);
    const int first = firstValue(fields.size());
    const int index = first < 0 ? -1 : FindOrAddCompetitor(fields[1].toString());
    if (index < 0)
        return;
    TCompetitorInfo &car = CompetitorList[index];
    TTelemetryData &sample = car.Location;
    const QStringView tires = fields[first];
    sample.TelemetryTime = now();
    if (!tires.isEmpty() && sample.TireType != tires)
        sample.TireType = tires.toString();
    takeShortNumber(fields[first + 1], sample.PushToPassSeconds);
    const bool hasCount = takeShortNumber(fields[first + 2], sample.PushToPassLeft);
    sample.PushToPassActive = fields[first + 3] == u"1";
    takePushToPass(car, hasCount);
    takeTires(car, tires);
}
