#include "SeriesRecord.h"

#include "Derived.h"
#include "Drivers.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitStops.h"
#include "RunningOrders.h"
#include "StruckLaps.h"
#include "TimeGearFields.h"
#include "TimeText.h"
#include "Vocabulary.h"

namespace {

/// The warm-up lap and four that count.
constexpr int RunLaps = 5;

constexpr int SeriesQualifying = 100;
constexpr int IsQualifyingNow = 200;
constexpr int IsRetired = 115;

struct SeriesStatus
{
    qint32 code;
    QStringView text;
    int runLaps = 0; ///< that make a qualifying run, where it tells of that
};

/// Without a text when the code isn't known.
SeriesStatus statusOf(qint32 code)
{
    static constexpr SeriesStatus known[] = {{SeriesQualifying, u"Qualifying"},
                                             {101, u"Qualified - Fast 6"},
                                             {102, u"Qualified - Top 12"},
                                             {103, u"Qualified - Opening Day"},
                                             {104, u"Qualified - Last Chance Qualifier"},
                                             {105, u"Qualified - Special Session;//Qualifying"},
                                             {106, u"Bumped"},
                                             {107, u"Withdrawn - Top 6"},
                                             {108, u"Failed - Opening Day"},
                                             {109, u"Failed - Bump attempt Last Chance"},
                                             {110, u"Withdrawn"},
                                             {111, u"Waived Off"},
                                             {112, u"No Attempt"},
                                             {113, u"Withdrawn - Top 12"},
                                             {114, u"Incomplete"},
                                             {IsRetired, u"Retired Attempt"},
                                             {IsQualifyingNow, u"Qualifying"},
                                             {201, u"Single Lap", 1},
                                             {202, u"Two Lap", 2},
                                             {204, u"Four Lap", 4},
                                             {300, u"Round 1 / Group 1", 1},
                                             {301, u"Round 1 / Group 2", 1},
                                             {302, u"Round 2", 1},
                                             {303, u"Round 3", 1}};
    const auto found = std::ranges::find(known, code, &SeriesStatus::code);
    return found != std::end(known) ? *found : SeriesStatus{code, {}};
}

/// Not one in laps, and not the dashes of a car without a time.
bool isTime(QStringView gap)
{
    return !gap.contains(u"LAP", Qt::CaseInsensitive)
        && std::any_of(gap.begin(), gap.end(), [](QChar letter) { return letter.isDigit(); });
}

void take(QString &value, QStringView field)
{
    if (!field.isEmpty() && value != field)
        value = field.toString();
}

} // namespace

SeriesRecord::SeriesRecord(const TTimeGear &decoder, QStringView packet, Numbers numbers)
    : m_decoder(decoder), m_numbers(numbers)
{
    TimeGearFields reader(packet);
    for (size_t field = 1; field < m_fields.size() && !reader.atEnd(); ++field)
        m_fields[field] = reader.next();
}

void SeriesRecord::clear(std::initializer_list<int> fields)
{
    for (const int field : fields)
        (*this)[field] = {};
}

bool SeriesRecord::toNumber(QStringView text, qint32 &value) const
{
    return m_numbers == Hexadecimal ? toHexInteger(text, value) : m_decoder.toFeedInt(text, value);
}

qint32 SeriesRecord::number(int field, qint32 otherwise) const
{
    toNumber((*this)[field], otherwise);
    return otherwise;
}

qint32 SeriesRecord::count(int field, int limit) const
{
    const qint32 value = number(field, 0);
    return Limits::within(value, limit) ? value : 0;
}

void SeriesRecord::takeQualifying(TCompetitorInfo &car) const
{
    if (const qint32 rank = number(9, -1); Limits::within(rank, Limits::Positions))
        car.QualifyingPosition = rank;
    if (const qint32 start = number(10, 0); start > 0 && start <= Limits::Positions) {
        car.StartPosition = start;
        NotePosition(car, start);
    }
    if (const qint32 laps = number(14, -1); Limits::within(laps, Limits::Laps))
        car.QualifyingLaps = laps;
    car.QualifyingLapList.growTo(RunLaps);
    for (int lap = 0; lap < RunLaps; ++lap) {
        qint64 &time = car.QualifyingLapList[lap].LapTime;
        time = number(16 + lap, qint32(time));
    }
    car.QualifyingTime = number(21, car.QualifyingTime);
}

