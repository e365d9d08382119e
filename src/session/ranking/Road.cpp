#include "Road.h"

#include "CarPositions.h"
#include "Derived.h"
#include "DisplayView.h"
#include "FlagStamps.h"
#include "InsertionOrder.h"
#include "Laps.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "PitLane.h"
#include "RedFlags.h"
#include "RunningOrders.h"
#include "SectionTimes.h"
#include "Silence.h"
#include "Stints.h"
#include "TrackDistances.h"

namespace {

constexpr int InPitLane = -2; ///< all its lines; -1 is the control line where the feed tells none
constexpr double StandsFrom = 1.5; ///< times as long as usual on the way to the next line
constexpr int LapsBack = 4; ///< so far back a car shows how fast it is under such a flag
constexpr double SlowestOutLap = 1.3; ///< times the usual
constexpr double CatchingUp = 1.2; ///< times as long as usual, until a car has shown it
constexpr int CaughtUp = 3; ///< seconds behind the car ahead
constexpr qint64 Now = std::numeric_limits<qint64>::max();

RedFlags reds;
/// How many times as long as lately most cars take now, as when rain begins in a race.
double fieldPace = 1;

bool isSlowNow()
{
    return isFlag(ShownSession().TrackStatus, u"Y");
}

/// A car at a line of the pit lane has passed the line before it on the track when it would have
/// there. At any other line it is what it says.
TrackPassage onTrack(const TCompetitorInfo &car, int line, qint64 time)
{
    if (!isPitLine(line))
        return {line, time};
    const DynArray<TTimeLine> &lines = TrackRecord.TimeLines;
    int before = std::max(0, TrackRecord.ControlLineIndex);
    if (line == PitInLineIndex && lines[line].Distance <= 0) { // nobody has told where that is
        TrackPassage latest{before, 0};
        for (int index = 0; index < lines.size(); ++index)
            if (const TCrossingInfo *crossing = crossingOfLap(car, car.CurrentLap, index);
                crossing && !isPitLine(index) && crossing->ElapsedTime > latest.time)
                latest = {index, crossing->ElapsedTime};
        return latest.time > 0 ? latest : TrackPassage{before, time};
    }
    for (int index = 0; index < lines.size(); ++index)
        if (!isPitLine(index) && lines[index].Distance > lines[before].Distance
            && lines[index].Distance <= lines[line].Distance)
            before = index;
    const double metres = lines[line].Distance - lines[before].Distance;
    const bool isKnown = metres > 0 && lapMetres() > 0 && HasTime(car.BestLapTime);
    return {before, time - (isKnown ? qint64(metres / lapMetres() * double(car.BestLapTime)) : 0)};
}

/// Where a car was in its latest laps.
class Way
{
public:
    struct Passage
    {
        int line;
        qint64 time;
        bool isSlow = false; ///< behind the safety car
        qint64 underRed = 0; ///< so long it rolled on while `time` stood

        bool isLaterThan(const Passage &other) const
        {
            return std::pair(time, underRed) > std::pair(other.time, other.underRed);
        }
    };
    using Place = std::vector<Passage>::const_iterator;

