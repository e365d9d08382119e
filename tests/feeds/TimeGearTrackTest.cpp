/*
 * Checks how a track is built from its definition ($T) and refined by measured distances ($U). A
 * definition names sections between timing lines; the distances then place the lines, sort them
 * and mark the control lines and those of the pit lane. Distances need a track first, repeats
 * report no news, and what the user has defined wins over the feed. The tests read the results
 * from the global track and session records.
 */
#include "Numbers.h"
#include "Registry.h"
#include "TimeGearTest.h"
#include "TrackDistances.h"

namespace {

// Six sections follow, each with name, length in inches, first line and last line. 158400 inches
// are the 2.5 miles of the lap, and S1 with 63360 is one mile, which is where T2 lies.
constexpr const char *Ring = "$T|N|1|TST1|Ring|R|2.5|6|"
                             "LAP|158400|SF|SF|"
                             "S1|63360|SF|T2|"
                             "S2|95040|T2|SF|"
                             "SP1|6336|T2|T2T|"
                             "PIT|0|P2|P1|"
                             "L1|63360|SF|T2";

} // namespace

class TimeGearTrack : public TimeGearTest
{
protected:
    /// "SF T2 T2T": the lines in their order.
    static QString lines()
    {
        QStringList names;
        for (const TTimeLine &line : TrackRecord.TimeLines)
            names += line.Name;
        return names.join(u' ');
    }
    static QString typeOf(const QString &section)
    {
        return TrackRecord.Sections[GetSectionIndex(section)].SectionType;
    }
};

TEST_F(TimeGearTrack, isMadeOfSections)
{
    decode("$T|N|1|TST1|Bowl|O|1.5|0"); // another track
    EXPECT_TRUE(TrackRecord.IsOval);
    // The feed writes 2.5 with a point, so a decimal comma set for the display must not affect the
    // reading.
    setDecimalSeparator(u',');
    EXPECT_TRUE(decode(Ring).track);
    setDecimalSeparator({});
    EXPECT_EQ(SessionRecord.SessionCode, u"TST1"_qs);
    EXPECT_EQ(SessionRecord.TrackName, u"Ring"_qs);
    EXPECT_EQ(TrackRecord.TrackLength, 2.5);
    EXPECT_FALSE(TrackRecord.IsOval);
    EXPECT_EQ(TrackRecord.ControlLine, u"SF"_qs);
    // The lane section runs from P2 to P1, so P2 is the way in, whatever the numbers suggest.
    EXPECT_EQ(PitInLine, u"P2"_qs);
    EXPECT_EQ(PitOutLine, u"P1"_qs);
    EXPECT_EQ(typeOf(u"PIT"_qs), u"P"_qs);
    EXPECT_EQ(typeOf(u"S2"_qs), u"S"_qs);
    EXPECT_EQ(TrackRecord.SplitSectionCount, 2);
    EXPECT_EQ(TrackRecord.TrapCount, 1);
    EXPECT_NEAR(distanceOf(u"T2"_qs), MetresPerMile, 0.01);

    // Changes such as a user would make. The same definition again must not build the track anew
    // and lose them.
    TrackRecord.Sections[0].Alias = u"Mine"_qs;
    TrackRecord.ControlLine = u"T2"_qs;
    EXPECT_FALSE(decode(Ring).track);
    EXPECT_EQ(TrackRecord.Sections[0].Alias, u"Mine"_qs) << "a repeat only looks the lines up";
    EXPECT_EQ(TrackRecord.ControlLineIndex, FindOrAddTimeLine(u"T2"_qs, false));
}

TEST_F(TimeGearTrack, withoutSectionsIsOne)
{
    // A count of 0 still gives one section over the whole lap, so later code has something to work
    // with.
    decode("$T|N|1|TST1|Ring|R|2.5|0");
    ASSERT_EQ(TrackRecord.Sections.size(), 1);
    EXPECT_EQ(TrackRecord.Sections[0].Name, u"S01"_qs);
    EXPECT_EQ(TrackRecord.Sections[0].StartDistance, 0);
    EXPECT_EQ(TrackRecord.Sections[0].EndDistance, 2.5 * MetresPerMile);
    EXPECT_EQ(lines(), u"SF"_qs);
}

