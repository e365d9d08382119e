#include "ScoreboardFields.h"

#include "CarFigures.h"
#include "Derived.h"
#include "GapsToUs.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "Projection.h"
#include "Road.h"
#include "RunningOrders.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Stints.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

using Car = const TCompetitorInfo;
using Context = const ScoreboardContext;
using Value = ScoreboardValue;

// Formats

/// Empty for 0, which is no difference.
QString timeText(double units, Context &context)
{
    return units != 0 ? resultsTime(qint64(units), context.session, context.session.Decimals)
                      : QString();
}

QString timeOrSpeed(double units, Context &context)
{
    const TSessionInfo &session = context.session;
    return context.asSpeed && session.TrackLength > 0
        ? fixedText(resultsSpeed(session.TrackLength, qint64(units), session), 7, 3)
        : timeText(units, context);
}

QString elapsed(double units, Context &context)
{
    const TSessionInfo &session = context.session;
    return FormatSeconds(units / unitsPerSecond(session), true, session.Decimals);
}

QString seconds(double value, Context &)
{
    return FormatSeconds(value, true, 0);
}

QString speed(double mph, Context &context)
{
    return fixedText(inShownUnits(mph, context.session), 7, context.session.Decimals);
}

/// Empty for 0, which is no difference.
QString speedDifference(double mph, Context &context)
{
    return mph != 0 ? speed(mph, context) : QString();
}

/// Somebody leads every lap, if the feed tells who.
QString lapsLed(double value, Context &)
{
    return MostLapsLed > 0 ? QString::number(qint64(value)) : QString();
}

// Fields of the car

template <auto field>
Value number(Car &car, Context &)
{
    return double(car.*field);
}

Value above0(double value)
{
    return value > 0 ? Value(value) : Value();
}

/// Of places, speeds and their like: 0 is none.
template <auto field>
Value numberIfAny(Car &car, Context &)
{
    return above0(double(car.*field));
}

/// Only a race has a best and a worst one.
template <auto field>
Value placeInRace(Car &car, Context &context)
{
    return isRace(context.session) ? above0(car.*field) : Value();
}

template <auto field>
Value text(Car &car, Context &)
{
    return car.*field;
}

Value timeIfAny(qint64 time)
{
    return HasTime(time) ? Value(double(time)) : Value();
}

template <auto field>
Value lapTime(Car &car, Context &)
{
    return timeIfAny(car.*field);
}

/// What hangs on the car's stops or tows: nothing while they aren't known.
template <bool (*isKnown)(Car &), Value (*value)(Car &, Context &)>
Value whereKnown(Car &car, Context &context)
{
    return isKnown(car) ? value(car, context) : Value();
}

// Who it is, and where

Value serial(Car &car, Context &)
{
    return double(&car - DisplayCompetitors().begin() + 1);
}

Value checkMark(Car &car, Context &)
{
    return car.Selected ? u"X"_qs : u" "_qs;
}

Value position(Car &car, Context &context)
{
    return double(context.filter.placeOf(car));
}

Value paddedNumber(Car &car, Context &)
{
    return car.Number.rightJustified(3);
}

Value name(Car &car, Context &)
{
    const bool isShared = car.FirstName.contains(u'/') || car.LastName.contains(u'/');
    return (isShared || car.LastName.isEmpty()) && !car.Driver.isEmpty() ? car.Driver
                                                                         : car.LastName;
}

/// A car that waits for its turn shows its qualifying group.
Value status(Car &car, Context &)
{
    if (car.QualifyingStatus.isEmpty() || (!car.Status.isEmpty() && !hasNotBeenOut(car)))
        return car.Status;
    const QString round = u"Round 1 / "_qs;
    QString group = car.QualifyingStatus;
    const qsizetype place = group.indexOf(round);
    return place < 0 ? group : group.remove(place, round.size());
}

Value points(Car &car, Context &context)
{
    return double(pointsWithRace(car, context.session));
}

Value lapsDown(Car &car, Context &context)
{
    return double(lapsToLeader(car, context.session, context.listed));
}

Value improvement(Car &car, Context &)
{
    const std::optional<qint64> places = placesGained(car);
    return places ? Value(double(*places)) : Value();
}

// Laps

template <auto reference>
Value lastLapDelta(Car &car, Context &)
{
    const std::optional<qint64> delta = lastLapTo(car.*reference, car);
    return delta ? Value(double(*delta)) : Value();
}

