#include "BestSplitsGrid.h"

#include "Dialogs.h"
#include "Form.h"
#include "GridOutput.h"
#include "Guarded.h"
#include "LapStatistics.h"
#include "LiveSections.h"
#include "Model.h"
#include "Numbers.h"
#include "Registry.h"
#include "ResultsWriters.h"
#include "SectionBests.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Vocabulary.h"
#include "WindowKinds.h"

BestSplitsGrid::BestSplitsGrid(Form &owner, LiveSections &live) : m_live(live)
{
    sgdFastestSplits = owner.add(u"sgdFastestSplits"_qs, new TStringGrid);
    sgdFastestSplits->setRowCount(BestSplits::RowCount);
    sgdFastestSplits->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    sgdFastestSplits->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    sgdFastestSplits->onDoubleClick = [this](int column, int row) {
        setMinimumSectionTime(column, row);
    };
    sgdFastestSplits->onColumnMoved = [this](int, int) { SetFastestSplitsColumns(); };
    sgdFastestSplits->onColumnResized = [this](int) { SetFastestSplitsColumns(); };
    buildMenu();
    setPopupMenu(*sgdFastestSplits, &ppmFastestSplits);
    owner.menus.push_back(&ppmFastestSplits);

    live.onColumns = [this] { SetFastestSplitsColumns(); };
    live.onFill = [this] { guarded("updateFastestSplits", [this] { FillFastestSplits(); }); };
    live.sgdLiveSections->onScrolled = [this] { followScrolling(); };
}

void BestSplitsGrid::buildMenu()
{
    using enum MenuRow::Kind;
    const MenuHandler option = [this] { FillFastestSplits(); };
    ppmFastestSplits.build({
        {ITEM(mnuCopyFastestSplitsToClipboard), u"Copy to Clipboard\tCtrl+C",
         [this] { CopyGridToClipboard(*sgdFastestSplits); }},
        {ITEM(mnuCopyFastestSplitsGraphicToClipboard), u"Copy Graphic To Clipboard\tCtrl+Shift+C",
         [this] { CopyImageToClipboard(sgdFastestSplits); }},
        {},
        {ITEM(mnuvsOptimal), u"vs Session Optimal", Check, option},
        {ITEM(mnuvsP1Optimal), u"vs P1 Optimal", Check}, // of the track maps
        {ITEM(mnuHideTeamCar), u"Hide Team Car", Check, option},
        {ITEM(mnuHideDeltaRank), u"Hide Delta Rank", Check, option},
        {ITEM(mnuHideLiveTeam), u"Hide Team Live", Check, option},
        {ITEM(mnuShowLoss), u"% Loss", Check, option},
        {ITEM(mnuFLTAsPercentage), u"FLT %", Check, option},
    });
}

/// The grid is as high as its rows. Without a team car its rows say nothing.
void BestSplitsGrid::pnlSplitsResize()
{
    using enum BestSplits::Row;
    TStringGrid &grid = *sgdFastestSplits;
    grid.setGridLineWidth(m_live.sgdLiveSections->gridLineWidth());
    const bool hasTeam = !TeamCarList.isEmpty();
    const bool hidesTeam = mnuHideTeamCar.isChecked() || !hasTeam;
    const bool hidesRanks = hidesTeam || mnuHideDeltaRank.isChecked();
    const bool comparesRuns =
        isOvalQualifying() || (TrackRecord.IsOval && SessionRecord.RunType == u"I");
    const bool hidesLive = mnuHideLiveTeam.isChecked() || (!hasTeam && !comparesRuns);
    const int lineHeight = m_live.sgdLiveSections->defaultRowHeight();
    int height = 0;
    for (int row = Title; row < BestSplits::RowCount; ++row) {
        const bool isRank = row == OptimalRank || row == BestRank;
        const bool isTeam = row == TeamOptimal || row == TeamBest;
        const bool hides = isRank ? hidesRanks : isTeam ? hidesTeam : row == Live && hidesLive;
        grid.setRowHeight(row, hides ? 0 : lineHeight);
        height += hides ? 0 : lineHeight + grid.gridLineWidth();
    }
    grid.setVisible(!isHidden);
    grid.setFixedHeight(height + 4);
    grid.setMaximumWidth(m_live.sgdLiveSections->viewport()->width()); // beside its scroll bar
}

