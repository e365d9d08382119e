#include "PitStopTable.h"

#include "DateTimes.h"
#include "Fuel.h"
#include "Guarded.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitLane.h"
#include "PitStops.h"
#include "ReportTable.h"
#include "Road.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Stints.h"

#include <map>

namespace {

constexpr int LapsAround = 4;

/// The numbers of the columns below: a long race has too many cells to find each by its name.
// clang-format off
enum Field {
    Place, Car, Class, Driver, Stop, Lap, BaseLap, InLap, PitLane, OutLap, Total, Average, TimeLost,
    FirstLapAfter = TimeLost + LapsAround + 1,
    Flag = FirstLapAfter + LapsAround, InRank, OutRank, ElapsedTime, StintTime, ClsInRank,
    ClsOutRank, InDriver, OutElapsedTime, GapOnTrack, LSP, GL, YL, FuelUsed, FuelEconomy, TOD,
    Engine, FirstSection
};

ReportColumns columns(const std::vector<int> &sections)
{
    using enum ColumnType;
    ReportColumns all = {
        {u"P"_qs, Int32, 3},           {u"Car"_qs, Text, 3},          {u"Class"_qs, Text, 6},
        {u"Driver"_qs, Text, 18},      {u"Stop"_qs, Int32, 3},        {u"Lap"_qs, Int32, 3},
        {u"BaseLap"_qs, Float, 8},     {u"InLap"_qs, Float, 8},       {u"PitLane"_qs, Float, 8},
        {u"OutLap"_qs, Float, 8},      {u"Total"_qs, Float, 8},       {u"Average"_qs, Float, 8},
        {u"TimeLost"_qs, Float, 8},    {u"Pit-4"_qs, Float, 8},       {u"Pit-3"_qs, Float, 8},
        {u"Pit-2"_qs, Float, 8},       {u"Pit-1"_qs, Float, 8},       {u"Pit+1"_qs, Float, 8},
        {u"Pit+2"_qs, Float, 8},       {u"Pit+3"_qs, Float, 8},       {u"Pit+4"_qs, Float, 8},
        {u"Flag"_qs, Text, 3},         {u"InRank"_qs, Int32, 3},      {u"OutRank"_qs, Int32, 3},
        {u"ElapsedTime"_qs, Float, 12}, {u"StintTime"_qs, Float, 12}, {u"ClsInRank"_qs, Int32, 3},
        {u"ClsOutRank"_qs, Int32, 3},  {u"InDriver"_qs, Text, 18},    {u"OutElapsedTime"_qs, Float, 12},
        {u"GapOnTrack"_qs, Float, 8},  {u"LSP"_qs, Int32, 3},         {u"GL"_qs, Int32, 3},
        {u"YL"_qs, Int32, 3},          {u"FuelUsed"_qs, Float, 8},    {u"FuelEconomy"_qs, Float, 8},
        {u"TOD"_qs, Float, 12},        {u"Engine"_qs, Text, 12}};
    // clang-format on
    for (const QString &way : SectionWays)
        for (const int section : sections)
            all.push_back({way + TrackRecord.Sections[section].Name, Float, 8});
    return all;
}

/// A lap has the driver who ended it: the new one, unless it ends in the pit lane.
QString driverComingIn(const TCompetitorInfo &car, int lap)
{
    const auto hasDriver = [&car](int number) { return !lapOrNone(car, number).Driver.isEmpty(); };
    const bool endsInPitLane = PitOutLineIndex < PitInLineIndex;
    return driverOfLap(car, !endsInPitLane && hasDriver(lap) && hasDriver(lap - 1) ? lap - 1 : lap);
}

SqlValue secondsIfAny(qint64 time)
{
    return ifAny(inSeconds(double(time)));
}

SqlValue lapTime(const TCompetitorInfo &car, int lap)
{
    const qint64 time = lapOrNone(car, lap).LapTime;
    return secondsIfAny(HasTime(time) ? time : 0);
}

qint32 sectionTime(const TCompetitorInfo &car, int lap, int section)
{
    const TSectionTimes *time = shownSection(car, lap, section);
    return time ? time->SectionTime : 0;
}

bool changesFlag(qint64 begin, qint64 end)
{
    const auto next = std::ranges::upper_bound(FlagPeriods, begin, {}, &TFlagInfo::StartTime);
    return next != FlagPeriods.end() && next->StartTime < end;
}

/// By lap the flag under which it was driven, from its beginning to its end and not through the
/// pits. A green lap that wasn't at speed has none: a car that has spun often stops next.
using LapFlags = std::vector<std::optional<QChar>>;

LapFlags flagsOfLaps(const TCompetitorInfo &car)
{
    LapFlags flags(size_t(car.LapList.size()));
    for (int number = 2; number < car.LapList.size(); ++number) {
        const TLapTimes &before = car.LapList[number - 1];
        const TLapTimes &lap = car.LapList[number];
        const QChar flag = flagLetter(lap.TrackStatus.text());
        if (!HasTime(lap.LapTime) || isPitLap(before) || isPitLap(lap)
            || flagLetter(before.TrackStatus.text()) != flag)
            continue;
        if (!changesFlag(lap.ElapsedTime - lap.LapTime, lap.ElapsedTime)
            && (flag != u'G' || wasAtSpeed(car, number)))
            flags[size_t(number)] = flag;
    }
    return flags;
}

/// Before and after a stop under yellow: who closes up on the way is faster than the queue, and his
/// laps tell nothing of what the stop has cost. If the way in took longer than such a lap, he has
/// reached the queue there.
bool wasInQueue(const TCompetitorInfo &car, int lap, qint64 wayIn, const LapFlags &flags)
{
    const auto timeUnderYellow = [&](int number) {
        const bool isYellow = number > 0 && number < int(flags.size()) && flags[number] == u'Y';
        return isYellow ? car.LapList[number].LapTime : 0;
    };
    const auto [least, most] = std::minmax({timeUnderYellow(lap - 1), timeUnderYellow(lap + 2)});
    return least > 0 && !isFarSlower(std::max(most, wayIn), least);
}

/// The time of the nearest lap that was driven under the flag of the stop: no other one tells what
/// the stop has cost.
SqlValue baseLapOf(const TCompetitorInfo &car, const TSectionTimes &stop, const LapFlags &flags)
{
    const QChar flag = flagLetter(stop.TrackStatus.text());
    for (int distance = 1; distance < car.LapList.size(); ++distance)
        for (const int lap : {stop.Lap - distance, stop.Lap + distance})
            if (car.LapList.has(lap) && flags[size_t(lap)] == flag)
                return lapTime(car, lap);
    return {};
}

/// At the first line on the road: the pit lane has no gaps. 0 = none.
qint64 gapAfter(const TCompetitorInfo &car, const TSectionTimes &stop)
{
    if (stop.SectionTime <= 0)
        return 0;
    const TCrossingInfo *first = nullptr;
    const int last = std::min(stop.Lap + 2, car.LapList.size() - 1); // a line can begin a lap
    for (int lap = stop.Lap; lap <= last; ++lap)
        for (const TCrossingInfo &crossing : car.LapList[lap].Crossings)
            if (crossing.ElapsedTime > stop.ElapsedTime && !isPitLine(crossing.TimeLine)
                && (!first || crossing.ElapsedTime < first->ElapsedTime))
                first = &crossing;
    const bool isToCome =
        first && ReplayState.Active && first->ElapsedTime >= elapsedNow(ShownSession());
    return first && !isToCome ? first->GapOnTrack : 0;
}

/// Sums of times that are exact in time units should not end in ...99999.
double exact(double seconds)
{
    return std::round(seconds * 1e5) / 1e5;
}

/// The car that led each lap among the listed classes, null where none is known.
std::vector<const TCompetitorInfo *> lapLeaders(const CarFilter &listed)
{
    const auto counts = [&listed](const TCompetitorInfo *car) {
        return car && listed.passesClass(car->ClassName);
    };
    const auto carOf = [](const TLapInfo &place) { return liveCar(place.Number); };
    std::vector<const TCompetitorInfo *> leaders;
    for (const DynArray<TLapInfo> &places : LapChart) {
        const auto first = std::ranges::find_if(places, counts, carOf);
        leaders.push_back(first == places.end() ? nullptr : carOf(*first));
    }
    return leaders;
}

class PitStopRows
{
public:
    PitStopRows(RecordSet &table, const PitStopOptions &options)
        : m_table(table), m_options(options)
    {
        if (m_againstLeader)
            m_leaders = lapLeaders(m_options.listed);
    }

