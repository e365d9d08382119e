#include "LapCharts.h"
#include "Model.h"
#include "Registry.h"
#include "SessionStore.h"
#include "StruckLaps.h"
#include "TextLiterals.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"

namespace {

/// The car may hold no laps from before a restart, but the file does.
void strikeRow(const QString &session, const QString &number, qint32 transponder, qint32 elapsed)
{
    if (!isWritten(SessionLogTable))
        return;
    const qint64 row = SessionLogTable.find({{"SessionCode", session},
                                             {"Number", number},
                                             {"ElapsedTime", elapsed},
                                             {"TransponderID", transponder}});
    if (row == 0)
        return;
    SessionLogTable.update(row, {{"Status", StruckByFeed}});
    if (Query lap = SessionLogTable.select(u"WHERE IDX = ?"_qs, {row}); lap.next())
        LapChanged(int(lap.integer("Laps")));
}

} // namespace

void TTimeGear::DecodeInvalidLap(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const QStringView kind = fields.next();
    fields.skip(1);
    const QString session = sessionCodeOf(fields.next());
    const QString number = fields.next().trimmed().toString();
    if (kind != u"N")
        return;
    const qint32 transponder = fields.nextHex();
    const qint32 elapsed = fields.nextHex();
    const int index = carOf(number, transponder, false);
    strikeRow(session, number, index < 0 ? transponder : CompetitorList[index].TransponderID,
              elapsed);
    if (index < 0 || elapsed < 1)
        return;
    const TLapTimesArray &laps = std::as_const(CompetitorList)[index].LapList;
    const auto lap = std::ranges::find(laps, elapsed, &TLapTimes::ElapsedTime);
    if (lap != laps.end())
        StrikeLap(CompetitorList[index], int(lap - laps.begin()), Strike::ByFeed);
}

/// "I" strikes a lap that the car holds, "D" deletes the lap that ended then. They stay, marked.
void TTimeGear::DecodeDeleteLap(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const QStringView action = fields.next().trimmed();
    fields.skip(1);
    const QString session = sessionCodeOf(fields.next().trimmed());
    const qint32 transponder = fields.nextHex(-1);
    fields.skip(1);
    const QString number = fields.next().trimmed().toString();
    const bool isDeleted = action == u"D";
    if (action != u"I" && !isDeleted)
        return;
    const qint32 lap = fields.nextHex();
    qint64 ended = fields.nextHex();
    const int index = carOf(number, transponder, false);
    if (index >= 0 && CompetitorList[index].LapList.has(lap)) {
        TCompetitorInfo &car = CompetitorList[index];
        if (!isDeleted)
            ended = car.LapList[lap].ElapsedTime;
        if (car.LapList[lap].ElapsedTime == ended)
            StrikeLap(car, lap, Strike::ByFeed);
    }
    if (!SessionLogTable.isOpen())
        return;
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE SessionLog SET Status = ? WHERE Number = ? AND Laps = ? "
               "AND ElapsedTime = ? AND SessionCode = ?"_qs,
               {isDeleted ? DeletedByFeed : StruckByFeed, number, lap, ended, session})
        .next();
    LapChanged(lap);
}
