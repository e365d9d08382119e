#include "CheckMarks.h"

#include "Registry.h"
#include "ShownCars.h"

bool setCheckMarks(const std::vector<TCompetitorInfo *> &cars, bool marked)
{
    std::vector<const TCompetitorInfo *> changed;
    changeLiveSession([&] {
        for (TCompetitorInfo *car : cars) {
            if (std::exchange(car->Selected, marked) != marked)
                changed.push_back(car);
        }
    });
    if (!changed.empty())
        SaveCarColors(changed);
    return !changed.empty();
}
