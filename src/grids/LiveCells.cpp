#include "LiveCells.h"

#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "Registry.h"
#include "ResultsWriters.h"
#include "SectionTimes.h"
#include "TextLiterals.h"

#include <QHash>

#include <cmath>

namespace {

const TCompetitorInfo *carAt(const TArrayOfScoreboard &order, int place)
{
    const ArrayOfCompetitors &cars = std::as_const(DisplayCompetitors());
    return order.has(place) && cars.has(order[place].Index) ? &cars[order[place].Index] : nullptr;
}

/// The time of a section in a lap, 0 for none.
qint64 timeIn(const TLapTimes &lap, int section)
{
    const qint64 time = lap.SectionTimes.has(section) ? lap.SectionTimes[section].SectionTime : 0;
    return HasTime(time) ? time : 0;
}

bool endsAtControlLine(const TSectionData &section)
{
    return section.EndLine == TrackRecord.ControlLine
        || section.EndLine == TrackRecord.PitControlLine;
}

/// Out of the pit lane, or on the way to the start: the lap says nothing yet.
bool isOutLap(const TCompetitorInfo &car)
{
    return car.Status == u"Active"
        && (car.Laps == 0 || car.Laps < car.LastPitLap
            || (car.Laps == car.LastPitLap
                && TrackRecord.PitControlLine != TrackRecord.ControlLine));
}

QString outLapText(const TCompetitorInfo &car)
{
    if (DisplaySession.RunType == u"R" && DisplaySession.ElapsedSeconds < 1)
        return u"Pace Lap"_qs;
    return isOutLap(car) ? u"Out Lap"_qs : QString();
}

QString percentage(double share)
{
    return QString::number(share * 100, 'f', std::min(3, LiveSectionsDigits));
}

} // namespace

LiveColumn LiveColumn::of(const QString &title)
{
    static const QHash<QString, Kind> kinds = {{u"P"_qs, Position},
                                               {u"Nr"_qs, Number},
                                               {u"Name"_qs, Name},
                                               {u"Time"_qs, LastLap},
                                               {u"LapSpeed"_qs, LastLap},
                                               {u"Proj."_qs, Projected},
                                               {u"P+"_qs, ProjectedPosition},
                                               {u"± FLT"_qs, ToOwnBest},
                                               {u"Gap"_qs, Gap},
                                               {u"FL"_qs, BestLapNumber},
                                               {u"FastTime"_qs, BestLap},
                                               {u"FastSpeed"_qs, BestLap},
                                               {u"Lap"_qs, Lap},
                                               {u"± P1"_qs, ToP1},
                                               {u"± P6"_qs, ToP6},
                                               {u"QTotal+"_qs, QualifyingTotal}};
    QString name = title;
    const bool hasStar = name.endsWith(u'*');
    if (hasStar)
        name.chop(1);
    const bool asSpeed = hasStar || name == u"LapSpeed" || name == u"FastSpeed";
    if (const auto kind = kinds.find(name); kind != kinds.end())
        return {title, *kind, asSpeed};
    const auto ofSection = [&](Kind kind, int section) {
        const bool isTrap = std::as_const(TrackRecord).Sections[section].SectionType.contains(u'T');
        return LiveColumn{title, kind, asSpeed || isTrap, section};
    };
    if (const int section = GetSectionIndex(name); TrackRecord.Sections.has(section))
        return ofSection(Section, section);
    const int section = name.startsWith(u'D') ? GetSectionIndex(name.mid(1)) : -1;
    return TrackRecord.Sections.has(section) ? ofSection(SectionDelta, section) : LiveColumn{title};
}

LiveCells::LiveCells(const LiveOptions &options)
    : m_options(options),
      m_p1(carAt(DisplayOrder(), 1)),
      m_p6(carAt(DisplayOrder(), 6)),
      m_elapsed(roundToInt(DisplaySession.ElapsedSeconds * 1000
                           * std::max(1, DisplaySession.TimeUnitFactor)))
{
    const bool isRace = DisplaySession.RunType == u"R";
    const TCompetitorInfo *best = isRace ? carAt(BestTimeOrder, 1) : m_p1;
    if (best && !best->BestLap.SectionTimes.isEmpty())
        m_p1Lap = &best->BestLap;
}

