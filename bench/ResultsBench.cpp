/*
 * Measures how long the grids of results, live sections and best splits take to refresh and
 * repaint with a long race behind them. The global model is filled first, with a track of equal
 * sections and 60 cars that each have 400 laps; then the grids are built on it and shown as
 * windows of their own on an offscreen platform. Each round completes a lap for about a seventh of
 * the cars before the clock starts, then times the refresh together with the event processing that
 * paints it. The lap times come from a formula, so each run sees the same race.
 */
#include "BestSplitsGrid.h"
#include "Form.h"
#include "Help.h"
#include "LiveSections.h"
#include "Model.h"
#include "Registry.h"
#include "ResultsGrid.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QApplication>
#include <QElapsedTimer>

#include <algorithm>
#include <cstdio>

namespace {

constexpr char Use[] =
    R"(What the main window's grids do twice a second, late in a long race: results of 60 cars in 40
columns, live sections and best splits with 30 sections. Between two refreshes 9 cars complete a
lap, which changes 15 % of the cells. The best and the middle one of many rounds, repaint
included.
)";

constexpr int Cars = 60;
constexpr int Sections = 30;
constexpr int Laps = 400;
constexpr int Rounds = 200;
constexpr double LimitMs = 10;

// 40 titles. main() splits them at "|" to get the number of columns and the header row.
const QString Titles =
    u"CK|P|Nr|Name|CLASS|PIC|Laps|LapTime|FastTime|FL|Gap|Diff|Gap2Us|GapOnTrack|TrackGap2Us|"
    "LastSpeed|BestSpeed|Pace|LTR|Proj.|P+|LSP|LSP_MAX|Pits|LastPit|ThisPit|STINT|TireLaps|"
    "3rdFTime|TOP_5|MPG|FuelUsed|Sec|SecSpd|S1|S2|BL_S1|BLD_S1|BS_S2|Status"_qs;

// The sections form a closed loop: section 1 runs from S1 to S2, and section 30 ends at 30 % 30 +
// 1 = 1, so at S1 again.
void addTrack()
{
    TrackRecord.TrackLength = SessionRecord.TrackLength = 3.7;
    for (int index = 1; index <= Sections; ++index) {
        TSectionData &section = TrackRecord.Sections.append();
        section.Name = section.Alias = section.StartLine = u"S%1"_qs.arg(index);
        section.EndLine = u"S%1"_qs.arg(index % Sections + 1);
        section.SectionType = u"S"_qs;
        section.Length = 3.7 / Sections;
    }
    TrackRecord.ControlLine = TrackRecord.PitControlLine = u"S1"_qs;
    SessionOptimalLap.SectionTimes.resize(Sections);
}

// Spreads a lap evenly over its sections, with start moving along as the running total: 90,000
// from 0 gives sections of 3,000 that end at 3,000, 6,000 and so on. The division drops its
// remainder, so the last section can end up to 29 ms before the lap does.
void driveSections(TLapTimes &lap, qint32 start, qint32 time)
{
    lap.SectionTimes.resize(Sections);
    for (TSectionTimes &section : lap.SectionTimes) {
        section.SectionTime = time / Sections;
        section.ElapsedTime = start += section.SectionTime;
    }
}

