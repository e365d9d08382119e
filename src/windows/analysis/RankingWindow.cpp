/*
 * Provides the common part of windows that rank cars or drivers in a table with columns for the
 * track's sections. A refresh builds the table, possibly over several steps of a timer, then makes
 * the columns, orders the rows and writes cells into the grid. After the first full write, a
 * refresh writes just the rows in view, and the others are worked out when they are painted.
 * rowAt() is the one place that maps a grid position to a record, which matters when each section
 * is sorted on its own. Derived windows supply the table, the columns and the order.
 */
#include "RankingWindow.h"

#include "AnalysisTexts.h"
#include "DisplaySettings.h"
#include "HeatMap.h"
#include "Rivals.h"
#include "Shell.h"
#include "ShownCars.h"
#include "StoredTimes.h"
#include "TextLiterals.h"

namespace {

// Column 0, which gets no width, and the four identity columns: place, number, class and driver.
constexpr int FixedColumns = 5; ///< up to the driver

Qt::Alignment alignmentOf(AnalysisColumn::Kind kind)
{
    using enum AnalysisColumn::Kind;
    return kind == Driver                   ? Qt::AlignLeft
        : kind == Label || kind == Identity ? Qt::AlignHCenter
                                            : Qt::AlignRight;
}

} // namespace

// Columns

SectionGroup::SectionGroup(std::vector<AnalysisColumn> &columns, int section)
    : m_columns(columns), m_section(section)
{
}

const TSectionData &SectionGroup::data() const
{
    return TrackRecord.Sections[m_section];
}

void SectionGroup::add(const QString &title, const QString &sample, AnalysisColumn::Kind kind,
                       std::function<QString(const SectionValue &)> text)
{
    // The section index is captured by value, so the column works without this group once it is
    // made.
    const auto ofRow = [text = std::move(text), section = m_section](const AnalysisRow &row) {
        return text(row.section(section));
    };
    // The group's columns made here share one sort field named after the section, so a double
    // click on the delta or the rank sorts just as one on the time does.
    m_columns.push_back({title, sample, ofRow, SortField::section(data().Name), kind, m_section});
}

void SectionGroup::addValue(bool asSpeed)
{
    add(data().Name, u"000.000"_qs, AnalysisColumn::SectionTime,
        [asSpeed, section = data()](const SectionValue &value) {
            return sectionText(section, value.time, asSpeed);
        });
}

void SectionGroup::addDelta(const QString &title, std::function<QString(qint64)> text)
{
    add(title, u"-0.000"_qs, AnalysisColumn::Figure,
        [text = std::move(text)](const SectionValue &value) { return text(value.time); });
}

void SectionGroup::addRank(const QString &title)
{
    add(title, u"000"_qs, AnalysisColumn::Label,
        [](const SectionValue &value) { return QString::number(value.rank); });
}

void SectionGroup::addCarNumber()
{
    // The sort field is left empty, and sortBy() ignores such a column.
    m_columns.push_back({u"Nr"_qs,
                         u"000"_qs,
                         std::mem_fn(&AnalysisRow::number),
                         {},
                         AnalysisColumn::Identity,
                         m_section});
}

void SectionGroup::addPass(bool lap, bool elapsed, bool timeOfDay)
{
    const QString clock = u"00:00:00.0000"_qs;
    if (lap)
        add(u"Lap"_qs, u"000"_qs, AnalysisColumn::Label,
            [](const SectionValue &value) { return QString::number(value.lap); });
    if (elapsed)
        add(u"Elapsed"_qs, clock, AnalysisColumn::Figure,
            [](const SectionValue &value) { return clockText(value.elapsed); });
    if (timeOfDay)
        add(u"TOD"_qs, clock, AnalysisColumn::Figure,
            [](const SectionValue &value) { return timeOfDayText(value.timeOfDay); });
}

std::vector<AnalysisColumn> RankingWindow::identityColumns(const QString &place,
                                                           const QString &number)
{
    using enum AnalysisColumn::Kind;
    // A rank of 0 stands for none and leaves the cell blank.
    const auto rank = [](const AnalysisRow &row) {
        return row.rank > 0 ? QString::number(row.rank) : QString();
    };
    return {
        {place, u"000"_qs, rank, SortField::rank(), Identity},
        {number, u"000"_qs, std::mem_fn(&AnalysisRow::number), SortField::carNumber(), Identity},
        {u"Class"_qs, u"XXXXX"_qs, std::mem_fn(&AnalysisRow::className),
         SortField::text(u"Class"_qs, &AnalysisRow::className), Identity},
        {u"Driver"_qs, QString(15, u'X'), std::mem_fn(&AnalysisRow::driver),
         SortField::text(u"Driver"_qs, &AnalysisRow::driver), Driver},
    };
}

