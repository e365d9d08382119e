#include "ClassRanks.h"

#include "CompetitorIndexes.h"
#include "Derived.h"
#include "DisplayView.h"
#include "LapStatistics.h"
#include "Limits.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RaceGap.h"
#include "Registry.h"
#include "RunningOrders.h"

namespace {

QString timeText(qint64 time, bool compact)
{
    return SessionTimeText(time, std::min(TimeDecimals, ShownSession().Decimals), compact);
}

/// Of a car behind another one in its class.
QString classGapText(const RaceGap &gap)
{
    const QString text = raceGapText(gap, std::min(TimeDecimals, ShownSession().Decimals));
    return gap.laps > 0 || text.isEmpty() ? text : u'+' + text;
}

/// Outside races, behind another car of the class.
QString timeGapText(qint64 gap)
{
    const QString text = timeText(gap, true);
    return gap < 0 ? text : u'+' + text; // a place may be due to more than the time
}

/// Whom nobody leads in its class shows its laps, or what its place goes by.
QString leaderText(const TCompetitorInfo &car)
{
    if (isRace())
        return u'<' + QString::number(car.Laps) + u'>';
    const qint64 time = RankedTime(car);
    return time > 0 ? u'<' + timeText(time, ShowMinutes) + u'>' : QString();
}

/// Makes the class list reach the car's class, under its name.
void completeClassList(const TCompetitorInfo &car)
{
    if (car.ClassIndex < 0 || car.ClassIndex >= Limits::Classes)
        return;
    while (ClassList.size() <= car.ClassIndex) {
        TClassLeader &entry = ClassList.append();
        entry.LeaderIndex = -1;
        entry.BestSectionsLap.SectionTimes.resize(TrackRecord.Sections.size());
    }
    TClassLeader &entry = ClassList[car.ClassIndex];
    if (entry.Name.isEmpty() && !car.ClassName.isEmpty()) {
        entry.Name = car.ClassName;
        entry.LSPThreshold = GetClassLSPThreshold(car.ClassName);
    }
}

/// Anew: the timekeepers may have struck one.
void findBestLapsOfClasses()
{
    for (TClassLeader &group : ClassList)
        group.BestLapTime = 0;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (!ClassList.has(car.ClassIndex) || !HasTime(car.BestLapTime))
            continue;
        qint32 &best = ClassList[car.ClassIndex].BestLapTime;
        best = best == 0 ? qint32(car.BestLapTime) : std::min(best, qint32(car.BestLapTime));
    }
}

/// The next car of the same class ahead of a position in the running order; null when there is
/// none.
const TCompetitorInfo *nextAheadInClass(int position, int classIndex)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const TArrayOfScoreboard &order = DisplayOrder();
    for (int place = std::min(position, order.size()) - 1; place > 0; --place)
        if (cars.has(order[place].Index) && cars[order[place].Index].ClassIndex == classIndex)
            return &cars[order[place].Index];
    return nullptr;
}

void sortByNumber()
{
    std::vector<int> newIndexes(size_t(CompetitorList.size()));
    int place = 0;
    for (const int index : CarsInNumberOrder())
        newIndexes[size_t(index)] = place++;
    MoveCompetitors(newIndexes);
}

} // namespace

ClassPlaces::ClassPlaces() : m_gt(FindOrAddClass(u"GT"_qs, false)) {}

int ClassPlaces::next(const TCompetitorInfo &car)
{
    if (!ClassList.has(car.ClassIndex))
        return 0;
    m_cars.resize(size_t(ClassList.size()));
    if (m_gt >= 0 && car.ClassName == u"GTA")
        ++m_cars[size_t(m_gt)];
    return ++m_cars[size_t(car.ClassIndex)];
}

