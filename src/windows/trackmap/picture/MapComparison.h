#pragma once

#include "Colors.h"
#include "MapScene.h"
#include "Model.h"

/// Which laps a map compares, on the screen and on a page alike.

struct LapComparison
{
    bool isValid = false; ///< else there is nothing to compare, and the titles say why
    TLapTimes lapA, lapB; ///< the second one is the reference
    TLapTimes delta;
    QString caption;
    QString shortCaption; ///< for a tab
    QString pageTitle;
};
/// For "Compare 2 Laps" and the three display types "Vs. ...".
LapComparison chooseComparison(const MapMenu &menu, const ComparedCars &cars);
/// A message for each of the two cars that the session doesn't have.
QStringList invalidCars(const ComparedCars &cars);

/// The laps of "Summary Format", each with its name as Driver: the optimal lap, the reference car,
/// the team cars. None while there is no optimal lap.
struct LapSummary
{
    std::vector<TLapTimes> rows;
    size_t reference = 0; ///< a row
    std::vector<TLapTimes> deltas; ///< of each row to the reference
    std::vector<TLapTimes> trapDeltas; ///< in a speed trap that is always the optimal lap
    TLapTimes delta; ///< colours the track
    QString caption;
};
LapSummary summarize(const MapMenu &menu);

/// Of all that the map shows of laps: most laps of a race change none of it.
size_t comparisonFingerprint(const MapMenu &menu, const ComparedCars &cars);

/// By the rank of the section's loss.
Color deltaColor(const TLapTimes &delta, int section);
/// The name, or the alias when those are in use.
QString sectionCaption(int section);
/// The two lines of a section's label.
QStringList deltaLabel(const LapComparison &laps, int section, bool isTrap, const MapMenu &menu);
/// Name, rank and figure of a row in the table of a section.
QStringList summaryCells(const LapSummary &summary, size_t row, int section, bool isTrap,
                         const MapMenu &menu);
