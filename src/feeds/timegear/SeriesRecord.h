#pragma once

#include "CompetitorRecords.h"
#include "TimeGearDecoder.h"

/// What the records of the open-wheel series, "$Q" and "$O", have in common. Their fields count
/// from 1; those beyond the end are empty.
class SeriesRecord
{
public:
    enum Numbers { Hexadecimal, ByProtocol };

    SeriesRecord(const TTimeGear &decoder, QStringView packet, Numbers numbers);

    QStringView &operator[](int field) { return m_fields.at(size_t(field)); }
    QStringView operator[](int field) const { return m_fields.at(size_t(field)); }
    void clear(std::initializer_list<int> fields);

    qint32 number(int field, qint32 otherwise) const;
    /// One outside the limit stands for none, which is 0.
    qint32 count(int field, int limit) const;
    /// A "0" stands for no news in some fields.
    bool hasNews(int field) const { return number(field, 0) != 0; }

    /// Places, laps and times of the qualifying, where the fields have them.
    void takeQualifying(TCompetitorInfo &car) const;
    /// The status from a code of the series, which is returned, or as text; then it is -1.
    qint32 takeStatus(int carIndex) const;
    void takeLapTimes(TCompetitorInfo &car) const; ///< of the last and the best one
    /// A car that has not started yet has none.
    void takeElapsed(TCompetitorInfo &car) const;
    void takeGaps(TCompetitorInfo &car) const;
    /// The number of stops and the lap of the last one, without those that the user has deleted.
    qint64 stops(const TCompetitorInfo &car) const;
    qint64 lastPitLap(const TCompetitorInfo &car) const;
    /// Class, make, team, names, points and marks.
    void takeEntry(TCompetitorInfo &car) const;

    bool hasStatusText = false; ///< the layout has no status codes
    QStringView driverNumber;

private:
    bool toNumber(QStringView text, qint32 &value) const;

    const TTimeGear &m_decoder;
    const Numbers m_numbers;
    std::array<QStringView, 56> m_fields;
};

/// The engine that a letter of a make code stands for; without one it stays.
void takeEngine(TCompetitorInfo &car, QChar letter);
/// Puts the car at its places in the running order and in qualifying.
void takeSeriesPlaces(int carIndex, qint32 formerPosition, qint32 formerRank);
