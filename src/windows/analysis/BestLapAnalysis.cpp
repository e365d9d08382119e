#include "BestLapAnalysis.h"

#include "AnalysisTexts.h"
#include "BestLapRows.h"
#include "Derived.h"
#include "DisplaySettings.h"
#include "LapInvalidation.h"
#include "Numbers.h"
#include "ShownCars.h"
#include "ShownTimes.h"

namespace {

bool hasSections()
{
    return TrackRecord.SplitSectionCount > 1;
}

AnalysisColumn clockColumn(const QString &title, const QString &sample, qint64 AnalysisRow::*time)
{
    return {title, sample, [time](const AnalysisRow &row) { return clockText(row.*time); },
            SortField::time(title, time)};
}

AnalysisColumn lapNumberColumn()
{
    const auto lap = [](const AnalysisRow &row) { return positiveOrNothing(row.lap); };
    const auto text = [](const AnalysisRow &row) {
        return row.lap > 0 ? QString::number(row.lap) : QString();
    };
    return {u"FL"_qs, u"0000"_qs, text, {u"FL"_qs, lap}, AnalysisColumn::Label};
}

/// A figure of the row's car, whichever lap the row shows.
AnalysisColumn carColumn(const QString &title, qint64 (*figure)(const TCompetitorInfo &),
                         std::function<QString(qint64)> text)
{
    const auto ofRow = [figure](const AnalysisRow &row) {
        const TCompetitorInfo *car = shownCar(row.number);
        return car ? figure(*car) : 0;
    };
    return {title,
            u"0000"_qs,
            [=](const AnalysisRow &row) { return text(ofRow(row)); },
            {u"Car "_qs + title,
             [=](const AnalysisRow &row) { return positiveOrNothing(double(ofRow(row))); }}};
}

qint64 lastLapOver(const TCompetitorInfo &car, qint64 other)
{
    return timeOrNone(car.LastLapTime) && timeOrNone(other) ? car.LastLapTime - other : 0;
}

} // namespace

TF4::TF4()
    : RankingWindow(u"F4"_qs, u"F4 -  Split Analysis (Fastest Laps)"_qs,
                    u"Section times for fastest laptime in session"_qs)
{
    using enum MenuRow::Kind;
    const auto forPressedCar = [this](void (*command)(const QString &)) {
        return [this, command] {
            if (const QString car = m_pressedCar; !car.isEmpty())
                command(car);
        };
    };
    ppmMenu.build({
        &mnuHideColumn,
        &mnuShowAllColumns,
        {ITEM(mnuHideDeltas), u"Hide Deltas", Check, option},
        {ITEM(mnuHideSectionTimes), u"Hide Section Times", Check, option},
        {ITEM(mnuHideSectionRank), u"Hide Section Rank", Check, option},
        {ITEM(mnuShowSpeed), u"Show As Speed", Check, option},
        {ITEM(mnuStandardSections), u"Standard Sections", Check | On, option},
        {ITEM(mnuIntermediateSections), u"Intermediate Sections", Check, option},
        {ITEM(mnuTrapSpeedSections), u"Trap Speed Sections", Check, option},
        {ITEM(mnuCustomSections), u"Custom Sections", Check, option},
        &mnuEngine,
        {},
        &mnuShowAll,
        &mnuShowByDrivers,
        &mnuRatings,
        &mnuRefresh,
        {ITEM(mnuAutosize), u"Autosize", Check, option},
        {ITEM(mnuDeltavsBestSectionTime), u"Delta vs Best SectionTime", Check, option},
        &mnuCarColorRows,
        &mnuExcludeOtherClasses,
        &mnuClasses,
        &mnuSetFont,
        {ITEM(mnuInvalidateFastLap), u"Invalidate Fast Lap", forPressedCar(invalidateFastLap)},
        {ITEM(mnuResetInvalidatedLaps), u"Reset Invalidated Laps",
         forPressedCar(resetInvalidatedLaps)},
        {ITEM(mnuExcludeP2PLaps), u"Exclude P2P Laps", Check | Hidden | Disabled},
        &mnuHeatMap,
        &mnuPrint,
        &mnuSaveCSV,
        &mnuCopyToClipboard,
        copyGraphic("mnuCopyGraphicToClipBoard", u"Copy Graphic To ClipBoard"),
        &mnuClose,
        {ITEM(mnuUseDatabase), u"Use Database (all sessions in it)", Check, option},
        &mnuDocking,
    });
    mnuRatings.section = u"BestLap"_qs;
    resize(1280, 450);
    sgdResults.onMouseOver = [this](int column, int row) { toggleFixedColumns(column, row); };
}

