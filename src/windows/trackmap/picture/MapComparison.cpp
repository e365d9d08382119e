#include "MapComparison.h"

#include "Derived.h"
#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "Rivals.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

namespace {

QString decimals(double value, int most)
{
    return fixedText(value, 12, std::clamp(ReportsDigits, 0, most));
}

double seconds(qint64 time)
{
    return double(time) / unitsPerSecond();
}

QString timeText(qint64 time)
{
    return fixedText(seconds(time), 12, ShownSession().Decimals);
}

QString lapText(const TLapTimes &lap)
{
    return HasTime(lap.LapTime) ? timeText(lap.LapTime) : u"-"_qs;
}

QString lapSpeedText(const TLapTimes &lap)
{
    const TSessionInfo &session = ShownSession();
    return fixedText(resultsSpeed(TrackRecord.TrackLength, lap.LapTime, session), 12,
                     session.Decimals)
        + (session.MetricUnits ? u"Kph"_qs : u"mph"_qs);
}

double speedIn(const TLapTimes &lap, int section)
{
    return resultsSpeed(TrackRecord.Sections[section].Length, sectionTime(lap, section),
                        ShownSession());
}

int rankIn(const TLapTimes &lap, int section)
{
    return sectionTime(lap, section) > 0 ? lap.SectionTimes[section].TrackPosition : 0;
}

bool isComplete(const TLapTimes &lap)
{
    return HasTime(lap.LapTime) && !lap.SectionTimes.isEmpty();
}

/// What the team car's lap is held against.
struct Reference
{
    const TLapTimes *lap = nullptr;
    QString name;
    bool namesItsPlace = false; ///< "P1 - ...": a page says it as the caption does
};

/// "P1", unless our car leads and is compared with the next one.
QString placeOf(const TCompetitorInfo &car)
{
    const bool isInClass = comparedClass(car) >= 0 && car.ClassPosition > 0;
    return u'P' + QString::number(isInClass ? car.ClassPosition : car.Position);
}

Reference bestLapReference(const MapMenu &)
{
    if (const TCompetitorInfo *car = carToBeat(TeamCarRecord(), fastestFirst()))
        return {&car->BestLap, u"Car #"_qs + car->Number};
    return {&SessionOptimalLap, u"Optimal Lap"_qs};
}

Reference bestSplitsReference(const MapMenu &menu)
{
    const TCompetitorInfo *car = carToBeat(TeamCarRecord(), DisplayOrder());
    if (menu.mnuVsP1.isChecked() && car && isComplete(car->OptimalLap))
        return {&car->OptimalLap, placeOf(*car) + u" - #"_qs + car->Number, true};
    const TLapTimes &lap = optimalLapFor(TeamCarRecord());
    return {isComplete(lap) ? &lap : nullptr, u"Optimal Lap"_qs};
}

Reference rollingLapReference(const MapMenu &)
{
    const TCompetitorInfo *car = carToBeat(TeamCarRecord(), DisplayOrder());
    if (!car || !isComplete(car->BestRollingLapRecord))
        return {};
    return {&car->BestRollingLapRecord, placeOf(*car) + u" - Car #"_qs + car->Number, true};
}

struct DisplayType
{
    MenuItem MapMenu::*item;
    TLapTimes TCompetitorInfo::*record;
    Reference (*reference)(const MapMenu &);
    const char16_t *name, *pageName;
};
constexpr DisplayType DisplayTypes[] = {
    {&MapMenu::mnuDisplayTypeVsBestLap, &TCompetitorInfo::BestLap, bestLapReference,
     u"Best LapTimes", u"Best Lap Comparison"},
    {&MapMenu::mnuDisplayTypeVsBestSplits, &TCompetitorInfo::OptimalLap, bestSplitsReference,
     u"Best Splits", u"Best Splits Comparison"},
    {&MapMenu::mnuDisplayTypeVsBestRollingLap, &TCompetitorInfo::BestRollingLapRecord,
     rollingLapReference, u"Best Rolling Lap", u"Best Rolling Lap Comparison"},
};

LapComparison titled(const QString &caption, const QString &shortCaption)
{
    LapComparison laps;
    laps.caption = laps.pageTitle = caption;
    laps.shortCaption = shortCaption;
    return laps;
}

void compare(LapComparison &laps, const TLapTimes &lapA, const TLapTimes &lapB)
{
    laps.isValid = true;
    laps.lapA = lapA;
    laps.lapB = lapB;
    CompareLapSections(laps.delta, lapA, lapB, RankSectionsByRatio);
}

LapComparison compareCar(const DisplayType &type, const TCompetitorInfo &car,
                         const Reference &reference, bool inSpeeds)
{
    const QString name = QString::fromUtf16(type.name);
    if (car.Number.isEmpty())
        return titled(name + u": no team car is chosen."_qs, name);
    const TLapTimes &lap = car.*type.record;
    if (!isComplete(lap) || !reference.lap)
        return titled(u"%1: Car #%2 data not available."_qs.arg(name, car.Number), name);

    const auto title = [&](const QString &what, const QString &against, auto text) {
        return u"%1: Car #%2 (%3) %4 (%5)"_qs.arg(what, car.Number, text(lap), against,
                                                  text(*reference.lap));
    };
    LapComparison laps = titled(title(name, u"vs. "_qs + reference.name, lapText), name);
    if (!reference.namesItsPlace)
        laps.pageTitle =
            title(QString::fromUtf16(type.pageName), u"Vs. "_qs + reference.name, lapText);
    if (inSpeeds) {
        const QString speeds = u"Best Lap Speeds"_qs;
        const bool isOptimal = reference.lap == &SessionOptimalLap;
        laps.caption =
            title(speeds, u"vs. "_qs + reference.name + (isOptimal ? u" Speed"_qs : QString()),
                  lapSpeedText);
        laps.shortCaption = isOptimal ? speeds : name;
    }
    compare(laps, lap, *reference.lap);
    return laps;
}

const TLapTimes *chosenLap(const QString &number, const QString &choice)
{
    const TCompetitorInfo *leader =
        number == u"P1" || number == u"X" ? leaderOf(DisplayOrder()) : nullptr;
    const TCompetitorInfo *car = leader ? leader : shownCar(number);
    if (!car)
        return nullptr;
    if (choice == u"BL")
        return &car->BestLap;
    if (choice == u"OPT")
        return number == u"X" ? &SessionOptimalLap : &car->OptimalLap;
    if (choice == u"RL")
        return &car->BestRollingLapRecord;
    const int lap = choice.toInt();
    const bool isStillToCome = ReplayState.Active && lap > car->Laps;
    return lap >= 1 && car->LapList.has(lap) && !isStillToCome ? &car->LapList[lap] : nullptr;
}

LapComparison compareTwoLaps(const ComparedCars &cars)
{
    const TLapTimes *first = chosenLap(cars.RegNr1, cars.CompareLap1);
    const TLapTimes *second = chosenLap(cars.RegNr2, cars.CompareLap2);
    const auto text = [](const QString &number, const TLapTimes *lap) {
        return u"Car #%1 Lap %2 (%3)"_qs.arg(number, QString::number(lap ? lap->LapNumber : 0),
                                             lap ? lapText(*lap) : u"-"_qs);
    };
    LapComparison laps = titled(
        u"Compare 2 Laps: %1 vs. %2"_qs.arg(text(cars.RegNr1, first), text(cars.RegNr2, second)),
        u"Compare Map"_qs);
    if (first && second)
        compare(laps, *first, *second);
    return laps;
}

} // namespace