    explicit Way(const TCompetitorInfo &car)
    {
        if (!isInPits(car) && IsOverdue(car))
            return; // it stands somewhere
        const int newest = hasFinished(car) ? car.Laps + 1 : car.CurrentLap; // with the way home
        // Those that nobody saw, as while the program was away, don't count. A long caution must
        // not hide how fast it is at speed.
        std::array<int, 2> seen{}; // at speed, and behind the safety car
        for (int lap = newest; lap >= 0 && seen[0] <= LapsBack; --lap) {
            const bool isSlow = car.LapList.has(lap) && isFlag(car.LapList[lap].TrackStatus, u"Y");
            if (seen[isSlow] > LapsBack)
                continue;
            const size_t before = m_passages.size();
            addLap(car, lap);
            seen[isSlow] += m_passages.size() > before;
        }
        const int control = TrackRecord.ControlLineIndex;
        if (m_passages.empty() && HasTime(car.LastLapTime)) { // its laps are those of a penalty
            add(control, car.ElapsedTime, car.TrackStatus);
            add(control, car.ElapsedTime - car.LastLapTime, car.TrackStatus);
        }
        if (!car.PitStopList.isEmpty()) // where no line tells of it
            add(InPitLane, car.PitStopList.last().ElapsedTime, {});
        const auto stop = std::ranges::find(m_passages, InPitLane, &Passage::line);
        if (isInPits(car)) {
            m_passages.insert(m_passages.begin(), {control, Now});
        } else if (stop != m_passages.end()) {
            const auto [line, time] = onTrack(car, PitOutLineIndex, stop->time);
            m_passages.insert(stop, {isPitLine(PitOutLineIndex) ? line : control, time});
        }
        if (!tellsPitLane(car))
            m_usualLap = usualLapTime(car);
        addUnseen();
        m_outLapPace = outLapPace();
    }

    bool isEmpty() const { return m_passages.empty(); }
    Place newest() const { return m_passages.begin(); }
    Place end() const { return m_passages.end(); }

    /// The passage of the line within a lap back from there, and behind the stop before. Not all
    /// are seen: one of the lap before is no answer.
    Place find(int line, Place from) const
    {
        for (Place place = from; place != end(); ++place) {
            if (place->line == line)
                return place;
            if (place->line == InPitLane || (place != from && place->line == from->line))
                break;
        }
        return end();
    }
    /// The line that came behind this one, -1 = not known.
    int lineBehind(int line) const { return lineBehind(line, newest()); }
    int lineBehind(int line, Place from) const
    {
        for (Place place = from; place != end() && place + 1 != end(); ++place)
            if ((place + 1)->line == line && place->line != InPitLane)
                return place->line;
        return -1;
    }
    /// The shortest time from line to line, 0 = not known.
    qint64 timeBetween(int from, int to, bool isSlow) const
    {
        if (from == to && !isSlow && HasTime(m_usualLap))
            return m_usualLap;
        qint64 shortest = 0;
        for (Place place = newest(); place != end(); ++place) {
            const Place start = place->line == to ? find(from, place + 1) : end();
            if (start == end() || find(to, place + 1) < start || start->isSlow != isSlow
                || place->isSlow != isSlow || start->underRed + place->underRed > 0
                || place->time == Now)
                continue;
            const qint64 time = place->time - start->time;
            shortest = shortest > 0 ? std::min(shortest, time) : time;
        }
        return shortest;
    }
    /// When it is expected at its next line, if the safety car is out on the way there; else 0.
    qint64 next = 0;

    /// How many times as long as usual it takes in this lap.
    double pace() const { return isSlowNow() ? 1 : std::max(m_outLapPace, fieldPace); }
    /// The same to its newest line, 0 = not known. Until that time a flag has slowed everybody.
    double latestPace(qint64 slowUntil) const
    {
        if (m_passages.size() < 2 || newest()->time == Now)
            return 0;
        const Place to = newest(), from = to + 1;
        const bool isLap = from->line == to->line;
        const bool mayHoldStop = isLap && HasTime(m_usualLap);
        if (from->line == InPitLane || mayHoldStop || from->time <= slowUntil)
            return 0;
        const qint64 usual = timeBetween(from->line, to->line, false);
        const double pace = usual > 0 ? double(to->time - from->time) / double(usual) : 0;
        return isLap && pace > StandsFrom ? 0 : pace; // so long it was several that nobody saw
    }

private:
    void add(int line, qint64 time, const QString &flag)
    {
        const bool isToCome = ReplayState.Active && time >= elapsedNow(ShownSession());
        if (time > 0 && !isToCome)
            place(m_passages, {line, reds.leftOut(time), isFlag(flag, u"Y"), reds.outAt(time)},
                  std::mem_fn(&Passage::isLaterThan));
    }
    void addLap(const TCompetitorInfo &car, int lap)
    {
        const int control = TrackRecord.ControlLineIndex;
        bool isBegun = false;
        const int lines = car.LapList.has(lap) ? car.LapList[lap].Crossings.size() : 0;
        for (int line = lines - 1; line >= 0; --line)
            if (const TCrossingInfo *crossing = crossingOfLap(car, lap, line);
                crossing && !isFlag(crossing->TrackStatus, u"U")) {
                isBegun |= line == control || line == TrackRecord.PitControlLineIndex;
                add(isPitLine(line) ? InPitLane : line, crossing->ElapsedTime,
                    crossing->TrackStatus);
            }
        if (!isBegun && car.LapList.has(lap - 1)) // only the lap before tells
            add(control, car.LapList[lap - 1].ElapsedTime, car.LapList[lap - 1].TrackStatus);
    }

