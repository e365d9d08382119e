#include "ClockWarning.h"
#include "Derived.h"
#include "FieldReader.h"
#include "Guarded.h"
#include "Limits.h"
#include "LineCrossing.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "PitLane.h"
#include "RMonDecoder.h"
#include "RMonStart.h"
#include "Registry.h"
#include "SectionTimes.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Track.h"
#include "TrackDistances.h"
#include "TrackSections.h"

#include <QLocale>

#include <cmath>

namespace {

constexpr qint64 Day = MillisecondsPerDay;

// The record's fields

/// "06/14/2025" as a day number, 0 for anything else. Nearly always it is the date of the record
/// before.
int dayOf(QStringView text)
{
    static QString lastText;
    static int lastDay = 0;
    if (text == lastText)
        return lastDay;
    const QList<QStringView> parts = text.split(u'/');
    qint32 month = 0;
    qint32 day = 0;
    qint32 year = 0;
    const bool isDate = parts.size() == 3 && toInteger(parts[0], month) && toInteger(parts[1], day)
        && toInteger(parts[2], year);
    lastText = text.toString();
    lastDay = isDate ? dayNumber(year, month, day) : 0;
    return lastDay;
}

/// False when the text is no time of day.
bool readTimeOfDay(QStringView text, qint32 &time)
{
    time = roundToInt32(TimeTextToSeconds(text.toString()) * 1000);
    const auto isZero = [](QChar c) { return c == u'0' || c == u':' || c == u'.'; };
    return time > 0 ? time < Day
                    : time == 0 && !text.isEmpty() && std::all_of(text.begin(), text.end(), isZero);
}

QString clockWarning(QStringView date)
{
    return u"Clock Error. Computer Clock (%1) does not match data feed.\r\n"
           "Please check the computer clock, must be on or after %2"_qs.arg(
               QLocale().toString(fromDateTime(now()).date(), QLocale::ShortFormat), date);
}

// The track's special lines

struct LineRole
{
    QStringView role;
    QString &line;
    QStringView name;
};

const LineRole *roleOf(QStringView role)
{
    static const LineRole roles[] = {{u"SFT", TrackRecord.ControlLine, u"ControlLine"},
                                     {u"SFP", TrackRecord.PitControlLine, u"PitControlLine"},
                                     {u"POP", PitOutLine, u"PitOut"},
                                     {u"PIP", PitInLine, u"PitIn"}};
    for (const LineRole &known : roles)
        if (known.role == role)
            return &known;
    return nullptr;
}

/// Passings were at the one line of a track that nobody has described. Now that gets its name.
void nameControlLine(const QString &name)
{
    const QString former = TrackRecord.ControlLine;
    const int line = FindOrAddTimeLine(former, false);
    if (!hasStandInSection() || line < 0 || FindOrAddTimeLine(name, false) >= 0)
        return;
    for (DynArray<TTimeLine> *lines : {&TrackRecord.TimeLines, &LapIndexes.TimeLines})
        if (lines->has(line))
            (*lines)[line].Name = name;
    for (TSectionData &section : TrackRecord.Sections)
        for (QString *end : {&section.StartLine, &section.EndLine})
            if (*end == former)
                *end = name;
    for (TCompetitorInfo &car : CompetitorList)
        if (car.Location.LastTimeLine == former)
            car.Location.LastTimeLine = name;
    TrackRecord.ControlLine = name;
}

/// The pit lane, and the way there or from there, now end or begin at another line.
void movePitLane(const QString &line, bool isPitIn)
{
    TTrackData &track = TrackRecord;
    PitSectionIndex = GetSectionIndex(PitSectionName);
    const int pitLap = isPitIn ? track.InLapSectionIndex : track.OutLapSectionIndex;
    if (track.Sections.has(pitLap))
        (isPitIn ? track.Sections[pitLap].EndLine : track.Sections[pitLap].StartLine) = line;
    if (!track.Sections.has(PitSectionIndex))
        return;
    TSectionData &pit = track.Sections[PitSectionIndex];
    (isPitIn ? pit.StartLine : pit.EndLine) = line;
    if (track.MapDefined)
        track.TimeLines[FindOrAddTimeLine(line, false)].Distance =
            isPitIn ? pit.StartDistance : pit.EndDistance;
}

/// The feed says what its special lines are for. True when this one is another than before.
bool takeRole(const LineRole &role, const QString &line)
{
    if (role.line == line || (TrackRecord.MapDefined && role.role == u"SFP"))
        return false;
    if (role.role == u"SFT" && !TrackMapFile.isEmpty() && distanceOf(line) >= 0) {
        News.controlLine = line; // the map turns its outline to it
        News.pitControlLine = TrackRecord.PitControlLine;
        return false;
    }
    DebugLog.write(u"SortTrack = getLineCrossing, %1 Reset @ %2 LineName:%1 %3:%4 LineNr:%5"_qs.arg(
        role.role, formatDateTime(u"h:mm:ss.zzz"_qs, now()), role.name, role.line, line));
    role.line = line;
    TrackRecord.TimeLines[FindOrAddTimeLine(line, false)].IsPitLine = role.role != u"SFT";
    if (role.role.startsWith(u'P'))
        movePitLane(line, role.role == u"PIP");
    return true;
}

/// Where cars come in or go out there is a pit lane, whether or not a record has described it. Its
/// other end may be yet to come.
bool addPitLane()
{
    TTrackData &track = TrackRecord;
    if (GetSectionIndex(PitSectionName) >= 0 || track.Sections.size() >= Limits::Sections)
        return false;
    for (QString *end : {&PitInLine, &PitOutLine})
        if (FindOrAddTimeLine(*end, false) < 0) // it is that of another track
            end->clear();
    TSectionData &pit = track.Sections.append();
    pit.Name = pit.Alias = PitSectionName;
    pit.StartLine = PitInLine;
    pit.EndLine = PitOutLine;
    pit.StartDistance = pit.EndDistance = -1;
    pit.SectionType = u"P"_qs;
    pit.FromFeed = true;
    addPitLaps();
    return true;
}

void followLines()
{
    if (!TrackRecord.MapDefined || TrackRecord.TimeLines.isEmpty()) {
        guarded("RebuildSections", [] { RebuildSections(true); });
        return;
    }
    // The distances are those of the track map.
    FindSpecialLines();
    TrackLinesChanged();
}

/// The index of the time line, -1 for one that the track doesn't have. Those with a role are added.
int findLine(const QString &name, QStringView roleText)
{
    const LineRole *role = roleOf(roleText);
    if (!role || name.isEmpty())
        return FindOrAddTimeLine(name, false);
    if (role->role == u"SFT")
        nameControlLine(name);
    const bool isKnown = FindOrAddTimeLine(name, false) >= 0;
    if (FindOrAddTimeLine(name, true) < 0)
        return -1;
    bool isOther = takeRole(*role, name) || !isKnown;
    if (PitSectionIndex < 0 && role->role.startsWith(u'P'))
        isOther |= addPitLane();
    if (isOther)
        followLines();
    return FindOrAddTimeLine(name, false);
}

/// The feed's clocks have no date. By the date of a crossing the session may have begun on another
/// day than it seemed, as when it was opened before midnight and started after it. True when the
/// start is another one now.
bool correctStartDate(int day, qint32 time)
{
    TSessionInfo &session = SessionRecord;
    const bool isStarted = session.StartTimeOfDay > 0;
    const double start = session.StartTimeOfDay / double(Day);
    const double late = day + time / double(Day) - session.StartDate - start
        - session.ElapsedSeconds / SecondsPerDay;
    const double days = std::round(late);
    int date = std::abs(day - session.StartDate) <= 365 ? session.StartDate : day;
    if (isStarted && std::abs(late - days) < 1.0 / 24)
        date = session.StartDate + int(days);
    if (date == session.StartDate)
        return false;
    if (isStarted)
        return correctSessionStart(date * Day + session.StartTimeOfDay);
    session.StartDate = date;
    return false;
}

/// For cars and classes that the feed has not introduced.
void takeClass(TCompetitorInfo &car, QStringView numberText, QStringView name)
{
    qint32 number = -1;
    if (name.isEmpty() || !toInteger(numberText, number))
        number = -1;
    if (ClassList.has(number) && ClassList[number].Name.isEmpty()) {
        ClassList[number].Name = name.toString();
        ClassList[number].LSPThreshold = GetClassLSPThreshold(ClassList[number].Name);
        MarkChanged(Derived::ClassLeaders);
    }
    if (name.isEmpty() || !car.ClassName.isEmpty())
        return;
    car.ClassName = name.toString();
    if (number >= 0 && number < Limits::Classes)
        car.ClassIndex = number;
    MarkChanged(Derived::ClassLeaders);
}

/// A line in the pit lane has the name of the one beside it on the track, with a "P" for the "T".
int besideOnTrack(int line)
{
    const QString &name = TrackRecord.TimeLines[line].Name;
    const qsizetype pit = name.indexOf(u'P');
    return pit < 0 ? line : FindOrAddTimeLine(QString(name).replace(pit, 1, u'T'), false);
}

/// The total time of the car's latest lap. After a passing its race record may still be to come.
qint64 toldElapsed(const TCompetitorInfo &car)
{
    for (const int lap : {car.Laps + 1, car.Laps})
        if (car.LapList.has(lap) && car.LapList[lap].ElapsedTime > 0)
            return car.LapList[lap].ElapsedTime;
    return car.ElapsedTime;
}

} // namespace

