#pragma once

#include "Durations.h"

#include <QString>

#include <optional>
#include <vector>

/// How long drivers have driven, and how long they still may. Times are elapsed times of the
/// session, in time units.

/// A stint as the session's database has it. That also knows those from before a restart.
struct DrivenStint
{
    QString driver;
    QString number;
    QString className;
    std::optional<qint64> start; ///< none when the program has joined in it
    std::optional<qint64> end;
    QString status;
    qint64 carSeenFrom = 0; ///< after joining late nobody knows who drove the car before
};
/// Those of this session up to the shown time, by their start. Stints without a driver are left
/// out.
std::vector<DrivenStint> readStints();

struct TimeSpan
{
    qint64 start;
    qint64 end;
};

/// Nobody may drive for more than `most` within any stretch of this `length`.
struct DriveWindow
{
    qint64 length = 0;
    qint64 most = 0;
    bool projects = true; ///< what leaves the window while the driver goes on is his again
};

struct DriveClock
{
    qint64 now = 0;
    qint64 end = 0; ///< of the session
    std::vector<TimeSpan> pauses; ///< count for nobody, in the order of time
};
DriveClock driveClock(bool withoutRedFlags); ///< of the shown session

struct DriveTime
{
    std::optional<qint64> total; ///< of a car that has been seen from the start
    QString status; ///< of the latest stint; "COMPLETED!" when it claims to run, but can't
    bool lacksEnd = false; ///< a stint has no end, and does not run
    // While the window's rule applies, and the car has been seen throughout the window
    std::optional<qint64> leftInWindow; ///< below 0 when the driver is over it
    std::optional<qint64> lastStintFrom; ///< from then on he may drive to the end
};
/// The stints are one driver's, by their start.
DriveTime driveTime(const std::vector<const DrivenStint *> &stints, const DriveClock &clock,
                    const DriveWindow &window);

/// "Set Drive Window (6h)"; only the command while there is no limit.
QString limitCaption(const QString &command, Milliseconds limit);
