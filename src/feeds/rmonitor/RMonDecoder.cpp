#include "RMonDecoder.h"

#include "AnsiText.h"
#include "DateTimes.h"
#include "Derived.h"
#include "FieldReader.h"
#include "Guarded.h"
#include "Limits.h"
#include "Model.h"
#include "ReferenceLaps.h"
#include "Replaying.h"
#include "RunIdentity.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "Track.h"
#include "Vocabulary.h"

#include <cmath>
#include <limits>

namespace {

constexpr int LongestOpening = 10 * Limits::Cars; ///< records
constexpr DateTime LongestWait = 10 / SecondsPerDay; ///< for a heartbeat, which comes each second

/// "$" and the letters up to the first separator.
QStringView nameOf(QStringView record)
{
    const auto end =
        std::find_if(record.begin(), record.end(), [](QChar c) { return c == u',' || c == u'\t'; });
    return record.left(end - record.begin());
}

/// A jump in a replay skips them. All else is told once, and what comes behind the jump depends on
/// it.
bool tellsOfLaps(TRMON::Filter box)
{
    return box == TRMON::FilterRace || box == TRMON::FilterPractice || box == TRMON::FilterResults
        || box == TRMON::FilterPassings || box == TRMON::FilterCount;
}

/// The record ends inside a text, or before its last field. A feed that quotes its texts quotes the
/// empty ones, too.
bool isCutOff(QStringView record, QChar delimiter, int fields)
{
    const qsizetype quote = record.lastIndexOf(u'"');
    if (quote < 0)
        return false;
    const QStringView begun = record.endsWith(delimiter) ? record.chopped(1) : record;
    return record[quote - 1] == delimiter || begun.count(delimiter) < fields - 1;
}

/// Whether the records hold another passing of the same car.
bool hasPassed(const QStringList &records, const QString &passing, QChar delimiter)
{
    const qsizetype number = passing.indexOf(delimiter) + 1;
    const QString begin = passing.left(passing.indexOf(delimiter, number) + 1);
    return std::ranges::any_of(records, [&](const QString &it) { return it.startsWith(begin); });
}

/// Some servers tell the grid first, then where the cars are.
void leaveLatestResults(QStringList &records, QChar delimiter)
{
    QSet<QString> told;
    for (qsizetype at = records.size(); at-- > 0;) {
        FieldReader fields(records[at], delimiter);
        const QString name = fields.next().toString();
        if (name != u"$G" && name != u"$H")
            continue;
        fields.skip(1);
        const QString result = name + fields.next().toString();
        if (told.contains(result))
            records.removeAt(at);
        told.insert(result);
    }
}

} // namespace

struct TRMON::RecordType
{
    QStringView name;
    Filter box; ///< switches it off; FilterCount = none does
    void (TRMON::*decode)(const QString &packet);
    int fields = 0; ///< at least, where a missing one would pass for a value
};

const TRMON::RecordType *TRMON::recordType(QStringView name)
{
    static constexpr RecordType types[] = {
        {u"$A", FilterNames, &TRMON::DecodeNames},
        {u"$B", FilterRun, &TRMON::DecodeRunDescription},
        {u"$C", FilterClasses, &TRMON::DecodeClassDescription},
        {u"$COMP", FilterCompetitorInfo, &TRMON::DecodeCompetitorInfo},
        {u"$D", FilterResults, &TRMON::DecodeResultInfo, 11},
        {u"$E", FilterSettings, &TRMON::DecodeSettings},
        {u"$F", FilterHeartbeat, &TRMON::DecodeHeartbeat, 6},
        {u"$G", FilterRace, &TRMON::DecodeRaceInfo, 5},
        {u"$H", FilterPractice, &TRMON::DecodePracticeInfo, 5},
        {u"$I", FilterInit, &TRMON::DecodeInitRecord},
        {u"$J", FilterPassings, &TRMON::DecodePassing, 4},
        {u"$JQ", FilterPassings, &TRMON::DecodeQualifyingPassing, 7},
        {u"$L", FilterCount, &TRMON::getLineCrossing},
        {u"$Q", FilterPractice, &TRMON::DecodeQualifyingInfo, 7},
        {u"$T", FilterTrack, &TRMON::getTrackInfo},
    };
    for (const RecordType &type : types)
        if (type.name == name)
            return &type;
    return nullptr;
}

