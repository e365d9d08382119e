#include "RunningOrderCells.h"

#include "CarFigures.h"
#include "DisplaySettings.h"
#include "Flags.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "PitLane.h"
#include "Road.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"
#include "TimeText.h"

using enum OrderColumn;

namespace {

bool isAtPitLine(const TRunningOrderDetail &car)
{
    return isPitLine(car.LineName);
}

OrderCell number(qint64 value, const QString &marks = {})
{
    return {QString::number(value), marks};
}

class OrderWriter
{
public:
    OrderWriter(const TRunningOrderArray &running, const TRunningOrderArray &frozen,
                const OrderTextOptions &options)
        : m_running(running), m_frozen(frozen), m_options(options)
    {
    }

    std::vector<OrderRow> write()
    {
        const int offset = safetyOffset(m_running);
        m_rows.resize(size_t(std::max({m_beside.size() + offset, m_running.size(), qsizetype(4)})));
        for (int place = 1; place + offset < int(m_rows.size()); ++place) {
            at(place + offset)[Place] = number(place);
            if (place < m_beside.size())
                writeFrozen(at(place + offset), m_beside[place]);
        }
        for (int row = 1; row < m_running.size(); ++row)
            writeRunning(row);
        const int ours = IndexOfCar(TeamCarRecord().Number, m_running);
        if (m_options.gapToUs && ours > 0 && !isBlended())
            writeGapsToUs(ours);
        return std::move(m_rows);
    }

private:
    OrderRow &at(int row) { return m_rows[size_t(row)]; }
    bool isBlended() const { return m_options.blendOrder; }
    /// The state counts unless the order is kept by crossings.
    bool hasStopped(const TRunningOrderDetail &car) const
    {
        return !isBlended() && car.State == u"P";
    }
    bool isInPitLane(const TRunningOrderDetail &car) const
    {
        return isAtPitLine(car) || hasStopped(car);
    }

    /// Behind a pit line a car has none until its next time line.
    QString gapOnRoad(const TRunningOrderDetail &car) const
    {
        return car.Gap > 0 ? gapText(car.Gap) : QString();
    }
    QString gapText(qint64 time) const
    {
        return ShowMinutes ? elapsedText(time)
                           : fixedText(double(time) / m_second, 7, m_options.precision);
    }
    QString elapsedText(qint64 time) const
    {
        return FormatSeconds(double(time) / m_second, true, m_options.precision);
    }
    QString lineText(const TRunningOrderDetail &car) const
    {
        return car.LineElapsed <= 0 ? QString() : elapsedText(car.LineElapsed); // not in the race
    }

    void writeFrozen(OrderRow &row, const TRunningOrderDetail &car) const
    {
        QString marks = isInPitLane(car) ? u"P"_qs : QString();
        if (m_options.marksOverdue && isSilent(car.Number))
            marks += u'*';
        row[FrozenPosition] = number(car.Position);
        row[FrozenGap] = {gapOnRoad(car)};
        row[FrozenNumber] = {car.Number, marks};
        row[FrozenLap] = number(qint64(car.Laps) + 1, marks);
        const bool needsMark = hasStopped(car) && !isAtPitLine(car);
        row[FrozenLine] = {car.LineName, needsMark ? u"P"_qs : QString()};
        row[FrozenElapsed] = {lineText(car)};
    }

    bool isSilent(const QString &number) const
    {
        const int row = IndexOfCar(number, m_running);
        const TCompetitorInfo *leader = leaderOf(DisplayOrder());
        const qint64 optimal = SessionOptimalLap.LapTime; // isn't known after joining late
        const qint64 lapTime = optimal > 0 || !leader ? optimal : leader->BestLapTime;
        if (row < 0 || lapTime <= 0)
            return false;
        const double silence =
            m_session.ElapsedSeconds * m_second - double(m_running[row].LineElapsed);
        return silence > std::max(double(lapTime) / 2, 100 * m_second);
    }

    void writeRunning(int index)
    {
        const TRunningOrderDetail &car = m_running[index];
        const QString placeMark = positionMark(index);
        OrderRow &row = at(index);
        row[Number] = {car.Number, numberMarks(index)};
        row[Change] = number(car.PositionChange);
        row[Gap] = {gapOnRoad(car), gapMark(car.Gap)};
        row[Lap] = number(car.Laps);
        row[Position] = number(car.Position, placeMark);
        const bool isInPits = isAtPitLine(car) || hasStopped(car);
        row[Line] = {car.LineName, isInPits ? placeMark + u'P' : placeMark};
        if (m_session.ElapsedSeconds > 0) // on the way to the start lines are told by time of day
            row[Elapsed] = {lineText(car), placeMark};
        if (car.ClassPosition > 0)
            row[ClassPosition] = number(car.ClassPosition);
        row[Class] = {car.ClassName};
        if (car.LapsSincePit)
            row[LapsSincePit] = number(*car.LapsSincePit, isBlended() ? placeMark : QString());
        if (isBlended())
            return;
        row[LapsDown] = number(car.LapsDown);
        row[Driver] = {car.Driver};
        row[LastLap] = {lastLapText(car.LastLap)};
    }

