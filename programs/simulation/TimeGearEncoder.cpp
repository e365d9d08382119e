#include "TimeGearEncoder.h"

#include "TimeGearRecord.h"

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

using Record = TimeGearRecord;

constexpr int Day = 86400000;
constexpr int InchesPerMile = 63360;
constexpr int NoLapLimit = 0xFFFF; // laps to go of a run by time
constexpr int FlagTimesEvery = 60; // seconds
constexpr int WeatherEvery = 300;

/// The feed's clock counts as if the track's time were UTC.
qint64 unixSeconds(const RunRecord &run, qint64 clock)
{
    return QDate(1970, 1, 1).daysTo(run.date) * 86400 + clock / 1000;
}

/// Until the green flag the track is as cold as after the run.
QString letter(Flag flag)
{
    return QString(QLatin1Char(char(flag == Flag::None ? Flag::Cold : flag)));
}

QString miles(int inches)
{
    return QString::number(double(inches) / InchesPerMile, 'f', 3);
}

/// Nothing in this format tells which are the control lines: receivers go by their usual names.
QString lineName(const Track &track, int line)
{
    return line == 0                 ? u"SF"_s
        : line == 1                  ? u"SFT"_s // of the speed trap behind it
        : line == track.pitControl() ? u"SFP"_s
                                     : track.lines[line].name;
}

void version(QByteArray &out, const RunRecord &run)
{
    Record(out, "$V", run).text(u"2").text(u"14").text(u"").text(u"1.5.4");
}

void runInformation(QByteArray &out, const RunRecord &run)
{
    Record(out, "$R", run)
        .text(run.track.name + u" Weekend"_s)
        .text(u"WE")
        .text(run.title)
        .text(QString(QLatin1Char(char(run.kind))))
        .hex(unixSeconds(run, run.opened));
}

/// The section of the whole lap ends where it starts.
void trackInformation(QByteArray &out, const RunRecord &run)
{
    const Track &track = run.track;
    Record record(out, "$T", run);
    record.text(track.name)
        .text(track.oval ? u"O" : u"R")
        .text(miles(track.length))
        .hex(qint64(track.sections.size()));
    for (const Section &section : track.sections) {
        record.text(section.name)
            .decimal(section.length)
            .text(lineName(track, section.start))
            .text(lineName(track, section.name == u"LAP" ? section.start : section.end));
    }
}

void lineDistances(QByteArray &out, const RunRecord &run)
{
    const Track &track = run.track;
    Record record(out, "$U", run);
    record.text(u"").text(u"").text(miles(track.length)).hex(qint64(track.lines.size()));
    for (int line = 0; line < int(track.lines.size()); ++line) {
        record.text(lineName(track, line) + (track.endsLap(line) ? u"*"_s : QString()))
            .text(track.inPitLane(line) ? u"P" : u"T")
            .decimal(track.lines[line].distance);
    }
}

void entry(QByteArray &out, const RunRecord &run, int index, int startPosition)
{
    const Car &car = run.cars[index];
    Record record(out, "$E", run);
    record.text(car.entry.number)
        .hex(car.entry.transponder)
        .text(car.entry.drivers[car.driver].name())
        .hex(startPosition);
    const QString none;
    const QStringList fields{
        run.classes[car.entry.carClass], none, none, none, car.entry.team, car.entry.make};
    record.hex(fields.size());
    for (const QString &field : fields)
        record.text(field);
    record.text(none); // one more than counted
}

void heartbeat(QByteArray &out, const RunRecord &run, qint64 clock)
{
    const int elapsed = run.elapsed(clock);
    Record record(out, "$H", run);
    record.text(letter(run.flag()))
        .hex(unixSeconds(run, clock))
        .time(elapsed)
        .hex(run.distance > 0 ? run.lapsToGo() : NoLapLimit);
    if (run.duration > 0)
        record.time(std::max(0, run.duration - elapsed));
}

qint64 lapsUnder(const Car &car, Flag flag)
{
    return std::count_if(car.lapList.begin(), car.lapList.begin() + car.laps + 1,
                         [flag](const Lap &lap) { return lap.flag == flag && lap.elapsed > 0; });
}

/// Announced when the flag changes.
void pitLaneState(QByteArray &out, const RunRecord &run, qint64 clock)
{
    const Flag flag = run.flag();
    if (flag == Flag::Green || flag == Flag::Yellow) {
        Record(out, "$A", run)
            .hex(1)
            .text(u"A")
            .text(u"PIT")
            .hex(unixSeconds(run, clock))
            .text(flag == Flag::Green ? u"Pits are open" : u"Pits are closed");
    }
}

/// Warmer and drier towards the afternoon.
void weather(QByteArray &out, const RunRecord &run, qint64 clock)
{
    const int hours = std::abs(int(clock % Day / 3600000) - 15); // from the warmest one
    const int ambient = 84 - 2 * hours;
    Record record(out, "$W", run);
    record.time(clock % Day)
        .hex(ambient)
        .hex(40 + 3 * hours)
        .hex(2992)
        .hex(5 + hours % 3)
        .hex(hours * 16)
        .decimal(2);
    for (const int line : {0, run.track.lastLine()})
        record.text(lineName(run.track, line)).hex((38 - hours) * 100 + line);
    record.hex(ambient + 2).hex(ambient - 20);
}

