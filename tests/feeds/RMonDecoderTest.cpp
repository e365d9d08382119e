#include "FeedTest.h"

#include <QDir>

namespace {

QByteArray heartbeat(const QByteArray &timeOfDay, char separator = ',')
{
    return QByteArray("$F,9999,\"00:30:00\",\"" + timeOfDay + "\",\"00:05:00\",\"Green \"")
        .replace(',', separator);
}

} // namespace

class RMonDecoder : public FeedTest
{
protected:
    QString errorLog() const
    {
        const QDir folder(DataFolder);
        const QStringList files = folder.entryList({u"velorin_ErrorLog_*.log"_qs});
        QFile file(folder.filePath(files.value(0)));
        return files.size() == 1 && file.open(QIODevice::ReadOnly)
            ? QString::fromUtf8(file.readAll()).trimmed()
            : u"?"_qs;
    }
};

TEST_F(RMonDecoder, takesTheLastRecordOfALine)
{
    struct
    {
        QByteArray line;
        QString timeOfDay;
    } const cases[] = {
        {heartbeat("10:00:01"), u"10:00:01"_qs},
        {"\x01\x02" + heartbeat("10:00:02"), u"10:00:02"_qs},
        {"$G,1,\"12\",5,\"00:0" + heartbeat("10:00:03"), u"10:00:03"_qs},
        {"$", u"10:00:03"_qs},
        {"$f,9999,\"00:30:00\",\"10:00:04\",\"00:05:00\",\"\"", u"10:00:03"_qs},
        {"$COMP,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",\"Cash$Flow\"", u"10:00:03"_qs},
    };
    for (const auto &c : cases) {
        decode(c.line);
        EXPECT_EQ(SessionRecord.TimeOfDayText, c.timeOfDay) << c.line.toStdString();
    }
    EXPECT_EQ(m_rmonitor.incount, 5);
    EXPECT_EQ(m_rmonitor.errorcount, 0);
    ASSERT_EQ(CompetitorList.size(), 1);
    EXPECT_EQ(CompetitorList[0].Sponsor, u"Cash$Flow"_qs);
}

TEST_F(RMonDecoder, findsTheSeparatorByItself)
{
    for (const char separator : {'\t', '\t', ',', ','}) {
        decode(heartbeat(separator == ',' ? "10:00:01" : "10:00:02", separator));
        EXPECT_EQ(SessionRecord.TimeOfDayText, separator == ',' ? u"10:00:01"_qs : u"10:00:02"_qs);
        EXPECT_EQ(m_rmonitor.InputFilters[TRMON::TabDelimiter].checked, separator == '\t');
    }
}

TEST_F(RMonDecoder, decodesOnlyWhatIsSwitchedOn)
{
    const QByteArray names = "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",1";
    m_rmonitor.InputFilters[TRMON::FilterNames].checked = false;
    decode(names);
    EXPECT_TRUE(CompetitorList.isEmpty());
    m_rmonitor.InputFilters[TRMON::FilterNames].checked = true;

    SkipRecords = true;
    decode(names);
    decode("$C,1,\"GT\"");
    decode(heartbeat("10:00:05"));
    decode("$G,1,\"7\",5,\"00:05:00.000\"");
    EXPECT_EQ(CompetitorList[0].LastName, u"Lee"_qs) << "told once";
    EXPECT_EQ(CompetitorList[0].Laps, 0);
    EXPECT_EQ(ClassList.size(), 2);
    EXPECT_EQ(SessionRecord.TimeOfDayText, u"10:00:05"_qs);
}

TEST_F(RMonDecoder, countsAndLogsBadRecords)
{
    EXPECT_EQ(errorLog(), u"?"_qs) << "no file without a line";
    feed({"$C,x,\"GT\"", "$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",one", "$C,1,\"GT\"",
          "$C,1000000,\"GT\""});
    EXPECT_EQ(m_rmonitor.errorcount, 3);
    EXPECT_EQ(errorLog(),
              u"$C,x,\"GT\"\r\n$A,\"7\",\"7\",1,\"Ann\",\"Lee\",\"\",one\r\n$C,1000000,\"GT\""_qs);
    EXPECT_TRUE(CompetitorList.isEmpty());
}

