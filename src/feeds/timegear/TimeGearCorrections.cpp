#include "LapCharts.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "SessionStore.h"
#include "StruckLaps.h"
#include "TextLiterals.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"

/// The lap's row is marked; what the car holds of the lap stays.
void TTimeGear::DecodeInvalidLap(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const QStringView kind = fields.next();
    fields.skip(1);
    const QString session = sessionCodeOf(fields.next());
    const QString number = fields.next().trimmed().toString();
    if (kind != u"N" || !DatabaseEnabled || !SessionLogTable.isOpen())
        return;
    const qint32 transponder = fields.nextHex();
    const qint32 elapsed = fields.nextHex();
    const int car = carOf(number, transponder, false);
    const qint64 row = SessionLogTable.find(
        {{"SessionCode", session},
         {"Number", number},
         {"ElapsedTime", elapsed},
         {"TransponderID", car < 0 ? transponder : CompetitorList[car].TransponderID}});
    if (row == 0)
        return;
    SessionLogTable.update(row, {{"Status", StruckByFeed}});
    if (Query lap = SessionLogTable.select(u"WHERE IDX = ?"_qs, {row}); lap.next())
        LapChanged(int(lap.integer("Laps")));
}

/// "I" strikes a lap that the car holds, "D" deletes the rows of a lap. They stay, marked.
void TTimeGear::DecodeDeleteLap(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(1);
    const QStringView action = fields.next().trimmed();
    fields.skip(1);
    const QString session = sessionCodeOf(fields.next().trimmed());
    const QStringView transponder = fields.next().trimmed();
    fields.skip(1);
    const QString number = fields.next().trimmed().toString();
    if (action != u"I" && action != u"D")
        return;
    const qint32 lap = fields.nextHex();
    const qint32 elapsed = fields.nextHex();
    const auto markRows = [&](QStringView status, qint64 ended) {
        if (!SessionLogTable.isOpen())
            return;
        SessionDatabase.begin();
        SessionDatabase
            .query(u"UPDATE SessionLog SET Status = ? WHERE Number = ? AND Laps = ? "
                   "AND ElapsedTime = ? AND SessionCode = ?"_qs,
                   {status, number, lap, ended, session})
            .next();
        LapChanged(lap);
    };
    if (action == u"D")
        return markRows(DeletedByFeed, elapsed);
    const int index = carOf(number, hexInteger(transponder), false);
    if (index < 0 || !CompetitorList[index].LapList.has(lap))
        return;
    markRows(StruckByFeed, CompetitorList[index].LapList[lap].ElapsedTime);
    StrikeLap(CompetitorList[index], lap, Strike::ByFeed);
}
