/*
 * Keeps a table of laps for the chosen cars in step with the shown session. update turns car
 * numbers into entries and lets each entry's CarLaps write its own rows; what such a step reports
 * decides whether the next car follows, the same one goes on or the table starts anew. A deadline
 * may end a call early, and m_resumeAt tells the next call where to continue. The summary is
 * written only after all cars are done.
 */
#include "CardTable.h"

#include "CardSummary.h"
#include "LapCharts.h"
#include "Registry.h"
#include "SessionStore.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

QStringList splitCars(const QString &text)
{
    // "5, 7" is what people type.
    QStringList cars = text.simplified().replace(u", "_qs, u","_qs).replace(u' ', u',').split(u',');
    // With no empty string indexOf gives -1, and mid then takes the whole list. "5,,7" is cut to
    // 5, and a blank text, which splits into one empty string, gives no cars.
    cars = cars.mid(0, cars.indexOf(QString()));
    cars.removeDuplicates();
    return cars;
}

QStringList allCarNumbers()
{
    QStringList numbers;
    for (const TCompetitorInfo &car : DisplayCompetitors()) {
        if (!car.Number.isEmpty() && !hasNoPlace(car.Number))
            numbers += car.Number;
    }
    numbers.removeDuplicates();
    return numbers;
}

qint64 endOfLapAt(const TCompetitorInfo &car, qint64 elapsed)
{
    qint64 end = 0;
    for (int lap = 1; lap <= car.Laps && car.LapList.has(lap); ++lap) {
        // A running maximum, so a lap with a missing or earlier end doesn't pull the result back.
        // With ends of 60, 120 and 180, asking for 90 gives 120.
        end = std::max(end, car.LapList[lap].ElapsedTime);
        if (elapsed > 0 && end >= elapsed)
            break;
    }
    return end;
}

TCardTable::Result TCardTable::update(const QStringList &cars, const Options &options,
                                      QDeadlineTimer deadline)
{
    const TSessionInfo &session = ShownSession();
    const Source source{options,
                        session.SessionCode,
                        options.withInvalid ? SessionDatabase.generation() : 0,
                        session.TimeUnitFactor,
                        session.TrackLength,
                        session.MetricUnits};
    Result result{.hasOtherFields = takeFields()};
    // Must follow takeFields, which may replace m_fields as a whole.
    m_fields.asSpeeds = options.asSpeeds;
    // Must come before entriesOf, which reads the options from m_source.
    const bool isOtherSource = std::exchange(m_source, source) != source;
    const std::vector<int> wanted = entriesOf(cars);
    const bool wantsSummary = options.withSummary && cars.size() == 1 && !wanted.empty();
    const auto isGone = [&wanted](const auto &entry) {
        return !std::ranges::binary_search(wanted, entry.first)
            || shownCar(entry.first)->Number != entry.second.number;
    };
    if (result.hasOtherFields || isOtherSource || (m_hasSummary && !wantsSummary)
        || std::ranges::any_of(m_entries, isGone)) {
        // Rows aren't taken out one by one: a car or a summary that is no longer wanted empties
        // the table, and the loop below fills it again.
        beginAnew();
        result.hasOtherLaps = true;
    }

    m_changedLaps.clear();
    do { // once more when the first cars have other laps since the time was up
        // Kept while calls resume. If the first cars were written at revision 40 and the last at
        // 42, the two differ at the end and the loop goes round once more.
        if (m_resumeAt == 0)
            m_begunAt = LapRevision();
        while (m_resumeAt < wanted.size()) {
            // Shrunk starts again at the first car with an empty table, Unfinished asks the same
            // car again, and the other results move on to the next.
            const CarLaps::Update update = updateEntry(wanted[m_resumeAt]);
            result.hasOtherLaps |= update != CarLaps::Update::Unchanged;
            if (update == CarLaps::Update::Shrunk)
                beginAnew();
            else if (update != CarLaps::Update::Unfinished)
                ++m_resumeAt;
            // Tested after a step, so that a call makes progress even when its deadline has
            // already passed.
            if (m_resumeAt < wanted.size() && deadline.hasExpired()) {
                result.isComplete = false;
                return result;
            }
        }
        m_resumeAt = 0;
    } while (m_begunAt != LapRevision());
    m_hasSummary = wantsSummary;
    if (wantsSummary)
        writeSummary(records, m_fields, *shownCar(wanted.back()));
    return result;
}

void TCardTable::showBetween(qint64 one, qint64 other)
{
    const double second = unitsPerSecond();
    records.setFilter([this, from = double(std::min(one, other)) / second,
                       to = double(std::max(one, other)) / second](int row) {
        const double end = records.real(row, m_fields.ElapsedTime);
        return end > 0 && end >= from && end <= to;
    });
}

void TCardTable::free()
{
    // The entries hold row numbers of the records, so both go together. With the columns gone too,
    // the next takeFields builds the table again.
    beginAnew();
    records.reset();
}

/// True when they are others than before.
bool TCardTable::takeFields()
{
    CardFields fields = CardFields::ofTrack();
    if (!records.columns().empty() && fields.sections == m_fields.sections)
        return false;
    m_fields = std::move(fields);
    records.reset();
    m_fields.addTo(records);
    records.setOrder(u"ElapsedTime"_qs);
    return true;
}

void TCardTable::beginAnew()
{
    records.clear();
    m_entries.clear();
    m_hasSummary = false;
    m_resumeAt = 0;
}

/// Ascending. Several entries may have one number; the session's tables know only the number.
std::vector<int> TCardTable::entriesOf(const QStringList &cars) const
{
    std::vector<int> entries;
    for (const QString &number : cars) {
        std::vector<int> found = FindCompetitorsByNumber(number);
        std::erase_if(found, [](int index) { return !shownCar(index); });
        found.resize(std::min<size_t>(found.size(), m_source.options.withInvalid ? 1 : 10));
        entries.insert(entries.end(), found.begin(), found.end());
    }
    // update does a binary search in this list, and m_resumeAt counts in it from one call to the
    // next, so its order must not depend on how the cars were typed.
    std::ranges::sort(entries);
    entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
    return entries;
}

CarLaps::Update TCardTable::updateEntry(int index)
{
    const TCompetitorInfo &car = *shownCar(index);
    Entry &entry = m_entries[index];
    if (!entry.laps)
        entry = {car.Number,
                 m_source.options.withInvalid ? storedLaps(records, m_fields)
                                              : heldLaps(records, m_fields),
                 LapRevision()};
    // Another session or a loaded one may have as many laps, and other rows in its tables.
    if (LapChangedSince(-1, entry.revision))
        return CarLaps::Update::Shrunk;
    const CarLaps::Update update = entry.laps->update(car, lapsChangedSince(entry.revision));
    // An unfinished entry keeps its old revision, so the next step is told of the same changed
    // laps again.
    if (update != CarLaps::Update::Unfinished)
        entry.revision = LapRevision();
    return update;
}

const std::vector<int> &TCardTable::lapsChangedSince(qint64 revision)
{
    // Entries last written at the same revision share one scan. The reference that is returned
    // stays valid while others are added, since a std::map doesn't move its elements.
    const auto [known, isNew] = m_changedLaps.try_emplace(revision);
    if (!isNew)
        return known->second;
    for (const TCompetitorInfo &car : DisplayCompetitors())
        m_mostLaps = std::max(m_mostLaps, car.LapList.size());
    for (int lap = 0; lap < m_mostLaps; ++lap) {
        if (LapChangedSince(lap, revision))
            known->second.push_back(lap);
    }
    return known->second;
}
