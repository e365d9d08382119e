#include "BestSplits.h"

#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Model.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Projection.h"
#include "ResultsWriters.h"
#include "Rivals.h"
#include "SectionTimes.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

#include <cmath>

namespace {

qint64 timeOf(const TLapTimes &lap)
{
    return HasTime(lap.LapTime) ? lap.LapTime : 0;
}

/// As time, or as speed over a distance; empty without a time.
QString timeOrSpeed(qint64 time, double miles)
{
    if (time <= 0)
        return {};
    return miles > 0 ? liveSpeed(resultsSpeed(miles, time, ShownSession())) : liveTime(time);
}

QString difference(qint64 time, qint64 reference, double miles)
{
    if (miles <= 0)
        return liveTime(time - reference);
    return liveSpeed(resultsSpeed(miles, time, ShownSession())
                     - resultsSpeed(miles, reference, ShownSession()));
}

QString lapNumber(qint64 lap)
{
    return lap > 0 ? QString::number(lap) : QString();
}

QString nameOf(const TCompetitorInfo &car)
{
    const bool isUsable = !car.LastName.isEmpty() && !car.LastName.contains(u'/');
    return isUsable ? car.LastName : (car.FirstName + u' ' + car.LastName).trimmed();
}

/// Where a lap loses most; sections without a loss are green.
void colorLoss(CellLook &look, int rank, qint64 loss)
{
    if (rank < 1 || loss == 0)
        return;
    look.background = loss < 0 ? ColorDeltaG
        : rank == 1            ? ColorDeltaR1
        : rank == 2            ? ColorDeltaR2
        : rank == 3            ? ColorDeltaR3
                               : ColorDeltaR;
    look.text = CellLook::Unset;
}

} // namespace

BestSplits::BestSplits(const SplitsOptions &options, const GridOptions &grid)
    : m_options(options), m_team(TeamCarRecord())
{
    findLaps();
    CompareLapSections(m_optimalDelta, m_team.OptimalLap, *m_optimal, RankSectionsByRatio);
    CompareLapSections(m_bestDelta, m_team.BestLap, *m_best, RankSectionsByRatio);

    const TCompetitorInfo *team = m_team.Number.isEmpty() ? nullptr : &m_team;
    const TCompetitorInfo *cars[RowCount] = {};
    cars[Optimal] = options.vsSessionOptimal ? nullptr : m_reference;
    cars[Best] = m_reference;
    cars[TeamOptimal] = cars[TeamBest] = cars[Live] = team;
    for (int row = Optimal; row < RowCount; ++row)
        m_looks[size_t(row)] = gridRowLook(cars[row], row, grid);
    const Row compared = options.reference == LiveOptions::BestSplits ? Optimal : Best;
    m_looks[compared].look.background = ColorSessionBest;
}

/// The laps to be beaten: of the fastest car, or of the fastest in the team car's class, but never
/// our own.
void BestSplits::findLaps()
{
    m_reference = carToBeat(m_team, fastestFirst());
    const bool isOwn = !m_options.vsSessionOptimal && m_reference;
    m_optimal = isOwn ? &m_reference->OptimalLap : &optimalLapFor(m_team);
    static const TLapTimes none;
    m_best = m_reference ? &m_reference->BestLap : &none;
}

QString BestSplits::title(const LiveColumn &column)
{
    switch (column.kind) {
    case LiveColumn::Name:
        return u"FASTEST"_qs;
    case LiveColumn::ToP1:
        return u"P1 Time"_qs;
    case LiveColumn::ToP6:
        return u"P6 Time"_qs;
    case LiveColumn::Gap:
        return QString::number(DiffThreshold * 100) + u'%';
    default:
        return shownTitle(column.title);
    }
}

BestSplits::Cells BestSplits::column(const LiveColumn &column) const
{
    const bool isName = column.kind == LiveColumn::Name;
    const bool isIdentity =
        isName || column.kind == LiveColumn::Position || column.kind == LiveColumn::Number;
    Cells cells;
    cells[Title] = {title(column), titleLook()};
    for (int row = Optimal; row < RowCount; ++row) {
        const RowLook &look = m_looks[size_t(row)];
        cells[size_t(row)].look = isIdentity ? identityLook(column.title, look) : look.look;
        cells[size_t(row)].look.alignment = isName ? Qt::AlignLeft : Qt::AlignRight;
    }
    switch (column.kind) {
    case LiveColumn::Section:
        writeSection(cells, column);
        break;
    case LiveColumn::SectionDelta:
        writeOrigin(cells, column);
        break;
    case LiveColumn::LastLap:
    case LiveColumn::BestLap:
    case LiveColumn::Projected:
        writeLap(cells, column);
        break;
    case LiveColumn::Name:
        writeNames(cells);
        break;
    default:
        writeNumbers(cells, column);
    }
    return cells;
}