TEST_F(TimeGearTrack, aDamagedRecordChangesNothing)
{
    decode(Ring);
    const int sections = TrackRecord.Sections.size();
    // A missing last field, unreadable or far too large counts, a letter in the track length and
    // one in a section length: each counts one error and leaves the old track whole.
    for (const char *damaged :
         {"$T|N|1|TST2|Oval|O|1.5|2|S1|100|SF|T2|S2|100|T2",
          "$T|N|1|TST2|Oval|O|1.5|x|S1|100|SF|T2", "$T|N|1|TST2|Oval|O|1.5|7FFFFFFF|S1|100|SF|T2",
          "$T|N|1|TST2|Oval|O|1.5|FFFFFFFF", "$T|N|1|TST2|Oval|O|l.5|1|S1|100|SF|T2",
          "$T|N|1|TST2|Oval|O|1.5|1|S1|1x0|SF|T2"}) {
        m_timegear.errorcount = 0;
        decode(damaged);
        EXPECT_EQ(m_timegear.errorcount, 1) << damaged;
        EXPECT_EQ(TrackRecord.Sections.size(), sections);
        EXPECT_EQ(SessionRecord.TrackName, u"Ring"_qs);
    }
    // The same track without damage is accepted, so it was the damage that kept the others out.
    decode("$T|N|1|TST2|Oval|O|1.5|1|S1|100|SF|SF");
    EXPECT_EQ(SessionRecord.TrackName, u"Oval"_qs);
}

TEST_F(TimeGearTrack, ofTheUserBelongsToAnyRun)
{
    decode("$R|N|1|TST1|Spring Cup|SC|Race|R|65920080");
    // The user's definition bears another run number and session code than the feed. It must
    // replace the ring all the same, without bringing its code OLD1 into the session.
    TrackDefinitionOverride = record("$T|N|7|OLD1|Own|R|1|1|S1|63360|SF|SF");
    for (const char16_t *filter : {u"TST1", u""}) {
        SessionFilter = QString::fromUtf16(filter);
        // Forgets the track of the round before, so that the override has to be applied again.
        TrackRecord.TrackInfoText.clear();
        TrackRecord.TrackName.clear();
        decode(Ring);
        EXPECT_EQ(TrackRecord.TrackName, u"Own"_qs) << SessionFilter.toStdString();
        EXPECT_EQ(SessionRecord.SessionCode, u"TST1"_qs);
    }
}

TEST_F(TimeGearTrack, tellsWhichLinesAreInThePitLane)
{
    decode("$T|N|1|TST1|Ring|R|1|2|S1|30000|SF|T2|S2|33360|T2|SF");
    // Each line has three fields: name, kind and distance in inches. Only the kind P puts a line
    // into the pit lane, so PARABOLA stays outside.
    decode("$U|N|1|TST1|||1|5|SF*|T|0|LOOP|T|900|T2|T|31680|PARABOLA|T|40000|X3|P|50000");
    QStringList inLane;
    for (const TTimeLine &line : TrackRecord.TimeLines)
        if (line.IsPitLine)
            inLane += line.Name;
    EXPECT_EQ(inLane.join(u' '), u"X3"_qs) << "whatever their names";
}

TEST_F(TimeGearTrack, takesTheMeasuredDistances)
{
    const auto controlLines = [this](const char *record) {
        const FeedNews news = decode(record);
        return news.controlLine + u' ' + news.pitControlLine;
    };
    // The star marks a control line: SF on the track and SFP in the lane. The lines come unsorted
    // on purpose.
    constexpr const char *distances = "$U|N|1|TST1|||1|4|T3|T|47520|SFP*|P|0|SF*|T|0|T2|T|31680";
    EXPECT_EQ(controlLines(distances), u" "_qs) << "without a track";
    decode("$T|N|1|TST1|Ring|R|1|2|S1|30000|SF|T2|S2|33360|T2|SF");
    EXPECT_EQ(controlLines(distances), u"SF SFP"_qs);
    EXPECT_EQ(lines(), u"SF SFP T2 T3"_qs);
    // 31680 inches are half a mile, 804.672 m; this replaces the 30000 from the track definition.
    EXPECT_NEAR(distanceOf(u"T2"_qs), 804.672, 0.001);
    EXPECT_EQ(TrackRecord.PitControlLineIndex, 1);
    EXPECT_EQ(controlLines(distances), u" "_qs) << "a repeat";

    // All distances count from the control line, wherever the feed begins.
    EXPECT_EQ(controlLines("$U|N|1|TST1|||1|3|SF|T|15840|T2*|T|47520|T3|T|0"), u"T2 T2"_qs);
    EXPECT_EQ(TrackRecord.ControlLine, u"T2"_qs);
    EXPECT_EQ(lines(), u"T2 SFP T3 SF"_qs);
    EXPECT_NEAR(distanceOf(u"T3"_qs), 402.336, 0.001);

    // A control line that the track does not know is reported in the status text.
    EXPECT_EQ(decode("$U|N|1|TST1|||1|1|T9*|T|0").status, u"$U SF Line T9 not found."_qs);
    TrackRecord.TrackInfoText = u"X"_qs;
    EXPECT_EQ(controlLines(distances), u" "_qs) << "the user has defined the track";
    EXPECT_EQ(TrackRecord.ControlLine, u"T2"_qs);
}
