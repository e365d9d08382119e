#include "FeedSource.h"
#include "ProgramTest.h"

#include <set>

namespace {

/// Notes what it hears.
class Listener : public Form
{
public:
    Listener() : Form(u"frmListener"_qs) { listensTo = ~Changes(); }
    void onChange(Changes changes, int car) override
    {
        heard |= changes;
        if (changes == Change::CarCrossed)
            ++crossings[CompetitorList[car].Number];
        if (changes == Change::CarResult)
            results[CompetitorList[car].Number].insert(CompetitorList[car].Laps);
    }

    Changes heard;
    std::map<QString, int> crossings;
    std::map<QString, std::set<int>> results; ///< the laps that a car had at each
};

using ChangesTest = ProgramTest;

TEST_F(ChangesTest, bothFormatsTellTheWindowsOfEveryLapAndChangeOfPlace)
{
    for (const bool isTimeGear : {false, true}) {
        SCOPED_TRACE(isTimeGear);
        program().RMonDecoder.CreateFilters();
        program().TimeGearDecoder.CreateFilters();
        program().session.ClearData();
        Listener listener;
        listener.show();
        feed::FeedSource source(
            {.runs = {feed::RunKind::Race}, .lines = 9, .cars = 8, .minutes = 8},
            feed::makeEncoder(isTimeGear));
        const feed::RunRecord &race = source.simulation().run();
        int placeChanges = 0;
        while (race.elapsed(source.clock()) < 7 * 60'000) {
            const TArrayOfScoreboard before = LiveOrder.clone();
            listener.heard = {};
            InputBuffer.append(source.next());
            decodeInput();
            if (!std::ranges::equal(before, LiveOrder, {}, &TScoreboard::Index,
                                    &TScoreboard::Index)) {
                ++placeChanges;
                EXPECT_TRUE(listener.heard & Change::Positions);
            }
            if (listener.heard & Change::CarCrossed) {
                EXPECT_TRUE(listener.heard & Change::Lines);
            }
        }
        EXPECT_GT(placeChanges, 1);
        for (const feed::Car &car : race.cars) {
            EXPECT_GE(listener.crossings[car.entry.number], 6 * car.laps);
            for (int lap = 1; lap <= car.laps; ++lap)
                EXPECT_TRUE(listener.results[car.entry.number].contains(lap)) << lap;
        }
    }
}

TEST_F(ChangesTest, commandsThatWorkLapsOutAnewTellTheWindows)
{
    MainMenu &menu = program().window.menu;
    Listener listener;
    listener.show();
    for (MenuItem *command : {&menu.mnuPopulateLapData, &menu.mnuRecalculatePasses}) {
        listener.heard = {};
        command->click();
        EXPECT_TRUE(waitFor([&] { return bool(listener.heard & Change::Laps); }));
    }
}

} // namespace