TEST_F(RMonDecoder, keepsItsSettings)
{
    m_rmonitor.InputFilters[TRMON::LapRank].checked = true;
    m_rmonitor.InputFilters[TRMON::FilterRace].checked = false;
    m_rmonitor.InputFilters[TRMON::TabDelimiter].checked = true;
    m_rmonitor.EndOfSessionTimeout = 50000;
    m_rmonitor.SaveSettings();

    SettingsFile file(DataFolder + u"velorin.ini"_qs);
    EXPECT_EQ(file.text(u"RMON"_qs, u"$G - Race Info"_qs), u"0"_qs);
    TRMON other;
    other.CreateFilters();
    EXPECT_TRUE(other.InputFilters[TRMON::LapRank].checked);
    EXPECT_FALSE(other.InputFilters[TRMON::FilterRace].checked);
    EXPECT_TRUE(other.InputFilters[TRMON::FilterResults].checked);
    EXPECT_TRUE(other.InputFilters[TRMON::TabDelimiter].checked);
    EXPECT_EQ(other.EndOfSessionTimeout, 120000);
    EXPECT_EQ(SessionRecord.RunType, u"R"_qs);
}

TEST_F(RMonDecoder, makesATrackOfOneSectionUntilThereIsAnother)
{
    decode("$E,\"TRACKLENGTH\",\"2500\"");
    ASSERT_EQ(TrackRecord.Sections.size(), 1);
    EXPECT_EQ(TrackRecord.Sections[0].Name, u"LAP"_qs);
    EXPECT_EQ(TrackRecord.Sections[0].Length, 2.5);
    EXPECT_EQ(TrackRecord.TimeLines[0].Name, u"SF"_qs);

    TrackRecord.Sections = {TSectionData(), TSectionData()};
    TrackRecord.TimeLines.clear();
    decode(heartbeat("10:00:00"));
    EXPECT_EQ(TrackRecord.Sections.size(), 2);
}

TEST_F(RMonDecoder, timesCrossingsFromTheStart)
{
    struct
    {
        double crossing; ///< days after the start
        qint64 lapTime;
        qint32 lap;
        qint32 elapsed;
        qint32 expectedLap;
        qint32 laps = 0; ///< that standings have told, without a time
    } const cases[] = {
        {0.5, 90000, 3, 43200000, 3}, {0.5, 0, 3, 43200000, 1},        {0.5, 0, 3, 43200000, 3, 2},
        {0.5, 0, 0, 43200000, 1},     {-0.25, 90000, 3, -21600000, 0}, {400, 90000, 3, 7, 3},
        {30, 90000, 3, 7, 3}};
    for (const auto &c : cases) {
        TCompetitorInfo &car = CompetitorList.append();
        car.Location.LastCrossingDateTime = 45000 + c.crossing;
        car.Location.LastCrossingTime = 7;
        car.LastLapTime = c.lapTime;
        car.CurrentLap = c.lap;
        car.Laps = c.laps;
    }
    m_rmonitor.UpdateElapsedTime();
    EXPECT_EQ(CompetitorList[0].Location.LastCrossingTime, 7) << "the start is not known";
    SessionRecord.StartDateTime = 45000;
    m_rmonitor.UpdateElapsedTime();
    for (int index = 0; index < CompetitorList.size(); ++index) {
        SCOPED_TRACE(index);
        EXPECT_EQ(CompetitorList[index].Location.LastCrossingTime, cases[index].elapsed);
        EXPECT_EQ(CompetitorList[index].CurrentLap, cases[index].expectedLap);
    }
}
