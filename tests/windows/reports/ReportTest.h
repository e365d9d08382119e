#pragma once

#include "Cars.h"
#include "DataGrid.h"
#include "DisplaySettings.h"
#include "FeedTest.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "TableReport.h"

#include <QFile>

inline constexpr qint32 Second = 1000, Minute = 60 * Second, Hour = 60 * Minute;

/// A race with a store and a data folder of its own, and a user who answers as told.
class ReportTest : public FeedTest
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        ResetDisplaySettings();
        SessionRecord.TimeUnitFactor = 1;
        SessionRecord.Decimals = 3;
        SessionRecord.RunType = u"R"_qs;
        SessionRecord.SessionCode = u"R1"_qs;
        SessionRecord.TrackStatus = u"G"_qs;
    }

    /// Laps under green, each as long as the first plus its number in milliseconds.
    static void drive(TCompetitorInfo &car, int laps, qint64 time, const QString &driver = u"A"_qs)
    {
        car.LapList.growTo(car.Laps + laps + 1);
        for (int count = 0; count < laps; ++count) {
            TLapTimes &lap = car.LapList[++car.Laps];
            lap.LapNumber = car.Laps;
            lap.LapTime = time + car.Laps;
            lap.TOD = lap.ElapsedTime = car.ElapsedTime += lap.LapTime;
            lap.Driver = car.Driver = driver;
            lap.TrackStatus = u"G"_qs;
            lap.LapStatus = u"T"_qs;
        }
        car.CurrentLap = car.Laps + 1;
    }

    static TSectionTimes &addStop(TCompetitorInfo &car, int lap, qint32 time, qint32 out = Hour)
    {
        TSectionTimes &stop = car.PitStopList.append();
        stop.Lap = lap;
        stop.SectionTime = time;
        stop.ElapsedTime = out;
        stop.TrackStatus = u"G"_qs;
        car.LastPitLap = lap;
        return stop;
    }

    /// The shown rows in these fields: "12|45.3, 7|44".
    static QString rowsOf(const RecordSet &table, std::initializer_list<const char *> fields)
    {
        QStringList rows;
        for (const int row : table.rows()) {
            QStringList texts;
            for (const char *field : fields)
                texts += table.text(row, field);
            rows += texts.join(u'|');
        }
        return rows.join(u", "_qs);
    }

    static int columnOf(const TableReport &report, const QString &field)
    {
        const std::vector<TDBGrid::Column> columns = report.dbgResults.columns();
        return int(std::ranges::find(columns, field, &TDBGrid::Column::field) - columns.begin());
    }
    static CellView cellOf(const TableReport &report, const QString &field, int row)
    {
        return report.dbgResults.cell(columnOf(report, field), row);
    }
    static bool shows(const TableReport &report, const QString &field)
    {
        return report.dbgResults.columnWidth(columnOf(report, field)) > 0;
    }

    ScriptedDialogs user;
};
