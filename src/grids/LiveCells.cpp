#include "LiveCells.h"

#include "CarFigures.h"
#include "CarFilter.h"
#include "DateTimes.h"
#include "DisplaySettings.h"
#include "Fuel.h"
#include "Laps.h"
#include "Model.h"
#include "ModelSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Registry.h"
#include "ResultsWriters.h"
#include "Rivals.h"
#include "Road.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "Vocabulary.h"

namespace {

constexpr Color DarkRed = 0x00008B; ///< can be read on green and on yellow
constexpr Color LightBlue = 15130800;

/// The last lap stays for a moment after the line.
bool isHeld(const TCompetitorInfo &car, qint64 elapsed)
{
    const double held = HoldTime * double(timeUnits(1));
    return held > 0 && held < double(elapsed)
        && double(endOfLatestLap(car)) + held > double(elapsed) && HasTime(car.LastLapTime);
}

/// Empty without a time.
QString lapText(qint64 time, bool asSpeed, int laps = 1)
{
    if (!HasTime(time))
        return {};
    const TSessionInfo &session = ShownSession();
    return asSpeed && session.TrackLength > 0
        ? liveSpeed(resultsSpeed(session.TrackLength * laps, time, session))
        : liveTime(time);
}

/// As the session has it, unless somebody else is ahead by now.
QString gapText(const TCompetitorInfo &car)
{
    const qint64 gap = gapToCarAhead(car);
    if (gap == car.GapOnTrack)
        return car.GapOnTrackText;
    const int decimals = std::min(LiveSectionsDigits, ShownSession().Decimals);
    return gap > 0 ? SessionTimeText(gap, decimals, true) : QString();
}

QString count(qint64 number)
{
    return number > 0 ? QString::number(number) : QString();
}

CellView identity(const LiveColumn &column, const RowLook &row)
{
    const TCompetitorInfo &car = *row.car;
    CellView cell{{}, identityLook(column.title, row)};
    cell.look.alignment = Qt::AlignRight;
    if (column.kind == LiveColumn::Position) {
        cell.text = QString::number(car.Position);
    } else if (column.kind == LiveColumn::Number) {
        cell.text = car.Number;
        if (isFlag(ShownSession().TrackStatus, u"CK") && hasFinished(car)) {
            cell.look.background = Black; // the session is over for it
            cell.look.text = White;
        }
    } else {
        const bool isUsable = !car.LastName.trimmed().isEmpty() && !car.LastName.contains(u'/');
        cell.text = isUsable ? car.LastName : car.Driver;
        cell.look.alignment = Qt::AlignLeft;
    }
    return cell;
}

/// Who leads the list stands out, and cars that are a lap down on it.
CellView raceCell(const QString &text, const CellLook &look, const TCompetitorInfo &car,
                  const ListedCars &listed)
{
    CellView cell{text, look};
    cell.look.alignment = Qt::AlignRight;
    if (listed.of(car).isFirst)
        cell.look.background = LightBlue;
    else if (lapsToLeader(car, ShownSession(), listed) > 0)
        cell.look.background = ColorLappedCar;
    return cell;
}

/// Its fuel lasts for the lap under way at most, and the race for longer.
bool mustPit(const TCompetitorInfo &car)
{
    if (!isRace(ShownSession()) || !isActive(car))
        return false;
    const int lap = NextPitLap(car);
    const std::optional<qint32> toGo = lapsToGo(car, ShownSession());
    return lap > car.LastPitLap && lap <= car.Laps + 1 && (!toGo || lap < car.Laps + *toGo);
}

} // namespace

QString liveTime(qint64 time)
{
    return resultsTime(time, ShownSession(), LiveSectionsDigits);
}

QString liveSpeed(double speed)
{
    return speedText(speed, LiveSectionsDigits);
}

LiveCells::LiveCells(const LiveOptions &options)
    : m_options(options),
      m_p6(carAtPlace(DisplayOrder(), 6)),
      m_elapsed(roundToInt(ShownSession().ElapsedSeconds * unitsPerSecond(ShownSession()))),
      m_isRace(isRace(ShownSession())),
      m_isStopped(isFlag(ShownSession().TrackStatus, u"R"))
{
}

