#include "DateTimes.h"
#include "Derived.h"
#include "DisplayView.h"
#include "FlagPeriods.h"
#include "FlagStamps.h"
#include "Guarded.h"
#include "Imports.h"
#include "InputPass.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "OfDatabase.h"
#include "ResultRows.h"
#include "RunningOrders.h"
#include "SessionFlags.h"
#include "Track.h"
#include "Vocabulary.h"

namespace {

/// Between heartbeats the laps to go follow the leader, and at its end a race is as long as it was.
void updateLapsToGo()
{
    TSessionInfo &session = SessionRecord;
    const TCompetitorInfo *leader = liveLeader();
    if (!isRace(session) || !leader)
        return;
    const qint32 completed = leader->Laps;
    const QChar flag = flagLetter(session.TrackStatus);
    const bool isEnding =
        isFlag(session.TrackStatus, u"WKC") || (flag == u'U' && session.ElapsedSeconds > 0);
    if (!isEnding)
        session.ScheduledLaps = session.RaceLaps;
    if (flag == u'W') {
        session.LapsToGo = 1;
        session.RaceLaps = completed + 1;
    } else if (isEnding) {
        session.LapsToGo = 0;
        session.RaceLaps = completed;
    } else if (session.RaceLaps > 0) {
        session.LapsToGo = std::max(0, session.RaceLaps - completed);
    }
}

/// A red flag leaves time for fewer and fewer laps, until the leader comes round again.
void projectStandingLeader()
{
    TCompetitorInfo *leader = liveLeader();
    if (isRace() && leader
        && (isFlag(SessionRecord.TrackStatus, u"R")
            || endOfLastPeriod(u"R", elapsedNow()) > leader->ElapsedTime))
        UpdateDisplaySnapshot(*leader);
}

void rankByQualifying()
{
    if (!SortByQualifyingRank)
        return;
    for (const TScoreboard &place : LiveOrder) {
        if (!CompetitorList.has(place.Index))
            continue;
        TCompetitorInfo &car = CompetitorList[place.Index];
        const qint32 rank = car.QualifyingPosition;
        if (rank < 1 || rank > Limits::Positions)
            continue;
        car.Position = rank;
        BestTimeOrder.growTo(rank + 1);
        BestTimeOrder[rank] = {place.Index, car.Laps};
    }
}

/// A restored session needs its track. That of a track map lies in its file.
void storeTrack()
{
    const TTrackData &track = TrackRecord;
    if (track.SectionsStored || track.MapDefined || track.Sections.isEmpty()
        || !isWritten(SessionInfoTable))
        return;
    const bool isNamed = SessionInfoTable.find({{"SessionCode", SessionRecord.SessionCode}}) > 0;
    if (isNamed)
        SaveTrackToDatabase();
}

/// Since a commit failed, as on a full disk.
struct Outage
{
    qint64 since; ///< on the session's clock
    DateTime lastTry;
};
OfDatabase<std::optional<Outage>> outages;
OfDatabase<bool> incompleteLogs;

void commit()
{
    constexpr double BetweenTries = 2 / SecondsPerDay;
    constexpr qint64 LateRecords = 600'000; ///< milliseconds that a lap may be told after its end
    static double committedAt = 0; // seconds of the session
    std::optional<Outage> &outage = outages.present();
    const bool isRetry = outage && std::abs(now() - outage->lastTry) >= BetweenTries;
    if (isRetry)
        outage->lastTry = now();
    const bool isWritten = guarded("CommitSession", [&] {
        if (isRetry) {
            storeEntries();
            TrackRecord.SectionsStored = false;
            storeTrack();
            storeResultsAgain(outage->since);
            storeFlagPeriodsAgain();
        }
        CommitSession();
    });
    const double seconds = SessionRecord.ElapsedSeconds;
    if (isWritten && isRetry) {
        outage.reset();
        incompleteLogs.present() = true;
    } else if (!isWritten && !outage) {
        outage = {timeUnits(qint64(std::min(committedAt, seconds) * 1000) - LateRecords), now()};
    }
    committedAt = seconds;
}

} // namespace

bool areRowsUnwritten()
{
    return outages.present().has_value();
}

void writeRowsAgain()
{
    if (std::optional<Outage> &outage = outages.present()) {
        outage->lastTry = 0;
        finishBurst();
    }
}

void takeUnwrittenRows(int fromGeneration)
{
    outages.takeFrom(fromGeneration);
    incompleteLogs.takeFrom(fromGeneration);
}

bool areLogsIncomplete()
{
    return incompleteLogs.present();
}

void logsCompleted()
{
    incompleteLogs.present() = false;
}

void finishBurst()
{
    const LiveScope live;
    guarded("finishBurst", [] {
        SortRunningOrder();
        RebuildLapChart(false);
        updateLapsToGo();
        projectStandingLeader();
        static qint64 rankedLaps = 0;
        if (std::exchange(rankedLaps, LapRevision()) != LapRevision())
            RankByRollingLaps();
        // Many a record tells of fuel, of a stop or of the distance.
        MarkChanged(Derived::FuelWindows);
        MarkChanged(Derived::LastLaps); // a car that has stopped leaves the running ones
        EnsureAll();
        rankByQualifying();
        SessionRecord.LastRunningCar = FindLastRunningCar();
        updateResultRows();
        updateStartOfSession();
        storeTrack();
    });
    commit();
}