    void addCar(const TCompetitorInfo &car)
    {
        for (int index = 0; index < car.PitStopList.size(); ++index) {
            const TSectionTimes &stop = car.PitStopList[index];
            const bool isOnlyCounted =
                !wasSeen(stop) && stop.ElapsedTime == 0; // before a late join
            if (stop.Lap > 0 && !isOnlyCounted && beginRow(car, stop.Lap))
                writeStop(car, index);
        }
        const bool isOver = isFlag(ShownSession().TrackStatus, u"CKU") && hasFinished(car);
        const bool ranOn = car.PitStopList.isEmpty() || car.PitStopList.last().Lap < car.Laps;
        if (m_options.stopAtChecker && isOver && ranOn && IsLastStopKnown(car)
            && beginRow(car, car.Laps))
            writeFinish(car);
    }

private:
    void set(int field, const SqlValue &value) { m_table.set(m_row, field, value); }

    /// A later record of the same lap takes the row of the first, unless that is complete.
    bool beginRow(const TCompetitorInfo &car, int lap)
    {
        m_row = m_table.locate({{Car, car.Number}, {Lap, lap}});
        if (m_row >= 0)
            return m_table.isNull(m_row, FirstLapAfter + LapsAround - 1);
        m_row = m_table.insert(
            {{Car, car.Number}, {Lap, lap}, {Class, car.ClassName}, {Engine, car.Engine}});
        return true;
    }

