#include "ClearSession.h"
#include "ClockWarning.h"
#include "FieldReader.h"
#include "Guarded.h"
#include "Host.h"
#include "InputPass.h"
#include "Model.h"
#include "Numbers.h"
#include "RMonDecoder.h"
#include "Registry.h"
#include "ResultRows.h"
#include "RunDescription.h"
#include "RunIdentity.h"
#include "RunType.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "Stints.h"
#include "TextLiterals.h"
#include "Track.h"

#include <QDate>

#include <array>
#include <cmath>

namespace {

/// A series that the description names, or else the classes.
QString seriesOf(const QString &description)
{
    static const std::pair<QStringView, QStringView> known[] = {
        {u"CTSCC", u"CTSCC"}, {u"ROLEX", u"ROLEX SERIES"}, {u"ALMS", u"ALMS"}};
    for (const auto &[word, series] : known)
        if (description.contains(word, Qt::CaseInsensitive))
            return series.toString();
    return seriesOfClasses();
}

void storeRunType()
{
    const TSessionInfo &session = SessionRecord;
    const bool wasOther =
        SessionInfoTable
            .select(u"WHERE SessionCode = ? AND RunType NOT LIKE 'R%'"_qs, {session.SessionCode})
            .next();
    if (wasOther && isRace())
        storePlacesOfRace();
    SessionInfoTable.put({{"SessionCode", session.SessionCode}}, {{"RunType", session.RunType}});
}

/// "14 Jun 25" or "14/6/25" as a day number, 0 for anything else.
int dayOf(QStringView text)
{
    static constexpr std::array<QStringView, 12> months = {u"Jan", u"Feb", u"Mar", u"Apr",
                                                           u"May", u"Jun", u"Jul", u"Aug",
                                                           u"Sep", u"Oct", u"Nov", u"Dec"};
    const QStringList parts = text.trimmed().toString().replace(u' ', u'/').split(u'/');
    qint32 day = 0;
    qint32 month = 0;
    qint32 year = 0;
    if (parts.size() != 3 || !toInteger(parts[0], day) || !toInteger(parts[2], year))
        return 0;
    if (!toInteger(parts[1], month))
        month = int(std::find(months.begin(), months.end(), parts[1]) - months.begin()) + 1;
    return dayNumber(year, month, day);
}

/// The checkered flag is still out: nobody has closed it yet.
void closeFormerRun(DateTime checkered)
{
    const QString pattern = u"h:mm:ss.zzz"_qs;
    DebugLog.write(
        u"New Session (New RunNr in RMON) @ %1 - Checkered Flag at:%2 LastStatus: %3"_qs.arg(
            formatDateTime(pattern, now()), formatDateTime(pattern, checkered),
            SessionRecord.PreviousTrackStatus));
    host().closeSession();
}

} // namespace

void TRMON::DecodeRunDescription(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    qint32 number = 0;
    if (!fields.nextInteger(number))
        return reportInvalid(u"RunNr", fields.rest());
    const QString description = fields.next().toString().remove(u'"');
    if (description.isEmpty())
        return;
    const bool isOverridden = InputFilters[OverrideSession].checked;
    const bool isNextLoaded = opensWithGrid() // while the program was away
        || (m_followsInit && mayBeOver());
    if (number == SameSession && !isOverridden && isNextLoaded)
        leaveFinishedRun();
    if (number == SameSession && m_awaitsNextRun) {
        RunNr = number;
        return;
    }

    TSessionInfo &session = SessionRecord;
    const bool hasSameNumber = number == session.RunNumber;
    if (!isOverridden) {
        if (packet != LastRunPacket && !beginRun(number, description))
            return;
        session.SessionCode = u"RMON"_qs;
    }
    if (number != SameSession) {
        m_hadRun = true;
        m_awaitsNextRun = false;
        m_isToldAgain = hasSameNumber && !isOverridden && (mayBeOver() || isFieldSetBack());
    }
    RunNr = session.RunNumber = number;
    LastRunPacket = packet;
    session.RunDescription = session.EventName = description;
    if (!isWritten(SessionInfoTable))
        return;
    storeRunType();
    SessionInfoTable.put({{"SessionCode", session.SessionCode}},
                         {{"RunName", session.EventName}, {"RunNr", number}});
}

