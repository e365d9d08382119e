/*
 * Shows the laps of the chosen cars, or their times in one section, as a grid that is painted
 * straight from a chart object. A refresh runs through fillGrid(): menu items and the averaging
 * count are settled first, the chart is updated from options(), and then the grid takes over its
 * size, widths and scroll position. Texts and looks are fetched cell by cell while painting, so
 * copying or saving has to write them into the grid beforehand. The view keeps to the latest laps
 * as long as the user stays near them.
 */
#include "LapTimes.h"

#include "AnalysisTable.h"
#include "Derived.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "GridOutput.h"
#include "LapInvalidation.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Registry.h"
#include "Rivals.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TypedTime.h"

#include <QScrollBar>

namespace {

/// The user's limit. On a track where no lap would be left, half as long again as the best one.
qint64 longestShownLap()
{
    // With a limit of 60 s and an optimal lap of 80 s, the result is 80 + 40 = 120 s. With a limit
    // of 100 s the same track keeps the 100 s, since the optimal lap fits below it.
    const qint64 limit = timeUnits(MaxLapTime), optimal = SessionOptimalLap.LapTime;
    return HasTime(optimal) && limit < optimal ? optimal + optimal / 2 : limit;
}

QString maxLapTimeText()
{
    return fixedText(double(longestShownLap()) / unitsPerSecond(), 12, SessionRecord.Decimals);
}

QString percentText(double share)
{
    return QString::number(roundToInt(share * 100)) + u'%';
}

} // namespace