/// Pushes to pass that are left: one goes with every other lap.
int pushesLeft(const Car &car)
{
    return std::max(0, 100 - car.laps / 2);
}

/// Tyres with the lap of their change, and the push to pass.
void telemetry(QByteArray &out, const RunRecord &run, const Car &car)
{
    const bool pushes = run.flag() == Flag::Green && car.laps % 2 == 1;
    const int changed = car.pitStops.empty() ? 0 : car.pitStops.back().lap;
    Record(out, "$P")
        .text(car.entry.number)
        .text((car.pitStops.size() % 2 ? u"A%1"_s : u"P%1"_s).arg(changed))
        .decimal(pushes ? 12 : 0)
        .decimal(pushesLeft(car))
        .text(pushes ? u"1" : u"0");
}

void lineCrossing(QByteArray &out, const RunRecord &run, const Moment &moment)
{
    const Entry &entry = run.cars[moment.car].entry;
    Record(out, "$L", run)
        .text(entry.number)
        .hex(entry.transponder)
        .text(lineName(run.track, moment.line))
        .text(u"A")
        .time(run.elapsed(moment.clock))
        .text(letter(run.flag()))
        .text(run.track.inPitLane(moment.line) ? u"P" : u"T");
}

/// The sections that end with a crossing. Those on the way to the line where a race begins are no
/// part of it; the completed lap tells the one of the whole lap.
void sections(QByteArray &out, const RunRecord &run, const Moment &moment)
{
    const Track &track = run.track;
    if (track.endsLap(moment.line) && moment.passing == Passing::None)
        return;
    const Car &car = run.cars[moment.car];
    for (const Section &section : track.sections) {
        const int lap = int(car.lapList.size()) - (track.endsInNextLap(section) ? 2 : 1);
        const bool counts = section.end == moment.line && section.name != u"LAP"
            && lap >= (run.kind == RunKind::Race ? 1 : 0);
        const int time = counts ? run.sectionTime(car, lap, section) : -1;
        if (time <= 0)
            continue;
        Record(out, "$S", run)
            .text(car.entry.number)
            .hex(car.entry.transponder)
            .text(section.name)
            .time(moment.clock % Day)
            .time(time)
            .hex(std::max(0, lap - 1)); // laps completed before
    }
}

bool isInPits(const RunRecord &run, const Car &car)
{
    return car.stints.empty() ? run.kind != RunKind::Race
                              : car.stints.back().end >= 0 && !car.finished;
}

struct Gap
{
    int time = 0;
    int laps = 0;
};

/// In races at the end of the lap that the car completed last, else between the best laps.
Gap gapTo(const RunRecord &run, const Car &ahead, const Car &car)
{
    if (run.kind != RunKind::Race) {
        const bool have = ahead.bestLap > 0 && car.bestLap > 0;
        return {have ? car.lapList[car.bestLap].time - ahead.lapList[ahead.bestLap].time : 0, 0};
    }
    int laps = ahead.laps;
    while (laps > car.laps && ahead.lapList[laps].elapsed > car.elapsed())
        --laps;
    if (laps > car.laps || car.laps == 0)
        return {0, laps - car.laps};
    // The car ahead may have overtaken it since.
    return {std::max(0, car.elapsed() - ahead.lapList[car.laps].elapsed), 0};
}

} // namespace

QByteArray TimeGearEncoder::encode(const Moment &moment, const RunRecord &run)
{
    QByteArray out;
    switch (moment.kind) {
    case Moment::RunOpened:
        m_positions.clear();
        for (const Car &car : run.cars)
            m_positions.push_back(car.position);
        m_startPositions = m_positions;
        m_leader = run.order.front();
        m_leadChanges = 0;
        out = state(run, moment.clock);
        break;
    case Moment::Second:
        second(out, run, moment.clock);
        break;
    case Moment::FlagChanged:
        flag(out, run, moment.clock);
        if (run.kind == RunKind::Race)
            pitLaneState(out, run, moment.clock);
        break;
    case Moment::DriverChanged:
        entry(out, run, moment.car, m_startPositions[moment.car]);
        break;
    case Moment::Crossing:
        crossing(out, run, moment);
        break;
    }
    return out;
}

QByteArray TimeGearEncoder::state(const RunRecord &run, qint64 clock) const
{
    QByteArray out;
    description(out, run, clock);
    for (const int car : run.order)
        completedLap(out, run, car, u'N');
    if (run.flag() != Flag::None)
        flag(out, run, clock);
    return out;
}