void TRMON::ProcessInput(QByteArrayView line)
{
    SessionRecord.TimeUnitFactor = 1;
    SessionRecord.Decimals = 3;
    followTimeUnits();

    // In front of the last record of a line stands noise, or a record that was cut off.
    QString packet = fromAnsi(line.trimmed());
    qsizetype start = packet.lastIndexOf(u'$');
    while (start > 0 && !recordType(nameOf(QStringView(packet).mid(start))))
        start = packet.lastIndexOf(u'$', start - 1);
    if (start > 0)
        packet.remove(0, start);

    if (packet.size() < 2)
        News.announcement = u"malformed packet:"_qs + packet;
    else
        decode(packet);
    if (TrackRecord.TimeLines.isEmpty())
        InitSessionDefaults();
}

void TRMON::decode(const QString &packet)
{
    ++incount;
    const QStringView name = nameOf(packet);
    const RecordType *type = recordType(name);
    if (!type)
        return;
    // The record itself tells which separator the feed uses.
    if (name.size() < packet.size() && packet[name.size()] != m_delimiter) {
        InputFilters[TabDelimiter].checked = packet[name.size()] == u'\t';
        ToggleFilters(TabDelimiter);
    }
    const bool skipped = SkipRecords && tellsOfLaps(type->box);
    if (skipped || (type->box != FilterCount && !InputFilters[type->box].checked))
        return;

    take(*type, packet);
    if (!News.announcement.isEmpty())
        News.announcement = SessionRecord.TimeOfDayText + u" - "_qs + News.announcement.trimmed();
}

void TRMON::take(const RecordType &type, const QString &packet)
{
    // A first run has nothing to be mixed up with: only its results wait for the heartbeat.
    const bool isFirst = m_opening && isOpeningOfFirstRun();
    const bool isResult = type.box == FilterRace || type.box == FilterPractice;
    const bool isLive =
        type.box == FilterHeartbeat || type.box == FilterPassings || type.box == FilterCount;
    if (isFirst && type.box == FilterHeartbeat && m_opening->records.isEmpty()
        && !m_opening->beginsWithClock) {
        m_opening->beginsWithClock = true;
    } else if (m_opening && type.box != FilterRun && type.box != FilterInit
               && (!isFirst || isResult || isLive)) {
        // The first passings may come before the heartbeat, which tells where the clock stands.
        // After a while, or when a car comes round again, it is clear that the server sends none.
        if (m_opening->records.isEmpty())
            m_opening->since = now();
        const bool isSilent = isFirst
            && (now() - m_opening->since > LongestWait
                || (type.box == FilterPassings
                    && hasPassed(m_opening->records, packet, m_delimiter)));
        m_opening->records += packet;
        const bool isOver = type.box == FilterHeartbeat
            ? isFirst || std::exchange(m_opening->hasHeartbeat, true) || m_opening->isRunTold
            : isSilent;
        if (isOver || m_opening->records.size() == LongestOpening)
            endOpening();
        return;
    }
    if (!setAside(type, packet))
        decodeRecord(type, packet);
    if (type.box != FilterRun || std::exchange(m_isPutOff, false))
        return;
    if (RunNr != SameSession && !m_isToldAgain)
        decodeKeptRecords();
    if (!m_opening)
        return;
    m_opening->isRunTold = true;
    if (m_opening->hasHeartbeat)
        endOpening();
}

void TRMON::connectionBegins()
{
    m_opening.reset();
    if (!InputFilters[FilterHeartbeat].checked)
        return; // nothing would end it
    m_opening = Opening{};
    // Where no clock was told the name alone tells whether the run is the same.
    m_opening->hasHeartbeat = !CompetitorList.isEmpty() && SessionRecord.CurrentDateTime <= 0;
}

