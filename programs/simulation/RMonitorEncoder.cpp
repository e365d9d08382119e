#include "RMonitorEncoder.h"

#include "RMonitorRecord.h"

#include <QLocale>

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

using Record = RMonitorRecord;

constexpr int Day = 86400000;
constexpr int NoTime = 3599999; // "00:59:59.999"
constexpr int NoLapLimit = 9999; // laps to go of a run by time
constexpr int StandingsEvery = 60; // seconds
constexpr int EntriesEvery = 300;
constexpr int EntriesAgain = 10; // after a run was opened

/// There is no white flag: receivers would book what follows it on the lap before.
QString flagText(Flag flag)
{
    switch (flag) {
    case Flag::Green:
        return u"Green "_s;
    case Flag::Yellow:
        return u"Yellow"_s;
    case Flag::Red:
        return u"Red   "_s;
    case Flag::Checkered:
        return u"Finish"_s;
    default:
        return u"      "_s;
    }
}

int lapTime(const Car &car, int lap, int none)
{
    return lap > 0 ? car.lapList[lap].time : none;
}

/// The text that names the run: its type is the first word, its number the second.
void runDescription(QByteArray &out, const RunRecord &run)
{
    Record(out, "$B").number(run.number).text(run.title);
}

/// In thousandths of a mile: a point would be read by the receiver's regional settings.
void trackLength(QByteArray &out, const RunRecord &run)
{
    Record(out, "$E").text(u"TRACKLENGTH").text(QString::number(run.track.length * 25 / 1584));
}

void trackDefinition(QByteArray &out, const RunRecord &run)
{
    const Track &track = run.track;
    Record record(out, "$T");
    // The venue letter tells an oval. The lap runs from the control line to the pit lane's.
    record.text(track.name)
        .text(track.oval ? u"O" : u"R")
        .text(QString::number(track.length / 63360.0, 'f', 3))
        .number(qint64(track.sections.size()));
    for (const Section &section : track.sections) {
        record.text(section.name)
            .text(track.lines[section.start].name)
            .text(track.lines[section.end].name)
            .number(section.length);
    }
}

void initRecord(QByteArray &out, const RunRecord &run)
{
    const QDate date = run.date.addDays(run.opened / Day);
    Record(out, "$I").time(run.opened % Day).text(QLocale::c().toString(date, u"d MMM yy"));
}

/// The registration number is the car number: receivers look cars up by either.
void names(QByteArray &out, const Car &car)
{
    const Driver &driver = car.entry.drivers[car.driver];
    Record(out, "$A")
        .text(car.entry.number)
        .text(car.entry.number)
        .number(car.entry.transponder)
        .text(driver.firstName)
        .text(driver.lastName)
        .text(car.entry.make)
        .number(car.entry.carClass + 1);
}

void competitor(QByteArray &out, const Car &car)
{
    const Driver &driver = car.entry.drivers[car.driver];
    Record(out, "$COMP")
        .text(car.entry.number)
        .text(car.entry.number)
        .number(car.entry.carClass + 1)
        .text(driver.firstName)
        .text(driver.lastName)
        .text(car.entry.make)
        .text(car.entry.team);
}

/// The classes come before the cars that name them by number. "$COMP" comes before "$A" here: with
/// the track known it introduces a driver without booking a driver change.
void entries(QByteArray &out, const RunRecord &run)
{
    for (int i = 0; i < int(run.classes.size()); ++i)
        Record(out, "$C").number(i + 1).text(run.classes[i]);
    for (const Car &car : run.cars)
        competitor(out, car);
    for (const Car &car : run.cars)
        names(out, car);
}

/// The clocks of a run that is not over. Flags are trimmed by the receiver; none means unflagged.
void heartbeat(QByteArray &out, const RunRecord &run, qint64 clock, Flag flag)
{
    const int elapsed = run.elapsed(clock);
    const bool won = run.kind == RunKind::Race && flag == Flag::Checkered
        && run.cars[run.order.front()].finished;
    const int lapsToGo = run.distance > 0 ? run.lapsToGo() : won ? 0 : NoLapLimit;
    Record record(out, "$F");
    record.number(lapsToGo)
        .clock(std::max(0, run.duration - elapsed / 1000 * 1000))
        .clock(clock % Day);
    if (elapsed % 1000 == 0)
        record.clock(elapsed);
    else
        record.time(elapsed);
    record.text(flagText(flag));
}

/// All clocks but the time of day at zero: receivers keep the state of the run that is over.
void idleHeartbeat(QByteArray &out, qint64 clock)
{
    Record(out, "$F").number(0).clock(0).clock(clock % Day).clock(0).text(flagText(Flag::None));
}

