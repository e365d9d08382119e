#include "FeedTest.h"
#include "Snapshot.h"
#include "SnapshotLoad.h"

#include <QBuffer>

namespace {

struct Case
{
    const char *name;
    const char *lines; ///< with "|" for the separator of TimeGear records
    std::vector<std::pair<const char *, const char *>> expected; ///< queries and what they find
};

void PrintTo(const Case &test, std::ostream *out)
{
    *out << test.name;
}

constexpr auto Laps =
    "SELECT Laps, LapTime, ElapsedTime FROM SessionLog WHERE Laps > 0 ORDER BY Number, Laps";
constexpr auto Results =
    "SELECT Number, Rank, Laps, ElapsedTime, LapTime, FastTime FROM Session ORDER BY Rank";
constexpr auto Entries = "SELECT Number, Class FROM Competitors ORDER BY Number";
constexpr auto Stints = "SELECT Number, Status, EndLap, EndTime FROM Stints ORDER BY Number";
constexpr auto Sections = "SELECT Section, Lap, SectionTime FROM SectionLog";
constexpr auto Crossings = "SELECT TimeLine, Lap FROM LineCrossingLog";
constexpr auto Finishers = "SELECT Number, TrackStatus FROM Session ORDER BY Rank";
constexpr auto Flags = "SELECT TrackStatus FROM FlagTimes ORDER BY IDX";

// clang-format off
const Case Cases[] = {
    {"theNextRunLeavesTheFinishedOne", R"(
$B,1,"Practice 1"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:30.000"
$G,1,"7",1,"00:01:30.000"
$H,1,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:00","00:02:00","Finish"
$B,95,"Practice 1"
$I,"10:03:00","27 Jan 09"
$A,"8","8",2,"Bob","Ray","",1
$G,1,"8",,"00:59:59.999"
$H,2,"7",0,"00:59:59.999")",
     {{Results, "7|1|1|90000|60000|60000"},
      {Entries, "7|1"},
      {Flags, "Green, Checkered, COLD"}}},
    {"aCorrectionAfterTheRunApplies", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$B,95,"Race"
$H,1,"7",1,"00:01:00.000"
$I,"10:03:00","27 Jan 09"
$H,1,"7",0,"00:59:59.999")",
     {{Results, "7|1|1|60000|60000|60000"}}},
    {"theNextRunsGridIsNoCorrection", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:00","00:02:00","Finish"
$I,"10:03:00","27 Jan 09"
$B,95,"Race"
$G,1,"7",0,"00:59:59.999")",
     {{Results, "7|1|1|60000|60000|0"}}},
    {"theNextRunsNameLeavesThePlaces", R"(
$B,1,"Practice 1"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$G,1,"7",1,"00:01:30.000"
$H,1,"7",1,"00:01:00.000"
$G,2,"8",1,"00:01:31.000"
$H,1,"8",1,"00:00:59.000"
$H,2,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:00","00:02:00","Finish"
$B,95,"Race 1")",
     {{"SELECT Number, Rank FROM Session ORDER BY Number", "7|2, 8|1"}}},
    {"eachInitBeginsTheNextRunAnew", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$B,95,"Race"
$I,"10:03:00","27 Jan 09"
$A,"8","8",2,"Bob","Ray","",1
$I,"10:04:00","27 Jan 09"
$A,"9","9",3,"Cy","Orr","",1
$G,1,"9",,"00:59:59.999"
$B,2,"Race 2")",
     {{Entries, "9|1"},
      {"SELECT Number, StartPosition FROM Session", "9|1"}}},
    {"entriesComeBeforeTheirRun", R"(
$B,95,"Race"
$A,"7","7",1,"Ann","Lee","",1
$C,1,"GT"
$E,"TRACKLENGTH","2.5"
$B,25,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000")",
     {{Entries, "7|GT"},
      {"SELECT RunNr, TrackLength FROM SessionInfo", "25|2.5"}}},
    {"entriesComeBetweenInitAndTheirRun", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$I,"00:00:00","0/0/0000"
$A,"8","8",2,"Bob","Ray","",1
$B,2,"Race 2")",
     {{Entries, "8|1"}}},
    {"whatFollowsInitLeavesTheFinishedRun", R"(
$B,1,"Practice 1"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:30.000"
$G,1,"7",1,"00:01:30.000"
$H,1,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:00","00:02:00","Finish"
$I,"10:03:00","27 Jan 09"
$A,"8","8",2,"Bob","Ray","",1
$H,2,"7",0,"00:59:59.999")",
     {{Results, "7|1|1|90000|60000|60000"},
      {Entries, "7|1"}}},
    {"aRunGoesOnAfterInitUnderTheFlag", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Finish"
$I,"10:01:01","27 Jan 09"
$A,"8","8",2,"Bob","Ray","",1
$J,"8","00:01:02.000","00:01:02.000"
$G,1,"8",1,"00:01:02.000")",
     {{Laps, "1|62000|62000"},
      {Entries, "8|1"}}},
    {"whoComesAfterTheFinishHasThePlaces", R"(
$V|N|1||0|0|Connected (track
$G,4,"9",,"00:59:59.999"
$G,2,"7",3,"00:05:01.000"
$G,3,"8",2,"00:04:00.000"
$G,1,"5",3,"00:05:00.000"
$B,1,"Race"
$A,"9","9",1,"Ann","Lee","",1
$F,9999,"00:00:00","12:00:00","00:00:00","      ")",
     {{"SELECT Number, Rank FROM Session ORDER BY Rank", "5|1, 7|2, 8|3, 9|4"}}},
    {"whoComesBackAfterTheFinishSeesTheResults", R"(
$B,1,"Race"
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$J,"8","00:01:01.000","00:05:02.000"
$G,2,"8",5,"00:05:02.000"
$V|N|1||0|0|Connected (track
$F,9999,"00:00:00","10:40:00","00:00:00","      "
$B,95,"Race"
$G,1,"8",30,"00:30:01.000"
$G,2,"7",29,"00:30:02.000"
$F,9999,"00:00:00","10:40:01","00:00:00","      ")",
     {{"SELECT Number, Rank, Laps FROM Session ORDER BY Rank", "8|1|30, 7|2|29"}}},
    {"whoHasRetiredIsNotOnTheGrid", R"(
$H,1,"5",9,"00:02:00.000"
$H,2,"7",3,"00:02:00.000"
$G,1,"5",10,"00:20:00.000"
$G,2,"7",4,"00:08:00.000"
$B,1,"Race"
$COMP,"7","7",1,"Ann","Lee","",""
$F,9999,"00:10:00","10:20:01","00:20:01","Green ")",
     {{"SELECT Number, Status FROM Session ORDER BY Rank", "5|Active, 7|"}}},
    {"whoComesUnderTheCheckeredFlagHearsTheClockFirst", R"(
$V|N|1||0|0|Connected (track
$F,9999,"00:00:00","10:31:01","00:31:01","Finish"
$B,1,"Race"
$G,3,"8",10,"00:30:20.000"
$G,2,"7",11,"00:31:00.000"
$G,1,"5",11,"00:30:40.000"
$F,9999,"00:00:00","10:31:02","00:31:02","Finish")",
     {{Finishers, "5|K, 7|K, 8|"}}},
    {"whoComesWhenTheTrackIsColdFindsTheFinishers", R"(
$V|N|1||0|0|Connected (track
$B,1,"Race"
$A,"5","5",2,"Bob","Ray","",1
$A,"7","7",1,"Ann","Lee","",1
$G,1,"7",11,"00:30:40.000"
$G,2,"5",11,"00:31:00.000"
$G,3,"8",2,"00:05:00.000"
$F,9999,"00:00:00","12:00:00","00:00:00","      ")",
     {{Finishers, "7|K, 5|K, 8|"},
      {"SELECT Number, Status FROM Session ORDER BY Rank", "7|Active, 5|Active, 8|"},
      {"SELECT Number, ClassRank FROM SessionLog WHERE Laps = 11 ORDER BY Number", "5|2, 7|1"},
      {"SELECT max(TOD) FROM SessionLog", "0"}}},
    {"whoComesUnderTheWhiteFlagSeesTheFinish", R"(
$V|N|1||0|0|Connected (track
$B,1,"Race"
$G,1,"5",10,"00:28:00.000"
$G,2,"7",10,"00:28:50.000"
$F,9999,"00:00:00","10:29:00","00:29:00","White "
$F,9999,"00:00:00","10:30:40","00:30:40","Finish"
$J,"5","00:02:40.100","00:30:40.100"
$G,1,"5",11,"00:30:40.100")",
     {{Finishers, "5|K, 7|"},
      {Flags, "White, Checkered"}}},
    {"whoComesInLapOneSeesTheCarsDrive", R"(
$V|N|1||0|0|Connected (track
$B,1,"Race"
$G,1,"7",,"00:00:00.000"
$G,2,"8",,"00:00:00.000"
$G,1,"8",,"00:00:01.000"
$G,2,"7",,"00:00:02.000"
$J,"9","00:00:00.000","00:00:03.000"
$F,9999,"00:29:30","10:00:30","00:00:30","Green ")",
     {{"SELECT Number, Rank, ElapsedTime, Status FROM Session ORDER BY Rank",
       "8|1|1000|Active, 7|2|2000|Active"}}},
    {"someTellNoHeartbeats", R"(
$V|N|1||0|0|Connected (track
$B,1,"Race"
$G,1,"7",3,"00:03:00.000"
$J,"7","00:01:00.000","00:04:00.000"
$G,1,"7",4,"00:04:00.000"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000")",
     {{"SELECT Number, Rank, Laps FROM Session", "7|1|5"}}},
    {"whoComesDuringAStopSeesTheCarOnTheTrackAgain", R"(
$V|N|1||0|0|Connected (track
$B,1,"Race"
$T,"X","Road","2.000",6,"LAP","SF","SF",126720,"S01","SF","T1",63360,"S02","T1","SF",63360,"P1","PI","SFP",3937,"P2","SFP","PO",3937,"PIT","PI","PO",7874
$G,1,"7",9,"00:12:00.000"
$F,9999,"00:17:00","10:13:00","00:13:00","Green"
$L,"7","PO","POP","06/15/2024","10:13:10.000",1,"A"
$L,"7","T1","","06/15/2024","10:13:40.000",1,"A"
$L,"7","SF","SFT","06/15/2024","10:14:10.000",1,"A")",
     {{"SELECT Section, LapStatus FROM SectionLog", "OL|T, S02|T"}}},
    {"aCarPassesBeforeTheFirstHeartbeat", R"(
$V|N|1||0|0|Connected (track
$G,1,"5",3,"00:05:00.000"
$G,2,"7",2,"00:04:00.000"
$G,3,"9",,"00:59:59.999"
$B,1,"Race"
$J,"7","00:01:40.000","00:05:40.000"
$G,2,"7",3,"00:05:40.000"
$F,9999,"00:10:00","10:05:41","00:05:41","Green")",
     {{"SELECT Number, Rank, Laps FROM Session ORDER BY Rank", "5|1|3, 7|2|3, 9|3|0"}}},
    {"theStandingsTellOfTheStart", R"(
$V|N|1||0|0|Connected (track
$G,1,"7",,"00:00:02.000"
$B,1,"Race"
$F,9999,"00:00:00","10:00:30","00:00:30","Green"
$G,2,"8",,"00:00:03.000")",
     {{"SELECT Number, Rank, Status FROM Session ORDER BY Rank", "7|1|Active, 8|2|Active"}}},
    {"theNextRaceIsToldInTheSameWords", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:00:00","10:06:00","00:06:00","Finish"
$F,9999,"00:00:00","10:06:01","00:06:01","      "
$B,1,"Race"
$E,"TRACKLENGTH","2.5"
$I,"12:00:00","27 Jan 09"
$A,"8","8",2,"Bob","Ray","",1
$F,9999,"00:20:00","12:00:00","00:00:00","      "
$G,1,"8",,"00:59:59.999"
$L,"8","PO","POP","01/27/2009","12:00:01.000",1,"A"
$B,1,"Race"
$F,9999,"00:19:59","12:10:01","00:00:01","Green"
$J,"8","00:01:02.000","00:01:02.000"
$G,1,"8",1,"00:01:02.000")",
     {{Results, "8|1|1|62000|62000|0"},
      {Entries, "8|1"},
      {"SELECT StartPosition FROM Session", "1"},
      {"SELECT RunNr, RunName, TrackLength FROM SessionInfo", "1|Race|2.5"}}},
    {"theGridComesAfterInit", R"(
$B,1,"Race"
$I,"10:00:00","27 Jan 09"
$F,9999,"00:30:00","10:00:00","00:00:00","      "
$G,1,"8",0,"00:59:59.999"
$G,2,"7",0,"00:59:59.999"
$F,9999,"00:29:59","10:00:01","00:00:01","Green"
$J,"7","00:01:02.000","00:01:02.000"
$G,1,"7",1,"00:01:02.000")",
     {{"SELECT Number, StartPosition FROM Session ORDER BY Number", "7|2, 8|1"},
      {"SELECT StartRank FROM Stints", "2"}}},
    {"aClockThatRanBeforeTheStartIsSetBack", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",2,"Bob","Ray","",1
$I,"10:00:00","27 Jan 09"
$F,9999,"00:30:00","10:00:01","00:00:01","Yellow"
$F,9999,"00:28:00","10:02:01","00:02:01","Yellow"
$F,9999,"00:30:00","10:02:05","00:00:01","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000")",
     {{Entries, "7|1, 8|1"}}},
    {"aRunWithoutLimitIsClosedBySilence", R"(
$B,1,"Practice 1"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:00","00:00:00","      "
$F,9999,"00:00:00","10:02:11","00:00:00","      ")",
     {{Flags, "Green, COLD"}}},
    {"theNextGridIsToldBehindAClosedRun", R"(
$B,1,"Practice 1"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:00","00:02:00","Finish"
$F,0,"00:00:00","10:03:00","00:00:00","      "
$B,2,"Race"
$I,"10:03:01","27 Jan 09"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",2,"Bob","Ray","",1
$F,0,"00:00:00","10:03:02","00:00:00","      "
$G,1,"8",0,"00:59:59.999"
$G,2,"7",0,"00:59:59.999")",
     {{Entries, "7|1, 8|1"},
      {"SELECT Number, StartPosition FROM Session ORDER BY Number", "7|2, 8|1"}}},
    {"anAbortedRaceIsDrivenAnewAtOnce", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$C,1,"GT"
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$B,1,"Race"
$I,"10:06:02","27 Jan 09"
$F,9999,"00:30:00","10:06:02","00:00:00","      "
$G,1,"7",0,"00:59:59.999"
$L,"7","PO","POP","01/27/2009","10:06:03.000",1,"A"
$F,9999,"00:29:59","10:06:04","00:00:01","Green"
$J,"7","00:01:02.000","00:01:02.000"
$G,1,"7",1,"00:01:02.000")",
     {{Laps, "1|62000|62000"},
      {"SELECT LastName, Class FROM Competitors", "Lee|GT"},
      {Flags, "Green"}}},
    {"soIsOneThatIsAbortedInLapOne", R"(
$B,1,"Race"
$G,1,"8",0,"00:59:59.999"
$G,2,"7",0,"00:59:59.999"
$F,9999,"00:29:59","10:00:01","00:00:01","Green"
$F,9999,"00:29:20","10:00:40","00:00:40","Red"
$B,1,"Race"
$I,"10:06:02","27 Jan 09"
$F,9999,"00:30:00","10:06:02","00:00:00","      "
$G,1,"7",0,"00:59:59.999"
$G,2,"8",0,"00:59:59.999"
$F,9999,"00:29:59","10:06:04","00:00:01","Green")",
     {{"SELECT Number, StartPosition FROM Session ORDER BY Number", "7|1, 8|2"},
      {Flags, "Green"}}},
    {"soIsOneWhoseServerTellsATimeWhileNothingRuns", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$F,9999,"00:00:00","10:06:01","00:59:59","      "
$F,9999,"00:00:00","10:06:12","00:59:59","      "
$F,9999,"00:29:59","10:50:01","00:00:01","Green"
$G,1,"7",,"00:59:59.999"
$J,"7","00:01:02.000","00:01:02.000"
$G,1,"7",1,"00:01:02.000")",
     {{Laps, "1|62000|62000"},
      {Flags, "Green"}}},
    {"orTheTimeAtWhichItStopped", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$F,9999,"00:00:00","10:06:01","00:06:00","      "
$F,9999,"00:00:00","10:06:12","00:06:00","      "
$F,9999,"00:29:59","10:50:01","00:00:01","Green"
$G,1,"7",,"00:59:59.999"
$J,"7","00:01:02.000","00:01:02.000"
$G,1,"7",1,"00:01:02.000")",
     {{Laps, "1|62000|62000"},
      {Flags, "Green"}}},
    {"orTheTimeOfTheRaceBefore", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$F,9999,"00:00:00","10:06:01","00:31:07","      "
$F,9999,"00:00:00","10:06:12","00:31:07","      "
$F,9999,"00:29:59","10:50:01","00:00:01","Green"
$G,1,"7",,"00:59:59.999"
$J,"7","00:01:02.000","00:01:02.000"
$G,1,"7",1,"00:01:02.000")",
     {{Laps, "1|62000|62000"},
      {Flags, "Green"}}},
    {"aFalseStartLeavesNoFlags", R"(
$B,1,"Race"
$G,1,"8",0,"00:59:59.999"
$F,9999,"00:29:59","10:00:01","00:00:01","Green"
$F,9999,"00:29:20","10:00:40","00:00:40","Red"
$F,9999,"00:30:00","10:06:02","00:00:00","      "
$F,9999,"00:29:59","10:06:04","00:00:01","Green"
$F,9999,"00:28:59","10:07:04","00:01:01","Yellow")",
     {{"SELECT TrackStatus, GreenTime FROM FlagTimes ORDER BY IDX", "Green|60000, Yellow|"}}},
    {"aRaceGoesOnWhoseClockWasSetBackWhileNobodyWasConnected", R"(
$B,1,"Race"
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$V|N|1||0|0|Connected (track
$B,1,"Race"
$F,9999,"00:29:30","10:08:00","00:00:30","Green"
$G,1,"7",6,"00:06:00.000")",
     {{"SELECT Laps FROM SessionLog WHERE Laps > 0 ORDER BY Laps", "5, 6"}}},
    {"aFieldWithoutLapsIsTheNextGrid", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",1,"Bob","Ray","",1
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$J,"8","00:01:00.000","00:05:01.000"
$G,2,"8",5,"00:05:01.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$G,1,"8",0,"00:59:59.999"
$G,2,"7",0,"00:59:59.999"
$F,9999,"00:24:00","10:06:01","00:06:00","Red"
$L,"7","PO","POP","01/27/2009","10:06:03.000",1,"A"
$F,9999,"00:29:59","10:50:01","00:00:01","Green"
$J,"7","00:01:02.000","00:01:02.000"
$G,1,"7",1,"00:01:02.000")",
     {{Laps, "1|62000|62000"},
      {Flags, "Green"}}},
    {"aCarWithoutLapsIsCorrected", R"(
$B,1,"Race"
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$J,"8","00:01:00.000","00:05:01.000"
$G,2,"8",5,"00:05:01.000"
$G,2,"8",0,"00:59:59.999"
$F,9999,"00:24:00","10:06:00","00:06:00","Green")",
     {{Laps, "5|60000|300000"}}},
    {"aLapOfTheWholeFieldIsTakenBack", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",1,"Bob","Ray","",1
$F,9999,"00:29:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"8","00:01:01.000","00:01:01.000"
$G,2,"8",1,"00:01:01.000"
$F,9999,"00:28:50","10:01:10","00:01:10","Yellow"
$G,1,"7",0,"00:01:00.000"
$G,2,"8",0,"00:01:01.000"
$F,9999,"00:28:49","10:01:11","00:01:11","Green"
$J,"7","00:01:02.000","00:02:02.000"
$G,1,"7",1,"00:02:02.000")",
     {{Laps, "1|62000|122000"},
      {Flags, "Green, Yellow, Green"}}},
    {"aServerTellsTheLapsAgain", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",1,"Bob","Ray","",1
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$J,"8","00:01:00.000","00:05:01.000"
$G,2,"8",5,"00:05:01.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$G,1,"8",0,"00:59:59.999"
$G,2,"7",0,"00:59:59.999"
$F,9999,"00:24:00","10:06:01","00:06:00","Red"
$G,1,"7",5,"00:05:00.000"
$G,2,"8",5,"00:05:01.000"
$F,9999,"00:23:59","10:26:02","00:06:01","Green"
$J,"7","00:01:02.000","00:06:02.000"
$G,1,"7",6,"00:06:02.000")",
     {{Laps, "5|60000|300000, 6|62000|362000, 5|60000|301000"},
      {Flags, "Green, Red, Green"}}},
    {"aStoppedRaceGoesOn", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:25:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:24:00","10:06:00","00:06:00","Red"
$F,9999,"00:24:00","10:06:01","00:00:00","      "
$F,9999,"00:24:00","10:06:12","00:00:00","      "
$I,"10:06:12","27 Jan 09"
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:23:59","10:46:00","00:06:01","Green"
$J,"7","00:01:02.000","00:06:02.000"
$G,1,"7",6,"00:06:02.000")",
     {{Laps, "5|60000|300000, 6|62000|362000"},
      {Flags, "Green, Red, Green"}}},
    {"theFinishedRaceIsToldAgain", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:05:00","00:05:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:00:00","10:06:00","00:06:00","Finish"
$F,9999,"00:00:00","10:06:01","00:06:01","      "
$V|N|1||0|0|Connected (track
$B,1,"Race"
$A,"7","7",1,"Ann","Moss","",1
$F,9999,"00:00:00","12:00:00","00:00:00","      "
$G,1,"7",5,"00:05:00.000")",
     {{Results, "7|1|5|300000|60000|0"},
      {"SELECT LastName FROM Competitors", "Moss"}}},
    {"aRunWithoutANumberGoesOnAfterInit", R"(
$B,95,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$I,"10:01:30","27 Jan 09"
$J,"7","00:01:01.000","00:02:01.000"
$G,1,"7",2,"00:02:01.000")",
     {{Laps, "1|60000|60000, 2|61000|121000"},
      {Flags, "Green"}}},
    {"clocksThatAreSetBackCostNoLap", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:00:01","00:00:01","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,9999,"00:00:00","10:02:20","00:02:20","Green"
$F,9999,"00:00:00","10:02:00","00:02:00","Green"
$J,"7","00:01:01.000","00:02:01.000"
$G,1,"7",2,"00:02:01.000")",
     {{Laps, "1|60000|60000, 2|61000|121000"},
      {"SELECT StartRank FROM Stints", "1"}}}, // though no grid was told
    {"standingsWaitUntilTheirRunIsTold", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:00:00","10:05:00","00:05:00","Finish"
$V|N|1||0|0|Connected (track
$H,1,"8",2,"00:01:02.000"
$F,9999,"00:00:00","11:02:04","00:02:04","Green"
$G,1,"8",2,"00:02:04.000"
$G,2,"7",2,"00:02:06.000")",
     {{Results, "7|1|5|300000|60000|0"},
      {Flags, "Green, Checkered"}}},
    {"thenTheyAreOfThatRun", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$V|N|1||0|0|Connected (track
$H,1,"8",2,"00:01:02.000"
$G,1,"8",2,"00:02:04.000"
$B,2,"Race 2"
$F,9999,"00:00:00","11:02:04","00:02:04","Green")",
     {{"SELECT Number, Laps, FastTime FROM Session", "8|2|62000"}}},
    {"orOfTheOneThatGoesOn", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$V|N|1||0|0|Connected (track
$J,"7","00:01:01.000","00:06:01.000"
$G,1,"7",6,"00:06:01.000"
$F,9999,"00:00:00","10:06:02","00:06:02","Green"
$F,9999,"00:00:00","10:06:03","00:06:03","Green")",
     {{Laps, "5|60000|300000, 6|61000|361000"}}},
    {"bestLapsThatOpenAConnectionAreNoGrid", R"(
$H,1,"7",2,"00:01:01.000"
$H,2,"8",2,"00:01:02.000"
$G,1,"8",8,"00:09:00.000"
$G,2,"7",8,"00:09:01.000"
$B,1,"Race")",
     {{"SELECT Number, Laps FROM SessionLog", "7|8, 8|8"}}},
    {"theGridOfTheNextRunOpensAConnection", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$F,9999,"00:00:00","10:05:00","00:05:00","Finish"
$V|N|1||0|0|Connected (track
$H,1,"8",0,"00:00:00.000"
$G,1,"8",,"00:00:00.000"
$B,95,"Race 2"
$A,"8","8",2,"Bob","Ray","",1
$F,0,"00:00:00","11:00:00","00:00:00","      ")",
     {{Results, "7|1|5|300000|60000|0"},
      {Entries, "7|1"},
      {"SELECT RunNr, RunName FROM SessionInfo", "1|Race"}}},
    {"theClosingHeartbeatEndsTheRun", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:00:00","00:00:00","Green"
$F,9999,"00:00:00","10:02:00","00:02:00","Finish"
$B,95,"Race"
$F,0,"00:00:00","10:02:01","00:00:00","      ")",
     {{"SELECT TrackStatus, ElapsedTime FROM FlagTimes",
       "Green|-1.0, Checkered|119.0, COLD|119.0"}}},
    {"aPassingIsCorrected", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"7","00:01:00.030","00:02:00.030"
$G,1,"7",2,"00:02:00.030"
$J,"7","00:01:00.000","00:02:00.000"
$G,1,"7",2,"00:02:00.000")",
     {{Laps, "1|60000|60000, 2|60000|120000"},
      {Results, "7|1|2|120000|60000|0"}}},
    {"anOldPassingIsNotTheLastLap", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"7","00:01:05.000","00:02:05.000"
$G,1,"7",2,"00:02:05.000"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",2,"00:02:05.000")",
     {{Laps, "1|60000|60000, 2|65000|125000"},
      {Results, "7|1|2|125000|65000|0"}}},
    {"theWayHomeIsNoLap", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"7","00:01:02.000","00:02:02.000"
$G,1,"7",2,"00:02:02.000"
$J,"7","00:00:15.866","00:02:02.000")",
     {{Laps, "1|60000|60000, 2|62000|122000"},
      {Results, "7|1|2|122000|62000|0"}}},
    {"theWayHomeAfterJoiningIsNoLapEither", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:50:00.000"
$G,1,"7",50,"00:50:00.000"
$J,"7","00:01:40.000","00:50:00.000")",
     {{Laps, "50|60000|3000000"}}},
    {"aPassingWithoutATimeIsNoLap", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"7","00:00:00.000","00:09:00.000"
$G,1,"7",1,"00:09:00.000")",
     {{Laps, "1|60000|540000"}}},
    {"theProgramJoinsLate", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:50:00.000"
$G,1,"7",50,"00:50:00.000"
$J,"7","00:01:01.000","00:51:01.000"
$G,1,"7",51,"00:51:01.000")",
     {{Laps, "50|60000|3000000, 51|61000|3061000"}}},
    {"lapsAreTakenBack", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,9999,"00:00:00","10:00:01","00:00:01","Green"
$J,"7","00:01:00.000","00:05:00.000"
$G,1,"7",5,"00:05:00.000"
$J,"7","00:01:00.000","00:06:00.000"
$G,1,"7",6,"00:06:00.000"
$J,"7","00:01:01.000","00:07:01.000"
$G,1,"7",5,"00:07:01.000"
$J,"7","00:01:02.000","00:08:03.000"
$G,1,"7",6,"00:08:03.000")",
     {{Laps, "5|61000|421000, 6|62000|483000"},
      {"SELECT LapsLed FROM Session", "2"}}},
    {"aLapIsTakenBackWithItsPassing", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"7","00:01:01.000","00:02:01.000"
$G,1,"7",2,"00:02:01.000"
$J,"7","00:01:02.000","00:03:03.000"
$G,1,"7",3,"00:03:03.000"
$G,1,"7",2,"00:02:01.000")",
     {{Laps, "1|60000|60000, 2|61000|121000"},
      {Results, "7|1|2|121000|61000|0"}}},
    {"lapsAreGivenBack", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"7","00:01:01.000","00:02:01.000"
$G,1,"7",2,"00:02:01.000"
$J,"7","00:01:02.000","00:03:03.000"
$G,1,"7",3,"00:03:03.000"
$G,1,"7",1,"00:01:00.000"
$G,1,"7",2,"00:02:01.000"
$J,"7","00:01:03.000","00:04:06.000"
$G,1,"7",4,"00:04:06.000")",
     {{Laps, "1|60000|60000, 2|61000|121000, 3|62000|183000, 4|63000|246000"},
      {"SELECT LapsLed FROM Session", "4"}}},
    {"penaltyLapsMakeTheCountNegative", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",NE4,"Bob","Ray","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"8","00:01:01.000","00:01:01.000"
$G,2,"8",-2,"00:01:01.000")",
     {{Results, "7|1|1|60000|60000|0, 8|2|-2|61000|61000|0"},
      {"SELECT Number FROM SessionLog", "7"}}},
    {"aCarWithPenaltyLapsIsOnTheTrack", R"(
$B,1,"Race"
$G,1,"7",0,"00:00:00.000"
$G,2,"8",-20,"00:00:00.000"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$J,"8","00:01:01.000","00:01:01.000"
$G,2,"8",-19,"00:01:01.000")",
     {{"SELECT Status, GapOnTrack, PriorCar FROM Session WHERE Number = '8'", "Active|1000|7"},
      {"SELECT Number, StartLap FROM Stints ORDER BY Number", "7|1, 8|1"}}},
    {"penaltyLapsAreDrivenOff", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",-1,"00:01:00.000"
$J,"7","00:01:01.000","00:02:01.000"
$G,1,"7",,"00:02:01.000"
$J,"7","00:01:02.000","00:03:03.000"
$G,1,"7",1,"00:03:03.000")",
     {{Laps, "1|62000|183000"}}},
    {"allTimesAreStruck", R"(
$B,1,"Qualifying"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",2,"Bob","Ray","",1
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:30.000"
$G,1,"7",1,"00:01:30.000"
$H,1,"7",1,"00:01:00.000"
$J,"8","00:01:01.000","00:01:31.000"
$G,2,"8",1,"00:01:31.000"
$H,2,"8",1,"00:01:01.000"
$H,1,"8",1,"00:01:01.000"
$H,2,"7",0,"00:00:00.000")",
     {{Results, "8|1|1|91000|61000|61000, 7|2|1|90000|60000|0"}}},
    {"theWinnerCrossesBeforeTheFlag", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$A,"8","8",2,"Bob","Ray","",1
$F,1,"00:00:00","10:01:00","00:01:00","Green "
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,0,"00:00:00","10:01:02","00:01:02","Finish"
$J,"8","00:01:05.000","00:01:05.000"
$G,2,"8",1,"00:01:05.000")",
     {{Stints, "7|COMPLETED|1|60000"}}},
    {"alsoInARaceThatIsCutShort", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,5,"00:29:00","10:01:00","00:01:00","Green "
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,4,"00:28:58","10:01:02","00:01:02","Finish")",
     {{Stints, "7|COMPLETED|1|60000"}}},
    {"aLapIsLeftWhenTheTimeRunsOut", R"(
$B,1,"Race"
$A,"7","7",1,"Ann","Lee","",1
$F,5,"00:00:02","10:01:00","00:01:00","Green "
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,4,"00:00:00","10:01:02","00:01:02","Finish")",
     {{Stints, "7|RUNNING||"}}},
    {"aRetiredCarEndsWithTheRun", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:01:00","00:01:00","Green"
$J,"7","00:01:00.000","00:01:00.000"
$G,1,"7",1,"00:01:00.000"
$F,0,"00:00:00","10:09:00","00:09:00","Finish"
$F,0,"00:00:00","10:09:01","00:00:00","")",
     {{Stints, "7|COMPLETED|1|60000"}}},
    {"crossingsAloneTellOfStops", R"(
$B,1,"Race"
$F,9999,"00:00:00","10:00:01","00:00:01","Green"
$G,1,"7",,"00:59:59.999"
$L,"7","T1","SFT","06/15/2024","10:00:10.000",1,"A"
$L,"7","P3","PIP","06/15/2024","10:01:00.000",1,"A"
$L,"7","P1","SFP","06/15/2024","10:01:20.000",1,"A"
$J,"7","00:01:10.000","00:01:20.000"
$G,1,"7",1,"00:01:20.000"
$L,"7","P2","POP","06/15/2024","10:01:40.000",1,"A"
$L,"7","T1","SFT","06/15/2024","10:02:50.000",1,"A"
$J,"7","00:01:30.000","00:02:50.000"
$G,1,"7",2,"00:02:50.000")",
     {{"SELECT PitStops, LastPitLap FROM Session", "1|1"},
      {Sections, "PIT|1|40000, OL|2|70000"}}},
    {"theWayOutIsLapOneInRMonitor", R"(
$B,3,"Practice 1"
$T,"X","Road","2.000",2,"S01","SF","T1",63360,"S02","T1","SF",63360
$F,9999,"00:59:59","10:00:01","00:00:01","Green "
$G,1,"7",0,"00:59:59.999"
$L,"7","T1","","06/15/2024","10:00:40.000",1,"A"
$L,"7","SF","SFT","06/15/2024","10:01:10.000",1,"A"
$J,"7","00:01:10.000","00:01:10.000"
$G,1,"7",1,"00:01:10.000"
$L,"7","T1","","06/15/2024","10:01:40.000",1,"A")",
     {{Sections, "S02|1|30000, S01|2|30000"},
      {Crossings, "T1|1, SF|2, T1|2"},
      {"SELECT StartLap FROM Stints", "1"}}},
    {"theLeaderStartsBeforeTheClockHasMoved", R"(
$B,1,"Race"
$T,"X","Road","2.000",2,"S01","SF","T1",63360,"S02","T1","SF",63360
$F,9999,"00:00:00","10:00:00","00:00:00","Green "
$L,"7","SF","SFT","06/15/2024","10:00:00.400",1,"A"
$F,9999,"00:00:00","10:00:01","00:00:01","Green "
$L,"7","T1","","06/15/2024","10:00:30.400",1,"A")",
     {{Sections, "S01|1|30000"},
      {"SELECT TimeLine, Lap, ElapsedTime FROM LineCrossingLog", "SF|1|400, T1|1|30400"}}},
    {"theTrackStaysWithTheNextRun", R"(
$R|N|3|PR01|Cup|C|Practice 1|P|666D6620
$T|N|3|PR01|X|Road|2.000|2|S01|63360|SF|T1|S02|63360|T1|SF
$R|N|4|PR02|Cup|C|Practice 2|P|666D6620
$E|N|4|PR02|7|1|A B|1|8|GT|a|b|c|d|e|f|10|
$H|N|4|PR02|G|666D6648|61A80|FFFF
$L|N|4|PR02|7|1|T1|A|61A80|G|T
$S|N|4|PR02|7|1|S01|157FD860|493E0|0)",
     {{Sections, "S01|1|300000"},
      {Crossings, "T1|0"},
      {"SELECT SessionCode, Name FROM SectionInfo WHERE Name LIKE 'S%'", "PR02|S01, PR02|S02"}}},
    {"theNextRunIsToldBeforeItBegins", R"(
$R|N|3|PR01|Cup|C|Practice 1|P|666D6620
$T|N|3|PR01|X|Road|2.000|2|S01|63360|SF|T1|S02|63360|T1|SF
$E|N|3|PR01|7|1|A B|1|8|GT|a|b|c|d|e|f|10|
$H|N|3|PR01|C|666D6670|AAE60|FFFF
$T|N|4|RA01|Y|Road|3.000|2|S01|63360|SF|T2|S02|126720|T2|SF
$E|N|4|RA01|8|2|C D|1|8|GTD|a|b|c|d|e|f|10|
$R|N|4|RA01|Cup|C|Race|R|666D6620
$H|N|4|RA01|G|666D6648|61A80|FFFF)",
     {{Entries, "8|GTD"},
      {"SELECT SessionCode, \"End\" FROM SectionInfo WHERE Name = 'S01'", "RA01|T2"}}},
    {"itsHeartbeatComesBeforeItToo", R"(
$R|N|3|RC01|Cup|C|Race|R|666D6620
$T|N|3|RC01|X|Road|2.000|2|S01|63360|SF|T1|S02|63360|T1|SF
$H|N|3|RC01|G|666D6670|AAE60|FFFF
$C|N|1|RC01|1|7|1|1|AAE60|AAE60|T|22550F6|0|0|0|0|0|1||Active|G|0|0|1|0|A B|FFFF
$H|N|3|RC01|C|666D6680|AAE60|FFFF
$H|N|3|RC01|U|666D8240|0|FFFF
$R|N|3|RC01|Cup|C|Race|R|666D8244)",
     {{Results, ""}}},
    {"whoComesInLapOneMeetsTheCarsThere", R"(
$R|N|3|RC01|Cup|C|Race|R|666D6620
$T|N|3|RC01|X|Road|2.000|2|S01|63360|SF|T1|S02|63360|T1|SF
$H|N|3|RC01|G|666D6648|61A80|FFFF
$C|N|0|RC01|1|7|1|0|0|0|T|22550F6|0|0|0|0|0|1||Active|G|0|0|2|0|A B|FFFF
$L|N|3|RC01|7|1|T1|A|7A120|G|T
$S|N|3|RC01|7|1|S01|157CCB20|7A120|0
$L|N|3|RC01|7|1|SF|A|AAE60|G|T
$S|N|3|RC01|7|1|S02|157FD860|30D40|0
$C|N|1|RC01|1|7|1|1|AAE60|AAE60|T|22550F6|0|0|0|0|0|1||Active|G|0|0|2|1|A B|FFFF)",
     {{Sections, "S01|1|500000, S02|1|200000"},
      {Crossings, "T1|1, SF|2"},
      {"SELECT StartRank, StartLap FROM Stints", "2|1"}}},
    {"theWayOutIsLapOneInTimeGear", R"(
$R|N|3|PR01|Cup|C|Practice 1|P|666D6620
$T|N|3|PR01|X|Road|2.000|2|S01|63360|SF|T1|S02|63360|T1|SF
$E|N|3|PR01|7|1|A B|1|8|GT|a|b|c|d|e|f|10|
$H|N|3|PR01|G|666D6648|61A80|FFFF
$L|N|3|PR01|7|1|T1|A|61A80|G|T
$H|N|3|PR01|G|666D6666|AAE60|FFFF
$L|N|3|PR01|7|1|SF|A|AAE60|G|T
$S|N|3|PR01|7|1|S02|157FD860|493E0|0
$C|N|1|PR01|1|7|1|1|AAE60|AAE60|T|22550F6|0|0|0|0|0|1||Active|G|0|0|1|0|A B|FFFF
$H|N|3|PR01|C|666D6670|AAE60|FFFF)",
     {{Sections, "S02|1|300000"},
      {Crossings, "T1|1, SF|2"},
      {Stints, "7|COMPLETED|1|700000"}}},
};
// clang-format on

} // namespace

