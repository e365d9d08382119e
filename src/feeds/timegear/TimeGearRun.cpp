#include "Guarded.h"
#include "Host.h"
#include "InputPass.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "TextLiterals.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"

namespace {

struct Run
{
    qint32 number = 0;
    QString session;
    QString event;
    QString eventShortName;
    QString name;
    QString type;
    std::optional<qint32> start; ///< seconds since 1970
};

/// Reads the whole record before anything is changed: a damaged one throws.
Run readRun(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(2);
    Run run;
    run.number = fields.nextHex();
    run.session = fields.next().trimmed().toString();
    run.event = fields.next().toString();
    run.eventShortName = fields.next().toString();
    if (run.eventShortName.isEmpty())
        run.eventShortName = u"X"_qs;
    run.name = fields.next().trimmed().toString();
    run.type = fields.next().trimmed().toString();
    QStringView start = fields.next().trimmed();
    if (!fields.atEnd()) { // there is one field more in front of the type
        run.type = start.toString();
        start = fields.next().trimmed();
    }
    if (qint32 seconds = 0; toHexInteger(start, seconds))
        run.start = seconds;
    return run;
}

bool isOtherCode(const QString &code)
{
    const TSessionInfo &session = SessionRecord;
    const QString ownCode = session.Series + u'_' + session.RunName; // where the feed tells none
    return !code.isEmpty() && !session.SessionCode.isEmpty() && session.SessionCode != code
        && session.SessionCode != ownCode;
}

/// Names and numbers come again with the next event, but it begins when this run is over. A start
/// that is only put off lies before that.
bool beginsAfterwards(const Run &run, std::optional<qint32> formerStart)
{
    constexpr double LongestStop = 6 * 3600; ///< the clock stands under a red flag
    const TSessionInfo &session = SessionRecord;
    const double end = session.ElapsedSeconds + (isRunOn(session.TrackStatus) ? LongestStop : 0);
    // A heartbeat of the next one may have set the clock to 0.
    const bool hasBegun = session.ElapsedSeconds > 0 || hasResults();
    return hasBegun && run.start && formerStart && double(*run.start) - *formerStart > end;
}

/// Some servers give the runs of a day one number.
bool isOtherRun(const Run &run, std::optional<qint32> formerStart)
{
    const qint32 number = SessionRecord.RunNumber;
    return number > 0
        && (run.number != number || isOtherCode(run.session) || beginsAfterwards(run, formerStart));
}

/// What the former run has is stored, and it is closed unless it has turned cold.
void leaveFormerRun()
{
    TSessionInfo &session = SessionRecord;
    const QString code = session.SessionCode;
    leaveSession();
    session.SessionCode = code;
    session.Series = u"Series"_qs;
}

void store(const Run &run)
{
    const TSessionInfo &session = SessionRecord;
    if (!isWritten(SessionInfoTable))
        return;
    const SqlValue start = run.start ? SqlValue(UnixSecondsToDateTime(*run.start)) : SqlValue();
    SessionInfoTable.put({{"SessionCode", session.SessionCode}},
                         {{"EventName", run.event},
                          {"EventShortName", run.eventShortName},
                          {"RunName", run.name},
                          {"RunType", run.type},
                          {"RunNr", run.number},
                          {"StartDateTime", start}});
}

} // namespace

bool TTimeGear::isOfNextRun(const QString &packet) const
{
    TimeGearFields fields(packet);
    fields.skip(2);
    const qint32 number = fields.nextHex(0);
    if (SessionRecord.RunNumber == 0)
        return false;
    if (isOtherCode(fields.next().trimmed().toString()))
        return true;
    if (number <= 0 || number == SessionRecord.RunNumber)
        return false;
    // Who joins a run that is over still needs its entries. Not every server has its number there.
    return isRunToCome() || (isFlag(SessionRecord.TrackStatus, u"KC") && hasResults());
}

void TTimeGear::keepForNextRun(const QString &packet)
{
    m_nextRun.removeAll(packet);
    if (m_nextRun.size() < 4 * Limits::Cars)
        m_nextRun += packet;
}

void TTimeGear::takeKeptRecords()
{
    for (const QString &record : std::exchange(m_nextRun, {}))
        decode(record);
}

