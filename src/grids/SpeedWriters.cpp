#include "CarFigures.h"
#include "ClassRanks.h"
#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Projection.h"
#include "ResultsWriters.h"
#include "Road.h"
#include "RunningOrders.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

const QString NotAvailable = u"N/A"_qs;

/// In seconds, also where other times show minutes.
QString secondsText(qint64 time, const TSessionInfo &session)
{
    return fixedText(double(time) / unitsPerSecond(session), 7, timeDigits(session));
}

/// A rank, or another number that begins with 1.
QString rankOr(const QString &none, qint64 rank)
{
    return rank > 0 ? QString::number(rank) : none;
}

// Speeds and pace

template <double TCompetitorInfo::*speed>
ResultsCell speedField(const TCompetitorInfo &car, const ResultsContext &context)
{
    return car.*speed > 0 ? speedText(inShownUnits(car.*speed, context.session)) : QString();
}

/// The last lap of the first listed car, and by how much those of the others differ from it.
ResultsCell pace(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TCompetitorInfo *leader = context.listed.of(car).first;
    if (!leader || car.LastLapTime <= 0 || leader->LastLapTime <= 0)
        return u"-.---"_qs;
    const auto [time, speed] = &car == leader ? LeadersLap() : leadersLapFor(car, *leader);
    return context.showsSpeeds()
        ? speedText(inShownUnits(car.LastLapSpeed - speed, context.session))
        : resultsTime(car.LastLapTime - time, context.session);
}

/// By how much a car is slower than the first listed one or than the one before it: on its best
/// lap, or in its qualifying run where the feed tells those.
template <bool thanFirst>
ResultsCell slowerBy(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TSessionInfo &session = context.session;
    if (isRace(session))
        return {};
    const bool isRun = IsRankedBySeries();
    const auto standing = context.listed.of(car);
    const TCompetitorInfo *other = isRun
        ? carAtPlace(QualifyingOrder, thanFirst ? 1 : car.QualifyingPosition - 1)
        : (thanFirst ? standing.first : standing.before);
    const auto speedOf = [&](const TCompetitorInfo &one) {
        const qint64 best = HasTime(one.BestLapTime) ? one.BestLapTime : 0;
        return isRun ? qualifyingSpeed(one, session)
                     : resultsSpeed(session.TrackLength, best, session);
    };
    if (!other || speedOf(*other) <= 0 || speedOf(car) <= 0)
        return {};
    return fixedText(speedOf(*other) - speedOf(car), 7, 3);
}

// Places

ResultsCell status(const TCompetitorInfo &car, const ResultsContext &)
{
    return {car.Status, hasComeIn(car) ? Mark::InPits : isActive(car) ? Mark::None : Mark::Out};
}

ResultsCell lapsDown(const TCompetitorInfo &car, const ResultsContext &context)
{
    if (!isRace(context.session) || !leaderOf(DisplayOrder()))
        return u"---"_qs;
    return QString::number(CompareWithClassLeader
                               ? car.ClassLapsDown
                               : lapsToLeader(car, context.session, context.listed));
}

ResultsCell overallRank(const TCompetitorInfo &car, const ResultsContext &)
{
    return rankOr({}, car.OverallRank);
}

ResultsCell lastLapRank(const TCompetitorInfo &car, const ResultsContext &)
{
    return rankOr(u"-"_qs, car.LastLapRank);
}

// The best lap without a tow

ResultsCell nonTowRank(const TCompetitorInfo &car, const ResultsContext &)
{
    return rankOr(u"-"_qs, car.BestValidLapNumber > 0 ? car.NonTowRank : 0);
}

ResultsCell nonTowLap(const TCompetitorInfo &car, const ResultsContext &)
{
    return rankOr(u"-"_qs, car.BestValidLapNumber);
}

ResultsCell nonTowTime(const TCompetitorInfo &car, const ResultsContext &context)
{
    const qint64 time = car.BestValidLapTime;
    return time > 0 ? resultsTime(time, context.session) : u"-.---"_qs;
}

ResultsCell nonTowSpeed(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TSessionInfo &session = context.session;
    const qint64 time = car.BestValidLapTime;
    return time > 0 && session.TrackLength > 0
        ? speedText(resultsSpeed(session.TrackLength, time, session))
        : u"---.---"_qs;
}

// Gaps on the track

ResultsCell gapOnTrack(const TCompetitorInfo &car, const ResultsContext &context)
{
    if (!isActive(car))
        return car.Status;
    const qint64 gap = gapToCarAhead(car);
    return gap > 0 ? resultsTime(gap, context.session) : QString();
}

