#pragma once

#include "Colors.h"
#include "Durations.h"

#include <QStringList>

/// What the user has told a graph window in answer to its questions.
struct GraphValues
{
    QString CompareCar;
    Milliseconds UserAverageLap{}; ///< 0: not set
    double TimeRangeStart = 0, TimeRangeEnd = 0; ///< seconds of the day; 0: not set
    QStringList SelectedCars;
    /// Sorted. "12G2.5": car 12, 2.5 s later; "12L": laps behind car 12; "L": behind the leaders.
    QStringList VirtualCars;
    QString BaseLapCar;
    int BaseLapNumber = 0;
    int CompareLapNumber = 0;
    int GraphLineWidth = 1;
    int GraphPointSize = 3;
    int MaxLapsToGraph = 0;
    int ExtrapolateLaps = 0;
    Color BaseLapColor = 8421504;
};

enum class ChartKind {
    AverageLapTimes,
    Gap,
    GapOnTrack,
    GapToLeader,
    GapToClassLeader,
    LapTimes,
    LapDiff,
    LapSections,
    Section,
    Tow,
    PassesPerSection,
    PassesPerLap,
    P2PUsed,
    P2PUsedPerSection,
    P2PRemaining,
    Weather,
};

enum class XAxis { Lap, TimeOfDay, ElapsedTime, LapsSincePit };
enum class GapReference { LapLeader, CurrentLeader, SpecificCar, AverageLap };
enum class CarSource { Marked, Custom, All, OnTrack, MyClass };
enum class WeatherChannel { AmbientTemp, TrackTemp, Pressure, WindSpeed, Humidity };

/// A lap that the lap analyses compare.
struct LapChoice
{
    enum Which { None, Best, Optimal, Rolling, Current, Specific, Zero };

    Which which = None;
    bool ofTeamCar = false; ///< else of P1, when it is a base lap
};

/// All that a chart depends on beside the session.
struct GraphOptions : GraphValues
{
    ChartKind kind = ChartKind::LapTimes;
    XAxis xAxis = XAxis::Lap;
    GapReference reference = GapReference::AverageLap;
    CarSource cars = CarSource::Marked;
    LapChoice baseLap{LapChoice::Zero}, compareLap;
    QString section; ///< its alias or name
    std::vector<WeatherChannel> weather;

    bool asSpeed = false, excludeTow = false, sorted = false, byDriver = false;
    bool maxLaps = false, includeOutOfRange = false, atEachLine = false;
    bool cautionOffset = false, leaderOnTop = false;
    bool yellowLaps = false, pitStops = false, lapStatus = false;
    bool withDriver = false, withMake = false, numberImages = false;
};
