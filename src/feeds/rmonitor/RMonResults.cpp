#include "Derived.h"
#include "FieldReader.h"
#include "LapCharts.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitLane.h"
#include "RMonDecoder.h"
#include "Registry.h"
#include "ResultRows.h"
#include "RunningOrders.h"
#include "StruckLaps.h"
#include "TimeText.h"

namespace {

/// Servers may leave a 0 out.
bool toCount(QStringView text, qint32 &count)
{
    return text.isEmpty() || toInteger(text, count);
}

bool nextLap(FieldReader &fields, qint32 &lap)
{
    return toCount(fields.next().trimmed(), lap) && Limits::within(lap, Limits::Laps);
}

qint32 nextTime(FieldReader &fields)
{
    return TimeTextToMilliseconds(fields.next().toString());
}

void takeClass(TCompetitorInfo &car, qint32 number, const QString &name)
{
    if (car.ClassIndex == number)
        return;
    car.ClassIndex = number;
    if (!name.isEmpty())
        car.ClassName = name;
    MarkChanged(Derived::ClassLeaders);
}

void takeBestLap(TCompetitorInfo &car, qint32 number, qint64 time)
{
    GiveToldLapBack(car, number, time);
    PassOverStruckLap(car, number, time);
    car.BestLapSpeed = LapSpeed(time);
    if (car.BestLapNumber == number && car.BestLapTime == time)
        return;
    const bool isStruck = HasTime(car.BestLapTime) && (time < 1 || time > car.BestLapTime);
    if (car.BestLapNumber != number) {
        car.SecondBestLapNumber = car.BestLapNumber;
        car.SecondBestLapTime = car.BestLapTime;
    }
    car.BestLapNumber = number;
    car.BestLapTime = time;
    TLapTimes &lap = car.BestLap;
    const int known = FindBestLap(car);
    lap = known > 0 ? car.LapList[known] : TLapTimes();
    if (known == 0) { // driven before the feed was there
        lap.LapNumber = number;
        lap.LapTime = time;
        lap.ElapsedTime = car.ElapsedTime;
        lap.TrackStatus = SessionRecord.TrackStatus;
    }
    if (isStruck)
        findOtherBests(car);
    else
        FindDriversBests(car); // a first way out of the pits may have been shorter
    StrikeWithdrawnLaps(car);
    MarkChanged(Derived::ClassLeaders);
    MarkChanged(Derived::SectionRanks);
    MarkChanged(Derived::TrackProgress); // laps in progress are compared with it
}

/// Returns the former place. The one that counts as such is that of the car's last lap, if any.
qint32 moveTo(TCompetitorInfo &car, qint32 position)
{
    const qint32 former = std::exchange(car.Position, position);
    if (car.PreviousPosition == 0)
        car.PreviousPosition = former;
    return former;
}

/// Moves the car in the running order to the place that the feed gives it.
void takePlace(int index, qint32 position)
{
    TCompetitorInfo &car = CompetitorList[index];
    const qint32 former = moveTo(car, position);
    if (position == 1)
        SessionRecord.LeaderNumber = car.Number;
    if (LiveOrder.has(position) && LiveOrder[position].Index == index)
        return;
    MoveInOrder(LiveOrder, former, position, index, car.Laps);
    MarkChanged(Derived::ClassLeaders);
}

/// Makes room at a place in front of the car: those from there on to its own place move back.
void moveBack(const TCompetitorInfo &car, qint32 position)
{
    LiveOrder.growTo(car.Position + 1);
    for (int place = car.Position; place > position; --place) {
        LiveOrder[place] = LiveOrder[place - 1];
        if (!CompetitorList.has(LiveOrder[place].Index))
            continue;
        TCompetitorInfo &other = CompetitorList[LiveOrder[place].Index];
        moveTo(other, place);
        other.PositionMark = u'-';
    }
}

/// The gaps by best laps; the leader, and who has no time, shows the text given.
void writeBestLapGaps(TCompetitorInfo &car, const QString &none, bool withMinutes, int digits)
{
    const auto update = [&](int place, qint64 &time, QString &text) {
        const TCompetitorInfo *other = liveCarAt(LiveOrder, place);
        if (!other || !HasTime(other->BestLapTime))
            return;
        time = car.BestLapTime - other->BestLapTime;
        const double seconds = double(time) / 1000;
        text = withMinutes ? FormatSeconds(seconds, true, digits) : fixedText(seconds, 7, digits);
    };
    car.GapLeaderMark = car.GapAheadMark = u'|';
    car.LapsBehindLeader = car.LapsBehindAhead = 0;
    if (car.Position < 2 || !HasTime(car.BestLapTime)) {
        car.TimeBehindLeader = car.TimeBehindAhead = 0;
        car.GapToLeader = car.GapToAhead = none;
        return;
    }
    update(1, car.TimeBehindLeader, car.GapToLeader);
    update(car.Position - 1, car.TimeBehindAhead, car.GapToAhead);
}

/// The standings that open a connection may tell its best lap before the laps: lap 0 is the grid.
bool isCounted(const TCompetitorInfo &car)
{
    return car.Laps != 0 || car.BestLapNumber == 0;
}

/// The result at the end of the car's latest lap: what the others do until its next one is theirs.
void updateLap(TCompetitorInfo &car)
{
    if (car.Laps < 1)
        return;
    car.LapList.growTo(car.Laps + 1);
    TLapTimes &lap = car.LapList[car.Laps];
    if (lap.Position > 0)
        return;
    Ensure(Derived::ClassPositions);
    lap.Position = car.Position;
    lap.ClassPosition = car.ClassPosition;
    lap.GapToLeader = car.GapToLeader;
    lap.GapToAhead = car.GapToAhead;
    LapChanged(car.Laps);
}

} // namespace