ResultsCell gapToNext(const TCompetitorInfo &car, const ResultsContext &context)
{
    if (!isActive(car))
        return car.Status;
    const TCompetitorInfo *next = nextOnTrack(car);
    const qint64 gap = next && next != &car ? gapToCarAhead(*next) : 0;
    return gap > 0 ? resultsTime(gap, context.session) : u"-"_qs;
}

/// The smallest gap to the car ahead in a lap, with the number of that car.
QString towText(const TCompetitorInfo &car, int lap, const ResultsContext &context, bool inSeconds)
{
    if (lap < 1 || !car.LapList.has(lap) || car.LapList[lap].MinimumGap <= 0)
        return NotAvailable;
    const TLapTimes &tow = car.LapList[lap];
    const QString gap = inSeconds ? secondsText(tow.MinimumGap, context.session)
                                  : resultsTime(tow.MinimumGap, context.session);
    const bool isWanted = context.options.includeTowCar && !tow.MinimumGapCar.isEmpty();
    return isWanted ? gap + u" ["_qs + tow.MinimumGapCar.text() + u']' : gap;
}

ResultsCell towOfBestLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    return towText(car, FindBestLap(car), context, false);
}

ResultsCell towOfLastLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    return towText(car, car.Laps, context, true);
}

// Qualifying

/// Lap 0 is for warming up. Before the run is complete the laps of the session stand for it.
template <int number>
ResultsCell qualifyingLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const bool isRun = car.QualifyingLapList.size() > context.session.QualifyingLaps;
    const TLapTimesArray &laps = isRun ? car.QualifyingLapList : car.LapList;
    const qint64 time = laps.has(number) ? laps[number].LapTime : -1;
    if (time > 0)
        return lapText(time, context);
    return isRun && time == 0 ? u"-"_qs : NotAvailable;
}

ResultsCell qualifyingTotal(const TCompetitorInfo &car, const ResultsContext &context)
{
    return context.showsSpeeds() && car.QualifyingTime > 0
        ? speedText(qualifyingSpeed(car, context.session))
        : timeOrNothing(car.QualifyingTime, context.session);
}

ResultsCell qualifyingSpeedText(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double speed = qualifyingSpeed(car, context.session);
    return speed > 0 ? speedText(speed) : NotAvailable;
}

ResultsCell qualifyingLapTime(const TCompetitorInfo &car, const ResultsContext &context)
{
    return car.QualifyingTime > 0 && car.QualifyingLaps > 0
        ? resultsTime(roundToInt(double(car.QualifyingTime) / car.QualifyingLaps), context.session)
        : NotAvailable;
}

/// What the car on its run may take for each lap that is left, to equal this one.
ResultsCell qualifyingTarget(const TCompetitorInfo &car, const ResultsContext &context)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const TCompetitorInfo *running = cars.has(CurrentQualifier) ? &cars[CurrentQualifier] : nullptr;
    const int laps = running ? car.QualifyingLaps - running->QualifyingLaps : 0;
    if (laps <= 0 || car.QualifyingTime <= 0)
        return context.showsSpeeds() ? u"-.---"_qs : u"-.----"_qs;
    const qint64 time = (qint64(car.QualifyingTime) - running->QualifyingTime) / laps;
    return time > 0 ? lapText(time, context) : QString();
}

ResultsCell projectedTotal(const TCompetitorInfo &car, const ResultsContext &context)
{
    const TSessionInfo &session = context.session;
    const qint32 total = car.ProjectedQualifyingTotal;
    if (car.QualifyingLaps >= session.QualifyingLaps || total <= 0)
        return {};
    return context.showsSpeeds()
        ? speedText(resultsSpeed(session.TrackLength * session.QualifyingLaps, total, session))
        : secondsText(total, session);
}

// Projections

/// A lap that would beat those of the class, or the car's own best.
Mark bestMark(const TCompetitorInfo &car)
{
    const auto beats = [&](qint64 best) { return HasTime(best) && car.ProjectedTime < best; };
    if (ClassList.has(car.ClassIndex) && beats(ClassList[car.ClassIndex].BestLapTime))
        return Mark::SessionBest;
    return beats(car.BestLap.LapTime) || beats(car.BestLapTime) ? Mark::OwnBest : Mark::None;
}

/// Behind the line the last lap stands for a while.
ResultsCell projectedLap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double elapsed = context.session.ElapsedSeconds * unitsPerSecond(context.session);
    const double held = HoldTime * double(timeUnits(1));
    const bool isHeld = held > 0 && elapsed > held && elapsed < double(endOfLatestLap(car)) + held;
    if (isHeld)
        return car.LastLapTime > 0 ? lapText(car.LastLapTime, context) : QString();
    const qint32 projected = projectedLapTime(car);
    if (projected == 0)
        return {};
    const bool isStopped = isFlag(context.session.TrackStatus, u"R"); // then no lap counts
    return {lapText(projected, context), isStopped ? Mark::None : bestMark(car)};
}