/// With "Only Deltas" the columns of the differences show the sections here.
void BestSplitsGrid::SetFastestSplitsColumns()
{
    TStringGrid &grid = *sgdFastestSplits;
    const TStringGrid &live = *m_live.sgdLiveSections;
    grid.setFont(live.font());
    m_columns = m_live.columns();
    grid.setColumnCount(int(m_columns.size()));
    for (int column = 0; column < int(m_columns.size()); ++column) {
        LiveColumn &shown = m_columns[size_t(column)];
        if (shown.kind == LiveColumn::SectionDelta && m_live.mnuOnlyDeltas.isChecked()) {
            shown = LiveColumn::of(shown.title.mid(1));
            shown.asSpeed |= m_live.mnuAllAsSpeed.isChecked();
            shown.isShown = live.columnWidth(column) > 0;
        }
        grid.setColumnWidth(column, live.columnWidth(column));
    }
    followScrolling();
    FillFastestSplits();
}

void BestSplitsGrid::followScrolling()
{
    sgdFastestSplits->setFixed(m_live.sgdLiveSections->fixedColumns(), 1);
    sgdFastestSplits->setLeftColumn(m_live.sgdLiveSections->leftColumn());
}

void BestSplitsGrid::FillFastestSplits()
{
    pnlSplitsResize();
    if (!sgdFastestSplits->isVisible())
        return;
    const SplitsOptions options{m_live.reference(), mnuvsOptimal.isChecked(),
                                m_live.mnuHideDeltas.isChecked(), mnuShowLoss.isChecked(),
                                mnuFLTAsPercentage.isChecked()};
    const BestSplits splits(options, m_live.options);
    for (int column = 0; column < int(m_columns.size()); ++column) {
        if (!m_columns[size_t(column)].isShown)
            continue;
        const BestSplits::Cells cells = splits.column(m_columns[size_t(column)]);
        for (int row = 0; row < BestSplits::RowCount; ++row)
            sgdFastestSplits->setCell(column, row, cells[size_t(row)].text,
                                      cells[size_t(row)].look);
    }
}

// A double click

void BestSplitsGrid::setMinimumSectionTime(int column, int row)
{
    if (row < 1 || column < 0 || column >= int(m_columns.size()))
        return;
    const LiveColumn &clicked = m_columns[size_t(column)];
    if (clicked.kind == LiveColumn::Name)
        updateBests(row > 1);
    else if (clicked.kind == LiveColumn::Section && ShortestSectionTimes.has(clicked.section))
        askForMinimum(TrackRecord.Sections[clicked.section].Name);
}

void BestSplitsGrid::updateBests(bool fromLaps)
{
    changeLiveSession([fromLaps] {
        for (TCompetitorInfo &car : CompetitorList) {
            if (fromLaps)
                UpdateLapSectionTimes(car, -1);
            for (int section = 0; section < TrackRecord.Sections.size(); ++section)
                UpdateSectionBest(car, section);
        }
    });
    dialogs().message(fromLaps ? u"All Competitor, Session and Class Optimal Laps updated."_qs
                               : u"Session and Class Optimal Lap updated."_qs);
}

/// Shorter times of the section are then taken for errors.
void BestSplitsGrid::askForMinimum(const QString &section)
{
    const double units = unitsPerSecond(SessionRecord);
    const double former = ShortestSectionTimes[GetSectionIndex(section)].SectionTime / units;
    QString text = fixedText(former, 7, SessionRecord.Decimals);
    double seconds = 0;
    if (!dialogs().inputQuery(u"Set Section Minimum Time for:"_qs + section,
                              u"Minimum Section Time for "_qs + section, text)
        || !userNumber(text, seconds) || seconds < 0)
        return;
    const int index = GetSectionIndex(section); // the feed ran on meanwhile
    if (!ShortestSectionTimes.has(index))
        return;
    ShortestSectionTimes[index].SectionTime = roundToInt32(seconds * units);
    changeLiveSession(RecalculateBestTimes);
    announceChange(Change::Positions | Change::Splits | Change::Laps);
}