    /// While the feed was silent the car has driven on as it did before.
    void addUnseen()
    {
        const qint64 start = reds.leftOut(LatestSilence.start);
        const qint64 end = reds.leftOut(std::min(LatestSilence.end, elapsedNow(ShownSession())));
        auto last = std::ranges::find_if(
            m_passages, [start](const Passage &passage) { return passage.time <= start; });
        while (last != m_passages.end() && last->line != InPitLane) {
            const int line = lineBehind(last->line, last);
            const qint64 usual = line < 0 ? 0 : timeBetween(last->line, line, last->isSlow);
            const qint64 time = last->time + usual;
            const bool isNewest = last == m_passages.begin();
            const bool hasPassed = usual > 0 && time + usual / 10 >= start && time <= end;
            if (!isNewest && (!hasPassed || last[-1].line == line || last[-1].time <= time))
                --last; // the standings may tell of a lap since
            else if (hasPassed)
                last = m_passages.insert(last, {line, time, last->isSlow});
            else
                return; // it stood before, or will be seen there
        }
    }

    /// On cold tyres, so far on its way out of the pits; 1 in other laps.
    double outLapPace() const
    {
        const Place stop = std::ranges::find(m_passages, InPitLane, &Passage::line);
        if (stop == end() || stop == newest())
            return 1;
        double driven = 0, usual = 0;
        for (Place to = newest(), exit = stop - 1; to != exit; ++to) {
            if (to->line == TrackRecord.ControlLineIndex)
                return 1;
            const Place from = to + 1;
            // Nobody has seen where it was beside the exit.
            if (from == exit || from->isSlow || to->isSlow || from->underRed + to->underRed > 0)
                continue;
            driven += double(to->time - from->time);
            usual += double(timeBetween(from->line, to->line, false));
        }
        return usual > 0 ? std::min(driven / usual, SlowestOutLap) : 1;
    }

