#include "FlagStamps.h"

#include "Flags.h"
#include "LapCharts.h"
#include "LinePassages.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "SessionStore.h"
#include "Vocabulary.h"

#include <limits>
#include <vector>

namespace {

/// Tells which flag was out at a time. It walks along with times that rise, as those of crossings
/// do.
class FlagWalk
{
public:
    FlagWalk()
    {
        for (const TFlagInfo &period : FlagPeriods)
            m_periods.push_back({period.StartTime, PooledText(FlagOfPeriod(period))});
    }

    /// Before the first period its flag counts, too.
    void stamp(PooledText &flag, qint64 time)
    {
        if (time < 1)
            return;
        while (m_current + 1 < m_periods.size() && m_periods[m_current + 1].start <= time)
            ++m_current;
        while (m_current > 0 && m_periods[m_current].start > time)
            --m_current;
        if (!m_periods[m_current].flag.isEmpty())
            flag = m_periods[m_current].flag;
    }
    template <class Record>
    void stamp(DynArray<Record> &records)
    {
        for (Record &record : records)
            stamp(record.TrackStatus, record.ElapsedTime);
    }

private:
    struct Period
    {
        qint64 start;
        PooledText flag;
    };
    std::vector<Period> m_periods;
    size_t m_current = 0;
};

// What is stamped one by one. False behind the last.

bool stampCar(int index)
{
    if (!CompetitorList.has(index) || FlagPeriods.isEmpty())
        return false;
    FlagWalk flags;
    for (TLapTimes &lap : CompetitorList[index].LapList) {
        flags.stamp(lap.Crossings);
        flags.stamp(lap.SectionTimes);
        if (lap.ElapsedTime >= FlagPeriods.first().StartTime)
            flags.stamp(lap.TrackStatus, lap.ElapsedTime);
    }
    return true;
}

bool stampBlock(int index)
{
    if (!LapLineCrossings.has(index) || FlagPeriods.isEmpty())
        return false;
    FlagWalk flags;
    for (TLineCrossings &line : LapLineCrossings[index].Lines)
        flags.stamp(line.Crossings);
    return true;
}

bool stampRows(int index)
{
    const ArrayOfFlagInfo &periods = FlagPeriods;
    if (!periods.has(index) || !isWritten(LineCrossingLogTable))
        return false;
    const QString flag = FlagOfPeriod(periods[index]).left(1);
    if (flag.isEmpty())
        return true;
    const qint32 start = index > 0 ? std::max(1, periods[index].StartTime) : 1;
    const qint32 end = index + 1 < periods.size() ? periods[index + 1].StartTime
                                                  : std::numeric_limits<qint32>::max();
    SessionDatabase.begin();
    SessionDatabase
        .query(u"UPDATE LineCrossingLog SET TrackStatus = ?1 WHERE SessionCode = ?2 "
               "AND ElapsedTime >= ?3 AND ElapsedTime < ?4 AND TrackStatus IS NOT ?1"_qs,
               {flag, SessionRecord.SessionCode, start, end})
        .next();
    CommitSession();
    return true;
}

/// The lap that a leader was on, who had completed this one before the time.
template <class ElapsedAtLap>
int leadersLap(int lap, qint64 time, ElapsedAtLap elapsedAtLap)
{
    qint64 next = elapsedAtLap(lap + 1);
    while (next > 0 && next < time)
        next = elapsedAtLap(++lap + 1);
    return lap;
}

qint64 leadersTime(int lap)
{
    return LapChart.has(lap) && LapChart[lap].size() > 1 ? LapChart[lap][1].ElapsedTime : 0;
}

/// Where nobody saw the leader complete the lap, it keeps what the feed has told.
void fillLeaderLap(TLapTimes &lap, int number)
{
    if (lap.Position == 1) {
        lap.LeaderLap = number;
        lap.GapToLeader = lap.GapToAhead = PooledText();
    } else if (leadersTime(number) > 0 && lap.Position < LapChart[number].size()) {
        const bool withMinutes = isRMonitor(SessionRecord.SessionCode) && ShowMinutes; // as live
        lap.LeaderLap = leadersLap(number, lap.ElapsedTime, leadersTime);
        lap.GapToLeader = lap.LeaderLap > number
            ? QString::number(lap.LeaderLap - number) + u'L'
            : SessionTimeText(lap.ElapsedTime - leadersTime(number), SessionRecord.Decimals,
                              withMinutes);
    }
}

/// Per class the first car on this lap, null where there is none.
std::vector<const TCompetitorInfo *> classLeaders(int lap)
{
    std::vector<const TCompetitorInfo *> leaders(size_t(ClassList.size()));
    for (const TCompetitorInfo &car : CompetitorList) {
        if (!ClassList.has(car.ClassIndex) || !car.LapList.has(lap)
            || car.LapList[lap].ClassPosition != 1)
            continue;
        const TCompetitorInfo *&leader = leaders[size_t(car.ClassIndex)];
        if (!leader || car.LapList[lap].Position < leader->LapList[lap].Position)
            leader = &car;
    }
    return leaders;
}

} // namespace

bool fillLeaderLaps(int number)
{
    const auto leaders = classLeaders(number);
    bool isDriven = false;
    for (TCompetitorInfo &car : CompetitorList) {
        if (!car.LapList.has(number))
            continue;
        isDriven = true;
        TLapTimes &lap = car.LapList[number];
        if (lap.Position < 1)
            continue;
        fillLeaderLap(lap, number);
        const TCompetitorInfo *leader =
            ClassList.has(car.ClassIndex) ? leaders[size_t(car.ClassIndex)] : nullptr;
        if (leader)
            lap.ClassLeaderLap = leadersLap(number, lap.ElapsedTime, [leader](int number) {
                return leader->LapList.has(number) ? leader->LapList[number].ElapsedTime : 0;
            });
    }
    return isDriven;
}

qint64 endOfLastPeriod(QStringView flags, qint64 until)
{
    for (int next = FlagPeriods.size() - 1; next > 0; --next)
        if (FlagPeriods[next].StartTime <= until
            && isFlag(FlagPeriods[next - 1].TrackStatus, flags))
            return FlagPeriods[next].StartTime;
    return 0;
}

QString FlagOfPeriod(const TFlagInfo &Period)
{
    static const std::pair<QStringView, QString> letters[] = {{u"Green", u"G"_qs},
                                                              {u"Yellow", u"Y"_qs},
                                                              {u"Checkered", u"K"_qs},
                                                              {u"Finish", u"K"_qs},
                                                              {u"Cold", u"C"_qs}};
    const QString &flag = Period.TrackStatus;
    for (const auto &[word, letter] : letters)
        if (flag.compare(word, Qt::CaseInsensitive) == 0)
            return letter;
    return flag;
}

PooledText flagOf(const LinePassage &passage, int line)
{
    if (const TCrossingInfo *crossing = crossingOf(passage, line))
        return crossing->TrackStatus;
    PooledText flag;
    if (!FlagPeriods.isEmpty())
        FlagWalk().stamp(flag, passage.elapsed);
    return flag;
}

bool FlagStamping::step()
{
    static constexpr bool (*Phases[])(int index) = {stampCar, stampBlock, fillLeaderLaps,
                                                    stampRows};
    if (Phases[m_phase](m_next++))
        return true;
    m_next = 0;
    if (Phases[m_phase] == fillLeaderLaps)
        LapChanged(-1);
    return ++m_phase < std::size(Phases);
}

void ApplyFlagPeriodsToCrossings()
{
    for (FlagStamping flags; flags.step();) {
    }
}
