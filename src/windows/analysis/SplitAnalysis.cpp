#include "SplitAnalysis.h"

#include "AnalysisTexts.h"
#include "BestTimes.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "Numbers.h"
#include "SectionStatistics.h"
#include "SettingsSection.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TimeText.h"

namespace {

QString countText(double count)
{
    if (count == AllTimes)
        return u"100%"_qs;
    return count < 1 ? QString::number(roundToInt(count * 100)) + u'%'
                     : QString::number(roundToInt(count));
}

/// The bests of session, classes and cars anew.
void recalculate()
{
    changeLiveSession(RecalculateBestTimes);
    announceInTurn(Change::Splits);
}

/// What the fastest real lap loses against the theoretical one.
QString lapOverTheoretical(const AnalysisRow &row, bool asSpeed, bool mayBeFaster)
{
    const qint64 real = row.fastestLap, theoretical = row.lapTime;
    if (real < theoretical && !mayBeFaster)
        return {};
    if (asSpeed)
        return speedGained(ShownSession().TrackLength, theoretical, real, ReportsDigits);
    return DeltaPercentage ? percentGained(real, theoretical, ReportsDigits)
                           : secondsLost(real, theoretical);
}

} // namespace

TF1::TF1()
    : RankingWindow(u"F1"_qs, u"F1 -  Split Analysis (Fastest Splits)"_qs,
                    u"Section times for fastest laptime in session"_qs)
{
    using enum MenuRow::Kind;
    ppmMenu.build({
        &mnuHideColumn,
        &mnuShowAllColumns,
        {ITEM(mnuHideDeltas), u"Hide Deltas", Check, option},
        {ITEM(mnuHideSectionRank), u"Hide Section Rank", Check, option},
        {ITEM(mnuHideSectionTimes), u"Hide Section Times", Check, option},
        {ITEM(mnuIncludeLap), u"Include Lap", Check, option},
        {ITEM(mnuIncludeElapsedTime), u"Include ElapsedTime", Check, option},
        {ITEM(mnuIncludeTOD), u"Include TOD", Check, option},
        {ITEM(mnuEngine), u"Engine", Check | On, option},
        {},
        {ITEM(mnuStandardSections), u"Standard Sections", Check | On, option},
        {ITEM(mnuIntermediateSections), u"Intermediate Sections", Check, option},
        {ITEM(mnuLogicalSections), u"Logical Sections", Check, option},
        {ITEM(mnuSpeedTraps), u"Speed Traps", Check, option},
        {ITEM(mnuPitSections), u"Pit Sections", Check, option},
        {ITEM(mnuCustomSections), u"Custom Sections", Check, option},
        {},
        {ITEM(mnuShowAll), u"Show All Competitors", Check, option},
        {&mnuShowByDrivers, "mnuShowbyDrivers", u"Show by Drivers", Check, option},
        &mnuRatings,
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes\tX", Check | On, option},
        &mnuClasses,
        {},
        {ITEM(mnuSortbyIndividualSections), u"Sort by Individual Sections", Check, option},
        {},
        {ITEM(mnuVsOptimal), u"Vs. Optimal", Radio | On | Default, option},
        {ITEM(mnuVsP1), u"Vs. P1", Radio, option},
        {ITEM(mnuVsCar), u"Vs. Car #", Radio, option},
        {},
        {ITEM(mnuAverageTimes), u"Average Times", Check, option},
        {ITEM(mnuBestRollingLap), u"Best Rolling Lap", Check, option},
        {ITEM(mnuShowSpeed), u"Show as Speed", Check, option},
        &mnuCarColorRows,
        {ITEM(mnuIgnoreInLapSectionTimes), u"Ignore In Lap Section Times", Check, option},
        &mnuHeatMap,
        {ITEM(mnuUseDatabase), u"Use Database (all sessions in it)", Check, option},
        {},
        &mnuPrint,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        copyGraphic("mnuCopyGraphicToClipboard", u"Copy Graphic To Clipboard"),
        &mnuSetFont,
        &mnuRefresh,
        &mnuClose,
        {ITEM(mnuRecalculate), u"Recalculate", recalculate},
        &mnuDocking,
    });
    mnuIgnoreInLapSectionTimes.hint = u"Don't use In Lap Section Times for Best Splits"_qs;
    mnuRatings.section = u"BestSplits"_qs;
}

void TF1::FormCreate()
{
    RankingWindow::FormCreate();
    if (!mnuCustomSections.isChecked())
        mnuStandardSections.setChecked(true);
}

// Options

void TF1::LoadSettings(const SettingsFile &settings)
{
    RankingWindow::LoadSettings(settings);
    if (mnuVsCar.isChecked() && CompareCar.isEmpty()) // older files don't tell it
        mnuVsOptimal.setChecked(true);
    chooseBests();
}

void TF1::keepOptions(const SettingsSection &section)
{
    section.keep(u"CompareCar"_qs, CompareCar);
}

