#include "Rivals.h"

#include "Cars.h"
#include "Derived.h"
#include "Printing.h"
#include "Registry.h"
#include "TextLiterals.h"

#include <gtest/gtest.h>

TEST(Rivals, areThoseOfTheCarsClassWhereOnlyThatOneCounts)
{
    ResetModel();
    SessionRecord.RunType = u"R"_qs;
    LiveOrder.growTo(1);
    for (const auto &[number, className, best] : {std::tuple(u"1"_qs, u"LMP"_qs, 60'000),
                                                  {u"2"_qs, u"GT"_qs, 95'000},
                                                  {u"3"_qs, u"GT"_qs, 90'000},
                                                  {u"4"_qs, u"GT"_qs, 99'000}}) {
        FindOrAddClass(className, true);
        TCompetitorInfo &car = addCar(number, className);
        car.BestLapTime = car.OverallBestTime = best;
        LiveOrder.append({CompetitorList.size() - 1});
    }
    MarkResultsChanged();
    EnsureAll();
    const auto rivals = [](int index) {
        const TCompetitorInfo &car = CompetitorList[index];
        return QStringList{leaderFor(car)->Number, fastestFor(car)->Number,
                           carToBeat(car, fastestFirst())->Number}
            .join(u' ');
    };
    EXPECT_EQ(rivals(2), u"1 1 1"_qs);
    CompareWithClassLeader = true;
    EXPECT_EQ(rivals(2), u"2 3 2"_qs) << "whichever car is ours";
    EXPECT_EQ(rivals(3), u"2 3 3"_qs);
    ResetModel();
}