void TRMON::serverChanges()
{
    followFeed();
    connectionBegins();
}

bool TRMON::opensWithGrid() const
{
    NextRun grid;
    const auto isHeartbeat = [](const QString &record) { return record.startsWith(u"$F"); };
    return m_opening && !std::ranges::all_of(m_opening->records, isHeartbeat)
        && std::ranges::all_of(m_opening->records, [&](const QString &record) {
               return isHeartbeat(record) || grid.keep(record, m_delimiter, true);
           });
}

bool TRMON::isOpeningOfFirstRun() const
{
    return m_opening->beginsWithClock
        || (!m_opening->hasHeartbeat && SessionRecord.CurrentDateTime <= 0);
}

void TRMON::endOpening()
{
    const bool isFirst = isOpeningOfFirstRun();
    const QStringList records = std::exchange(m_opening, {})->records;
    // The heartbeat comes first: it may be that of the past, or of the next run.
    QStringList heartbeats, others;
    for (const QString &record : records)
        (record.startsWith(u"$F") ? heartbeats : others) += record;
    for (const QString &record : heartbeats)
        take(*recordType(nameOf(record)), record);
    if (isFirst)
        joinLate(others, heartbeats.isEmpty());
    for (const QString &record : others)
        take(*recordType(nameOf(record)), record);
}

/// Before the first results of a run that may be over. They come by place, which some servers don't
/// keep to.
void TRMON::joinLate(QStringList &records, bool isRunning)
{
    const auto placeIn = [this, kind = isRace() ? u"$G"_qs : u"$H"_qs](const QString &record) {
        FieldReader fields(record, m_delimiter);
        qint32 place = 0;
        return fields.next() == kind && fields.nextInteger(place)
            ? place
            : std::numeric_limits<qint32>::max();
    };
    const auto hasLaps = [this](const QString &record) {
        FieldReader fields(record, m_delimiter);
        qint32 laps = 0;
        const bool isResult = fields.next() == u"$G";
        fields.skip(2);
        return isResult && fields.nextInteger(laps) && laps > 0;
    };
    leaveLatestResults(records, m_delimiter);
    std::ranges::stable_sort(records, {}, placeIn);
    TSessionInfo &session = SessionRecord;
    if (!isRace() || !isFlag(session.TrackStatus, u"U") || std::ranges::none_of(records, hasLaps))
        return;
    if (!isRunning)
        session.TrackStatus = u"C"_qs;
    session.SessionStatus = isRunning ? u"In Progress"_qs : u"Finished"_qs;
}

void TRMON::decodeKeptRecords()
{
    m_followsInit = m_isInitMissing = m_isToldAgain = false;
    if (!FeedIsReplayed && std::abs(now() - m_initDate) < 2) // else the days aren't ours
        m_initDate = 0; // it is this run's
    for (const QString &record : m_nextRun.take())
        decodeRecord(*recordType(nameOf(record)), record);
}

void TRMON::decodeRecord(const RecordType &type, const QString &packet)
{
    m_isBad = isCutOff(packet, m_delimiter, type.fields);
    if (!m_isBad && !guarded("ProcessInput", [&] { (this->*type.decode)(packet); }))
        m_isBad = true;
    if (m_isBad) {
        ++errorcount;
        m_errorLog.write(packet);
    } else {
        m_entries.keep(packet, m_delimiter, false);
    }
}