/// The description is another one than before, which may only be another text for the same run.
/// False when the session is to stay.
bool TRMON::beginRun(int number, const QString &description)
{
    TSessionInfo &session = SessionRecord;
    const RunDescription run(description);
    // Some servers give all runs of a day one number. But a run may be renamed until it is closed,
    // or the next one loaded behind an "$I".
    const bool isLeft = isFlag(session.TrackStatus, u"UC") || (m_followsInit && mayBeOver());
    const bool hasOtherName = !session.EventName.isEmpty() && description != session.EventName
        && (run.type != session.RunName || run.number != session.RunSequence
            || (isLeft && (hasResults() || holdsLaps(SessionDatabase))));
    const bool hasFormer = session.RunNumber > 0 || !LastRunPacket.isEmpty();
    const bool isOther = hasFormer && (number != session.RunNumber || hasOtherName);
    if (isOther && number != SameSession) {
        if (std::exchange(m_isToldAgain, false))
            m_nextRun.clear(); // it was the finished run, after all
        m_isPutOff = !leaveRun();
        if (m_isPutOff)
            return false;
    }

    session.Series = seriesOf(description);
    session.RunName = run.type;
    session.RunSequence = run.number;
    if (description.contains(u"StartRank", Qt::CaseInsensitive)) {
        session.RunName = u"Race"_qs;
        session.SessionStatus = u"Waiting to Begin"_qs;
        session.TrackStatus = u"UNFLAGGED"_qs;
        session.ElapsedSeconds = 0;
        session.RaceTimeText = u"0"_qs;
    }
    // What it is for the user it is in its file, too, which may know it from an earlier start.
    const bool isKnown = hasFormer && !isOther && !run.isClear && !session.RunType.isEmpty()
        && !InputFilters[LapRank].checked;
    const bool isOver = number == SameSession && m_hadRun; // the name may be the next one's
    if (!isKnown && !isOver)
        setRunType();
    return true;
}

/// The name tells it, unless the user does.
void TRMON::setRunType()
{
    if (InputFilters[LapRank].checked)
        takeRunType(u"R"_qs);
    else if (!SessionRecord.RunName.isEmpty())
        takeRunType(SessionRecord.RunName.left(1));
}

void TRMON::rankAsChosen()
{
    setRunType();
    storeChosenType();
}

void TRMON::storeChosenType()
{
    if (RunNr < 1 || !isWritten(SessionInfoTable)) // it is another session that is shown
        return;
    storeRunType();
    updateResultRows(); // no burst may follow
}

bool TRMON::leaveRun()
{
    if (!host().mayBeginRun())
        return false;
    TSessionInfo &session = SessionRecord;
    guarded("EndAllStints", EndAllStints);
    finishBurst();
    if (std::exchange(m_isCorrected, false))
        host().closeSession();
    else if (RunNr > 0 && isFlag(session.TrackStatus, u"K"))
        closeFormerRun(CheckeredTime);
    else if (isRunOn(session.TrackStatus)) // it was never closed
        host().closeSession();
    ClearSession(); // the tables too: all runs have the same session code
    session.StartDate = m_initDate;
    m_corrections.clear();
    m_entries.clear();
    return true;
}

TRMON::ToldLaps TRMON::lapsIn(const QString &result) const
{
    FieldReader fields(result, m_delimiter);
    fields.skip(2);
    const int car = FindOrAddCompetitor(fields.next().toString());
    ToldLaps laps;
    toInteger(fields.next().trimmed(), laps.told); // an empty text stands for none
    laps.known = CompetitorList.has(car) ? CompetitorList[car].Laps : 0;
    return laps;
}

