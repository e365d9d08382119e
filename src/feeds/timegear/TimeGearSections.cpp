#include "DateTimes.h"
#include "Derived.h"
#include "EarlierRows.h"
#include "Fuel.h"
#include "Guarded.h"
#include "LapResults.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitStops.h"
#include "Projection.h"
#include "Registry.h"
#include "SectionBests.h"
#include "SectionReferences.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearLap.h"
#include "TimeGearStart.h"
#include "Track.h"

#include <stdexcept>

namespace {

/// A section that a car has completed, as the record tells it.
struct ToldSection
{
    QString session;
    QString name;
    int index; ///< -1 = the track has none of that name
    int lap;
    qint32 time;
    qint32 timeOfDay; ///< at its end
    qint64 elapsed; ///< the same on the session's clock, 0 = not known
};

qint32 positiveHex(QStringView text)
{
    const qint32 number = hexInteger(text);
    if (number < 0)
        throw std::out_of_range("a negative time");
    return number;
}

int lapOf(const TCompetitorInfo &car, QStringView completedLaps)
{
    qint32 completed = car.Laps;
    toHexInteger(completedLaps, completed);
    if (!Limits::within(completed, Limits::Laps - 1))
        throw std::out_of_range("lap " + std::to_string(completed));
    return SessionRecord.ElapsedSeconds > 0 ? completed + 1 : completed;
}

/// Laps completed don't tell the way to the first crossing of the control line from the first lap.
/// The car's crossings do, when the feed has them.
bool isBeforeFirstLap(const TCompetitorInfo &car, const ToldSection &told)
{
    const auto hasCrossing = [&](int lap) {
        const qint64 middle = told.elapsed - told.time / 2;
        const DynArray<TCrossingInfo> &crossings = car.LapList[lap].Crossings;
        return std::any_of(crossings.begin(), crossings.end(), [middle](const TCrossingInfo &it) {
            return it.ElapsedTime > 0 && it.ElapsedTime <= middle;
        });
    };
    return told.lap == 1 && told.elapsed > 0 && car.LapList.size() > 0 && hasCrossing(0)
        && !(car.LapList.has(1) && hasCrossing(1));
}

bool endsAt(const ToldSection &told, const QString &line)
{
    return told.index >= 0 && !line.isEmpty() && TrackRecord.Sections[told.index].EndLine == line;
}

/// Sets the times of the section, or of the stop in the pit lane.
void setTimes(TSectionTimes &section, const ToldSection &told)
{
    const TSessionInfo &session = SessionRecord;
    const double day = double(timeUnits(MillisecondsPerDay));
    section.Section = told.name;
    section.SectionTime = told.time;
    section.TOD = section.EndTOD = told.timeOfDay;
    // The session's clock may have stood meanwhile; the time of day goes on.
    const qint64 start = told.elapsed - told.time;
    const qint64 length = start > 0 ? timeOfDayAt(told.elapsed) - timeOfDayAt(start) : told.time;
    section.StartTOD = qint32(told.timeOfDay - length);
    if (section.StartTOD < 0) // before midnight
        section.StartTOD += qint32(day);
    section.EndDateTime =
        told.elapsed > 0 ? MomentOf(told.elapsed) : session.StartDate + told.timeOfDay / day;
    section.StartDateTime = section.EndDateTime - double(length) / day;
}

void fillSection(TCompetitorInfo &car, const ToldSection &told)
{
    static const PooledText onTrack(u"T"_qs);
    static const PooledText inPitLane(u"P"_qs);
    static const PooledText elsewhere(u"U"_qs);
    TSectionTimes &section = car.LapList[told.lap].SectionTimes[told.index];
    setTimes(section, told);
    if (section.ElapsedTime == 0 || told.elapsed == 0)
        section.ElapsedTime = qint32(told.elapsed);
    section.Lap = told.lap;
    section.Status = isActive(car) ? onTrack : hasComeIn(car) ? inPitLane : elsewhere;
    section.TrackStatus = SessionRecord.TrackStatus;
    if (car.GapOnTrack > 0) // else the one at its line stays, also in the pit lane
        section.GapOnTrack = car.GapOnTrack;
    section.PriorCar = car.PriorCar;
    section.OTRemain = car.PushToPassCount;
    if (car.GapOnTrack > 0 && (car.LapMinimumGap < 1 || car.GapOnTrack < car.LapMinimumGap)) {
        car.LapMinimumGap = car.GapOnTrack;
        car.LapMinimumGapCar = car.PriorCar;
    }
}

/// How much faster the car's best lap was in this section than its last one.
double paceIn(const TCompetitorInfo &car, int section)
{
    const TSectionTimes *last = sectionOfLap(car, car.Laps, section);
    const DynArray<TSectionTimes> &best = car.BestLap.SectionTimes;
    const bool isKnown =
        last && last->SectionTime > 0 && best.has(section) && best[section].SectionTime > 0;
    return isKnown ? double(best[section].SectionTime) / last->SectionTime : 1;
}

void takeSection(TCompetitorInfo &car, const ToldSection &told)
{
    car.LapList.growTo(told.lap + 1);
    DynArray<TSectionTimes> &sections = car.LapList[told.lap].SectionTimes;
    sections.growTo(TrackRecord.Sections.size());
    const bool isNew = sections[told.index].SectionTime != told.time; // not known from crossings
    fillSection(car, told);
    const bool beginsLap = TrackRecord.Sections[told.index].StartLine == TrackRecord.ControlLine;
    if (beginsLap && told.elapsed > 0 && !knowsStartOfLap(car))
        car.LapStartTime = told.elapsed - told.time;
    if (isNew) {
        UpdateLapSectionTimes(car, told.index, told.lap);
        updateSectionReferences(car, told.index);
    }
    car.Location.SectionPace =
        told.elapsed >= car.Location.LastCrossingTime ? paceIn(car, told.index) : 1;
}

/// How the car came into the pit lane. Before the program joined, nobody knows.
QString flagAtPitIn(const TCompetitorInfo &car, const ToldSection &told)
{
    const TSessionInfo &session = SessionRecord;
    const TCrossingInfo *crossing = crossingOfLap(car, told.lap, PitInLineIndex);
    if (crossing && !crossing->TrackStatus.isEmpty())
        return crossing->TrackStatus;
    const double cameIn = double(told.elapsed - told.time) / unitsPerSecond();
    const bool wasSeen = session.JoinedSeconds == 0 || cameIn >= session.JoinedSeconds;
    return wasSeen ? session.TrackStatus : QString();
}

/// Coming home after the finish is none.
bool isStop(const TCompetitorInfo &car, const ToldSection &told)
{
    const QString flag = flagAtPitIn(car, told);
    return isRunOn(flag.isEmpty() ? SessionRecord.TrackStatus : flag);
}

/// The crossings of the pit lane's lines may have told the stop already.
void takeStop(TCompetitorInfo &car, const ToldSection &told)
{
    if (isStopDeleted(car, told.lap))
        return;
    const bool spansLine = TrackRecord.ControlLine != TrackRecord.PitControlLine;
    DynArray<TSectionTimes> &stops = car.PitStopList;
    if (stops.isEmpty() || stops.last().Lap < (spansLine ? told.lap - 1 : told.lap)) {
        stops.append();
        countKnownStops(car);
    }
    TSectionTimes &stop = stops.last();
    setTimes(stop, told);
    stop.ElapsedTime = qint32(told.elapsed);
    if (stop.Lap == 0)
        stop.Lap = told.lap;
    stop.Status = u"P"_qs;
    stop.TrackStatus = flagAtPitIn(car, told);
    car.LastPitLap = std::max<qint64>(car.LastPitLap, told.lap);
    followStintByStop(car, told.lap, told.elapsed - told.time, told.elapsed);
}

void storeSection(const TCompetitorInfo &car, const ToldSection &told, bool isStored)
{
    if (isEarlierRow(SectionLogTable, car.Number, "Section", told.name, told.elapsed,
                     told.timeOfDay))
        return;
    const Cells keys = {
        {"SessionCode", told.session}, {"Number", car.Number}, {"TransponderID", car.TransponderID},
        {"Section", told.name},        {"Lap", told.lap},      {"SectionTime", told.time}};
    const Cells values = {
        {"Driver", car.Driver},         {"ElapsedTime", told.elapsed},
        {"TOD", told.timeOfDay},        {"Status", car.Status},
        {"LapStatus", car.LapStatus},   {"TrackStatus", SessionRecord.TrackStatus},
        {"GapOnTrack", car.GapOnTrack}, {"PriorCar", car.PriorCar},
        {"TireType", car.TireType},     {"OT_Status", car.PushToPassActive != 0}};
    if (isStored)
        SectionLogTable.put(keys, values);
    else
        SectionLogTable.insert(keys, values);
}

} // namespace

