/*
 * Writes a car's laps from the session's database into the card's table, including those that were
 * invalidated. update first reads new rows of SectionLog, in limited steps, then asks again for
 * laps that have changed, and then reads the laps that are new. Laps and sections are matched by
 * time alone: a section belongs to the lap during which it ended. Sections may arrive before or
 * after their lap, so m_sections keeps them all and m_earliestNewSection marks from where rows
 * need another look.
 */
#include "CarLaps.h"

#include "DateTimes.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "SessionStore.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

#include <cmath>
#include <map>
#include <set>

namespace {

// Bounds one step, so that the caller can check its deadline in between. 4500 waiting rows take
// three: two full ones that end as Unfinished, and one of 500 that goes on to the laps.
constexpr int SectionsPerStep = 2000;

/// Null stays null.
template <class Convert>
SqlValue converted(const Query &lap, const char *column, Convert convert)
{
    return lap.isNull(column) ? SqlValue() : SqlValue(double(convert(lap.real(column))));
}

/// A lap that has changed for one car is the same for most others.
size_t fingerprint(const Query &lap)
{
    // Takes in whatever columns the query has, so one added to the SELECT counts without a change
    // here. The kind is hashed too, which keeps null apart from 0.
    size_t print = 0;
    for (int column = 0; column < lap.columnCount(); ++column) {
        const SqlValue value = lap.value(column);
        print = qHashMulti(print, int(value.kind()), value.integer(), value.real(), value.text());
    }
    return print;
}

int classPositionAt(const TCompetitorInfo &car, qint64 lap)
{
    // The query of SessionLog asks for no class position, so it comes from the laps in memory. A
    // lap missing there gives 0, which cardPlace turns into null.
    return car.LapList.has(lap) ? car.LapList[lap].ClassPosition : 0;
}

class StoredLaps : public CarLaps
{
public:
    StoredLaps(RecordSet &table, const CardFields &fields) : m_table(table), m_fields(fields) {}

    Update update(const TCompetitorInfo &car, const std::vector<int> &changedLaps) override
    {
        // In a replay, laps that end after the car's present time are hidden, and rows already
        // written for such laps mean that the replay went back.
        const qint64 until = ReplayState.Active ? car.ElapsedTime : Forever;
        if (!m_laps.empty() && m_laps.rbegin()->first > until)
            return Update::Shrunk;
        // With a log closed, the rows stay as they are.
        if (!SessionLogTable.isOpen() || !SectionLogTable.isOpen())
            return Update::Unchanged;
        // Sections come before laps because readLaps looks them up for each row it writes. Leaving
        // here touches no lap, so the changed ones aren't lost: the caller passes them again.
        if (TrackRecord.SplitSectionCount > 1 && !readSections(car))
            return Update::Unfinished;

        const size_t known = m_laps.size();
        if (!readAgain(car, changedLaps, until))
            return Update::Shrunk;
        // A feed may complete the last row after it has told the lap.
        const bool hasMoved = std::exchange(m_lastSeen, {car.LastLineTime, car.Position})
            != std::pair(car.LastLineTime, car.Position);
        // With 20 as the last lap, this reads from 21 on, or from 20 when the car's last line or
        // position has changed since the previous call.
        readLaps(car, u"Laps >= ?"_qs, hasMoved ? m_lastLap : m_lastLap + 1, until);
        // Sections that came in after their lap are filled in here. Only laps ending at or after
        // the earliest new section can contain it; without a new one the bound is Forever and the
        // loop has nothing to do.
        for (auto lap = m_laps.lower_bound(std::exchange(m_earliestNewSection, Forever));
             lap != m_laps.end(); ++lap)
            writeSections(lap->first, lap->second);
        return m_laps.size() > known ? Update::Grown : Update::Unchanged;
    }

private:
    static constexpr qint64 Forever = std::numeric_limits<qint64>::max();

    using LapKey = std::pair<int, qint64>; ///< number and end
    struct Lap
    {
        int row;
        // Length of the lap: the end, which is the key in m_laps, less this is where the lap
        // began.
        qint64 time;
        size_t print; ///< of what was written
    };
    struct Section
    {
        qint32 end;
        qint32 time;
        // Points into the sections of m_fields. When TCardTable takes other fields it drops its
        // entries, and this object with them, before they are used again.
        const CardFields::Section *kind;
    };