    /// And not only told with the lap.
    static bool wasSeen(const TSectionTimes &stop)
    {
        return stop.SectionTime > 0 || stop.StartTOD > 0;
    }

    void writeStop(const TCompetitorInfo &car, int index)
    {
        const TSectionTimes &stop = car.PitStopList[index];
        const TSectionTimes *before = index > 0 ? &car.PitStopList[index - 1] : nullptr;
        const int lap = stop.Lap;
        set(Place, ifAny(lapOrNone(car, lap).Position));
        set(Driver, driverComingIn(car, lap));
        set(InDriver, driverOfLap(car, lap + 1));
        writeNumber(car, index);
        writeMoments(stop, car);
        // The list lacks the stops before a late join.
        const bool areAllSeen = HasSeenAllLaps(car);
        if (before || ((areAllSeen || tellsTotals()) && car.PitStops <= car.PitStopList.size())) {
            if (areAllSeen || (wasSeen(stop) && (!before || wasSeen(*before))))
                writeStintTime(stop, before);
            writeStint(car, before ? before->Lap : 0, lap);
        }
        set(PitLane, secondsIfAny(stop.SectionTime));
        set(Flag, stop.TrackStatus.text().left(1));
        set(GapOnTrack, secondsIfAny(gapAfter(car, stop)));
        set(InRank, ifAny(lapOrNone(car, lap - 1).Position));
        set(ClsInRank, ifAny(lapOrNone(car, lap - 1).ClassPosition));
        set(OutRank, ifAny(lapOrNone(car, lap + 1).Position));
        set(ClsOutRank, ifAny(lapOrNone(car, lap + 1).ClassPosition));
        if (m_spansTwoLaps)
            writeOverTwoLaps(car, lap);
        else
            writeWithinLap(car, lap);
        writeSections(car, lap);
        const bool isCaution = flagLetter(stop.TrackStatus.text()) == u'Y';
        if (!changesFlagAround(stop)
            && (!isCaution || wasInQueue(car, lap, written(InLap), flagsOf(car))))
            set(BaseLap,
                m_againstLeader ? leadersLap(car, stop) : baseLapOf(car, stop, flagsOf(car)));
        writeTotals();
    }

    /// On the way in, in the lane or on the way out: then no lap tells what the stop has cost.
    bool changesFlagAround(const TSectionTimes &stop) const
    {
        return changesFlag(stop.ElapsedTime - written(PitLane) - written(InLap),
                           stop.ElapsedTime + written(OutLap));
    }

    qint64 written(Field time) const { return inTimeUnits(m_table.real(m_row, time)); }

    void writeMoments(const TSectionTimes &stop, const TCompetitorInfo &car)
    {
        set(ElapsedTime,
            secondsIfAny(stop.ElapsedTime > 0 ? stop.ElapsedTime : pitInTime(stop).value_or(0)));
        set(OutElapsedTime, secondsIfAny(stop.ElapsedTime));
        set(TOD,
            timeOfDay(stop.TOD > 0            ? stop.TOD
                          : stop.StartTOD > 0 ? lapOrNone(car, stop.Lap).TOD
                                              : 0));
    }

