#include "CarSpacing.h"

#include "Flags.h"
#include "Model.h"
#include "ModelSettings.h"
#include "TrackDistances.h"
#include "Vocabulary.h"

namespace {

/// The limit for the car behind one at this distance.
double behind(double distance, double gap)
{
    return distance >= gap ? distance - gap : std::max(0.0, distance - gap + lapMetres());
}

/// Cars in the pit lane queue behind whoever has come furthest, and move up where the queue would
/// reach beyond the entry. The lane mostly leads over the control line, so that distances count
/// from its entry.
void holdInLane(std::vector<int> cars, double gap, std::vector<double> &distances)
{
    const double told = distanceOf(PitInLine);
    const double entry = told < 0 ? lapMetres() / 2 : told; // anywhere before the control line
    const auto way = [&](int car) {
        const double metres = distances[size_t(car)] - entry;
        return metres < -1 ? metres + lapMetres() : std::max(0.0, metres);
    };
    std::ranges::stable_sort(cars, std::greater(), way);
    double limit = lapMetres();
    double queue = gap * double(cars.size());
    for (const int car : cars) {
        queue -= gap;
        const double held = std::max(queue, std::min(limit, way(car)));
        const QString &number = DisplayCompetitors()[car].Number;
        if (!number.contains(u'E')) // an emergency vehicle holds up nobody
            limit = held - gap;
        distances[size_t(car)] = entry + held - (entry + held < lapMetres() ? 0 : lapMetres());
    }
}

} // namespace

void holdApart(const TArrayOfScoreboard &order, const Spacing &spacing,
               std::vector<double> &distances)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    distances.resize(size_t(cars.size()));
    const bool mayPass = spacing.freeFlow && !isFlag(ShownSession().TrackStatus, u"Y");
    std::vector<int> inLane;
    double limit = 0;
    for (int place = 1; place < order.size(); ++place) {
        const int index = order[place].Index;
        if (!cars.has(index))
            continue;
        const TCompetitorInfo &car = cars[index];
        double &shown = distances[size_t(index)] = car.Location.LineDistance;
        if (hasNotBeenOut(car))
            continue;
        if (isInPits(car)) {
            inLane.push_back(index);
            continue;
        }
        const bool rejoins =
            PitOutLineIndex >= 0 && car.Location.LastTimeLineIndex == PitOutLineIndex;
        if (rejoins || ReplayState.Active) // in the past its place is known
            continue;
        // A limit far behind is one beyond the control line.
        if (limit > 0 && shown > limit && shown - limit < lapMetres() / 2 && !mayPass)
            shown = limit;
        if (!car.Number.contains(u'E'))
            limit = behind(shown, spacing.onTrack);
    }
    holdInLane(std::move(inLane), spacing.inPit, distances);
}