bool TRMON::isFieldSetBack() const
{
    if (isFlag(SessionRecord.TrackStatus, u"GYW") && !m_emptySince)
        return false;
    int driven = 0;
    int setBack = 0;
    for (const TCompetitorInfo &car : CompetitorList) {
        driven += car.Laps > 0;
        setBack += car.Laps > 0 && m_nextRun.hasResultOf(car.Number);
    }
    return setBack > 1 && setBack * 2 > driven;
}

bool TRMON::mayBeOver() const
{
    return isFlag(SessionRecord.TrackStatus, m_emptySince ? u"GYRWKC" : u"KC");
}

bool TRMON::isNextRun(const QString &status, double timeOfDay, double elapsed) const
{
    constexpr double LeastStep = 60; ///< seconds; clocks are set back somewhat in a run, too
    constexpr double Jitter = 2;
    const TSessionInfo &session = SessionRecord;
    const bool isOver = isFlag(session.TrackStatus, u"KC");
    // One that was stopped may go on, but not from 0.
    const bool isAborted = (m_emptySince || m_followsInit) && elapsed < LeastStep;
    // Where both tell of it, it may have been stopped in its first minute.
    const bool isSurelyAborted = isAborted && m_emptySince && m_followsInit;
    if (RunNr != session.RunNumber || !isRunNumber(RunNr, session.SessionCode)
        || InputFilters[OverrideSession].checked || !(isOver || isAborted) || !isRunOn(status))
        return false;
    // The program may come back to the feed when the next run has driven longer than this one.
    const double start = timeOfDay - elapsed;
    const double formerStart = session.CurrentDateTime * SecondsPerDay - session.ElapsedSeconds;
    const bool isLaterDay = CheckeredTime > 0 && now() - CheckeredTime > 0.5;
    return elapsed < session.ElapsedSeconds - (isSurelyAborted ? Jitter : LeastStep)
        || (isOver
            && (isLaterDay
                || std::abs(std::remainder(start - formerStart, SecondsPerDay))
                    > LongestPauseOfRun));
}

bool TRMON::beginNextRun()
{
    const QString run =
        u"$B%1%2%1\"%3\""_qs.arg(m_delimiter, QString::number(RunNr), SessionRecord.EventName);
    const NextRun entries = m_entries;
    if (!leaveRun())
        return false;
    m_nextRun.completeFrom(entries);
    LastRunPacket.clear();
    take(*recordType(u"$B"), run);
    return true;
}

/// The program may have joined the feed when the run was over.
bool TRMON::hasFinishedRun() const
{
    const auto hasResult = [](const TCompetitorInfo &car) { return car.Laps != 0; };
    return !CompetitorList.isEmpty()
        && (m_hadRun || std::any_of(CompetitorList.begin(), CompetitorList.end(), hasResult));
}

/// The server loads the next run, whose number comes when it starts.
void TRMON::leaveFinishedRun()
{
    if (m_awaitsNextRun || m_runsUnnumbered || !hasFinishedRun())
        return;
    m_awaitsNextRun = true;
    if (std::exchange(m_isCorrected, false)) { // its snapshot is older than that
        finishBurst();
        host().closeSession();
    }
    if (!isFlag(SessionRecord.TrackStatus, u"UC"))
        endRun(SessionRecord.RaceTimeText);
}

/// Many a race is only called "Saturday 8 Hour". The user alone can tell what it is, and may forget
/// to take that back for the next practice.
void TRMON::offerRaceRanking()
{
    const TSessionInfo &session = SessionRecord;
    const bool hasDistance = session.RaceLaps > 0 || session.TimeToGoSeconds > 0;
    const bool isForgotten =
        InputFilters[LapRank].checked && isRunTypeTold() && session.RunName != u"Race";
    if (!(hasDistance || isForgotten) || isFlag(session.TrackStatus, u"UKC")
        || m_offeredRun == LastRunPacket)
        return;
    m_offeredRun = LastRunPacket;
    if (isForgotten)
        host().announce(u"\"%1\" is ranked as a race: \"Lap Rank\" is checked in "
                        "Configuration (Alt+C) > Feed"_qs.arg(session.RunDescription));
    else if (!isRace() && !isRunTypeTold())
        host().announce(
            u"Is \"%1\" a race? Check \"Lap Rank\" in Configuration (Alt+C) > Feed"_qs.arg(
                session.RunDescription));
}

