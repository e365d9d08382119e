#pragma once

#include "CompetitorRecords.h"
#include "DateTimes.h"
#include "FeedDecoder.h"
#include "Retelling.h"

#include <QHash>
#include <QMap>
#include <QSet>
#include <QStringList>

#include <array>
#include <optional>

/// What the decoder remembers of a feed.
class TimeGearMemory
{
public:
    DateTime LastSeriesTime = 0; ///< computer's clock at the last "$Q" or "$O"
    DateTime LastHeartbeatTime = 0; ///< at the last "$H"
    DateTime LastSeriesHeartbeatTime = 0; ///< at the last "$X"
    QString LastHeartbeatElapsed;
    bool HasMLP = false; ///< the feed has "$H"
    bool HasRP = false; ///< the feed has "$X"
    bool HasTelemetry = false; ///< the feed has "$P"
    QString SoftwareVersion;
    QString ProtocolVersion;

protected:
    Retelling m_retelling;
    QSet<PooledText> m_toldSections; ///< that "$S" has told of
    DateTime m_lastSeriesClock = 0; ///< when "$X" last set the time of day
    /// Whom the entries named last, by number and transponder.
    QHash<std::pair<QString, qint32>, QString> m_drivers;
    std::optional<qint32> m_start; ///< seconds since 1970 at which the run begins, by its "$R"
    QStringList m_nextRun; ///< its entries and track, told before its "$R"
    QString m_run; ///< the latest "$R"
    QMap<QString, QString> m_entries; ///< the latest "$E" of each car
    /// By car the "$C" since the last heartbeat that take all its laps back.
    QMap<int, QString> m_setBack;
    int m_idleBeats = 0; ///< in a row without flag and time, in the middle of a race
    int m_foreignBeats = 0; ///< heartbeats in a row that name another run than "$R" did
    double m_clockLag = 0; ///< seconds from the session's clock to the time of day
    bool m_isFlagNew = false; ///< since the last "$H"
};

/// Decodes TimeGear records: "$A" to "$Y", fields separated by the byte 0xA6, most numbers
/// hexadecimal.
class TTimeGear : public FeedDecoder, public TimeGearMemory
{
public:
    /// Switches for record types and options, kept in the section "TimeGear" of the settings.
    enum Filter {
        FilterAnnouncement,
        FilterBiometric,
        FilterCompletedLap,
        FilterEntry,
        FilterFlag,
        FilterHeartbeat,
        FilterInvalidLap,
        FilterLineCrossing,
        FilterNewLeader,
        FilterSeriesOverall,
        FilterTelemetry,
        FilterSeriesQualifying,
        FilterRun,
        FilterSection,
        FilterTrack,
        FilterVersion,
        FilterSeriesHeartbeat,
        TenthsOfMilliseconds,
        UseAltName,
        OverrideSession,
        MonitorTimelines,
        GroupLines,
        FilterDeleteLap,
        FilterMessage,
        FilterTimelineDistances,
        FilterPitStopTime,
        FilterCount
    };
    struct FilterBox
    {
        const char *caption;
        bool checked;
    };

    TTimeGear();

    void CreateFilters(); ///< reads the settings
    void SaveSettings();
    void ProcessInput(QByteArrayView line) override;
    /// Time lines without a crossing since then (a time of day in time units) have missed one more
    /// passage; those that miss too many are taken out of the sections.
    void ValidateTimelines(qint32 Since);
    /// A number of the series records: decimal from protocol 1.5.3 on. A text that is none leaves
    /// the value alone and gives false.
    bool toFeedInt(QStringView text, qint32 &value) const;
    void serverChanges() override { followFeed(); }
    void sessionReplaced(const LineBuffer &waiting) override;
    bool isRetelling() const { return m_retelling.isUnderWay(); }
    /// Another feed follows; what is remembered of this one.
    TimeGearMemory followFeed(TimeGearMemory other = {})
    {
        return std::exchange<TimeGearMemory>(*this, other);
    }

    std::array<FilterBox, FilterCount> InputFilters;
    qint32 PacketCount = 0;
    qint32 incount = 0; ///< as PacketCount, but the user can set it back
    qint32 errorcount = 0;
    QString LastPacket;
    qint32 MissCountThreshold = 0;
    bool UseRPXTimes = true; ///< the elapsed time of "$X" comes before that of "$H"

private:
    struct RecordType;
    static const RecordType *recordType(QChar letter); ///< null for an unknown one
    void decode(const QString &packet);
    void setTimeUnits();
    /// The user's description of the track is good for any run, whichever its record names.
    static bool isTrackOfUser(const QString &packet);
    bool isOfNextRun(const QString &packet) const;
    void keepForNextRun(const QString &packet);
    void takeKeptRecords();
    bool isRunToCome() const;
    static bool isOfOtherRun(qint32 number, const QString &code);
    void followRun(qint32 number, const QString &code);
    void beginRun();
    bool isSetBack(const QString &packet);
    void takeSetBack();
    void beginAnew();
    bool isGridToCome() const;
    void setSessionClock(double seconds);

    // Run, clocks and messages
    void DecodeHeartbeat(const QString &packet);
    void DecodeFlag(const QString &packet);
    void DecodeSeriesHeartbeat(const QString &packet);
    void DecodeRunInfo(const QString &packet);
    void DecodeWeather(const QString &packet);
    void DecodeAnnouncement(const QString &packet);
    void DecodeRaceControlMessage(const QString &packet);
    void DecodeCarValue(const QString &packet);
    void DecodeVersion(const QString &packet);

    // Track, lines and sections
    void DecodeLineCrossing(const QString &packet);
    void DecodeTrackInfo(const QString &packet);
    void DecodeTimelineDistances(const QString &packet);
    void DecodeSection(const QString &packet);

    // Laps
    void DecodeCompletedLap(const QString &packet);
    void DecodeInvalidLap(const QString &packet);
    void DecodeDeleteLap(const QString &packet);

    // Entries, telemetry and series records
    bool takeDriver(TCompetitorInfo &car, const QString &session, const QString &name);
    void DecodeEntry(const QString &packet);
    void DecodeBiometric(const QString &packet);
    void DecodeTelemetry(const QString &packet);
    void DecodeSeriesQualifying(const QString &packet);
    void DecodeSeriesOverall(const QString &packet);
};