    /// False when more are waiting.
    bool readSections(const TCompetitorInfo &car)
    {
        Query rows = SessionDatabase.query(
            u"SELECT IDX, ElapsedTime, SectionTime, Section FROM SectionLog WHERE Number = ? "
            "AND IDX > ? AND SessionCode = ? ORDER BY IDX LIMIT ?"_qs,
            {car.Number, m_lastSectionRow, SessionRecord.SessionCode, SectionsPerStep});
        // Counts rows of other section names as well, since LIMIT does too. Otherwise a full step
        // with skipped rows would pass for the last one.
        int count = 0;
        for (; rows.next(); ++count) {
            // Moves on even for a row that is skipped below, so no row is read twice.
            m_lastSectionRow = rows.integer(0);
            const auto kind = std::ranges::find(m_fields.sections, rows.value(3).text(),
                                                &CardFields::Section::name);
            if (kind == m_fields.sections.end())
                continue;
            const Section section{qint32(rows.integer(1)), qint32(rows.integer(2)), &*kind};
            // Inserted behind those with the same end, so that of two with the same end and field
            // the one read later is written last and stays.
            m_sections.insert(std::ranges::upper_bound(m_sections, section.end, {}, &Section::end),
                              section);
            m_earliestNewSection = std::min<qint64>(m_earliestNewSection, section.end);
        }
        return count < SectionsPerStep;
    }

    /// Rows that were there may have been invalidated or ranked since. False when one is gone, or
    /// has got another number or end.
    bool readAgain(const TCompetitorInfo &car, const std::vector<int> &laps, qint64 until)
    {
        QStringList numbers;
        std::vector<LapKey> former;
        for (const int lap : laps) {
            // Laps beyond the last one known are left out, because update reads them afterwards in
            // any case.
            if (lap <= m_lastLap)
                numbers += QString::number(lap);
            // The keys of the changed laps are taken out, and readLaps puts back those it still
            // finds. If lap 7 ended at 420 and now ends at 425, (7, 420) doesn't return and the
            // result is false.
            for (auto key = m_keys.lower_bound({lap, -Forever});
                 key != m_keys.end() && key->first == lap; key = m_keys.erase(key))
                former.push_back(*key);
        }
        if (!numbers.isEmpty())
            readLaps(car, u"Laps IN (SELECT value FROM json_each(?))"_qs,
                     u"[%1]"_qs.arg(numbers.join(u',')), until);
        return std::ranges::all_of(former, [this](LapKey key) { return m_keys.contains(key); });
    }

    /// `laps` is bound to the one parameter of `which`: two prepared statements serve the field.
    void readLaps(const TCompetitorInfo &car, const QString &which, const SqlValue &laps,
                  qint64 until)
    {
        Query rows = SessionDatabase.query(
            u"SELECT ElapsedTime, Laps, LapTime, Rank, Status, LapStatus, TrackStatus, Driver, "
            "LapsBLeader, TimeBLeader, LapsBPrec, TimeBPrec, GapOnTrack, LeaderLap, "
            "ClassLeaderLap, TOD, TrackTemp, AmbTemp, Humidity, Pressure, WindSpeed, "
            "WindDirection, WindChill FROM SessionLog WHERE Number = ? AND %1 AND SessionCode = ? "
            "AND ElapsedTime <= ? AND LapTime NOT NULL AND Laps > 0 ORDER BY Laps, IDX"_qs.arg(
                which),
            {car.Number, laps, SessionRecord.SessionCode, until});
        while (rows.next()) {
            // The end identifies a row of the card. Two database rows with one end share it, and
            // the later in the query's order overwrites the earlier.
            const auto [lap, isNew] = m_laps.try_emplace(rows.integer("ElapsedTime"));
            if (isNew)
                lap->second.row = m_table.insert();
            const int number = int(rows.integer("Laps"));
            m_keys.emplace(number, lap->first);
            m_lastLap = std::max(m_lastLap, number);
            // Class position and laps since the stop aren't columns of the query, so changes to
            // them have to be added to the print.
            const size_t print = qHashMulti(fingerprint(rows), classPositionAt(car, number),
                                            lapsSinceStop(car, number).integer());
            // A new row is written whatever its print, or it would stay empty if that happened to
            // equal the initial 0.
            if (std::exchange(lap->second.print, print) == print && !isNew)
                continue;
            // Has to be set before writeSections, which works out the lap's beginning from it.
            lap->second.time = rows.integer("LapTime");
            writeLap(car, lap->second.row, rows);
            writeWeather(lap->second.row, rows);
            writeSections(lap->first, lap->second);
        }
    }