/// Outside races it follows from the place overall: whoever is ahead of that one stays there.
qint32 projectedClassPlace(const TCompetitorInfo &car, const TSessionInfo &session)
{
    if (isRace(session))
        return car.TrackProgressClassPosition;
    ClassPlaces places;
    for (int place = 1; place < car.TrackProgressPosition; ++place)
        if (const TCompetitorInfo *other = carAtPlace(DisplayOrder(), place))
            places.next(*other);
    return car.TrackProgressPosition > 0 ? places.next(car) : 0;
}

/// Overall or in the class. The feed may rank the runs on an oval itself.
template <bool inClass>
ResultsCell projectedPlace(const TCompetitorInfo &car, const ResultsContext &context)
{
    const qint32 projected =
        inClass ? projectedClassPlace(car, context.session) : car.TrackProgressPosition;
    const qint32 present = inClass ? car.ClassPosition : car.Position;
    const qint32 toldRank = car.LastLapClassRank;
    if (isActive(car) && IsRankedBySeries())
        return rankOr(u"-"_qs, toldRank > 0 ? toldRank : projected);
    if (projected > 0 && (isActive(car) || hasComeIn(car)))
        return {QString::number(projected), projected < present ? Mark::Gained : Mark::None};
    return rankOr({}, isActive(car) ? toldRank : 0);
}

/// Outside races a car has none until it has a time.
ResultsCell projectedLastLapPlace(const TCompetitorInfo &car, const ResultsContext &context)
{
    const qint32 place = car.LiveProjectedPosition;
    if (place <= 0 || !(isRace(context.session) || HasTime(car.TrackProgressKey)))
        return {};
    return {QString::number(place),
            place < car.Position                           ? Mark::Gained
                : car.Position > 0 && car.Position < place ? Mark::Lost
                                                           : Mark::None};
}

} // namespace

std::span<const ResultsField> speedFields()
{
    using Car = TCompetitorInfo;
    static constexpr ResultsField fields[] = {
        {u"Diff SPD", slowerBy<true>},
        {u"Gap SPD", slowerBy<false>},
        {u"BestSpeed", speedField<&Car::BestLapSpeed>, {.offered = 10}},
        {u"LastSpeed", speedField<&Car::LastLapSpeed>, {.offered = 6}},
        {u"Pace", pace, {.offered = 7}},
        {u"Status", status, {.offered = 16}},
        {u"LapsDown", lapsDown, {.offered = 15}},
        {u"LD", lapsDown},
        {u"OR", overallRank},
        {u"LLR", lastLapRank, {.offered = 24}},
        {u"NTR", whereKnown<IsTowKnown, nonTowRank>},
        {u"NTFLap", whereKnown<IsTowKnown, nonTowLap>},
        {u"NTFTime", whereKnown<IsTowKnown, nonTowTime>},
        {u"NTFSpeed", whereKnown<IsTowKnown, nonTowSpeed>},
        {u"GapOnTrack", gapOnTrack, {.offered = 37}},
        {u"GapToNext", gapToNext, {.offered = 38}},
        {u"Tow FL", towOfBestLap},
        {u"Tow LL", towOfLastLap},
        {u"QWU", qualifyingLap<0>},
        {u"QL1", qualifyingLap<1>},
        {u"QL2", qualifyingLap<2>},
        {u"QL3", qualifyingLap<3>},
        {u"QL4", qualifyingLap<4>},
        {u"QLaps", numberIfAny<&Car::QualifyingLaps>},
        {u"QRank", numberIfAny<&Car::QualifyingPosition>},
        {u"QAttempt", numberIfAny<&Car::QualifyingAttempt>},
        {u"QDay", numberIfAny<&Car::QualifyingDay>},
        {u"QStatus", textField<&Car::QualifyingStatus>},
        {u"QTotal", qualifyingTotal},
        {u"QSpeed", qualifyingSpeedText},
        {u"QLTime", qualifyingLapTime},
        {u"QTarget", qualifyingTarget},
        {u"QTotal+", projectedTotal},
        {u"Proj.", projectedLap, {.offered = 39}},
        {u"P+", projectedPlace<false>, {.offered = 40}},
        {u"PIC+", projectedPlace<true>, {colorClass, Qt::AlignHCenter}},
        {u"LP+", projectedLastLapPlace, {.offered = 41}},
    };
    return fields;
}
