#pragma once

#include "CarLaps.h"

#include <QDeadlineTimer>
#include <QStringList>

#include <map>

/// The car numbers in "5,7" or "5 7". An empty one ends the list.
QStringList splitCars(const QString &text);
/// Of every competitor: pace cars are left out.
QStringList allCarNumbers();
/// The end of the lap that a car was on at a time, in time units. Without a time, or with
/// one that it has not reached, that of its last lap.
qint64 endOfLapAt(const TCompetitorInfo &car, qint64 elapsed);

/// What a time card lists: a row per lap of its cars, at first in the order in which they ended.
class TCardTable
{
public:
    struct Options
    {
        bool asSpeeds = false;
        bool withInvalid = false;
        bool withSummary = false; ///< for a single car

        bool operator==(const Options &) const = default;
    };
    struct Result
    {
        bool isComplete = true; ///< else the time was up: the next call goes on
        bool hasOtherLaps = false;
        bool hasOtherFields = false;
    };

    /// Brings the rows up to date with the shown session. Only what has changed is written.
    Result update(const QStringList &cars, const Options &options,
                  QDeadlineTimer deadline = QDeadlineTimer::Forever);
    /// Only the laps that ended between two times, in time units.
    void showBetween(qint64 one, qint64 other);

    void free(); ///< rows and fields

    RecordSet records;

private:
    /// What all rows depend on.
    struct Source
    {
        Options options;
        QString session;
        int database = 0;
        int timeUnits = 0;
        double trackLength = 0;
        bool isMetric = false;

        bool operator==(const Source &) const = default;
    };
    struct Entry
    {
        QString number;
        std::unique_ptr<CarLaps> laps;
        qint64 revision = 0; ///< of the laps when they were written
    };

    bool takeFields();
    void beginAnew();
    std::vector<int> entriesOf(const QStringList &cars) const;
    CarLaps::Update updateEntry(int index);
    const std::vector<int> &lapsChangedSince(qint64 revision);

    Source m_source;
    CardFields m_fields;
    std::map<int, Entry> m_entries; ///< by the index of the car
    std::map<qint64, std::vector<int>> m_changedLaps; ///< by revision, within an update
    int m_mostLaps = 0; ///< that a car has had: laps can be taken back
    bool m_hasSummary = false;
    size_t m_resumeAt = 0; ///< in the entries of an update that ran out of time
    qint64 m_begunAt = 0; ///< revision of the laps when it began with the first one
};