/// By how much it was faster than the leader's.
Value pace(Car &car, Context &context)
{
    Car *leader = context.listed.of(car).first;
    const bool areKnown = leader && leader->LastLapSpeed > 0 && car.LastLapSpeed > 0;
    return areKnown ? Value(car.LastLapSpeed - leadersLapFor(car, *leader).speed) : Value();
}

Value optimalLap(Car &car, Context &)
{
    return timeIfAny(car.OptimalLap.LapTime);
}

Value lapsLeft(Car &car, Context &context)
{
    const std::optional<qint32> laps = lapsToGo(car, context.session);
    return laps ? Value(double(*laps)) : Value();
}

Value mostLaps(Car &car, Context &context)
{
    const std::optional<qint32> laps = lapsToGo(car, context.session);
    return laps ? Value(double(car.Laps + *laps)) : Value();
}

Value towGap(Car &car, int lap)
{
    return timeIfAny(car.LapList.has(lap) ? car.LapList[lap].MinimumGap : 0);
}
Value towOfBestLap(Car &car, Context &)
{
    return towGap(car, FindBestLap(car));
}
Value towOfLastLap(Car &car, Context &)
{
    return towGap(car, car.Laps);
}

Value nonTowRank(Car &car, Context &context)
{
    return car.BestValidLapNumber > 0 ? numberIfAny<&Car::NonTowRank>(car, context) : Value();
}

Value nonTowSpeed(Car &car, Context &)
{
    return above0(LapSpeed(car.BestValidLapTime));
}

// Pit stops

Value stint(Car &car, Context &context)
{
    const std::optional<double> seconds = stintSeconds(car, context.session);
    return seconds ? Value(*seconds) : Value();
}

Value lastStop(Car &car, Context &)
{
    return double(lastPitLap(car));
}

Value stintLaps(Car &car, Context &)
{
    return double(lapsSincePit(car));
}

/// In thousandths of a mile, or in metres.
Value stintDistance(Car &car, Context &context)
{
    return context.session.TrackLength > 0
        ? Value(double(roundToInt(distanceSincePit(car, context.session) * 1000)))
        : Value();
}

template <int stopsAgo>
Value pitLaneTime(Car &car, Context &)
{
    const int stop = car.PitStopList.size() - 1 - stopsAgo;
    return timeIfAny(car.PitStopList.has(stop) ? car.PitStopList[stop].SectionTime : 0);
}

// Gaps on the road

Value gapOnTrack(Car &car, Context &)
{
    return timeIfAny(isActive(car) ? gapToCarAhead(car) : 0);
}

Value gapToNext(Car &car, Context &)
{
    Car *next = nextOnTrack(car);
    return timeIfAny(next && next != &car && isActive(car) ? gapToCarAhead(*next) : 0);
}

// Gaps in the results. The first car has none, but sorts as 0: it is no car without a time.

Car *qualifierAhead(Car &car)
{
    return car.QualifyingPosition == 1 ? &car
                                       : carAtPlace(QualifyingOrder, car.QualifyingPosition - 1);
}

Car *firstQualifier()
{
    Car *first = leaderOf(QualifyingOrder);
    return first && first->QualifyingLaps > 0 ? first : nullptr;
}

double runSpeed(Car *car, const TSessionInfo &session)
{
    return car ? qualifyingSpeed(*car, session) : 0;
}

/// A run that isn't over has none.
QString runGap(Car &car, Car *other, const TSessionInfo &session, const QString &none = {})
{
    if (!other || other->QualifyingTime <= 0 || car.QualifyingTime <= 0
        || other->QualifyingLaps != car.QualifyingLaps)
        return none;
    return fixedText((car.QualifyingTime - other->QualifyingTime) / unitsPerSecond(session), 7,
                     session.Decimals);
}

Value gapToAhead(Car &car, Context &context)
{
    if (const auto standing = context.listed.of(car); !IsRankedBySeries())
        return standing.isFirst && standing.gap.isEmpty() ? u"0"_qs : standing.gap;
    return runGap(car, qualifierAhead(car), context.session);
}

Value gapToFirst(Car &car, Context &context)
{
    if (const auto standing = context.listed.of(car); !IsRankedBySeries())
        return standing.isFirst ? u"0"_qs : standing.difference;
    Car *first = firstQualifier();
    return runGap(car, first ? first : leaderOf(DisplayOrder()), context.session, u"---"_qs);
}

