/*
 * Writes a RunRecord as plain text through one QTextStream: heading, flags and standings, then
 * each car's stops, stints and laps. Moments and durations alike go through timeText, which shows
 * the negative value of something that has not happened as a dash.
 */
#include "TruthText.h"

#include <QTextStream>

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

/// "1:23.456", with hours when there are any.
QString timeText(int milliseconds)
{
    if (milliseconds < 0)
        return u"-"_s;
    const int hours = milliseconds / 3600000;
    // 3,725,004 gives "1:02:05.004" and 125,004 gives "2:05.004": minutes are padded only behind
    // hours.
    const QString minutes = QString::number(milliseconds / 60000 % 60);
    const QString seconds = u"%1.%2"_s.arg(milliseconds / 1000 % 60, 2, 10, QChar(u'0'))
                                .arg(milliseconds % 1000, 3, 10, QChar(u'0'));
    if (hours == 0)
        return minutes + u':' + seconds;
    return QString::number(hours) + u':' + minutes.rightJustified(2, u'0') + u':' + seconds;
}

void writeStandings(QTextStream &out, const RunRecord &run)
{
    // The column widths below repeat those of this heading, so change them together; leftJustified
    // does not cut, and a longer value shifts the rest of its row.
    out << "\nPos  Car   Class  Laps  Elapsed        Best lap       Second best    Stops  Driver\n";
    for (const int index : run.order) {
        const Car &car = run.cars[index];
        // Lap number 0 means that the car has no such lap yet.
        const auto lap = [&car](int number) {
            return number > 0 ? timeText(car.lapList[number].time) + u" (%1)"_s.arg(number)
                              : u"-"_s;
        };
        out << QString::number(car.position).leftJustified(5) << car.entry.number.leftJustified(6)
            << run.classes[car.entry.carClass].leftJustified(7)
            << QString::number(car.laps).leftJustified(6)
            << timeText(car.elapsed()).leftJustified(15) << lap(car.bestLap).leftJustified(15)
            << lap(car.secondBestLap).leftJustified(15)
            << QString::number(car.pitStops.size()).leftJustified(7)
            << car.entry.drivers[car.driver].name() << '\n';
    }
}

void writeCar(QTextStream &out, const Car &car)
{
    out << "\nCar " << car.entry.number << '\n';
    // A car that has not left the pits has -1 as the end of its last stop.
    for (const PitStop &stop : car.pitStops)
        out << "  stop on lap " << stop.lap << ", " << timeText(stop.in) << " to "
            << timeText(stop.out) << ", flag " << char(stop.flag) << '\n';
    for (const Stint &stint : car.stints)
        out << "  " << car.entry.drivers[stint.driver].name() << " from lap " << stint.startLap
            << ", " << timeText(stint.start) << " to lap " << stint.endLap << ", "
            << timeText(stint.end) << '\n';
    // Entry 0 comes before lap 1, and entries beyond car.laps are not completed.
    for (int number = 1; number <= car.laps; ++number) {
        const Lap &lap = car.lapList[number];
        out << "  lap " << QString::number(number).leftJustified(4) << timeText(lap.time) << "  at "
            << timeText(lap.elapsed) << "  P" << lap.position << ' ' << char(lap.flag)
            << (lap.inPitLane ? " pit" : "") << '\n';
    }
}

} // namespace

QByteArray truthText(const RunRecord &run)
{
    QByteArray text;
    QTextStream out(&text);
    // The remainder is taken before the cast, so that the value fits an int; a start of -1 stays
    // negative and prints as "-".
    out << run.title << ", " << run.track.name << ", started " << run.date.toString(Qt::ISODate)
        << ' ' << timeText(int(run.start % 86400000)) << "\n\nFlags\n";
    for (const FlagPeriod &period : run.flags)
        out << "  " << char(period.flag) << ' ' << timeText(period.start) << '\n';
    writeStandings(out, run);
    for (const Car &car : run.cars)
        writeCar(out, car);
    out << "\n\n";
    // The stream buffers: without this, text could be returned before its last part has arrived.
    out.flush();
    return text;
}

} // namespace feed
