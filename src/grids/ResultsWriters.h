#pragma once

#include "ShownCars.h"
#include "ShownTimes.h"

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

/// A lap time, or its speed when the user wants to see that.
QString lapText(qint64 time, const ResultsContext &context);
