/*
 * Writes the laps that a car holds in memory into the card's table, one row for each complete lap.
 * update compares the car's list with the rows written so far, rewrites changed laps and adds new
 * ones; when a lap that has a row is gone, it reports Shrunk and leaves it to the caller to start
 * anew. m_rows and m_prints run in parallel, by lap number, and a lap whose print is unchanged
 * costs no write.
 */
#include "CarLaps.h"

#include "LapLog.h"
#include "LapStatistics.h"
#include "Laps.h"
#include "Moments.h"
#include "ShownCars.h"
#include "ShownTimes.h"

namespace {

/// A lap that has changed for one car is the same for most others, whose rows lie far apart.
size_t fingerprint(const TLapTimes &lap)
{
    // What is hashed here decides which changes to a lap reach a row that already exists.
    size_t print =
        qHashMulti(0, lap.Position, lap.ClassPosition, lap.LapTime, lap.ElapsedTime, lap.TOD,
                   lap.GapToLeader, lap.GapToAhead, lap.LapStatus, lap.Struck, lap.TrackStatus,
                   lap.Driver, lap.GapOnTrack, lap.LeaderLap, lap.ClassLeaderLap);
    for (const TSectionTimes &section : lap.SectionTimes)
        print = qHashMulti(print, section.SectionTime);
    return print;
}

class HeldLaps : public CarLaps
{
public:
    HeldLaps(RecordSet &table, const CardFields &fields) : m_table(table), m_fields(fields) {}

    Update update(const TCompetitorInfo &car, const std::vector<int> &changedLaps) override
    {
        // A replayed car shares the laps of the live one.
        const int end = ReplayState.Active ? std::clamp(car.Laps + 1, 0, car.LapList.size())
                                           : car.LapList.size();
        const int written = int(m_rows.size());
        const auto isGone = [&](int lap) {
            return lap < written && m_rows[size_t(lap)] >= 0 && !isComplete(car, lap);
        };
        // The length is compared first: isGone reads the car's list at any lap that has a row,
        // which is within bounds only when the list reaches that far.
        if (written > end || std::ranges::any_of(changedLaps, isGone))
            return Update::Shrunk;

        // The last section of a lap may be told after the lap.
        const int last = std::max(written - 1, 0);
        // Relies on the changed laps being in ascending order. Those from the last written one
        // onwards are left to the loop below.
        for (auto lap = changedLaps.begin(); lap != changedLaps.end() && *lap < last; ++lap)
            writeStint(car, *lap, last);
        for (int lap = last; lap < end; ++lap)
            write(car, lap);
        // Rows that were only rewritten count as Unchanged; Grown means that the list now reaches
        // a later lap.
        return int(m_rows.size()) > written ? Update::Grown : Update::Unchanged;
    }

private:
    static bool isComplete(const TCompetitorInfo &car, int lap)
    {
        // Either clock will do for the end of a lap, because write derives the elapsed time from
        // the time of day when it has to.
        const TLapTimes &record = car.LapList[lap];
        return record.LapNumber > 0 && (record.ElapsedTime > 0 || record.TOD > 0);
    }

    /// The lap, and those behind it that now count from another stop.
    void writeStint(const TCompetitorInfo &car, int lap, int end)
    {
        write(car, lap);
        // If a stop on lap 10 becomes known late, the counts in the rows behind it are wrong as
        // well. The walk ends at the first lap whose count still agrees with its row, at one
        // without a row, or at the end given, from where update writes anyway.
        while (++lap < end && m_rows[size_t(lap)] >= 0
               && m_table.integer(m_rows[size_t(lap)], CardFields::LSP)
                   != lapsSinceStop(car, lap).integer())
            write(car, lap);
    }

    void write(const TCompetitorInfo &car, int number)
    {
        if (!isComplete(car, number))
            return;
        if (number >= int(m_rows.size())) {
            // Laps that are skipped because they are incomplete keep -1 and can get a row later.
            m_rows.resize(size_t(number) + 1, -1);
            m_prints.resize(m_rows.size());
        }
        // Part of the print although it isn't in the lap's own record: it can change through a
        // stop on an earlier lap.
        const SqlValue sinceStop = lapsSinceStop(car, number);
        const size_t print = qHashMulti(fingerprint(car.LapList[number]), sinceStop.integer());
        int &row = m_rows[size_t(number)];
        // The new print is stored in any case. The test of the row is needed for a lap never
        // written, whose initial print of 0 might match by chance.
        if (std::exchange(m_prints[size_t(number)], print) == print && row >= 0)
            return;
        if (row < 0)
            row = m_table.insert();

        using F = CardFields;
        const TSessionInfo &session = ShownSession();
        const double second = unitsPerSecond(session);
        const TLapTimes &lap = car.LapList[number];
        // It may have been run before the session's clock was known.
        const qint64 elapsed =
            lap.ElapsedTime > 0 ? lap.ElapsedTime : elapsedAt(lap.TOD, elapsedNow(session));
        const QString driver = driverOfLap(car, number);
        F::writeCar(m_table, row, car);
        // A struck lap shows "I" in place of its status. The class leader's lap goes before that
        // of the overall leader when it is known.
        m_table.set(row,
                    {{F::P, cardPlace(lap.Position)},
                     {F::PIC, cardPlace(lap.ClassPosition)},
                     {F::Driver, driver},
                     {F::Lap, number},
                     {F::LapTime, cardSeconds(lap.LapTime)},
                     {F::Diff, lap.GapToLeader},
                     {F::Gap, lap.GapToAhead},
                     {F::Status, IsStruck(lap) ? QStringView(u"I") : lap.LapStatus.text()},
                     {F::Speed, cardSpeed(lap.LapTime)},
                     {F::LSP, sinceStop},
                     {F::Flag, QStringView(lap.TrackStatus.text()).left(1)},
                     {m_fields.ElapsedTime, double(elapsed) / second},
                     {m_fields.GapOnTrack, lap.GapOnTrack / second},
                     {m_fields.LeaderLap,
                      cardPlace(lap.ClassLeaderLap > 0 ? lap.ClassLeaderLap : lap.LeaderLap)},
                     {m_fields.TOD, double(lap.TOD) / second}});
        // Without weather these columns aren't touched, so no zeros appear as if they had been
        // measured.
        if (hasWeather(lap))
            m_table.set(row,
                        {{m_fields.Track, cardDegrees(lap.TrackTemp)},
                         {m_fields.Ambient, cardDegrees(lap.AmbTemp)},
                         {m_fields.Humidity, cardPercent(lap.Humidity)},
                         {m_fields.Pressure, lap.Pressure},
                         {m_fields.WindSpeed, inShownUnits(lap.WindSpeed, session)},
                         {m_fields.WindDirection, lap.WindDirection}});
        if (TrackRecord.SplitSectionCount > 1)
            writeSections(row, lap);
    }

    void writeSections(int row, const TLapTimes &lap)
    {
        for (const CardFields::Section &section : m_fields.sections)
            m_table.set(row, section.field,
                        m_fields.valueOf(section, sectionTime(lap, section.index)));
    }

    RecordSet &m_table;
    const CardFields &m_fields;
    std::vector<int> m_rows; ///< by lap, up to the last that has one; -1 for none
    std::vector<size_t> m_prints; ///< of the laps as they were written
};

} // namespace

// The result keeps references to both arguments, which have to outlive it.
std::unique_ptr<CarLaps> heldLaps(RecordSet &table, const CardFields &fields)
{
    return std::make_unique<HeldLaps>(table, fields);
}
