#pragma once

#include "CarTracker.h"
#include "DisplaySettings.h"
#include "FeedSource.h"
#include "FeedTest.h"
#include "MapFiles.h"
#include "MapsFolder.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "ShadowCar.h"
#include "Track.h"
#include "TrackDefinition.h"
#include "TrackDistances.h"

#include <QStandardPaths>

/// The decoders, a maps folder, and all that a picture of the map depends on.
class MapTest : public FeedTest
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        QStandardPaths::setTestModeEnabled(true);
        ResetDisplaySettings();
        MapsFolder = DataFolder;
        TrackOutline = PitOutline = {};
        CustomLabels.clear();
        SecondPostPitCar = {};
        setMilliseconds(0);
    }

    static void setMilliseconds(qint64 time)
    {
        setClockForTests(45823 + double(time) / MillisecondsPerDay);
    }
    static QString write(const QString &name, const QByteArray &content)
    {
        QFile file(DataFolder + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }

    /// A lap of 3000 m: S01 to S03 of 1000 m each from the lines SF, B and C on.
    static void makeTrack()
    {
        TrackRecord.Sections.clear();
        TrackRecord.TimeLines.clear();
        TrackRecord.TrackLength = 3000 / MetresPerMile;
        TrackRecord.ControlLine = TrackRecord.PitControlLine = u"SF"_qs;
        const QStringList lines{u"SF"_qs, u"B"_qs, u"C"_qs};
        for (int index = 0; index < 3; ++index) {
            TSectionData &section = TrackRecord.Sections.append();
            section.Name = u"S0%1"_qs.arg(index + 1);
            section.StartLine = lines[index];
            section.EndLine = lines[(index + 1) % 3];
            section.Length = 1000 / MetresPerMile;
            section.StartDistance = section.EndDistance = -1;
            section.FromFeed = true;
        }
        RebuildSections(true);
        SessionRecord.TrackStatus = u"G"_qs;
    }
    static TLapTimes lapOf(std::initializer_list<qint32> times)
    {
        TLapTimes lap;
        for (const qint32 time : times) {
            lap.SectionTimes.append().SectionTime = time;
            lap.LapTime += time;
        }
        return lap;
    }
    /// As a crossing and the time since then leave it.
    static void place(TCompetitorInfo &car, double metres)
    {
        car.Location.LineDistance = metres;
        car.Location.CurrentSectionIndex = car.Location.LastTimeLineIndex = int(metres / 1000);
        car.Location.LastTrackLineIndex = car.Location.LastTimeLineIndex;
        car.Location.LastMovedDateTime = now();
    }

    /// The simulated track's map, and a race on it that has gone on for a while.
    void simulate(int minutes, bool isTimeGear = false)
    {
        feed::FeedSource source({.runs = {feed::RunKind::Race}, .cars = 12, .cautions = 0},
                                feed::makeEncoder(isTimeGear));
        do
            InputBuffer.append(source.next());
        while (source.simulation().run().elapsed(source.clock()) < minutes * 60000);
        m_pass.run(60000);
        QString record;
        ASSERT_TRUE(feed::writeMapFiles(source.simulation().run().track, mapFile()));
        ASSERT_TRUE(readMap(mapFile(), m_geometry, record));
        TeamCarIndex = LiveOrder[3].Index;
        TeamCarList = TeamCarRecord().Number;
    }
    static QString mapFile() { return DataFolder + u"map.csv"_qs; }

    ScriptedDialogs m_user;
    MapMenu m_menu;
    MapLook m_look;
    MapGeometry m_geometry;
    ComparedCars m_compared;
    MapScene m_scene{m_menu, m_look, m_geometry, m_compared};
};