void TTimeGear::DecodeSection(const QString &packet)
{
    // The start of the session is found from the sections, so they are needed until then.
    if (!InputFilters[FilterSection].checked && SessionRecord.StartTimeOfDay > 0)
        return;
    TimeGearFields fields(packet);
    fields.skip(1);
    const bool isIgnored = fields.next() == u"R";
    fields.skip(1);
    const QString session = sessionCodeOf(fields.next());
    const QString number = fields.next().trimmed().toString();
    const qint32 transponder = fields.nextHex(-1);
    ToldSection told{session, fields.next().toString(), -1, 0, 0, 0, 0};
    const QStringView timeOfDay = fields.next().trimmed();
    const QStringView time = fields.next().trimmed();
    if (isIgnored || time.isEmpty() || time == u"0")
        return;
    const bool addsCars = SoftwareVersion == u"1.3";
    const int index = carOf(number, transponder, addsCars);
    if (index < 0)
        return;

    TCompetitorInfo &car = CompetitorList[index];
    told.timeOfDay = positiveHex(timeOfDay);
    told.time = positiveHex(time);
    told.lap = lapOf(car, fields.next().trimmed());
    told.index = GetSectionIndex(told.name);
    const QString &flag = SessionRecord.TrackStatus;
    if (endsAt(told, car.Location.LastTimeLine) && !flag.isEmpty() && !isFlag(flag, u"U"))
        settleStart(told.timeOfDay, car.Location.LastCrossingTime);
    told.elapsed = sessionTime(told.timeOfDay);
    told.lap -= isBeforeFirstLap(car, told);
    const bool isOnTheWayToStart = car.ElapsedTime < 0 && isRace();
    if (isOnTheWayToStart)
        News.status = u"not crossed S/F yet"_qs;
    if (isOnTheWayToStart || isFlag(flag, u"U") || endsAt(told, TrackRecord.ControlLine))
        car.TOD = told.timeOfDay;

    const TSectionTimes *former = sectionOfLap(car, told.lap, told.index);
    const bool isStored = told.index < 0 || (former && former->EndDateTime != 0);
    if (told.index >= 0) {
        m_toldSections.insert(PooledText(told.name));
        takeSection(car, told);
    }
    if (told.name == PitSectionName && isStop(car, told)) {
        takeStop(car, told);
        BookFuelFrom(car, told.lap);
    }
    MarkChanged(Derived::SectionRanks);
    if (isWritten(SectionLogTable))
        guarded("SectionLog", [&] { storeSection(car, told, isStored); });
}