    QString lastLapText(double value) const
    {
        if (value <= 0)
            return {};
        if (m_options.showSpeed)
            return fixedText(value, 6, std::min(TimeDecimals, 3));
        // With fewer digits a lap of 100 s and more would end in a wrong 0.
        const int digits = timeDigits(m_session);
        return ShowMinutes ? FormatSeconds(value, true, digits) : fixedText(value, 15, digits);
    }

    /// The flag, and "*" for a car that is not where it was frozen.
    QString numberMarks(int index) const
    {
        const TRunningOrderDetail &car = m_running[index];
        if (isInPitLane(car)) {
            const int former = IndexOfCar(car.Number, m_frozen);
            const bool wasOnTrack = former > 0 && !isAtPitLine(m_frozen[former])
                && (isBlended() || m_frozen[former].State == u"T");
            return wasOnTrack ? u"*P"_qs : u"P"_qs;
        }
        QString marks;
        if (isFlag(car.TrackStatus, u"GKRUY"))
            marks = flagLetter(car.TrackStatus);
        if (index < m_beside.size() && m_beside[index].Number != car.Number)
            marks += u'*';
        return marks;
    }

    /// Too far back under a caution, else close.
    QString gapMark(qint64 gap) const
    {
        if (gap <= 0)
            return {};
        const qint64 far = timeUnits(m_options.cautionGapThreshold);
        const qint64 close = timeUnits(m_options.gapThreshold);
        if (far > 0 && isFlag(m_session.TrackStatus, u"Y"))
            return gap > far ? u"R"_qs : gap > far / 2 ? u"O"_qs : QString();
        return gap < close ? u"R"_qs : gap < 2 * close ? u"Y"_qs : QString();
    }

    /// "G" for the leader and for a car that has passed one of its lap since the places were told,
    /// "*" for the one passed. Who is merely in front on the road, as out of the pits or in a
    /// practice, has passed nobody.
    QString positionMark(int index) const
    {
        const auto isPassed = [this](int row) {
            if (!isRace(m_session) || row <= 1 || row >= m_running.size()
                || m_running[row].Laps != m_running[row - 1].Laps
                || m_running[row].Position >= m_running[row - 1].Position)
                return false;
            const TCompetitorInfo *car = shownCar(m_running[row].Number);
            const TCompetitorInfo *ahead = shownCar(m_running[row - 1].Number);
            return car && ahead && ahead->LiveProjectedPosition < car->LiveProjectedPosition;
        };
        if (m_running[index].Position == 1)
            return u"G"_qs;
        return isPassed(index) ? u"*"_qs : isPassed(index + 1) ? u"G"_qs : QString();
    }

    void writeGapsToUs(int ours)
    {
        const TCompetitorInfo *us = shownCar(m_running[ours].Number);
        std::vector<const TCompetitorInfo *> onRoad;
        for (int row = 1; row < m_running.size(); ++row) {
            OrderCell &toUs = at(row)[GapToUs], &behindUs = at(row)[BehindUs];
            const TCompetitorInfo *car = shownCar(m_running[row].Number);
            if (row == ours) {
                toUs = behindUs = {u"-.---"_qs};
            } else if (car && isInPits(*car)) {
                toUs = behindUs = {u"Pit"_qs};
            } else if (car && us && !isInPits(*us)) {
                onRoad.push_back(car);
                const std::optional<qint64> behind = roadGap(*car, *us);
                const std::optional<qint64> ahead = row < ours ? roadGap(*us, *car) : std::nullopt;
                if (behind)
                    behindUs = {gapText(*behind)};
                toUs = ahead ? OrderCell{gapText(-*ahead)} : row > ours ? behindUs : OrderCell();
            }
        }
        if (m_options.postPitCar && !onRoad.empty())
            markRejoin(placeAfterStop(*us, timeLostInStop(*us), onRoad));
    }

    void markRejoin(const Rejoin &place)
    {
        if (!place.behind)
            return;
        for (const OrderColumn column : {GapToUs, BehindUs}) {
            at(IndexOfCar(place.behind->Number, m_running))[column].marks = u"--"_qs;
            at(IndexOfCar(place.ahead->Number, m_running))[column].marks = u"+"_qs;
        }
    }

    const TRunningOrderArray &m_running;
    const TRunningOrderArray &m_frozen;
    const OrderTextOptions &m_options;
    const TRunningOrderArray &m_beside = m_options.blendOrder ? *m_options.blendOrder : m_frozen;
    const TSessionInfo &m_session = ShownSession();
    const double m_second = unitsPerSecond(m_session);
    std::vector<OrderRow> m_rows;
};

} // namespace

std::vector<OrderRow> orderTexts(const TRunningOrderArray &running,
                                 const TRunningOrderArray &frozen, const OrderTextOptions &options)
{
    return OrderWriter(running, frozen, options).write();
}