CellView LiveCells::shown(const QString &text, const RowLook &row, Mark mark)
{
    CellView cell{text, row.look};
    cell.look.alignment = Qt::AlignRight;
    if (mark != Mark::None && !text.isEmpty()) {
        cell.look.background = mark == Mark::Best ? ColorSessionBest : ColorPersonalBest;
        cell.look.text = mark == Mark::PerhapsBest ? DarkRed : CellLook::Unset;
    }
    return cell;
}

// The lap in progress

/// From the second third of the lap on a better lap than P1's is likely to become one.
LiveCells::Mark LiveCells::projectionMark(const TCompetitorInfo &car) const
{
    if (m_isStopped)
        return Mark::None;
    const TCompetitorInfo *p1 = fastestFor(car);
    if (p1 && HasTime(p1->BestLapTime) && HasTime(car.BestLapTime)) {
        const double third = ShownSession().TrackLength * 1609.344 / 3;
        if (car.ProjectedTime < p1->BestLapTime + timeUnits(FastLapMargin)
            && car.Location.LineDistance > third)
            return Mark::Best;
        if (car.ProjectedTime < p1->BestLapTime)
            return Mark::PerhapsBest;
    }
    return car.BehindOwnBest < 0 ? Mark::Better : Mark::None;
}

LiveCells::Mark LiveCells::lapMark(const TCompetitorInfo &car) const
{
    const auto isBestOf = [&car](const TCompetitorInfo *one) {
        return one && HasTime(one->BestLapTime) && car.LastLapTime <= one->BestLapTime;
    };
    return isBestOf(fastestFor(car)) ? Mark::Best : isBestOf(&car) ? Mark::Better : Mark::None;
}

LiveCells::NextLap LiveCells::nextLap(const TCompetitorInfo &car) const
{
    if (!isActive(car))
        return {};
    const int lap = car.Laps + 1;
    const bool hasBegun = car.LapList.has(lap) && !car.LapList[lap].SectionTimes.isEmpty();
    const bool isKnown = car.ProjectedTime > 0 && (hasBegun || !m_options.clearsOnNewLap);
    const bool isOut = isOnOutLap(car);
    if (isHeld(car, m_elapsed))
        return {car.LastLapTime, {}, isKnown && !isOut, lapMark(car)};
    if (hasFinished(car)) // it is on its way home
        return {};
    // As it begins it is projected at the best lap, which nobody drives behind the safety car.
    const bool isGuess = car.TimeToLine == 0 && isFlag(ShownSession().TrackStatus, u"RY");
    if (isKnown && !isGuess
        && (!isOut || car.LastPitLap == 0)) // the time in the pit lane says nothing
        return {car.ProjectedTime, HasTime(car.ProjectedTime) ? QString() : u"/"_qs, !isOut,
                projectionMark(car)};
    if (isOut)
        return {0, m_isRace && ShownSession().ElapsedSeconds < 1 ? u"Pace Lap"_qs : u"Out Lap"_qs};
    return {};
}

CellView LiveCells::comparison(const LiveColumn &column, const RowLook &row,
                               const NextLap &next) const
{
    const TCompetitorInfo &car = *row.car;
    if (!next.isMeasured)
        return shown({}, row);
    const bool held = isHeld(car, m_elapsed); // the figures beside the last lap are its own
    if (column.kind == LiveColumn::ToOwnBest) {
        const qint64 toBest = held ? next.time - car.BestLapTime : car.BehindOwnBest;
        return shown(HasTime(car.BestLapTime) ? liveTime(toBest) : QString(), row, next.mark);
    }
    const bool isToP1 = column.kind == LiveColumn::ToP1;
    const TCompetitorInfo *other = isToP1 ? fastestFor(car) : m_p6;
    if (!other || !HasTime(other->BestLapTime))
        return shown({}, row);
    const qint64 difference =
        m_options.toP1Lap || !isToP1 || held ? next.time - other->BestLapTime : car.BehindReference;
    const bool isBetter = difference < 0 && (held || !m_isStopped);
    const Mark mark = !isBetter ? Mark::None : isToP1 ? Mark::Best : Mark::Better;
    return shown(liveTime(difference), row, mark);
}

