#pragma once

#include "CompetitorRecords.h"
#include "ModelSettings.h"
#include "OrderRecords.h"
#include "SessionRecords.h"

#include <QPixmap>

#include <memory>
#include <span>

/// What the results popup and the layout say about texts.
struct ResultsOptions
{
    bool fullName = false;
    bool asSpeed = false;
    bool includeTowCar = false;
    bool liveGapOnTrack = false;
    double diffThreshold = 1.05;
    double ltrThreshold = 0.1;
    int ltrMode = 0; ///< "Lap Time Remaining": 0 average, 1 best, 2 last lap, then the same of P1
};

/// What a writer needs besides the car.
struct ResultsContext
{
    const TSessionInfo &session; ///< live or replayed
    const ResultsOptions &options;
    int section = -1; ///< of a column that is titled with a section
    int number = 0; ///< of "3rdFTime" or "TOP_5"
};

/// The content of a cell: a text with its marks, or a picture.
struct ResultsCell
{
    ResultsCell(QString text = {}) : text(std::move(text)) {}
    ResultsCell(std::shared_ptr<const QPixmap> picture) : picture(std::move(picture)) {}

    QString text;
    std::shared_ptr<const QPixmap> picture; ///< cells share it
};

/// One column code and the function that writes its cells. A few codes stand for many titles:
/// "<n>FTime" for "3rdFTime", "TOP_<n>" for "TOP_5", "<section>" for the name of a section, and
/// "BL_<section>" and its like for those with a section behind them.
struct ResultsField
{
    const char16_t *code;
    ResultsCell (*write)(const TCompetitorInfo &car, const ResultsContext &context);
};

/// What a column shows, found by its title.
struct ResultsColumn
{
    QString code;
    const ResultsField *field = nullptr; ///< null for a title that is no code
    int section = -1;
    int number = 0;
};
ResultsColumn resultsColumn(const QString &title);

// The codes, by topic; each file has its own table.
std::span<const ResultsField> identityFields(); ///< identity, positions, times and gaps
std::span<const ResultsField> pitStopFields(); ///< gaps to us, pit stops, stints, entry data
std::span<const ResultsField> speedFields(); ///< speeds, qualifying, gaps on track, projections
std::span<const ResultsField> entryFields(); ///< pictures, fuel, lap rankings, drivers
std::span<const ResultsField> sectionFields(); ///< sections, traps, place on the track

// Shared by writers

inline constexpr double LitresPerGallon = 3.7854118;

/// A field of the car as it stands.
template <auto field>
ResultsCell numberField(const TCompetitorInfo &car, const ResultsContext &)
{
    return QString::number(car.*field);
}
template <auto field>
ResultsCell textField(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.*field;
}

/// A time as the grids show it.
QString resultsTime(qint64 time, const TSessionInfo &session, int digits = TimeDecimals);
/// The same for a time that a car may not have yet: empty then.
QString timeOrNothing(qint64 time, const TSessionInfo &session);
bool isNoTime(qint64 time); ///< as records and settings mark it
double unitsPerSecond(const TSessionInfo &session); ///< of its times
int timeDigits(const TSessionInfo &session, int digits = TimeDecimals); ///< that it has
/// The mean speed over a distance, in mph or km/h; 0 without a time.
double resultsSpeed(double miles, qint64 time, const TSessionInfo &session);
double inShownUnits(double miles, const TSessionInfo &session); ///< or mph, in km or km/h
QString speedText(double speed, int digits = TimeDecimals); ///< at most three
/// A lap time, or its speed when the user wants to see that.
QString lapText(qint64 time, const ResultsContext &context);
/// The car at a place of an order of the shown cars, null for none.
const TCompetitorInfo *carAtPlace(const TArrayOfScoreboard &order, int place);
const TCompetitorInfo *leaderOf(const TArrayOfScoreboard &order);

// Gaps to the first team car, below 0 for a car that is ahead of it

/// By the results.
QString FormatGapToUs(const TCompetitorInfo &car);
/// On the road: the live gaps between the cars, or at the latest time line that both have passed.
QString FormatTrackGapToUs(const TCompetitorInfo &car, bool live);
/// How far the car is in front of ours on the road, and how far behind it: together a lap.
QString FormatAheadUs(const TCompetitorInfo &car);
QString FormatBehindUs(const TCompetitorInfo &car);
