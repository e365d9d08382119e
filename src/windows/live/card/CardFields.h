#pragma once

#include "CompetitorRecords.h"
#include "RecordSet.h"

/// The fields of a time card's table, by number: a card of all cars writes millions of values.
/// Times are in seconds.
struct CardFields
{
    enum : int {
        P,
        Car,
        Class,
        PIC,
        Driver,
        Lap,
        LapTime,
        Diff,
        Gap,
        Status,
        Speed,
        LSP,
        Team,
        Engine,
        Flag,
    };
    struct Section
    {
        QString name;
        int index; ///< in the track
        double length;
        bool isTrap;
        int field;

        bool operator==(const Section &) const = default;
    };
    std::vector<Section> sections;
    bool asSpeeds = false; ///< all sections; speed traps always are
    int ElapsedTime, GapOnTrack, LeaderLap, TOD;
    int Track, Ambient, Humidity, Pressure, WindSpeed, WindDirection, WindChill;

    /// Those of the track as it is now.
    static CardFields ofTrack();
    void addTo(RecordSet &table) const;
    bool isSpeed(const Section &section) const { return asSpeeds || section.isTrap; }
    /// What the table holds of a section: seconds, or a speed in the units shown.
    SqlValue valueOf(const Section &section, qint64 time) const;
    /// Class, team and engine.
    static void writeCar(RecordSet &table, int row, const TCompetitorInfo &car);
};

/// A time of the shown session as the table holds it; null when the car has none.
SqlValue cardSeconds(qint64 time);
/// A place, or the lap of a leader: null when nobody knows it.
SqlValue cardPlace(qint64 place);
double cardDegrees(double fahrenheit); ///< in the units shown
double cardPercent(double part);
/// Of a lap, in the units shown; 0 without a time.
double cardSpeed(qint64 lapTime);