    void writeLap(const TCompetitorInfo &car, int row, const Query &lap)
    {
        using F = CardFields;
        const TSessionInfo &session = ShownSession();
        const auto seconds = [&session](double time) { return time / unitsPerSecond(session); };
        // Two laps down reads "2L". A time is given when there are no whole laps or they aren't
        // asked for, and an empty text when the time isn't known.
        const auto gap = [&](bool inLaps, const char *laps, const char *time) {
            if (inLaps && lap.integer(laps) > 0)
                return lap.text(laps) + u'L';
            // Only the leader has none: 0 stands for one that isn't known.
            const bool isKnown = lap.real(time) > 0 || lap.integer("Rank") == 1;
            return isKnown ? fixedText(seconds(lap.real(time)), 15, session.Decimals) : QString();
        };
        const auto value = [&lap](const char *column) { return lap.value(lap.column(column)); };
        const qint64 number = lap.integer("Laps"), ofClass = lap.integer("ClassLeaderLap");
        const bool isInvalid = lap.text("Status").compare(u"INVALIDATED", Qt::CaseInsensitive) == 0;
        F::writeCar(m_table, row, car);
        // The gap to the car ahead is given in laps only when this car is itself laps behind the
        // leader. An invalidated lap shows "I" in place of its status.
        m_table.set(
            row,
            {{F::P, cardPlace(lap.integer("Rank"))},
             {F::PIC, cardPlace(classPositionAt(car, number))},
             {F::Driver, value("Driver")},
             {F::Lap, number},
             {F::LSP, lapsSinceStop(car, int(number))},
             {F::LapTime, cardSeconds(lap.integer("LapTime"))},
             {F::Diff, gap(true, "LapsBLeader", "TimeBLeader")},
             {F::Gap, gap(lap.integer("LapsBLeader") > 0, "LapsBPrec", "TimeBPrec")},
             {F::Speed, cardSpeed(lap.integer("LapTime"))},
             {F::Status, isInvalid ? SqlValue(u"I") : value("LapStatus")},
             {F::Flag, value("TrackStatus")},
             {m_fields.ElapsedTime, converted(lap, "ElapsedTime", seconds)},
             {m_fields.GapOnTrack, converted(lap, "GapOnTrack", seconds)},
             {m_fields.LeaderLap, cardPlace(ofClass > 0 ? ofClass : lap.integer("LeaderLap"))},
             {m_fields.TOD, converted(lap, "TOD", [&](double time) {
                  // Takes off whole days, in time units, before the conversion: 90000 s becomes
                  // 3600 s, which is one o'clock.
                  return seconds(std::fmod(time, SecondsPerDay * unitsPerSecond(session)));
              })}});
    }

    void writeWeather(int row, const Query &lap)
    {
        const auto speed = [](double mph) { return inShownUnits(mph, ShownSession()); };
        // Nulls are written too, so a value that has vanished from the database also leaves the
        // row.
        m_table.set(row,
                    {{m_fields.Track, converted(lap, "TrackTemp", cardDegrees)},
                     {m_fields.Ambient, converted(lap, "AmbTemp", cardDegrees)},
                     {m_fields.Humidity, converted(lap, "Humidity", cardPercent)},
                     {m_fields.Pressure, lap.value(lap.column("Pressure"))},
                     {m_fields.WindSpeed, converted(lap, "WindSpeed", speed)},
                     {m_fields.WindDirection, lap.value(lap.column("WindDirection"))},
                     {m_fields.WindChill, lap.value(lap.column("WindChill"))}});
    }

    /// A section that ends where the lap begins is the last one of the lap before.
    void writeSections(qint64 end, const Lap &lap)
    {
        // With an end of 9000 and a time of 3000, the sections that end from 6001 to 9000 are
        // taken. A lap time of 0 gives an empty range.
        for (auto section = std::ranges::upper_bound(m_sections, end - lap.time, {}, &Section::end);
             section != m_sections.end() && section->end <= end; ++section)
            m_table.set(lap.row, section->kind->field,
                        m_fields.valueOf(*section->kind, section->time));
    }

    RecordSet &m_table;
    const CardFields &m_fields;
    std::map<qint64, Lap> m_laps; ///< by their ends
    // Number and end together, since one lap number may have several rows in the database.
    std::set<LapKey> m_keys; ///< of the rows that were read
    // Highest lap number read so far; -1 makes the first reading start at the beginning.
    int m_lastLap = -1;
    std::pair<qint64, qint32> m_lastSeen; ///< when, and in which position
    std::vector<Section> m_sections; ///< in the order of their ends
    qint64 m_lastSectionRow = 0;
    qint64 m_earliestNewSection = Forever; ///< the end of one that no row has yet
};

} // namespace

std::unique_ptr<CarLaps> storedLaps(RecordSet &table, const CardFields &fields)
{
    // As with heldLaps, the table and the fields are kept by reference and must outlive the
    // result.
    return std::make_unique<StoredLaps>(table, fields);
}
