#include "CrossingLog.h"

#include "Host.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "SessionStore.h"

#include <QElapsedTimer>

namespace {

constexpr int StepTime = 20; ///< milliseconds

/// A lap in progress has no number yet.
int numberOf(const TCompetitorInfo &car, int lap)
{
    if (const int number = car.LapList[lap].LapNumber; number != 0)
        return number;
    return lap == car.LapList.size() - 1 ? car.CurrentLap : lap;
}

} // namespace

bool CrossingLogWriter::step()
{
    if (!DatabaseEnabled || !SessionDatabase.isOpen())
        return false;
    if (!LineCrossingLogTable.isOpen())
        LineCrossingLogTable.open();
    QElapsedTimer timer;
    timer.start();
    if (m_car == 0 && m_lap < 0 && !m_stored)
        m_isNewLog = LineCrossingLogTable.count() == 0;
    while (CompetitorList.has(m_car) && timer.elapsed() < StepTime) {
        const TCompetitorInfo &car = CompetitorList[m_car];
        if (m_lap < 0) {
            readNextRow(car);
        } else if (car.LapList.has(m_lap)) {
            saveLap(car, m_lap++);
        } else {
            ++m_car;
            m_lap = -1;
            m_rows.clear();
        }
    }
    CommitSession();
    return CompetitorList.has(m_car);
}

void CrossingLogWriter::readNextRow(const TCompetitorInfo &car)
{
    if (!m_stored) {
        const double percent = 100.0 * m_car / CompetitorList.size();
        host().caption(u"Saving Line Crossings for Car #%1 (%2%)"_qs.arg(car.Number,
                                                                         fixedText(percent, 3, 1)));
        if (m_isNewLog) {
            m_lap = 0;
            return;
        }
        m_stored.emplace(SessionDatabase.query(
            u"SELECT IDX, TimeLine, ElapsedTime, TOD, Lap FROM LineCrossingLog "
            "WHERE SessionCode = ? AND Number = ? AND TransponderID = ?"_qs,
            {SessionRecord.SessionCode, car.Number, car.TransponderID}));
    }
    if (m_stored->next()) {
        const qint64 elapsed = m_stored->integer("ElapsedTime");
        const qint64 key = elapsed > 0 ? elapsed : -m_stored->integer("TOD");
        const bool isWhole = !m_stored->isNull("Lap");
        m_rows.insert({PooledText(m_stored->text("TimeLine")), key},
                      isWhole ? 0 : m_stored->integer("IDX"));
        return;
    }
    m_stored.reset();
    m_lap = 0;
}

void CrossingLogWriter::saveLap(const TCompetitorInfo &car, int index)
{
    const TLapTimes &lap = car.LapList[index];
    const int number = numberOf(car, index);
    for (const TCrossingInfo &crossing : lap.Crossings) {
        if (crossing.TimeLine.isEmpty()) // not crossed
            continue;
        const std::pair byElapsed(crossing.TimeLine, crossing.ElapsedTime);
        const std::pair byTimeOfDay(crossing.TimeLine, -crossing.TOD);
        const qint64 row = m_rows.value(byElapsed, m_rows.value(byTimeOfDay, -1));
        if (row == 0)
            continue;
        const Cells cells = {{"SessionCode", SessionRecord.SessionCode},
                             {"Number", car.Number},
                             {"TransponderID", car.TransponderID},
                             {"TimeLine", crossing.TimeLine},
                             {"ElapsedTime", crossing.ElapsedTime},
                             {"TOD", crossing.TOD},
                             {"TrackStatus", crossing.TrackStatus},
                             {"CrossingStatus", crossing.CrossingStatus},
                             {"Driver", lap.Driver},
                             {"Lap", number},
                             {"LeaderLap", lap.LeaderLap},
                             {"GapOnTrack", crossing.GapOnTrack},
                             {"PriorCar", crossing.PriorCar}};
        if (row > 0)
            LineCrossingLogTable.update(row, cells);
        else
            LineCrossingLogTable.insert(cells);
    }
}