void TRMON::DecodeResultInfo(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    const QStringView command = fields.next();
    const QString registration = fields.next().toString();
    if (isNoCar(registration) || registration.isEmpty())
        return;
    const QStringView number = fields.next();
    qint32 classNumber = -1;
    qint32 laps = 0, bestLap = 0, secondBestLap = 0;
    bool isValid = fields.nextInteger(classNumber) && classNumber < Limits::Classes;
    const QStringView lapsText = fields.next().trimmed();
    isValid &= toCount(lapsText, laps) && Limits::within(std::abs(qint64(laps)), Limits::Laps);
    const QString total = fields.next().trimmed().toString();
    const QStringView lapStatus = fields.next();
    isValid &= nextLap(fields, bestLap);
    const qint32 bestTime = nextTime(fields);
    isValid &= nextLap(fields, secondBestLap);
    const qint32 secondBestTime = nextTime(fields);
    if (!isValid)
        return reportInvalid(u"Message", command);
    const QString className = GetClassName(classNumber);
    if (className == u"X2")
        return;
    const int index = FindOrAddCompetitor(registration, -1, true);
    if (index < 0 || isUnrelated(CompetitorList[index]))
        return;

    TCompetitorInfo &car = CompetitorList[index];
    const qint64 told = total.isEmpty() ? -1 : TimeTextToMilliseconds(total);
    if (lapsText.isEmpty() && losesTime(car, told)) {
        News.status = u"null lap"_qs;
        return;
    }
    car.DisplayNumber = number.toString();
    car.LapStatus = lapStatus.toString();
    takeClass(car, classNumber, className);
    qint64 elapsed = total.isEmpty() ? car.ElapsedTime : told;
    if (laps == 0 && elapsed == NoTime)
        elapsed = -1;
    m_corrections.followCount(car, laps, elapsed);
    if (car.Laps != laps || car.ElapsedTime != elapsed) {
        MarkChanged(Derived::ClassLeaders);
        MarkChanged(Derived::BestTimes);
    }
    car.Laps = laps;
    car.ElapsedTime = elapsed;
    car.BestLapMark = car.BestLapNumber == bestLap ? u'|' : u'+';
    takeBestLap(car, bestLap, bestTime);
    car.SecondBestLapNumber = secondBestLap;
    car.SecondBestLapTime = secondBestTime;

    fillClassName(car);
    if (DatabaseEnabled)
        lookUpStoredBest(car);
    UpdateOverallBest(car);
    addResultRow(car);
    News.result = index;
}

