#pragma once

#include "Limits.h"
#include "Record.h"

// Times are in time units (milliseconds times SessionRecord.TimeUnitFactor) unless said otherwise.

// clang-format off
/// Where a car is, and its latest telemetry sample.
#define TELEMETRY_DATA_FIELDS(FIELD, RESERVED) \
    RESERVED(Bytes<1>) \
    FIELD(double, LastCrossingDateTime)          /* date-time of the car's last time-line crossing */ \
    RESERVED(Bytes<12>) \
    FIELD(double, LastCrossingSecondOfDay)       /* second of the day of the last crossing */ \
    FIELD(double, LastLineDistance)              /* lap distance of the line crossed last, metres */ \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>) \
    FIELD(double, TelemetryTime)                 /* date-time at which the telemetry was told */ \
    RESERVED(Bytes<104>) \
    RESERVED(PooledText) \
    RESERVED(PooledText) \
    RESERVED(PooledText) \
    RESERVED(PooledText) \
    RESERVED(Bytes<8>) \
    FIELD(double, PushToPassLeft)                /* push-to-pass uses left; below 0 = not told */ \
    RESERVED(Bytes<8>) \
    FIELD(double, Biometric1)                    /* biometric value of the TimeGear biometric record */ \
    FIELD(double, Biometric2)                    /* biometric value */ \
    FIELD(double, Biometric3)                    /* biometric value */ \
    FIELD(double, Biometric4)                    /* biometric value */ \
    FIELD(double, Biometric5)                    /* biometric value */ \
    FIELD(double, Biometric6)                    /* biometric value */ \
    FIELD(double, Biometric7)                    /* biometric value */ \
    RESERVED(Bytes<8>) \
    FIELD(PooledText, TireType)                  /* tyre type */ \
    FIELD(double, PushToPassSeconds)             /* push-to-pass seconds left */ \
    FIELD(quint8, PushToPassActive)              /* push-to-pass active */ \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<8>) \
    FIELD(double, LineDistance)                  /* distance on the lap, metres: that of the last line, moved on by the estimate */ \
    FIELD(double, LastMovedDateTime)             /* date-time at which LineDistance was set */ \
    RESERVED(Bytes<8>) \
    FIELD(double, SectionPace)                   /* pace in the last section, 1 = as usual */ \
    RESERVED(Bytes<8>) \
    FIELD(qint32, CurrentSectionIndex)           /* index of the section the car is in */ \
    FIELD(qint32, LastTimeLineIndex)             /* time-line index of the car's last crossing */ \
    FIELD(qint32, LastTrackLineIndex)            /* index of the track time line matching the last crossing */ \
    FIELD(PooledText, LastTimeLine)              /* name of the time line crossed last */ \
    FIELD(PooledText, CrossingTrackStatus)       /* flag letter in force at the car's last crossing */ \
    FIELD(qint32, LastCrossingTime)              /* elapsed time of the last crossing */ \
    RESERVED(Bytes<76>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<32>) \
    RESERVED(PooledText) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<8>) \
    RESERVED(Bytes<40>)

DECLARE_RECORD(TTelemetryData, TELEMETRY_DATA_FIELDS)
template <>
inline constexpr int Limits::Elements<TTelemetryData> = 10'000'000;

/// The telemetry log of one car.
#define ARRAY_OF_TELEMETRY_DATA_FIELDS(FIELD, RESERVED) \
    FIELD(QString, CarNumber) \
    RESERVED(Bytes<4>) \
    FIELD(DynArray<TTelemetryData>, Samples)

DECLARE_RECORD(ArrayOfTelemetryData, ARRAY_OF_TELEMETRY_DATA_FIELDS)
using ArrayOfTelemLog = DynArray<ArrayOfTelemetryData>;
// clang-format on
