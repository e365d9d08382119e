#include "HeatMap.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "ResultsWriters.h"
#include "Rivals.h"
#include "SectionTimes.h"
#include "TextLiterals.h"
#include "Vocabulary.h"

namespace {

const QString NotAvailable = u"N/A"_qs;

// Sections of the track and of laps

const TSectionData &trackSection(int section)
{
    static const TSectionData none;
    return TrackRecord.Sections.has(section) ? TrackRecord.Sections[section] : none;
}

bool isTrap(int section)
{
    const TSectionData &data = trackSection(section);
    return data.Length > 0 && data.SectionType.contains(u'T');
}

const TSectionTimes &sectionOf(const TLapTimes &lap, int section)
{
    static const TSectionTimes none;
    return lap.SectionTimes.has(section) ? lap.SectionTimes[section] : none;
}

double speedIn(int section, qint64 time, const TSessionInfo &session)
{
    return resultsSpeed(trackSection(section).Length, time, session);
}

/// Nobody was faster.
bool isSessionBest(int section, qint64 time)
{
    return sectionTime(SessionOptimalLap, section) >= time;
}

// Times of sections

/// A best one, or the flag under which it was driven.
Mark markOf(const TCompetitorInfo &car, int section, const TSectionTimes &time)
{
    if (isSessionBest(section, time.SectionTime))
        return Mark::SessionBest;
    if (sectionTime(car.OptimalLap, section) >= time.SectionTime)
        return Mark::OwnBest;
    return isFlag(time.TrackStatus, u"Y") ? Mark::YellowFlag
        : isFlag(time.TrackStatus, u"R")  ? Mark::RedFlag
                                          : Mark::None;
}

/// A speed trap shows the speed.
ResultsCell sectionText(const TCompetitorInfo &car, const TSectionTimes &time,
                        const ResultsContext &context)
{
    const int section = context.section;
    if (!HasTime(time.SectionTime))
        return {};
    return {isTrap(section) ? speedText(speedIn(section, time.SectionTime, context.session))
                            : resultsTime(time.SectionTime, context.session),
            markOf(car, section, time)};
}

/// Of the lap in progress or, while the car has not been through the section, of the last one.
ResultsCell latestSection(const TCompetitorInfo &car, const ResultsContext &context)
{
    for (const int lap : {car.CurrentLap, car.Laps})
        if (const TSectionTimes *time = shownSection(car, lap, context.section))
            return sectionText(car, *time, context);
    return {};
}

template <TLapTimes TCompetitorInfo::*lap>
ResultsCell sectionOfBest(const TCompetitorInfo &car, const ResultsContext &context)
{
    return sectionText(car, sectionOf(car.*lap, context.section), context);
}

// Differences to the leader

/// The leader of its class where only that one counts, else the first listed car.
const TCompetitorInfo *comparedCar(const TCompetitorInfo &car, const ResultsContext &context)
{
    return comparedClass(car) < 0 ? context.listed.of(car).first : leaderFor(car);
}

/// The car that the others are compared with shows its own time: "<12.345>".
template <TLapTimes TCompetitorInfo::*lap>
ResultsCell sectionDelta(const TCompetitorInfo &car, const ResultsContext &context)
{
    const int section = context.section;
    const qint64 time = sectionTime(car.*lap, section);
    const TCompetitorInfo *reference = comparedCar(car, context);
    const bool isReference = reference && reference->Number == car.Number;
    const qint64 compared = reference && !isReference ? sectionTime(reference->*lap, section) : 0;
    if (time > 0 && compared == 0 && !isReference)
        return {};
    const qint64 delta = isReference ? time : compared > 0 ? time - compared : 0;

    QString text;
    if (time > 0)
        text = isTrap(section) ? speedText(speedIn(section, time, context.session)
                                           - speedIn(section, time - delta, context.session))
                               : resultsTime(delta, context.session);
    if (delta == time)
        return {u'<' + text + u'>', Mark::Reference};
    return {text, time > 0 && isSessionBest(section, time) ? Mark::SessionBest : Mark::None};
}

/// The flag explains the time. With the heat map also bests stand out.
template <TLapTimes TCompetitorInfo::*lap>
void colorHeat(ColoredCell &cell)
{
    if (cell.mark == Mark::YellowFlag || cell.mark == Mark::RedFlag)
        return colorMark(cell);
    if (!cell.context.options.heatMap || cell.mark == Mark::Reference)
        return;
    if (cell.mark == Mark::SessionBest || cell.mark == Mark::OwnBest)
        return colorMark(cell);
    const TCompetitorInfo *reference = comparedCar(cell.car, cell.context);
    const Color heat = heatMapColor(cell.car, reference, lap, cell.context.section);
    if (heat != CellLook::Unset)
        cell.color(heat);
}

// Speed traps

/// The best speed in a trap on a lap, 0 for none.
double bestTrapSpeed(const TLapTimes &lap, const TSessionInfo &session)
{
    double best = 0;
    for (int section = 0; section < lap.SectionTimes.size(); ++section)
        if (isTrap(section))
            best = std::max(best, speedIn(section, sectionTime(lap, section), session));
    return best;
}

ResultsCell topSpeed(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double speed = bestTrapSpeed(car.OptimalLap, context.session);
    return speed > 0 ? fixedText(speed, 6, 3) : QString();
}

ResultsCell lastTrap(const TCompetitorInfo &car, const ResultsContext &context)
{
    const double speed =
        car.LapList.has(car.Laps) ? bestTrapSpeed(car.LapList[car.Laps], context.session) : 0;
    return speed > 0 ? fixedText(speed, 6, 3) : QString();
}

// Where the car is

/// The car was last seen at the start of the section, or at a line inside of it.
bool wasSeenIn(const TSectionData &section, const TTelemetryData &location)
{
    if (location.LastTimeLine == section.StartLine)
        return true;
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    if (!lines.has(location.LastTimeLineIndex))
        return false;
    const TTimeLine &line = lines[location.LastTimeLineIndex];
    return section.Name == PitSectionName
        ? line.IsPitLine
        : line.Distance > section.StartDistance && line.Distance < section.EndDistance;
}

/// "?S03?" when it can only be there.
ResultsCell currentSection(const TCompetitorInfo &car, const ResultsContext &)
{
    const int section = car.Location.CurrentSectionIndex;
    if (!TrackRecord.Sections.has(section) || TrackRecord.Sections[section].Name == u"LAP")
        return NotAvailable;
    const TSectionData &data = trackSection(section);
    return wasSeenIn(data, car.Location) ? data.Name : u'?' + data.Name + u'?';
}

ResultsCell lastLine(const TCompetitorInfo &car, const ResultsContext &)
{
    return car.Location.LastTimeLine.text();
}

/// The speed at which the car usually goes there; "~" when only that of the track is known.
ResultsCell sectionSpeed(const TCompetitorInfo &car, const ResultsContext &context)
{
    const int section = car.Location.CurrentSectionIndex;
    const double own =
        speedIn(section, sectionTime(car.GreenReferenceLap, section), context.session);
    if (own > 0)
        return fixedText(own, 12, 3);
    const double usual = speedIn(section, sectionTime(DefaultLap, section), context.session);
    return usual > 0 ? u'~' + fixedText(usual, 12, 3) : NotAvailable;
}

} // namespace

std::span<const ResultsField> sectionFields()
{
    using Car = TCompetitorInfo;
    constexpr ResultsStyle bestLap{colorHeat<&Car::BestLap>},
        optimalLap{colorHeat<&Car::OptimalLap>};
    static constexpr ResultsField fields[] = {
        {u"TopSpeed", topSpeed, {.offered = 56}},
        {u"LastTrap", lastTrap, {.offered = 57}},
        {u"<section>", latestSection},
        {u"BL_<section>", sectionOfBest<&Car::BestLap>, bestLap},
        {u"BS_<section>", sectionOfBest<&Car::OptimalLap>, optimalLap},
        {u"BLD_<section>", sectionDelta<&Car::BestLap>, bestLap},
        {u"BSD_<section>", sectionDelta<&Car::OptimalLap>, optimalLap},
        {u"CurrentSection", currentSection},
        {u"Section", currentSection},
        {u"Sec", currentSection},
        {u"LastLine", lastLine},
        {u"Line", lastLine, {.offered = 35}},
        {u"SectionSpeed", sectionSpeed},
        {u"SecSpd", sectionSpeed},
    };
    return fields;
}
