/*
 * Plays a simulated race into the program's input and holds what the analysis windows show against
 * the simulation's own record of it. A test runs once for each feed format, moves the race on with
 * goOnTo or finish, and reads any windows it opens back as CSV. Expected times are worked out from
 * run() in milliseconds and become text last, with the decimals of the session. Where one view is
 * the measure of another, the tests compare memory with database, a window long open with a new
 * one, or a replayed moment with the same moment seen live.
 */
#include "AnalysisTest.h"
#include "FeedSource.h"
#include "LapNumbers.h"
#include "Laps.h"
#include "ReplayedView.h"
#include "ResultRows.h"
#include "ShownCars.h"
#include "StoredTimes.h"
#include "StruckLaps.h"

#include <numeric>

namespace {

/// The windows in a simulated race, in either format, against what really happened.
class WholeRace : public AnalysisTest, public testing::WithParamInterface<bool>
{
protected:
    const feed::RunRecord &run() const { return m_source.simulation().run(); }

    // Takes at least one piece of the feed, even if that minute has already passed, and stops once
    // the race clock has reached it or the feed is over. Successive calls in one test therefore
    // have to name rising minutes.
    void goOnTo(int minute)
    {
        do
            InputBuffer.append(m_source.next());
        while (!m_source.isOver() && run().elapsed(m_source.clock()) < minute * 60'000);
        // Repeated until run reports true, so that the caller looks at windows and CompetitorList
        // after the new input has been worked through.
        while (!m_pass.run(50)) {
        }
    }
    // Minute 1000 lies far beyond the 150 minutes of the race, so it is the end of the feed that
    // stops the loop.
    void finish() { goOnTo(1000); }

    static QString seconds(double milliseconds)
    {
        return fixedText(milliseconds / 1000, 8, SessionRecord.Decimals);
    }
    const feed::Car &truthOf(const QString &number) const
    {
        // Dereferenced without a check: the number must belong to a car of this run, which holds
        // for row[1] of a ranking's CSV.
        return *std::ranges::find(run().cars, number, [](auto &car) { return car.entry.number; });
    }
    const feed::Section &section(const QString &name) const
    {
        return *std::ranges::find(run().track.sections, name, &feed::Section::name);
    }
    /// The completed laps of a car, or of one of its drivers.
    static std::vector<int> lapsOf(const feed::Car &car, const QString &driver = {})
    {
        std::vector<int> laps;
        // Laps count from 1 and lapList is indexed by that number. Stopping at car.laps keeps out
        // a lap that has been begun but not completed.
        for (int lap = 1; lap <= car.laps; ++lap) {
            // An empty driver name stands for the whole car.
            if (driver.isEmpty() || car.entry.drivers[car.lapList[lap].driver].name() == driver)
                laps.push_back(lap);
        }
        return laps;
    }
    /// Ascending.
    std::vector<int> timesOf(const feed::Car &car, const QString &name,
                             const QString &driver = {}) const
    {
        std::vector<int> times;
        for (const int lap : lapsOf(car, driver)) {
            // A section without a time gives zero or less and is left out. Otherwise it would sort
            // to the front and pass for the best.
            if (const int time = run().sectionTime(car, lap, section(name)); time > 0)
                times.push_back(time);
        }
        std::ranges::sort(times);
        return times;
    }

    /// Of a section that ends within its lap, ascending.
    std::vector<int> greenTimesOf(const feed::Car &car, const feed::Section &part,
                                  bool onlyAtSpeed = false) const
    {
        // Callers that take an average depend on the ascending order, as the first entries are
        // then the fastest.
        std::vector<int> times;
        for (const int lap : lapsOf(car)) {
            // Whether a lap was at speed is asked of the program's own live car, not of the
            // simulation; the time itself still comes from the run.
            if (onlyAtSpeed && !wasAtSpeed(*liveCar(car.entry.number), lap))
                continue;
            const int time = run().sectionTime(car, lap, part);
            // Finds the first flag period that starts after the car reached the section's end, so
            // the one before it was in force. With periods starting at 0, 100 and 200, a crossing
            // at 100 finds 200, and next[-1] is the one from 100. The periods must be in order of
            // start, and the first must not start after the crossing.
            const auto next = std::ranges::upper_bound(
                run().flags, car.lapList[lap].crossings[part.end], {}, &feed::FlagPeriod::start);
            if (time > 0 && next[-1].flag == feed::Flag::Green)
                times.push_back(time);
        }
        std::ranges::sort(times);
        return times;
    }

    /// Every row has in that column what its car, or its driver, has really done.
    template <class Truth>
    void expect(RankingWindow &window, const QString &title, Truth truth)
    {
        // Row 0 holds the titles, hence size() - 1 and mid(1) below. Column 1 is the car number
        // and column 3 the driver's name, which is passed on only when the window ranks drivers.
        const Csv saved = csv(window);
        const bool byDriver = window.mnuShowByDrivers.isChecked();
        // Ranked by drivers, there must be at least one row more than there are cars. This shows
        // that the mode really splits a car among its drivers.
        EXPECT_GE(saved.rows.size() - 1, std::ssize(run().cars) + byDriver);
        for (const QStringList &row : saved.rows.mid(1))
            EXPECT_EQ(row.value(saved.column(title)),
                      truth(truthOf(row[1]), byDriver ? row[3] : QString()))
                << qPrintable(window.windowTitle() + u": "_qs + title + u" of "_qs + row[1]);
    }

private:
    // The fixed seed gives every test the same race. The cautions matter to the tests that average
    // green laps only, and the parameter picks the encoder: true for TimeGear, false for RMonitor.
    feed::FeedSource m_source{{.seed = 2,
                               .runs = {feed::RunKind::Race},
                               .lines = 10,
                               .cars = 6,
                               .minutes = 150,
                               .cautions = 2,
                               .redFlags = 0},
                              feed::makeEncoder(GetParam())};
};

INSTANTIATE_TEST_SUITE_P(, WholeRace, testing::Bool(),
                         [](const auto &format) { return format.param ? "TimeGear" : "RMonitor"; });

TEST_P(WholeRace, splitsAndTrapsAreTheBestTimesDriven)
{
    finish();
    TF1 &splits = open<TF1>();
    TF2 &traps = open<TF2>();
    // The times ascend, so at(0) is the best; it throws if the driver has no time there.
    const auto best = [&](const feed::Car &car, const QString &driver) {
        return seconds(timesOf(car, u"S02"_qs, driver).at(0));
    };
    // Adds up the best times of the sections named S0 and something, which may come from different
    // laps. Other sections, such as SP2 and PIT, add nothing.
    const auto theoretical = [&](const feed::Car &car, const QString &driver) {
        int sum = 0;
        for (const feed::Section &part : run().track.sections)
            sum += part.name.startsWith(u"S0") ? timesOf(car, part.name, driver).at(0) : 0;
        return seconds(sum);
    };
    const auto speed = [&](const feed::Car &car, const QString &driver) {
        // Section lengths are in inches, 63360 to the mile. A trap of 633.6 inches is 0.01 mile;
        // driven in 200 ms, that is 0.01 * 3'600'000 / 200 = 180 miles per hour.
        const double miles = section(u"SP2"_qs).length / 63360.0;
        return fixedText(miles * 3'600'000 / timesOf(car, u"SP2"_qs, driver).at(0), 7, 3);
    };
    // The clicks add up: drivers are switched on, then the database, and the second click on
    // drivers takes them off again, so the database is tried with and without them.
    for (MenuItem *mode : {&splits.mnuVsP1, &splits.mnuShowByDrivers, &splits.mnuUseDatabase,
                           &splits.mnuShowByDrivers}) {
        mode->click();
        SCOPED_TRACE(qPrintable(mode->name));
        expect(splits, u"S02"_qs, best);
        expect(splits, u"Theoretical"_qs, theoretical);
    }
    answer(splits.mnuAverageTimes, u"4"_qs);
    // The loop above has already clicked mnuUseDatabase once, so the first round runs in that
    // state and the second in the other.
    for (int source = 0; source < 2; ++source) {
        expect(splits, u"S02"_qs, [&](const feed::Car &car, const QString &) {
            const std::vector<int> times = greenTimesOf(car, section(u"S02"_qs));
            const double unit = SessionRecord.TimeUnitFactor;
            // The mean is rounded in the session's own time unit, then brought back to
            // milliseconds. Four times adding up to 120'006 give 30'001.5: with a factor of 1 this
            // is rounded to 30'002, with a factor of 10 it stays 30'001.5. At least four green
            // times are needed.
            return seconds(std::rint(std::reduce(times.begin(), times.begin() + 4) * unit / 4)
                           / unit);
        });
        splits.mnuUseDatabase.click();
    }
    // No lap has been struck here, so letting invalidated laps in must leave the speeds as they
    // were.
    for (MenuItem *mode :
         {&traps.mnuSortByTime, &traps.mnuIncludeInvalidatedLaps, &traps.mnuShowByDrivers}) {
        mode->click();
        expect(traps, u"SP2"_qs, speed);
    }
}

TEST_P(WholeRace, averagesOfSectionsAreThoseOfLapsAtSpeed)
{
    finish();
    TF1 &splits = open<TF1>();
    answer(splits.mnuAverageTimes, u"100%"_qs);
    for (int source = 0; source < 2; ++source) {
        expect(splits, u"S02"_qs, [&](const feed::Car &car, const QString &) {
            // At 100% the mean covers all green laps at speed, so the divisor is their number,
            // which must not be zero.
            const std::vector<int> times = greenTimesOf(car, section(u"S02"_qs), true);
            const double unit = SessionRecord.TimeUnitFactor;
            return seconds(
                std::rint(std::reduce(times.begin(), times.end()) * unit / double(times.size()))
                / unit);
        });
        splits.mnuUseDatabase.click();
    }
}

// A rolling lap may begin at any timing line and ends at the same line one lap later, so the
// expected best is the smallest difference between crossings of one line in neighbouring laps.
TEST_P(WholeRace, rollingLapIsTheFastestFromAnyLineToTheSame)
{
    finish();
    TF1 &splits = open<TF1>();
    splits.mnuBestRollingLap.click();
    expect(splits, u"Theoretical"_qs, [&](const feed::Car &car, const QString &) {
        int best = INT_MAX;
        for (size_t lap = 3; lap < car.lapList.size(); ++lap) {
            const std::vector<int> &now = car.lapList[lap].crossings,
                                   &before = car.lapList[lap - 1].crossings;
            for (size_t line = lap == 3; line < std::min(now.size(), before.size()); ++line)
                best = now[line] > 0 && before[line] > 0 ? std::min(best, now[line] - before[line])
                                                         : best;
        }
        return seconds(best);
    });
}

TEST_P(WholeRace, bestLapsAreTheSameFromMemoryAndFromTheDatabase)
{
    finish();
    TF4 &laps = open<TF4>();
    const auto bestLap = [](const feed::Car &car, const QString &driver) {
        // Of equally fast laps, min returns the earliest, so the window has to name that one too.
        return std::ranges::min(lapsOf(car, driver), {},
                                [&](int lap) { return car.lapList[lap].time; });
    };
    for (MenuItem *mode :
         {&laps.mnuEngine, &laps.mnuShowByDrivers, &laps.mnuUseDatabase, &laps.mnuShowByDrivers}) {
        mode->click();
        SCOPED_TRACE(qPrintable(mode->name));
        expect(laps, u"FL"_qs,
               [&](auto &car, auto driver) { return QString::number(bestLap(car, driver)); });
        expect(laps, u"BestTime"_qs, [&](auto &car, auto driver) {
            return seconds(car.lapList[bestLap(car, driver)].time);
        });
        for (const QString &name : {u"S01"_qs, u"S05"_qs})
            expect(laps, name, [&](auto &car, auto driver) {
                // The section time belongs to the best lap itself and need not be the best time in
                // that section.
                return seconds(run().sectionTime(car, bestLap(car, driver), section(name)));
            });
    }
}

TEST_P(WholeRace, whatTheUserLeavesOutCountsForNoDriverAndInNoDatabase)
{
    finish();
    TF1 &splits = open<TF1>();
    TF4 &laps = open<TF4>();
    // Folds the rows of a car's drivers into one best per car, so that both kinds of ranking can
    // be compared. An empty cell reads as 0 and is ignored, and 0 in the map means no time so far.
    const auto bests = [this](RankingWindow &window, const QString &title) {
        const Csv saved = csv(window);
        std::map<QString, double> ofCars;
        for (const QStringList &row : saved.rows.mid(1)) {
            const double time = row.value(saved.column(title)).toDouble();
            double &best = ofCars[row[1]];
            if (best == 0 || (time > 0 && time < best))
                best = time;
        }
        return ofCars;
    };
    // Four clicks lead through drivers, drivers with database, database alone, and back to the
    // start. The windows end as they began, so this can be called again after each change.
    const auto expectSameInEveryMode = [&] {
        const auto sections = bests(splits, u"S02"_qs), lapTimes = bests(laps, u"BestTime"_qs);
        const std::pair byDriver(&splits.mnuShowByDrivers, &laps.mnuShowByDrivers);
        const std::pair stored(&splits.mnuUseDatabase, &laps.mnuUseDatabase);
        for (const auto &[ofSplits, ofLaps] : {byDriver, stored, byDriver, stored}) {
            ofSplits->click();
            ofLaps->click();
            SCOPED_TRACE(qPrintable(ofSplits->name));
            EXPECT_EQ(bests(splits, u"S02"_qs), sections);
            EXPECT_EQ(bests(laps, u"BestTime"_qs), lapTimes);
        }
        return std::pair(sections, lapTimes);
    };
    const auto all = expectSameInEveryMode();
    TowFilter = IgnoreInLapSectionTimes = true;
    TowThreshold = 30s;
    // The filter settings are plain variables; the bests already found have to be worked out anew
    // under them.
    RecalculateBestTimes();
    const auto untowed = expectSameInEveryMode();
    // Agreement between the modes would prove little if the filter had changed nothing, so both
    // sets must differ from before.
    EXPECT_NE(untowed.first, all.first);
    EXPECT_NE(untowed.second, all.second);
    StrikeLap(CompetitorList[0], CompetitorList[0].BestValidLapNumber, Strike::AsTowed);
    // Only lap times are compared here, as the best S02 may well have been driven in another lap.
    EXPECT_NE(expectSameInEveryMode().second, untowed.second);
}

TEST_P(WholeRace, lapTimesShowEveryLapAndSection)
{
    finish();
    TF3 &window = open<TF3>();
    const auto expectLaps = [&](auto timeOfLap) {
        const Csv saved = csv(window);
        const int header = window.sgdResults.fixedRows();
        const bool isSorted = window.mnuSortByLapTimes.isChecked();
        for (size_t place = 0; place < run().order.size(); ++place) {
            const feed::Car &car = run().cars[size_t(run().order[place])];
            // The columns are titled by place, from 1. The letters P and Y are taken out so that
            // marked cells compare as bare times; car numbers must therefore contain neither.
            const QStringList texts =
                saved.texts(QString::number(place + 1)).remove(u'P').remove(u'Y').split(u'|');
            EXPECT_EQ(texts[header - 4], car.entry.number);
            std::vector<int> times;
            for (const int lap : lapsOf(car))
                times.push_back(timeOfLap(car, lap));
            if (isSorted)
                std::ranges::sort(times);
            QStringList expected;
            // A lap without a time is expected as an empty cell, which keeps the later laps at
            // their rows.
            for (const int time : times)
                expected += time > 0 ? seconds(time) : QString();
            // The first lap stands at header - 1, three entries after the car number. Only as many
            // entries as the car has completed laps are compared.
            EXPECT_EQ(texts.mid(header - 1, expected.size()).join(u' '), expected.join(u' '));
        }
    };
    // Two clicks bring the window back to lap order before sections are shown. Sorted, missing
    // section times would come first.
    for (int layout = 0; layout < 2; ++layout) {
        expectLaps([](const feed::Car &car, int lap) { return car.lapList[lap].time; });
        window.mnuSortByLapTimes.click();
    }
    window.mnuSectionAnalysis.click();
    window.mnuSelectSection.findByCaption(u"S03"_qs)->click();
    expectLaps([&](auto &car, int lap) { return run().sectionTime(car, lap, section(u"S03"_qs)); });
}

TEST_P(WholeRace, windowsThatFollowedItShowWhatFreshOnesDo)
{
    // Called early and late with the same clicks, so each pair of windows differs only in when it
    // was opened.
    const auto openAll = [this] {
        TF1 &byDriver = open<TF1>();
        TF2 &traps = open<TF2>();
        TF3 &sorted = open<TF3>(), &sections = open<TF3>();
        TF4 &laps = open<TF4>();
        for (MenuItem *mode :
             {&byDriver.mnuShowByDrivers, &traps.mnuIncludeInvalidatedLaps,
              &sorted.mnuSortByLapTimes, &sections.mnuSectionAnalysis, &laps.mnuShowByDrivers})
            mode->click();
        sections.mnuSelectSection.findByCaption(u"PIT"_qs)->click();
        return std::array<AnalysisWindow *, 5>{&byDriver, &traps, &sorted, &sections, &laps};
    };
    goOnTo(1);
    const auto followers = openAll();
    TF1 &averages = open<TF1>();
    answer(averages.mnuAverageTimes, u"50%"_qs);
    for (int minute = 2; minute < 120; ++minute) {
        goOnTo(minute);
        announceChange(Change::Laps);
    }
    const auto fresh = openAll();
    for (size_t index = 0; index < fresh.size(); ++index)
        EXPECT_EQ(csv(*followers[index]).rows, csv(*fresh[index]).rows) << index;
    const Csv followed = csv(averages);
    // Drops the times kept so far, so the second reading has to do without what was gathered while
    // following the race.
    storedTimes() = {};
    EXPECT_EQ(csv(averages).rows, followed.rows);
}

TEST_P(WholeRace, theDatabaseFollowsLapsThatAreCorrectedLongAfter)
{
    goOnTo(60);
    TF1 &splits = open<TF1>();
    TF4 &laps = open<TF4>();
    splits.mnuUseDatabase.click();
    answer(splits.mnuAverageTimes, u"100%"_qs);
    laps.mnuUseDatabase.click();
    const auto shown = [&] { return csv(splits).rows + csv(laps).rows; };
    // Read once before the laps change, so that there are earlier figures that could wrongly be
    // kept.
    shown();

    TCompetitorInfo &car = CompetitorList[2];
    renumberLaps(car, 6, 4);
    // Lap 10 becomes the car's fastest, two seconds below its former best. storeFormerLap must
    // come after this, as it passes on the changed lap.
    car.LapList[10].LapTime = car.BestLapTime -= timeUnits(2000);
    storeFormerLap(car, 10);
    // Without a WHERE clause this empties FastTime in every row, so neither of the two readings
    // below can draw on it.
    SessionDatabase.query(u"UPDATE SessionLog SET FastTime = NULL"_qs).next();
    const auto followed = shown();
    storedTimes() = {};
    EXPECT_EQ(followed, shown());
    EXPECT_TRUE(csv(laps).texts(u"FL"_qs).split(u'|').contains(u"10"));
}

TEST_P(WholeRace, thePastShowsWhatWasKnownThen)
{
    goOnTo(20);
    TF1 &splits = open<TF1>(), &averages = open<TF1>();
    TF3 &times = open<TF3>();
    TF4 &laps = open<TF4>(), &stored = open<TF4>();
    answer(averages.mnuAverageTimes, u"3"_qs);
    laps.mnuShowByDrivers.click();
    stored.mnuUseDatabase.click();
    // Reads one column from each window, so that live, averaged, driver and database figures are
    // all compared at both moments.
    const auto figures = [&] {
        return QStringList{csv(splits).texts(u"Theoretical"_qs),
                           csv(averages).texts(u"Theoretical"_qs), csv(times).texts(u"1"_qs),
                           csv(laps).texts(u"BestTime"_qs), csv(stored).texts(u"BestTime"_qs)};
    };
    const QStringList then = figures();
    goOnTo(100);
    const QStringList now = figures();
    // The moment is given in the session's time units: 20 minutes are 1'200'000 ms, times the
    // factor. The cast makes it a 64-bit product.
    ShowReplayedMoment(qint64(20 * 60'000) * SessionRecord.TimeUnitFactor);
    EXPECT_EQ(figures(), then);
    ShowLiveSession();
    EXPECT_EQ(figures(), now);
}

TEST_P(WholeRace, theNextBestLapIsFoundBehindAStruckOne)
{
    goOnTo(30);
    std::map<QString, int> struck;
    // The number is noted before StrikeLap runs, since BestLapNumber may name another lap
    // afterwards.
    for (TCompetitorInfo &car : CompetitorList)
        StrikeLap(car, struck[car.Number] = car.BestLapNumber, Strike::ByUser);
    for (int minute = 31; minute < 60; ++minute) {
        goOnTo(minute);
        for (const TCompetitorInfo &car : CompetitorList) {
            std::vector<int> laps = lapsOf(truthOf(car.Number));
            std::erase(laps, struck[car.Number]);
            // The lap numbers come from the simulation but the times from the car's own list, so
            // both sides of the comparison are in the same unit.
            const auto timeOf = [&car](int lap) { return car.LapList[lap].LapTime; };
            EXPECT_EQ(car.BestLapTime, timeOf(std::ranges::min(laps, {}, timeOf))) << minute;
        }
    }
}

TEST_P(WholeRace, aStruckFastLapStaysOutOfEveryWindowUntilItIsRestored)
{
    goOnTo(149);
    TF3 &times = open<TF3>();
    TF4 &laps = open<TF4>(), &ofDrivers = open<TF4>(), &stored = open<TF4>();
    ofDrivers.mnuShowByDrivers.click();
    stored.mnuUseDatabase.click();
    const QString number = laps.sgdResults.text(2, 1);
    const feed::Car &truth = truthOf(number);
    TCompetitorInfo &car = CompetitorList[FindOrAddCompetitor(number)];
    // A copy, whereas truth refers to the run's own car and shows its state at the time of
    // reading.
    const int fastest = truth.bestLap;
    const QString time = seconds(truth.lapList[fastest].time);
    // Counts the places that show the time: three rankings and the best row of the lap chart, so 4
    // means everywhere and 0 nowhere.
    const auto showsIt = [&] {
        int count = 0;
        for (TF4 *window : {&laps, &ofDrivers, &stored})
            count += csv(*window).texts(u"BestTime"_qs).contains(time);
        return count + csv(times).rows[LapTimesChart::BestRow].contains(time);
    };
    const auto hasBestSection = [&] {
        return std::ranges::count(car.OptimalLap.SectionTimes, fastest, &TSectionTimes::Lap) > 0;
    };
    EXPECT_EQ(showsIt(), 4);
    EXPECT_TRUE(hasBestSection());
    const int rolling = car.BestRollingLapRecord.LapNumber;
    // A rolling lap reaches back into the lap before the one it is numbered by, so striking that
    // earlier lap must be enough to rule it out. Another one has to take its place.
    StrikeLap(car, rolling - 1, Strike::ByUser);
    EXPECT_NE(car.BestRollingLapRecord.LapNumber, rolling);
    EXPECT_GT(car.BestRollingLapRecord.LapTime, 0);
    // Given back before the next step, so that afterwards the fastest lap is the only one struck.
    TakeStrikesBack(car, Strike::ByUser);
    EXPECT_EQ(car.BestRollingLapRecord.LapNumber, rolling);

    // Row 1 is the row the car number was read from, so the menu command below acts on that car.
    // The answer has to be ready before the click that asks for it.
    laps.sgdResults.onMouseDown(5, 1, Qt::RightButton);
    user.answers = {Answer::Yes};
    laps.mnuInvalidateFastLap.click();
    EXPECT_EQ(car.BestLapNumber, truth.secondBestLap);
    finish(); // the feed goes on naming it
    // Had the last minutes brought a faster lap, the checks that follow would concern the wrong
    // one, so the test stops here.
    ASSERT_EQ(truth.bestLap, fastest);
    EXPECT_EQ(car.BestLapNumber, truth.secondBestLap);
    EXPECT_EQ(car.OverallBestTime, car.BestLapTime);
    EXPECT_EQ(showsIt(), 0);
    EXPECT_FALSE(hasBestSection());

    laps.mnuResetInvalidatedLaps.click();
    EXPECT_EQ(showsIt(), 4);

    StrikeLap(car, fastest, Strike::ByFeed);
    laps.mnuResetInvalidatedLaps.click(); // that is not the user's to give back
    EXPECT_EQ(showsIt(), 0);
}

} // namespace
