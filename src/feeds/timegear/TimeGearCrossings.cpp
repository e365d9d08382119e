#include "BestTimes.h"
#include "Derived.h"
#include "LapNumbers.h"
#include "LineCrossing.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "Passes.h"
#include "PitLane.h"
#include "Registry.h"
#include "SectionTimes.h"
#include "SessionFlags.h"
#include "Stints.h"
#include "TimeGearCars.h"
#include "TimeGearDecoder.h"
#include "TimeGearFields.h"
#include "TimeGearLap.h"
#include "TimeGearSession.h"
#include "TimeGearStart.h"
#include "Track.h"

#include <cmath>

namespace {

/// When a car has several entries for a qualifying, the one that is on its run.
int findCar(const QString &number, qint32 transponder)
{
    const int index = carOf(number, transponder);
    if (SessionRecord.RunName != u"Indy Qualifying")
        return index;
    const std::vector<int> entries = FindCompetitorsByNumber(number, -1, transponder);
    const auto running = std::find_if(entries.rbegin(), entries.rend(), [](int entry) {
        return CompetitorList[entry].QualifyingStatus == u"Qualifying";
    });
    return entries.size() > 1 && running != entries.rend() ? *running : index;
}

/// Until then it has no line that is known to end the lap.
bool isTrackDescribed()
{
    return !TrackRecord.TrackInfoText.isEmpty()
        || !(TrackRecord.Sections.isEmpty() || hasStandInSection());
}

/// No section needs to end at the control line in the pit lane. After a restore the first crossing
/// may come before the feed tells the line again.
int findLine(const QString &name)
{
    const int known = FindOrAddTimeLine(name, false);
    if (known >= 0 || name != TrackRecord.PitControlLine)
        return known;
    FindOrAddTimeLine(name, true);
    RebuildSections(false);
    return FindOrAddTimeLine(name, false);
}

/// The session's time at a moment on the clock of the line, in microseconds since 1970. That clock
/// may be some hours or minutes off the heartbeat's.
qint64 elapsedAtMoment(quint64 microseconds)
{
    constexpr double UnixDay = 25569;
    constexpr double MinutesPerDay = 1440;
    const TSessionInfo &session = SessionRecord;
    const DateTime clock = session.CurrentDateTime > 0 ? session.CurrentDateTime : now();
    const DateTime start = session.StartDateTime > 0
        ? session.StartDateTime
        : clock - session.ElapsedSeconds / SecondsPerDay;
    const DateTime moment = double(microseconds) / (SecondsPerDay * 1e6) + UnixDay;
    const double minutesOff = std::round((moment - clock) * MinutesPerDay);
    const double minutes = (moment - start) * MinutesPerDay - minutesOff;
    return elapsedAt(session.StartTimeOfDay + roundToInt(minutes * double(timeUnits(60000))));
}

/// Microseconds since 1970 are more than any time of a session.
qint64 readElapsed(QStringView text, bool isMoment)
{
    if (qint32 elapsed = 0; !isMoment && toHexInteger(text, elapsed))
        return elapsed;
    bool isNumber = false;
    const quint64 microseconds = text.toULongLong(&isNumber, 16);
    return isNumber ? elapsedAtMoment(microseconds) : hexInteger(text); // which throws
}

QStringView roleOf(int line)
{
    const TTrackData &track = TrackRecord;
    return line == track.ControlLineIndex   ? u"SFT"
        : line == track.PitControlLineIndex ? u"SFP"
        : line == PitInLineIndex            ? u"PIP"
        : line == PitOutLineIndex           ? u"POP"
                                            : u"";
}

bool isInPitLane(int line)
{
    const int in = PitInLineIndex;
    const int out = PitOutLineIndex;
    if (in == out || TrackRecord.IsOval)
        return true;
    return in < out ? line >= in && line < out : line >= in || line < out;
}

/// Before the start only the feed's clock tells when it was.
void setTimeOfDay(TCrossingInfo &record)
{
    TSessionInfo &session = SessionRecord;
    if (record.ElapsedTime < 1) {
        record.TOD = session.FeedTimeOfDay;
        record.DateTime = session.CurrentDateTime;
        return;
    }
    if (session.StartDateTime <= 0) // to the second, until a section tells it
        session.StartDateTime = session.CurrentDateTime - session.ElapsedSeconds / SecondsPerDay;
    record.TOD = timeOfDayNow(record.ElapsedTime);
    record.DateTime = dateTimeAt(record.TOD);
}

LineCrossing crossingAt(TCompetitorInfo &car, int index, const TCrossingInfo &record)
{
    const TTimeLine &line = TrackRecord.TimeLines[index];
    LineCrossing crossing{car, index, roleOf(index), record};
    const int trackLine = FindOrAddTimeLine(line.TrackLine, false);
    crossing.trackLine = trackLine < 0 ? index : trackLine;
    crossing.isInPitLane = isInPitLane(index);
    crossing.isFollowing = isRace() || !line.IsPitLine;
    crossing.isTimed = record.ElapsedTime > 0;
    crossing.timeOfDay = record.TOD;
    crossing.tellsPushToPass = true;
    // Before the start the records come in order.
    crossing.sinceLastLine =
        crossing.isTimed ? record.ElapsedTime - car.Location.LastCrossingTime : 1;
    if (crossing.isTimed && line.LastCrossingElapsed > 0)
        crossing.sinceLastCar = record.ElapsedTime - line.LastCrossingElapsed;
    return crossing;
}

/// The record of a section that ends there may have come first.
void settleStartAt(const TCompetitorInfo &car, const TCrossingInfo &record)
{
    if (record.ElapsedTime < 1)
        return;
    for (const int index : SectionsAtLine(record.TimeLine).ends) {
        const TSectionTimes *section =
            sectionOfLap(car, std::max(car.CurrentLap, car.Laps + 1), index);
        if (section && isTold(*section))
            return settleStart(section->EndTOD, record.ElapsedTime);
    }
}

/// The record of the lap may come later, or not at all.
void completeLap(TCompetitorInfo &car, const TCrossingInfo &record)
{
    const PooledText flag = record.TrackStatus;
    const int lap = record.Lap - 1;
    if (flag.isEmpty() || isCold(flag.text()))
        return;
    // It had finished when the program joined.
    const bool onlyComesHome = hasFinished(car) && car.StintList.isEmpty()
        && record.ElapsedTime > car.ElapsedTime + samePassage();
    car.TrackStatus = flag;
    if (lap > car.Laps)
        car.LapList[lap].TrackStatus = flag;
    if (isFlag(flag, u"K")) { // whether that lap counts is up to its record
        if (!onlyComesHome)
            CloseStint(car, qint32(record.ElapsedTime), lap);
        return;
    }
    if (lap <= car.Laps)
        return;
    car.Laps = lap;
    car.CurrentLap = record.Lap;
    car.ElapsedTime = record.ElapsedTime;
    car.TOD = ifStartKnown(record.TOD);
    MarkResultsChanged();
}

/// The rules of the pit lane begin with the first lap, but a car may come back without one.
void comeInAgain(const LineCrossing &crossing)
{
    const bool leaves = !crossing.isInPitLane || crossing.role == u"POP";
    crossing.car.Status = leaves ? CarStatus::Active : CarStatus::InPits;
}

void take(LineCrossing &crossing)
{
    TCompetitorInfo &car = crossing.car;
    const int lineBefore = car.Location.LastTimeLineIndex;
    if (!takeCrossing(crossing))
        return;
    if (crossing.record.Lap == 0 && wasInPitLane(crossing.record))
        comeInAgain(crossing);
    if (lineBefore == TrackRecord.ControlLineIndex || lineBefore == TrackRecord.PitControlLineIndex)
        car.LapMinGapOnStraights = 0;
    if (crossing.isFollowing && isTowLine(crossing.record.TimeLine))
        takeSmallerGap(car.LapMinGapOnStraights, crossing.record.GapOnTrack);
    if (crossing.role == u"SFT" || crossing.role == u"SFP")
        completeLap(car, crossing.record);
    if (isRace())
        CountNewPasses(car, lineBefore, crossing.line, crossing.record);
}

} // namespace