QString LiveCells::time(qint64 units) const
{
    return resultsTime(units, DisplaySession, LiveSectionsDigits);
}

QString LiveCells::speed(qint64 units, double miles) const
{
    return units > 0 ? speedText(resultsSpeed(miles, units, DisplaySession), LiveSectionsDigits)
                     : QString();
}

const TLapTimes &LiveCells::referenceOf(const TCompetitorInfo &car) const
{
    if (m_options.reference == LiveOptions::BestSplits)
        return SessionOptimalLap;
    return m_options.reference == LiveOptions::P1Lap && m_p1Lap ? *m_p1Lap : car.BestLap;
}

// The lap in progress

/// "*" while the car is on a better lap than its own best, "**" than P1's; "+" once that is likely
/// to stay.
QString LiveCells::betterMark(const TCompetitorInfo &car) const
{
    QString mark = car.ProjectionWork3 < 0 ? u"*"_qs : QString();
    if (!m_p1 || !HasTime(car.BestLapTime))
        return mark;
    const qint64 lap = car.ProjectedLapTime;
    if (car.Status == u"Active" && lap < m_p1->BestLapTime)
        mark = u"**"_qs;
    const double third = DisplaySession.TrackLength * 1609.344 / 3;
    if (lap < m_p1->BestLapTime + FastLapMargin && car.Location.LineDistance > third)
        mark += u'+';
    return mark;
}

/// Behind the line the last lap stays for a moment.
QString LiveCells::heldOrProjected(const TCompetitorInfo &car, bool asSpeed) const
{
    const qint64 hold = roundToInt(HoldTime);
    if (hold > 0 && hold < m_elapsed && car.ElapsedTime + hold > m_elapsed)
        return m_options.holdsLastSpeed && car.LastLapTime > 0
            ? speed(car.LastLapTime, DisplaySession.TrackLength)
            : time(car.LastLapTime);
    if (!HasTime(car.ProjectedLapTime))
        return u"/"_qs;
    return asSpeed ? speed(car.ProjectedLapTime, DisplaySession.TrackLength)
                   : time(car.ProjectedLapTime);
}

LiveCells::Projection LiveCells::project(const TCompetitorInfo &car, bool asSpeed) const
{
    const bool hasBegun =
        car.LapList.has(car.Laps + 1) && !car.LapList[car.Laps + 1].SectionTimes.isEmpty();
    if (!hasBegun || car.Status != u"Active" || car.ProjectedLapTime < 1)
        return {outLapText(car), {}, {}, {}};
    const QString mark = betterMark(car);
    Projection result{mark + heldOrProjected(car, asSpeed), {}, {}, {}};
    if (isOutLap(car))
        return result;
    result.toOwnBest = mark + time(car.ProjectionWork3);
    const bool toP1Lap = m_options.toP1Lap && m_p1 && HasTime(m_p1->BestLapTime);
    result.toP1 = time(toP1Lap ? car.ProjectedLapTime - m_p1->BestLapTime : car.ProjectionWork1);
    if (m_p6 && HasTime(m_p6->BestLapTime)) {
        const qint64 difference = car.ProjectedLapTime - m_p6->BestLapTime;
        result.toP6 = (difference < 0 ? u"*"_qs : QString()) + time(difference);
    }
    return result;
}

// Sections

/// Where the time that a section cell shows comes from.
struct LiveCells::SectionTime
{
    const TSectionTimes *section = nullptr; ///< null: there is nothing to show
    bool isFormer = false; ///< of the lap before, until the car gets there again
};