void TF4::FormCreate()
{
    RankingWindow::FormCreate();
    if (!mnuCustomSections.isChecked())
        mnuStandardSections.setChecked(true);
}

void TF4::cellPressed(int column, int row)
{
    const AnalysisRow *data = rowAt(column, row);
    m_pressedCar = data ? data->number : QString();
}

/// The mouse on the first titles lets their columns scroll.
void TF4::toggleFixedColumns(int column, int row)
{
    const bool isOnFirstTitles = row == 0 && column <= sgdResults.fixedColumns() + 1;
    sgdResults.setFixed(isOnFirstTitles ? 1 : sgdResults.columnTitled(u"Driver"_qs) + 1, 1);
}

QString TF4::title() const
{
    if (!TowFilter)
        return mnuShowByDrivers.isChecked() ? u"F4 - Driver Best Lap Analysis"_qs
                                            : u"F4 - Best Lap Analysis"_qs;
    const QString gap = fixedText(inSeconds(TowThreshold), 7, 2);
    return u"F4 - Best Non-Tow Lap Analysis"_qs
        + (hasSessionStamp() ? u" (%1 )"_qs.arg(gap) : QString());
}

AnalysisTable TF4::makeTable(const Participants &who, DriverBests &bests)
{
    return bestLapTable(who,
                        {.useDatabase = mnuUseDatabase.isChecked(),
                         .versusBestSections = mnuDeltavsBestSectionTime.isChecked()},
                        bests);
}

// Columns

std::vector<AnalysisColumn> TF4::makeColumns() const
{
    const QString clock = u"00:00:00.0000"_qs;
    std::vector<AnalysisColumn> columns = identityColumns(u"P"_qs, u"No"_qs);
    addLapColumns(columns);
    for (int section = 0; hasSections() && section < TrackRecord.Sections.size(); ++section) {
        if (showsSection(TrackRecord.Sections[section]))
            addSectionColumns(columns, section);
    }
    if (hasSections() && mnuEngine.isChecked())
        columns.push_back(textColumn(u"Engine"_qs, &AnalysisRow::engine));
    columns.push_back(lapNumberColumn());

    const bool hasCarFigures =
        !hasSections() && !mnuShowByDrivers.isChecked() && !mnuUseDatabase.isChecked();
    if (hasCarFigures)
        addCarColumns(columns);
    if (hasSections())
        columns.push_back(clockColumn(u"Tow"_qs, u"00.0000"_qs, &AnalysisRow::gapOnStraights));
    columns.push_back(clockColumn(u"ElapsedTime"_qs, clock, &AnalysisRow::elapsed));
    columns.push_back({u"TOD"_qs, clock,
                       [](const AnalysisRow &row) { return timeOfDayText(row.timeOfDay); },
                       SortField::time(u"TOD"_qs, &AnalysisRow::timeOfDay)});
    if (hasCarFigures) {
        Ensure(Derived::LapAverages);
        columns.push_back(carColumn(
            u"Average"_qs, [](const TCompetitorInfo &car) { return qint64(car.AverageLapTime); },
            lapTexts()));
    }
    if (hasSections() && mnuShowByDrivers.isChecked())
        columns.push_back(textColumn(u"Rating"_qs, &AnalysisRow::rating));
    return columns;
}

std::function<QString(qint64)> TF4::lapTexts() const
{
    return [asSpeed = mnuShowSpeed.isChecked()](qint64 time) {
        return lapText(timeOrNone(time), asSpeed, SessionDigits);
    };
}

