#pragma once

#include "CellLook.h"
#include "Durations.h"
#include "RunningOrderRows.h"

#include <array>
#include <vector>

/// What the running order's grid holds: first the texts with their marks, then their colours.

/// In the order in which they stand at first.
enum class OrderColumn {
    Place,
    FrozenPosition,
    FrozenLap,
    FrozenLine,
    FrozenElapsed,
    FrozenGap,
    FrozenNumber,
    Number,
    Driver,
    Change,
    Gap,
    Lap,
    Line,
    Elapsed,
    Position,
    ClassPosition,
    Class,
    LapsSincePit,
    LapsDown,
    GapToUs,
    BehindUs,
    LastLap,
    Count
};

/// Exports have the marks in front of the value. They are kept apart, so that the first letter of a
/// time line or of a car's number is never taken for one.
struct OrderCell
{
    QString value;
    QString marks;

    QString text() const { return marks + value; }
};

struct OrderRow
{
    std::array<OrderCell, size_t(OrderColumn::Count)> cells;

    OrderCell &operator[](OrderColumn column) { return cells[size_t(column)]; }
    const OrderCell &operator[](OrderColumn column) const { return cells[size_t(column)]; }
};

inline constexpr int MostDecimals = 6;

struct OrderTextOptions
{
    int precision = 3; ///< decimals of gaps and elapsed times
    Milliseconds gapThreshold{};
    Milliseconds cautionGapThreshold{};
    bool showSpeed = false;
    bool gapToUs = false;
    bool postPitCar = false;
    bool marksOverdue = true; ///< frozen cars that have not crossed a line for long
    /// Not null: this one stands in the frozen columns, and the running ones tell less.
    const TRunningOrderArray *blendOrder = nullptr;
};

/// Element r is row r of the grid, which has at least three below its titles.
std::vector<OrderRow> orderTexts(const TRunningOrderArray &running,
                                 const TRunningOrderArray &frozen, const OrderTextOptions &options);

struct OrderLookOptions
{
    bool shadedRows = false;
    bool teamCars = false;
    bool leadLap = false;
    bool leadLapCautionOnly = false;
    bool leadLapTeamClassOnly = false;
    bool lapsSincePit = false;
    bool teamClassLeaderOnly = false;
    Color window = CellLook::Unset; ///< behind cells that have no other colour
};

/// Paints the cells of one row.
class OrderRowPainter
{
public:
    OrderRowPainter(const TRunningOrderDetail &car, int row, const OrderLookOptions &options);
    CellView view(OrderColumn column, const OrderCell &cell) const;

private:
    Color backgroundOf(OrderColumn column, Color marked) const;

    CellLook m_look; ///< of the row
    // Unset where they don't apply
    Color m_classColor;
    Color m_leaderColor = CellLook::Unset;
    Color m_leadLapColor = CellLook::Unset;
    Color m_sincePitColor = CellLook::Unset;
    bool m_isOurs;
    bool m_isShaded;
    bool m_isSafetyCar;
};
