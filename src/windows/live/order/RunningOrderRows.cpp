#include "RunningOrderRows.h"

#include "CarFigures.h"
#include "Derived.h"
#include "Flags.h"
#include "LapStatistics.h"
#include "Road.h"
#include "RunningOrders.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "Stints.h"
#include "TextLiterals.h"

namespace {

QString driverText(const TCompetitorInfo &car, bool lastNameOnly)
{
    if (car.Driver.isEmpty())
        return lastNameOnly ? car.LastName : car.FirstName + u' ' + car.LastName;
    return lastNameOnly ? car.Driver.section(u' ', 1) : car.Driver;
}

/// Its place on the road while it leads the field of a race, else 1.
int safetyCarPlace()
{
    const TSessionInfo &session = ShownSession();
    if (!isRace(session) || !isFlag(session.TrackStatus, u"UY"))
        return 1;
    for (int place = TrackPositionOrder.size() - 1; place > 1; --place) {
        const TCompetitorInfo *car = carAtPlace(TrackPositionOrder, place);
        if (car && isSafetyCar(car->Number, car->ClassName) && isActive(*car))
            return place;
    }
    return 1;
}

class OrderBuilder
{
public:
    explicit OrderBuilder(const OrderOptions &options) : m_options(options) {}

    TRunningOrderArray build()
    {
        const int end = TrackPositionOrder.size();
        m_rows.reserve(end);
        walk(m_safetyCar, end, &OrderBuilder::behindSafetyCar);
        walk(1, m_safetyCar, &OrderBuilder::aheadOfSafetyCar);
        if (m_safetyCar > 1)
            walk(1, end, &OrderBuilder::notRunning);
        return m_rows;
    }

private:
    void walk(int from, int end, void (OrderBuilder::*take)(const TCompetitorInfo &))
    {
        for (int place = from; place < end; ++place) {
            const TCompetitorInfo *car = carAtPlace(TrackPositionOrder, place);
            if (!car)
                continue;
            const auto listed = m_rows.size();
            if (isChosen(*car))
                (this->*take)(*car);
            m_isApart |= m_rows.size() == listed;
        }
    }

    /// Without a safety car these are all cars.
    void behindSafetyCar(const TCompetitorInfo &car)
    {
        if (isOfficialCar(car) && isFlag(m_session.TrackStatus, u"G"))
            return;
        if (!isOfficialCar(car) && m_options.hideInactive && IsOverdue(car))
            return;
        if (m_safetyCar > 1 && !isActive(car))
            return;
        TRunningOrderDetail &row = listInField(car);
        const int leader =
            classLeaderPlace(car, m_options.liveRank ? TrackProgressClassList : ClassList);
        row.PassAround = leader >= 0 && (leader < m_safetyCar || car.TrackPosition < leader);
    }

    void aheadOfSafetyCar(const TCompetitorInfo &car)
    {
        if (isActive(car)) {
            const int leader = classLeaderPlace(car, ClassList);
            listInField(car).PassAround = leader < m_safetyCar && car.TrackPosition < leader;
        }
    }

    void notRunning(const TCompetitorInfo &car)
    {
        if (!isActive(car))
            list(car);
    }

    bool isChosen(const TCompetitorInfo &car) const
    {
        if (m_options.hiddenCars.contains(car.Number))
            return false;
        if (isOfficialCar(car))
            return !(m_options.excludeEmergencyCars && isEmergencyCar(car.Number));
        if (!m_onlyClass.isEmpty())
            return car.ClassName == m_onlyClass
                || (m_options.includeClassLeaders && car.ClassPosition == 1);
        return !m_options.showsClass || m_options.showsClass(car.ClassName);
    }

    /// On the road, while a race is under yellow; else -1.
    int classLeaderPlace(const TCompetitorInfo &car, const ArrayOfLeaders &classes) const
    {
        if (!isRace(m_session) || !isFlag(m_session.TrackStatus, u"Y")
            || !classes.has(car.ClassIndex))
            return -1;
        const TCompetitorInfo *leader = shownCar(classes[car.ClassIndex].LeaderIndex);
        return leader ? leader->TrackPosition : -1;
    }