void TTimeGear::DecodeLineCrossing(const QString &packet)
{
    TimeGearFields fields(packet);
    fields.skip(3);
    const QString session = sessionCodeOf(fields.next());
    const QString number = fields.next().trimmed().toString();
    const QStringView transponderText = fields.next().trimmed();
    const QString name = fields.next().toString();
    qint32 transponder = -1;
    toHexInteger(transponderText, transponder);
    const int index = findCar(number, transponder);
    const int line = index >= 0 && isTrackDescribed() ? findLine(name) : -1;
    if (line < 0)
        return;

    TCompetitorInfo &car = CompetitorList[index];
    TCrossingInfo record;
    record.Number = number;
    record.TimeLine = name;
    record.OTRemain = car.PushToPassCount;
    record.Source = fields.next().toString();
    record.ElapsedTime = readElapsed(fields.next().trimmed(), transponderText == u"-1");
    record.TrackStatus = toldFlag(fields.next(), double(record.ElapsedTime)).toString();
    record.CrossingStatus = fields.next().toString();
    if (record.CrossingStatus.isEmpty())
        record.CrossingStatus = isPitLine(line) ? u"P"_qs : u"T"_qs;
    if (SessionRecord.StartTimeOfDay < 1)
        settleStartAt(car, record);
    setTimeOfDay(record);

    const bool wasInUse = TrackRecord.TimeLines[line].Enabled;
    LineCrossing crossing = crossingAt(car, line, record);
    crossing.session = session;
    if (InputFilters[FilterSection].checked)
        crossing.toldSections = m_toldSections;
    take(crossing);
    if (!wasInUse && TrackRecord.TimeLines[line].Enabled)
        ValidateTimelines(startOfLastLap(car));
    News.crossed = index;
}