AnalysisColumn RankingWindow::textColumn(const QString &title, QString AnalysisRow::*text)
{
    return {title, u"XXXXXXX"_qs, std::mem_fn(text), SortField::text(title, text),
            AnalysisColumn::Label};
}

// The window

RankingWindow::RankingWindow(const QString &name, const QString &caption, const QString &hint)
    : AnalysisWindow(name, caption), m_hint(hint)
{
    using enum MenuRow::Kind;
    describe({
        {ITEM(mnuShowByDrivers), u"Show By Drivers", Check, option},
        {ITEM(mnuEngine), u"Engine", Check, option},
        {ITEM(mnuHeatMap), u"Heat Map β", Check, option},
        {ITEM(mnuShowAllColumns), u"Show All Columns",
         [this] {
             // Both the fitted size and the measured widths are dropped, so hidden or dragged
             // columns get their widths anew.
             forgetFit();
             resetColumns();
         }},
    });
    mnuExcludeOtherClasses.setChecked(true);
    mnuCopyToClipboard.setCaption(u"Copy to Clipboard"_qs);
    // The kept bests go too, so the table is computed from the start.
    mnuRefresh.onClick = [this] {
        m_bests.clear();
        RankingWindow::resetColumns();
    };
    // Each unfinished step arms the timer once for the next one. In between, the event loop runs
    // and the window stays responsive.
    m_nextStep.setSingleShot(true);
    m_nextStep.callOnTimeout([this] { refreshSoon(); });

    sgdResults.setFixed(FixedColumns, 1);
    sgdResults.onDoubleClick = [this](int column, int row) { doubleClicked(column, row); };
    sgdResults.toolTip = [this](int column, int row) { return hintAt(column, row); };
    sgdResults.onCell = [this](int column, int row, CellView &cell) {
        // Cells of the rows written last come from the grid. The others may hold old texts, so
        // they are built from the table at the moment of painting.
        if (column > 0 && row > 0 && (row < m_written.first || row > m_written.second))
            cell = cellOf(column, rowAt(column, row), lookOfRow(rowAt(column, row), row));
    };
    // Virtual calls don't reach derived classes from a constructor; naming the class makes that
    // plain.
    RankingWindow::forget();
}

void RankingWindow::forget()
{
    m_bests.clear();
    m_table = {};
    m_rows.clear();
    m_sectionRows.clear();
    // An empty m_needed is the sign for showTitles() to treat the columns as new and measure them
    // again.
    m_needed.clear();
    sgdResults.setRowCount(1);
}

/// False while it needs further steps; the grid stays as it is until then.
bool RankingWindow::updateTable()
{
    if (readsDatabase() && !storedTimes().readOn())
        return false;
    const Participants who{carFilter(), mnuShowByDrivers.isChecked(),
                           [this](const QString &rating) { return showsRating(rating); }};
    // Built into a local, so that the table on show survives a step that ends unfinished.
    AnalysisTable made = makeTable(who, m_bests);
    // What was worked out so far stays in m_bests, and the next call goes on from there.
    if (m_bests.takeUnfinished())
        return false;
    // An empty result is tried again with the wider filter. The repetition ends when there are
    // rows, when a step is unfinished, or when fallBackToAllCars() has nothing left to widen.
    if (made.rows.empty() && fallBackToAllCars())
        return updateTable();
    m_table = std::move(made);
    return true;
}

void RankingWindow::showCaption()
{
    setWindowTitle(hasSessionStamp() || isAlwaysStamped() ? title() + sessionStamp() : title());
}

void RankingWindow::fillGrid()
{
    // The timer leads back here by way of refreshSoon() until the table is complete. Until then
    // only the caption changes.
    if (!updateTable()) {
        setWindowTitle(readsDatabase() ? u"Updating using database..."_qs : u"Updating..."_qs);
        m_nextStep.start();
        return;
    }
    showCaption();
    // Columns come before the rows are arranged and written, because rowAt() and cellOf() look up
    // the section and the kind of a cell in m_columns.
    m_columns = makeColumns();
    arrangeRows();
    const int rows = int(m_rows.size());
    // Compared before the row count is set, since afterwards it would be equal. The title row
    // accounts for the 1.
    const bool hasOtherRows = sgdResults.rowCount() != rows + 1;
    sgdResults.setRowCount(rows + 1);
    // All texts are measured once. After that a refresh costs what is in view, however many
    // drivers a long race has brought.
    if (showTitles() || hasOtherRows)
        writeAllRows();
    else
        writeRows(sgdResults.topRow(),
                  std::min(rows, sgdResults.topRow() + sgdResults.visibleRowCount()));
    fitsItself() ? fitToGrid() : forgetFit();
}