/// A flag is reported at once, with the clock of the heartbeat that is due next: receivers take a
/// flag to be out since the second before. It also lets them know the start of the race clock, a
/// whole second, before the first car crosses a line.
void flagChange(QByteArray &out, const RunRecord &run, qint64 clock)
{
    const qint64 next = (clock / 1000 + 1) * 1000;
    if (run.flag() != Flag::Cold) {
        heartbeat(out, run, next, run.flag());
        return;
    }
    // The end of a run is one unflagged heartbeat after the checkered flag. A second one would make
    // it a run that has not begun, and without a race time it would be an idle one.
    heartbeat(out, run, next, Flag::Checkered);
    Record(out, "$F")
        .number(0)
        .clock(0)
        .clock(next % Day)
        .clock(run.elapsed(next))
        .text(flagText(Flag::None));
}

void lineCrossing(QByteArray &out, const RunRecord &run, const Moment &moment)
{
    const Track &track = run.track;
    const Entry &entry = run.cars[moment.car].entry;
    const int line = moment.line;
    const QStringView role = line == 0 ? u"SFT"
        : line == track.pitControl()   ? u"SFP"
        : line == track.pitIn()        ? u"PIP"
        : line == track.pitOut()       ? u"POP"
        : line == track.lastLine()     ? u"PIT" // on the track, beside the pit entry
        : line == track.rejoin         ? u"POT" // and beside the pit exit
                                       : u"";
    const QDate date = run.date.addDays(moment.clock / Day);
    Record(out, "$L")
        .text(entry.number)
        .text(track.lines[line].name)
        .text(role)
        .text(date.toString(u"MM/dd/yyyy"))
        .time(moment.clock % Day)
        .number(entry.carClass + 1)
        .text(run.classes[entry.carClass]);
}

/// A total time of zero stands for no lap yet: repeated, it changes nothing for the receiver.
void raceInfo(QByteArray &out, const Car &car)
{
    Record(out, "$G")
        .number(car.position)
        .text(car.entry.number)
        .number(car.laps)
        .time(car.elapsed());
}

void passing(QByteArray &out, const Car &car, int lapTime, int elapsed)
{
    Record(out, "$J").text(car.entry.number).time(lapTime).time(elapsed);
}

/// "Previous best" is the second best lap, which receivers also work out from the passings.
void resultInfo(QByteArray &out, const Car &car)
{
    Record(out, "$D")
        .text(car.entry.number)
        .text(car.entry.number)
        .number(car.entry.carClass + 1)
        .number(car.laps)
        .time(car.elapsed())
        .text(car.lapList[car.laps].inPitLane ? u"P" : u"T")
        .number(car.bestLap)
        .time(lapTime(car, car.bestLap, NoTime))
        .number(car.secondBestLap)
        .time(lapTime(car, car.secondBestLap, NoTime));
}

bool singleRuns(const RunRecord &run)
{
    return run.kind == RunKind::Qualifying && run.track.oval;
}

/// The place by best lap. Status code 3 leaves the car's status to the text.
void bestInfo(QByteArray &out, const RunRecord &run, const Car &car)
{
    if (run.kind != RunKind::Qualifying) {
        Record(out, "$H")
            .number(car.bestPosition)
            .text(car.entry.number)
            .number(car.bestLap)
            .time(lapTime(car, car.bestLap, 0));
        return;
    }
    const bool inPits = car.stints.empty() || (car.stints.back().end >= 0 && !car.finished);
    Record(out, "$Q")
        .number(car.bestPosition)
        .text(car.entry.number)
        .number(car.bestLap)
        .time(car.elapsed())
        .time(lapTime(car, car.bestLap, NoTime))
        .text(inPits ? u"In Pit" : u"Active")
        .number(car.laps)
        .text(u"")
        .number(singleRuns(run) && inPits && car.bestLap > 0 ? 2 : 3);
}

/// Outside races "$G" sets the lap that the car is on, so a car on its way to the first crossing of
/// the control line has none.
void standings(QByteArray &out, const RunRecord &run)
{
    for (const int car : run.order) {
        if (run.kind == RunKind::Race || run.cars[car].laps > 0)
            raceInfo(out, run.cars[car]);
    }
    for (const int car : run.bestOrder) {
        if (run.kind != RunKind::Race || run.cars[car].bestLap > 0)
            bestInfo(out, run, run.cars[car]);
    }
}

