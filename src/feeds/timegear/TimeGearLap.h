#pragma once

#include "CompetitorRecords.h"

#include <optional>

/// What "$C" tells of a car, as of its latest passing of the control line. Its texts are parts of
/// the record.
struct TimeGearLap
{
    struct Gap
    {
        std::optional<qint32> time;
        qint32 laps = 0;
        bool isInLaps() const { return laps >= 1 && laps < 65535; }
    };

    QStringView key; ///< another one for every lap
    QString session;
    QString number;
    qint32 transponder = -1;
    qint32 position = 0;
    qint32 laps = 0;
    qint32 elapsed = 0;
    qint32 time = 0;
    QStringView lapStatus; ///< "T" or "P"
    qint32 bestTime = 0;
    qint32 bestLap = 0;
    Gap toLeader;
    Gap toAhead;
    std::optional<qint32> overallRank;
    std::optional<qint32> overallBest;
    QStringView status; ///< of the car
    QStringView flag; ///< "U" = the car has not started
    qint32 pitStops = 0; ///< 0 = not told
    qint32 lastPitLap = 0; ///< 0 = not told
    std::optional<qint32> startPosition;
    qint32 lapsLed = 0;
    QStringView driver;
    std::optional<qint32> pushToPass;

    bool isCompleted = false; ///< the car's latest lap is a new one
    /// False when a server tells it to who joins late: the lap may have ended long ago, and what is
    /// known of the present isn't true of it.
    bool wasSeen = true;
    bool wasWritten = false; ///< the car had a record of that lap before
    qint32 lapsBefore = 0; ///< the car's count until now

    bool hasStarted() const { return !isFlag(flag, u"U"); }
};

/// When the car's last lap began, as a time of day.
qint32 startOfLastLap(const TCompetitorInfo &car);
/// The gap as the windows show it, empty for none.
QString gapText(const TimeGearLap::Gap &gap);

/// Writes the lap that the car has just completed, and what follows from it for the car.
void completeLap(TCompetitorInfo &car, const TimeGearLap &told);
/// The record of the best lap that the feed tells.
void takeBestLap(TCompetitorInfo &car);
/// The fastest lap beside the best one, after the latest lap or the best one has changed.
void updateSecondBest(TCompetitorInfo &car, int formerBest);
/// Stints begin and end at the lines of the pit lane. A feed without crossings tells them by the
/// sections there, else by the lap of the last stop.
bool tellsCrossings(const TCompetitorInfo &car);
void followStintByLap(TCompetitorInfo &car); ///< that it has just completed
void followStintByStop(TCompetitorInfo &car, int lap, qint64 in, qint64 out);
/// The car's row, and one for the lap when the record completes it.
void storeResult(const TCompetitorInfo &car, const TimeGearLap &told);
