#include "Derived.h"

#include "ClassRanks.h"
#include "DisplayView.h"
#include "Fuel.h"
#include "LapStatistics.h"
#include "Model.h"
#include "Projection.h"
#include "Road.h"
#include "RunningOrders.h"
#include "Stints.h"

namespace {

void compute(Derived what)
{
    switch (what) {
    case Derived::TrackAndPitOrders:
        return UpdateTrackAndPitOrders();
    case Derived::TrackProgress:
        ProjectLaps();
        SortByTrackProgress();
        return ProjectPlaces();
    case Derived::BestTimes:
        return SortByBestTime();
    case Derived::BestValidLaps:
        return SortByBestValidLap();
    case Derived::LastLaps:
        return SortByLastLap();
    case Derived::ClassPositions:
        return UpdateClassPositions();
    case Derived::ClassLeaders:
        return UpdateClassLeaders();
    case Derived::SectionRanks:
        return UpdateBestSections();
    case Derived::FuelWindows:
        return ProjectFuelWindows();
    case Derived::StintStatistics:
        for (TCompetitorInfo &car : ChangeableCompetitors())
            CalcStintStatistics(car);
        return;
    case Derived::LapAverages:
        Ensure(Derived::ClassPositions); // also finds the best laps of the classes
        for (TCompetitorInfo &car : CompetitorList)
            car.AverageLapTime = AverageLapTime(car);
        return;
    case Derived::Ways:
        return CollectWays();
    case Derived::Count:
        break;
    }
}

} // namespace

void Ensure(Derived what)
{
    static std::array<bool, std::size_t(Derived::Count)> ofReplay;
    bool &changed = ChangedResults[std::size_t(what)];
    bool &replayed = ofReplay[std::size_t(what)];
    if (!changed && replayed == ReplayState.Active)
        return;
    changed = false;
    replayed = ReplayState.Active;
    compute(what);
}

void EnsureAll()
{
    for (int what = 0; what < int(Derived::StintStatistics); ++what)
        Ensure(Derived(what));
}
