#include "TimeGearDecoder.h"

#include "AnsiText.h"
#include "DebugLog.h"
#include "Guarded.h"
#include "LineBuffer.h"
#include "Model.h"
#include "Numbers.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TimeGearFields.h"

#include <stdexcept>

namespace {

constexpr int ShortestPacket = 8;
/// With so much waiting, telemetry is left out: it can come faster than it is decoded.
constexpr qsizetype TelemetryBacklog = 100000;

/// Where the next record begins: "$", its letter and a separator; -1 = nowhere.
qsizetype findRecord(QStringView line, qsizetype from)
{
    qsizetype start = line.indexOf(u'$', from);
    while (start >= 0
           && !(start + 2 < line.size() && line[start + 1].isLetter()
                && line[start + 2] == TimeGearSeparator))
        start = line.indexOf(u'$', start + 1);
    return start;
}

/// With a session filter only its sessions are decoded.
bool passesFilter(const QString &packet)
{
    const QChar letter = packet[1];
    if (SessionFilter.isEmpty() || !QStringView(u"ACDEFILNORSTUVXQ").contains(letter))
        return true;
    if (letter == u'Q' && SessionRecord.RunType != u"Q")
        return false;
    TimeGearFields fields(packet);
    fields.skip(3);
    return passesSessionFilter(fields.next());
}

// The result codes of the records, from what their handlers return

template <auto Decode, int Code>
int fixed(TTimeGear &decoder, const QString &packet)
{
    (decoder.*Decode)(packet);
    return Code;
}

template <auto Decode>
int result(TTimeGear &decoder, const QString &packet)
{
    return (decoder.*Decode)(packet);
}

template <auto Decode>
int crossing(TTimeGear &decoder, const QString &packet)
{
    const int index = (decoder.*Decode)(packet);
    AnnouncementText = decoder.StatsMessage;
    return 1000 + index;
}

/// The start of the session is found from the sections, so they are needed until then.
template <auto Decode>
int section(TTimeGear &decoder, const QString &packet)
{
    if (!decoder.InputFilters[TTimeGear::FilterSection].checked && SessionRecord.StartTimeOfDay > 0)
        return 0;
    (decoder.*Decode)(packet);
    return 4;
}

template <auto Decode>
int distances(TTimeGear &decoder, const QString &packet)
{
    return isCold(SessionRecord.TrackStatus) ? 0 : (decoder.*Decode)(packet);
}

template <auto Decode>
int telemetry(TTimeGear &decoder, const QString &packet)
{
    if (InputBuffer.unread() < TelemetryBacklog) {
        (decoder.*Decode)(packet);
        decoder.HasTelemetry = true;
    }
    return -10;
}

/// Other records tell the same.
int ignore(TTimeGear &, const QString &)
{
    return 0;
}

} // namespace

struct TTimeGear::RecordType
{
    char16_t letter;
    Filter box; ///< switches it off; FilterCount = none does
    int (*decode)(TTimeGear &decoder, const QString &packet);
    int failed = -1; ///< the result code of a bad record
    bool always = false; ///< also while SkipRecords is set
};

