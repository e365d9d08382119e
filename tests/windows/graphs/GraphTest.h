#pragma once

#include "Cars.h"
#include "ChartBuilders.h"
#include "ChartTexts.h"
#include "LapCharts.h"
#include "Printing.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

/// A race on a lap of two miles that began at 13:30, with cars made by hand.
class GraphTest : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetModel();
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        SessionRecord.TrackLength = 2;
        SessionRecord.StartTimeOfDay = 48'600'000;
        LiveOrder.resize(1);
    }
    void TearDown() override { ResetModel(); }

    /// A car with a check mark, next in the order. Its laps in seconds: "90 95P 120Y" has a pit lap
    /// and one under caution.
    static TCompetitorInfo &car(const QString &number, const QString &laps,
                                const QString &className = {})
    {
        TCompetitorInfo &car = addCar(number, className);
        car.Selected = true;
        car.GraphColor = car.GraphShape = car.GraphSize = car.GraphWidth = -1;
        car.LapList.resize(1);
        for (QString text : laps.split(u' ', Qt::SkipEmptyParts)) {
            TLapTimes &lap = car.LapList.append();
            lap.LapStatus = text.contains(u'P') ? u"P"_qs : u"T"_qs;
            lap.TrackStatus = text.contains(u'Y') ? u"Y"_qs : u"G"_qs;
            lap.LapTime = car.LastLapTime = qRound64(text.remove(u'P').remove(u'Y').toDouble()
                                                     * 1000 * SessionRecord.TimeUnitFactor);
            lap.ElapsedTime = car.ElapsedTime += lap.LapTime;
            lap.TOD = lap.ElapsedTime + SessionRecord.StartTimeOfDay;
            lap.LeaderLap = ++car.Laps;
        }
        car.RollingAverageTime = 100'000 * SessionRecord.TimeUnitFactor;
        LiveOrder.append({CompetitorList.size() - 1, car.Laps});
        for (int lap = 1; lap <= car.Laps; ++lap)
            BuildLapChart(lap);
        return car;
    }

    static void addSection(const QString &name, const QString &alias, double miles,
                           double endMetres = 0)
    {
        TSectionData &section = TrackRecord.Sections.append();
        section.Name = name;
        section.Alias = alias;
        section.Length = miles;
        section.EndDistance = endMetres;
        section.SectionType = name.left(1);
    }

    /// "1:90 2:95.5"
    static QString points(const ChartSeries &series, double xFactor = 1)
    {
        QStringList texts;
        for (const ChartPoint &point : series.points)
            texts += plainNumber(point.x * xFactor) + u':' + plainNumber(point.y);
        return texts.join(u' ');
    }

    static QString titles(const Chart &chart)
    {
        QStringList texts;
        for (const ChartSeries &series : chart.series)
            texts += series.title;
        return texts.join(u'|');
    }

    TemporaryDataFolder m_folder;
};
