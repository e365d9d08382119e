#include "StintEditing.h"

#include "Dialogs.h"
#include "ModelSettings.h"
#include "Moments.h"
#include "Numbers.h"
#include "PitStops.h"
#include "ReportTable.h"
#include "SectionTimes.h"
#include "ShownCars.h"
#include "Stints.h"
#include "TimeText.h"
#include "TypedTime.h"

namespace {

using Stints = DynArray<TStint>;

/// The start or the end of a stint.
struct StintEnd
{
    qint32 TStint::*lap;
    qint32 TStint::*time;
    double TStint::*moment;
    const qint32 &line; ///< of the pit lane, where it lies
    QString name;
    QString way;
};
const StintEnd Start{&TStint::StartLap, &TStint::StartTime, &TStint::StartTOD,
                     PitOutLineIndex,   u"Start"_qs,        u"Pit Out"_qs};
const StintEnd End{&TStint::EndLap, &TStint::EndTime, &TStint::EndTOD,
                   PitInLineIndex,  u"End"_qs,        u"Pit In"_qs};

bool runs(const TStint &stint)
{
    return stint.EndTime == 0;
}

void setTime(TStint &stint, const StintEnd &end, qint32 time)
{
    stint.*end.time = time;
    stint.*end.moment = &end == &End && runs(stint) ? 0 : MomentOf(time);
}

/// When the car passed the line of the pit lane on the lap of that end.
std::optional<qint32> crossingAt(const TCompetitorInfo &car, const TStint &stint,
                                 const StintEnd &end)
{
    const TCrossingInfo *crossing = crossingOfLap(car, stint.*end.lap, end.line);
    return crossing ? std::optional(qint32(crossing->ElapsedTime)) : std::nullopt;
}

/// A lap without a stop begins where the one before it ends.
std::optional<qint32> lapLimitAt(const TCompetitorInfo &car, const TStint &stint,
                                 const StintEnd &end)
{
    const int lap = stint.*end.lap - (&end == &Start ? 1 : 0);
    const qint64 time = lapOrNone(car, lap).ElapsedTime;
    return time > 0 ? std::optional(qint32(time)) : std::nullopt;
}

struct FoundStint
{
    TCompetitorInfo *car = nullptr;
    int index = -1;

    explicit operator bool() const { return index >= 0; }
    const TStint &stint() const { return car->StintList[index]; }
};

/// One that was shown running may have ended since.
FoundStint find(const ShownStint &shown)
{
    FoundStint found{liveCar(shown.number)};
    for (int index = 0; found.car && index < found.car->StintList.size(); ++index) {
        const TStint &stint = found.car->StintList[index];
        if (stint.StartLap != shown.startLap || stint.DriverName != shown.driver)
            continue;
        if (stint.EndLap == shown.endLap || shown.endLap == 0)
            found.index = index;
        if (stint.EndLap == shown.endLap && stint.EndLap >= stint.StartLap)
            break;
    }
    return found;
}

/// Asks for the parts of a stint, and changes a copy of it.
class Interview
{
public:
    enum Kind { Edit, Insert };
    Interview(Kind kind, const QString &number, const TStint &stint)
        : stint(stint),
          m_kind(kind),
          m_number(number),
          m_title(u"%1 Stint: Car #%2, from Lap %3"_qs.arg(kind == Edit ? u"Edit"_qs : u"Insert"_qs,
                                                           number, QString::number(stint.StartLap)))
    {
    }

    TStint stint;

    void askDriver() { stint.DriverName = ask(u"Driver"_qs, stint.DriverName); }
    void askAll()
    {
        askEnd(Start, true);
        askDriver();
        if (!runs(stint))
            askEnd(End, true);
    }
    void askEnd(const StintEnd &end, bool asTimeOfDay)
    {
        qint32 time = stint.*end.time;
        const bool isOtherLap = askLap(end);
        if (const TCompetitorInfo *car = liveCar(m_number); car && isOtherLap)
            time =
                crossingAt(*car, stint, end).value_or(lapLimitAt(*car, stint, end).value_or(time));
        const QString prompt =
            u"%1 %2 Time (%3 for Lap %4)"_qs.arg(asTimeOfDay ? u"TOD"_qs : u"Elapsed"_qs, end.name,
                                                 end.way, QString::number(stint.*end.lap));
        const qint64 shown = asTimeOfDay ? timeOfDayAt(time) % timeUnits(MillisecondsPerDay) : time;
        const QString proposed = FormatSeconds(inSeconds(double(shown)), false, 3);
        // The proposal is rounded, and tells no day.
        if (const QString answer = ask(prompt, proposed); answer != proposed) {
            const std::optional<double> seconds = typedSeconds(answer);
            if (!seconds)
                time = stint.*end.time;
            else
                time = asTimeOfDay ? qint32(elapsedAt(inTimeUnits(*seconds), time))
                                   : inTimeUnits(*seconds);
        }
        setTime(stint, end, time);
    }

private:
    QString ask(const QString &prompt, const QString &proposed)
    {
        return dialogs().inputBox(m_title, prompt, proposed);
    }

