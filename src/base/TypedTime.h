#pragma once

#include <QString>

#include <optional>

/// Times as users type them, in seconds. None for a text that is no time, as a negative one.

/// A number of seconds or, with a colon, a clock: "1:30" is a minute and a half.
std::optional<double> typedSeconds(const QString &text);
/// For a prompt that asks for "h:mm:ss": "8" and "8:00" are as much as "8:00:00". Above 24 hours
/// "45:00" means minutes.
std::optional<double> typedHours(const QString &text);