CellView LiveCells::projectedPlace(const RowLook &row) const
{
    const TCompetitorInfo &car = *row.car;
    const qint32 rank =
        m_options.withProjectedTimes ? car.TrackProgressPosition : car.LiveProjectedPosition;
    if (rank < 1 || (!HasTime(car.BestLapTime) && isOnOutLap(car)))
        return shown({}, row);
    const bool isOnQualifyingRun = car.ProjectedPosition > 0
        && car.QualifyingLaps < ShownSession().QualifyingLaps && TrackRecord.Venue != u"I"
        && car.Location.LastTimeLineIndex > 0;
    if (isOnQualifyingRun)
        return shown(u"%1-%2"_qs.arg(car.ProjectedPosition).arg(rank), row);
    return shown(QString::number(rank), row, rank < car.Position ? Mark::Better : Mark::None);
}

// Sections

/// Where the time that a section's cells show comes from.
struct LiveCells::SectionTime
{
    const TSectionTimes *section = nullptr; ///< null: there is nothing to show
    bool isFormer = false; ///< of the lap before, until the car gets there again
    bool isFresh = false;
};

/// The last sections of a lap stay for half a lap after the line.
LiveCells::SectionTime LiveCells::findSection(const TCompetitorInfo &car, int index) const
{
    const TSectionData &section = TrackRecord.Sections[index];
    const auto find = [&](int lap) { return shownSection(car, lap, index); };
    const bool endsLap =
        section.EndLine == TrackRecord.ControlLine || section.EndLine == TrackRecord.PitControlLine;
    const bool isLate = section.EndDistance > ShownSession().TrackLength * 1609.344 * 3 / 4;
    const int lap = endsLap ? car.Laps : car.Laps + 1;
    const TSectionTimes *found = find(lap);
    const bool isOfLapBefore = !found;
    if (!found && (isLate || !m_options.clearsOnNewLap))
        found = find(lap - 1);
    if (!found)
        return {};
    const bool isOfDoneLap = found->ElapsedTime <= endOfLatestLap(car);
    const bool isFresh = !isOfDoneLap || found->ElapsedTime + car.BestLapTime / 2 > m_elapsed;
    if (m_options.clearsOnNewLap && HasTime(car.BestLapTime) && !isFresh)
        return {};
    return {found, isOfLapBefore && !isLate, isFresh};
}

qint64 LiveCells::p1Time(const TCompetitorInfo &car, int section) const
{
    const TCompetitorInfo *p1 = fastestFor(car);
    return p1 ? sectionTime(p1->BestLap, section) : 0;
}

qint64 LiveCells::referenceTime(const TCompetitorInfo &car, int section) const
{
    switch (m_options.reference) {
    case LiveOptions::BestSplits:
        return sectionTime(optimalLapFor(car), section);
    case LiveOptions::P1Lap:
        return p1Time(car, section);
    case LiveOptions::OwnBestSplits:
        return sectionTime(car.OptimalLap, section);
    case LiveOptions::OwnBestLap:
        break;
    }
    return sectionTime(car.BestLap, section);
}

/// The time or speed in a section, or its difference to the reference.
QString LiveCells::sectionText(const LiveColumn &column, qint64 own, qint64 reference) const
{
    const double miles = TrackRecord.Sections[column.section].Length;
    const bool asSpeed = column.asSpeed && miles > 0;
    const double ownSpeed = resultsSpeed(miles, own, ShownSession());
    if (column.kind == LiveColumn::Section)
        return asSpeed ? liveSpeed(ownSpeed) : liveTime(own);
    if (own == reference)
        return {};
    if (DeltaPercentage)
        return fixedText(double(own - reference) / double(reference) * 100, 7,
                         std::min(3, LiveSectionsDigits));
    return asSpeed ? liveSpeed(ownSpeed - resultsSpeed(miles, reference, ShownSession()))
                   : liveTime(own - reference);
}

