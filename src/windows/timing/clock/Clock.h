#pragma once

#include "DateTimes.h"
#include "Durations.h"
#include "Theme.h"

#include <optional>
#include <span>
#include <vector>

/// Below this many seconds a countdown takes this colour.
struct TStages
{
    double Time = 0;
    Color color = Black;
};

inline constexpr int MostStages = 100; ///< each of them asks two questions

/// What a clock shows, and what it remembers from tick to tick. A readout changes only this, never
/// the session; what it leaves alone stays.
struct Clock
{
    QString text = QStringLiteral("00:00:00");
    QString caption = QStringLiteral("Clock");
    QString ownTitle; ///< in its place, if the user has given the clock one
    Color background = WindowColor;
    Color textColor = WindowTextColor;
    Color BaseColor = WindowColor; ///< the background that the user chose
    Color BaseTextColor = WindowTextColor; ///< and its text
    bool showsCaption = true;

    /// What a countdown ends at. Without a date it counts from the midnight before `lastTimeOfDay`.
    std::optional<DateTime> TargetDateTime;
    bool targetHasDate = false;
    double lastTimeOfDay = 0;
    Milliseconds sessionTarget{}; ///< or by the session's clock; 0 = none
    std::optional<Milliseconds> greenStart; ///< a guarantee counts from this green time on
    std::optional<double> waitingPenalty; ///< seconds, which begin with the next green flag
    Milliseconds GuaranteedGreen{};
    Milliseconds MinPitStopTime{};
    Milliseconds BoxToOutTime{};
    std::vector<TStages> Stages;
};

/// A row of the menu "Type".
struct ClockType
{
    enum Trait {
        Plain = 0,
        Hidden = 1, ///< only stored settings choose it
        Short = 2, ///< its font is as large as "0:00" allows, not "00:00:00"
        Lines = 4, ///< several, centred, in a font that isn't fitted
        NeedsDuration = 8, ///< of the session
        Fleeting = 16, ///< its target means nothing after a restart
        Asks = 32, ///< it has questions also when the settings choose it
    };

    const char16_t *name; ///< of its menu item
    const char16_t *caption;
    void (*read)(Clock &clock);
    int traits = Plain;
    /// The user has chosen it or, when not `byUser`, the settings have: its colours and questions.
    void (*choose)(Clock &clock, bool byUser) = nullptr;
    const char16_t *hint = u"";

    bool is(Trait trait) const { return traits & trait; }
};

std::span<const ClockType> clockTypes();
const ClockType *clockType(QStringView name); ///< null for none
