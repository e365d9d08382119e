#include "Archive.h"
#include "MapTest.h"
#include "Numbers.h"

#include <QDir>

namespace {

class MapFiles : public MapTest
{
protected:
    /// Points along a line, a metre apart.
    static QByteArray points(int count)
    {
        QByteArray text;
        for (int metre = 0; metre < count; ++metre)
            text += u"x,%1,%2,7\n"_qs.arg(metre).arg(100 + metre).toLatin1();
        return text;
    }
    Outcome load(const QByteArray &definition, int metres = 3001)
    {
        write(u"map.ini"_qs, definition);
        return readMap(write(u"map.csv"_qs, points(metres) + '\n'), m_geometry, m_record);
    }

    QString m_record;
};

TEST_F(MapFiles, LastLineIsNoPointAndTheOutlineIsPaddedToWholeCurves)
{
    for (const auto &[text, size] :
         {std::pair(points(10) + '\n', 10u), {points(11), 10u}, {"\n" + points(11) + '\n', 13u}}) {
        ASSERT_TRUE(loadOutlines(write(u"a.csv"_qs, text)));
        EXPECT_EQ(TrackOutline.size(), size);
        EXPECT_EQ(PitOutline.size(), size); // without a pit file
    }
    EXPECT_EQ(TrackOutline[12].X, 100);
    EXPECT_EQ(TrackOutline[12].Distance, 10);
}

TEST_F(MapFiles, PointsHaveADecimalPointInAnyCountry)
{
    setDecimalSeparator(u',');
    EXPECT_TRUE(loadOutlines(write(u"a.csv"_qs, "0,12.5,100.0,-20.0\na,1,2,3,4,T\n\n")));
    setDecimalSeparator({});
    EXPECT_EQ(std::tuple(TrackOutline[0].Distance, TrackOutline[0].Y, TrackOutline[0].IsVertex),
              std::tuple(12.5, -20.0, false));
    EXPECT_EQ(std::pair(TrackOutline[1].Extra, TrackOutline[1].IsVertex), std::pair(4.0, true));
}

TEST_F(MapFiles, ABadLineIsNamedAndOnlyABadPitFileLeavesTheTrack)
{
    const QString file = write(u"a.csv"_qs, points(4) + '\n');
    write(u"a_Pit.csv"_qs, points(2) + "x,y,z,w\n\n");
    EXPECT_EQ(loadOutlines(file).reason, u"error in Pitmap:%1 on line 3"_qs.arg(file));
    EXPECT_EQ(TrackOutline.size(), 4u);
    write(u"a.csv"_qs, "Nr,Distance,X,Y\n" + points(4));
    EXPECT_EQ(loadOutlines(file).reason, u"error in trackmap:%1 on line 1"_qs.arg(file));
    EXPECT_TRUE(TrackOutline.empty());

    ASSERT_TRUE(load({}));
    EXPECT_FALSE(readMap(file, m_geometry, m_record));
    EXPECT_EQ(TrackOutline.size(), 3001u); // the map that is shown stays
    EXPECT_NE(TrackMapFile, file);
}

TEST_F(MapFiles, PitFileDefinitionAndArchiveStandForTheirOutline)
{
    const QString outline = write(u"a.csv"_qs, points(4));
    const QString pit = write(u"a_Pit.csv"_qs, points(4));
    const QString archive = DataFolder + u"a.zip"_qs;
    ASSERT_TRUE(createArchive(archive,
                              {{pit, u"b_Pit.csv"_qs},
                               {outline, u"b.csv"_qs},
                               {outline, u"velorin_RaceRoad.ini"_qs},
                               {outline, u"logging.config"_qs}}));
    for (auto [name, found] : {std::pair(pit, outline),
                               {DataFolder + u"a.ini"_qs, outline},
                               {archive, DataFolder + u"a_map/b.csv"_qs}}) {
        EXPECT_TRUE(findOutlineFile(name));
        EXPECT_EQ(name, found);
    }

    for (const QString &settings : {u"velorin_RaceRoad.ini"_qs, u"logging.config"_qs})
        EXPECT_FALSE(QFile::exists(DataFolder + settings)) << "planted";

    MapsFolder = DataFolder + u"maps/"_qs;
    QString name = archive;
    ASSERT_TRUE(createArchive(archive, {{outline, u"../outside.csv"_qs}}));
    EXPECT_FALSE(findOutlineFile(name));
    EXPECT_FALSE(QFile::exists(DataFolder + u"outside.csv"_qs));
}

TEST_F(MapFiles, LengthsAndCircles)
{
    EXPECT_DOUBLE_EQ(milesOf(Outline(1000)), 0.6214);
    makeCircles(1);
    EXPECT_EQ(CircleOutline.size(), 1609u);
    EXPECT_NEAR(CircleOutline[0].X, -256.135, 0.001);
    EXPECT_NEAR(CirclePitOutline[0].X, -204.908, 0.001);
}

TEST_F(MapFiles, FitCentresTheMapAndPlacesSurviveATurn)
{
    TrackOutline = {{0, 0, 0}, {1, 1000, 500}};
    m_geometry.FitMapToWindow({1050, 550});
    EXPECT_EQ(std::tuple(m_geometry.Scale, m_geometry.OffsetX, m_geometry.OffsetY),
              std::tuple(0.85, 74, -500));
    EXPECT_EQ(m_geometry.ScreenPoints, QPolygonF({QPointF(74, 500), QPointF(924, 75)}));

    m_geometry.Angle = 100;
    m_geometry.FitMapToWindow({1050, 1550});
    const QPoint pixels = m_geometry.TrackPointToScreen({1000, 500});
    EXPECT_LE((pixels - m_geometry.ScreenPoints[1]).manhattanLength(), 2);
    EXPECT_LE((m_geometry.ScreenToTrack(pixels) - QPoint(1000, 500)).manhattanLength(), 2);
}

TEST_F(MapFiles, TurningWrapsBeforeTheLastPoint)
{
    ASSERT_TRUE(load({}, 7));
    turnOutline(TrackOutline, 2.6, 6);
    std::vector<double> former;
    for (const TTrackArray &point : TrackOutline)
        former.push_back(point.X - 100);
    EXPECT_EQ(former, std::vector<double>({2, 3, 4, 5, 6, 1, 2}));
    EXPECT_DOUBLE_EQ(TrackOutline[0].Distance, 5.4);
    EXPECT_DOUBLE_EQ(TrackOutline[1].Distance, 0.4);
}

TEST_F(MapFiles, ACustomTrackTakesLengthsFromDistancesInEitherNotation)
{
    ASSERT_TRUE(load("[Track]\nCustomDefined=1\nSections=2\n[Sections]\nSection_0=A\nSection_1=B\n"
                     "[A]\nLapDistance=500,0\n[B]\nLapDistance=1200.0\n"));
    ASSERT_EQ(TrackRecord.Sections.size(), 2);
    EXPECT_DOUBLE_EQ(TrackRecord.Sections[0].Length, 500 / MetresPerMile);
    EXPECT_DOUBLE_EQ(TrackRecord.Sections[1].Length, 700 / MetresPerMile);

    // Measured lines hold, where both ends of a section have one.
    ASSERT_TRUE(load("[Track]\nCustomDefined=1\nSections=2\n[Sections]\nSection_0=A\nSection_1=B\n"
                     "[A]\nStart=SF\nEnd=M\nLength=1\n[B]\nStart=M\nEnd=N\nLength=0.5\n"
                     "[Timelines]\nnumber=2000000000\nLine_0=SF\nLine_1=M\nLine_2=N\n"
                     "[SF]\nLapDistance=0\n[M]\nLapDistance=800\n"));
    EXPECT_DOUBLE_EQ(TrackRecord.Sections[GetSectionIndex(u"A"_qs)].Length, 800 / MetresPerMile);
    const TSectionData &unmeasured = TrackRecord.Sections[GetSectionIndex(u"B"_qs)];
    EXPECT_DOUBLE_EQ(unmeasured.Length, 0.5);
    EXPECT_DOUBLE_EQ(unmeasured.EndDistance, 800 + 0.5 * MetresPerMile);
}

TEST_F(MapFiles, AfterACustomTrackTheFeedStillTellsLineCrossings)
{
    makeTrack();
    TrackRecord.TimeLines[FindOrAddTimeLine(u"B"_qs, false)].LastCrossingDateTime = now();
    CompetitorList.append().Laps = 1;
    ASSERT_TRUE(load("[Track]\nCustomDefined=1\nSections=2\n[Sections]\nSection_0=S01\n"
                     "Section_1=S02\n[S01]\nStart=SF\nEnd=B\n[S02]\nStart=B\nEnd=SF\n"
                     "[Timelines]\nnumber=2\nLine_0=SF\nLine_1=B\n"));
    EXPECT_FALSE(areOnlyLapsTold());
}

TEST_F(MapFiles, ADefinitionHoldsWhereTheFeedDescribesNoTrack)
{
    const QByteArray definition =
        "[Track]\nSections=2\n[Sections]\nSection_0=A\nSection_1=B\n"
        "[A]\nStart=SF\nEnd=M\nType=S\nLength=1\n[B]\nStart=M\nEnd=SF\nType=S\nLength=0.5\n"
        "[Timelines]\nnumber=2\nLine_0=SF\nLine_1=M\n";
    const QByteArray feed = "$B,7,\"Race\"\n$A,\"7\",\"7\",7,\"Ann\",\"Lee\",\"\",1\n"
                            "$F,9999,\"00:50:00\",\"10:10:00\",\"00:10:00\",\"Green \"\n";
    ASSERT_TRUE(load({}));
    InputBuffer.append(feed);
    m_pass.run(60000);
    ASSERT_TRUE(hasStandInSection());
    write(u"map.ini"_qs, definition);
    checkControlLines(m_geometry);
    SaveTrackDefinition(m_geometry);
    EXPECT_EQ(SettingsFile(TrackDefinitionFile()).integer(u"Track"_qs, u"Sections"_qs), 2);

    ASSERT_TRUE(load(definition));
    EXPECT_EQ(TrackRecord.Sections.size(), 2);
    EXPECT_EQ(TrackRecord.TimeLines.size(), 2);
    ASSERT_TRUE(load({})); // nothing better than what is there
    EXPECT_EQ(TrackRecord.Sections.size(), 2);
}

TEST_F(MapFiles, AnotherCircuitsMapTakesBackWhatOnlyTheFormerOneHasTold)
{
    const QByteArray definition = "[Track]\nSections=2\n[Sections]\nSection_0=OLD\nSection_1=B\n"
                                  "[OLD]\nStart=SF\nEnd=M\nLength=1\n[B]\nStart=M\nEnd=SF\n";
    ASSERT_TRUE(load(definition));
    ASSERT_TRUE(load(QByteArray(definition).replace("OLD", "NEW"), 2002));
    EXPECT_EQ(GetSectionIndex(u"OLD"_qs), -1);
    EXPECT_EQ(GetSectionIndex(u"NEW"_qs), 0);
    EXPECT_NEAR(lapMetres(), 2002, 1);

    makeTrack(); // the feed's
    TrackRecord.TrackInfoText = u"$T"_qs;
    ASSERT_TRUE(load(definition));
    EXPECT_EQ(GetSectionIndex(u"OLD"_qs), -1);
}

TEST_F(MapFiles, WhereTheFeedOnlyNamesThePitLanesEndsTheMapPlacesThem)
{
    ASSERT_TRUE(feed::writeMapFiles(feed::makeTrack(false, 20), mapFile()));
    ASSERT_TRUE(readMap(mapFile(), m_geometry, m_record));
    feed({R"($B,7,"Race")", R"($A,"7","7",7,"Ann","Lee","",1)",
          R"($L,"7","T1","SFT","06/14/2025","10:01:00.000",1,"GT")",
          R"($L,"7","P15","PIP","06/14/2025","10:02:00.000",1,"GT")",
          R"($L,"7","P2","POP","06/14/2025","10:03:00.000",1,"GT")"});
    EXPECT_NEAR(distanceOf(u"P15"_qs), 5143, 50);
    EXPECT_NEAR(distanceOf(u"P2"_qs), 369, 50);
}

TEST_F(MapFiles, HandMadeKeysSurviveLoadAndSaveAndAResetLabelStaysReset)
{
    makeTrack();
    ASSERT_TRUE(
        load("; measured by Ann\n[Track]\nControlLine=SF\nSurveyor=Ann\n[S01]\nX=5\nY=6\n"
             "Kerb=high\n[CustomLabels]\nCount=2\n[CustomLabel_1]\nCaption=Hairpin\nX=8\nY=9\n"
             "FontStyle=1\n"));
    EXPECT_EQ(TrackRecord.Sections[0].LabelX, 5);
    TrackRecord.Sections[0].LabelX = TrackRecord.Sections[0].LabelY = 0;
    SaveTrackDefinition(m_geometry);

    const SettingsFile saved(TrackDefinitionFile());
    EXPECT_EQ(saved.text(u"Track"_qs, u"Surveyor"_qs), u"Ann");
    EXPECT_EQ(saved.text(u"S01"_qs, u"Kerb"_qs), u"high");
    EXPECT_FALSE(saved.hasKey(u"S01"_qs, u"X"_qs));

    TrackRecord = {}; // as a new start finds it
    ASSERT_TRUE(readMap(mapFile(), m_geometry, m_record));
    EXPECT_NEAR(distanceOf(u"C"_qs), 2000, 0.01);
    ASSERT_EQ(CustomLabels.size(), 2u);
    EXPECT_EQ(CustomLabels[0].Caption, u"0");
    EXPECT_EQ(CustomLabels[1].Position, QPoint(8, 9));
    EXPECT_TRUE(CustomLabels[1].Font.font.bold());
}

TEST_F(MapFiles, OnlyASingleTrackRecordIsOffered)
{
    makeTrack();
    for (const auto &[text, isOffered] : {std::pair(R"($T,"Park","R",2.5,0)", true),
                                          {R"($I,"10:00:00","12 jan 01")", false},
                                          {R"($T,"Park" $B,7,"Race")", false}}) {
        ASSERT_TRUE(load(QByteArray("[Track]\nTrackDefinition=") + text));
        EXPECT_EQ(m_record, isOffered ? QString::fromLatin1(text) : QString());
    }
}

TEST_F(MapFiles, AnotherControlLineTurnsOutlineAndDistancesAlsoAfterLoadingAgain)
{
    makeTrack();
    ASSERT_TRUE(load("[Track]\nControlLine=SF\n"));
    FindOrAddTimeLine(u"Unmeasured"_qs, true);
    EXPECT_EQ(SetControlLines(u"Unmeasured"_qs, u"SF"_qs).reason,
              u"Track Control Line (Unmeasured) not found.");
    EXPECT_EQ(TrackOutline[0].X, 100);

    ASSERT_TRUE(SetControlLines(u"B"_qs, u"B"_qs));
    for (int loads = 0; loads < 2; ++loads) {
        EXPECT_EQ(TrackRecord.ControlLine, u"B");
        EXPECT_NEAR(TrackOutline[0].X, 1100, 1);
        EXPECT_NEAR(PitOutline[0].X, 1100, 1);
        EXPECT_NEAR(distanceOf(u"SF"_qs), 2000, 0.01);
        ASSERT_TRUE(readMap(mapFile(), m_geometry, m_record));
    }
}

TEST_F(MapFiles, PuttingAControlLineRightSavesTheTrackOnlyWithItsOwnMap)
{
    for (const auto &[track, sections] : {std::pair(u"Ring"_qs, 3), {u"Park"_qs, 0}}) {
        makeTrack();
        ASSERT_TRUE(load("[Track]\nName=Ring\n"));
        TrackRecord.TrackName = track;
        TrackRecord.ControlLine = u"Gone"_qs;
        EXPECT_TRUE(checkControlLines(m_geometry).contains(u"(Gone) not found"));
        EXPECT_EQ(TrackRecord.ControlLine, u"SF");
        const SettingsFile definition(DataFolder + u"map.ini"_qs);
        EXPECT_EQ(definition.integer(u"Track"_qs, u"Sections"_qs), sections);
    }
}

} // namespace