/// The session's bests follow the option, also when it was checked before the start.
void TF1::chooseBests()
{
    const bool ignores = mnuIgnoreInLapSectionTimes.isChecked();
    if (std::exchange(IgnoreInLapSectionTimes, ignores) == ignores)
        return;
    changeLiveSession(BestTimesFollowOptions);
    announceInTurn(Change::Splits);
}

void TF1::toggleMenuItem(const MenuItem &sender)
{
    if (&sender == &mnuVsCar)
        askForCompareCar();
    for (MenuItem *reference : {&mnuVsOptimal, &mnuVsP1}) {
        if (&sender == reference)
            reference->setChecked(true); // one of them always is
    }
    const bool averages = &sender == &mnuAverageTimes && sender.isChecked();
    if (averages)
        askForAverageCount();
    chooseBests();
    if (&sender == &mnuBestRollingLap && sender.isChecked())
        mnuAverageTimes.setChecked(false);
    if (averages)
        mnuBestRollingLap.setChecked(false);
}

/// Also while the comparison is on: for another car.
void TF1::askForCompareCar()
{
    const QString answer =
        dialogs()
            .inputBox(u"Compare vs Specific Car"_qs, u"Enter Car to compare with"_qs,
                      CompareCar.isEmpty() ? TeamCarRecord().Number : CompareCar)
            .trimmed();
    if (!shownCar(answer))
        dialogs().refuse(u"Could not find Car "_qs + answer);
    CompareCar = answer;
    mnuVsCar.setChecked(true);
}

void TF1::askForAverageCount()
{
    const QString answer = dialogs().inputBox(u"Average Section Times"_qs,
                                              u"Number of top section times to use (or %)."_qs,
                                              countText(averageCount()));
    if (!countOrShare(answer, AverageCount))
        return;
    if (AverageCount < 0)
        mnuAverageTimes.setChecked(false);
    if (AverageCount < 0 || (AverageCount >= 1 && answer.contains(u'%')))
        AverageCount = AllTimes;
}

double TF1::averageCount() const
{
    return AverageCount > 0 ? AverageCount : GreenAverageLaps;
}

void TF1::updateItems()
{
    const bool byDriver = mnuShowByDrivers.isChecked();
    mnuRatings.setVisible(byDriver);
    mnuBestRollingLap.setEnabled(!byDriver);
    mnuVsP1.setEnabled(!byDriver);
    mnuAverageTimes.setEnabled(!byDriver || mnuUseDatabase.isChecked());
    for (MenuItem *item : {&mnuIncludeLap, &mnuIncludeElapsedTime, &mnuIncludeTOD})
        item->setVisible(!mnuAverageTimes.isChecked());
}

void TF1::resetColumns()
{
    for (MenuItem *item : {&mnuHideDeltas, &mnuHideSectionTimes, &mnuHideSectionRank})
        item->setChecked(false);
    RankingWindow::resetColumns();
}

SplitOptions TF1::options() const
{
    using enum SplitOptions::Mode;
    using enum SplitOptions::Reference;
    return {.mode = mnuBestRollingLap.isChecked() ? RollingLap
                : mnuAverageTimes.isChecked()     ? Average
                                                  : BestSplits,
            .averageCount = averageCount(),
            .useDatabase = mnuUseDatabase.isChecked(),
            .reference = mnuVsP1.isChecked() ? Leader
                : mnuVsCar.isChecked()       ? Car
                                             : Optimal,
            .compareCar = CompareCar};
}

// The table

QString TF1::title() const
{
    if (mnuShowByDrivers.isChecked())
        return u"F1 - Driver Best Splits Lap Analysis"_qs;
    if (mnuBestRollingLap.isChecked() && !mnuUseDatabase.isChecked())
        return u"F1 - Best Rolling Lap Analysis"_qs;
    if (mnuAverageTimes.isChecked())
        return u"F1 - Average Best %1 Splits Analysis"_qs.arg(countText(averageCount()));
    return u"F1 - Best Splits Analysis"_qs;
}

bool TF1::isAlwaysStamped() const
{
    return mnuAverageTimes.isChecked() && !mnuShowByDrivers.isChecked();
}

bool TF1::readsDatabase() const
{
    return options().readsDatabase(mnuShowByDrivers.isChecked());
}

AnalysisTable TF1::makeTable(const Participants &who, DriverBests &bests)
{
    return splitTable(who, options(), bests);
}

std::vector<AnalysisColumn> TF1::makeColumns() const
{
    std::vector<AnalysisColumn> columns = identityColumns(u"Pos"_qs, u"Nr"_qs);
    addLapColumns(columns);
    for (int section = 0; section < TrackRecord.Sections.size(); ++section) {
        if (showsSection(TrackRecord.Sections[section]))
            addSectionColumns(columns, section);
    }
    if (mnuShowByDrivers.isChecked())
        columns.push_back(textColumn(u"Rating"_qs, &AnalysisRow::rating));
    if (mnuEngine.isChecked())
        columns.push_back(textColumn(u"Engine"_qs, &AnalysisRow::engine));
    return columns;
}