Value gapToUs(Car &car, Context &context)
{
    return IsRankedBySeries() ? runGap(car, shownCar(TeamCarIndex), context.session)
                              : FormatGapToUs(car);
}

/// By how much a car is slower than the first listed one or than the one before it. Ovals count in
/// speeds, but not in a race.
template <bool thanFirst>
Value slowerBy(Car &car, Context &context)
{
    const TSessionInfo &session = context.session;
    if (!TrackRecord.IsOval || isRace(session))
        return {};
    const bool isRun = IsRankedBySeries();
    const auto standing = context.listed.of(car);
    Car *other = isRun ? (thanFirst ? firstQualifier() : qualifierAhead(car))
                       : (thanFirst || standing.isFirst ? standing.first : standing.before);
    const auto speedOf = [&](Car *one) {
        return isRun || !one ? runSpeed(one, session) : inShownUnits(one->BestLapSpeed, session);
    };
    const double own = speedOf(&car), others = speedOf(other);
    return own > 0 && others > 0 ? fixedText(others - own, 7, 3) : QString();
}

/// A car without a run has no average among those that have one.
Value averageLap(Car &car, Context &context)
{
    Ensure(Derived::LapAverages);
    const TSessionInfo &session = context.session;
    const bool lacksRun = IsRankedBySeries()
        && (runSpeed(&car, session) <= 0 || runSpeed(firstQualifier(), session) <= 0);
    return lacksRun ? Value() : lapTime<&Car::AverageLapTime>(car, context);
}

Value projectedLap(Car &car, Context &)
{
    return timeIfAny(projectedLapTime(car));
}

constexpr ScoreboardField Fields[] = {
    {u"IDX", serial},
    {u"CK", checkMark},
    {u"P", position},
    {u"Nr", paddedNumber},
    {u"ResultID", number<&Car::TransponderID>},
    {u"QualID", number<&Car::EntryKey>},
    {u"Name", name},
    {u"FastTime", lapTime<&Car::BestLapTime>, timeText},
    {u"Gap", gapToAhead},
    {u"Gap SPD", slowerBy<false>},
    {u"FL", numberIfAny<&Car::BestLapNumber>},
    {u"ElapsedTime", numberIfAny<&Car::ElapsedTime>, elapsed},
    {u"Laps", number<&Car::Laps>},
    {u"LapTime", lapTime<&Car::LastLapTime>, timeText},
    {u"± FLT", lastLapDelta<&Car::BestLapTime>, timeText},
    {u"PTS", points},
    {u"PTime", lapTime<&Car::PrevBestTime>, timeText},
    {u"± PT", lastLapDelta<&Car::PrevBestTime>, timeText},
    {u"Gap2Us", gapToUs},
    {u"Diff", gapToFirst},
    {u"Diff SPD", slowerBy<true>},
    {u"CLASS", text<&Car::ClassName>},
    {u"Status", status},
    {u"PIC", numberIfAny<&Car::ClassPosition>},
    {u"STINT", stint, seconds},
    {u"LSP", whereKnown<IsLastStopKnown, stintLaps>},
    {u"Pits", whereKnown<AreStopsKnown, number<&Car::PitStops>>},
    {u"BestSpeed", numberIfAny<&Car::BestLapSpeed>, speed},
    {u"LastSpeed", numberIfAny<&Car::LastLapSpeed>, speed},
    {u"Pace", pace, speedDifference},
    {u"Make", text<&Car::Make>},
    {u"Sponsor", text<&Car::Sponsor>},
    {u"Average", averageLap, timeText},
    {u"OR", numberIfAny<&Car::OverallRank>},
    {u"LapsDown", lapsDown},
    {u"BestTime", lapTime<&Car::OverallBestTime>, timeText},
    {u"St", numberIfAny<&Car::StartPosition>},
    {u"Led", whereKnown<AreCountsKnown, number<&Car::LapsLed>>, lapsLed},
    {u"LPit", whereKnown<IsLastStopKnown, lastStop>},
    {u"OutingLaps", whereKnown<IsLastStopKnown, stintLaps>},
    {u"MSP", whereKnown<IsLastStopKnown, stintDistance>},
    {u"ThisPit", pitLaneTime<0>, timeText},
    {u"LastPit", pitLaneTime<1>, timeText},
    {u"MaxL", mostLaps},
    {u"L2G", lapsLeft},
    {u"RollAvg", lapTime<&Car::RollingAverageTime>, timeText},
    {u"GapOnTrack", gapOnTrack, timeText},
    {u"GapToNext", gapToNext, timeText},
    {u"Optimal", optimalLap, timeOrSpeed},
    {u"Proj.", projectedLap, timeOrSpeed},
    {u"P+", numberIfAny<&Car::TrackProgressPosition>},
    {u"LLR", numberIfAny<&Car::LastLapRank>},
    {u"Imp", improvement},
    {u"CLSDiff", text<&Car::ClassGapToLeaderText>},
    {u"CLSGap", text<&Car::ClassGapAheadText>},
    {u"Chassis", text<&Car::Chassis>},
    {u"TireSupplier", text<&Car::Tires>},
    {u"Team", text<&Car::TeamName>},
    {u"Engine", text<&Car::Engine>},
    {u"BP", placeInRace<&Car::HighestPosition>},
    {u"WP", placeInRace<&Car::LowestPosition>},
    {u"TowFL", towOfBestLap, timeText},
    {u"TowLL", towOfLastLap, timeText},
    {u"NTR", whereKnown<IsTowKnown, nonTowRank>},
    {u"NTFLap", whereKnown<IsTowKnown, numberIfAny<&Car::BestValidLapNumber>>},
    {u"NTFTime", whereKnown<IsTowKnown, lapTime<&Car::BestValidLapTime>>, timeText},
    {u"NTFSpeed", whereKnown<IsTowKnown, nonTowSpeed>, speed},
};