TF3::TF3() : AnalysisWindow(u"F3"_qs, u"F3 - Lap Times"_qs), TowLapColor(Gray)
{
    using enum MenuRow::Kind;
    const auto invalidate = [this] {
        // The cell pressed last supplies car and lap. An empty number, as after a press on the
        // header rows, strikes nothing.
        if (const auto [number, lap] = m_pressed; !number.isEmpty())
            invalidateLap(number, lap);
        refresh(); // also while updates are manual
    };
    const auto copyRaw = [this] {
        // Must come first, because the grid holds no lap texts of its own until writeTexts() puts
        // them there.
        writeTexts();
        CopyTextsToClipboard(sgdResults);
    };
    ppmMenu.build({
        {ITEM(mnuSectionAnalysis), u"Section Analysis", Check, option},
        {ITEM(mnuSelectSection), u"Select Section", Hidden},
        {},
        {ITEM(mnuShowAll), u"Show All", Check | On, option},
        &mnuExcludeOtherClasses,
        &mnuClasses,
        {},
        {ITEM(mnuSortByLapTimes), u"Sort By LapTimes", Check, option},
        {ITEM(mnuVsLaps), u"Vs. Laps\tAlt+L", Check | On, option},
        {ITEM(mnuTOD), u"Time Of Day", Check, option},
        {ITEM(mnuShowSpeed), u"Show as Speed\tAlt+S", Check, option},
        {ITEM(mnuShowAverages), u"Show Averages\tAlt+A", Check | On, option},
        {ITEM(mnuLapsToAverage), u"# Laps To Average", Command, option},
        {ITEM(mnuTowFilter), u"Tow Filter\tAlt+T", Check, option},
        {ITEM(mnuHighlightTow), u"Highlight Tow Laps\tCtrl+T", Check, option},
        {ITEM(mnuHighlightP2PLaps), u"Highlight P2P Laps", Check | Hidden},
        {ITEM(mnuSetHighlightColor), u"Set Highlight Color", [this] { chooseTowColor(); }},
        {ITEM(mnuStintAverages), u"Stint Averages", Check, option},
        {ITEM(mnusnn), u"1/100th (s.nn)", Check, option},
        &mnuCarColorRows,
        &mnuSetFont,
        {ITEM(mnuInvalidateLap), u"Invalidate Lap", invalidate},
        {ITEM(mnuResetInvalidatedLaps), u"Reset Invalidated Laps",
         [this] {
             resetLapsOfUser(m_pressed.number);
             refresh();
         }},
        {ITEM(mnuAutoSize), u"Auto Size", Check, option},
        {ITEM(mnuExcludeSlowLaps), u"Exclude Slow Laps", Check, option},
        {ITEM(mnuExcludeShortStint), u"Exclude Short Stint", Check, option},
        {ITEM(mnuManualUpdate), u"Manual Update", Check},
        {},
        &mnuCopyToClipboard,
        {ITEM(mnuCopyRAWToClipboard), u"Copy RAW To Clipboard\tCtrl+Alt+C", copyRaw},
        copyGraphic("mnuCopyGraphicToClipboard", u"Copy Graphic To Clipboard"),
        &mnuSaveCSV,
        &mnuPrint,
        &mnuClose,
        &mnuRefresh,
        &mnuDocking,
    });
    describe({{ITEM(mnuMyClass), u"My Class", [this] { showTeamClassOnly(mnuClasses); }}});
    mnuClasses.add(mnuMyClass);
    mnuClasses.all.setCaption(u"All Classes"_qs);
    // Dropping the chart's kept data makes this refresh build it from nothing, where an ordinary
    // one goes on from what is there.
    mnuRefresh.onClick = [this] {
        m_chart.clear();
        refresh();
    };

    // Called for a cell when it is painted. Column 0 holds titles, the rows above firstDataRow()
    // belong to the header, and the rest are laps.
    sgdResults.onCell = [this](int column, int row, CellView &cell) {
        cell.text = m_chart.text(column, row);
        const bool isLap = column > 0 && row >= m_chart.firstDataRow();
        cell.look = isLap ? lapLook(column, row) : column > 0 ? headerLook(row) : titleLook();
    };
    sgdResults.toolTip = [this](int column, int row) { return hintAt(column, row); };
    sgdResults.onDoubleClick = [this](int column, int row) {
        if (const QString number = m_chart.subject(column, row).number; !number.isEmpty())
            shell().showTimeCard(number);
    };
    // The other scroll bar comes after the fill, and would cover the last lap.
    const auto follow = [this] {
        if (followsLatestLaps())
            showLatestLaps();
    };
    // Queued, so that the scrolling happens after the code that changed the range has returned,
    // when the grid's new size is settled.
    connect(sgdResults.verticalScrollBar(), &QScrollBar::rangeChanged, this, follow,
            Qt::QueuedConnection);
    resize(900, 500);
}

// Options

void TF3::toggleMenuItem(const MenuItem &sender)
{
    // The two exclusions ask for their limit when they are switched on, not when they are switched
    // off.
    if (&sender == &mnuExcludeSlowLaps && sender.isChecked())
        askForSlowLaps();
    else if (&sender == &mnuExcludeShortStint && sender.isChecked())
        askForShortStint();
    else if (&sender == &mnuLapsToAverage)
        askForLapsToAverage();
    else if (sender.parentItem() == &mnuSelectSection)
        m_selectedSection = sender.caption();
    else if (&sender == &mnuSortByLapTimes)
        sgdResults.setTopRow(sender.isChecked() ? 0 : sgdResults.rowCount());
}

void TF3::updateItems()
{
    const bool isSorted = mnuSortByLapTimes.isChecked();
    // The items mirror the order of precedence in options(): sorting by lap time overrules both
    // others, and the time of day has a meaning just for the layout by time slot, which is left
    // when neither sorting nor Vs. Laps is on.
    mnuVsLaps.setEnabled(!isSorted);
    mnuTOD.setEnabled(!isSorted && !mnuVsLaps.isChecked());
    mnuExcludeSlowLaps.setCaption(u"Exclude Slow Laps (>%1 s)"_qs.arg(maxLapTimeText()));
    if (ShortStintLimit > 0)
        mnuExcludeShortStint.setCaption(u"Exclude Short Stint (<%1 Laps)"_qs.arg(ShortStintLimit));
    if (const QString &ours = TeamCarRecord().ClassName; !ours.isEmpty())
        mnuMyClass.setCaption(u"My Class (%1)"_qs.arg(ours));
    mnuSelectSection.setVisible(mnuSectionAnalysis.isChecked());
    if (mnuSectionAnalysis.isChecked())
        offerSections();
}