QStringList invalidCars(const ComparedCars &cars)
{
    QStringList messages;
    for (const auto &[place, number] : {std::pair(u'1', cars.RegNr1), {u'2', cars.RegNr2}})
        if (!shownCar(number))
            messages += u"Car #%1:%2 not valid for comparison"_qs.arg(QChar(place), number);
    return messages;
}

LapComparison chooseComparison(const MapMenu &menu, const ComparedCars &cars)
{
    Ensure(Derived::SectionRanks);
    if (menu.mnuCompare2Laps.isChecked())
        return compareTwoLaps(cars);
    for (const DisplayType &type : DisplayTypes) {
        if (!(menu.*type.item).isChecked())
            continue;
        if (!menu.mnuCompare2Cars.isChecked()) {
            const bool inSpeeds =
                menu.mnuShowSpeed.isChecked() && type.record == &TCompetitorInfo::BestLap;
            LapComparison laps = compareCar(type, TeamCarRecord(), type.reference(menu), inSpeeds);
            if (laps.isValid)
                laps.lapA = rankedLap(TeamCarRecord(), type.record);
            return laps;
        }
        if (const QStringList messages = invalidCars(cars); !messages.isEmpty())
            return titled(messages.join(u", "), QString::fromUtf16(type.name));
        const Reference other{&(shownCar(cars.RegNr2)->*type.record), u"Car #"_qs + cars.RegNr2};
        return compareCar(type, *shownCar(cars.RegNr1), other, false);
    }
    return {};
}