    bool askLap(const StintEnd &end)
    {
        const qint32 former = stint.*end.lap;
        const TCompetitorInfo *car = liveCar(m_number);
        const qint32 proposed = &end == &End && runs(stint) && car ? car->Laps : former;
        QString prompt = end.name + u"Lap"_qs;
        if (m_kind == Insert && &end == &Start)
            prompt += u" (>%1)"_qs.arg(former);
        qint32 lap = former;
        if (toInteger(ask(prompt, QString::number(proposed)).trimmed(), lap)
            && Limits::within(lap, Limits::Laps))
            stint.*end.lap = lap;
        return stint.*end.lap != former;
    }

    Kind m_kind;
    QString m_number;
    QString m_title;
};

/// The stint as it is now, with what the user changed in the copy that he was shown.
TStint withAnswers(TStint stint, const TStint &shown, const TStint &answers)
{
    if (answers.DriverName != shown.DriverName)
        stint.DriverName = answers.DriverName;
    for (const StintEnd *end : {&Start, &End}) {
        if (answers.*end->lap != shown.*end->lap)
            stint.*end->lap = answers.*end->lap;
        setTime(stint, *end,
                answers.*end->time != shown.*end->time ? answers.*end->time : stint.*end->time);
    }
    if (runs(stint))
        stint.EndLap = stint.EndRank = 0;
    return stint;
}

/// Ends the earlier stint where the later one begins, if they overlap.
void endBefore(const TCompetitorInfo &car, TStint &earlier, const TStint &later)
{
    const bool ran = runs(earlier);
    if (ran || earlier.EndLap >= later.StartLap)
        earlier.EndLap = std::max(0, later.StartLap - 1);
    if (!ran && earlier.EndTime < later.StartTime)
        return;
    const qint32 time = crossingAt(car, earlier, End).value_or(later.StartTime);
    const bool fits = time >= earlier.StartTime && time <= later.StartTime;
    setTime(earlier, End, std::max(1, fits ? time : later.StartTime)); // 0 would run
}

void startAfter(const TCompetitorInfo &car, TStint &later, const TStint &earlier)
{
    if (earlier.EndLap >= later.StartLap)
        later.StartLap = earlier.EndLap + 1;
    if (earlier.EndTime < later.StartTime)
        return;
    const qint32 time = crossingAt(car, later, Start).value_or(earlier.EndTime);
    const bool fits = time >= earlier.EndTime && (runs(later) || time <= later.EndTime);
    setTime(later, Start, fits ? time : earlier.EndTime);
}

/// Each ends no earlier than it starts, and only the last one runs.
bool areInOrder(const Stints &stints, int changed)
{
    for (int index = std::max(0, changed - 1); index <= changed + 1 && stints.has(index); ++index) {
        const TStint &stint = stints[index];
        if (runs(stint) ? index == changed && stints.has(index + 1)
                        : stint.EndTime < stint.StartTime)
            return false;
    }
    return true;
}

/// Lets the neighbours of the changed stint give way, and takes the list if it then makes sense.
bool takeEdited(TCompetitorInfo &car, Stints stints, int changed)
{
    if (changed > 0 && stints[changed - 1].StartTime == stints[changed].StartTime)
        stints.remove(--changed); // nothing is left of it
    if (changed > 0)
        endBefore(car, stints[changed - 1], stints[changed]);
    if (stints.has(changed + 1))
        startAfter(car, stints[changed + 1], stints[changed]);
    if (!areInOrder(stints, changed)) {
        dialogs().message(u"A stint would end before it starts. Nothing was changed."_qs);
        return false;
    }
    changeLiveSession([&] { CorrectStints(car, std::move(stints)); });
    return true;
}

void takeOverEnd(TStint &stint, const TStint &from)
{
    stint.EndLap = from.EndLap;
    stint.EndTime = from.EndTime;
    stint.EndTOD = from.EndTOD;
    stint.EndRank = from.EndRank;
}

/// From pit stop to pit stop, between the start of the car's first stint and the end of its last.
Stints stintsByStops(const TCompetitorInfo &car)
{
    const TStint &last = car.StintList.last();
    Stints stints{car.StintList.first()};
    for (const TSectionTimes &stop : car.PitStopList) {
        const qint64 in = pitInTime(stop).value_or(0);
        if (stop.SectionTime <= 0 || in <= stints.last().StartTime
            || (!runs(last) && stop.ElapsedTime > last.EndTime))
            continue;
        TStint next = stints.last();
        stints.last().EndLap = stop.Lap;
        stints.last().EndRank = lapOrNone(car, stop.Lap - 1).Position;
        setTime(stints.last(), End, qint32(in));
        next.StartLap = stop.Lap + (PitOutLineIndex < PitInLineIndex ? 1 : 0);
        next.StartRank = lapOrNone(car, stop.Lap).Position;
        setTime(next, Start, stop.ElapsedTime);
        stints.append(next);
    }
    takeOverEnd(stints.last(), last);
    for (TStint &stint : stints) {
        const int lap = stint.StartLap + (stint.EndLap > stint.StartLap ? 1 : 0);
        const QString &driver = lapOrNone(car, lap).Driver;
        stint.DriverName = runs(stint) || driver.isEmpty() ? car.Driver : driver;
    }
    return stints;
}

} // namespace