    /// The list lacks the stops before a late join, of which a feed may tell the number.
    void writeNumber(const TCompetitorInfo &car, qint64 index)
    {
        if (AreCountsKnown(car))
            set(Stop, index + std::max<qint64>(0, car.PitStops - car.PitStopList.size()));
    }

    void writeStintTime(const TSectionTimes &stop, const TSectionTimes *before)
    {
        const qint64 in = pitInTime(stop).value_or(stop.ElapsedTime - stop.SectionTime);
        if (!before || before->ElapsedTime > 0)
            set(StintTime, secondsIfAny(in - (before ? before->ElapsedTime : 0)));
    }

    static SqlValue timeOfDay(qint64 time)
    {
        return secondsIfAny(time % timeUnits(MillisecondsPerDay));
    }

    /// The laps behind the stop before, 0 = the start, up to the last.
    void writeStint(const TCompetitorInfo &car, int before, int last)
    {
        int yellow = 0;
        bool areKnown = true;
        double gallons = before > 0 ? 0 : FuelOnLap(car, 0);
        for (int lap = before + 1; lap <= last; ++lap) {
            const std::optional<bool> isGreen = wasRaced(car, lap);
            areKnown &= lap == last || isGreen.has_value();
            yellow += !isGreen.value_or(true);
            gallons += FuelOnLap(car, lap);
        }
        const int laps = std::max(0, last - before);
        set(LSP, laps);
        if (!areKnown)
            return;
        m_table.set(m_row, {{YL, yellow}, {GL, laps - yellow}});
        if (car.GreenFuelEconomy > 0 && car.YellowFuelEconomy > 0)
            set(FuelUsed, SessionRecord.MetricUnits ? gallons * LitresPerGallon : gallons);
    }

    const LapFlags &flagsOf(const TCompetitorInfo &car)
    {
        const auto [flags, isNew] = m_flags.try_emplace(&car);
        if (isNew)
            flags->second = flagsOfLaps(car);
        return flags->second;
    }

    /// What the leader's lap took while the car came in, or the last one before that was no stop of
    /// his own; none until the car has ended that lap.
    SqlValue leadersLap(const TCompetitorInfo &car, const TSectionTimes &stop)
    {
        const int lap = stop.Lap;
        const int last = int(m_leaders.size()) - 1;
        // A marked car of another class is listed, too: this leader tells nothing of it.
        if (lap > last || !m_leaders[size_t(lap)] || !m_options.listed.passesClass(car.ClassName))
            return {};
        const qint64 end = lapOrNone(car, lap).ElapsedTime;
        const TCompetitorInfo *leader = m_leaders[size_t(lap)];
        if (lapOrNone(*leader, lap).ElapsedTime > end)
            return {};
        int next = std::min(lap + 1, last);
        for (;; ++next) {
            if (next <= last && m_leaders[size_t(next)])
                leader = m_leaders[size_t(next)];
            const TLapTimes &led = lapOrNone(*leader, next);
            if (led.TOD <= 0 || led.ElapsedTime >= end)
                break;
        }
        const LapFlags &flags = flagsOf(*leader);
        int base = std::min(next, int(flags.size())) - 1;
        if (base < 2)
            return lapTime(*leader, base);
        while (base > 1 && flags[size_t(base)] != flagLetter(stop.TrackStatus.text()))
            --base;
        return base > 1 ? lapTime(*leader, base) : SqlValue();
    }

    void writeOverTwoLaps(const TCompetitorInfo &car, int lap)
    {
        set(InLap, secondsIfAny(sectionTime(car, lap, TrackRecord.InLapSectionIndex)));
        set(OutLap, secondsIfAny(sectionTime(car, lap + 1, TrackRecord.OutLapSectionIndex)));
        if (m_options.lapsBefore)
            writeLapsBefore(car, lap);
        if (m_options.lapsAfter)
            writeLapsAfter(car, lap + 1);
    }

