#pragma once

#include "Crossings.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "SessionStore.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

/// A race on a lap of three sections, with a pit lane beside the control line.
class CrossingFixture : public testing::Test
{
protected:
    static constexpr qint32 Start = 10 * 3600'000; ///< time of day

    CrossingFixture()
    {
        ResetModel();
        addSection(u"S1"_qs, u"SF"_qs, u"T1"_qs, u"S"_qs);
        addSection(u"S2"_qs, u"T1"_qs, u"T2"_qs, u"S"_qs);
        addSection(u"S3"_qs, u"T2"_qs, u"SF"_qs, u"S"_qs);
        addSection(u"PIT"_qs, u"PI"_qs, u"PO"_qs, u"P"_qs);
        addSection(u"LAP"_qs, u"SF"_qs, u"SF"_qs, u"L"_qs);
        TrackRecord.ControlLine = u"SF"_qs;
        PitInLine = u"PI"_qs;
        PitOutLine = u"PO"_qs;
        SessionRecord.SessionCode = u"TST1"_qs;
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.ElapsedSeconds = 3600;
        setStart(Start);
        FindOrAddClass(u"GT"_qs, true);
    }
    ~CrossingFixture() override
    {
        SessionDatabase.close();
        ResetModel();
    }

    static void setStart(qint32 timeOfDay)
    {
        SessionRecord.StartTimeOfDay = timeOfDay;
        SessionRecord.StartDateTime = 45000 + timeOfDay / 86400000.0;
    }

    void openTables()
    {
        ASSERT_TRUE(SessionDatabase.open(m_folder.filePath(u"session.abs"_qs)));
        SectionLogTable.open();
        LineCrossingLogTable.open();
        StintsTable.open();
    }

    static TCompetitorInfo &addCar(const QString &number)
    {
        TCompetitorInfo &car = CompetitorList[FindOrAddCompetitor(number, -1, true)];
        car.Status = u"Active"_qs;
        car.TrackStatus = u"G"_qs;
        car.ClassIndex = 0;
        return car;
    }

    /// The crossing as a decoder passes it on, at a time since the start.
    static TCrossingInfo crossing(const TCompetitorInfo &car, const QString &line, qint32 elapsed)
    {
        TCrossingInfo crossing;
        crossing.Number = car.Number;
        crossing.TimeLine = line;
        crossing.ElapsedTime = elapsed;
        crossing.TOD = (SessionRecord.StartTimeOfDay + elapsed) % 86400000;
        crossing.DateTime = SessionRecord.StartDateTime + elapsed / 86400000.0;
        crossing.TrackStatus = SessionRecord.TrackStatus;
        crossing.CrossingStatus = line.startsWith(u'P') ? u"P"_qs : u"T"_qs;
        crossing.Lap = car.CurrentLap;
        return crossing;
    }

    /// Counts the lap, keeps the crossing in it and processes it, as the decoders do.
    static void cross(TCompetitorInfo &car, const QString &line, qint32 elapsed)
    {
        if (line == TrackRecord.ControlLine)
            startLap(car, elapsed);
        car.Location.LastTimeLine = line;
        car.Location.LastTimeLineIndex = FindOrAddTimeLine(line, false);
        car.Location.LastCrossingTime = elapsed;
        car.Location.CrossingTrackStatus = SessionRecord.TrackStatus;
        car.LastLineTime = elapsed;
        car.LapList.growTo(car.CurrentLap + 1);
        car.LapList[car.CurrentLap].Crossings.growTo(TrackRecord.TimeLines.size());
        car.LapList[car.CurrentLap].Crossings[car.Location.LastTimeLineIndex] =
            crossing(car, line, elapsed);
        RebuildCompetitorCrossings(car, false);
    }

    /// Laps of three sections one after the other.
    static void drive(TCompetitorInfo &car, std::initializer_list<std::array<qint32, 3>> laps)
    {
        if (car.CurrentLap == 0)
            cross(car, u"SF"_qs, 1'000);
        for (const auto &[s1, s2, s3] : laps) {
            const qint32 start = qint32(car.LapStartTime);
            cross(car, u"T1"_qs, start + s1);
            cross(car, u"T2"_qs, start + s1 + s2);
            cross(car, u"SF"_qs, start + s1 + s2 + s3);
        }
    }

    static std::vector<qint32> times(const TLapTimes &lap)
    {
        std::vector<qint32> times;
        for (const TSectionTimes &section : lap.SectionTimes)
            times.push_back(section.SectionTime);
        return times;
    }

private:
    static void addSection(const QString &name, const QString &start, const QString &end,
                           const QString &type)
    {
        TSectionData section;
        section.Name = name;
        section.StartLine = start;
        section.EndLine = end;
        section.SectionType = type;
        section.FromFeed = true;
        TrackRecord.Sections.append(section);
        FindOrAddTimeLine(start, true);
        FindOrAddTimeLine(end, true);
    }

    static void startLap(TCompetitorInfo &car, qint32 elapsed)
    {
        if (car.CurrentLap > 0) {
            TLapTimes &lap = car.LapList[car.CurrentLap];
            car.Laps = lap.LapNumber = car.CurrentLap;
            car.ElapsedTime = lap.ElapsedTime = elapsed;
            car.LastLapTime = lap.LapTime = elapsed - car.LapStartTime;
            lap.LapStatus = u"T"_qs;
        }
        ++car.CurrentLap;
        car.LapStartTime = elapsed;
    }

    QTemporaryDir m_folder;
};