    TRunningOrderDetail &listInField(const TCompetitorInfo &car)
    {
        TRunningOrderDetail &row = list(car);
        const TCompetitorInfo *ahead = std::exchange(m_listed, &car);
        const bool isApart = std::exchange(m_isApart, false);
        const bool isFiltered = !m_onlyClass.isEmpty() || !m_options.hiddenCars.isEmpty();
        if (!ahead) { // it follows the last one on the road, which may not be listed
            const TCompetitorInfo *last = shownCar(car.PriorCar);
            if (isApart || (last && !isChosen(*last)))
                row.Gap = 0;
        } else if ((isApart || isFiltered) && !isInPits(car)) {
            // A hidden car counts as stalled: it was between others, and is behind them now.
            row.Gap = qint32(roadGapAtLine(car, *ahead).value_or(isApart ? 0 : row.Gap));
        }
        row.LapsDownAtFreeze = car.CautionLapsDown;
        row.LappedAtFreeze = car.LappedAtCaution;
        return row;
    }

    TRunningOrderDetail &list(const TCompetitorInfo &car)
    {
        TRunningOrderDetail &row = m_rows.emplace_back();
        takeCrossing(row, car);
        row.Gap = qint32(gapToCarAhead(car));
        row.Driver = driverText(car, m_options.lastNameOnly);
        row.Laps = car.CurrentLap;
        // There is no live rank before the start, nor in a restored result.
        const bool isLive = m_options.liveRank && car.LiveProjectedPosition > 0;
        row.Position = isLive ? car.LiveProjectedPosition : car.Position;
        row.ClassPosition = isLive && car.TrackProgressClassPosition > 0
            ? car.TrackProgressClassPosition
            : car.ClassPosition;
        row.ClassName = car.ClassName;
        if (IsLastStopKnown(car))
            row.LapsSincePit = qint32(lapsSincePit(car));
        row.LapsDown = car.ClassLapsDown;
        if (HasTime(car.LastLapTime))
            row.LastLap = m_options.showSpeed ? inShownUnits(car.LastLapSpeed, m_session)
                                              : double(car.LastLapTime) / unitsPerSecond(m_session);
        return row;
    }

    const OrderOptions &m_options;
    const TSessionInfo &m_session = ShownSession();
    /// Empty: others are listed, too.
    const QString m_onlyClass =
        m_options.excludeOtherClasses ? TeamCarRecord().ClassName : QString();
    const int m_safetyCar = safetyCarPlace();
    TRunningOrderArray m_rows{1};
    const TCompetitorInfo *m_listed = nullptr; ///< the latest car of the field
    bool m_isApart = false; ///< a car behind that one was left out
};

} // namespace

int IndexOfCar(const QString &number, const TRunningOrderArray &order)
{
    const auto row = std::ranges::find(order, number, &TRunningOrderDetail::Number);
    return number.isEmpty() || row == order.end() ? -1 : int(row - order.begin());
}

int safetyOffset(const TRunningOrderArray &order)
{
    return order.size() > 1 && isSafetyCar(order[1].Number, order[1].ClassName) ? 1 : 0;
}

void takeCrossing(TRunningOrderDetail &row, const TCompetitorInfo &car)
{
    row.Number = car.Number;
    row.Gap = car.GapOnTrack;
    row.LineName = car.Location.LastTimeLine;
    row.LineElapsed = car.Location.LastCrossingTime;
    row.TrackStatus = car.Location.CrossingTrackStatus;
    row.State = isActive(car) ? u"T"_qs : u"P"_qs;
}

TRunningOrderArray buildRunningOrder(const OrderOptions &options,
                                     const TRunningOrderArray &reference)
{
    for (const Derived what :
         {Derived::TrackAndPitOrders, Derived::TrackProgress, Derived::ClassLeaders})
        Ensure(what);
    TRunningOrderArray rows = OrderBuilder(options).build();
    const int offset = safetyOffset(rows);
    for (int row = 1; row < rows.size(); ++row) {
        if (const int former = IndexOfCar(rows[row].Number, reference); former > 0)
            rows[row].PositionChange = row - former - offset;
    }
    return rows;
}

QString lastCarCaption()
{
    QStringList parts;
    if (const TCompetitorInfo *first = shownCar(ShownSession().FirstFinisher))
        parts += u"First Car Checker: "_qs + first->Number;
    if (const TCompetitorInfo *last = shownCar(FindLastRunningCar()))
        parts += u"Last Car On Lap: "_qs + last->Number;
    return parts.isEmpty() ? u"Running Order"_qs : parts.join(u' ');
}