void TF3::offerSections()
{
    // Runs on each refresh with section analysis on, so a name that has an item already is passed
    // over and the list doesn't fill with duplicates.
    for (const TSectionData &section : TrackRecord.Sections) {
        if (!section.Name.isEmpty() && !mnuSelectSection.findByCaption(section.Name))
            mnuSelectSection.addChoice(section.Name, option);
    }
    for (MenuItem *item : mnuSelectSection.items()) {
        // Items of sections that the present track lacks are hidden, not removed, and
        // m_selectedSection stays as it is. The choice holds again when a track with that section
        // returns.
        item->setVisible(GetSectionIndex(item->caption()) >= 0);
        item->setChecked(item->caption() == m_selectedSection);
    }
}

void TF3::askForSlowLaps()
{
    const QString answer =
        dialogs().inputBox(u"Exclude Slow Laps - set maximum laptime to include"_qs,
                           u"Enter maximum laptime to include"_qs, maxLapTimeText());
    // Without a readable time the old limit stays and nothing is marked as changed.
    if (const std::optional<double> seconds = typedSeconds(answer)) {
        MaxLapTime = durationOf(*seconds);
        // The averages depend on the limit, so they have to be marked as outdated along with it.
        MarkChanged(Derived::LapAverages);
    }
}

void TF3::askForShortStint()
{
    const QString answer = dialogs().inputBox(u"Exclude Short Stint - set minimum Stint length"_qs,
                                              u"Enter minimum stint laps to include"_qs,
                                              QString::number(ShortStintLimit));
    toInteger(answer.trimmed(), ShortStintLimit);
}

void TF3::askForLapsToAverage()
{
    setLapsToAverage(dialogs().inputBox(
        u"Set Laps To Average"_qs, u"Number of Laps To Average or % laps to aveage (include %)"_qs,
        lapsToAverageText()));
}

QString TF3::lapsToAverageText() const
{
    // A share of 0.25 reads "25%"; with a share of 0 the plain count is given. Either form can be
    // typed back in.
    return LapsToAverage > 0 ? percentText(LapsToAverage) : QString::number(LapsToAverageCount);
}

bool TF3::setLapsToAverage(const QString &text)
{
    double share = 0;
    int count = LapsToAverageCount;
    // Both values are read into locals first, so that refused input changes neither member. "5"
    // leaves the share at 0 and sets the count to 5. A text with "%" sets the share and leaves the
    // count as it was, until fillGrid() derives it anew.
    const bool isRead =
        text.contains(u'%') ? countOrShare(text, share) : toInteger(text.trimmed(), count);
    if (!isRead || share < 0 || count < 0)
        return false;
    LapsToAverage = share;
    LapsToAverageCount = count;
    return true;
}

void TF3::chooseTowColor()
{
    // A cancelled dialog keeps the present color. Repainting is enough, since lapLook() reads the
    // color while cells are painted.
    TowLapColor = dialogs().color(TowLapColor).value_or(TowLapColor);
    sgdResults.viewport()->update();
}

void TF3::keepOptions(const SettingsSection &section)
{
    section.keep(u"TowLapColor"_qs, TowLapColor);
    section.keep(u"Section"_qs, m_selectedSection);
    section.keep(u"ShortStintLimit"_qs, ShortStintLimit);
}