void TRMON::settleStart(LineCrossing &crossing, QStringView date)
{
    const TSessionInfo &session = SessionRecord;
    const qint64 elapsed = toldElapsed(crossing.car);
    if (crossing.role != u"SFT" || !isFlag(session.TrackStatus, u"GY") || elapsed <= 0
        || double(elapsed) <= (session.ElapsedSeconds - 5) * 1000)
        return;
    const QString note = session.StartTimeOfDay > 0 ? u" UpdateElapsedTime new StartTime $L #"_qs
                                                    : u" UpdateElapsedTime set StartTime $L #"_qs;
    const qint32 formerDate = session.StartDate;
    if (!correctSessionStart(formerDate * Day + crossing.record.TOD - elapsed))
        return;
    News.announcement =
        u"%1%2 (%3 )"_qs.arg((News.announcement + note).trimmed(), crossing.car.Number, date);
    crossing.record.TOD -= (session.StartDate - formerDate) * Day;
    UpdateElapsedTime();
}

void TRMON::getLineCrossing(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    const auto next = [&fields] { return fields.next().trimmed(); };
    next();
    const QString number = next().toString();
    if (isNoCar(number))
        return;
    const int index = FindOrAddCompetitor(number, -1, true);
    if (index < 0)
        return reportInvalid(u"Number", number);
    const QString name = next().toString();
    if (name.isEmpty())
        return;
    const QStringView role = next();
    const int line = findLine(name, role);

    const QStringView date = next();
    int day = dayOf(date);
    if (day > 0)
        clockIsBehind(day, [date] { return clockWarning(date); });
    const QStringView clock = next();
    qint32 time = 0;
    if (!readTimeOfDay(clock, time))
        return reportInvalid(u"TimeOfDay", clock);
    TSessionInfo &session = SessionRecord;
    if (day == 0)
        day = session.StartDate > 0 ? session.StartDate : int(now());
    if (m_retelling.mayBeBehind()
        && day + time / double(Day) <= CompetitorList[index].Location.LastCrossingDateTime)
        return;
    if (correctStartDate(day, time))
        UpdateElapsedTime();
    if (line < 0)
        return;

    TCompetitorInfo &car = CompetitorList[index];
    const QStringView classNumber = next();
    takeClass(car, classNumber, next());
    LineCrossing crossing{car, line, role, {}};
    crossing.trackLine = besideOnTrack(line);
    crossing.isInPitLane =
        PitOutLineIndex < PitInLineIndex || (line >= PitInLineIndex && line < PitOutLineIndex);
    crossing.timeOfDay = time; // begins anew at midnight
    TCrossingInfo &record = crossing.record;
    record.Number = number;
    record.TimeLine = name;
    record.TrackStatus = session.TrackStatus;
    record.CrossingStatus = isPitLine(line) ? u"P"_qs : u"T"_qs;
    record.DateTime = day + time / double(Day);
    record.TOD = (day - session.StartDate) * Day + time;
    settleStart(crossing, date);
    record.ElapsedTime = record.TOD - session.StartTimeOfDay;
    crossing.isTimed = session.StartTimeOfDay > 0;
    crossing.sinceLastLine =
        roundToInt((record.DateTime - car.Location.LastCrossingDateTime) * double(Day));
    const qint64 last = TrackRecord.TimeLines[line].LastCrossingTOD;
    crossing.sinceLastCar = last > 0 ? record.TOD - last : 0;
    if (takeCrossing(crossing))
        News.crossed = index;
}
