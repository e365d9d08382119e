/*
 * Merges a record with the overall state of one car in a series into the model.
 * DecodeSeriesOverall lets arrange bring the fields into one layout, finds the car and hands both
 * to the helpers, which update the car and the session's total of passes. Position and rank from
 * before the merge are set aside, since takeSeriesPlaces needs them at the end. Push-to-pass count
 * and tyre type give way to recent telemetry.
 */
#include "DebugLog.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "SeriesRecord.h"
#include "TimeGearCars.h"
#include "TimeGearFields.h"

namespace {

/// For so long the telemetry of a car knows better.
constexpr DateTime TelemetryCounts = 2.0 / 1440;

/// Brings the layouts that senders have had into one; the text of the passes on track.
QStringView arrange(SeriesRecord &record)
{
    // Read before the branches clear field 46: in two layouts it holds the passes, in the others a
    // speed.
    const QStringView passes = record[46];
    const QStringView tires = record[49];
    const bool isTireCode =
        tires.size() == 1 && QStringView(u"0123456789APUW").contains(tires.front());
    if (tires.isEmpty()) {
        record[43] = record[47];
        record[45] = record[48];
        record.clear({46, 47});
        return passes;
    }
    // The point in field 51 tells this layout from those that have the driver's number there; here
    // that number stands in field 50.
    if (isTireCode && record[51].contains(u'.')) {
        record[43] = record[48];
        record[44] = u"0";
        record[45] = tires;
        record[51] = record[50];
        record.clear({46, 47, 50});
        return passes;
    }
    if (record[51].isEmpty() && !record[50].isEmpty()) {
        record.hasStatusText = true;
        // Runs downwards so that a field is read before it is overwritten: 50 goes to 51, then 49
        // to 50, and at last 42 to 43.
        for (int field = 51; field > 42; --field)
            record[field] = record[field - 1];
        record.clear({42});
    }
    return {};
}

/// The series qualifies there by records of its own.
bool isSeriesOvalQualifying()
{
    const TSessionInfo &session = SessionRecord;
    return session.RunName == u"Indy Qualifying"
        || (session.Series == u"INDY" && isQualifying(session) && TrackRecord.Venue == u"I");
}

void takeOvalQualifying(const SeriesRecord &record, TCompetitorInfo &car)
{
    // A lower count than the known one is passed over, so a late record takes no laps away.
    car.Laps = std::max(car.Laps, record.count(14, Limits::Laps));
    car.Status = record[22].toString();
    record.takeLapTimes(car);
}

void takeProgress(const SeriesRecord &record, TCompetitorInfo &car)
{
    const qint32 place = record.number(8, -1);
    if ((TrackRecord.IsOval || SessionRecord.TimeOfDayText == u"0:00:00")
        && Limits::within(place, Limits::Positions))
        car.Position = car.ToldPosition = place;
    record.takeElapsed(car);
    // Stops and last pit lap can grow here but not shrink.
    if (record.hasNews(26))
        car.PitStops = std::max(car.PitStops, record.stops(car));
    if (record.hasNews(27))
        car.LastPitLap = std::max(car.LastPitLap, record.lastPitLap(car));
}

QString tireType(QStringView code)
{
    static constexpr QStringView types[] = {u"Po", u"Ao", u"Wo", u"Uo"};
    // The first character decides, so the code must not be empty: "0" gives "Po" and "3" gives
    // "Uo", while "4" or "A" lies beyond the table and stays as it is.
    const int type = code.front().unicode() - u'0';
    return type >= 0 && type < int(std::size(types)) ? types[type].toString() : code.toString();
}

void takeSpeed(double &speed, QStringView field, qint64 lapTime)
{
    const double ofLap = LapSpeed(lapTime);
    if (!feedNumber(field, speed) && ofLap > 0)
        speed = ofLap;
}

/// The telemetry comes first, while there is any.
void takePushToPass(const SeriesRecord &record, TCompetitorInfo &car)
{
    const bool isLong = !record[51].isEmpty();
    // After arrange this is left of the layout with an empty field 49; the others have field 50
    // empty or field 51 filled.
    if (!isLong && !record[50].isEmpty())
        return;
    const bool isSilent = now() - car.Location.TelemetryTime > TelemetryCounts;
    constexpr qint32 MostCounts = 65534; // one more stands for none
    const qint32 count = record.number(43, -1);
    // Taken once telemetry has been silent for over two minutes, or while its own count is below
    // zero. The tyre type needs the silence.
    if (Limits::within(count, MostCounts) && (isSilent || car.Location.PushToPassLeft < 0)) {
        if (count != car.PushToPassCount)
            DebugLog.write(u"using %1 P2P for Car #%2 Push2Pass:%3 new P2P:%4"_qs.arg(
                isLong ? u"eRP $O"_qs : u"$O"_qs, car.Number, QString::number(car.PushToPassCount),
                QString::number(count)));
        car.PushToPassCount = count;
    }
    if (!record[45].isEmpty() && isSilent)
        car.TireType = tireType(record[45]);
    if (!isLong)
        return;
    if (!record[44].isEmpty())
        car.PushToPassActive = record[44] == u"1";
    takeSpeed(car.LastLapSpeed, record[47], car.LastLapTime);
    takeSpeed(car.BestLapSpeed, record[46], car.BestLapTime);
}

/// Their sum over all cars stands in the session.
void takePasses(TCompetitorInfo &car, qint32 passes)
{
    // Adding the difference keeps a repeated record from counting twice: from 12 to 15 adds 3, and
    // a later 10 takes 5 off again.
    SessionRecord.TotalPasses += passes - car.Passes;
    car.Passes = passes;
}

} // namespace

void TTimeGear::DecodeSeriesOverall(const QString &packet)
{
    LastSeriesTime = now();
    if (isSeriesOvalQualifying())
        return;
    SeriesRecord record(*this, packet, SeriesRecord::ByProtocol);
    const QStringView passesText = arrange(record);
    // Has to follow arrange, which may move the driver's number into field 51.
    record.driverNumber = record[51];
    const QString number = record[30].trimmed().toString();
    const int index = carOf(number, record.number(5, -1));
    if (index < 0)
        return;

    TCompetitorInfo &car = CompetitorList[index];
    const qint32 formerPosition = car.Position;
    const qint32 formerRank = car.QualifyingPosition;
    if (qint32 passes = 0; toFeedInt(passesText, passes) && Limits::within(passes, Limits::Laps))
        takePasses(car, passes);
    if (isQualifying() && TrackRecord.Venue == u"I") {
        takeOvalQualifying(record, car);
    } else {
        record.takeQualifying(car);
        record.takeStatus(index);
    }
    if (!isRace())
        record.takeGaps(car);
    takeProgress(record, car);
    toInteger(record[7].trimmed(), car.Marker);
    record.takeEntry(car);
    if (car.Make.size() >= 5 && car.Engine.isEmpty())
        takeEngine(car, car.Make[2]);
    takePushToPass(record, car);
    takeSeriesPlaces(index, formerPosition, formerRank);
    News.result = index;

    const QStringView onTrack = record[25];
    // A mismatch is just reported; the car keeps its status.
    if ((onTrack == u"0" && isActive(car)) || (onTrack == u"1" && !isActive(car)))
        News.status = u"$O On-Track Field does not match. "_qs + car.Number + u" Status="_qs
            + car.Status + u" On-Track="_qs + onTrack.toString();
}