LiveCells::SectionTime LiveCells::findSection(const TCompetitorInfo &car, int index) const
{
    const TSectionData &section = std::as_const(TrackRecord).Sections[index];
    const auto find = [&](int lap) -> const TSectionTimes * {
        return car.LapList.has(lap) && car.LapList[lap].SectionTimes.has(index)
            ? &car.LapList[lap].SectionTimes[index]
            : nullptr;
    };
    int lap = endsAtControlLine(section) ? car.Laps : car.Laps + 1;
    const TSectionTimes *found = find(lap);
    const double late = DisplaySession.TrackLength * 1609.344 * 3 / 4;
    if (lap >= 1 && found && found->SectionTime == 0 && section.EndDistance > late)
        found = find(--lap);
    if (!found)
        return {};
    const qint64 fresh = found->ElapsedTime + car.BestLapTime / 2;
    if (found->SectionTime > 0) {
        const bool isOld = m_options.clearsOnNewLap && lap >= car.Laps
            && found->ElapsedTime <= car.ElapsedTime && HasTime(car.BestLapTime)
            && fresh <= m_elapsed;
        return {isOld ? nullptr : found};
    }
    if (m_options.clearsOnNewLap)
        return {};
    const TSectionTimes *former = find(lap - 1);
    return {former && HasTime(former->SectionTime) ? former : nullptr, true};
}

LiveCells::SectionTexts LiveCells::section(const TCompetitorInfo &car, int index, bool asSpeed,
                                           const TLapTimes &reference) const
{
    const auto [found, isFormer] = findSection(car, index);
    if (!found)
        return {};
    const double miles = std::as_const(TrackRecord).Sections[index].Length;
    const qint64 own = found->SectionTime;
    const qint64 compared = timeIn(reference, index);
    QString mark;
    if (!isFormer) {
        const TLapTimes *best = m_options.reference == LiveOptions::BestSplits ? &SessionOptimalLap
            : m_p1                                                             ? &m_p1->BestLap
                                                                               : nullptr;
        const qint64 sessionBest = best ? timeIn(*best, index) : 0;
        if (sessionBest > 0 && sessionBest >= own)
            mark = u"**"_qs;
        else if (compared > 0 && compared >= own)
            mark = u"*"_qs;
        if (found->TrackStatus == u"Y")
            mark.prepend(u'Y');
    }
    SectionTexts texts{mark + (asSpeed ? speed(own, miles) : time(own)), {}};
    if (compared == 0)
        texts.delta = isFormer ? u"-.---"_qs : QString();
    else if (own != compared)
        texts.delta = mark
            + (DeltaPercentage ? percentage(double(own - compared) / double(compared))
                   : asSpeed   ? speedText(resultsSpeed(miles, own, DisplaySession)
                                               - resultsSpeed(miles, compared, DisplaySession),
                                           LiveSectionsDigits)
                               : time(own - compared));
    return texts;
}

// The row

QString LiveCells::placeText(const TCompetitorInfo &car) const
{
    const qint32 rank =
        m_options.withProjectedTimes ? car.TrackProgressPosition : car.LiveProjectedPosition;
    if (rank < 1)
        return {};
    const bool isOnQualifyingRun = car.ProjectedPosition > 0
        && car.QualifyingLaps < DisplaySession.QualifyingLaps && TrackRecord.Venue != u"I"
        && car.Location.LastTimeLineIndex > 0;
    if (isOnQualifyingRun)
        return u"%1-%2"_qs.arg(car.ProjectedPosition).arg(rank);
    return (rank < car.Position ? u"*"_qs : QString()) + QString::number(rank);
}