LapTimesOptions TF3::options()
{
    using enum LapRules::Layout;
    // Sorting wins over Vs. Laps, and the time slots are what remains when both are off.
    const auto layout = mnuSortByLapTimes.isChecked() ? ByLapTime
        : mnuVsLaps.isChecked()                       ? ByLap
                                                      : ByTimeSlot;
    const bool isSection = mnuSectionAnalysis.isChecked() && !m_selectedSection.isEmpty();
    // Rules that are switched off are passed as neutral values: section -1 for whole laps, a short
    // stint limit of 0, a slot length of 0 outside the slot layout. A chosen section that the
    // track doesn't have gives a negative index as well.
    return {.rules = {.layout = layout,
                      .slotLength = layout == ByTimeSlot ? timeSlotLength() : 0,
                      .section = isSection ? GetSectionIndex(m_selectedSection) : -1,
                      .towFilter = mnuTowFilter.isChecked(),
                      .towThreshold = timeUnits(TowThreshold),
                      .maxLapTime = longestShownLap(),
                      .excludesSlowLaps = mnuExcludeSlowLaps.isChecked(),
                      .shortStintLimit = mnuExcludeShortStint.isChecked() ? ShortStintLimit : 0,
                      .stintAverages = mnuStintAverages.isChecked()},
            .showsAverages = mnuShowAverages.isChecked(),
            .lapsToAverage = LapsToAverageCount,
            .asSpeed = mnuShowSpeed.isChecked(),
            .inHundredths = mnusnn.isChecked(),
            .highlightsTow = mnuHighlightTow.isChecked(),
            .byTimeOfDay = mnuTOD.isChecked()};
}

// Refreshing

void TF3::onChange(Changes changes, int car)
{
    // The layout is saved here while the window still stands as the user left it. The flag keeps
    // FormHide() from overwriting that with the state during closing.
    if (changes & Change::Closing) {
        saveLayout();
        m_isSavedForGood = true;
    }
    // The gaps of all laps are measured anew with some of the program's options.
    if (changes & Change::Options)
        m_isOutdated = true;
    // Manual update drops just the news of laps. Other changes still reach the base class, and so
    // does a lap change that comes together with them, without its flag.
    if (mnuManualUpdate.isChecked())
        changes.setFlag(Change::Laps, false);
    AnalysisWindow::onChange(changes, car);
}

/// This window keeps its settings without being asked to.
void TF3::FormHide()
{
    if (!m_isSavedForGood)
        saveLayout();
    AnalysisWindow::FormHide();
}

void TF3::forget()
{
    m_chart.clear();
    showChart();
}

void TF3::fillGrid()
{
    // Comes before the chart, because options() reads the menu items that are brought up to date
    // here.
    updateItems();
    // A share is turned into a count again on each fill, as the laps it refers to grow during a
    // race. It has to precede updateChart(), which hands the count and not the share to the chart.
    if (LapsToAverage > 0)
        LapsToAverageCount = lapsOfShare(LapsToAverage);
    mnuLapsToAverage.setCaption(u"# Laps To Average (%1Laps%2)"_qs.arg(
        QString::number(LapsToAverageCount),
        LapsToAverage > 0 ? u", "_qs + percentText(LapsToAverage) : QString()));
    updateChart();
    showChart();
    showCaption();
    mnuAutoSize.isChecked() ? fitToGrid() : forgetFit();
}

void TF3::updateChart()
{
    // The flag is taken and reset in one step, so one change of options costs one rebuild.
    if (std::exchange(m_isOutdated, false))
        m_chart.clear();
    m_chart.update(carFilter(), options());
    // A single column holds the titles alone, so no car passed the filter. With averages on, a
    // chart without any average counts as empty too.
    const bool isEmpty =
        m_chart.columnCount() == 1 || (mnuShowAverages.isChecked() && !m_chart.hasAverages());
    // When the filter could be widened, carFilter() is asked again, so the second update sees the
    // new choice.
    if (isEmpty && fallBackToAllCars())
        m_chart.update(carFilter(), options());
}