void TF4::addLapColumns(std::vector<AnalysisColumn> &columns) const
{
    const bool asSpeed = mnuShowSpeed.isChecked();
    const auto best = [text = lapTexts()](const AnalysisRow &row) { return text(row.lapTime); };
    const auto delta = [asSpeed, reference = table().lapReference](const AnalysisRow &row) {
        const double miles = ShownSession().TrackLength;
        if (reference == 0 || row.lapTime == reference)
            return QString();
        return DeltaPercentage        ? percentGained(row.lapTime, reference, 3)
            : asSpeed && miles > 0    ? speedGained(miles, row.lapTime, reference, 3)
            : row.lapTime < reference ? u'-' + analysisTime(reference - row.lapTime, SessionDigits)
                                      : analysisTime(row.lapTime - reference, SessionDigits);
    };
    const QString sample = u"000.0000"_qs;
    columns.push_back(
        {asSpeed ? u"BestSpeed"_qs : u"BestTime"_qs, sample, best, SortField::lapTime()});
    if (!mnuHideDeltas.isChecked())
        columns.push_back({deltaTitle(), sample, delta, SortField::lapTime()});
}

/// In the place of sections, on a track that has none.
void TF4::addCarColumns(std::vector<AnalysisColumn> &columns) const
{
    using Car = const TCompetitorInfo &;
    // Few feeds tell points.
    const auto count = [](qint64 number) { return number ? QString::number(number) : QString(); };
    const auto gap = [](qint64 time) { return analysisTime(time, SessionDigits); };
    columns.insert(
        columns.end(),
        {
            carColumn(
                u"Laps"_qs, [](Car car) { return qint64(car.Laps); }, count),
            carColumn(
                u"LapTime"_qs, [](Car car) { return timeOrNone(car.LastLapTime); }, lapTexts()),
            carColumn(
                u"± FLT"_qs, [](Car car) { return lastLapOver(car, bestTimeOf(car)); }, gap),
            carColumn(
                u"PTS"_qs, [](Car car) { return qint64(car.Points); }, count),
            carColumn(
                u"PTime"_qs, [](Car car) { return timeOrNone(car.PrevBestTime); }, lapTexts()),
            carColumn(
                u"± PT"_qs, [](Car car) { return lastLapOver(car, car.PrevBestTime); }, gap),
        });
}

bool TF4::showsSection(const TSectionData &section) const
{
    const auto is = [&section](char16_t letter, const MenuItem &item) {
        return item.isChecked() && section.SectionType.contains(letter);
    };
    return section.Length > 0
        && (is(u'S', mnuStandardSections) || is(u'C', mnuCustomSections)
            || is(u'I', mnuIntermediateSections)
            || (is(u'T', mnuTrapSpeedSections) && !section.SectionType.contains(u'P')));
}

void TF4::addSectionColumns(std::vector<AnalysisColumn> &columns, int section) const
{
    SectionGroup group(columns, section);
    const bool asSpeed = showsAsSpeed(group.data(), mnuShowSpeed.isChecked());
    const qint64 reference = table().sectionReferences[size_t(section)];
    if (!mnuHideSectionTimes.isChecked())
        group.addValue(asSpeed);
    if (!mnuHideDeltas.isChecked())
        group.addDelta(deltaTitle(), [=, miles = group.data().Length](qint64 time) {
            return DeltaPercentage ? percentGained(time, reference, ReportsDigits)
                : asSpeed          ? speedGained(miles, time, reference, ReportsDigits)
                                   : secondsLost(time, reference);
        });
    if (!mnuHideSectionRank.isChecked())
        group.addRank(rankTitle(group.data()));
}

// Colours

/// Here the car's own colours win over those of team and class.
CellLook TF4::carLook(const RowLook &row, bool isIdentity) const
{
    CellLook look = RankingWindow::carLook(row, isIdentity);
    if (mnuCarColorRows.isChecked())
        row.markOwnColors(look);
    return look;
}

qint64 TF4::leadersTime(const TCompetitorInfo &leader, int section) const
{
    return sectionTime(bestLapOf(leader), section);
}