// Laps must be completed in ascending order for a car, since each starts at the ElapsedTime that
// the one before left.
void completeLap(int index, int lap)
{
    TCompetitorInfo &car = CompetitorList[index];
    // Between 90,000 and 94,999 and the same in each run: car 0 gets 94,729 for lap 1, car 1 gets
    // 92,648.
    const qint32 time = 90'000 + (index * 7919 + lap * 104'729) % 5'000;
    car.Laps = lap;
    car.CurrentLap = lap + 1;
    // Room for index lap + 1 too, because the lap now begun is filled in below.
    car.LapList.growTo(lap + 2);
    car.LapList[lap].LapTime = car.LastLapTime = time;
    // Before the time is added, ElapsedTime is the start of this lap; after it, the start of the
    // next. The next lap takes this lap's time for its sections until it is completed itself.
    driveSections(car.LapList[lap], qint32(car.ElapsedTime), time);
    car.ElapsedTime += time;
    car.LastLineTime = car.ElapsedTime;
    driveSections(car.LapList[lap + 1], qint32(car.ElapsedTime), time);
    car.ProjectedTime = time;
    // 0 means that there is no best lap yet. An equal time leaves the earlier lap in place.
    if (car.BestLapTime == 0 || time < car.BestLapTime) {
        car.BestLapTime = time;
        car.BestLap = car.OptimalLap = car.LapList[lap];
    }
    // Not a real gap, just a text below 90 s that changes with the laps: 94,729 gives 4.729.
    car.GapToLeader = car.GapToAhead = QString::number(double(car.ElapsedTime % 90'000) / 1000);
}

void addCars()
{
    static const QString classes[] = {u"GTP"_qs, u"LMP2"_qs, u"GTD"_qs};
    // Places count from 1, so entry 0 is left unused here.
    LiveOrder.resize(Cars + 1);
    for (int index = 0; index < Cars; ++index) {
        TCompetitorInfo &car =
            CompetitorList[FindOrAddCompetitor(QString::number(index + 1), -1, true)];
        car.LastName = u"Driver %1"_qs.arg(index);
        car.Status = u"Active"_qs;
        car.ClassName = classes[index % 3];
        car.ClassIndex = FindOrAddClass(car.ClassName, true);
        car.Position = index + 1;
        car.ElapsedTime = 0;
        // Relies on FindOrAddCompetitor having given the cars the indexes 0, 1, 2 and so on, by
        // which completeLap finds them too.
        LiveOrder[index + 1].Index = index;
        for (int lap = 1; lap <= Laps; ++lap)
            completeLap(index, lap);
    }
    // The same order as by position, not sorted by time.
    BestTimeOrder = LiveOrder;
}

} // namespace

int main(int argc, char **argv)
{
    if (asksForHelp(argc, argv, Use))
        return 0;
    // Must be set before QApplication is constructed, which is when Qt chooses its platform.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ResetModel();
    SessionRecord.RunType = u"R"_qs;
    SessionRecord.TimeUnitFactor = 1;
    SessionRecord.Decimals = 3;
    LiveSectionsDigits = 3;
    addTrack();
    addCars();
    TeamCarList = u"7,12"_qs;
    // Car number 7, since the numbers are index + 1.
    TeamCarIndex = 6;

    Form window(u"frmMain"_qs);
    ResultsGrid results(window);
    LiveSections sections(window);
    BestSplitsGrid splits(window, sections);
    const QStringList titles = Titles.split(u'|');
    results.sgdSessionResults->setColumnCount(int(titles.size()));
    results.sgdSessionResults->setRowTexts(0, titles);
    for (TStringGrid *grid :
         {results.sgdSessionResults, sections.sgdLiveSections, splits.sgdFastestSplits}) {
        // Without a parent each grid is a window of its own and can be shown although the main
        // window isn't.
        grid->setParent(nullptr);
        // 2,600 x 1,281 pixels, room for 40 columns of 65 and for 61 rows of 21: the header and 60
        // cars.
        grid->resize(40 * 65, 61 * 21);
        grid->show();
    }
    sections.mnuLiveSectionsExcludeOtherClasses.setChecked(false);
    sections.mnuHideDeltas.click();
    const auto refresh = [&] {
        results.UpdateScoreboard();
        sections.RefreshLiveSections();
    };
    // The first filling and painting of the grids is done before the rounds, so it doesn't count.
    refresh();
    QApplication::processEvents();

    std::vector<double> times;
    for (int round = 0; round < Rounds; ++round) {
        // Rounds 0 to 3 of each seven take 9 cars (0, 7 ... 56 in the first), the other three take
        // 8. After seven rounds each car has completed one lap.
        for (int index = round % 7; index < Cars; index += 7)
            completeLap(index, CompetitorList[index].Laps + 1);
        SessionRecord.ElapsedSeconds = double(CompetitorList[0].ElapsedTime) / 1000;
        QElapsedTimer timer;
        timer.start();
        refresh();
        // The repaint waits in the event queue after a refresh; handling it here brings it into
        // the time.
        QApplication::processEvents();
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    // After sorting, the first is the best and index 100 of 200 the middle one. A middle of 5 ms
    // prints 0.50 of the limit.
    std::ranges::sort(times);
    std::printf("best %.2f ms, middle %.2f ms, %.2f of the limit\n", times.front(),
                times[Rounds / 2], times[Rounds / 2] / LimitMs);
}
