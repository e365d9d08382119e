#pragma once

#include <QString>

#include <optional>

/// The points at which a replay stops by itself. Each fires once.
class ReplayStops
{
public:
    enum Kind { Lap, Elapsed, TimeOfDay, Flag };

    /// "12", "1:30:00", "TOD=14:30" or "Y"
    static Kind kindOf(const QString &text);
    /// One that can't be read clears its kind of point, an empty one clears all.
    void set(const QString &text);
    QString text() const; ///< of a point that is set, as the user would write it
    /// After every line: what the user is told when the live session has reached a point.
    std::optional<QString> reached();

private:
    bool passesLap();
    bool passesTimeOfDay();

    // -1 = none
    int m_lap = -1;
    int m_elapsed = -1, m_timeOfDay = -1; ///< seconds
    QString m_flag;
    int m_lastLap = -1, m_lastTimeOfDay = -1; ///< that the session had at the line before
};

/// Seconds; nothing for a text that is no time.
std::optional<double> readTimeText(const QString &text);