/// Sent again soon after the opening and then from time to time, for receivers that cleared what
/// they knew. Without the track's name, which would take the place of the venue letter.
void repeat(QByteArray &out, const RunRecord &run, qint64 clock)
{
    const qint64 seconds = (clock - run.opened) / 1000;
    if (seconds == EntriesAgain || seconds % EntriesEvery == 0) {
        runDescription(out, run);
        if (seconds == EntriesAgain)
            initRecord(out, run);
        trackLength(out, run);
        trackDefinition(out, run);
        entries(out, run);
    }
    if (seconds == EntriesAgain || seconds % StandingsEvery == 0)
        standings(out, run);
}

/// The run comes first since it clears what the receiver has; the heartbeat before the cars since
/// it tells whether they stand on the grid.
void opening(QByteArray &out, const RunRecord &run, qint64 clock)
{
    runDescription(out, run);
    initRecord(out, run);
    if (run.flag() == Flag::Cold)
        idleHeartbeat(out, clock);
    else // by a whole second, which gives the start of the race clock
        heartbeat(out, run, clock / 1000 * 1000, run.flag());
    Record(out, "$E").text(u"TRACKNAME").text(run.track.name);
    trackLength(out, run);
    trackDefinition(out, run);
    entries(out, run);
    standings(out, run);
}

} // namespace

QByteArray RMonitorEncoder::encode(const Moment &moment, const RunRecord &run)
{
    QByteArray out;
    switch (moment.kind) {
    case Moment::RunOpened:
        m_sent.assign(run.cars.size(), {});
        for (int car = 0; car < int(run.cars.size()); ++car) {
            placeChanged(run, car, false);
            placeChanged(run, car, true);
        }
        opening(out, run, moment.clock);
        break;
    case Moment::Second:
        if (run.flag() == Flag::Cold) {
            idleHeartbeat(out, moment.clock);
        } else {
            heartbeat(out, run, moment.clock, run.flag());
            repeat(out, run, moment.clock);
        }
        break;
    case Moment::FlagChanged:
        flagChange(out, run, moment.clock);
        break;
    case Moment::DriverChanged:
        // Here "$A" comes first, which books the change.
        names(out, run.cars[moment.car]);
        competitor(out, run.cars[moment.car]);
        break;
    case Moment::Crossing:
        crossing(out, run, moment);
        break;
    }
    return out;
}

/// The order in which receivers can use them: the line crossing starts the next lap and measures
/// the gap to the car that crossed before, the passing books the lap, the race information its
/// place, and results and best laps refer to a lap that is there.
void RMonitorEncoder::crossing(QByteArray &out, const RunRecord &run, const Moment &moment)
{
    const Car &car = run.cars[moment.car];
    const int elapsed = run.elapsed(moment.clock);
    if (moment.seen)
        lineCrossing(out, run, moment);
    if (moment.passing == Passing::Start && !singleRuns(run))
        passing(out, car, 0, elapsed);
    if (moment.passing != Passing::Lap)
        return;
    const Lap &lap = car.lapList[car.laps];
    if (singleRuns(run)) {
        // This one counts the lap by itself, so there is none for the first passing, and it is
        // stamped with the session clock, which therefore goes ahead.
        heartbeat(out, run, moment.clock, run.flag());
        Record(out, "$JQ")
            .text(car.entry.number)
            .time(lap.time)
            .number(car.laps)
            .time(elapsed)
            .text(lap.inPitLane ? u"In Pit" : u"Active")
            .text(QString(QLatin1Char(char(lap.flag))));
    } else if (moment.seen) {
        passing(out, car, lap.time, elapsed);
    }
    m_sent[moment.car].position = car.position;
    raceInfo(out, car);
    if (run.kind == RunKind::Race) {
        for (const int other : run.order) {
            if (placeChanged(run, other, false))
                raceInfo(out, run.cars[other]);
        }
    }
    resultInfo(out, car);
    for (const int other : run.bestOrder) {
        if (placeChanged(run, other, true))
            bestInfo(out, run, run.cars[other]);
    }
}

/// True once for each change of a car's place in the race or, with its lap, by best laps.
bool RMonitorEncoder::placeChanged(const RunRecord &run, int index, bool byBestLap)
{
    const Car &car = run.cars[index];
    Sent &sent = m_sent[index];
    if (!byBestLap)
        return std::exchange(sent.position, car.position) != car.position;
    const bool moved = std::exchange(sent.bestPosition, car.bestPosition) != car.bestPosition;
    return std::exchange(sent.bestLap, car.bestLap) != car.bestLap || moved;
}

QByteArray RMonitorEncoder::state(const RunRecord &run, qint64 clock) const
{
    QByteArray out;
    opening(out, run, clock);
    // After the race information of the same lap, a passing only adds the lap time.
    for (const Car &car : run.cars) {
        if (car.laps > 0) {
            passing(out, car, car.lapList[car.laps].time, car.elapsed());
            resultInfo(out, car);
        }
    }
    return out;
}

} // namespace feed
