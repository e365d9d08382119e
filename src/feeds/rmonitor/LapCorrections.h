#pragma once

#include "RMonLap.h"

#include <QHash>

#include <optional>
#include <vector>

/// Timekeepers correct passings, take laps back, give them again, and count laps that the program
/// has not seen. A passing is booked as the car's next lap; the record that tells the count puts it
/// right.
class LapCorrections
{
public:
    /// Takes a passing. False when it is not the end of a new lap: then it has corrected the lap
    /// that it belongs to, if any.
    bool takePassing(TCompetitorInfo &car, const RMonLap &passing);
    /// Before the car gets this count and total time: brings its laps and their rows in line with
    /// them. The last of them may still have to be completed.
    void followCount(TCompetitorInfo &car, int laps, qint64 elapsed);
    /// The lap time of the car's passing with that total time; 0 = none.
    qint64 toldTime(const TCompetitorInfo &car, qint64 elapsed) const;
    /// The car's last passing had this total time. Later records may add a penalty to it.
    bool isOfPassing(const TCompetitorInfo &car, qint64 elapsed) const;
    void clear() { m_cars.clear(); }

private:
    struct Told
    {
        qint64 time = 0; ///< of the last passing
        qint64 elapsed = 0;
        std::vector<TLapTimes> takenBack;
    };
    static void takeBack(TCompetitorInfo &car, Told &told, int first, int last);
    static void giveBack(TCompetitorInfo &car, Told &told, int laps, qint64 elapsed);

    QHash<QString, Told> m_cars;
};

/// What the car's total time has more than its last lap.
qint64 timePenalty(const TCompetitorInfo &car);

/// The second best lap and the drivers' best ones anew, after laps or the best time have changed.
/// Laps that are faster than the car's best one were struck.
void findOtherBests(TCompetitorInfo &car);