/// Behind the last lap of our class; others may have more.
int TF3::endOfLatestLaps() const
{
    const TCompetitorInfo *leader =
        mnuVsLaps.isChecked() ? leaderFor(TeamCarRecord(), true) : nullptr;
    // With 5 header rows and a leader at 30 laps, the end is row 35, or the grid's row count if
    // that is smaller. Without a leader, and in the other layouts, it is the end of the grid.
    return leader ? std::min(sgdResults.rowCount(), m_chart.firstDataRow() + leader->Laps)
                  : sgdResults.rowCount();
}

/// The view follows the latest laps unless the user has scrolled away from them.
bool TF3::followsLatestLaps() const
{
    constexpr int RowsNearby = 5;
    const int visible = sgdResults.visibleRowCount();
    const bool showsAll = m_chart.firstDataRow() + visible >= sgdResults.rowCount();
    // Counts the rows between the bottom of the view and the end of the latest laps. With the end
    // at 60 and 22 visible rows, a top row of 35 gives 3 and the view follows; a top row of 10
    // gives 28 and it stays put. A negative value means the view reaches beyond the end.
    const int above = endOfLatestLaps() - sgdResults.topRow() - visible;
    return (showsAll || std::abs(above) <= RowsNearby) && !mnuSortByLapTimes.isChecked();
}

void TF3::showLatestLaps()
{
    sgdResults.setTopRow(endOfLatestLaps() - sgdResults.visibleRowCount());
}

void TF3::showChart()
{
    // Has to be asked before the new row count is set. Afterwards the added laps would count as
    // distance, and a view that was at the end could seem to have been scrolled away.
    const bool follows = followsLatestLaps();
    sgdResults.setColumnCount(m_chart.columnCount());
    sgdResults.setRowCount(m_chart.rowCount());
    // The fixed rows depend on the chart's header, so they are set again after the counts.
    sgdResults.setFixed(1, m_chart.firstDataRow());
    setWidths();
    if (follows)
        showLatestLaps();
    sgdResults.viewport()->update();
}

void TF3::setWidths()
{
    // Docked windows get the usual widths even with auto size on.
    if (!mnuAutoSize.isChecked() || isDocked()) {
        const int usual =
            widthFor(mnuShowAverages.isChecked() ? u"000 (00.00)"_qs : u"00:00.0000"_qs);
        // Widths are given out again only when the usual width has changed, for instance with the
        // font or the averages option. Otherwise columns that the user has dragged would snap back
        // at each refresh.
        if (std::exchange(m_usualWidth, usual) == usual)
            return;
        sgdResults.setDefaultColumnWidth(usual);
        sgdResults.setColumnWidth(0, widthFor(u"TOW DELTA"_qs));
        return;
    }
    // Forgetting the usual width makes the branch above apply it again as soon as auto size is
    // switched off.
    m_usualWidth = 0;
    for (int column = 0; column < m_chart.columnCount(); ++column) {
        int width = 0;
        for (int row = 0; row < m_chart.firstDataRow(); ++row)
            width = std::max(width, widthFor(m_chart.text(column, row)));
        // Measuring the header rows and the rows named by the chart spares measuring every lap of
        // a long race.
        for (const int row : m_chart.rowsWithLongestLaps(column))
            width = std::max(width, widthFor(m_chart.text(column, row)));
        sgdResults.setColumnWidth(column, width);
    }
}

void TF3::showCaption()
{
    const bool isSection = mnuSectionAnalysis.isChecked();
    QString caption = isSection ? u"F3 - Section Analysis"_qs : u"F3 - Lap Times"_qs;
    if (!isDocked()) {
        // A remembered section counts as chosen only if the present track has it; otherwise the
        // caption asks for a selection.
        const bool isChosen =
            !m_selectedSection.isEmpty() && GetSectionIndex(m_selectedSection) >= 0;
        const QString section = isChosen ? m_selectedSection : u"Please Select Section"_qs;
        caption += (isSection ? u" (%1)"_qs.arg(section) : u" per Driver"_qs) + sessionStamp();
        if (ShownSession().MetricUnits)
            caption += u" METRIC"_qs;
    }
    setWindowTitle(caption);
}

