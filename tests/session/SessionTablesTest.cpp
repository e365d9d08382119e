/*
 * Compares the tables, columns and indexes of newly opened databases with the lists written out
 * here. One query runs over the session file and the weather file, the answers are joined into one
 * text, and that text is held against Columns or Indexes. The two lists are treated differently:
 * Columns has to match as a whole, in names, types and order, while each line of Indexes only has
 * to be present.
 */
#include "OtherProgram.h"
#include "SessionStore.h"
#include "StoreFixture.h"

#include <gtest/gtest.h>

namespace {

// Session files go from one version of the program to the next, and into other programs.

const QString Columns = uR"(
Competitors: IDX INTEGER, SessionCode TEXT(4), Number TEXT(4), TransponderID INTEGER,
    ShortName TEXT(80), StartPosition INTEGER, Class TEXT(20), ClassNr INTEGER, HomeTown
    TEXT(40), Nation TEXT(3), Sponsor TEXT(80), Chassis TEXT(20), Engine TEXT(20), Tires
    TEXT(20), Points INTEGER, Group TEXT(10), PrevBestTime INTEGER, FullName TEXT(80),
    FirstName TEXT(80), LastName TEXT(80), TeamName TEXT(80), AbreviatedName TEXT(4),
    QualifyingPosition INTEGER, FuelEconomy_G REAL, FuelEconomy_Y REAL
Session: IDX INTEGER, SessionCode TEXT(4), Number TEXT(4), TransponderID INTEGER, Class
    TEXT(20), Rank INTEGER, ClassRank INTEGER, Laps INTEGER, ElapsedTime INTEGER, TOD BIGINT,
    LapTime INTEGER, LapStatus TEXT(1), FastTime INTEGER, FastLap INTEGER, TimeBLeader
    INTEGER, LapsBLeader INTEGER, TimeBPrec INTEGER, LapsBPrec INTEGER, OverallRank INTEGER,
    OverallBestTime INTEGER, Status TEXT(20), TrackStatus TEXT(1), PitStops INTEGER,
    LastPitLap INTEGER, StartPosition INTEGER, LapsLed INTEGER, LeaderLap INTEGER, TimeStamp
    DATETIME, QRank INTEGER, TrackTemp REAL, AmbTemp REAL, Humidity REAL, Pressure REAL,
    WindSpeed REAL, WindDirection TEXT(10), DewPoint REAL, HeatIndex REAL, WindChill REAL,
    RainToday REAL, RainYesterday REAL, GreenFlagStops INTEGER, PushToPass INTEGER, TireType
    TEXT, GapOnTrack INTEGER, PriorCar TEXT(4), WUTime INTEGER, L1Time INTEGER, L2Time
    INTEGER, L3Time INTEGER, L4Time INTEGER, QTime INTEGER, QLaps INTEGER, QStatus INTEGER,
    CarValues TEXT
SessionLog: IDX INTEGER, SessionCode TEXT(4), Number TEXT(4), TransponderID INTEGER, Class
    TEXT(20), Driver TEXT(50), Rank INTEGER, ClassRank INTEGER, Laps INTEGER, ElapsedTime
    INTEGER, TOD BIGINT, LapTime INTEGER, LapStatus TEXT(1), FastTime INTEGER, FastLap
    INTEGER, TimeBLeader INTEGER, LapsBLeader INTEGER, TimeBPrec INTEGER, LapsBPrec INTEGER,
    OverallRank INTEGER, OverallBestTime INTEGER, Status TEXT(20), TrackStatus TEXT(1),
    PitStops INTEGER, LastPitLap INTEGER, StartPosition INTEGER, LapsLed INTEGER, GapOnTrack
    INTEGER, PriorCar TEXT(4), MinimumGap INTEGER, MinGapOnStraights INTEGER, LeaderLap
    INTEGER, ClassLeaderLap INTEGER, TimeStamp DATETIME, TrackTemp REAL, AmbTemp REAL,
    Humidity REAL, Pressure REAL, WindSpeed REAL, WindDirection TEXT(10), WindChill REAL,
    DewPoint REAL, HeatIndex REAL, RainToday REAL, RainYesterday REAL,
    CarValues TEXT
SessionInfo: IDX INTEGER, SessionCode TEXT(4), EventName TEXT(80), EventShortName TEXT(20),
    RunName TEXT(80), Series TEXT(50), RunType TEXT(1), RunNr INTEGER, StartDate BIGINT,
    StartTime BIGINT, StartDateTime DATETIME, QLaps INTEGER, PitLaps INTEGER, TrackName
    TEXT(80), Venue TEXT(20), TrackLength REAL, Sections INTEGER, TimeLimit REAL,
    StartSetByUser BIGINT, TrackRecord TEXT
SectionInfo: IDX INTEGER, SessionCode TEXT(4), ID INTEGER, Name TEXT(4), Length INTEGER, Start
    TEXT(6), End TEXT(6)
SectionLog: IDX INTEGER, SessionCode TEXT(4), Number TEXT(4), Driver TEXT(50), TransponderID
    INTEGER, Section TEXT(5), ElapsedTime INTEGER, TOD BIGINT, SectionTime INTEGER, Lap
    INTEGER, TrackStatus TEXT(1), Status TEXT(10), GapOnTrack INTEGER, PriorCar TEXT(4),
    LapStatus TEXT(1), TireType TEXT, OT_Status BOOLEAN
LineCrossingLog: IDX INTEGER, SessionCode TEXT(4), Number TEXT(4), TransponderID INTEGER,
    TimeLine TEXT(6), Source TEXT(1), ElapsedTime INTEGER, TOD BIGINT, TrackStatus TEXT(1),
    CrossingStatus TEXT(1), Driver TEXT(50), Lap INTEGER, LeaderLap INTEGER, GapOnTrack
    INTEGER, PriorCar TEXT(4), TimeStamp DATETIME, TimeToLine INTEGER, OT_Event INTEGER,
    OT_Remain INTEGER, QTimeToLine INTEGER
Stints: IDX INTEGER, SessionCode TEXT(4), Number TEXT(4), Class TEXT(20), TransponderID
    INTEGER, DriverName TEXT(50), StartTime INTEGER, EndTime INTEGER, StartLap INTEGER, EndLap
    INTEGER, Status TEXT(10), StartTOD DATETIME, EndTOD DATETIME, StartRank INTEGER, EndRank
    INTEGER, OverruledDriver TEXT(50)
FlagTimes: IDX INTEGER, SessionCode TEXT(4), TrackStatus TEXT(10), TOD DATETIME, ElapsedTime
    REAL, Leader TEXT(4), LeaderLap INTEGER, GreenTime INTEGER, GreenLaps INTEGER, YellowTime
    INTEGER, YellowLaps INTEGER, RedTime INTEGER, NumYellows INTEGER, LeadChanges INTEGER,
    AverageSpeed REAL, Duration REAL, Comment TEXT(80)
Weather: IDX INTEGER, TrackStatus TEXT(10), TOD DATETIME, ElapsedTime INTEGER, TrackTemp REAL,
    AmbientTemp REAL, Pressure REAL, Humidity REAL, DewPoint REAL, HeatIndex REAL, WindSpeed
    INTEGER, WindDirection TEXT(3)
)"_qs;

