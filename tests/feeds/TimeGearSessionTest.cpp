/*
 * Sends a burst with run, heartbeat, entry and lap through the whole pass and compares the session
 * fields and the database rows that come out. It then sends the lap again to show that repeats add
 * no rows.
 */
#include "TimeGearTest.h"

class TimeGearSession : public TimeGearTest
{
protected:
    // Car 12 has 5 laps in 2DC6C0, or 3000000 units, with a last lap of 927C0, or 600000. At 10000
    // units per second that is 5:00 and one minute.
    static constexpr auto Lap =
        "$C|N|1|TST1|1|12|A1|5|2DC6C0|927C0|T|927C0|5|0|0|0|0|||Active|G|0|0"
        "|1|5|Ann Lee|A";

    static QString sessionLog()
    {
        return rows(u"SELECT Rank, Laps, ElapsedTime, LapTime, FastLap, LapStatus, TrackStatus, "
                    "LapsLed, LeaderLap FROM SessionLog"_qs);
    }
};

TEST_F(TimeGearSession, fillsModelAndTables)
{
    feed({"$R|N|1|TST1|Spring Cup|SC|Race|R|65920080", "$H|N|1|TST1|G|65920080|2DC6C0|FFFF",
          "$E|N|1|TST1|12|A1|Ann Lee|1|1|GT|", Lap});
    EXPECT_EQ(m_timegear.errorcount, 0);
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"0:00:00"_qs);
    EXPECT_EQ(SessionRecord.RaceTimeText, u"5:00"_qs);
    EXPECT_EQ(SessionRecord.SessionStatus, u"In Progress"_qs);
    EXPECT_EQ(rows(u"SELECT SessionCode, Number, TransponderID, FirstName, LastName, Class "
                   "FROM Competitors"_qs),
              u"TST1|12|161|Ann|Lee|GT"_qs);
    const QString lap = u"1|5|3000000|600000|5|T|G|5|5"_qs;
    EXPECT_EQ(sessionLog(), lap);
    EXPECT_EQ(rows(u"SELECT SessionCode, Number, Rank, Laps, ElapsedTime, LapTime, FastLap, "
                   "LapStatus, TrackStatus, LapsLed FROM Session"_qs),
              u"TST1|12|1|5|3000000|600000|5|T|G|5"_qs);

    feed({Lap});
    EXPECT_EQ(sessionLog(), lap);
    // Differs from the first only in its third field; the lap is the same, so it must not be
    // logged again.
    const QByteArray another = QByteArray(Lap).replace("$C|N|1|", "$C|N|2|");
    feed({another.constData()});
    EXPECT_EQ(sessionLog(), lap);
    EXPECT_EQ(rows(u"SELECT count(*) FROM Session"_qs), u"1"_qs);
}