void RankingWindow::arrangeRows()
{
    // Holds indices into m_table.rows, so the records themselves are not moved.
    m_rows = order().sort(m_table.rows);
    m_sectionRows.clear();
    if (!sortsEachSection())
        return;
    // One list for each section, in the order of its ranks, with -1 where no record has the rank.
    // If record 7 is second in section 0, m_sectionRows[0][1] becomes 7.
    m_sectionRows.assign(m_table.sectionReferences.size(), std::vector(m_rows.size(), -1));
    for (const int index : m_rows) {
        for (size_t section = 0; section < m_sectionRows.size(); ++section) {
            // Rank 0 means no rank in this section and leaves no entry. The other ranks have to
            // lie within 1 and the number of rows.
            if (const int rank = m_table.rows[size_t(index)].sections[section].rank)
                m_sectionRows[section][size_t(rank - 1)] = index;
        }
    }
}

const AnalysisRow *RankingWindow::rowAt(int column, int row) const
{
    if (row < 1 || row > int(m_rows.size()) || column < 1 || column > int(m_columns.size()))
        return nullptr;
    // Columns without a section carry a negative number. As size_t it becomes huge, fails the
    // comparison below and so selects the common order in m_rows.
    const auto section = size_t(m_columns[size_t(column - 1)].section);
    const int index =
        (section < m_sectionRows.size() ? m_sectionRows[section] : m_rows)[size_t(row - 1)];
    // The pointer leads into m_table and is valid until the next table replaces it.
    return index < 0 ? nullptr : &m_table.rows.at(size_t(index));
}

/// The widths that the user gave stay while the columns are the same. True when they are new.
bool RankingWindow::showTitles()
{
    QStringList titles{QString()};
    for (const AnalysisColumn &column : m_columns)
        titles += column.title;
    // Compared with the titles that the grid still shows, so this must precede the loop that
    // rewrites them.
    const bool isNew = m_needed.empty() || titles != sgdResults.rowTexts(0);
    sgdResults.setColumnCount(int(titles.size()));
    sgdResults.setColumnWidth(0, 0);
    m_needed.resize(size_t(titles.size()));

    const RowOrder::Key key = order().first();
    int sortColumn = -1;
    for (int column = 1; column < titles.size(); ++column) {
        const AnalysisColumn &own = m_columns[size_t(column - 1)];
        const QString shown =
            own.kind == AnalysisColumn::SectionTime ? shownTitle(own.title) : own.title;
        // A changed wording, as shownTitle() may give for a section, has its column measured again
        // even when the set of columns is the same.
        if (isNew || shown != sgdResults.cell(column, 0).text) {
            // Room for the sort mark is kept where the mark can appear: in columns without a
            // section, and in the time column of a section, not in its delta or rank.
            const bool sorts = own.section < 0 || own.kind == AnalysisColumn::SectionTime;
            const int sortMark = sorts ? sgdResults.textHeight() / 2 : 0;
            m_needed[size_t(column)] = std::max(widthFor(own.sample), widthFor(shown) + sortMark);
            sgdResults.setColumnWidth(column, m_needed[size_t(column)]);
        }
        sgdResults.setCell(column, 0, own.title, titleLook(), shown);
        // The first match wins, since several columns of one section share a sort field.
        if (sortColumn < 0 && own.sortField.name == key.field.name)
            sortColumn = column;
    }
    // Ascending order by the first column is the natural state and gets no mark.
    sgdResults.setSortMark(sortColumn == 1 && !key.descending ? -1 : sortColumn, key.descending);
    if (isNew)
        sgdResults.clearBelowTitles(); // so that every text is measured
    return isNew;
}

void RankingWindow::writeRows(int first, int last)
{
    // The new range is stored and compared with the former in one step. Rows that enter or leave
    // it change their source between grid and table, so the view is repainted.
    if (std::exchange(m_written, {first, last}) != std::pair(first, last))
        sgdResults.viewport()->update(); // what was painted there may not be what the grid held
    for (int row = first; row <= last; ++row)
        writeRow(row);
}

void RankingWindow::writeRow(int row)
{
    const AnalysisRow *former = nullptr;
    RowLook look;
    for (int column = 1; column < sgdResults.columnCount(); ++column) {
        const AnalysisRow *data = rowAt(column, row);
        // The look is worked out again only when the record changes from one column to the next.
        // That happens within a row when each section is sorted on its own.
        if (std::exchange(former, data) != data)
            look = lookOfRow(data, row);
        writeCell(column, row, cellOf(column, data, look));
    }
}