bool EditStintField(const ShownStint &shown, const QString &field)
{
    FoundStint found = find(shown);
    if (!found)
        return false;
    const TStint before = found.stint();
    Interview interview(Interview::Edit, shown.number, before);
    if (field == u"TOD_IN" || field == u"Lap_IN" || field == u"Elapsed_IN")
        interview.askEnd(Start, field != u"Elapsed_IN");
    else if (field == u"TOD_OUT" || field == u"Lap_OUT" || field == u"Elapsed_OUT")
        interview.askEnd(End, field != u"Elapsed_OUT");
    else if (field == u"Driver")
        interview.askDriver();
    else
        interview.askAll();

    if (!(found = find(shown)))
        return false;
    Stints stints = found.car->StintList.clone();
    stints[found.index] = withAnswers(found.stint(), before, interview.stint);
    return takeEdited(*found.car, std::move(stints), found.index);
}

bool InsertStint(const ShownStint &shown)
{
    FoundStint found = find(shown);
    if (!found)
        return false;
    const TStint before = found.stint();
    Interview interview(Interview::Insert, shown.number, before);
    interview.askAll();

    if (!(found = find(shown)))
        return false;
    Stints stints = found.car->StintList.clone();
    stints.insert(found.index + 1, withAnswers(found.stint(), before, interview.stint));
    return takeEdited(*found.car, std::move(stints), found.index + 1);
}

bool DeleteStint(const ShownStint &shown)
{
    const QString question = u"Delete Stint for Car #%1 from Lap %2 to Lap %3."_qs.arg(
        shown.number, QString::number(shown.startLap), QString::number(shown.endLap));
    if (!find(shown) || dialogs().ask({question}) != Answer::Yes)
        return false;
    const FoundStint found = find(shown);
    if (!found)
        return false;
    Stints stints = found.car->StintList.clone();
    int gone = found.index;
    if (gone > 0)
        stints[gone - 1].DriverName = stints[gone].DriverName;
    else if (stints.has(1) && stints[1].StartLap > 0)
        gone = 1;
    if (gone > 0)
        takeOverEnd(stints[gone - 1], stints[gone]);
    stints.remove(gone);
    changeLiveSession([&] { CorrectStints(*found.car, std::move(stints)); });
    return true;
}

int cleanDuplicateStints()
{
    int count = 0;
    changeLiveSession([&] {
        for (TCompetitorInfo &car : CompetitorList) {
            Stints stints = car.StintList.clone();
            for (int index = stints.size() - 2; index >= 0; --index) {
                if (stints[index].StartTime == stints[index + 1].StartTime)
                    stints.remove(index);
            }
            count += car.StintList.size() - stints.size();
            if (stints.size() < car.StintList.size())
                ReplaceStints(car, std::move(stints));
        }
    });
    return count;
}

void resetStints()
{
    changeLiveSession([] {
        for (TCompetitorInfo &car : CompetitorList) {
            if (!car.StintList.isEmpty())
                ReplaceStints(car, stintsByStops(car));
        }
    });
}