QStringList LiveCells::row(const TCompetitorInfo &car, const std::vector<LiveColumn> &columns) const
{
    const TSessionInfo &session = DisplaySession;
    const QString lapped = car.Position == 1 ? u"**"_qs
        : car.GapToLeader.contains(u'L')     ? u"*"_qs
                                             : QString();
    const bool isOver = isFlag(session.TrackStatus, u"CK") && isFlag(car.TrackStatus, u"CK");
    const TLapTimes &reference = referenceOf(car);
    const auto lapTime = [&](qint64 units, bool asSpeed) {
        if (!HasTime(units))
            return QString();
        return asSpeed ? speed(units, session.TrackLength) : time(units);
    };
    const auto text = [&](const LiveColumn &column) -> QString {
        switch (column.kind) {
        case LiveColumn::Position:
            return QString::number(car.Position);
        case LiveColumn::Number:
            return isOver ? car.Number + car.TrackStatus.left(1) : car.Number;
        case LiveColumn::Name:
            return car.LastName.trimmed().isEmpty() || car.LastName.contains(u'/') ? car.Driver
                                                                                   : car.LastName;
        case LiveColumn::LastLap:
            return lapTime(car.LastLapTime, column.asSpeed);
        case LiveColumn::BestLap:
            return lapTime(car.BestLapTime, column.asSpeed);
        case LiveColumn::Projected:
            return project(car, column.asSpeed).lap;
        case LiveColumn::ToOwnBest:
            return project(car, false).toOwnBest;
        case LiveColumn::ToP1:
            return project(car, false).toP1;
        case LiveColumn::ToP6:
            return project(car, false).toP6;
        case LiveColumn::ProjectedPosition:
            return placeText(car);
        case LiveColumn::Gap:
            return car.Status == u"Active" ? lapped + QString(car.GapOnTrackText).remove(u'*')
                                           : car.Status;
        case LiveColumn::BestLapNumber:
            return QString::number(car.BestLapNumber);
        case LiveColumn::Lap:
            return lapped + QString::number(car.Laps + isFlag(session.TrackStatus, u"CGKRWY"));
        case LiveColumn::QualifyingTotal:
            if (car.ProjectedQualifyingTotal < 1)
                return u"-"_qs;
            return column.asSpeed
                ? speed(car.ProjectedQualifyingTotal, session.TrackLength * session.QualifyingLaps)
                : time(car.ProjectedQualifyingTotal);
        case LiveColumn::Section:
            return m_options.hidesSections
                ? QString()
                : section(car, column.section, column.asSpeed, reference).time;
        case LiveColumn::SectionDelta:
            return m_options.hidesSections
                ? QString()
                : section(car, column.section, column.asSpeed, reference).delta;
        case LiveColumn::Unknown:
            return {};
        }
        return {};
    };
    QStringList texts;
    texts.reserve(qsizetype(columns.size()));
    for (const LiveColumn &column : columns)
        texts += text(column);
    return texts;
}

// Colours

namespace {

constexpr Color LightBlue = 15130800;
constexpr Color Yellow = 0x00FFFF;

/// Better than a best: the mark's colour, and the marks are gone.
void colorBest(QString &text, CellLook &look)
{
    if (text.startsWith(u"**"))
        look.background = ColorSessionBest;
    else if (text.startsWith(u'*'))
        look.background = text.contains(u'+') ? ColorSessionBest : ColorPersonalBest;
    else
        return;
    look.text = CellLook::Unset;
}

void colorNumber(QString &text, CellLook &look)
{
    const QChar flag = text.isEmpty() ? QChar() : text.back();
    if (flag == u'C' || flag == u'K') {
        look.background = Black;
        look.text = White;
        text.chop(1);
    }
}

} // namespace

ShownCell liveCellLook(const LiveColumn &column, const QString &text, const RowLook &row)
{
    using enum LiveColumn::Kind;
    const bool isIdentity = column.kind == Position || column.kind == Number || column.kind == Name;
    ShownCell cell{text, isIdentity ? identityLook(column.title, row) : row.look};
    cell.look.alignment = column.kind == Name ? Qt::AlignLeft : Qt::AlignRight;
    if (column.kind == Name)
        return cell;
    if (column.kind == Number) {
        colorNumber(cell.text, cell.look);
        return cell;
    }
    if (column.kind == Gap || column.kind == Lap) {
        if (cell.text.startsWith(u"**"))
            cell.look.background = LightBlue;
        else if (cell.text.startsWith(u'*'))
            cell.look.background = ColorLappedCar;
    } else if (cell.text.startsWith(u'Y')) {
        cell.text.remove(0, 1);
        cell.look.background = Yellow;
        cell.look.text = cell.text.startsWith(u'*') ? 0x0000FF : CellLook::Unset;
    } else {
        colorBest(cell.text, cell.look);
    }
    cell.text.remove(u'*').remove(u'+');
    return cell;
}