    void writeWithinLap(const TCompetitorInfo &car, int lap)
    {
        const int inSection = TrackRecord.InLapSectionIndex;
        const int outSection = TrackRecord.OutLapSectionIndex;
        if (sectionOfLap(car, lap + 1, inSection))
            set(InLap, secondsIfAny(sectionTime(car, lap, inSection)));
        qint32 out = sectionTime(car, lap, outSection);
        if (out < 1 && sectionOfLap(car, lap, outSection))
            out = sectionTime(car, lap + 1, outSection);
        set(OutLap, inSeconds(out));
        writeLapsBefore(car, lap);
        writeLapsAfter(car, lap);
    }

    void writeLapsBefore(const TCompetitorInfo &car, int lap)
    {
        for (int back = 1; back <= LapsAround; ++back)
            set(FirstLapAfter - back, lapTime(car, lap - back));
    }

    void writeLapsAfter(const TCompetitorInfo &car, int lap)
    {
        for (int ahead = 1; ahead <= LapsAround; ++ahead)
            set(FirstLapAfter + ahead - 1, lapTime(car, lap + ahead));
    }

    void writeSections(const TCompetitorInfo &car, int lap)
    {
        int field = FirstSection;
        for (const int way : {lap, lap + 1})
            for (const int section : m_options.sections)
                set(field++, secondsIfAny(sectionTime(car, way, section)));
    }

    void writeTotals()
    {
        double total = 0;
        for (const Field part : {InLap, PitLane, OutLap}) {
            if (!(m_table.real(m_row, part) > 0))
                return;
            total += m_table.real(m_row, part);
        }
        const int laps = m_hasOwnControlLine || m_spansTwoLaps ? 2 : 1;
        set(Total, exact(total));
        set(Average, exact(total / laps));
        if (const double base = m_table.real(m_row, BaseLap); base > 0)
            set(TimeLost, exact(total - laps * base));
    }

    void writeFinish(const TCompetitorInfo &car)
    {
        const TSectionTimes last =
            car.PitStopList.isEmpty() ? TSectionTimes() : car.PitStopList.last();
        set(Place, car.Position);
        set(Driver, driverOfLap(car, car.Laps));
        if (last.ElapsedTime > 0 || car.PitStops == 0)
            set(StintTime, secondsIfAny(endOfLatestLap(car) - last.ElapsedTime));
        set(ElapsedTime, secondsIfAny(endOfLatestLap(car)));
        writeNumber(car, car.PitStopList.size() + 2);
        writeStint(car, last.Lap, car.Laps);
        if (!isRace())
            return;
        for (const Field field : {BaseLap, InLap, PitLane, OutLap})
            set(field, 0.0);
        set(TOD, timeOfDay(car.TOD));
        set(Flag, car.TrackStatus.left(1));
        set(GapOnTrack, inSeconds(gapToCarAhead(car)));
        m_table.set(m_row,
                    {{InRank, car.Position},
                     {OutRank, car.Position},
                     {ClsInRank, car.ClassPosition},
                     {ClsOutRank, car.ClassPosition}});
        if (m_options.lapsBefore)
            writeLapsBefore(car, car.Laps);
    }

    RecordSet &m_table;
    const PitStopOptions &m_options;
    const bool m_againstLeader = m_options.againstLeader && isRace();
    const bool m_hasOwnControlLine = TrackRecord.PitControlLine != TrackRecord.ControlLine;
    const bool m_spansTwoLaps = PitInLineIndex >= PitOutLineIndex;
    std::vector<const TCompetitorInfo *> m_leaders;
    std::map<const TCompetitorInfo *, LapFlags> m_flags;
    int m_row = -1;
};

} // namespace

void fillPitStops(RecordSet &table, const std::vector<const TCompetitorInfo *> &cars,
                  const PitStopOptions &options)
{
    beginRows(table, columns(options.sections));
    PitStopRows rows(table, options);
    for (const TCompetitorInfo *car : cars)
        guarded("RefreshPitStops", [&] { rows.addCar(*car); });
}

void setBaseLap(RecordSet &table, int chosenRow, double seconds)
{
    const qint64 lap = table.integer(chosenRow, Lap);
    for (int row = 0; row < table.rowCount(); ++row) {
        if (table.integer(row, Lap) == lap)
            table.set(row, BaseLap, seconds);
        const double total = table.real(row, Total);
        const double base = table.real(row, BaseLap);
        if (total > 0 && (base > 0 || row == chosenRow))
            table.set(row, TimeLost, exact(total - 2 * base));
    }
}
