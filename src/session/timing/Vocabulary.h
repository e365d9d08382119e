#pragma once

#include "Durations.h"
#include "Flags.h"
#include "Model.h"

/// What cars, runs and times are asked everywhere: ask here, and never compare the texts and
/// figures that stand for it. Flags have theirs in Flags.h, laps in Laps.h, time lines and sections
/// in PitLane.h.

/// What TCompetitorInfo::Status says, also in tables and snapshots. A feed may tell other texts.
namespace CarStatus {
inline const QString Active = u"Active"_qs;
inline const QString Stalled = u"(Active)"_qs;
inline const QString InPits = u"In Pit"_qs;
inline const QString NotBeenOut = u"IN PIT"_qs; ///< since it was entered
} // namespace CarStatus

inline bool isActive(const TCompetitorInfo &car)
{
    return car.Status == CarStatus::Active;
}
/// In the pits, also before its first run.
inline bool isInPits(const TCompetitorInfo &car)
{
    return QStringView(car.Status).trimmed().compare(CarStatus::InPits, Qt::CaseInsensitive) == 0;
}
/// In the pits, as far as anybody knows: it was entered, and not seen running since.
inline bool hasNotBeenOut(const TCompetitorInfo &car)
{
    return car.Status == CarStatus::NotBeenOut;
}
/// In the pits after a run.
inline bool hasComeIn(const TCompetitorInfo &car)
{
    return isInPits(car) && !hasNotBeenOut(car);
}

/// It had stopped before the program joined, and nobody knows where.
inline bool hadStopped(const TCompetitorInfo &car)
{
    return car.Status.isEmpty() && car.Laps > 0;
}

/// It has taken the checkered flag, or came round when the session was over.
inline bool hasFinished(const TCompetitorInfo &car)
{
    return isFlag(car.TrackStatus, u"CK");
}

// Not all entries race. What they are is told by the class and by the first letters of the number.

inline bool isSafetyCar(QStringView number, QStringView className)
{
    return className == u"Safety" || number.startsWith(u"SC");
}
inline bool isEmergencyCar(QStringView number)
{
    return number.startsWith(u'E');
}
/// One of those of the track.
inline bool isOfficialCar(const TCompetitorInfo &car)
{
    return isSafetyCar(car.Number, car.ClassName) || isEmergencyCar(car.Number);
}
/// A sensor of the pit lane, which some feeds enter as a car.
inline bool isSensor(QStringView number)
{
    return number == u"PPS";
}
inline bool isPaceCar(QStringView number)
{
    return number.startsWith(u"PC");
}
/// Neither of these has a place among the cars, nor has any other entry with a "P".
inline bool hasNoPlace(QStringView number)
{
    return number.startsWith(u'P');
}
/// No pace or safety car, and no unknown transponder ("UN"). There are race cars with an "E", too.
inline bool isRaceCar(QStringView number, QStringView className)
{
    return !hasNoPlace(number) && !number.startsWith(u"UN") && !isSafetyCar(number, className);
}
inline bool isRaceCar(const TCompetitorInfo &car)
{
    return isRaceCar(car.Number, car.ClassName);
}

/// The car at a place of an order of the live session, null when there is none.
inline TCompetitorInfo *liveCarAt(const TArrayOfScoreboard &order, int place)
{
    const int index = order.has(place) ? order[place].Index : -1;
    return CompetitorList.has(index) ? &CompetitorList[index] : nullptr;
}
inline TCompetitorInfo *liveLeader()
{
    return liveCarAt(LiveOrder, 1);
}

/// Ranked by laps and time; any other run goes by the best lap. What the replay remote shows is of
/// the same run.
inline bool isRace(const TSessionInfo &session = SessionRecord)
{
    return session.RunType.compare(u"R", Qt::CaseInsensitive) == 0;
}

inline bool isQualifying(const TSessionInfo &session = SessionRecord)
{
    return session.RunType == u"Q";
}
/// There whole runs are compared, not single laps.
inline bool isOvalQualifying(const TSessionInfo &session = SessionRecord)
{
    return isQualifying(session) && TrackRecord.IsOval;
}

/// TSessionInfo::LapsToGo of a run that goes by time. Some feeds tell 0 there.
inline constexpr qint32 NoLapsToGo = 99999;

/// By the session's code.
inline bool isRMonitor(const QString &code)
{
    return code == u"RMON";
}
/// The feed tells with each lap how often the car has stopped, and with each flag how long there
/// was which: who joins late knows it all the same.
inline bool tellsTotals(const TSessionInfo &session = SessionRecord)
{
    const QString &code = session.SessionCode;
    return !code.isEmpty() && !isRMonitor(code) && code != u"CSV";
}

/// The times of a session count in these.
inline double unitsPerSecond(const TSessionInfo &session = SessionRecord)
{
    return 1000.0 * std::max(1, session.TimeUnitFactor);
}
inline qint64 timeUnits(qint64 milliseconds)
{
    return milliseconds * std::max(1, SessionRecord.TimeUnitFactor);
}
inline qint64 timeUnits(Milliseconds duration)
{
    return timeUnits(qint64(duration.count()));
}

/// What stands for a time that there is not: the feeds tell it, and so do records and settings.
inline qint64 NoLapTime()
{
    return timeUnits(3'599'999);
}
/// A time that is one. Some leave out the milliseconds of the "none" value.
inline bool HasTime(qint64 time)
{
    return time > 0 && time < timeUnits(3'599'000);
}

/// The time of a section in a lap, 0 = none.
inline qint32 sectionTime(const DynArray<TSectionTimes> &sections, int index)
{
    const qint32 time = sections.has(index) ? sections[index].SectionTime : 0;
    return HasTime(time) ? time : 0;
}
inline qint32 sectionTime(const TLapTimes &lap, int index)
{
    return sectionTime(lap.SectionTimes, index);
}