CellView LiveCells::section(const LiveColumn &column, const RowLook &row) const
{
    const SectionTime found =
        m_options.hidesSections ? SectionTime() : findSection(*row.car, column.section);
    if (!found.section)
        return shown({}, row);
    const qint64 own = found.section->SectionTime;
    const qint64 reference = referenceTime(*row.car, column.section);
    if (column.kind == LiveColumn::SectionDelta && reference == 0)
        return shown(found.isFormer ? u"-.---"_qs : QString(), row);

    const bool isVsSplits = m_options.reference == LiveOptions::BestSplits
        || m_options.reference == LiveOptions::OwnBestSplits;
    const qint64 best = isVsSplits ? sectionTime(optimalLapFor(*row.car), column.section)
                                   : p1Time(*row.car, column.section);
    const Mark mark = found.isFormer ? Mark::None
        : best >= own                ? Mark::Best
        : reference >= own           ? Mark::Better
                                     : Mark::None;
    CellView cell = shown(sectionText(column, own, reference), row, mark);
    if (cell.text.isEmpty())
        return cell;
    if (isFlag(found.section->TrackStatus, u"Y") && !found.isFormer) {
        cell.look.background = Yellow;
        cell.look.text = mark == Mark::None ? CellLook::Unset : DarkRed;
    }
    if (found.isFresh && !m_options.clearsOnNewLap) {
        cell.look.frame = themeColors().accent;
        cell.look.frameEdges = Qt::BottomEdge;
        cell.look.frameWidth = 2;
    }
    return cell;
}

// The row

CellView LiveCells::cell(const LiveColumn &column, const RowLook &row, const NextLap &next) const
{
    const TCompetitorInfo &car = *row.car;
    switch (column.kind) {
    case LiveColumn::Position:
    case LiveColumn::Number:
    case LiveColumn::Name:
        return identity(column, row);
    case LiveColumn::LastLap:
        return shown(lapText(car.LastLapTime, column.asSpeed), row);
    case LiveColumn::BestLap:
        return shown(lapText(car.BestLapTime, column.asSpeed), row);
    case LiveColumn::Projected:
        return shown(next.note.isEmpty() ? lapText(next.time, column.asSpeed) : next.note, row,
                     next.mark);
    case LiveColumn::ToOwnBest:
    case LiveColumn::ToP1:
    case LiveColumn::ToP6:
        return comparison(column, row, next);
    case LiveColumn::ProjectedPosition:
        return projectedPlace(row);
    case LiveColumn::Gap:
        if (!isActive(car))
            return shown(car.Status, row);
        return raceCell(gapText(car), m_isRace ? CellLook() : row.look, car, m_options.listed);
    case LiveColumn::Lap:
        return raceCell(QString::number(car.Laps + isFlag(ShownSession().TrackStatus, u"CGKRWY")),
                        row.look, car, m_options.listed);
    case LiveColumn::BestLapNumber:
        return shown(count(car.BestLapNumber), row);
    case LiveColumn::QualifyingTotal: {
        const QString total =
            lapText(car.ProjectedQualifyingTotal, column.asSpeed, ShownSession().QualifyingLaps);
        return shown(total.isEmpty() ? u"-"_qs : total, row);
    }
    case LiveColumn::Section:
    case LiveColumn::SectionDelta:
        return section(column, row);
    case LiveColumn::Unknown:
        break;
    }
    return shown({}, row);
}

/// The user's, unless a class has it: then the flash would look like a cell of that class.
static Color flashColor()
{
    const auto isOfClass = [](Color color) {
        return std::ranges::any_of(
            classNames(), [color](const QString &name) { return GetClassColor(name) == color; });
    };
    for (const Color color : {FlashColor, Fuchsia, Aqua})
        if (!isOfClass(color))
            return color;
    return White;
}

std::vector<CellView> LiveCells::row(const RowLook &row,
                                     const std::vector<LiveColumn> &columns) const
{
    const NextLap next = nextLap(*row.car);
    std::vector<CellView> cells(columns.size());
    for (size_t column = 0; column < columns.size(); ++column)
        if (columns[column].isShown)
            cells[column] = cell(columns[column], row, next);
    if (row.isFirstTeamCar && mustPit(*row.car) && roundToInt(now() * SecondsPerDay) % 2 == 0) {
        const Color flash = flashColor();
        for (CellView &cell : cells)
            if (cell.look.background == TeamCarColor)
                cell.look.background = flash;
    }
    return cells;
}