qint32 SeriesRecord::takeStatus(int carIndex) const
{
    TCompetitorInfo &car = CompetitorList[carIndex];
    const QStringView field = (*this)[22];
    qint32 code = -1;
    if (hasStatusText || field.size() > 4 || !m_decoder.toFeedInt(field, code)) {
        car.QualifyingStatus = field.toString();
        return -1;
    }
    const auto [_, text, runLaps] = statusOf(code);
    car.QualifyingStatus = text.isEmpty() ? u"UNKNOWN (%1)"_qs.arg(code) : text.toString();
    if (code == SeriesQualifying || code == IsQualifyingNow)
        CurrentQualifier = carIndex;
    else if (code == IsRetired)
        car.Status = u"DQ"_qs;
    qint32 &lapsOfRun = SessionRecord.QualifyingLaps;
    lapsOfRun = runLaps > 0 ? runLaps : std::max(1, lapsOfRun);
    return code;
}

void SeriesRecord::takeLapTimes(TCompetitorInfo &car) const
{
    car.LastLapTime = number(13, qint32(car.LastLapTime));
    if (const qint32 best = number(11, -1); best >= 0) {
        car.BestLapTime = best;
        car.BestLapNumber = count(12, Limits::Laps);
        PassOverStruckLap(car, car.BestLapNumber, car.BestLapTime);
    }
}

void SeriesRecord::takeElapsed(TCompetitorInfo &car) const
{
    if (const qint32 elapsed = number(15, 0); elapsed > 0)
        car.ElapsedTime = std::max<qint64>(car.ElapsedTime, elapsed);
}

void SeriesRecord::takeGaps(TCompetitorInfo &car) const
{
    const QStringView toLeader = (*this)[23];
    const QStringView toAhead = (*this)[24];
    const int decimals = std::min(TimeDecimals, SessionRecord.Decimals);
    const bool isAsSent =
        TimeDecimals == SessionRecord.Decimals || !isTime(toLeader) || !isTime(toAhead);
    const auto shown = [&](QStringView gap) {
        return isAsSent ? gap.toString()
                        : fixedText(TimeTextToSeconds(gap.toString()), 15, decimals);
    };
    car.GapToLeader = shown(toLeader);
    car.GapToAhead = shown(toAhead);
}

qint64 SeriesRecord::stops(const TCompetitorInfo &car) const
{
    return countedStops(car, count(26, Limits::Laps));
}

qint64 SeriesRecord::lastPitLap(const TCompetitorInfo &car) const
{
    const qint64 lap = count(27, Limits::Laps);
    return isStopDeleted(car, lap) ? car.LastPitLap : lap;
}

void SeriesRecord::takeEntry(TCompetitorInfo &car) const
{
    const SeriesRecord &record = *this;
    take(car.ClassName, record[33]);
    take(car.Make, record[34].trimmed());
    take(car.TeamName, record[36]);
    if (car.FirstName.isEmpty() && car.LastName.isEmpty())
        setDriver(car, (record[31].toString() + u' ' + record[32].toString()).trimmed());
    car.IsRookie = record[35] == u"Rookie";
    car.OffTrack = record[42] == u"1";
    if (car.OffTrack && isActive(car))
        car.Status = u"Off-Track"_qs;
    car.EntrantPoints = number(37, car.EntrantPoints);
    car.ChassisPoints = number(40, car.ChassisPoints);
    car.EnginePoints = number(41, car.EnginePoints);
    toInteger(driverNumber, car.DriverID);
    car.Points = number(38, car.Points);
}

void takeEngine(TCompetitorInfo &car, QChar letter)
{
    if (letter == u'C')
        car.Engine = u"Chevy"_qs;
    else if (letter == u'H')
        car.Engine = u"Honda"_qs;
    else if (letter == u'L')
        car.Engine = u"Lotus"_qs;
}

void takeSeriesPlaces(int carIndex, qint32 formerPosition, qint32 formerRank)
{
    const TCompetitorInfo &car = CompetitorList[carIndex];
    MarkChanged(Derived::ClassLeaders);
    MarkChanged(Derived::LastLaps);
    MoveInOrder(LiveOrder, formerPosition, car.Position, carIndex, car.Laps);
    MoveInOrder(QualifyingOrder, formerRank, car.QualifyingPosition, carIndex, car.QualifyingLaps);
}