/// Such a run is not over at an "$I", which a server also sends after a reconnect.
void TRMON::followUnnumberedRun(const QString &flag)
{
    const bool runs = RunNr == SameSession && isFlag(flag, u"GY");
    if (!std::exchange(m_runsUnnumbered, runs) && runs && m_awaitsNextRun)
        host().announce(u"A run without a number is under way. The finished one stays until the "
                        "feed tells that number, or the session is cleared."_qs);
}

void TRMON::DecodeSettings(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    const QStringView name = fields.next();
    const QString value = fields.next().toString();
    if (name.compare(u"TRACKLENGTH", Qt::CaseInsensitive) == 0)
        setTrackLength(value);
    else if (name.compare(u"TRACKNAME", Qt::CaseInsensitive) == 0)
        setTrackName(value);
}

void TRMON::setTrackLength(const QString &value)
{
    double miles = 0;
    if (!feedNumber(value, miles) || miles < 0)
        return reportInvalid(u"TrackLength", value);
    if (!value.contains(u'.'))
        miles /= 1000;
    if (std::exchange(m_toldLength, value) != value || SessionRecord.TrackLength == 0)
        takeTrackLength(miles);
    if (isWritten(SessionInfoTable))
        SessionInfoTable.put(
            {{"SessionCode", SessionRecord.SessionCode}},
            {{"TrackLength", TrackRecord.TrackLength}, {"Sections", TrackRecord.SectionCount}});
}

void TRMON::takeTrackLength(double miles)
{
    TTrackData &track = TrackRecord;
    // Until now a map may have lent its own, and last weekend's may still be loaded.
    const bool isLent =
        track.TrackLength > 0 && SessionRecord.TrackLength == 0 && miles > 0 && hasStandInSection();
    SessionRecord.TrackLength = miles;
    if (track.TrackLength == 0 || isLent)
        track.TrackLength = miles;
    for (TSectionData &section : track.Sections)
        if ((section.Length == 0 && section.SectionType != u"P")
            || (isLent && section.Name == u"LAP"))
            section.Length = miles;
    if (isLent)
        RebuildSections(true);
}

void TRMON::setTrackName(const QString &name)
{
    TTrackData &track = TrackRecord;
    SessionRecord.TrackName = track.TrackName = name;
    if (track.TrackInfoText.isEmpty()) // else the feed's track record told the venue
        track.Venue = name;
    if (isWritten(SessionInfoTable))
        SessionInfoTable.put({{"SessionCode", SessionRecord.SessionCode}},
                             {{"EventName", name},
                              {"EventShortName", name},
                              {"TrackName", name},
                              {"Venue", track.Venue}});
}

void TRMON::DecodeInitRecord(const QString &packet)
{
    FieldReader fields(packet, m_delimiter);
    fields.next();
    fields.next(); // time of day
    const QStringView text = fields.next();
    const int date = dayOf(text);
    if (date == 0)
        DebugLog.write(u"Error setting StartDate using $I (%1)"_qs.arg(text));
    else
        clockIsBehind(date, [] {
            return u"Computer Date invalid, does not match data feed. "
                   "Please check the computer clock."_qs;
        });
    News.status += u"Init/Start Message Received\r\n"_qs;
    m_validateCompetitors = true;
    if (!std::exchange(m_isToldAgain, false)) // else what came since then is of the same run
        m_nextRun.clear();
    m_followsInit = m_hadRun && !InputFilters[OverrideSession].checked;
    m_isInitMissing = false;
    if (RunNr == SameSession && !InputFilters[OverrideSession].checked)
        leaveFinishedRun();
    if (date == 0)
        return;
    m_initDate = date;
    if (!m_awaitsNextRun && (SessionRecord.StartDate <= 0 || SessionRecord.StartTimeOfDay <= 0))
        SessionRecord.StartDate = date;
}