    std::vector<Passage> m_passages; ///< the newest one first
    double m_outLapPace = 1;
    qint64 m_usualLap = 0; ///< where only laps are told
};

std::vector<Way> ways; ///< by car index

/// Null for a car that was seen nowhere, or stands somewhere on the track.
const Way *wayOf(const TCompetitorInfo &car)
{
    Ensure(Derived::Ways);
    const auto index = size_t(&car - DisplayCompetitors().begin());
    return index < ways.size() && !ways[index].isEmpty() ? &ways[index] : nullptr;
}

/// How much longer the car took to its newest line than the other one, or it itself, did under such
/// a flag.
double paceAgainst(const Way &car, const Way &other, bool isSlow, double otherwise)
{
    const Way::Place to = car.newest(), from = to + 1;
    const bool isKnown = to->time != Now && from != car.end() && from->line != InPitLane
        && from->isSlow == isSlowNow() && to->isSlow == isSlowNow();
    const qint64 others = isKnown ? other.timeBetween(from->line, to->line, isSlow) : 0;
    return others > 0 ? double(to->time - from->time) / double(others) : otherwise;
}

/// How long the car takes from its newest line to another one: as it did before under such a flag,
/// else as the other one did. 0 = nobody knows.
qint64 usualTime(const Way &car, const Way &other, int line)
{
    const bool isSlow = isSlowNow();
    const int from = car.newest()->line;
    if (const qint64 own = car.timeBetween(from, line, isSlow); own > 0)
        return own;
    if (const qint64 others = other.timeBetween(from, line, isSlow); others > 0)
        return qint64(double(others) * (isSlow ? 1 : paceAgainst(car, other, false, 1)));
    // The flag has just changed.
    return qint64(double(car.timeBetween(from, line, !isSlow))
                  * paceAgainst(car, car, !isSlow, isSlow ? 1.5 : 0.67));
}

/// The same in the lap that it is on.
qint64 timeInThisLap(const Way &car, const Way &other, int line)
{
    const Way::Passage &last = *car.newest();
    if (car.next > 0 && line == car.lineBehind(last.line))
        return car.next - last.time;
    return qint64(double(usualTime(car, other, line)) * car.pace());
}

/// How long the car has driven since its newest line. No longer than to the next one, where it
/// would have been seen: whoever stands has stopped before that.
qint64 timeBehindLine(const Way &way, qint64 now)
{
    const Way::Passage &last = *way.newest();
    const qint64 toNext = usualTime(way, way, way.lineBehind(last.line));
    return last.time == Now ? 0 : std::clamp<qint64>(now - last.time, 0, toNext);
}

/// After a caution it takes a while until it shows in a single section. Then it does beside another
/// car, which was last seen at that time.
bool stands(const TCompetitorInfo &car, const Way &way, qint64 seen)
{
    const int line = way.newest()->line;
    const qint64 halfLap = usualTime(way, way, line) / 2;
    const qint64 unseen = std::max(halfLap, usualTime(way, way, way.lineBehind(line)));
    return isSlowInSection(car, StandsFrom)
        || (halfLap > 0 && !hasFinished(car)
            && double(seen - way.newest()->time) > StandsFrom * double(unseen));
}

double paceOfField()
{
    constexpr size_t Fewest = 5; ///< cars
    const TSessionInfo &session = ShownSession();
    // Elsewhere many back off while others are on a fast lap, and who has finished rolls home.
    if (!isRace(session) || !isRunOn(session.TrackStatus))
        return 1;
    // A short caution may lie between two lines.
    const qint64 slowUntil = reds.leftOut(endOfLastPeriod(u"RY", elapsedNow(session)));
    std::vector<double> paces;
    for (const Way &way : ways)
        if (const double pace = way.latestPace(slowUntil); pace > 0)
            paces.push_back(pace);
    std::ranges::sort(paces);
    return paces.size() < Fewest ? 1 : std::clamp(paces[paces.size() / 2], 1.0, StandsFrom);
}

// Behind the safety car

/// The way from one line to the next.
struct Section
{
    qint64 usual = 0; ///< the fastest car's time at speed, 0 = not known
    qint64 slow = 0; ///< the same behind the safety car
    qint64 start = 0, end = 0; ///< of the latest car on it; while it is there, the expected end
};

/// The end of a section in which the flag changes: the car would have taken so long before, and
/// takes so long from then on.
qint64 endOfSection(qint64 start, double before, qint64 change, double after)
{
    const double driven = change > start ? std::min(1.0, double(change - start) / before) : 0;
    return std::max(start, change) + qint64(after * (1 - driven));
}

/// Behind the safety car nobody passes, and the field closes up: who has reached the queue follows
/// the car ahead, and the others come nearer at a pace of their own. So the first car tells when
/// the second one will be at its next line, that one when the third will, and so on.
class ClosingField
{
public:
    void expect()
    {
        std::vector<Way *> cars;
        for (Way &way : ways)
            if (!way.isEmpty() && way.newest()->time != Now
                && (isSlowNow() || way.newest()->isSlow))
                cars.push_back(&way);
        if (cars.empty())
            return;
        std::ranges::sort(cars, {}, [](const Way *way) { return way->newest()->time; });
        collectSections();
        m_catchingUpPace = catchingUpPace();
        for (Way *way : cars)
            expectAtNextLine(*way);
    }

private:
    void collectSections()
    {
        for (const Way &way : ways)
            for (Way::Place to = way.newest(); to != way.end() && to + 1 != way.end(); ++to) {
                const Way::Place from = to + 1;
                if (to->time == Now || from->underRed + to->underRed > 0)
                    continue;
                Section &section = m_sections[{from->line, to->line}];
                const qint64 time = to->time - from->time;
                if (from->isSlow == to->isSlow) {
                    qint64 &shortest = to->isSlow ? section.slow : section.usual;
                    shortest = shortest > 0 ? std::min(shortest, time) : time;
                }
                if (from->time > section.start)
                    section.start = from->time, section.end = to->time;
            }
    }

