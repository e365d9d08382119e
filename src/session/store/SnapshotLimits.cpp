#include "SnapshotLimits.h"

#include "Laps.h"

#include <cmath>

namespace {

template <class T>
constexpr bool IsArray = false;
template <class T>
constexpr bool IsArray<DynArray<T>> = true;

/// Sums of a race's times, in any unit, still fit.
constexpr qint64 Largest = qint64(1) << 44;

template <class T>
void dropAbsurd(T &value)
{
    if constexpr (std::is_same_v<T, double> || std::is_same_v<T, qint64>) {
        if (!(value > -T(Largest) && value < T(Largest)))
            value = 0;
    } else if constexpr (Record<T>) {
        T::visit(
            value, [](auto &member) { dropAbsurd(member); }, [](auto) {});
    } else if constexpr (IsArray<T>) {
        for (auto &element : value)
            dropAbsurd(element);
    }
}

/// -1 stands for none, and the lap in progress lies one beyond.
bool areWithin(int limit, std::initializer_list<qint64> numbers)
{
    return std::ranges::all_of(
        numbers, [limit](qint64 number) { return Limits::within(number + 1, limit + 2); });
}

/// Or what is taken from one: penalties can bring a count below 0.
bool areLapCounts(std::initializer_list<qint64> counts)
{
    return std::ranges::all_of(
        counts, [](qint64 count) { return areWithin(Limits::Laps, {std::abs(count)}); });
}

bool isSound(const TLapTimes &lap)
{
    return areWithin(Limits::Laps, {lap.LapNumber, lap.LeaderLap})
        && areWithin(Limits::OrderPlaces, {lap.Position, lap.ClassPosition})
        && lap.Struck <= quint8(Strike::AsTowed);
}

} // namespace

bool holdToLimits(TTrackData &track, TSessionInfo &session, ArrayOfFlagInfo &flagPeriods)
{
    dropAbsurd(track);
    dropAbsurd(session);
    dropAbsurd(flagPeriods);
    constexpr int MostUnits = 10, MostDecimals = 6;
    return Limits::within(session.TimeUnitFactor, MostUnits)
        && Limits::within(session.Decimals, MostDecimals)
        // Those that were run, and those to go
        && areWithin(2 * Limits::Laps, {session.RaceLaps, session.ScheduledLaps})
        && areWithin(Limits::Laps,
                     {session.LeaderLaps, session.QualifyingLaps, session.ProjectedLeaderLaps})
        && areWithin(Limits::Sections,
                     {track.SectionCount, track.LapSectionCount, track.TrapCount,
                      track.SplitSectionCount})
        && std::ranges::all_of(flagPeriods, [](const TFlagInfo &period) {
               return areWithin(Limits::Laps, {period.LeaderLap});
           });
}

bool holdToLimits(TCompetitorInfo &car)
{
    dropAbsurd(car);
    return areLapCounts({car.Laps, car.CurrentLap, car.LastPitLap})
        && areWithin(Limits::Laps,
                     {car.BestLapNumber, car.LapsLed, car.PitStops, car.QualifyingLaps})
        && areWithin(Limits::OrderPlaces,
                     {car.Position, car.StartPosition, car.QualifyingPosition, car.OverallRank})
        && areWithin(Limits::Classes, {car.ClassIndex}) && std::ranges::all_of(car.LapList, isSound)
        && std::ranges::all_of(car.StintList, [](const TStint &stint) {
               return areLapCounts({stint.StartLap, stint.EndLap});
           });
}
