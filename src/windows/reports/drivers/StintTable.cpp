#include "StintTable.h"

#include "Derived.h"
#include "Flags.h"
#include "Laps.h"
#include "Model.h"
#include "Moments.h"
#include "ReportTable.h"
#include "Stints.h"
#include "TextLiterals.h"

namespace {

// clang-format off
enum Field {
    Car, Driver, StartTOD, EndTOD, Start, End, StartLap, EndLap, InRank, OutRank, Laps, Average,
    GL, GLapTime, YL, YLapTime, FL, FLapTime, Duration, TimeInWindow
};

ReportColumns columns()
{
    using enum ColumnType;
    return {
        {u"Car"_qs, Text, 3},          {u"Driver"_qs, Text, 18},       {u"TOD_IN"_qs, DateTime, 12},
        {u"TOD_OUT"_qs, DateTime, 12}, {u"Elapsed_IN"_qs, Float, 12},  {u"Elapsed_OUT"_qs, Float, 12},
        {u"Lap_IN"_qs, Int32, 4},      {u"Lap_OUT"_qs, Int32, 4},      {u"InRank"_qs, Int32, 3},
        {u"OutRank"_qs, Int32, 3},     {u"Laps"_qs, Int32, 3},         {u"Average"_qs, Float, 9},
        {u"GL"_qs, Int32, 3},          {u"GLapTime"_qs, Float, 9},     {u"YL"_qs, Int32, 3},
        {u"YLapTime"_qs, Float, 9},    {u"FL"_qs, Int32, 3},           {u"FLapTime"_qs, Float, 9},
        {u"Duration"_qs, Float, 11},   {u"TimeInWindow"_qs, Float, 11}};
}
// clang-format on

qint32 endOf(const TStint &stint)
{
    return stint.EndTime > 0
        ? stint.EndTime
        : std::max(stint.StartTime, inTimeUnits(ShownSession().ElapsedSeconds));
}

/// None when he may have driven in it before the program was there.
SqlValue timeInWindow(const DynArray<TStint> &stints, int last, qint32 window)
{
    const qint32 windowStart = endOf(stints[last]) - window;
    qint64 sum = 0;
    for (int index = last; index >= 0 && endOf(stints[index]) > windowStart; --index) {
        const TStint &stint = stints[index];
        if (stint.StartTime == NotSeen)
            return {};
        if (stint.DriverName != stints[last].DriverName)
            continue;
        sum += endOf(stint) - std::max(stint.StartTime, windowStart);
    }
    return inSeconds(double(sum));
}

/// What a stint that runs lacks is taken from the car.
void writeEnd(RecordSet &table, int row, const TCompetitorInfo &car, const TStint &stint)
{
    const bool isLast = &stint == &car.StintList.last();
    const bool isOver = isFlag(ShownSession().TrackStatus, u"CK") && car.ElapsedTime > 0;
    SqlValue moment, rank, laps;
    if (stint.EndTOD > 0)
        moment = stint.EndTOD;
    else if (stint.EndTOD == 0 && stint.EndTime > 0)
        moment = MomentOf(stint.EndTime);
    else if (isLast && isOver)
        moment = MomentOf(endOfLatestLap(car));
    if (stint.EndRank > 0 || isLast)
        rank = ifAny(stint.EndRank > 0 ? stint.EndRank : car.Position);
    if (isStartLapKnown(stint) && (stint.EndLap > 0 || isLast)) {
        const int end = stint.EndLap > 0 ? stint.EndLap : car.Laps;
        laps = std::max(0, end - std::max(1, stint.StartLap) + 1);
    }
    table.set(row, {{EndTOD, moment}, {OutRank, rank}, {Laps, laps}});
}

/// Nothing of a stint whose laps are only in the run's file, as after a restart: those since then
/// don't tell what it was like. A feed may have missed a few.
void writeLaps(RecordSet &table, int row, const TStint &stint)
{
    const int known = stint.GreenLaps + stint.YellowLaps;
    const int laps = table.integer(row, Laps);
    if (laps - known > 1 + laps / 10 || (known < 2 && known < laps))
        return;
    table.set(row,
              {{Average, ifAny(stint.AverageLapTime)},
               {GL, stint.GreenLaps},
               {GLapTime, ifAny(stint.GreenAverage)},
               {YL, stint.YellowLaps},
               {YLapTime, ifAny(stint.YellowAverage)},
               {FL, ifAny(stint.BestLap)},
               {FLapTime, stint.BestLap > 0 ? SqlValue(stint.BestLapTime) : SqlValue()}});
}

void writeStint(RecordSet &table, const TCompetitorInfo &car, int index, qint32 window)
{
    const TStint &stint = car.StintList[index];
    const int row = table.put(
        {{Car, car.Number}, {StartLap, stint.StartLap}},
        {{Driver, stint.DriverName},
         {End, ifAny(inSeconds(stint.EndTime))},
         {EndLap, ifAny(stint.EndLap)},
         {TimeInWindow, window > 0 ? timeInWindow(car.StintList, index, window) : SqlValue()}});
    if (stint.StartTime != NotSeen)
        table.set(row,
                  {{StartTOD, stint.StartTOD != 0 ? stint.StartTOD : MomentOf(stint.StartTime)},
                   {Start, inSeconds(stint.StartTime)},
                   {InRank, ifAny(stint.StartRank)},
                   {Duration, inSeconds(endOf(stint) - stint.StartTime)}});
    writeEnd(table, row, car, stint);
    writeLaps(table, row, stint);
}

} // namespace

void fillStints(RecordSet &table, const std::vector<const TCompetitorInfo *> &cars,
                qint32 driveWindow)
{
    Ensure(Derived::StintStatistics);
    beginRows(table, columns());
    for (const TCompetitorInfo *car : cars) {
        for (int index = 0; index < car->StintList.size(); ++index)
            writeStint(table, *car, index, driveWindow);
    }
}
