#include "TrapSpeeds.h"

#include "AnalysisTexts.h"
#include "DisplaySettings.h"
#include "ShownTimes.h"
#include "TrapRows.h"

namespace {

SortField topSpeedField()
{
    return {u"TopSpeed"_qs,
            [](const AnalysisRow &row) { return positiveOrNothing(topSpeed(row, speedTraps())); }};
}

} // namespace

TF2::TF2() : RankingWindow(u"F2"_qs, u"F2 - TrapSpeeds"_qs, u"Fastest Trap Speeds in Session"_qs)
{
    using enum MenuRow::Kind;
    ppmMenu.build({
        &mnuPrint,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        &mnuCopyImageToClipboard,
        &mnuClose,
        &mnuRefresh,
        {ITEM(mnuShowPitTraps), u"Show Pit Traps", Check, option},
        {ITEM(mnuShowAll), u"Show All", Check, option},
        &mnuShowByDrivers,
        {},
        {ITEM(mnuIncludeLap), u"Include Lap", Check, option},
        {ITEM(mnuIncludeElapsedTime), u"Include ElapsedTime", Check, option},
        {ITEM(mnuIncludeTOD), u"Include TOD", Check, option},
        {ITEM(mnuEngine), u"Engine", Check | On, option},
        &mnuRatings,
        {},
        &mnuCarColorRows,
        &mnuExcludeOtherClasses,
        &mnuClasses,
        &mnuSetFont,
        {ITEM(mnuSortByTime), u"Sort By Top Speed", Check, option},
        {ITEM(mnuIncludeInvalidatedLaps), u"Include Invalidated Laps", Check, option},
        &mnuDocking,
    });
    mnuIncludeInvalidatedLaps.hint = u"Include Red Laps"_qs;
    mnuRatings.section.clear(); // at every start it begins with the ratings of the splits
    mnuRatings.otherSection = u"BestSplits"_qs;
}

QString TF2::title() const
{
    return mnuShowByDrivers.isChecked() ? u"F2 - Driver Trap Speeds"_qs : u"F2 - Trap Speeds"_qs;
}

AnalysisTable TF2::makeTable(const Participants &who, DriverBests &bests)
{
    return trapTable(who, mnuIncludeInvalidatedLaps.isChecked(), bests);
}

std::vector<AnalysisColumn> TF2::makeColumns() const
{
    const std::vector<int> traps = speedTraps();
    const auto bestTime = [](const AnalysisRow &row) {
        return analysisTime(row.lapTime, ReportsDigits);
    };
    const auto top = [traps](const AnalysisRow &row) {
        const double speed = topSpeed(row, traps);
        return speed > 0 ? speedText(speed, ReportsDigits) : QString();
    };
    std::vector<AnalysisColumn> columns = identityColumns(u"P"_qs, u"Nr"_qs);
    columns.push_back({u"Best Time"_qs, u"0:00.000"_qs, bestTime, SortField::lapTime()});
    if (mnuSortByTime.isChecked() || TrackRecord.TrapSections.size() > 1)
        columns.push_back({u"TopSpeed"_qs, u"000.000"_qs, top, topSpeedField()});
    for (const int trap : traps)
        addTrapColumns(columns, trap);
    const auto addText = [&columns](const QString &title, QString AnalysisRow::*text) {
        columns.emplace_back(textColumn(title, text)).sortField = SortField::rank();
    };
    if (mnuEngine.isChecked())
        addText(u"Engine"_qs, &AnalysisRow::engine);
    if (!std::ranges::all_of(table().rows, &QString::isEmpty, &AnalysisRow::rating))
        addText(u"Rating"_qs, &AnalysisRow::rating);
    return columns;
}

void TF2::addTrapColumns(std::vector<AnalysisColumn> &columns, int trap) const
{
    SectionGroup group(columns, trap);
    if (group.data().SectionType.contains(u'P') && !mnuShowPitTraps.isChecked())
        return;
    const qint64 best = table().sectionReferences[size_t(trap)];
    group.addValue(true);
    group.addDelta(u"Delta"_qs, [best, miles = group.data().Length](qint64 time) {
        return speedGained(miles, time, best, ReportsDigits);
    });
    group.addRank(u"R"_qs);
    group.addPass(mnuIncludeLap.isChecked(), mnuIncludeElapsedTime.isChecked(),
                  mnuIncludeTOD.isChecked());
}

RowOrder TF2::order() const
{
    const RowOrder chosen = RankingWindow::order();
    return mnuSortByTime.isChecked() ? chosen.under({topSpeedField(), true}) : chosen;
}

void TF2::sortBy(const SortField &field)
{
    mnuSortByTime.setChecked(false);
    RankingWindow::sortBy(field);
}