// Each line is looked up as it stands, so it has to be written just as the query builds it: the
// name, then the columns in the order of the key, parted by a comma and one blank, with DESC after
// a falling one. Unlike the entries of Columns, a line can't be wrapped.
const QString Indexes = uR"(
Competitors_Number (Number)
Session_Rank (Rank)
Session_CRank (OverallRank)
Session_Number (Number)
Session_Laps (Laps)
Session_RRank (Laps, ElapsedTime DESC)
SessionLog_Rank (Rank)
SessionLog_CRank (OverallRank)
SessionLog_RRank (Laps, ElapsedTime DESC)
SectionInfo_ID (ID)
SectionLog_Number (Number)
SectionLog_LastSection (ElapsedTime DESC)
SectionLog_FastSection (SectionTime)
SectionLog_Lap (Lap)
SectionLog_Section (Section)
LineCrossingLog_Number (Number)
LineCrossingLog_LastLine (ElapsedTime DESC)
LineCrossingLog_ElapsedTime (ElapsedTime)
LineCrossingLog_TimeLine (TimeLine)
Stints_Number (Number)
Stints_Car (Number, StartTime, EndTime)
FlagTimes_Flag (TrackStatus)
FlagTimes_TOD (TOD)
Weather_TOD (TOD)
)"_qs;

TEST_F(StoreTest, filesHoldTheTablesThatOtherProgramsExpect)
{
    // This one call opens the weather database as well, and no CommitSession follows, so the
    // tables of both files must be there for another reader as soon as it returns.
    ASSERT_TRUE(OpenSessionDatabase(u"session.abs"_qs, true));
    // The session file comes first and the weather file second, which is why Weather stands last
    // in Columns.
    const auto listed = [](const QString &sql) {
        return readByOtherProgram(SessionDatabase.file(), sql) + u'\n'
            + readByOtherProgram(WeatherDatabase.file(), sql);
    };
    const QString columns = listed(
        u"SELECT t.name || ': ' || group_concat(c.name || ' ' || c.type, ', ')"
        "FROM sqlite_schema t, pragma_table_info(t.name) c WHERE t.type = 'table' GROUP BY t.rowid"_qs);
    // simplified() turns each run of blanks and line breaks into one blank. So the list above can
    // be wrapped at any blank, as between TimeStamp and DATETIME, without making a difference.
    EXPECT_EQ(columns.simplified(), Columns.simplified());

    const QStringList indexes = listed(u"SELECT i.name || ' (' || group_concat(f.name || "
                                       u"iif(f.desc, ' DESC', ''), ', ') || ')'"
                                       "FROM sqlite_schema i, pragma_index_xinfo(i.name) f "
                                       "WHERE i.type = 'index' AND f.key GROUP BY i.rowid"_qs)
                                    .split(u'\n');
    // Without trimmed() the line breaks at both ends of the raw string would give two empty
    // entries that no index matches. Further indexes and another order don't matter here.
    for (const QString &index : Indexes.trimmed().split(u'\n'))
        EXPECT_TRUE(indexes.contains(index)) << index.toStdString();
}

} // namespace
