#include "RMonDecoder.h"

#include "AnsiText.h"
#include "Derived.h"
#include "FieldReader.h"
#include "Guarded.h"
#include "Model.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "Track.h"
#include "Vocabulary.h"

#include <cmath>
#include <limits>

namespace {

/// "$" and the letters up to the first separator.
QStringView nameOf(QStringView record)
{
    const auto end =
        std::find_if(record.begin(), record.end(), [](QChar c) { return c == u',' || c == u'\t'; });
    return record.left(end - record.begin());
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

// The result codes of the records, from what their handlers return

template <auto Decode, int Code>
int fixed(TRMON &decoder, const QString &packet)
{
    (decoder.*Decode)(packet);
    return Code;
}

int ofCar(int index)
{
    return index < 0 ? 2 : 100 + index;
}

template <auto Decode>
int result(TRMON &decoder, const QString &packet)
{
    return ofCar((decoder.*Decode)(packet));
}

template <auto Decode>
int raceInfo(TRMON &decoder, const QString &packet)
{
    const int index = (decoder.*Decode)(packet);
    return isRace() ? ofCar(index) : index;
}

template <auto Decode, bool EndsLap>
int bestLap(TRMON &decoder, const QString &packet)
{
    const int index = (decoder.*Decode)(packet);
    PositionsChanged = true;
    LapsChanged |= EndsLap;
    return isRace() ? index : ofCar(index);
}

template <auto Decode>
int passing(TRMON &decoder, const QString &packet)
{
    decoder.PassedCar = (decoder.*Decode)(packet);
    return 2;
}

template <auto Decode>
int crossing(TRMON &decoder, const QString &packet)
{
    return 1000 + (decoder.*Decode)(packet);
}

} // namespace

struct TRMON::RecordType
{
    QStringView name;
    Filter box; ///< switches it off; FilterCount = none does
    int (*decode)(TRMON &decoder, const QString &packet);
    int fields = 0; ///< at least, where a missing one would pass for a value
};

const TRMON::RecordType *TRMON::recordType(QStringView name)
{
    static constexpr RecordType types[] = {
        {u"$A", FilterNames, fixed<&TRMON::DecodeNames, 1>},
        {u"$B", FilterRun, fixed<&TRMON::DecodeRunDescription, 0>},
        {u"$C", FilterClasses, fixed<&TRMON::DecodeClassDescription, 4>},
        {u"$COMP", FilterCompetitorInfo, fixed<&TRMON::DecodeCompetitorInfo, 1>},
        {u"$D", FilterResults, result<&TRMON::DecodeResultInfo>, 11},
        {u"$E", FilterSettings, fixed<&TRMON::DecodeSettings, 0>},
        {u"$F", FilterHeartbeat, fixed<&TRMON::DecodeHeartbeat, 0>, 6},
        {u"$G", FilterRace, raceInfo<&TRMON::DecodeRaceInfo>, 5},
        {u"$H", FilterPractice, bestLap<&TRMON::DecodePracticeInfo, false>, 5},
        {u"$I", FilterInit, fixed<&TRMON::DecodeInitRecord, 9>},
        {u"$J", FilterPassings, passing<&TRMON::DecodePassing>, 4},
        {u"$JQ", FilterPassings, passing<&TRMON::DecodeQualifyingPassing>, 7},
        {u"$L", FilterCount, crossing<&TRMON::getLineCrossing>},
        {u"$Q", FilterPractice, bestLap<&TRMON::DecodeQualifyingInfo, true>},
        {u"$T", FilterTrack, fixed<&TRMON::getTrackInfo, 2>},
    };
    for (const RecordType &type : types)
        if (type.name == name)
            return &type;
    return nullptr;
}

int TRMON::ProcessInput(QByteArrayView line)
{
    SessionRecord.TimeUnitFactor = 1;
    SessionRecord.Decimals = 3;

    // In front of the last record of a line stands noise, or a record that was cut off.
    QString packet = fromAnsi(line.trimmed());
    qsizetype start = packet.lastIndexOf(u'$');
    while (start > 0 && !recordType(nameOf(QStringView(packet).mid(start))))
        start = packet.lastIndexOf(u'$', start - 1);
    if (start > 0)
        packet.remove(0, start);

    int code = -1;
    if (packet.size() < 2)
        StatsMessage = u"malformed packet:"_qs + packet;
    else
        code = decode(packet);
    if (TrackRecord.TrackLength > 0 && TrackRecord.TimeLines.isEmpty())
        InitSessionDefaults();
    return code;
}

int TRMON::decode(const QString &packet)
{
    ++incount;
    StatsMessage.clear();
    Commentary.clear();
    const QStringView name = nameOf(packet);
    const RecordType *type = recordType(name);
    if (!type)
        return 0;
    // The record itself tells which separator the feed uses.
    if (name.size() < packet.size() && packet[name.size()] != m_delimiter) {
        InputFilters[TabDelimiter].checked = packet[name.size()] == u'\t';
        ToggleFilters(TabDelimiter);
    }
    const bool skipped = SkipRecords && type->box != FilterClasses && type->box != FilterHeartbeat;
    if (skipped || (type->box != FilterCount && !InputFilters[type->box].checked))
        return 0;

    const int code = isSetAside(*type, packet) ? 0 : decodeRecord(*type, packet);
    if (!StatsMessage.isEmpty())
        StatsMessage.prepend(SessionRecord.TimeOfDayText + u" - "_qs);
    if (type->box == FilterRun && RunNr != SameSession)
        decodeKeptRecords();
    return code;
}

void TRMON::decodeKeptRecords()
{
    m_followsInit = false;
    for (const QString &record : m_nextRun.take())
        decodeRecord(*recordType(nameOf(record)), record);
}

int TRMON::decodeRecord(const RecordType &type, const QString &packet)
{
    int code = 0;
    m_isBad = isCutOff(packet, m_delimiter, type.fields);
    if (!m_isBad && !guarded("ProcessInput", [&] { code = type.decode(*this, packet); }))
        m_isBad = true;
    if (m_isBad) {
        ++errorcount;
        m_errorLog.write(packet);
    }
    return code;
}

bool TRMON::isSetAside(const RecordType &type, const QString &packet)
{
    if (LastRunPacket.isEmpty()
        || CompetitorList.isEmpty()) // the user may have cleared the session
        m_awaitsNextRun = false;
    if (type.box == FilterRun || type.box == FilterHeartbeat || type.box == FilterInit)
        return false;
    const bool isResult = type.box == FilterRace || type.box == FilterPractice;
    if (RunNr == SameSession && !InputFilters[OverrideSession].checked) {
        m_nextRun.keep(packet, m_delimiter, m_awaitsNextRun || !hasFinishedRun());
        if (m_awaitsNextRun)
            return true;
        m_isCorrected |= isResult && isCold(SessionRecord.TrackStatus);
    } else if (m_followsInit && !m_retelling.isUnderWay()) {
        const bool isOver = isFlag(SessionRecord.TrackStatus, u"KC");
        if (m_nextRun.keep(packet, m_delimiter, isOver))
            return isOver;
        decodeKeptRecords(); // it is the same run
    }
    if (!m_retelling.isUnderWay())
        return false;
    FieldReader fields(packet, m_delimiter);
    fields.skip(isResult ? 2 : 1);
    return !(isResult || type.box == FilterPassings)
        || !m_setBack.contains(fields.next().toString());
}

void TRMON::forgetFeed()
{
    RunNr = m_initDate = 0;
    m_hadRun = m_awaitsNextRun = m_isCorrected = false;
    m_nextRun.clear();
    m_corrections.clear();
    m_setBack.clear();
    m_retelling = {};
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

    // Until the feed describes the track, it has one line and one section.
    TTrackData &track = TrackRecord;
    if (!track.Sections.isEmpty())
        return;
    track.TrackInfoText.clear();
    track.SectionCount = 1;
    track.LapSectionCount = track.TrapCount = track.SplitSectionCount = 0;
    if (session.TrackLength > 0)
        track.TrackLength = session.TrackLength;
    track.TimeLines.resize(1);
    track.TimeLines[0].Name = u"T1"_qs;
    track.TimeLines[0].Distance = 0;
    TSectionData &lap = track.Sections.append();
    lap.Name = u"LAP"_qs;
    lap.StartLine = lap.EndLine = u"T1"_qs;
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
            StatsMessage = u"Error UpdateElapsedTime: "_qs + car.Number;
            continue;
        }
        car.Location.LastCrossingTime = qint32(elapsed);
        if (elapsed < 0)
            car.CurrentLap = 0;
        if (car.LastLapTime < 1 && car.CurrentLap > 1)
            car.CurrentLap = 1;
        if (elapsed >= 0 && car.CurrentLap <= 0)
            car.CurrentLap = 1;
    }
    MarkChanged(Derived::TrackAndPitOrders);
    MarkChanged(Derived::TrackProgress);
}
