#include "Derived.h"
#include "DisplayView.h"
#include "FieldReader.h"
#include "Fuel.h"
#include "LapCharts.h"
#include "LapResults.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "RMonDecoder.h"
#include "RMonLap.h"
#include "RaceGap.h"
#include "Registry.h"
#include "ResultRows.h"
#include "RunType.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SessionFlags.h"
#include "TextLiterals.h"
#include "TimeText.h"

struct RMonRaceResult
{
    qint32 position = 0;
    qint32 laps = 0;
    qint64 elapsed = 0; ///< the total time; -1 = none yet
    qint64 penalty = 0; ///< part of it
};

namespace {

/// Before the start the cars line up in the order in which the feed first tells of them.
qint32 gridPlace(TCompetitorInfo &car)
{
    if (car.StartPosition < 1) {
        qint64 last = 0;
        for (const TCompetitorInfo &other : CompetitorList)
            last = std::max(last, other.StartPosition);
        car.StartPosition = std::min<qint64>(last, Limits::Positions - 1) + 1;
    }
    return qint32(std::min<qint64>(car.StartPosition, Limits::Positions)); // of a damaged snapshot
}

/// The same for a run that may turn out to be a race.
void noteGridPlace(TCompetitorInfo &car)
{
    car.LapList.growTo(1);
    if (car.LapList[0].Position > 0)
        return;
    const auto isPlaced = [](const TCompetitorInfo &other) {
        return other.LapList.has(0) && other.LapList[0].Position > 0;
    };
    car.LapList[0].Position = 1 + int(std::ranges::count_if(CompetitorList, isPlaced));
}

/// The lap that follows the car's last one; none does after the checkered flag.
void beginNextLap(TCompetitorInfo &car)
{
    if (car.Laps == 0)
        UpdateFirstLap(car);
    else
        car.CurrentLap = hasFinished(car) ? car.Laps : car.Laps + 1;
}

bool isRecorded(const TCompetitorInfo &car, const RMonRaceResult &result)
{
    return car.LapList.has(result.laps) && car.LapList[result.laps].ElapsedTime == result.elapsed;
}

/// It may be told before the passing is.
bool isStart(const RMonRaceResult &result)
{
    return result.laps == 0 && result.elapsed > 0 && isFlag(SessionRecord.TrackStatus, u"GY");
}

/// How many laps the car was down in its class when the first caution began, in the lap at hand.
void keepCautionGap(TCompetitorInfo &car, const TCompetitorInfo &classLeader)
{
    const qint32 caution = SessionRecord.CautionStartTime;
    if (caution < 1 || car.ElapsedTime < caution || car.ElapsedTime - car.LastLapTime >= caution)
        return;
    car.CautionLapsDown = GapBehind(car, classLeader).laps;
    car.LappedAtCaution = car.CautionLapsDown > 0;
}

/// What the places of the others say about the car's latest lap.
void rankLap(TCompetitorInfo &car)
{
    Ensure(Derived::ClassPositions);
    TLapTimes &lap = car.LapList[car.Laps];
    lap.ClassPosition = car.ClassPosition;
    // After a silence the leaders' records may still be to come.
    lap.LeaderLap = lap.ClassLeaderLap = std::max(car.Laps, LiveOrder[1].Lap);
    const int leader = ClassList.has(car.ClassIndex) ? ClassList[car.ClassIndex].LeaderIndex : -1;
    if (!CompetitorList.has(leader))
        return;
    lap.ClassLeaderLap = std::max(car.Laps, CompetitorList[leader].Laps);
    keepCautionGap(car, CompetitorList[leader]);
}

} // namespace

/// Outside races the places come with the best laps.
bool TRMON::takeLaps(TCompetitorInfo &car, const RMonRaceResult &result)
{
    const bool isWaiting = SessionRecord.SessionStatus == u"Waiting to Begin";
    if (isWaiting && result.laps == 0 && !isRunTypeTold())
        noteGridPlace(car);
    // Other records may have counted the lap already.
    const bool isNewLap = result.laps > std::max(0, car.LapsTold);
    const bool isCounted = result.laps <= car.Laps && isTold(car, result.laps);
    if ((isStart(result) || (isNewLap && !isCounted)) && !isRecorded(car, result))
        completeLap(car, {result.laps, 0, result.elapsed});
    car.Laps = car.LapsTold = result.laps;
    car.CurrentLap = result.laps + 1;
    car.ElapsedTime = result.elapsed;
    SessionRecord.LeaderLaps = std::max(SessionRecord.LeaderLaps, car.CurrentLap);
    if (isNewLap) {
        UpdateGaps(car, SessionRecord.Decimals);
        MarkResultsChanged();
    }
    return isNewLap;
}

/// With more penalty laps than laps the count is below 0.
void TRMON::takePenaltyLaps(TCompetitorInfo &car, const RMonRaceResult &result)
{
    if (isRace())
        moveToPlace(int(&car - CompetitorList.begin()), result.position, result.laps);
    if (car.Laps == result.laps && car.ElapsedTime == result.elapsed)
        return;
    car.Laps = car.LapsTold = result.laps;
    car.ElapsedTime = result.elapsed;
    News.laps = true;
    MarkResultsChanged();
}