/// The run comes first, since another one clears what the receiver has.
void TimeGearEncoder::description(QByteArray &out, const RunRecord &run, qint64 clock) const
{
    version(out, run);
    runInformation(out, run);
    heartbeat(out, run, clock);
    trackInformation(out, run);
    lineDistances(out, run);
    for (int car = 0; car < int(run.cars.size()); ++car)
        entry(out, run, car, m_startPositions[car]);
    weather(out, run, clock);
}

void TimeGearEncoder::second(QByteArray &out, const RunRecord &run, qint64 clock) const
{
    heartbeat(out, run, clock);
    if (run.flag() == Flag::Cold)
        return;
    const qint64 seconds = (clock - run.opened) / 1000;
    if (seconds % WeatherEvery == 0)
        weather(out, run, clock);
    if (run.flag() != Flag::None && seconds % FlagTimesEvery == 0)
        flag(out, run, clock);
    telemetry(out, run, run.cars[size_t(seconds) % run.cars.size()]);
}

/// The flag has been out since the last heartbeat. That a run is over is told by heartbeats only.
void TimeGearEncoder::flag(QByteArray &out, const RunRecord &run, qint64 clock) const
{
    if (run.flag() == Flag::Cold) {
        heartbeat(out, run, clock);
        return;
    }
    const Car &leader = run.cars[run.order.front()];
    const auto cautions = std::count_if(run.flags.begin(), run.flags.end(), [](const auto &period) {
        return period.flag == Flag::Yellow;
    });
    const double hours = leader.elapsed() / 3600000.0;
    const double speed =
        hours > 0 ? double(leader.laps) * run.track.length / InchesPerMile / hours : 0;
    Record record(out, "$F", run);
    record.text(letter(run.flag())).text(u"");
    record.time(run.timeUnder(Flag::Green, clock)).hex(lapsUnder(leader, Flag::Green));
    record.time(run.timeUnder(Flag::Yellow, clock)).hex(lapsUnder(leader, Flag::Yellow));
    record.time(run.timeUnder(Flag::Red, clock))
        .hex(cautions)
        .text(leader.entry.number)
        .hex(m_leadChanges)
        .text(QString::number(speed, 'f', 3));
}

/// The crossing comes first: it starts the next lap. The sections before the completed lap: its
/// record is the last word on the lap.
void TimeGearEncoder::crossing(QByteArray &out, const RunRecord &run, const Moment &moment)
{
    if (moment.seen)
        lineCrossing(out, run, moment);
    sections(out, run, moment);
    if (moment.passing == Passing::None)
        return;
    m_positions[moment.car] = run.cars[moment.car].position;
    completedLap(out, run, moment.car, u'N');
    const int leader = run.order.front();
    if (run.kind == RunKind::Race && leader != m_leader) {
        m_leader = leader;
        ++m_leadChanges;
        Record(out, "$N", run)
            .text(run.cars[leader].entry.number)
            .hex(run.cars[leader].entry.transponder)
            .hex(run.cars[leader].laps)
            .time(run.cars[leader].elapsed())
            .text(letter(run.flag()));
    }
    for (const int other : run.order) {
        const int position = run.cars[other].position;
        if (std::exchange(m_positions[other], position) != position)
            completedLap(out, run, other, u'U');
    }
}

/// The state of a car as of its last passing of a control line. The key in the third field makes
/// it another lap for the receiver.
void TimeGearEncoder::completedLap(QByteArray &out, const RunRecord &run, int index,
                                   char16_t kind) const
{
    const Car &car = run.cars[index];
    const Lap &lap = car.lapList[car.laps];
    const int passing = run.lastPassing(car);
    const int best = car.bestLap > 0 ? car.lapList[car.bestLap].time : 0;
    const Gap leader = gapTo(run, run.cars[run.order.front()], car);
    const Gap ahead = gapTo(run, run.cars[run.order[std::max(0, car.position - 2)]], car);
    const auto lapsLed = std::count_if(car.lapList.begin(), car.lapList.end(), [](const Lap &led) {
        return led.elapsed >= 0 && led.position == 1;
    });
    const Flag flag = passing < 0 ? Flag::None : car.laps > 0 ? lap.flag : run.flag();

    Record record(out, "$C");
    record.text(QStringView(&kind, 1)).hex(car.laps + 1).text(sessionCode(run));
    record.hex(car.position).text(car.entry.number).hex(car.entry.transponder);
    record.hex(car.laps).time(std::max(0, passing)).time(std::max(0, lap.time));
    record.text(lap.inPitLane ? u"P" : u"T").time(best).hex(car.bestLap);
    record.time(leader.time).hex(leader.laps).time(ahead.time).hex(ahead.laps);
    record.hex(car.bestPosition).time(best);
    record.text(isInPits(run, car) ? u"In Pit" : u"Active").text(letter(flag));
    record.hex(qint64(car.pitStops.size()))
        .hex(car.pitStops.empty() ? 0 : car.pitStops.back().lap)
        .hex(m_startPositions[index])
        .hex(run.kind == RunKind::Race ? lapsLed : 0)
        .text(car.entry.drivers[car.driver].name())
        .hex(pushesLeft(car));
}

} // namespace feed