int TRMON::readBestLap(FieldReader &fields, qint32 &position, qint32 &lap)
{
    const QStringView command = fields.next();
    const bool hasPosition = fields.nextInteger(position) && position <= Limits::Positions;
    const QString registration = fields.next().toString();
    if (isNoCar(registration))
        return -1;
    if (!nextLap(fields, lap) || !hasPosition) {
        reportInvalid(u"Message", command);
        return -1;
    }
    return position < 1 ? -1 : FindOrAddCompetitor(registration, -1, true);
}

void TRMON::DecodePracticeInfo(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    qint32 position = 0;
    qint32 lap = 0;
    const int index = readBestLap(fields, position, lap);
    if (index < 0 || isUnrelated(CompetitorList[index]))
        return;

    News.result = index;
    News.positions = true;
    TCompetitorInfo &car = CompetitorList[index];
    if (!isRace())
        takePlace(index, position);
    const qint32 time = std::max(0, nextTime(fields));
    const bool hadTime = HasTime(car.BestLapTime);
    if (hadTime && lap < car.BestLapNumber)
        m_setBack.insert(car.Number);
    if (time > 0 || hadTime) { // the timekeepers may strike all its times
        takeBestLap(car, time > 0 ? lap : 0, time);
        car.BestLapMark = car.Laps >= 2 && car.BestLapNumber == car.Laps ? u'+' : u'-';
        fillClassName(car);
        lookUpStoredBest(car);
        UpdateOverallBest(car);
        if (!isRace()) {
            car.PositionMark = car.Position < car.PreviousPosition ? u'+' : u'|';
            writeBestLapGaps(car, u"---"_qs, ShowMinutes,
                             std::min(SessionRecord.Decimals, TimeDecimals));
            if (isCounted(car))
                updateLap(car);
        }
        if (car.Status == u"***")
            car.Status = CarStatus::NotBeenOut;
        addResultRow(car);
        if (isCounted(car))
            storeBestLap(car);
    }
    if (SessionRecord.RunName.startsWith(u'S'))
        followSingleRun(index);
}

/// One car after the other qualifies.
void TRMON::followSingleRun(int index)
{
    const TCompetitorInfo &car = CompetitorList[index];
    if (!isActive(car) || car.Laps != 0 || car.ElapsedTime <= 0)
        return;
    for (const TScoreboard &place : LiveOrder)
        if (CompetitorList.has(place.Index) && isActive(CompetitorList[place.Index]))
            CompetitorList[place.Index].Status = u"DONE"_qs;
}

void TRMON::DecodeQualifyingInfo(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    qint32 position = 0;
    qint32 lap = 0;
    const int index = readBestLap(fields, position, lap);
    if (index < 0 || isUnrelated(CompetitorList[index]))
        return;

    News.result = index;
    News.laps = News.positions = true;
    TCompetitorInfo &car = CompetitorList[index];
    fields.next();
    takeBestLap(car, lap, nextTime(fields));
    QString status = fields.next().toString();
    fields.next();
    fields.next();
    static constexpr QStringView words[] = {u"Warmup", u"Points", u"Qualified",
                                            {},        u"- ? -",  u"DNQ"};
    qint32 code = -1;
    if (!fields.nextInteger(code))
        News.status = u"error calculating behindleader."_qs;
    if (code >= 0 && code < int(std::size(words)) && !words[code].isEmpty())
        status = words[code].toString();

    fillClassName(car);
    if (DatabaseEnabled)
        lookUpStoredBest(car);
    UpdateOverallBest(car);
    // Without sections that make a lap the best one stands for it.
    if (position == 1 && LapTimeOfSections(SessionOptimalLap.SectionTimes) == 0) {
        SessionOptimalLap.LapTime = car.BestLapTime;
        SessionOptimalLap.LapNumber = car.BestLapNumber;
        SessionOptimalLap.ElapsedTime = car.ElapsedTime;
    }
    if (!isRace()) {
        const bool improved = position < car.Position;
        if (improved)
            moveBack(car, position);
        takePlace(index, position);
        car.PositionMark = improved ? u'+' : u'|';
        writeBestLapGaps(car, u"0.000"_qs, true, 3);
        if (isCounted(car))
            updateLap(car);
    }
    // "Active" isn't said of the pit lane, where a line has seen the car.
    const bool isInLane = isInPits(car) && isPitLine(car.Location.LastTimeLine);
    if (status != CarStatus::Active || !isInLane)
        car.Status = status;
    addResultRow(car);
    storeBestLap(car);
}