/// The heartbeats of a run may come before its "$R". When none follows, they are of this one.
bool TTimeGear::isRunToCome() const
{
    constexpr int Patience = 10;
    return m_foreignBeats > 0 && m_foreignBeats <= Patience;
}

bool TTimeGear::isOfOtherRun(qint32 number, const QString &code)
{
    const qint32 own = SessionRecord.RunNumber;
    return own > 0 && (isOtherCode(code) || (number > 0 && number != own));
}

void TTimeGear::followRun(qint32 number, const QString &code)
{
    TSessionInfo &session = SessionRecord;
    const bool isForeign = isOfOtherRun(number, code);
    m_foreignBeats = isForeign ? m_foreignBeats + 1 : 0;
    if (isRunToCome())
        return;
    if (SessionFilter.isEmpty() && !code.isEmpty())
        session.SessionCode = code;
    if (isForeign)
        takeKeptRecords();
}

/// The feed may not describe the track again.
void TTimeGear::beginRun()
{
    const QString track = TrackRecord.TrackInfoText;
    const QString lines = TrackRecord.TimeLineText;
    leaveFormerRun();
    m_drivers.clear();
    m_entries.clear();
    if (!track.startsWith(u"$T\u00A6"_qs))
        return;
    DecodeTrackInfo(track);
    if (!lines.isEmpty())
        DecodeTimelineDistances(lines);
}

/// True when the record takes all laps of the car back. What that means, the next heartbeat shows.
bool TTimeGear::isSetBack(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(5);
    const QString number = fields.next().trimmed().toString();
    const int car = carOf(number, fields.nextHex(0), false);
    if (car < 0 || CompetitorList[car].Laps < 1 || fields.nextHex(-1) != 0)
        return false;
    m_setBack.insert(car, packet);
    return true;
}

/// One car may have been corrected. But where most of the field goes back to no laps, and the clock
/// to its beginning, the race was stopped, and is driven anew under its number.
void TTimeGear::takeSetBack()
{
    const auto driven = std::ranges::count_if(
        CompetitorList, [](const TCompetitorInfo &car) { return car.Laps > 0; });
    const bool isAnew = isGridToCome() && m_setBack.size() > 1 && m_setBack.size() * 2 > driven;
    if (isAnew && !host().mayBeginRun())
        return;
    const QMap<int, QString> records = std::exchange(m_setBack, {});
    if (isAnew)
        beginAnew();
    for (const QString &record : records)
        guarded("ProcessInput", [&] { DecodeCompletedLap(record); });
}

/// Behind such heartbeats. When none follows, the race goes on.
bool TTimeGear::isGridToCome() const
{
    constexpr int Patience = 10;
    return m_idleBeats > 0 && m_idleBeats <= Patience;
}

/// The feed need not tell the run and its entries again.
void TTimeGear::beginAnew()
{
    const QMap<QString, QString> entries = m_entries;
    beginRun();
    if (!m_run.isEmpty())
        DecodeRunInfo(m_run);
    for (const QString &entry : entries)
        DecodeEntry(entry);
}

void TTimeGear::DecodeRunInfo(const QString &packet)
{
    const Run run = readRun(packet);
    TSessionInfo &session = SessionRecord;
    if (run.number == 0 && session.RunNumber > 0) // none is loaded
        return;
    if (isOtherRun(run, m_start)) {
        if (!host().mayBeginRun())
            return;
        beginRun();
    }
    m_start = run.start;
    m_run = packet;
    session.RunNumber = run.number;
    if (!run.session.isEmpty())
        session.SessionCode = run.session;
    else if (session.Series != u"Series")
        session.SessionCode = session.Series + u'_' + run.name;

    session.EventName = run.event;
    session.EventShortName = run.eventShortName;
    if (!InputFilters[OverrideSession].checked) {
        session.RunName = run.name;
        session.RunType = run.type;
        session.RunDescription = u' ' + run.name; // behind a title, which this feed has none of
        if (session.RunSequence > 0)
            session.RunDescription += u' ' + QString::number(session.RunSequence);
    }
    session.StartTimeOfDay = std::max(0, session.StartTimeOfDay);
    store(run);
    m_foreignBeats = 0;
    takeKeptRecords();
}
