/*
 * Feeds announcements, race control messages and car values through decode() and checks both the
 * news it returns and the state it leaves behind. The returned FeedNews carries the text to show,
 * while pit lane status, weather and value pairs land in SessionRecord, announcements in
 * AnnouncementList and cars in CompetitorList. The rows of a table share that state, so each
 * builds on the ones before it and their order matters.
 */
#include "TimeGearTest.h"

#include "DateTimes.h"
#include "Registry.h"

class TimeGearMessages : public TimeGearTest
{
};

TEST_F(TimeGearMessages, announcesEveryTextOnce)
{
    // Number 3 repeats its text in the second row and stays silent, but after the deletion in the
    // fourth row the same text is news again. A time that can't be read shows as 0:00:00, and the
    // numbers 7FFFFFFF and x show as [?].
    struct
    {
        const char *record;
        const char16_t *text;
        QChar pitLane;
    } const cases[] = {
        {"$A|N|1|TST1|3|A|PIT|6592A940|Pits are closed", u"[3]12:00:00-> Pits are closed", u'C'},
        {"$A|N|1|TST1|3|A|PIT|6592A941|Pits are closed", u"", u'C'},
        {"$A|R|1|TST1|4|A|PIT|x|Pits are open", u"[4]0:00:00-> Pits are open", u'C'},
        {"$A|U|1|TST1|3|D|PIT|6592A942|Pits are open", u"[3]12:00:02-> DELETE Pits are open", u'O'},
        {"$A|N|1|TST1|3|A|PIT|6592A943|Pits are closed", u"[3]12:00:03-> Pits are closed", u'C'},
        {"$A|N|1|TST1|0|A|M|6592A943|Debris", u"[0]12:00:03-> Debris", u'C'},
        {"$A|N|1|TST1|7FFFFFFF|A|PIT|6592A943|Pits are open", u"[?]12:00:03-> Pits are open", u'O'},
        {"$A|N|1|TST1|x|A|M|6592A943|Rain", u"[?]12:00:03-> Rain", u'O'},
        {"$A|N|1|TST1|0|A|M|6592A944|Debris", u"", u'O'},
    };
    for (const auto &[record, text, pitLane] : cases) {
        EXPECT_EQ(decode(record).announcement, QString::fromUtf16(text)) << record;
        EXPECT_EQ(SessionRecord.PitLaneStatus, pitLane) << record;
    }
    // Six additions were announced and one of them was deleted, which leaves five.
    EXPECT_EQ(AnnouncementList.size(), 5);
}

TEST_F(TimeGearMessages, readsTheWeatherInAnnouncements)
{
    // The record tells only a time of day, so the date has to come from the clock: day 45292 and
    // 12:00:00 give 45292.5.
    setClockForTests(45292.25);
    const TSessionInfo &session = SessionRecord;
    decode("$A|N|1|TST1|0|A|WX|0|TEMP:75.5, 98.1,12:00:00,45,29.92,12 NNE,60,77.5");
    EXPECT_EQ(session.AmbientTemp, 75.5);
    EXPECT_EQ(session.TrackTemp, 98.1);
    EXPECT_EQ(session.WeatherTime, 45292.5);
    EXPECT_EQ(session.Humidity, 0.45);
    EXPECT_EQ(session.WindSpeed, 12);
    EXPECT_EQ(session.WindDirection, u"NNE"_qs);
    EXPECT_EQ(session.HeatIndex, 77.5);
    // An empty field keeps the former value. Humidity may come as a percentage or as a fraction:
    // 45 became 0.45 above, while 0.5 stays as it is.
    decode("$A|N|1|TST1|0|A|WX|0|TEMP:,99,,0.5");
    EXPECT_EQ(session.AmbientTemp, 75.5);
    EXPECT_EQ(session.TrackTemp, 99);
    EXPECT_EQ(session.Humidity, 0.5);
}

TEST_F(TimeGearMessages, sortsTheMessagesOfRaceControl)
{
    // Messages sent with N show this time in brackets; those sent with R show the time in the
    // record.
    SessionRecord.TimeOfDayText = u"10:15:30"_qs;
    struct
    {
        const char *record;
        const char16_t *announcement;
        const char16_t *status;
    } const cases[] = {
        {"$M|R|1|TST1|6592A940||T|Debris", u"12:00:00 - Debris", u""},
        {"$M|N|1|TST1|6592A940||X|Pits are open", u"[10:15:30] - Pits are open", u""},
        {"$M|R|1|TST1|6592A940||Rain|", u"", u"12:00:00 - Rain"},
        {"$M|N|1|TST1|0||I|Manufacturer Points: Honda 12, Chevrolet 9,", u"", u""},
        {"$M|N|1|TST1|0||I|Manufacturer Points: Chevrolet 11", u"", u""},
    };
    for (const auto &[record, announcement, status] : cases) {
        const FeedNews news = decode(record);
        EXPECT_EQ(news.announcement, QString::fromUtf16(announcement)) << record;
        EXPECT_EQ(news.status, QString::fromUtf16(status)) << record;
    }
    EXPECT_EQ(SessionRecord.PitLaneStatus, u'O');
    // The points arrive in two messages but make one list: the comma at the end adds no empty
    // pair, and Chevrolet's 9 is replaced by 11 instead of being added again.
    ASSERT_EQ(SessionRecord.ValuePairs.size(), 2);
    EXPECT_EQ(SessionRecord.ValuePairs[0].Name, u"Honda"_qs);
    EXPECT_EQ(SessionRecord.ValuePairs[1].Value.toString(), u"11"_qs);

    // With this protocol version the timestamp is decimal: 1704110400 is the same second as the
    // hexadecimal 6592A940 above.
    m_timegear.ProtocolVersion = u"1.5.3"_qs;
    EXPECT_EQ(decode("$M|R|1|TST1|1704110400||T|Debris").announcement, u"12:00:00 - Debris"_qs);
}

TEST_F(TimeGearMessages, keepsTheValueOfAKnownCar)
{
    const int car = FindOrAddCompetitor(u"12"_qs, -1, true);
    decode("$Y|N|1|TST1|12|1F|0|0|0");
    // Car 13 isn't in the list, and a value alone must not add it.
    decode("$Y|N|1|TST1|13|1F|0|0|0");
    EXPECT_EQ(CompetitorList[car].LastLapClassRank, 31);
    EXPECT_EQ(CompetitorList.size(), 1);
}