// Times

void BestSplits::writeTimes(Cells &cells, const Times &times) const
{
    const auto team = [&](qint64 time, qint64 reference) {
        if (!m_options.asDifferences)
            return timeOrSpeed(time, times.miles);
        const bool isOther = time > 0 && reference > 0 && time != reference;
        return isOther ? difference(time, reference, times.miles) : QString();
    };
    cells[Optimal].text = timeOrSpeed(times.optimal, times.miles);
    cells[TeamOptimal].text = team(times.teamOptimal, times.optimal);
    cells[Best].text = timeOrSpeed(times.best, times.miles);
    cells[TeamBest].text = team(times.teamBest, times.best);
    cells[Live].text = timeOrSpeed(times.live, times.miles);
}

/// "2 (40%)": the second largest loss, and its share in that of the whole lap.
QString BestSplits::rank(int rank, qint64 loss, qint64 lapLoss) const
{
    if (rank < 1 || loss <= 0)
        return {};
    if (!m_options.withLossShare || lapLoss <= 0)
        return QString::number(rank);
    return u"%1 (%2%)"_qs.arg(rank).arg(std::lround(100.0 * double(loss) / double(lapLoss)));
}

/// The split of the lap in progress; that of the lap before stays for a quarter of a lap.
qint64 BestSplits::liveSplit(int section) const
{
    if (const TSectionTimes *split = shownSection(m_team, m_team.Laps + 1, section))
        return split->SectionTime;
    const TSectionTimes *split = shownSection(m_team, m_team.Laps, section);
    const double elapsed = ShownSession().ElapsedSeconds * unitsPerSecond(ShownSession());
    const bool isFresh = split && double(split->ElapsedTime + m_team.LastLapTime / 4) > elapsed;
    return isFresh ? split->SectionTime : 0;
}

/// The team car is compared where it has been in this lap.
void BestSplits::writeSection(Cells &cells, const LiveColumn &column) const
{
    const int section = column.section;
    Times times;
    times.optimal = sectionTime(*m_optimal, section);
    times.best = sectionTime(*m_best, section);
    times.live = liveSplit(section);
    times.miles = column.asSpeed ? TrackRecord.Sections[section].Length : 0;
    if (times.live == 0)
        return writeTimes(cells, times);
    times.teamOptimal = sectionTime(m_team.OptimalLap, section);
    times.teamBest = sectionTime(m_team.BestLap, section);
    writeTimes(cells, times);

    const auto writeLoss = [&](const TLapTimes &delta, Row time, Row place) {
        const TSectionTimes &loss = delta.SectionTimes[section];
        cells[place].text = rank(loss.TrackPosition, loss.SectionTime, delta.LapTime);
        colorLoss(cells[time].look, loss.TrackPosition, loss.SectionTime);
        if (!cells[place].text.isEmpty())
            cells[place].look.background = cells[time].look.background;
    };
    writeLoss(m_optimalDelta, TeamOptimal, OptimalRank);
    writeLoss(m_bestDelta, TeamBest, BestRank);

    const qint64 reference = m_options.reference == LiveOptions::P1Lap ? times.best
        : m_options.reference == LiveOptions::BestSplits               ? times.optimal
                                                                       : times.teamBest;
    if (reference <= 0)
        return;
    cells[Live].text = difference(times.live, reference, times.miles);
    if (times.live < reference)
        cells[Live].look.background = Lime;
}

/// Beside the times: who drove the best sections, and in which lap.
void BestSplits::writeOrigin(Cells &cells, const LiveColumn &column) const
{
    const int section = column.section;
    const double miles = column.asSpeed ? TrackRecord.Sections[section].Length : 0;
    const auto slower = [=](const TLapTimes &team, const TLapTimes &lap) {
        const qint64 own = sectionTime(team, section), other = sectionTime(lap, section);
        return own > 0 && other > 0 ? difference(own, other, miles) : QString();
    };
    const auto lapOf = [=](const TLapTimes &lap) {
        return u'L' + QString::number(lap.SectionTimes[section].Lap);
    };
    if (sectionTime(*m_optimal, section) > 0) {
        const QString lap = lapOf(*m_optimal);
        cells[Optimal].text = m_options.vsSessionOptimal
            ? u"#%1 - %2"_qs.arg(m_optimal->SectionTimes[section].Section, lap)
            : lap;
    }
    if (sectionTime(m_team.OptimalLap, section) > 0)
        cells[OptimalRank].text = lapOf(m_team.OptimalLap);
    cells[TeamOptimal].text = slower(m_team.OptimalLap, *m_optimal);
    cells[TeamBest].text = slower(m_team.BestLap, *m_best);
}

