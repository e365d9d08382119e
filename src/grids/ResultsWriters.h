#pragma once

#include "LapStatistics.h"
#include "ListedCars.h"
#include "RowColors.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Stints.h"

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
    bool heatMap = false;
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
    const ListedCars &listed = AllCars;

    /// In place of times. Not every feed tells how long the track is.
    bool showsSpeeds() const { return options.asSpeed && session.TrackLength > 0; }
};

/// What a cell says beside its text. Its column shows it as a colour.
enum class Mark : quint8 {
    None,
    Gained, ///< places, or push-to-pass in use
    Lost,
    OwnBest,
    SessionBest,
    Reference, ///< the others are compared with it
    Warning,
    Alert,
    YellowFlag,
    RedFlag,
    InPits,
    Out, ///< neither on the track nor in the pits
    Finished,
};

/// The content of a cell.
struct ResultsCell
{
    ResultsCell(QString text = {}, Mark mark = Mark::None) : text(std::move(text)), mark(mark) {}

    QString text; ///< as it is shown, or the name of the picture
    std::shared_ptr<const QPixmap> picture; ///< in place of the text; cells share it
    Mark mark = Mark::None;
    double figure = 0; ///< where the colour depends on more than a mark
};

/// A cell that has its text, while it gets its colours: at first those of the row.
struct ColoredCell
{
    const TCompetitorInfo &car;
    const RowLook &row;
    const ResultsContext &context;
    Mark mark;
    double figure;
    CellLook look;

    void color(Color background, Color text = CellLook::Unset)
    {
        look.background = background;
        look.text = text;
    }
};

void colorMark(ColoredCell &cell);
void colorClass(ColoredCell &cell); ///< the mark over that of the class

/// How a column looks.
struct ResultsStyle
{
    void (*color)(ColoredCell &cell) = colorMark;
    Qt::AlignmentFlag alignment = Qt::AlignRight;
    const char16_t *sample = nullptr; ///< as wide as the column needs; without one it stays
    int offered = 0; ///< its place in the editors' list; 0: it has to be typed
};

/// All that a column is: its title, the function that writes its cells, and its looks. A few codes
/// stand for many titles: "<n>FTime" for "4thFTime", "TOP_<n>" for "TOP_5", "<section>" for the
/// name of a section, and "BL_<section>" and its like for those with a section behind them.
struct ResultsField
{
    const char16_t *code;
    ResultsCell (*write)(const TCompetitorInfo &car, const ResultsContext &context);
    ResultsStyle style = {};
};

/// What a column shows, found by its title.
struct ResultsColumn
{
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

// Shared by columns

/// Places that the cars have gained since the start, ascending; empty unless a column shows them.
extern DynArray<qint32> PositionsGainedList;

/// A field of the car as it stands.
template <auto field>
ResultsCell numberField(const TCompetitorInfo &car, const ResultsContext &)
{
    return QString::number(car.*field);
}
/// The same, 0 being none.
template <auto field>
ResultsCell numberIfAny(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.*field > 0 ? QString::number(car.*field) : QString();
}
template <auto field>
ResultsCell textField(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.*field;
}

/// What hangs on the car's stops or on all its laps: empty where they aren't known.
template <bool (*isKnown)(const TCompetitorInfo &), auto write>
ResultsCell whereKnown(const TCompetitorInfo &car, const ResultsContext &context)
{
    return isKnown(car) ? write(car, context) : ResultsCell();
}
template <auto write>
constexpr auto OfStops = whereKnown<AreStopsKnown, write>;
template <auto write>
constexpr auto SinceStop = whereKnown<IsLastStopKnown, write>;
template <auto write>
constexpr auto OfAllLaps = whereKnown<HasSeenAllLaps, write>;

/// A lap time, or its speed when the user wants to see that.
QString lapText(qint64 time, const ResultsContext &context);
