#pragma once

#include "CompetitorRecords.h"
#include "DateTimes.h"
#include "DebugLog.h"
#include "FeedDecoder.h"
#include "LapCorrections.h"
#include "NextRun.h"
#include "Retelling.h"

#include <QSet>

#include <array>

class FieldReader;
struct LineCrossing;
struct RMonEntry;
struct RMonHeartbeat;
struct RMonRaceResult;

/// What the decoder remembers of a feed.
class RMonMemory
{
public:
    qint32 RunNr = 0;
    QString LastRunPacket;
    DateTime CheckeredTime = 0; ///< 0 = no checkered flag yet

protected:
    bool m_validateCompetitors = false;
    int m_initDate = 0; ///< told by an "$I" before its run; 0 = none since the last one
    QString m_toldLength; ///< of the lap; the user may have corrected it since
    LapCorrections m_corrections;

    /// A server may open a connection with the standings, and only then tell of which run they are.
    /// Until then they wait.
    struct Opening
    {
        QStringList records;
        DateTime since = 0; ///< its first record
        bool hasHeartbeat = false; ///< a second one shows that it is over
        bool isRunTold = false; ///< names come again, but the clock tells whether it is the same
        bool beginsWithClock = false; ///< of a first run: its results still come
    };
    std::optional<Opening> m_opening;

    // Between two runs
    NextRun m_nextRun;
    NextRun m_entries; ///< of the session, as told last: it may be driven anew without them
    bool m_hadRun = false; ///< the session is that of a run with a number
    bool m_awaitsNextRun = false; ///< the feed tells of that one, and the session stays as it ended
    bool m_runsUnnumbered = false; ///< the last heartbeat told of racing under the number of no run
    /// Some servers tell the entries between "$I" and "$B": they may be those of another run.
    bool m_followsInit = false;
    /// So may a car without laps that had some, behind no "$I": until the race goes on.
    bool m_isInitMissing = false;
    /// The finished run's "$B" has come again. That may be the next one's, of the same name.
    bool m_isToldAgain = false;
    bool m_isPutOff = false; ///< the user is asked first, so what was told of it waits on
    bool m_isCorrected = false; ///< since it went cold
    std::optional<double> m_emptySince; ///< heartbeats tell no race time, seconds of the day
    QString m_offeredRun; ///< the last one that the user was asked about, if need be

    Retelling m_retelling;
    /// Cars that lost laps or their best time since the last heartbeat. If the next one shows that
    /// the run is told again, that was its opening: they go through it once more.
    QSet<QString> m_setBack;
};

/// Decodes RMonitor records: "$A" to "$T", fields separated by commas or tabs.
class TRMON : public FeedDecoder, public RMonMemory
{
public:
    /// Switches for record types, kept in the section "RMON" of the program settings.
    enum Filter {
        FilterNames,
        FilterRun,
        FilterResults,
        FilterSettings,
        FilterClasses,
        FilterHeartbeat,
        FilterRace,
        FilterPractice,
        FilterInit,
        FilterPassings,
        FilterCompetitorInfo,
        FilterUnrelated,
        OverrideFlag,
        OverrideSession,
        TabDelimiter,
        LapRank,
        FilterTrack,
        FilterCrossings,
        FilterCount
    };
    struct FilterBox
    {
        const char *key; ///< in the settings
        const char *caption;
        bool checked;
    };

    TRMON();

    void CreateFilters(); ///< reads the settings and opens the error log
    void SaveSettings();
    void ToggleFilters(Filter box);
    void storeChosenType(); ///< the user has told what the run is
    void ProcessInput(QByteArrayView line) override;
    void connectionBegins() override;
    void serverChanges() override;
    void InitSessionDefaults();
    /// Times the cars' last crossings anew from the start of the session.
    void UpdateElapsedTime();
    bool isRetelling() const { return m_retelling.isUnderWay(); }
    void sessionReplaced(const LineBuffer &waiting) override;
    /// Another feed follows; what is remembered of this one.
    RMonMemory followFeed(RMonMemory other = {}) { return std::exchange<RMonMemory>(*this, other); }

    std::array<FilterBox, FilterCount> InputFilters;
    qint32 incount = 0; ///< packets taken
    qint32 errorcount = 0; ///< bad ones among them; the error log holds their texts
    bool ResetFlagsOnFirstFlag = false;
    qint32 EndOfSessionTimeout = 600000;

private:
    struct RecordType;
    static const RecordType *recordType(QStringView name); ///< null for an unknown one
    void decode(const QString &packet);
    void take(const RecordType &type, const QString &packet);
    bool opensWithGrid() const;
    bool isOpeningOfFirstRun() const;
    void endOpening(); ///< its records are of the run that is there now
    void joinLate(QStringList &records, bool isRunning);
    void decodeRecord(const RecordType &type, const QString &packet);
    void decodeKeptRecords(); ///< those of m_nextRun, whose run is known now
    /// True when the record doesn't go into the session: it is of the next run, for which it is
    /// kept, or of the past. It may also show which run is told, and begin the next one.
    bool setAside(const RecordType &type, const QString &packet);

