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

} // namespace

void holdApart(const TArrayOfScoreboard &order, const Spacing &spacing,
               std::vector<double> &distances)
{
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    distances.resize(size_t(cars.size()));
    const bool mayPass = spacing.freeFlow && !isFlag(ShownSession().TrackStatus, u"Y");
    double trackLimit = 0, pitLimit = 0;
    for (int place = 1; place < order.size(); ++place) {
        const int index = order[place].Index;
        if (!cars.has(index))
            continue;
        const TCompetitorInfo &car = cars[index];
        double &shown = distances[size_t(index)] = car.Location.LineDistance;
        const bool isInPit = isInPits(car);
        const bool rejoins =
            PitOutLineIndex >= 0 && car.Location.LastTimeLineIndex == PitOutLineIndex;
        if (ReplayState.Active || hasNotBeenOut(car) || (rejoins && !isInPit))
            continue;
        double &limit = isInPit ? pitLimit : trackLimit;
        // A limit far behind is one beyond the control line.
        if (limit > 0 && shown > limit && shown - limit < lapMetres() / 2 && (isInPit || !mayPass))
            shown = limit;
        if (!car.Number.contains(u'E')) // an emergency vehicle holds up nobody
            limit = behind(shown, isInPit ? spacing.inPit : spacing.onTrack);
    }
}
