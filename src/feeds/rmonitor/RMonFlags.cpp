#include "Derived.h"
#include "FlagPeriods.h"
#include "FlagSeconds.h"
#include "Model.h"
#include "RMonDecoder.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Vocabulary.h"

#include <optional>

namespace {

/// Completes the row of the period that ends and begins the next.
void storePeriod(const TFlagInfo &period, std::optional<double> formerDuration)
{
    if (!FlagTimesTable.isOpen())
        return;
    const TSessionInfo &session = SessionRecord;
    Query last = FlagTimesTable.select(u"WHERE SessionCode = ? ORDER BY IDX DESC LIMIT 1"_qs,
                                       {session.SessionCode});
    if (last.next()) {
        const qint64 row = last.integer("IDX");
        if (formerDuration) {
            const bool isFirst = last.real("ElapsedTime") < 0; // a crossing may have told its date
            if (last.isNull("TOD") || isFirst)
                FlagTimesTable.update(row, {{"TOD", sessionMoment(0)}});
            FlagTimesTable.update(row, {{"Duration", *formerDuration}});
        }
        storeFlagTotals(row, period);
    }
    addFlagRow(period, session.ElapsedSeconds);
}

/// The race clock has begun anew: its first start didn't count.
bool isAfterFalseStart()
{
    const TSessionInfo &session = SessionRecord;
    return isFlag(session.TrackStatus, u"U") && session.ElapsedSeconds <= LateStart
        && !FlagPeriods.isEmpty()
        && FlagPeriods.last().StartTime > session.ElapsedSeconds * unitsPerSecond();
}

void forgetFlags()
{
    TSessionInfo &session = SessionRecord;
    FlagPeriods.clear();
    session.GreenTime = session.YellowTime = session.RedTime = session.FlagStartSeconds = 0;
    session.GreenLaps = session.YellowLaps = session.NumYellows = 0;
    if (FlagTimesTable.isOpen())
        FlagTimesTable.remove({{"SessionCode", session.SessionCode}});
}

} // namespace

/// The status is what the model keeps, the flag the feed's text.
void TRMON::changeFlag(const QString &status, const QString &flag, const QString &raceTime)
{
    TSessionInfo &session = SessionRecord;
    const QString former = session.TrackStatus;
    if (isAfterFalseStart())
        forgetFlags();
    switch (flagLetter(status).unicode()) {
    case u'K':
        RecordFlagChange(u"Checkered"_qs, raceTime);
        CheckeredTime = now();
        break;
    case u'G':
        CheckeredTime = 0;
        RecordFlagChange(flag, raceTime);
        session.FirstFinisher = -1; // nobody has finished
        break;
    case u'Y':
        CheckeredTime = 0;
        ++session.NumYellows;
        RecordFlagChange(flag, raceTime);
        session.CautionStartTime = 0;
        for (TCompetitorInfo &car : CompetitorList)
            car.CautionLapsDown = car.LappedAtCaution = 0;
        break;
    case u'U':
        if (isFlag(former, u"K"))
            return endRun(raceTime);
        CheckeredTime = 0;
        session.SessionStatus = u"Waiting to Begin"_qs;
        session.RaceTimeText = u"0"_qs;
        break;
    default:
        RecordFlagChange(flag, raceTime);
        if (isFlag(former, u"GY")) // what goes on under a white flag
            session.PreviousTrackStatus = former;
        session.TrackStatus = status;
        return;
    }
    session.PreviousTrackStatus = former;
    session.TrackStatus = status;
}

void TRMON::endRun(const QString &raceTime)
{
    TSessionInfo &session = SessionRecord;
    RecordFlagChange(u"COLD"_qs, raceTime);
    session.SessionStatus = u"Finished"_qs;
    Ensure(Derived::TrackProgress); // it stays as it is now
    MarkChanged(Derived::ClassLeaders); // who is a lap down stays so
    session.PreviousTrackStatus = std::exchange(session.TrackStatus, u"C"_qs);
    EndAllStints();
}

void TRMON::RecordFlagChange(const QString &flag, const QString &raceTime)
{
    TSessionInfo &session = SessionRecord;
    const QChar former = runningFlag(session);
    if (former.isNull())
        return;
    // Heartbeats tell a flag up to a second late. The former one ends where this one begins.
    const double start = std::max(0.0, session.ElapsedSeconds - 1);
    const double duration = start - session.FlagStartSeconds;
    const bool isWhole = isFlagStartKnown(session.FlagStartSeconds);
    if (former == u'G')
        session.GreenTime += duration;
    else if (former == u'Y')
        session.YellowTime += duration;
    else if (former == u'R')
        session.RedTime += duration;

    // The flag that is out when the program joins has not changed at that moment.
    const bool isSeen = isFlagStartKnown(start);
    News.announcement +=
        (isSeen ? u"%1 Flag at: %2"_qs : u"%1 Flag since before %2"_qs).arg(flag, raceTime);
    if (!FlagPeriods.isEmpty() && isWhole)
        News.announcement += u" (%1 %2 time)"_qs.arg(FormatSeconds(duration, true, 0),
                                                     FlagPeriods.last().TrackStatus);
    if (isSeen && isRace(session) && LiveOrder.size() > 1)
        News.announcement += u" LAP "_qs + QString::number(LiveOrder[1].Lap);

    if (!FlagPeriods.isEmpty() && FlagPeriods.last().TrackStatus == flag)
        return;
    // The first period is stored with a start before the session's.
    storePeriod(FlagPeriods.append(newFlagPeriod(flag, session.ElapsedSeconds - 1)),
                isWhole ? std::optional(duration) : std::nullopt);
    session.FlagStartSeconds = start;
    if (ResetFlagsOnFirstFlag && QStringView(u"CKU").contains(former) && !flag.isEmpty()
        && !isFlag(flag, u"CK")) {
        session.GreenTime = session.YellowTime = session.RedTime = 0;
        session.GreenLaps = session.YellowLaps = 0;
    }
}