bool TRMON::takeRaceResult(TCompetitorInfo &car, RMonRaceResult result)
{
    TSessionInfo &session = SessionRecord;
    const int index = int(&car - CompetitorList.begin());
    const bool isWaiting = session.SessionStatus == u"Waiting to Begin";
    if (result.position == 1 && isFlag(session.TrackStatus, u"Y") && session.CautionStartTime < 1)
        session.CautionStartTime = qint32(result.elapsed);
    if (isWaiting && result.laps == 0)
        result.position = gridPlace(car);
    car.LapList.growTo(result.laps + 1);
    if (result.laps == 0)
        BookFuelFrom(car, 0);

    const bool isRanked = car.LapList[result.laps].Position > 0
        || (result.laps > 0 && result.laps == car.LapsTold && result.elapsed == car.ElapsedTime);
    const bool isNewLap = result.laps > 0 && (result.laps > car.Laps || !isRanked);
    // A time penalty counts in the total, but the car has passed the line when it did.
    const bool hasPassed = m_corrections.isOfPassing(car, car.LapList[result.laps].ElapsedTime)
        || (result.penalty > 0 && !isNewLap);
    const qint64 passed = result.elapsed - result.penalty;
    if ((isStart(result) || isNewLap) && !isRecorded(car, result) && !hasPassed)
        completeLap(car, {result.laps, 0, passed});
    const bool isOld =
        isOfStandings(car, {result.laps, car.LapList[result.laps].LapTime, result.elapsed});
    const bool isBetter = result.position < car.Position;
    const qint32 positionOfLap = positionBefore(car);
    moveToPlace(index, result.position, result.laps);
    if (isRanked && result.laps == car.Laps && result.elapsed == car.ElapsedTime)
        return false;

    car.Laps = result.laps;
    car.ElapsedTime = result.elapsed;
    car.PreviousPosition = positionOfLap;
    car.PositionMark = car.Laps > 0 && isBetter ? u'+' : u'|';
    if (car.Status == u"***" && isWaiting)
        car.Status = u"GRID"_qs;

    // A better place counts as a lap completed anew.
    const bool isCompleted = isNewLap || car.Laps == 0 || result.position < positionOfLap;
    TLapTimes &lap = car.LapList[car.Laps];
    if (!hasPassed)
        lap.ElapsedTime = std::max<qint64>(0, passed);
    if (isCompleted && !isOld) {
        lap.Position = result.position;
        putIntoLapChart(car, car.Laps);
    }
    if (isCompleted)
        NotePosition(car, result.position);
    beginNextLap(car);
    UpdateRaceGaps(index, isNewLap && !isOld);
    if (isOld) {
        car.LapsTold = car.Laps;
        Ensure(Derived::ClassPositions); // for the row of a lap under the checkered flag
    } else {
        lap.GapToLeader = car.GapToLeader;
        lap.GapToAhead = car.GapToAhead;
        if (isCompleted)
            rankLap(car);
    }
    LapChanged(car.Laps);
    MarkResultsChanged();
    return isCompleted;
}

void TRMON::DecodeRaceInfo(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    RMonRaceResult result;
    const QStringView position = fields.next().trimmed();
    const QString registration = fields.next().toString();
    const QStringView laps = fields.next().trimmed();
    if (fields.atEnd())
        return; // cut off
    result.elapsed = TimeTextToMilliseconds(fields.next());
    if (!position.isEmpty()
        && (!toInteger(position, result.position) || result.position > Limits::Positions))
        return reportInvalid(u"Message", position);
    if (!laps.isEmpty()
        && (!toInteger(laps, result.laps)
            || !Limits::within(std::abs(qint64(result.laps)), Limits::Laps)))
        return reportInvalid(u"Laps", laps);
    const int index = result.position < 1 ? -1 : findCar(registration);
    if (index < 0 || isUnrelated(CompetitorList[index]))
        return;

    TCompetitorInfo &car = CompetitorList[index];
    if (laps.isEmpty() && losesTime(car, result.elapsed)) {
        News.status = u"null lap"_qs;
        return;
    }
    News.result = index;
    if (result.laps <= 0 && result.elapsed == NoTime)
        result.elapsed = -1;
    if (result.laps < car.Laps)
        m_setBack.insert(car.Number);
    else // whose total is still that of its last lap
        result.penalty = timePenalty(car);
    m_corrections.followCount(car, result.laps, result.elapsed);
    bool isCompleted = false;
    if (result.laps < 0)
        takePenaltyLaps(car, result);
    else
        isCompleted = isRace() ? takeRaceResult(car, result) : takeLaps(car, result);
    fillClassName(car);
    addResultRow(car);
    if (isCompleted) {
        News.laps = true;
        UpdateDisplaySnapshot(car);
        storeLap(car);
    }
}