LapSummary summarize(const MapMenu &menu)
{
    LapSummary summary;
    if (!HasTime(SessionOptimalLap.LapTime))
        return summary;
    Ensure(Derived::SectionRanks);
    const bool ofSplits = menu.mnuDisplayTypeVsBestSplits.isChecked();
    std::vector<TLapTimes> &rows = summary.rows;
    const auto add = [&](const TCompetitorInfo *car) {
        if (car)
            rows.emplace_back(ofSplits ? car->OptimalLap : car->BestLap).Driver = car->Number;
    };
    rows.emplace_back(SessionOptimalLap).Driver = u"Optimal"_qs;
    add(carToBeat(TeamCarRecord(), fastestFirst(), false));
    for (const QString &number : teamCarNumbers())
        add(shownCar(number));

    summary.caption = rows.size() == 1 ? u"Summary"_qs
        : ofSplits || rows.size() == 2 ? u"Summary vs Best Splits"_qs
                                       : u"Summary vs Best Lap"_qs;
    summary.reference = !ofSplits && rows.size() > 2 ? 1 : 0; // as the caption says
    for (const TLapTimes &row : rows) {
        CompareLapSections(summary.deltas.emplace_back(), row, rows[summary.reference], false);
        CompareLapSections(summary.trapDeltas.emplace_back(), row, rows[0], false);
    }
    if (rows.size() > 2)
        CompareLapSections(summary.delta, rows[2], rows[ofSplits ? 0 : 1], false);
    else if (rows.size() == 2)
        CompareLapSections(summary.delta, rows[1], rows[0], false);
    return summary;
}

size_t comparisonFingerprint(const MapMenu &menu, const ComparedCars &cars)
{
    const LapComparison laps = chooseComparison(menu, cars);
    std::vector<TLapTimes> shown;
    if (menu.mnuDisplayTypeSummary.isChecked())
        shown = summarize(menu).rows;
    shown.insert(shown.end(), {laps.lapA, laps.lapB});
    size_t hash = qHash(laps.caption);
    for (const TLapTimes &lap : shown) {
        hash = qHash(lap.Driver, hash);
        for (const TSectionTimes &time : lap.SectionTimes)
            hash = qHashMulti(hash, time.Section, time.SectionTime, time.TrackPosition);
    }
    return hash;
}

Color deltaColor(const TLapTimes &delta, int section)
{
    if (delta.SectionTimes[section].SectionTime <= 0)
        return ColorDeltaG;
    const Color worst[] = {ColorDeltaR1, ColorDeltaR2, ColorDeltaR3};
    const int rank = delta.SectionTimes[section].TrackPosition;
    return rank >= 1 && rank <= 3 ? worst[rank - 1] : ColorDeltaR;
}

QString sectionCaption(int section)
{
    const TSectionData &data = TrackRecord.Sections[section];
    return UseAlternateSectionNames && !data.Alias.isEmpty() ? data.Alias : data.Name;
}

QStringList deltaLabel(const LapComparison &laps, int section, bool isTrap, const MapMenu &menu)
{
    QString name = sectionCaption(section);
    if (const int rank = rankIn(laps.lapA, section); rank > 0 && !isTrap)
        name += u" [%1]"_qs.arg(rank);
    const qint32 timeA = sectionTime(laps.lapA, section);
    const qint32 timeB = sectionTime(laps.lapB, section);
    if (timeA == 0 || timeB == 0 || (isTrap && speedIn(laps.lapA, section) <= 0))
        return {name};

    const int digits = ShownSession().Decimals;
    const double faster = speedIn(laps.lapA, section) - speedIn(laps.lapB, section);
    QString figure = isTrap             ? decimals(faster, digits)
        : menu.mnuShowSpeed.isChecked() ? decimals(faster, 3)
                                        : decimals(seconds(timeA - timeB), digits);
    const auto percentOf = [&](qint64 whole) {
        return decimals(100.0 * (timeB - timeA) / double(whole), 2) + u'%';
    };
    if (menu.mnuHidePercent.isChecked())
        return {name, figure};
    if (isTrap)
        return {name, figure + u'/' + percentOf(timeB)};
    if (laps.delta.LapTime > 0)
        figure += u'/' + percentOf(laps.delta.LapTime);
    return {name + u' ' + percentOf(timeB), figure};
}

QStringList summaryCells(const LapSummary &summary, size_t row, int section, bool isTrap,
                         const MapMenu &menu)
{
    const TLapTimes &lap = summary.rows[row];
    const qint32 time = sectionTime(lap, section);
    if (time == 0)
        return {lap.Driver, {}, {}};
    QString name = lap.Driver;
    if (const TCompetitorInfo *holder =
            row == 0 ? shownCar(lap.SectionTimes[section].Section) : nullptr)
        name = holder->LastName;
    const int rank = row > 0 ? rankIn(lap, section) : 0;
    const bool isOwn = row == 0 || (row == 1 && !menu.mnuDisplayTypeVsBestSplits.isChecked());
    if (!isOwn && sectionTime(summary.rows[isTrap ? 0 : summary.reference], section) == 0)
        return {name, {}, {}}; // its whole time would stand there as a loss
    const QString figure = isTrap
        ? decimals(speedIn(lap, section) - (isOwn ? 0 : speedIn(summary.rows[0], section)), 3)
        : timeText(isOwn ? time : summary.deltas[row].SectionTimes[section].SectionTime);
    return {name, rank > 0 ? QString::number(rank) : QString(), figure};
}
