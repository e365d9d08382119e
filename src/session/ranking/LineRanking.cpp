#include "LineRanking.h"

#include "Model.h"
#include "SessionStore.h"

#include <map>
#include <optional>
#include <tuple>

// The cars are ranked by the rows of LineCrossingLog. Each line and lap is read once; from then on
// the cars that arrive are put into their places here.

namespace {

struct Arrival
{
    std::optional<qint64> total; ///< some feeds don't tell; as in SQL, none comes before any
    PooledText number;
};
using Ranking = std::vector<Arrival>;

/// Session code, time line, lap and flag letter.
using Place = std::tuple<QString, QString, int, QString>;

Place placeOf(const TCompetitorInfo &car, int lap, const QString &flag)
{
    return {SessionRecord.SessionCode, car.Location.LastTimeLine, lap,
            flag.isEmpty() ? u"G"_qs : flag.left(1)};
}

/// A car counts once, with its lowest total.
void arrive(Ranking &ranking, const Arrival &arrival)
{
    const auto isSame = [&](const Arrival &other) { return other.number == arrival.number; };
    const auto known = std::find_if(ranking.begin(), ranking.end(), isSame);
    if (known != ranking.end()) {
        if (known->total <= arrival.total)
            return;
        ranking.erase(known);
    }
    const auto isEarlier = [](const Arrival &a, const Arrival &b) { return a.total < b.total; };
    ranking.insert(std::upper_bound(ranking.begin(), ranking.end(), arrival, isEarlier), arrival);
}

Ranking readRanking(const Place &place)
{
    const auto &[code, line, lap, flag] = place;
    Query rows = LineCrossingLogTable.select(
        u"WHERE SessionCode = ? AND TimeLine = ? AND Lap = ? AND TrackStatus = ? ORDER BY IDX"_qs,
        {code, line, lap, flag});
    Ranking ranking;
    while (rows.next()) {
        Arrival arrival{{}, PooledText(rows.text("Number"))};
        if (!rows.isNull("QTimeToLine"))
            arrival.total = rows.integer("QTimeToLine");
        arrive(ranking, arrival);
    }
    return ranking;
}

/// What was read holds until there are other cars or another database.
std::map<Place, Ranking> &rankings()
{
    static std::map<Place, Ranking> known;
    static std::pair<int, int> source;
    const std::pair now(CompetitorList.stamp(), SessionDatabase.generation());
    if (now != source || now.first == 0)
        known.clear();
    source = now;
    return known;
}

} // namespace

int placeAtLastLine(const TCompetitorInfo &car)
{
    if (!isWritten(LineCrossingLogTable))
        return -1;
    std::map<Place, Ranking> &known = rankings();
    const PooledText number(car.Number);
    const auto crossed = known.find(placeOf(car, car.CurrentLap, car.Location.CrossingTrackStatus));
    if (crossed != known.end()) {
        Ranking &ranking = crossed->second;
        Arrival arrival{{}, number};
        if (ranking.empty() || ranking.back().total)
            arrival.total = car.QualifyingTime + car.LastLineTime - car.LapStartTime;
        arrive(ranking, arrival);
    }

    const Place wanted = placeOf(car, car.Laps + 1, SessionRecord.TrackStatus);
    auto found = known.find(wanted);
    if (found == known.end())
        found = known.emplace(wanted, readRanking(wanted)).first;
    const Ranking &ranking = found->second;
    for (size_t index = 0; index < ranking.size(); ++index)
        if (ranking[index].number == number)
            return int(index) + 1;
    return -1;
}
