#pragma once

#include "DisplaySettings.h"
#include "WriterTest.h"

/// A course of 4 miles: three sections of 30 seconds, a speed trap, and the last section up to the
/// control line. The session is 1000 seconds old.
class LiveTrack : public WriterTest
{
public:
    LiveTrack()
    {
        SessionRecord.TrackLength = 4;
        SessionRecord.ElapsedSeconds = 1000;
        SessionRecord.TrackStatus = u"G"_qs;
        ShowMinutes = false;
        LiveSectionsDigits = 3;
        TrackRecord.ControlLine = TrackRecord.PitControlLine = u"SF"_qs;
        const struct
        {
            QString name, type;
            double length, end;
        } sections[] = {{u"S1"_qs, u"S"_qs, 1, 1},
                        {u"S2"_qs, u"S"_qs, 1, 2},
                        {u"TRAP"_qs, u"ST"_qs, 0.1, 2.1},
                        {u"S3"_qs, u"S"_qs, 1, 3.1},
                        {u"S4"_qs, u"S"_qs, 0.9, 4}};
        for (const auto &[name, type, length, end] : sections) {
            TSectionData &section = TrackRecord.Sections.append();
            section.Name = section.StartLine = name;
            section.SectionType = type;
            section.Length = length;
            section.EndDistance = end * 1609.344;
            section.EndLine = name == u"S4" ? u"SF"_qs : name + u"end"_qs;
        }
        SessionOptimalLap = lapOf({29'500, 29'500, 2'000, 29'500, 29'500}, 0);
    }

    ~LiveTrack() override { ResetDisplaySettings(); }

    /// A lap with these section times that began at that time.
    static TLapTimes lapOf(std::initializer_list<qint32> times, qint32 start)
    {
        TLapTimes lap;
        for (const qint32 time : times) {
            TSectionTimes &section = lap.SectionTimes.append();
            section.SectionTime = time;
            section.ElapsedTime = time > 0 ? start += time : 0;
            section.TrackStatus = u"G"_qs;
            lap.LapTime += time;
        }
        return lap;
    }

    /// In its third lap, with two sections behind it, and a little faster than in its best one.
    static TCompetitorInfo &addRunner(const QString &number)
    {
        TCompetitorInfo &car = addCar(number, u"LMP2"_qs);
        car.Position = CompetitorList.size();
        car.Laps = 2;
        car.BestLapNumber = 2;
        car.LapList.append();
        car.LapList.append(lapOf({31'000, 31'000, 2'100, 31'000, 31'000}, 690'000));
        car.LapList.append(lapOf({30'000, 30'000, 2'000, 30'000, 30'000}, 816'000));
        car.LapList.append(lapOf({29'900, 30'100, 0, 0, 0}, 938'000));
        car.BestLap = car.OptimalLap = car.LapList[2];
        car.LastLapTime = car.BestLapTime = 122'000;
        car.ElapsedTime = 938'000;
        car.LastLineTime = 998'000;
        car.ProjectedTime = 121'950;
        car.BehindOwnBest = -50;
        car.Location.LineDistance = 3218;
        LiveOrder.growTo(1);
        LiveOrder.append({CompetitorList.size() - 1, 2});
        BestTimeOrder = LiveOrder;
        return car;
    }
};
