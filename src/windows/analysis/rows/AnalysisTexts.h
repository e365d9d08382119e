#pragma once

#include <QString>

struct TSectionData;

/// Times, speeds and deltas of the shown session with the decimals of reports. Where a time or a
/// reference is 0, the text is empty.

inline constexpr int SessionDigits = 9; ///< as many as the session has

QString analysisTime(qint64 time, int digits); ///< in minutes when the user wants that
QString secondsText(qint64 difference, int digits); ///< also of 0
QString clockText(qint64 time);
QString timeOfDayText(qint64 time); ///< that of a race may count on after midnight
QString analysisSpeed(double miles, qint64 time, int digits);

/// Above 0 for a time that is slower than its reference.
QString secondsLost(qint64 time, qint64 reference);
/// Both are above 0 for a time that is faster.
QString percentGained(qint64 time, qint64 reference, int digits);
QString speedGained(double miles, qint64 time, qint64 reference, int digits);

QString deltaTitle();
QString rankTitle(const TSectionData &section);

/// Traps always show speeds.
bool showsAsSpeed(const TSectionData &section, bool allAsSpeed);
QString sectionText(const TSectionData &section, qint64 time, bool allAsSpeed);
QString lapText(qint64 time, bool asSpeed, int digits);
