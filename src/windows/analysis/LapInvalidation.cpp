/*
 * Carries out the commands that strike laps of a car in the live session or give struck laps back.
 * A command settles the car number first, asking when no such car is found, then the lap, then the
 * user's consent. The change itself runs inside changeLiveSession(), and the other windows are
 * told afterwards. Cars and laps are looked up again after a dialog instead of being held across
 * it.
 */
#include "LapInvalidation.h"

#include "AnalysisWindow.h"
#include "Changes.h"
#include "Dialogs.h"
#include "LapStatistics.h"
#include "Model.h"
#include "Numbers.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "StruckLaps.h"
#include "TimeText.h"

namespace {

const QString Title = u"Invalidate Lap"_qs;

const TLapTimes *liveLap(const QString &number, int lap)
{
    const TCompetitorInfo *car = liveCar(number);
    return car && lap > 0 && car->LapList.has(lap) ? &car->LapList[lap] : nullptr;
}

/// Empty when the user names no car that there is.
QString knownCar(QString number)
{
    if (!liveCar(number))
        number = dialogs().inputBox(Title, u"Enter Car Number of Competitor"_qs, number).trimmed();
    return liveCar(number) ? number : QString();
}

void showEverywhere()
{
    announceChange(Change::Laps | Change::Positions | Change::Splits);
}

/// The car, when the user has confirmed it and the lap is still the one that was asked about.
TCompetitorInfo *confirmed(const QString &number, int lap, bool withTime)
{
    const TLapTimes *before = liveLap(number, lap);
    if (!before)
        return nullptr;
    // The time is copied because it serves as the lap's identity after the dialog. If lap 12 read
    // one time before the question and another after it, the answer no longer belongs to that lap
    // and nothing is struck.
    const qint64 time = before->LapTime;
    QString question = u"Invalidate Lap #%1 for Car #%2?"_qs.arg(QString::number(lap), number);
    if (withTime && HasTime(time))
        question += u"\r\n"_qs
            + FormatSeconds(double(time) / unitsPerSecond(), true, SessionRecord.Decimals);
    if (dialogs().ask({question, {Answer::Yes, Answer::Abort}}) != Answer::Yes)
        return nullptr;
    const TLapTimes *after = liveLap(number, lap);
    return after && after->LapTime == time ? liveCar(number) : nullptr;
}

void strike(TCompetitorInfo &car, int lap, Strike how)
{
    // Asked before the strike, which can move the best lap on; car.BestLapNumber in the message
    // below is read after it and gives the new one.
    const bool wasFastLap = lap == FindBestLap(car);
    changeLiveSession([&] { StrikeLap(car, lap, how); });
    const QString struck = QString::number(lap);
    const QString result = wasFastLap
        ? u"Refresh displays for updated Fast Lap for Car #%1. Changed from %2 to %3."_qs.arg(
            car.Number, struck, QString::number(car.BestLapNumber))
        : u"Lap #%1 Invalidated for Car #%2. No change to Fast Lap required."_qs.arg(struck,
                                                                                     car.Number);
    showEverywhere();
    // A lap struck as towed gets no message, though the windows are refreshed for both kinds.
    if (how == Strike::ByUser)
        dialogs().message(result);
}

Strike strikeOfFilter()
{
    return TowFilter ? Strike::AsTowed : Strike::ByUser;
}

void giveBack(const QString &number, Strike how)
{
    TCompetitorInfo *car = liveCar(knownCar(number));
    if (!car)
        return;
    // Takes back strikes of the given kind, so the caller's choice of kind decides which laps
    // return.
    changeLiveSession([car, how] { TakeStrikesBack(*car, how); });
    showEverywhere();
}

} // namespace

void invalidateLap(const QString &number, int lap)
{
    const QString known = knownCar(number);
    if (known.isEmpty())
        return;
    // If the answer leaves the lap below 1 or names one the car lacks, confirmed() finds no lap
    // and the command ends without a question.
    if (lap < 1)
        toInteger(dialogs()
                      .inputBox(Title, u"Enter Lap to Invalidate for Car #"_qs + known, {})
                      .trimmed(),
                  lap);
    if (const TLapTimes *struck = liveLap(known, lap); struck && IsStruck(*struck))
        return dialogs().message(u"Lap #%1 of Car #%2 is invalid already."_qs.arg(lap).arg(known));
    if (TCompetitorInfo *car = confirmed(known, lap, true))
        strike(*car, lap, Strike::ByUser);
}

void invalidateFastLap(const QString &number)
{
    const QString known = knownCar(number);
    if (known.isEmpty())
        return;
    const TCompetitorInfo &car = *liveCar(known);
    // With the tow filter on, the best valid lap is taken, and strikeOfFilter() below marks it as
    // towed to match.
    const int lap = TowFilter ? car.BestValidLapNumber : FindBestLap(car);
    if (lap < 1) // driven before the feed was there
        return dialogs().message(
            u"The Fast Lap of Car #%1 is not among the laps that are known here."_qs.arg(known));
    if (TCompetitorInfo *same = confirmed(known, lap, false))
        strike(*same, lap, strikeOfFilter());
}

void resetInvalidatedLaps(const QString &number)
{
    giveBack(number, strikeOfFilter());
}

void resetLapsOfUser(const QString &number)
{
    giveBack(number, Strike::ByUser);
}
