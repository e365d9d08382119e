/*
 * Writes up to six rows that set a car against the session's best theoretical lap and against the
 * theoretical and best laps of the car to beat. writeSummary picks the laps, and a Summary made
 * for that one call turns them into rows: writeLap for a lap itself, writeLoss for the difference
 * between two. Each row has a fixed key in the Car column, by which a later call finds it and
 * updates it in place.
 */
#include "CardSummary.h"

#include "Derived.h"
#include "LapStatistics.h"
#include "Rivals.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

namespace {

using F = CardFields;

bool isNumber(const SqlValue &value)
{
    return value.kind() == SqlValue::Kind::Real;
}

class Summary
{
public:
    Summary(RecordSet &table, const CardFields &fields) : m_table(table), m_fields(fields) {}

    // Hands back the row so that the caller can fill further columns, as writeSummary does for
    // P1BL.
    int writeLap(const QString &key, const QString &title, int position, const TLapTimes &lap)
    {
        const int row = begin(key, title, position);
        m_table.set(row,
                    {{F::LapTime, cardSeconds(lap.LapTime)}, {F::Speed, cardSpeed(lap.LapTime)}});
        for (const F::Section &section : m_fields.sections)
            m_table.set(row, section.field,
                        m_fields.valueOf(section, sectionTime(lap, section.index)));
        return row;
    }

    /// Above 0, in time and in speed, is what the lap loses.
    void writeLoss(const QString &key, const QString &title, const TLapTimes &lap,
                   const TLapTimes &reference)
    {
        // Null unless both sides are numbers: a section that one lap lacks shows nothing, not the
        // whole time of the other lap.
        const auto difference = [](const SqlValue &value, const SqlValue &other) {
            const bool areKnown = isNumber(value) && isNumber(other);
            return areKnown ? SqlValue(value.real() - other.real()) : SqlValue();
        };
        const int row = begin(key, title, 0);
        const bool hasTimes = HasTime(lap.LapTime) && HasTime(reference.LapTime);
        m_table.set(
            row,
            {{F::LapTime, difference(cardSeconds(lap.LapTime), cardSeconds(reference.LapTime))},
             {F::Speed, hasTimes ? cardSpeed(reference.LapTime) - cardSpeed(lap.LapTime) : 0}});
        for (const F::Section &section : m_fields.sections) {
            // Times and speeds are subtracted in opposite directions to keep a loss positive: 31.5
            // s against 31.0 s gives 0.5, and 118 against 120 in a speed trap gives 2.
            const SqlValue own = m_fields.valueOf(section, sectionTime(lap, section.index));
            const SqlValue best = m_fields.valueOf(section, sectionTime(reference, section.index));
            m_table.set(row, section.field,
                        m_fields.isSpeed(section) ? difference(best, own) : difference(own, best));
        }
    }

private:
    int begin(const QString &key, const QString &title, int position)
    {
        // PIC and Lap get their 0 only on insertion. A later call leaves them alone, so what
        // writeSummary has put into P1BL isn't reset in between.
        const int row = m_table.locate({{F::Car, key}});
        if (row < 0)
            return m_table.insert(
                {{F::Car, key}, {F::Driver, title}, {F::P, position}, {F::PIC, 0}, {F::Lap, 0}});
        m_table.set(row, {{F::Driver, title}, {F::P, position}});
        return row;
    }

    RecordSet &m_table;
    const CardFields &m_fields;
};

QString optimalLapTitle(const TCompetitorInfo &car)
{
    // The driver's name if there is one, else "#12 - Team", or "Car #12" when the team has no name
    // either.
    if (!car.OptimalLap.Driver.isEmpty())
        return car.OptimalLap.Driver;
    return car.TeamName.isEmpty() ? u"Car #"_qs + car.Number
                                  : u"#%1 - %2"_qs.arg(car.Number, car.TeamName);
}

} // namespace

void writeSummary(RecordSet &table, const CardFields &fields, const TCompetitorInfo &car)
{
    Ensure(Derived::ClassLeaders);
    Summary summary(table, fields);
    summary.writeLap(u"BTL"_qs, u"Best Theoretical"_qs, SessionOptimalLap.Position,
                     SessionOptimalLap);
    summary.writeLoss(u"VsTL"_qs, u"Vs. Best Theoretical"_qs, car.OptimalLap, SessionOptimalLap);
    // Without a car to beat, only the two rows above are written.
    const TCompetitorInfo *other = carToBeat(car, DisplayOrder());
    if (!other)
        return;
    const bool isP1 = other == leaderFor(car);
    // "Vs. P1" when the car to beat is also the leader for this one, else its number, as in "Vs.
    // #7".
    const QString versus = u"Vs. "_qs + (isP1 ? u"P1"_qs : u'#' + other->Number);
    summary.writeLap(u"P1TL"_qs, optimalLapTitle(*other), other->Position, other->OptimalLap);
    summary.writeLoss(u"VsP1TL"_qs, versus + u" Theoretical"_qs, car.OptimalLap, other->OptimalLap);

    // Without an elapsed time it stays with the summary; among the card's laps it would look like
    // one of them.
    const TLapTimes &best = other->BestLap;
    const double second = unitsPerSecond();
    table.set(summary.writeLap(u"P1BL"_qs, best.Driver, other->Position, best),
              {{F::Class, other->ClassName},
               {F::PIC, other->ClassPosition},
               {F::Lap, best.LapNumber},
               {F::Flag, QStringView(best.TrackStatus.text()).left(1)},
               {fields.GapOnTrack, best.GapOnTrack / second},
               {fields.TOD, double(best.TOD) / second}});
    summary.writeLoss(u"VsP1BL"_qs, versus + u" Best Lap"_qs, car.BestLap, best);
}