void UpdateClassPositions()
{
    ArrayOfCompetitors &cars = ChangeableCompetitors();
    for (TCompetitorInfo &car : cars) {
        car.ClassPosition = 0;
        completeClassList(car);
    }
    findBestLapsOfClasses();
    ClassPlaces places;
    std::vector<bool> hasLeader(size_t(ClassList.size()));
    for (const TScoreboard &entry : DisplayOrder()) {
        if (!cars.has(entry.Index))
            continue;
        TCompetitorInfo &car = cars[entry.Index];
        const int place = places.next(car);
        if (place == 0)
            continue;
        if (car.ClassPosition < 1)
            car.ClassPosition = place;
        TClassLeader &group = ClassList[car.ClassIndex];
        if (!hasLeader[size_t(car.ClassIndex)])
            group.LeaderIndex = entry.Index;
        hasLeader[size_t(car.ClassIndex)] = true;
    }
}

void UpdateClassLeaders()
{
    UpdateClassPositions();
    for (TCompetitorInfo &car : ChangeableCompetitors()) {
        if (car.ClassPosition < 1)
            continue;
        if (car.ClassPosition > 1) {
            car.ClassGapToLeaderText = FormatGapToClassLeader(car);
            car.ClassGapAheadText = FormatIntervalInClass(car);
            continue;
        }
        car.ClassLapsDown = 0;
        car.ClassGapToLeaderText = car.ClassGapAheadText = leaderText(car);
    }
}

QString FormatGapToClassLeader(TCompetitorInfo &Car)
{
    Car.ClassLapsDown = 0;
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const int index = ClassList.has(Car.ClassIndex) ? ClassList[Car.ClassIndex].LeaderIndex : -1;
    if (!cars.has(index) || cars[index].ClassIndex != Car.ClassIndex)
        return {};
    const TCompetitorInfo &leader = cars[index];
    if (!isRace()) {
        const qint64 own = RankedTime(Car), best = RankedTime(leader);
        if (own == 0)
            return {};
        return own == best || best == 0 ? timeText(own, true) : timeGapText(own - best);
    }
    const RaceGap gap = GapBehind(Car, leader);
    Car.ClassLapsDown = gap.laps;
    return classGapText(gap);
}

QString FormatIntervalInClass(const TCompetitorInfo &Car)
{
    if (Car.Position < 1)
        return {};
    const TCompetitorInfo *ahead = nextAheadInClass(Car.Position, Car.ClassIndex);
    if (!isRace()) {
        const qint64 own = RankedTime(Car), others = ahead ? RankedTime(*ahead) : 0;
        if (own == 0)
            return {};
        return others > 0 ? timeGapText(own - others) : timeText(own, true);
    }
    if (!ahead)
        return leaderText(Car);
    return classGapText(GapBehind(Car, *ahead));
}

void NoteLapsDownAtCaution()
{
    for (TCompetitorInfo &car : ChangeableCompetitors()) {
        if (car.TrackPosition < 1)
            continue;
        car.CautionLapsDown = car.ClassLapsDown;
        car.LappedAtCaution = car.ClassLapsDown != 0;
    }
}

void FormatIntervalAhead(TCompetitorInfo &Car)
{
    if (!isActive(Car) || Car.Location.LastTimeLineIndex >= TrackRecord.TimeLines.size()) {
        Car.GapOnTrackText.clear();
        return;
    }
    if (Car.GapOnTrack <= 0)
        return;
    const int decimals = std::min(LiveSectionsDigits, SessionRecord.Decimals);
    Car.GapOnTrackText = SessionTimeText(Car.GapOnTrack, decimals, true);
}

void TakeOrdersFromPositions()
{
    const LiveScope live;
    RemoveCompetitors([](const TCompetitorInfo &car) {
        const bool isNamed = !(car.FirstName + car.LastName).trimmed().isEmpty();
        return car.DisplayNumber.isEmpty() || (!isNamed && car.ClassName.isEmpty());
    });
    Ensure(Derived::BestTimes); // for the ranks
    for (int index = 0; index < CompetitorList.size(); ++index) {
        const TCompetitorInfo &car = CompetitorList[index];
        PutIntoOrder(LiveOrder, car.Position, index, car.Laps);
        completeClassList(car);
        if (car.OverallRank <= CompetitorList.size())
            PutIntoOrder(BestTimeOrder, car.OverallRank, index, car.Laps);
    }
    UpdateClassLeaders();
}

void UpdateClassRank()
{
    sortByNumber();
    TakeOrdersFromPositions();
}
