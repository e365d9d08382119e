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

namespace {

/// The car may hold no laps from before a restart, but the file does.
void strikeRow(const QString &session, const QString &number, qint32 transponder, qint32 elapsed)
{
    if (!DatabaseEnabled || !SessionLogTable.isOpen())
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