void TF1::addLapColumns(std::vector<AnalysisColumn> &columns) const
{
    const double miles = ShownSession().TrackLength;
    const bool asSpeed = mnuShowSpeed.isChecked() && miles > 0;
    const auto theoretical = [asSpeed](const AnalysisRow &row) {
        return lapText(row.lapTime, asSpeed, ShowMinutes ? ReportsDigits : SessionDigits);
    };
    const auto delta = [=, reference = table().lapReference](const AnalysisRow &row) {
        return asSpeed        ? speedGained(miles, row.lapTime, reference, ReportsDigits)
            : DeltaPercentage ? percentGained(row.lapTime, reference, ReportsDigits)
                              : secondsLost(row.lapTime, reference);
    };
    const auto overTheoretical = [=, isMean = mnuAverageTimes.isChecked()](const AnalysisRow &row) {
        return lapOverTheoretical(row, asSpeed, isMean);
    };
    const QString sample = u"000.000"_qs;
    columns.push_back({u"Theoretical"_qs, sample, theoretical, SortField::lapTime()});
    columns.push_back({deltaTitle(), sample, delta, SortField::lapTime()});
    columns.push_back({DeltaPercentage ? u"FL-OL %"_qs : u"FL-OL"_qs, sample, overTheoretical});
}

bool TF1::showsSection(const TSectionData &section) const
{
    const std::pair<char16_t, const MenuItem &> families[] = {
        {u'S', mnuStandardSections}, {u'I', mnuIntermediateSections}, {u'P', mnuPitSections},
        {u'T', mnuSpeedTraps},       {u'L', mnuLogicalSections},      {u'C', mnuCustomSections}};
    const auto isChosen = [&section](const auto &family) {
        return family.second.isChecked() && section.SectionType.contains(family.first);
    };
    return !mnuHideSectionTimes.isChecked() && section.Name != u"LAP"
        && std::ranges::any_of(families, isChosen);
}

void TF1::addSectionColumns(std::vector<AnalysisColumn> &columns, int section) const
{
    SectionGroup group(columns, section);
    const bool asSpeed = showsAsSpeed(group.data(), mnuShowSpeed.isChecked());
    const qint64 reference = table().sectionReferences[size_t(section)];
    const auto delta = [=, miles = group.data().Length](qint64 time) {
        return DeltaPercentage ? percentGained(time, reference, ReportsDigits)
            : asSpeed          ? speedGained(miles, time, reference, ReportsDigits)
                               : secondsLost(time, reference);
    };
    if (sortsEachSection())
        group.addCarNumber();
    group.addValue(asSpeed);
    if (!mnuHideDeltas.isChecked())
        group.addDelta(deltaTitle(), delta);
    if (!sortsEachSection() && !mnuHideSectionRank.isChecked())
        group.addRank(rankTitle(group.data()));
    if (!mnuAverageTimes.isChecked())
        group.addPass(mnuIncludeLap.isChecked(), mnuIncludeElapsedTime.isChecked(),
                      mnuIncludeTOD.isChecked());
}

// Colours and hints

/// Here the team's colours win over the car's own.
CellLook TF1::carLook(const RowLook &row, bool isIdentity) const
{
    CellLook look = RankingWindow::carLook(row, isIdentity);
    row.markTeamCar(look);
    return look;
}

qint64 TF1::leadersTime(const TCompetitorInfo &leader, int section) const
{
    if (mnuAverageTimes.isChecked()) {
        const AnalysisRow *row = table().rowOf(leader.Number);
        return row ? row->section(section).time : 0;
    }
    const bool isRolling = mnuBestRollingLap.isChecked() && !mnuShowByDrivers.isChecked()
        && !mnuUseDatabase.isChecked();
    return sectionTime(isRolling ? leader.BestRollingLapRecord : leader.OptimalLap, section);
}

QString TF1::hintOf(const AnalysisRow &row, int section) const
{
    if (mnuAverageTimes.isChecked() || mnuUseDatabase.isChecked())
        return {};
    const TSessionInfo &session = ShownSession();
    const auto clock = [&session](qint64 time, bool compact) {
        return FormatSeconds(double(time) / unitsPerSecond(session), compact,
                             timeDigits(session, ReportsDigits));
    };
    const auto day = qint64(SecondsPerDay * unitsPerSecond(session)); // some feeds count on
    const TSectionData &data = TrackRecord.Sections[section];
    const SectionValue &value = row.section(section);
    return u"Car #%1\r\n%2 - %3\r\nLap %4\r\nElapsed Time: %5\r\nTOD: %6"_qs.arg(
        row.number, data.Name, sectionText(data, value.time, mnuShowSpeed.isChecked()),
        QString::number(value.lap), clock(value.elapsed, true),
        clock(value.timeOfDay % day, false));
}
