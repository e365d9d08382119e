#include "TimeGearDecoder.h"

#include "AnsiText.h"
#include "DebugLog.h"
#include "Guarded.h"
#include "Model.h"
#include "Numbers.h"
#include "ReferenceLaps.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TimeGearFields.h"
#include "Vocabulary.h"

#include <QVersionNumber>

#include <stdexcept>

namespace {

constexpr int ShortestPacket = 8;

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
    if (letter == u'Q' && !isQualifying())
        return false;
    TimeGearFields fields(packet);
    fields.skip(3);
    return passesSessionFilter(fields.next());
}

} // namespace

struct TTimeGear::RecordType
{
    char16_t letter;
    Filter box; ///< switches it off; FilterCount = none does
    void (TTimeGear::*decode)(const QString &packet); ///< null: other records tell the same
    bool always = false; ///< also while SkipRecords is set
};

const TTimeGear::RecordType *TTimeGear::recordType(QChar letter)
{
    static constexpr RecordType types[] = {
        {u'A', FilterAnnouncement, &TTimeGear::DecodeAnnouncement},
        {u'B', FilterBiometric, &TTimeGear::DecodeBiometric},
        {u'C', FilterCompletedLap, &TTimeGear::DecodeCompletedLap},
        {u'D', FilterDeleteLap, &TTimeGear::DecodeDeleteLap},
        {u'E', FilterEntry, &TTimeGear::DecodeEntry, true},
        {u'F', FilterFlag, &TTimeGear::DecodeFlag},
        {u'G', FilterPitStopTime, nullptr, true},
        {u'H', FilterHeartbeat, &TTimeGear::DecodeHeartbeat, true},
        {u'I', FilterInvalidLap, &TTimeGear::DecodeInvalidLap},
        {u'L', FilterLineCrossing, &TTimeGear::DecodeLineCrossing},
        {u'M', FilterMessage, &TTimeGear::DecodeRaceControlMessage},
        {u'N', FilterNewLeader, nullptr},
        {u'O', FilterSeriesOverall, &TTimeGear::DecodeSeriesOverall},
        {u'P', FilterTelemetry, &TTimeGear::DecodeTelemetry},
        {u'Q', FilterSeriesQualifying, &TTimeGear::DecodeSeriesQualifying},
        {u'R', FilterRun, &TTimeGear::DecodeRunInfo, true},
        {u'S', FilterCount, &TTimeGear::DecodeSection},
        {u'T', FilterTrack, &TTimeGear::DecodeTrackInfo, true},
        {u'U', FilterTimelineDistances, &TTimeGear::DecodeTimelineDistances, true},
        {u'V', FilterVersion, &TTimeGear::DecodeVersion, true},
        {u'W', FilterCount, &TTimeGear::DecodeWeather},
        {u'X', FilterSeriesHeartbeat, &TTimeGear::DecodeSeriesHeartbeat},
        {u'Y', FilterCount, &TTimeGear::DecodeCarValue, true},
    };
    for (const RecordType &type : types)
        if (type.letter == letter)
            return &type;
    return nullptr;
}

void TTimeGear::ProcessInput(QByteArrayView line)
{
    // Where a line end was lost, more than one record stands in a line.
    const QString text = fromAnsi(line.trimmed());
    qsizetype start = findRecord(text, 0);
    while (start >= 0) {
        const bool isTelemetry = text[start + 1] == u'P'; // it may hold anything
        const qsizetype next = isTelemetry ? -1 : findRecord(text, start + 1);
        const QString packet = text.mid(start, next < 0 ? -1 : next - start);
        if (packet.size() >= ShortestPacket)
            decode(packet);
        start = next;
    }
}

void TTimeGear::setTimeUnits()
{
    const bool tenths = InputFilters[TenthsOfMilliseconds].checked;
    SessionRecord.TimeUnitFactor = tenths ? 10 : 1;
    SessionRecord.Decimals = tenths ? 4 : 3;
    followTimeUnits();
}

bool TTimeGear::isTrackOfUser(const QString &packet)
{
    return packet[1] == u'T' && !TrackDefinitionOverride.isEmpty()
        && packet == fromAnsi(QByteArrayView(TrackDefinitionOverride).trimmed());
}

void TTimeGear::decode(const QString &packet)
{
    setTimeUnits(); // the other decoder has its own
    ++incount;
    ++PacketCount;
    LastPacket.clear();
    const bool isOfAnyRun = isTrackOfUser(packet);
    if (!isOfAnyRun && !passesFilter(packet))
        return;
    const RecordType *type = recordType(packet[1]);
    if (!type) {
        News.status += u"Invalid Message:"_qs + packet;
        return;
    }
    if ((SkipRecords && !type->always)
        || (type->box != FilterCount && !InputFilters[type->box].checked))
        return;
    if (m_retelling.isUnderWay() && type->box != FilterHeartbeat && type->box != FilterRun)
        return;

    if (!isOfAnyRun && QStringView(u"EFTU").contains(type->letter) && isOfNextRun(packet))
        return keepForNextRun(packet);
    if (type->letter == u'C' && isSetBack(packet))
        return;

    LastPacket = packet;
    if (type->decode && !guarded("ProcessInput", [&] { (this->*type->decode)(packet); })) {
        ++errorcount;
        DebugLog.write(packet);
    }
}

bool TTimeGear::toFeedInt(QStringView text, qint32 &value) const
{
    static const QVersionNumber firstDecimal(1, 5, 3);
    return QVersionNumber::fromString(ProtocolVersion) < firstDecimal ? toHexInteger(text, value)
                                                                      : toInteger(text, value);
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