    /// How many times as long as usual the car took to its newest line, 0 = not known.
    double paceOf(const Way &way)
    {
        const Way::Place to = way.newest(), from = to + 1;
        const bool isKnown = from != way.end() && from->isSlow && to->isSlow;
        const qint64 usual = isKnown ? m_sections[{from->line, to->line}].usual : 0;
        return usual > 0 ? double(to->time - from->time) / double(usual) : 0;
    }
    /// The same of cars that have yet to reach the queue, as after a stop: in it all are slower.
    double catchingUpPace() const
    {
        std::vector<double> paces;
        for (const auto &[lines, section] : m_sections)
            if (section.usual > 0 && section.slow > 0)
                paces.push_back(double(section.slow) / double(section.usual));
        std::ranges::sort(paces);
        return paces.empty() ? CatchingUp : paces[paces.size() / 2];
    }

    void expectAtNextLine(Way &way)
    {
        const Way::Passage &last = *way.newest();
        Section &section = m_sections[{last.line, way.lineBehind(last.line)}];
        if (section.usual <= 0)
            return;
        const auto usual = double(section.usual);
        const qint64 toCarAhead = last.time - section.start;
        qint64 end = section.end + toCarAhead;
        if (!last.isSlow || toCarAhead > CaughtUp * m_second) { // it is still on its way there
            const double pace = paceOf(way);
            const double slow = usual * (pace > 0 ? pace : m_catchingUpPace);
            const qint64 caution = last.isSlow ? 0 : m_flagStart;
            end = std::max(section.end + m_second, endOfSection(last.time, usual, caution, slow));
        }
        end = std::max({end, m_slowUntil, last.time + 1}); // nobody has seen it there yet
        section.start = last.time, section.end = end;
        way.next = isSlowNow()
            ? end
            : endOfSection(last.time, double(end - last.time), m_flagStart, usual);
    }

