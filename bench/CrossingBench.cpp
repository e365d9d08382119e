#include "Crossings.h"
#include "Derived.h"
#include "Help.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Projection.h"
#include "Registry.h"
#include "TextLiterals.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <cstdio>

namespace {

constexpr char Use[] =
    R"(What a crossing costs without its rows, while a race grows: the time must not grow with it. One
time line is broken, so that a section never starts and another one never ends.
)";

constexpr int Cars = 60;
constexpr int Lines = 25;
constexpr int BrokenLine = 10;
constexpr int Laps = 2'000;
constexpr int LapsTimed = 50;
constexpr int LapTime = 100'000;

QString lineName(int line)
{
    return QString::asprintf("T%d", line);
}

void buildTrack()
{
    ResetModel();
    DatabaseEnabled = false;
    for (int line = 0; line < Lines; ++line) {
        TSectionData section;
        section.Name = QString::asprintf("S%d", line);
        section.StartLine = lineName(line);
        section.EndLine = lineName((line + 1) % Lines);
        section.SectionType = u"S"_qs;
        TrackRecord.Sections.append(section);
        FindOrAddTimeLine(section.StartLine, true);
    }
    TrackRecord.ControlLine = lineName(0);
    SessionRecord.TimeUnitFactor = 1;
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.ElapsedSeconds = 1;
    for (int number = 0; number < Cars; ++number) {
        TCompetitorInfo &car =
            CompetitorList[FindOrAddCompetitor(QString::number(number), -1, true)];
        car.Status = u"Active"_qs;
        car.Position = number + 1;
    }
}

// Has to run before cross moves CurrentLap and LapStartTime on, as both still describe the lap
// that ends. Car 0 starts at 1 and is back at 100,032, which makes a lap of 100,031.
void completeLap(TCompetitorInfo &car, int elapsed)
{
    TLapTimes &lap = car.LapList[car.CurrentLap];
    car.Laps = lap.LapNumber = car.CurrentLap;
    car.ElapsedTime = lap.ElapsedTime = elapsed;
    lap.LapTime = elapsed - car.LapStartTime;
    lap.LapStatus = u"T"_qs;
    // 0 stands for no best time yet. The lap is copied into BestLap, so its fields must be filled
    // before.
    if (car.OverallBestTime == 0 || lap.LapTime < car.OverallBestTime) {
        car.OverallBestTime = car.BestLapTime = lap.LapTime;
        car.BestLapNumber = car.Laps;
        car.BestLap = lap;
    }
    MarkChanged(Derived::BestTimes);
}

void cross(TCompetitorInfo &car, PooledText name, int line, int elapsed)
{
    if (line == 0) {
        if (car.CurrentLap > 0)
            completeLap(car, elapsed);
        ++car.CurrentLap;
        car.LapStartTime = elapsed;
    }
    // Made once, so that creating the texts isn't part of each crossing's cost.
    static const PooledText green(u"G"_qs), timed(u"T"_qs);
    TCrossingInfo crossing;
    crossing.TimeLine = name;
    crossing.ElapsedTime = crossing.TOD = elapsed;
    crossing.Lap = car.CurrentLap;
    crossing.TrackStatus = green;
    crossing.CrossingStatus = timed;
    car.Location.LastTimeLine = name;
    car.Location.LastTimeLineIndex = line;
    car.Location.LastCrossingTime = elapsed;
    car.LastLineTime = elapsed;
    ProcessCrossing(car, crossing);
    car.LapList[car.CurrentLap].Crossings[line] = crossing;
    UpdateQualifyingOrderFromCrossings(car);
}

void driveLap(int lap, const std::vector<PooledText> &lines)
{
    for (int line = 0; line < Lines; ++line) {
        if (line == BrokenLine)
            continue;
        for (int number = 0; number < Cars; ++number) {
            // Cars follow 50 apart and vary by up to 499, so they change places. The last is at
            // most 3,450 behind the line's base time, less than the 4,000 between two lines, so
            // all crossings of one line precede those of the next.
            const int uneven = (lap * 31 + line * 17 + number * 7) % 500;
            cross(CompetitorList[number], lines[size_t(line)], line,
                  lap * LapTime + line * (LapTime / Lines) + number * 50 + uneven + 1);
        }
    }
}

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    const QCoreApplication application(argc, argv);
    buildTrack();
    std::vector<PooledText> lines;
    for (int line = 0; line < Lines; ++line)
        lines.emplace_back(lineName(line));
    QElapsedTimer timer;
    timer.start();
    std::printf("laps stored   ns per crossing\n");
    for (int lap = 0; lap < Laps; ++lap) {
        driveLap(lap, lines);
        if ((lap + 1) % LapsTimed != 0)
            continue;
        // The timer starts anew after every 50 laps, so the row for 200 laps covers laps 151 to
        // 200 only: 50 x 60 x 24 = 72,000 crossings, the broken line not counted.
        if ((lap + 1) % (Laps / 10) == 0)
            std::printf("%11d %17.0f\n", lap + 1,
                        double(timer.nsecsElapsed()) / LapsTimed / Cars / (Lines - 1));
        timer.start();
    }
}