const TTimeGear::RecordType *TTimeGear::recordType(QChar letter)
{
    static constexpr RecordType types[] = {
        {u'A', FilterAnnouncement, fixed<&TTimeGear::DecodeAnnouncement, 5>, 5},
        {u'B', FilterBiometric, fixed<&TTimeGear::DecodeBiometric, 0>, 0},
        {u'C', FilterCompletedLap, result<&TTimeGear::DecodeCompletedLap>},
        {u'D', FilterDeleteLap, fixed<&TTimeGear::DecodeDeleteLap, 0>},
        {u'E', FilterEntry, fixed<&TTimeGear::DecodeEntry, 1>},
        {u'F', FilterFlag, fixed<&TTimeGear::DecodeFlag, 0>},
        {u'G', FilterPitStopTime, ignore, 0, true},
        {u'H', FilterHeartbeat, fixed<&TTimeGear::DecodeHeartbeat, 0>, -1, true},
        {u'I', FilterInvalidLap, fixed<&TTimeGear::DecodeInvalidLap, 0>},
        {u'L', FilterLineCrossing, crossing<&TTimeGear::DecodeLineCrossing>},
        {u'M', FilterMessage, result<&TTimeGear::DecodeRaceControlMessage>},
        {u'N', FilterNewLeader, ignore},
        {u'O', FilterSeriesOverall, result<&TTimeGear::DecodeSeriesOverall>},
        {u'P', FilterTelemetry, telemetry<&TTimeGear::DecodeTelemetry>},
        {u'Q', FilterSeriesQualifying, result<&TTimeGear::DecodeSeriesQualifying>},
        {u'R', FilterRun, fixed<&TTimeGear::DecodeRunInfo, 0>},
        {u'S', FilterCount, section<&TTimeGear::DecodeSection>, 4},
        {u'T', FilterTrack, fixed<&TTimeGear::DecodeTrackInfo, 0>},
        {u'U', FilterTimelineDistances, distances<&TTimeGear::DecodeTimelineDistances>},
        {u'V', FilterVersion, fixed<&TTimeGear::DecodeVersion, 0>},
        {u'W', FilterCount, fixed<&TTimeGear::DecodeWeather, 6>},
        {u'X', FilterSeriesHeartbeat, result<&TTimeGear::DecodeSeriesHeartbeat>},
        {u'Y', FilterCount, fixed<&TTimeGear::DecodeCarValue, 0>, 0, true},
    };
    for (const RecordType &type : types)
        if (type.letter == letter)
            return &type;
    return nullptr;
}

int TTimeGear::ProcessInput(QByteArrayView line)
{
    // Where a line end was lost, more than one record stands in a line.
    const QString text = fromAnsi(line.trimmed());
    int code = -1;
    qsizetype start = findRecord(text, 0);
    while (start >= 0) {
        const bool isTelemetry = text[start + 1] == u'P'; // it may hold anything
        const qsizetype next = isTelemetry ? -1 : findRecord(text, start + 1);
        const QString packet = text.mid(start, next < 0 ? -1 : next - start);
        if (packet.size() >= ShortestPacket)
            code = decode(packet);
        start = next;
    }
    return code;
}

void TTimeGear::setTimeUnits()
{
    const bool tenths = InputFilters[TenthsOfMilliseconds].checked;
    SessionRecord.TimeUnitFactor = tenths ? 10 : 1;
    SessionRecord.Decimals = tenths ? 4 : 3;
}

int TTimeGear::decode(const QString &packet)
{
    setTimeUnits(); // the other decoder has its own
    ++incount;
    ++PacketCount;
    StatsMessage.clear();
    Commentary.clear();
    LastPacket.clear();
    if (!passesFilter(packet))
        return 0;
    const RecordType *type = recordType(packet[1]);
    if (!type) {
        AnnouncementText += u" Invalid Message:"_qs + packet;
        return 0;
    }
    if ((SkipRecords && !type->always)
        || (type->box != FilterCount && !InputFilters[type->box].checked))
        return 0;
    if (m_retelling.isUnderWay() && type->box != FilterHeartbeat && type->box != FilterRun)
        return 0;

    LastPacket = packet;
    int code = type->failed;
    if (!guarded("ProcessInput", [&] { code = type->decode(*this, packet); })) {
        ++errorcount;
        AnnouncementText.clear();
        DebugLog.write(packet);
    }
    return code;
}

bool TTimeGear::toFeedInt(QStringView text, qint32 &value) const
{
    return ProtocolVersion < u"1.5.3" ? toHexInteger(text, value) : toInteger(text, value);
}

qint32 TTimeGear::ParseFeedInt(QStringView text) const
{
    qint32 value = 0;
    if (!toFeedInt(text, value))
        throw std::invalid_argument("no number: " + text.toString().toStdString());
    return value;
}

void TTimeGear::DecodeVersion(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(4);
    const QString release = fields.next().toString();
    SoftwareVersion = release + u'.' + fields.next().toString();
    fields.next();
    ProtocolVersion = fields.next().toString();
}