// Cells

CellLook TF3::headerLook(int row) const
{
    CellLook look = titleLook();
    // With the averages hidden, the header rows share the plain title look, and the rank row has
    // it in any case.
    if (row == LapTimesChart::RankRow || !mnuShowAverages.isChecked())
        return look;
    // The car row is tested before the row two below it, and what is neither plain nor that row
    // turns lime.
    const bool isPlain = row <= LapTimesChart::AverageRow || row == m_chart.carRow();
    look.background = isPlain ? WindowColor : row == m_chart.carRow() + 2 ? Yellow : Lime;
    return look;
}

CellLook TF3::lapLook(int column, int row) const
{
    // Starts from the look of the car and then lets the chart's markers override it, so the order
    // of the steps below decides which one shows.
    CellLook look = lookOf(shownCar(m_chart.subject(column, row).number), row).look;
    look.alignment = Qt::AlignRight;
    look.fontGrowth = 0;
    look.bold = false;
    look.italic = m_chart.isLapStruck(column, row);
    const QString markers = m_chart.markers(column, row);
    // "P" and "R" win over "Y": a lap marked "PY" is red, not yellow.
    const bool isRed = markers.contains(u'P') || markers.contains(u'R');
    if (isRed || markers.contains(u'Y')) {
        look.background = isRed ? Red : Yellow;
        look.text = CellLook::Unset;
    }
    if (markers.contains(u'A'))
        look.frame = ColorAlternateTires;
    if (markers.contains(u'T')) {
        look.text = TowLapColor;
        // readableText() is given the look with the tow color and the final background, so this
        // has to stay behind the markers that set the background.
        look.text = readableText(look);
    }
    return look;
}

QString TF3::hintAt(int column, int row) const
{
    const auto [number, lap] = m_chart.subject(column, row);
    const TCompetitorInfo *car = shownCar(number);
    if (!car)
        return {};
    // Cells without a known lap, such as those of the header, get the name of the car's crew in
    // place of a lap number and its driver.
    if (lap < 1 || !car->LapList.has(lap))
        return u"#%1 - %2"_qs.arg(number, fullName(*car));
    const QString &driver = car->LapList[lap].Driver;
    return u"#%1 (Lap %2) - %3"_qs.arg(number, QString::number(lap),
                                       driver.isEmpty() ? fullName(*car) : driver);
}

void TF3::cellPressed(int column, int row)
{
    // A press at or above the car row clears the subject, so a later Invalidate Lap can't strike a
    // lap that was pressed before.
    m_pressed = row > m_chart.carRow() ? m_chart.subject(column, row) : LapTimesChart::Subject();
}

// Output

/// The grid needs no texts to paint the chart, only to hand it on with its markers.
void TF3::writeTexts()
{
    // Markers are appended to the text here because a copy or file has no colors to show them
    // with.
    for (int row = 0; row < m_chart.rowCount(); ++row) {
        for (int column = 0; column < m_chart.columnCount(); ++column) {
            const QString text = m_chart.text(column, row) + m_chart.markers(column, row);
            sgdResults.setCell(column, row, text, {}, {});
        }
    }
}

void TF3::saveCsv()
{
    const QString file = dialogs().saveFile({.title = u"Save LapTimes as CSV file"_qs,
                                             .filter = u"CSV file|*.csv|All Files|*.*"_qs,
                                             .extension = u"csv"_qs});
    // An empty name means that no file was chosen, and the grid is left unwritten.
    if (file.isEmpty())
        return;
    writeTexts();
    SaveTextsToCSV(sgdResults, file);
}
