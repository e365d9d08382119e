#pragma once

#include "Model.h"

#include <vector>

struct CarFilter;

/// What the analyses of splits, traps and best laps work out: a row per car, or per car and
/// driver, with a time for the lap and for each section. A time of 0 is none; it ranks last and is
/// never a reference.

struct SectionValue
{
    qint64 time = 0;
    qint32 lap = 0;
    qint64 elapsed = 0;
    qint64 timeOfDay = 0;
    int rank = 0; ///< among the rows that have a time
};

struct AnalysisRow
{
    int rank = 0;
    QString number, className, driver, rating, engine;
    qint64 lapTime = 0; ///< the lap that the row is ranked by, real or theoretical
    qint64 fastestLap = 0; ///< the real one beside a theoretical one
    // Of a real lap
    qint32 lap = 0;
    qint64 elapsed = 0, timeOfDay = 0, gapOnStraights = 0;
    std::vector<SectionValue> sections; ///< by section index, one for each of the track's

    const SectionValue &section(int index) const { return sections.at(size_t(index)); }
};

struct AnalysisTable
{
    std::vector<AnalysisRow> rows;
    /// What the deltas are measured against.
    qint64 lapReference = 0;
    std::vector<qint64> sectionReferences;

    /// Gives the rows their section ranks; the best time of each section becomes its reference.
    void rankSections();
    /// Ranks the rows by their laps; the best one becomes the reference.
    void rankLaps();
    const AnalysisRow *rowOf(const QString &number) const; ///< the car's best ranked one
};

/// 0 for all the ways in which the session says "no time".
qint64 timeOrNone(qint64 time);
SectionValue sectionValue(const TSectionTimes &section);
std::vector<SectionValue> sectionValues(const TLapTimes &lap);

bool hasRunLaps(const TCompetitorInfo &car); ///< as a race car
/// With the car's number, class and engine, its place, and no times.
AnalysisRow rowOfCar(const TCompetitorInfo &car, const CarFilter &filter);
/// The last name, unless that alone says too little.
QString driverText(const TCompetitorInfo &car);
QString fullName(const TCompetitorInfo &car);