void BestSplits::writeLap(Cells &cells, const LiveColumn &column) const
{
    Times times{timeOf(*m_optimal), timeOf(*m_best), timeOf(m_team.OptimalLap),
                timeOf(m_team.BestLap)};
    times.live = column.kind == LiveColumn::LastLap ? m_team.LastLapTime
        : column.kind == LiveColumn::BestLap        ? m_team.BestLapTime
                                                    : projectedLapTime(m_team);
    times.live = HasTime(times.live) ? times.live : 0;
    times.miles = column.asSpeed ? ShownSession().TrackLength : 0;
    writeTimes(cells, times);
    if (column.kind == LiveColumn::BestLap)
        return;
    const auto place = [this](TLapTimes TCompetitorInfo::*lap) {
        return lapNumber(rankedLap(m_team, lap).Position);
    };
    if (times.teamOptimal > 0)
        cells[OptimalRank].text = place(&TCompetitorInfo::OptimalLap);
    if (times.teamBest > 0)
        cells[BestRank].text = place(&TCompetitorInfo::BestLap);
}

// Names and numbers

void BestSplits::writeNames(Cells &cells) const
{
    const auto driverOfBestLap = [](const TCompetitorInfo &car) { // who may not be driving now
        const QString &driver = car.BestLap.Driver;
        return driver.isEmpty() ? nameOf(car) : driver;
    };
    const bool isOwn = m_reference && !m_options.vsSessionOptimal;
    cells[Optimal].text = isOwn ? nameOf(*m_reference) : u"OPTIMAL LAP"_qs;
    cells[Best].text = m_reference ? driverOfBestLap(*m_reference) : u"BEST LAP"_qs;
    cells[OptimalRank].text = cells[BestRank].text =
        m_options.withLossShare ? u"Rank (% Loss)"_qs : u"Rank"_qs;
    cells[TeamOptimal].text = cells[Live].text = nameOf(m_team);
    cells[TeamBest].text = driverOfBestLap(m_team);
}

void BestSplits::writeNumbers(Cells &cells, const LiveColumn &column) const
{
    switch (column.kind) {
    case LiveColumn::Position:
        for (const Row row : {Optimal, TeamOptimal, OptimalRank})
            cells[row].text = u"SPL"_qs;
        for (const Row row : {Best, TeamBest, BestRank})
            cells[row].text = u"FL"_qs;
        cells[Live].text = lapNumber(m_team.Position);
        break;
    case LiveColumn::Number:
        if (m_reference)
            cells[Best].text = m_reference->Number;
        if (m_reference && !m_options.vsSessionOptimal)
            cells[Optimal].text = m_reference->Number;
        cells[TeamOptimal].text = cells[TeamBest].text = cells[Live].text = m_team.Number;
        break;
    case LiveColumn::Lap:
    case LiveColumn::BestLapNumber:
        cells[Best].text = m_reference ? lapNumber(m_reference->BestLapNumber) : QString();
        cells[TeamBest].text = lapNumber(m_team.BestLapNumber);
        if (column.kind == LiveColumn::BestLapNumber)
            cells[Live].text = lapNumber(m_team.BestLapNumber);
        else if (!m_team.Number.isEmpty())
            cells[Live].text = lapNumber(m_team.Laps + 1);
        break;
    case LiveColumn::ProjectedPosition:
        if (m_team.TrackProgressPosition > 0 && m_team.TrackProgressPosition < m_team.Position)
            cells[Live].text =
                u'+' + QString::number(m_team.Position - m_team.TrackProgressPosition);
        break;
    default:
        writeComparison(cells, column);
    }
}

void BestSplits::writeComparison(Cells &cells, const LiveColumn &column) const
{
    const qint64 best = timeOf(*m_best);
    const qint64 own = timeOf(m_team.BestLap);
    const qint64 projected = projectedLapTime(m_team);
    qint64 reference = 0;
    if (column.kind == LiveColumn::Gap && m_reference && best > 0) { // what still counts
        cells[Best].text = liveTime(roundToInt(double(best) * DiffThreshold));
        cells[TeamBest].text = liveTime(roundToInt(double(best) * (DiffThreshold - 1)));
    } else if (column.kind == LiveColumn::ToP1) {
        cells[Optimal].text = timeOrSpeed(timeOf(*m_optimal), 0);
        cells[Best].text = timeOrSpeed(best, 0);
        reference = best;
    } else if (column.kind == LiveColumn::ToOwnBest) {
        reference = own;
    }
    if (projected <= 0 || reference <= 0)
        return;
    const qint64 difference = projected - reference;
    const bool asPercentage = column.kind == LiveColumn::ToOwnBest && m_options.fltAsPercentage;
    cells[Live].text = asPercentage ? fixedText(double(difference) / double(own) * 100, 7, 2) + u'%'
                                    : liveTime(difference);
    if (difference < 0)
        cells[Live].look.background = Lime;
}