/// Its column grows to have room for it.
void RankingWindow::writeCell(int column, int row, const CellView &cell)
{
    // An unchanged cell is neither set nor measured, which keeps frequent refreshes cheap.
    if (cell.text == sgdResults.text(column, row) && cell.look == sgdResults.look(column, row))
        return;
    sgdResults.setCell(column, row, cell.text, cell.look);
    const int width = sgdResults.contentWidth(column, row) + CellMargins;
    // A column of width 0 is hidden and stays so. For the others the needed width only grows, and
    // a column that the user has made wider than that keeps its width.
    if (int &needed = m_needed[size_t(column)]; width > needed && sgdResults.columnWidth(column)) {
        needed = width;
        sgdResults.setColumnWidth(column, std::max(width, sgdResults.columnWidth(column)));
    }
}

RowLook RankingWindow::lookOfRow(const AnalysisRow *data, int row) const
{
    return lookOf(data ? shownCar(data->number) : nullptr, row);
}

CellView RankingWindow::cellOf(int column, const AnalysisRow *data, const RowLook &look) const
{
    using enum AnalysisColumn::Kind;
    const AnalysisColumn &own = m_columns.at(size_t(column - 1));
    const SectionValue *section = data && own.section >= 0 ? &data->section(own.section) : nullptr;
    // A section time of 0 means that there is none, and then all columns of that section stay
    // blank for the record, its rank and delta included.
    CellView cell{!data || (section && section->time == 0) ? QString() : own.text(*data),
                  carLook(look, own.kind == Identity || own.kind == Driver)};
    cell.look.alignment = alignmentOf(own.kind);

    const bool isHeated = own.kind == SectionTime && section && look.car && mnuHeatMap.isChecked();
    Color mark = isHeated ? heatColor(*look.car, section->time, own.section) : CellLook::Unset;
    // The heat color goes first, and the session best marks a section's rank 1 where no heat color
    // applies. With sections sorted separately the mark is left out, as rank 1 stands in the top
    // row there.
    if (mark == CellLook::Unset && section && section->rank == 1 && m_sectionRows.empty())
        mark = ColorSessionBest;
    if (mark != CellLook::Unset) {
        cell.look.background = mark;
        // The car's own text color was chosen for another background, so it is given up together
        // with that background.
        cell.look.text = CellLook::Unset;
    }
    return cell;
}

CellLook RankingWindow::carLook(const RowLook &row, bool isIdentity) const
{
    return isIdentity ? row.identityLook() : row.look;
}

Color RankingWindow::heatColor(const TCompetitorInfo &car, qint64 time, int section) const
{
    const TCompetitorInfo *leader = leaderFor(car);
    // Without a leader, 0 is passed as the time to compare with.
    return heatMapColor(double(time), leader ? double(leadersTime(*leader, section)) : 0);
}

// Commands

void RankingWindow::doubleClicked(int column, int row)
{
    // Number and sort field are passed as copies, because a refresh in the called code can replace
    // m_table and m_columns, where the originals live.
    if (const AnalysisRow *data = rowAt(column, row))
        shell().showTimeCard(QString(data->number));
    else if (row == 0 && column > 0 && column <= int(m_columns.size()) && !sortsEachSection())
        sortBy(SortField(m_columns[size_t(column - 1)].sortField));
}

void RankingWindow::sortBy(const SortField &field)
{
    if (field.name.isEmpty())
        return;
    m_order.choose(field);
    refresh();
    // Row 0 holds the titles, so row 1 brings the head of the new order into view.
    sgdResults.setTopRow(1);
}

QString RankingWindow::hintAt(int column, int row) const
{
    const AnalysisRow *data = rowAt(column, row);
    if (!data)
        return row == 0 ? m_hint : QString();
    const int section = m_columns[size_t(column - 1)].section;
    // has() also turns down the negative number of a column without a section, so data->section()
    // isn't reached with it.
    const bool hasTime = TrackRecord.Sections.has(section) && data->section(section).time > 0;
    return hasTime ? hintOf(*data, section) : QString();
}

void RankingWindow::resetColumns()
{
    // With nothing measured, the refresh treats the columns as new, clears the old cells and
    // writes all rows.
    m_needed.clear();
    refresh();
}

void RankingWindow::saveCsv()
{
    // Rows out of view may be missing or old in the grid, so the full write is handed along for
    // the export.
    saveAsCsv(u"Save CSV"_qs, u"CSV"_qs, [this] { writeAllRows(); });
}

void RankingWindow::copyToClipboard()
{
    // Needed for the same reason as for the file: the base class copies what the grid holds, not
    // what it paints.
    writeAllRows();
    AnalysisWindow::copyToClipboard();
}
