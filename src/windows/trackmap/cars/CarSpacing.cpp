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

/// Cars in the pit lane, which mostly leads over the control line: there distances count from its
/// entry.
double heldInLane(const TCompetitorInfo &car, double gap, double &limit)
{
    const double told = distanceOf(PitInLine);
    const double entry = told < 0 ? lapMetres() / 2 : told; // anywhere before the control line
    const double metres = car.Location.LineDistance - entry;
    const double way = std::min(limit, metres < -1 ? metres + lapMetres() : std::max(0.0, metres));
    if (!car.Number.contains(u'E')) // an emergency vehicle holds up nobody
        limit = std::max(0.0, way - gap);
    return entry + way < lapMetres() ? entry + way : entry + way - lapMetres();
}

} // namespace

void holdApart(const TArrayOfScoreboard &order, const Spacing &spacing,
               std::vector<double> &distances)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    distances.resize(size_t(cars.size()));
    const bool mayPass = spacing.freeFlow && !isFlag(ShownSession().TrackStatus, u"Y");
    double limit = 0, pitLimit = lapMetres();
    for (int place = 1; place < order.size(); ++place) {
        const int index = order[place].Index;
        if (!cars.has(index))
            continue;
        const TCompetitorInfo &car = cars[index];
        double &shown = distances[size_t(index)] = car.Location.LineDistance;
        if (ReplayState.Active || hasNotBeenOut(car))
            continue;
        if (isInPits(car)) {
            shown = heldInLane(car, spacing.inPit, pitLimit);
            continue;
        }
        if (PitOutLineIndex >= 0 && car.Location.LastTimeLineIndex == PitOutLineIndex)
            continue; // it rejoins
        // A limit far behind is one beyond the control line.
        if (limit > 0 && shown > limit && shown - limit < lapMetres() / 2 && !mayPass)
            shown = limit;
        if (!car.Number.contains(u'E'))
            limit = behind(shown, spacing.onTrack);
    }
}
