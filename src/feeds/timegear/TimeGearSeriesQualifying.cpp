/*
 * Decodes a qualifying record of one car: laps, rank, attempt, day, entry key and the makers in
 * its make code. It is dropped when another kind of run is known to be on or field 42 is empty.
 * Otherwise arrange settles the layout, and the car is found by number, transponder and entry key
 * before the helpers fill it in. At the end the places are updated and the result goes to the
 * session table, if that is written.
 */
#include "Derived.h"
#include "Limits.h"
#include "Model.h"
#include "RunningOrders.h"
#include "SeriesRecord.h"
#include "SessionStore.h"
#include "TimeGearCars.h"
#include "TimeGearFields.h"
#include "Vocabulary.h"

namespace {

/// Brings the layouts that senders have had into one: attempt, on-track mark, entry key and day
/// stand in the fields 50 to 53.
void arrange(SeriesRecord &record)
{
    // Goes upwards because the ranges overlap when first is 52: fields 52 and 53 are read before
    // they are overwritten.
    const auto takeFrom = [&record](int first) {
        for (int field = 0; field < 4; ++field)
            record[50 + field] = record[first + field];
    };
    if (record[46].isEmpty()) {
        takeFrom(42);
        record.clear({42}); // here it is no off-track mark
    } else if (!record[54].isEmpty() && !record[52].isEmpty() && record[51].contains(u'.')) {
        // Has to come first, since takeFrom puts the attempt into field 50.
        record.driverNumber = record[50];
        takeFrom(52);
    } else if (record[52].isEmpty() || !record[54].isEmpty()) {
        record.hasStatusText = true;
        record.driverNumber = record[51];
        record.clear({50, 51, 52});
    }
}

/// Every second character of a make code names a maker: of the chassis, the aero kit, the engine
/// and the tyres. A short code has no aero kit.
void takeMakers(TCompetitorInfo &car)
{
    const auto maker = [](QChar letter) {
        return letter == u'C' ? u"Chevy"_qs
            : letter == u'D'  ? u"Dallara"_qs
            : letter == u'H'  ? u"Honda"_qs
            : letter == u'L'  ? u"Lotus"_qs
                              : QString(letter);
    };
    const QString code = car.Make;
    const bool hasAero = code.size() >= 7;
    // A short code is read just until the engine is known, a long one whenever a record comes.
    if (!hasAero && (code.size() < 5 || !car.Engine.isEmpty()))
        return;
    // "DxCxHxF" gives chassis Dallara, aero kit Chevy, engine letter H and Firestone tyres; in
    // "DxHxF" the engine is the third character and the tyres are the fifth.
    car.Chassis = maker(code[0]);
    if (hasAero)
        car.Aero = maker(code[2]);
    takeEngine(car, code[hasAero ? 4 : 2]);
    // A letter that takeEngine made nothing of stands for itself.
    if (car.Engine.isEmpty() && !hasAero)
        car.Engine = code[2];
    const QChar tires = code[hasAero ? 6 : 4];
    car.Tires = tires == u'C' ? u"Cooper Tire"_qs
        : tires == u'B'       ? u"Bridgestone"_qs
        : tires == u'F'       ? u"Firestone"_qs
                              : QString(tires);
}

void takeLaps(const SeriesRecord &record, TCompetitorInfo &car)
{
    if (const qint32 place = record.number(8, -1); Limits::within(place, Limits::Positions))
        car.Position = place;
    record.takeLapTimes(car);
    MarkChanged(Derived::BestTimes);
    record.takeElapsed(car);
    // The told stops replace the known ones, even with a lower number.
    if (record.hasNews(26))
        car.PitStops = record.stops(car);
    if (record.hasNews(27))
        car.LastPitLap = record.lastPitLap(car);
}

void store(const QString &session, const TCompetitorInfo &car, qint32 statusCode)
{
    if (!isWritten(SessionTable))
        return;
    const TLapTimesArray &laps = car.QualifyingLapList;
    SessionTable.put(
        {{"SessionCode", session}, {"Number", car.Number}, {"TransponderID", car.TransponderID}},
        {{"QRank", car.QualifyingPosition},
         {"WUTime", laps[0].LapTime},
         {"L1Time", laps[1].LapTime},
         {"L2Time", laps[2].LapTime},
         {"L3Time", laps[3].LapTime},
         {"L4Time", laps[4].LapTime},
         {"QTime", car.QualifyingTime},
         {"QLaps", car.QualifyingLaps},
         {"QStatus", statusCode},
         {"TimeStamp", now()}});
}

} // namespace

void TTimeGear::DecodeSeriesQualifying(const QString &packet)
{
    LastSeriesTime = now();
    // A run whose type is not known yet is let through.
    if (!SessionRecord.RunType.isEmpty() && !isQualifying())
        return;
    SeriesRecord record(*this, packet, SeriesRecord::Hexadecimal);
    // Checked before arrange, which empties field 42 in one layout.
    if (record[42].isEmpty())
        return;
    arrange(record);
    const qint32 transponder = record.number(5, -1);
    qint32 entryKey = record.number(52, -1);
    qint32 day = record.number(53, 1);
    // Puts right a swapped pair before carOf gets the key: day 17 with key 2 becomes day 2 with
    // key 17. A missing key, -1, is swapped as well, and the day then ends up as 1 below.
    if (day > 4 && entryKey < 4)
        std::swap(day, entryKey);
    const QString number = record[30].trimmed().toString();
    const int index = carOf(number, transponder, true, entryKey);
    if (index < 0)
        return;

    TCompetitorInfo &car = CompetitorList[index];
    const qint32 formerPosition = car.Position;
    const qint32 formerRank = car.QualifyingPosition;
    record.takeQualifying(car);
    const qint32 statusCode = record.takeStatus(index);
    NoteLapsOfRun(car);
    record.takeGaps(car);
    takeLaps(record, car);
    record.takeEntry(car);
    takeMakers(car);
    car.QualifyingAttempt = record.number(50, car.QualifyingAttempt);
    car.OnQualifyingRun = record[51] == u"1";
    car.QualifyingDay = std::max(1, day); // 0 stands for none told
    car.EntryKey = entryKey;
    takeSeriesPlaces(index, formerPosition, formerRank);
    // Follows takeSeriesPlaces so that the row gets the rank as it stands after it.
    store(sessionCodeOf(record[4]), car, statusCode);
    News.result = index;
}