    std::map<std::pair<int, int>, Section> m_sections; ///< by their lines
    double m_catchingUpPace = 0;
    const qint64 m_second = qint64(unitsPerSecond());
    const qint64 m_flagStart =
        reds.leftOut(qint64(ShownSession().FlagStartSeconds * unitsPerSecond()));
    /// Now or, behind a caution, its end.
    const qint64 m_slowUntil = isSlowNow() ? reds.leftOut(elapsedNow(ShownSession())) : m_flagStart;
};

// Gaps

/// As the car drives from where it is now to where the other one is. This also holds when one of
/// them stands on the track, while the times at lines tell how long it has been there.
std::optional<qint64> gapByWay(const Way &car, const Way &other, qint64 now)
{
    const int from = car.newest()->line, to = other.newest()->line;
    const qint64 lap = usualTime(car, other, from);
    const qint64 between = from == to ? 0 : usualTime(car, other, to);
    if (lap <= 0 || (between <= 0 && from != to))
        return {};
    const qint64 gap = between + timeBehindLine(other, now) - timeBehindLine(car, now);
    return gap < 0 ? gap + lap : gap;
}

std::optional<qint64> gapBetween(const TCompetitorInfo &car, const TCompetitorInfo &other,
                                 bool atLine)
{
    const Way *own = wayOf(car), *its = wayOf(other);
    if (!own || !its)
        return {};
    const qint64 elapsed = elapsedNow(ShownSession());
    Way::Passage latest{-1, reds.leftOut(elapsed), false, reds.outAt(elapsed)};
    for (const Way *way : {own, its})
        if (way->newest()->time != Now && way->newest()->isLaterThan(latest))
            latest = *way->newest(); // the clock ticks in seconds
    const qint64 now = latest.time;
    const qint64 seenLast = std::min(now, std::max(own->newest()->time, its->newest()->time));
    if (stands(car, *own, seenLast) || stands(other, *its, seenLast))
        return gapByWay(*own, *its, now);
    Way::Passage seen = *own->newest();
    if (seen.time == Now) { // the other one rolls on under red, but not past its next line
        const Way::Passage &last = *its->newest();
        const qint64 rolled = usualTime(*its, *its, its->lineBehind(last.line));
        seen.time = latest.time;
        seen.underRed = std::min(latest.underRed, last.underRed + rolled);
    }
    Way::Place passed = its->find(seen.line, its->newest());
    if (passed == its->newest() && passed->isLaterThan(seen))
        passed = its->find(seen.line, passed + 1); // it follows: a lap before it was ahead
    if (passed == its->end()) { // it has stopped since, or nobody saw it there
        const Way::Place last = its->newest(); // where the car comes to
        const qint64 time = timeInThisLap(*own, *its, last->line);
        return time > 0 ? std::optional(std::max(now, seen.time + time) - std::min(now, last->time))
                        : std::nullopt;
    }

    // The gap was measured at that line. Until the next one it changes as they drive.
    const qint64 stood = passed->time == seen.time ? passed->underRed : 0;
    const qint64 measured = std::max<qint64>(0, seen.time + seen.underRed - passed->time - stood);
    const bool isFurther = passed != its->newest();
    const int line = isFurther ? (passed - 1)->line : its->lineBehind(seen.line);
    const qint64 time = timeInThisLap(*own, *its, line);
    const qint64 itsTime = isFurther ? std::min(now, (passed - 1)->time) - passed->time
                                     : timeInThisLap(*its, *own, line);
    if (atLine || hasFinished(car) || time <= 0 || itsTime <= 0)
        return measured;
    // When the one ahead comes late, as while a race restarts, so will the other one.
    const qint64 late = isFurther ? 0 : std::max<qint64>(0, now - passed->time - itsTime);
    const qint64 next = passed->time + itsTime + late, expected = seen.time + time + late;
    const qint64 there = expected < now ? std::max(measured, now - next) : expected - next;
    // The one ahead has stopped since the line, and nobody told when.
    const bool hasStopped = isFurther && line == seen.line && !isSlowNow()
        && isFarSlower(itsTime, its->timeBetween(line, line, false));
    const double driven =
        hasStopped ? 1 : std::min(1.0, double(now - seen.time) / double(time + late));
    return std::max<qint64>(0, measured + qint64(driven * double(there - measured)));
}

} // namespace

void CollectWays()
{
    reds = {};
    ways.clear();
    for (const TCompetitorInfo &car : DisplayCompetitors())
        ways.emplace_back(car);
    fieldPace = paceOfField();
    ClosingField().expect();
}

std::optional<qint64> roadGap(const TCompetitorInfo &car, const TCompetitorInfo &other)
{
    return gapBetween(car, other, false);
}

std::optional<qint64> roadGapAtLine(const TCompetitorInfo &car, const TCompetitorInfo &other)
{
    return gapBetween(car, other, true);
}

std::optional<qint64> nearestRoadGap(const TCompetitorInfo &car, const TCompetitorInfo &other)
{
    const std::optional<qint64> behind = roadGap(car, other), ahead = roadGap(other, car);
    return ahead && (!behind || *ahead < *behind) ? std::optional(-*ahead) : behind;
}