/// Run changes and timekeepers' corrections, as timing servers tell them.
class RealServers : public FeedTest, public testing::WithParamInterface<Case>
{
};

INSTANTIATE_TEST_SUITE_P(, RealServers, testing::ValuesIn(Cases),
                         [](const auto &test) { return test.param.name; });

TEST_P(RealServers, leaveTheResultsOfTheTimekeepers)
{
    for (const QByteArray &line : QByteArray(GetParam().lines).replace('|', '\xA6').split('\n'))
        feed({line});
    EXPECT_EQ(m_rmonitor.errorcount + m_timegear.errorcount, 0);
    for (const auto &[query, found] : GetParam().expected)
        EXPECT_EQ(rows(QString::fromUtf8(query)), QString::fromUtf8(found)) << query;

    QStringList laps; // the model has the same ones
    for (const TCompetitorInfo &car : CompetitorList)
        for (const TLapTimes &lap : car.LapList)
            if (lap.LapNumber > 0)
                laps += u"%1|%2|%3"_qs.arg(lap.LapNumber).arg(lap.LapTime).arg(lap.ElapsedTime);
    EXPECT_EQ(laps.join(u", "), rows(QString::fromUtf8(Laps)));

    QBuffer snapshot;
    snapshot.open(QIODevice::ReadWrite);
    ASSERT_TRUE(SaveSessionSnapshot(snapshot));
    snapshot.seek(0);
    EXPECT_TRUE(LoadSessionSnapshot(snapshot));
}

