#include "FeedTest.h"
#include "Numbers.h"
#include "Registry.h"
#include "TrackDistances.h"

namespace {

const QByteArray Ring = "$T,\"Ring\",\"R\",2.5,6,"
                        "\"LAP\",\"T1\",\"P1\",158400,"
                        "\"S01\",\"T1\",\"T2\",63360,"
                        "\"S02\",\"T2\",\"T1\",95040,"
                        "\"SP1\",\"T2\",\"T2T\",6336,"
                        "\"PIT\",\"P2\",\"P1\",x,"
                        "\"T1\",\"T2\",\"T2T\",6336";

/// "S01 S T1-T2 1.00"
QStringList sections()
{
    QStringList texts;
    for (const TSectionData &section : TrackRecord.Sections)
        texts += u"%1 %2 %3-%4 %5"_qs.arg(section.Name, section.SectionType, section.StartLine,
                                          section.EndLine, QString::number(section.Length, 'f', 2));
    texts.sort();
    return texts;
}

} // namespace

using RMonTrack = FeedTest;

TEST_F(RMonTrack, isMadeOfSections)
{
    decode("$E,\"TRACKLENGTH\",\"3100\""); // brings a track of one line
    setDecimalSeparator(u',');
    EXPECT_TRUE(decode(Ring).track);
    setDecimalSeparator({});
    const QStringList expected = {u"IL LP T1-P2 2.44"_qs,  u"LAP L T1-P1 2.50"_qs,
                                  u"OL LP P1-T1 2.44"_qs,  u"PIT P P2-P1 0.00"_qs,
                                  u"S01 S T1-T2 1.00"_qs,  u"S02 S T2-T1 1.50"_qs,
                                  u"SP1 T T2-T2T 0.10"_qs, u"T1 L T2-T2T 0.10"_qs};
    EXPECT_EQ(sections(), expected);
    EXPECT_EQ(SessionRecord.TrackName, u"Ring"_qs);
    EXPECT_EQ(TrackRecord.TrackLength, 2.5);
    EXPECT_EQ(TrackRecord.ControlLine, u"T1"_qs);
    EXPECT_EQ(TrackRecord.PitControlLine, u"P1"_qs);
    EXPECT_EQ(PitInLine, u"P2"_qs);
    EXPECT_EQ(PitOutLine, u"P1"_qs);
    EXPECT_EQ(TrackRecord.SplitSectionCount, 2);
    EXPECT_EQ(TrackRecord.TrapCount, 1);
    EXPECT_NEAR(distanceOf(u"T2"_qs), MetresPerMile, 0.01);
    EXPECT_EQ(TrackRecord.InLapSectionIndex, GetSectionIndex(u"IL"_qs));

    TrackRecord.Sections[0].Alias = u"Mine"_qs;
    decode(Ring);
    EXPECT_EQ(TrackRecord.Sections[0].Alias, u"Mine"_qs) << "a repeat changes nothing";
    decode("$T,\"Short\",\"O\",1.5,2,\"LAP\",\"SF\",\"SF\",95040,\"PIT\",\"PI\",\"PO\",31680");
    EXPECT_EQ(TrackRecord.Sections.size(), 4);
    EXPECT_NEAR(distanceOf(u"PI"_qs), 1.25 * MetresPerMile, 0.01)
        << "half the lane before the line";
    EXPECT_NEAR(distanceOf(u"PO"_qs), 0.25 * MetresPerMile, 0.01) << "and half behind it";
    EXPECT_EQ(FindOrAddTimeLine(u"T2"_qs, false), -1) << "nobody crossed it";
    EXPECT_TRUE(TrackRecord.IsOval);
}

TEST_F(RMonTrack, aDamagedRecordChangesNothing)
{
    for (const QByteArray &damaged :
         {Ring.first(Ring.indexOf("\"P2\"")), QByteArray(Ring).replace("2.5,6", "2.5,6x"),
          QByteArray(Ring).replace("2.5,6", "2.5,-6"),
          QByteArray(Ring).replace("2.5,6", "2.5,100000000")}) {
        decode(damaged);
        EXPECT_EQ(TrackRecord.Sections.size(), 1) << damaged.toStdString(); // as without a track
        EXPECT_TRUE(SessionRecord.TrackName.isEmpty());
    }
    EXPECT_EQ(m_rmonitor.errorcount, 4);
    decode(Ring);
    EXPECT_EQ(TrackRecord.Sections.size(), 8);
}

TEST_F(RMonTrack, ofAMapKeepsItsSections)
{
    TSectionData section;
    section.Name = u"S1"_qs;
    section.StartLine = section.EndLine = u"SF"_qs;
    TrackRecord.Sections = {section};
    TrackRecord.ControlLine = TrackRecord.PitControlLine = u"SF"_qs;
    TrackRecord.TimeLines[FindOrAddTimeLine(u"X"_qs, true)].Distance = 700;
    TrackRecord.MapDefined = true;
    decode(Ring);
    EXPECT_EQ(SessionRecord.TrackName, u"Ring"_qs);
    EXPECT_EQ(TrackRecord.TrackLength, 2.5);
    EXPECT_EQ(GetSectionIndex(u"S01"_qs), -1);
    EXPECT_EQ(TrackRecord.Sections.size(), 3);
    EXPECT_EQ(distanceOf(u"X"_qs), 700);
}