constexpr std::pair<const char16_t *, const char16_t *> OtherNames[] = {
    {u"POS", u"P"},        {u"LD", u"LapsDown"},  {u"Outing Laps", u"OutingLaps"},
    {u"Tow FL", u"TowFL"}, {u"Tow LL", u"TowLL"},
};

bool isZero(const QString &text)
{
    return std::ranges::all_of(text, [](QChar c) { return c == u'0' || c == decimalSeparator(); });
}

/// These columns leave a car's gap to itself out.
bool hidesZero(const QString &title)
{
    return title == u"Gap" || title == u"Gap SPD" || title == u"Diff" || title == u"Diff SPD"
        || title == u"GAP2US";
}

} // namespace

bool hasGained(const TCompetitorInfo &car)
{
    return car.Position < car.PreviousPosition && car.ElapsedTime >= 0;
}

const ScoreboardField *scoreboardField(const QString &title)
{
    static const QHash<QString, const ScoreboardField *> fields = [] {
        const auto key = [](const char16_t *code) { return QString::fromUtf16(code).toUpper(); };
        QHash<QString, const ScoreboardField *> all;
        for (const ScoreboardField &field : Fields)
            all.insert(key(field.code), &field);
        for (const auto &[other, code] : OtherNames)
            all.insert(key(other), all.value(key(code)));
        return all;
    }();
    return fields.value(title.toUpper());
}

QStringList scoreboardCodes()
{
    QStringList codes{u"POS"_qs, u"LD"_qs};
    for (const ScoreboardField &field : Fields)
        codes += QString::fromUtf16(field.code);
    codes.sort(Qt::CaseInsensitive);
    return codes;
}

ScoreboardColumn::ScoreboardColumn(const QString &title)
    : m_title(title),
      m_field(scoreboardField(title)),
      m_otherwise(m_field ? ResultsColumn() : resultsColumn(title))
{
}

QString ScoreboardColumn::text(const TCompetitorInfo &car, int place,
                               const ScoreboardContext &context) const
{
    if (const ResultsField *field = m_otherwise.field) {
        const ResultsOptions options{.asSpeed = context.asSpeed};
        return field
            ->write(
                car,
                {context.session, options, m_otherwise.section, m_otherwise.number, context.listed})
            .text;
    }
    if (!m_field)
        return {};
    const Value value = m_title == u"POS" ? Value(double(place)) : m_field->value(car, context);
    if (const QString *text = std::get_if<QString>(&value))
        return hidesZero(m_title) && isZero(*text) ? QString() : *text;
    const double *number = std::get_if<double>(&value);
    if (!number)
        return {};
    if (m_field->format)
        return m_field->format(*number, context);
    return QString::number(qint64(*number));
}