qint64 roadLap(const TCompetitorInfo &car)
{
    const Way *way = wayOf(car);
    return way ? usualTime(*way, *way, way->newest()->line) : 0;
}

qint64 gapToCarAhead(const TCompetitorInfo &car)
{
    const int place = car.TrackPosition - 1;
    const int index = TrackPositionOrder.has(place) ? TrackPositionOrder[place].Index : -1;
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    const TCompetitorInfo *ahead = cars.has(index) ? &cars[index] : nullptr;
    const auto measured = [&] { return roadGapAtLine(car, *ahead).value_or(0); };
    // At its line somebody else was ahead, who has gone into the pits since; or this one has come
    // out of them right in front of it.
    if (ahead && car.GapOnTrack > 0 && !isInPits(*ahead) && car.PriorCar != ahead->Number) {
        const auto prior = std::ranges::find(cars, car.PriorCar, &TCompetitorInfo::Number);
        const bool hasComeOut = ahead->LastPitLap > 0 && isOnOutLap(*ahead);
        if (hasComeOut || (prior != cars.end() && isInPits(*prior)))
            return measured();
    }

    // No lap is shorter than the best one, which spares nearly all cars the question.
    const bool isShort = HasTime(car.BestLapTime) && car.GapOnTrack < car.BestLapTime;
    const qint64 lap = isShort || car.GapOnTrack <= 0 ? 0 : roadLap(car);
    // In a small field the first one can be further behind the last.
    return lap <= 0 || car.GapOnTrack <= lap || !ahead ? car.GapOnTrack : measured();
}

Rejoin placeAfterStop(const TCompetitorInfo &car, qint64 lost,
                      std::span<const TCompetitorInfo *const> others)
{
    Rejoin place{&car, nullptr, lost};
    qint64 next = 0; ///< until the one behind comes by
    for (const TCompetitorInfo *other : others) {
        const std::optional<qint64> gap = nearestRoadGap(*other, car);
        // It comes by after each of its own laps. Behind the safety car nobody overtakes.
        const qint64 lap = roadLap(isSlowNow() ? car : *other);
        if (!gap || lap <= 0 || isSlowInSection(*other, StandsFrom))
            continue; // it stands on the track, or nobody knows where it is
        const qint64 first = *gap < 0 ? *gap + lap : *gap;
        const qint64 time = first > lost ? first : first + ((lost - first) / lap + 1) * lap;
        if (!place.behind || time < next) {
            place.behind = other;
            next = time;
        }
        if (time > lap && lost - (time - lap) < place.gap) {
            place.ahead = other;
            place.gap = lost - (time - lap);
        }
    }
    return place;
}

TrackPassage lastSeen(const TCompetitorInfo &car)
{
    const qint64 lap = car.Laps > 0 ? endOfLatestLap(car) : 0;
    if (lap > car.Location.LastCrossingTime)
        return {std::max(0, TrackRecord.ControlLineIndex), lap};
    return onTrack(car, car.Location.LastTimeLineIndex, car.Location.LastCrossingTime);
}

std::optional<UnseenPassage> passedUnseen(const TCompetitorInfo &car)
{
    const qint64 seen = car.Location.LastCrossingTime;
    const bool isMissed = seen > 0 && seen < LatestSilence.end && !isInPits(car);
    const Way *way = isMissed ? wayOf(car) : nullptr;
    if (!way || way->newest()->line < 0 || way->newest()->time <= reds.leftOut(seen))
        return {};
    const qint64 now = reds.leftOut(elapsedNow(ShownSession()));
    return UnseenPassage{way->newest()->line, std::max<qint64>(0, now - way->newest()->time)};
}

TrackPassage latestPassage(const TCompetitorInfo &car)
{
    const TrackPassage seen = lastSeen(car);
    const std::optional<UnseenPassage> unseen = passedUnseen(car);
    if (!unseen || unseen->line <= seen.line)
        return seen;
    return {unseen->line, elapsedNow(ShownSession()) - unseen->ago};
}