using ServerWithoutHeartbeats = FeedTest;

TEST_F(ServerWithoutHeartbeats, isNotWaitedForUntilACarComesRound)
{
    setClockForTests(45'000.5);
    feed({QByteArray("$V|N|1||0|0|Connected (track").replace('|', '\xA6'), R"($B,1,"Race")",
          R"($G,1,"7",3,"00:03:00.000")", R"($J,"8","00:01:00.000","00:04:00.000")"});
    EXPECT_EQ(rows(u"SELECT Number FROM Session"_qs), QString());
    setClockForTests(now() + 11 / SecondsPerDay);
    feed({R"($G,2,"8",3,"00:04:00.000")"});
    EXPECT_EQ(rows(u"SELECT Number, Laps FROM Session ORDER BY Rank"_qs), u"7|3, 8|3"_qs);
}

using RunToldAgain = FeedTest;

TEST_F(RunToldAgain, isAnnouncedAndIsNotTheNextMorning)
{
    QStringList announced;
    host().announce = [&](const QString &text) { announced += text; };
    const QByteArray start = R"($F,9999,"00:00:00","12:00:01","00:00:01","Green")";
    setClockForTests(toDateTime(QDateTime(QDate(2025, 6, 14), QTime(12, 30))));
    feed({R"($B,1,"Race")", start, R"($F,9999,"00:00:00","12:30:00","00:30:00","Green")", start,
          R"($F,9999,"00:00:00","12:00:02","00:00:02","Green")"});
    EXPECT_EQ(SessionRecord.ElapsedSeconds, 1800);
    EXPECT_EQ(announced.filter(u"back at 12:30:00"_qs).size(), 1);

    for (const bool isSilent : {true, false}) {
        feed({R"($F,9999,"00:00:00","12:30:01","00:30:01","Red")"});
        setClockForTests(now() + 12.0 / 24);
        if (!isSilent)
            feed({R"($F,0,"00:00:00","00:30:01","00:00:00","      ")"});
        setClockForTests(now() + 10.5 / 24);
        feed({R"($F,9999,"00:00:00","11:00:01","00:00:01","Green")"});
        EXPECT_EQ(SessionRecord.ElapsedSeconds, 1) << isSilent;
    }
}
