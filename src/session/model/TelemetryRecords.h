#pragma once

#include "Limits.h"
#include "Record.h"

// Times are in time units (milliseconds times SessionRecord.TimeUnitFactor) unless said otherwise.

// clang-format off
/// Where a car is, and its latest telemetry sample.
#define TELEMETRY_DATA_FIELDS(FIELD, RESERVED) \
    FIELD(quint8, LineFlag)                      /* flag written by the TimeGear line-crossing record */ \
    FIELD(double, LastCrossingDateTime)          /* date-time of the car's last time-line crossing */ \
    RESERVED(Bytes<12>) \
    FIELD(double, CrossingValue1)                /* value written by the passing and line-crossing records */ \
    FIELD(double, CrossingValue2)                /* value written by the passing and line-crossing records */ \
    RESERVED(Bytes<8>) \
    FIELD(double, TelemetryValue1)               /* telemetry value read by the decoders */ \
    FIELD(double, TelemetryValue2)               /* telemetry value read by the decoders and the track map */ \
    RESERVED(Bytes<104>) \
    RESERVED(PooledText) \
    RESERVED(PooledText) \
    RESERVED(PooledText) \
    RESERVED(PooledText) \
    FIELD(qint64, CrossingValue3)                /* value written by the passing and line-crossing records */ \
    FIELD(double, TelemetryValue3)               /* value of the TimeGear telemetry record */ \
    RESERVED(Bytes<8>) \
    FIELD(double, Biometric1)                    /* biometric value of the TimeGear biometric record */ \
    FIELD(double, Biometric2)                    /* biometric value */ \
    FIELD(double, Biometric3)                    /* biometric value */ \
    FIELD(double, Biometric4)                    /* biometric value */ \
    FIELD(double, Biometric5)                    /* biometric value */ \
    FIELD(double, Biometric6)                    /* biometric value */ \
    FIELD(double, Biometric7)                    /* biometric value */ \
    RESERVED(Bytes<8>) \
    FIELD(PooledText, TelemetryText)             /* text of the TimeGear telemetry record */ \
    FIELD(double, TelemetryValue4)               /* value of the TimeGear telemetry record */ \
    FIELD(quint8, TelemetryFlag)                 /* flag of the TimeGear telemetry record */ \
    FIELD(qint32, TelemetryValue5)               /* value read by the main window */ \
    RESERVED(Bytes<8>) \
    FIELD(double, LineDistance)                  /* distance value of the last crossing */ \
    FIELD(double, LineValue)                     /* value written by the crossing records and the position estimate */ \
    FIELD(double, EstimatedDistance)             /* distance estimated by the track map since the last crossing */ \
    FIELD(double, SectionValue)                  /* value written by the TimeGear section record and the main window */ \
    RESERVED(Bytes<8>) \
    FIELD(qint32, CurrentSectionIndex)           /* index of the section the car is in */ \
    FIELD(qint32, LastTimeLineIndex)             /* time-line index of the car's last crossing */ \
    FIELD(qint32, LastTrackLineIndex)            /* index of the track time line matching the last crossing */ \
    FIELD(PooledText, LastTimeLine)              /* name of the time line crossed last */ \
    FIELD(PooledText, CrossingTrackStatus)       /* flag letter in force at the car's last crossing */ \
    FIELD(qint32, LastCrossingTime)              /* elapsed time of the last crossing */ \
    RESERVED(Bytes<76>) \
    FIELD(double, MapValue1)                     /* value read by the track map */ \
    RESERVED(Bytes<8>) \
    FIELD(double, MapValue2)                     /* value read by the track map and the main window */ \
    RESERVED(Bytes<32>) \
    RESERVED(PooledText) \
    RESERVED(Bytes<8>) \
    FIELD(double, MapValue3)                     /* value read by the track map */ \
    FIELD(double, MapValue4)                     /* value read by the track map */ \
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
