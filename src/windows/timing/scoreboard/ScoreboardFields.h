#pragma once

#include "CompetitorRecords.h"
#include "ResultsWriters.h"
#include "SessionRecords.h"

#include <variant>

/// The field codes of a scoreboard: a column shows what its title names.

/// What a field needs besides the car.
struct ScoreboardContext
{
    const TSessionInfo &session; ///< live or replayed
    CarFilter filter = {}; ///< tells the places
    const ListedCars &listed = AllCars;
    bool asSpeed = false;
};

/// What rows are sorted by: nothing, a number or a text.
using ScoreboardValue = std::variant<std::monostate, double, QString>;

struct ScoreboardField
{
    const char16_t *code;
    ScoreboardValue (*value)(const TCompetitorInfo &car, const ScoreboardContext &context);
    /// Of a number; without one it is written as an integer.
    QString (*format)(double number, const ScoreboardContext &context) = nullptr;
};

/// A place, at its last crossing.
bool hasGained(const TCompetitorInfo &car);

/// In any case, also under the names that the results grid has for it. Null for none.
const ScoreboardField *scoreboardField(const QString &title);
/// All that the user can choose, sorted.
QStringList scoreboardCodes();

/// The texts below one title. What scoreboards don't know is written as in the results grid.
class ScoreboardColumn
{
public:
    explicit ScoreboardColumn(const QString &title);

    /// `place` is that of the row in the list.
    QString text(const TCompetitorInfo &car, int place, const ScoreboardContext &context) const;

private:
    QString m_title;
    const ScoreboardField *m_field;
    ResultsColumn m_otherwise;
};