bool TRMON::setAside(const RecordType &type, const QString &packet)
{
    if (LastRunPacket.isEmpty()
        || CompetitorList.isEmpty()) // the user may have cleared the session
        m_awaitsNextRun = false;
    if (type.box == FilterRun || type.box == FilterHeartbeat || type.box == FilterInit)
        return false;
    const bool isResult = type.box == FilterRace || type.box == FilterPractice;
    const ToldLaps laps = type.box == FilterRace ? lapsIn(packet) : ToldLaps();
    const bool isOverridden = InputFilters[OverrideSession].checked;
    if (laps.told == 0 && laps.known > 0 && m_hadRun && RunNr != SameSession && !isOverridden
        && !m_followsInit && !m_retelling.isUnderWay())
        m_followsInit = m_isInitMissing = true;
    if (RunNr == SameSession && !isOverridden) {
        m_nextRun.keep(packet, m_delimiter, m_awaitsNextRun || !hasFinishedRun());
        if (m_awaitsNextRun)
            return true;
        m_isCorrected |= isResult && isCold(SessionRecord.TrackStatus);
    } else if ((m_followsInit || m_isToldAgain) && !m_retelling.isUnderWay()) {
        const bool isOver = mayBeOver();
        if (m_nextRun.keep(packet, m_delimiter, isOver || hasResults()))
            return isOver || isResult;
        const bool isCrossing = type.box == FilterPassings || type.box == FilterCount;
        if (isCrossing && isOver && !isFlag(SessionRecord.TrackStatus, u"K"))
            return true; // on the way to the grid
        const bool areLapsBack = laps.told > 0 && laps.told >= laps.known;
        if (areLapsBack || !isFieldSetBack())
            decodeKeptRecords(); // it is the same run
        else if (!beginNextRun())
            return true;
    }
    if (!m_retelling.isUnderWay())
        return false;
    FieldReader fields(packet, m_delimiter);
    fields.skip(isResult ? 2 : 1);
    return !(isResult || type.box == FilterPassings)
        || !m_setBack.contains(fields.next().toString());
}

void TRMON::InitSessionDefaults()
{
    TSessionInfo &session = SessionRecord;
    if (session.TrackStatus.isEmpty()) {
        session.SessionStatus = u"Waiting to Begin"_qs;
        session.TrackStatus = u"UNFLAGGED"_qs;
        session.ElapsedSeconds = 0;
        session.RaceTimeText = u"0"_qs;
        session.LeaderLaps = 0;
    }
    if (session.SessionCode.isEmpty()) {
        session.SessionCode = u"RMON"_qs;
        session.RunName = u"Unknown"_qs;
        session.RunType = u"U"_qs;
    }
    if (InputFilters[LapRank].checked)
        session.RunType = u"R"_qs;

    // Until the feed describes the track, it has the control line and one section.
    TTrackData &track = TrackRecord;
    if (!track.Sections.isEmpty())
        return;
    track.TrackInfoText.clear();
    track.SectionCount = track.LapSectionCount = track.SplitSectionCount = 1;
    track.TrapCount = 0;
    if (session.TrackLength > 0)
        track.TrackLength = session.TrackLength;
    if (track.ControlLine.isEmpty())
        track.ControlLine = u"SF"_qs;
    track.TimeLines.resize(1);
    track.TimeLines[0].Name = track.ControlLine;
    track.TimeLines[0].Distance = 0;
    TSectionData &lap = track.Sections.append();
    lap.Name = u"LAP"_qs;
    lap.StartLine = lap.EndLine = track.ControlLine;
    lap.Length = track.TrackLength;
    TrackLinesChanged();
}

void TRMON::UpdateElapsedTime()
{
    const double start = SessionRecord.StartDateTime;
    if (start <= 0)
        return;
    for (TCompetitorInfo &car : CompetitorList) {
        const double days = car.Location.LastCrossingDateTime - start;
        if (car.Location.LastCrossingDateTime <= 0 || days >= 365)
            continue;
        const double elapsed = std::round(days * SecondsPerDay * unitsPerSecond());
        if (std::abs(elapsed) > std::numeric_limits<qint32>::max()) {
            News.announcement = u"Error UpdateElapsedTime: "_qs + car.Number;
            continue;
        }
        car.Location.LastCrossingTime = qint32(elapsed);
        if (elapsed < 0)
            car.CurrentLap = 0;
        if (car.Laps < 1 && car.LastLapTime < 1 && car.CurrentLap > 1)
            car.CurrentLap = 1;
        if (elapsed >= 0 && car.CurrentLap <= 0)
            car.CurrentLap = 1;
    }
    MarkChanged(Derived::TrackAndPitOrders);
    MarkChanged(Derived::TrackProgress);
}