    void DecodeNames(const QString &packet);
    void DecodeCompetitorInfo(const QString &packet);
    void DecodeClassDescription(const QString &packet);
    void DecodeRunDescription(const QString &packet);
    void DecodeSettings(const QString &packet);
    void DecodeInitRecord(const QString &packet);
    void DecodeHeartbeat(const QString &packet);
    void DecodeRaceInfo(const QString &packet);
    void DecodePassing(const QString &packet);
    void DecodeQualifyingPassing(const QString &packet);
    void DecodeResultInfo(const QString &packet);
    void DecodePracticeInfo(const QString &packet);
    void DecodeQualifyingInfo(const QString &packet);
    void getLineCrossing(const QString &packet);
    void getTrackInfo(const QString &packet);

    RMonHeartbeat readHeartbeat(const QString &packet);
    /// Another run may begin by it. False when it tells nothing new, or the session is to stay.
    bool followRun(const RMonHeartbeat &beat);
    void followRace(const RMonHeartbeat &beat);
    void takeFlag(const RMonHeartbeat &beat);

    bool isCar(const RMonEntry &entry) const;
    /// What "$H" and "$Q" begin with; the car's index, -1 = the record is of no car.
    int readBestLap(FieldReader &fields, qint32 &position, qint32 &lap);
    void followSingleRun(int index);
    bool beginRun(int number, const QString &description);
    bool leaveRun(); ///< for another one; false when the session is to stay
    struct ToldLaps
    {
        int told = 0;
        int known = 0; ///< that the car had before
    };
    ToldLaps lapsIn(const QString &result) const;
    /// By the results that are kept. Where nobody races, that is the grid of the next run.
    bool isFieldSetBack() const;
    bool mayBeOver() const; ///< it is, or its heartbeats no longer tell of it
    /// The session is over, and a heartbeat, with its clocks in seconds, goes on with another one.
    bool isNextRun(const QString &status, double timeOfDay, double elapsed) const;
    bool beginNextRun(); ///< of the same name and number
    bool takeEmpty(const RMonHeartbeat &empty); ///< true when it closes the run
    bool hasFinishedRun() const; ///< under the number of no run
    void leaveFinishedRun();
    void followUnnumberedRun(const QString &flag);
    void offerRaceRanking();
    void setRunType();
    void rankAsChosen(); ///< "Lap Rank" was checked, or no longer is
    void endRun(const QString &raceTime); ///< it goes cold, with or without a checkered flag
    void finishWinner();
    void setTrackLength(const QString &value);
    void takeTrackLength(double miles);
    void setTrackName(const QString &name);
    void changeFlag(const QString &status, const QString &flag, const QString &raceTime);
    void RecordFlagChange(const QString &flag, const QString &raceTime);
    // Each is true when the result counts as a completed lap.
    bool takeRaceResult(TCompetitorInfo &car, RMonRaceResult result);
    bool takeLaps(TCompetitorInfo &car, const RMonRaceResult &result);
    void takePenaltyLaps(TCompetitorInfo &car, const RMonRaceResult &result);
    /// Leader statistics, gaps and intervals after a race record changed the car.
    void UpdateRaceGaps(int index, bool lapCompleted);
    /// Books a lap from the first record that tells of it, be it "$J" or "$G".
    void completeLap(TCompetitorInfo &car, RMonLap lap);
    void settleStart(const TCompetitorInfo &car, const RMonLap &lap);
    /// The start that follows from a crossing whose lap the race record has told already.
    void settleStart(LineCrossing &crossing, QStringView date);

    // Shared by the handlers
    /// A field that can't be read: "INVALID <what>:<text>" goes to the status text, and the record
    /// counts as a bad one.
    void reportInvalid(QStringView what, QStringView text);
    bool isNoCar(QStringView registration) const; ///< transponder records and the like
    /// The car's index; a new one is added. -1 = the record is of no car.
    int findCar(const QString &registration);
    bool isUnrelated(const TCompetitorInfo &car) const;
    void fillClassName(TCompetitorInfo &car) const;
    /// Takes the car's best time of earlier sessions from the Session table, once per car.
    void lookUpStoredBest(TCompetitorInfo &car) const;

    QChar m_delimiter = u',';
    bool m_isBad = false; ///< the record being decoded
    LineLog m_errorLog;
};
