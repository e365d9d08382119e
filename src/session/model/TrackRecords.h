#pragma once

#include "Limits.h"
#include "Record.h"

// clang-format off
/// A section of the track, from one time line to another.
#define SECTION_DATA_FIELDS(FIELD, RESERVED) \
    FIELD(QString, Name)                         /* section name */ \
    FIELD(QString, Alias)                        /* display alias (default: its name) */ \
    FIELD(double, Length)                        /* length, miles */ \
    FIELD(double, StartDistance)                 /* lap distance of the start line, metres */ \
    FIELD(double, EndDistance)                   /* lap distance of the end line, metres */ \
    FIELD(QString, StartLine)                    /* time line that starts the section */ \
    FIELD(QString, EndLine)                      /* time line that ends the section */ \
    FIELD(qint32, SectionNumber)                 /* number of the section in the feed's track record */ \
    FIELD(qint32, LabelX)                        /* label position X on the track map */ \
    FIELD(qint32, LabelY)                        /* label position Y on the track map */ \
    FIELD(bool, FromFeed)                        /* section reported by the timing system */ \
    FIELD(QString, SectionType)                  /* type letters */ \
    FIELD(QString, SectionStatus)                /* "U" for a section of the pit lane */ \
    RESERVED(QString) \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<4>) \
    RESERVED(Bytes<8>)

DECLARE_RECORD(TSectionData, SECTION_DATA_FIELDS)
template <>
inline constexpr int Limits::Elements<TSectionData> = Limits::Sections + 1;

/// A timing line across the track or the pit lane.
#define TIME_LINE_FIELDS(FIELD, RESERVED) \
    FIELD(QString, Name)                         /* time-line name */ \
    FIELD(QString, TrackLine)                    /* track time line this line stands for */ \
    FIELD(double, Distance)                      /* lap distance, metres */ \
    FIELD(bool, IsPitLine)                       /* line in the pit lane */ \
    FIELD(bool, Enabled)                         /* cars are seen there; off after too many missed crossings */ \
    FIELD(qint32, MissCount)                     /* missed-crossing counter */ \
    FIELD(qint64, LastCrossingTOD)               /* time of day of the latest crossing at the line */ \
    FIELD(QString, LastCrossingNumber)           /* number of the car that crossed the line last */ \
    FIELD(qint32, LastCrossingElapsed)           /* elapsed time of the latest crossing at the line */ \
    FIELD(double, TrackTemperature)              /* track temperature measured at the line */ \
    FIELD(double, TemperatureTime)               /* date-time of that reading */ \
    FIELD(qint32, TempLocationX)                 /* temperature label position X */ \
    FIELD(qint32, TempLocationY)                 /* temperature label position Y */ \
    FIELD(qint32, LoopIndex)                     /* loop index of the line (track definition) */ \
    FIELD(QString, LoopName)                     /* loop name of the line (track definition) */ \
    FIELD(double, LastCrossingDateTime)          /* date-time of the latest crossing */

DECLARE_RECORD(TTimeLine, TIME_LINE_FIELDS)
template <>
inline constexpr int Limits::Elements<TTimeLine> = Limits::TimeLines + 1;

/// The track.
#define TRACK_DATA_FIELDS(FIELD, RESERVED) \
    RESERVED(Bytes<10>) \
    RESERVED(QString) \
    FIELD(QString, SessionCode)                  /* session code the track record was stored or loaded with */ \
    FIELD(QString, TrackName)                    /* track name */ \
    FIELD(QString, Venue)                        /* venue */ \
    FIELD(double, TrackLength)                   /* track length, miles */ \
    FIELD(double, MapLength)                     /* length of the track outline */ \
    FIELD(qint32, SectionCount)                  /* number of sections */ \
    FIELD(qint32, LapSectionCount)               /* number of sections of type "L" (all sections when none) */ \
    FIELD(qint32, TrapCount)                     /* number of speed-trap sections (type "T") */ \
    FIELD(qint32, SplitSectionCount)             /* number of sections of type "S" (all sections when none) */ \
    FIELD(qint32, CustomSectionCount)            /* sections that the definition file adds */ \
    FIELD(QString, ControlLine)                  /* name of the control (start/finish) time line */ \
    FIELD(qint32, ControlLineIndex)              /* time-line index of ControlLine */ \
    FIELD(QString, PitControlLine)               /* name of the pit-lane control line */ \
    FIELD(qint32, PitControlLineIndex)           /* time-line index of PitControlLine */ \
    FIELD(QString, StartLine)                    /* name of the start line */ \
    FIELD(qint32, StartLineIndex)                /* time-line index of StartLine */ \
    FIELD(qint32, MinimumLapTime)                /* lap time at 250 mph */ \
    FIELD(QString, OutLapSection)                /* name of the out-lap section */ \
    FIELD(QString, InLapSection)                 /* name of the in-lap section (control line to pit in) */ \
    FIELD(qint32, OutLapSectionIndex)            /* section index of OutLapSection */ \
    FIELD(qint32, InLapSectionIndex)             /* section index of InLapSection */ \
    FIELD(bool, MapDefined)                      /* the track map's definition file supplied the sections and time lines */ \
    RESERVED(Bytes<1>) \
    FIELD(bool, PitCrossesControlLine)           /* the pit lane spans the control line */ \
    FIELD(bool, SectionsStored)                  /* the SectionInfo rows hold the current sections */ \
    FIELD(bool, IsOval)                          /* venue is "O" or "I" */ \
    FIELD(QString, TrackInfoText)                /* raw text of the last track-information record from the feed */ \
    FIELD(QString, TimeLineText)                 /* raw text of the last record of time-line distances */ \
    FIELD(DynArray<TSectionData>, Sections)      /* the track's sections in order */ \
    FIELD(DynArray<TSectionData>, TrapSections)  /* copies of the speed-trap sections */ \
    FIELD(DynArray<TSectionData>, PitSections)   /* copies of the sections of the pit lane (type "P") */ \
    FIELD(DynArray<TSectionData>, SplitSections) /* copies of the sections that make the lap (type "S") */ \
    RESERVED(DynArray<TSectionData>) \
    FIELD(DynArray<TTimeLine>, TimeLines)        /* the track's time lines */

DECLARE_LARGE_RECORD(TTrackData, TRACK_DATA_FIELDS)
// clang-format on
